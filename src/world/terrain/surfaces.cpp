#include "world/terrain/surfaces.h"
#include "core/files/files.h"
#include "core/math/random.h"
#include "core/text/ascii.h"
#include "core/text/names.h"
#include "world/terrain/ground.h"
#include "worldrender/terrain/draw/pictures/detailarea.h"
#include <algorithm>
#include <cstdlib>

std::vector<Scorch> polytrn_Scorches;

static constexpr std::string_view NAMES[SURFACE_TYPES] = {
    "TSD_NULL",       "TSD_DIRT",     "TSD_GRASS", "TSD_SNOW",    "TSD_CEMENT",    "TSD_SAND",  "TSD_PACKEDDIRT",
    "TSD_UNDERWATER", "TSD_RAILROAD", "TSD_MUD",   "TSD_ICE",     "TSD_QUICKSAND", "TSD_STONE", "TSD_WOOD",
    "TSD_METAL",      "TSD_GLASS",    "TSD_CLOTH", "TSD_FOLIAGE", "TSD_HMETAL",    "TSD_FLESH"};

int polytrn_FindSurfaceType(std::string_view name) {
    for (int i = 0; i < SURFACE_TYPES; ++i)
        if (name_Same(name, NAMES[i])) return i;
    return -1;
}

void polytrn_LoadSurfaceDefinitions(std::string_view fileName) {
    std::fill(std::begin(polytrn.tileSurfaces), std::end(polytrn.tileSurfaces), uint8_t{TSD_NULL});
    if (fileName.empty() || !file_ExistsAny(fileName)) return;
    ParseASCIIFile(
        fileName,
        [](const AsciiLine* line, int) {
            if (!line || !name_Begins(line->token[0], "INDEX_")) return 0;
            int index = std::atoi(line->token[0] + 6), type = polytrn_FindSurfaceType(line->token[1]);
            if (index >= 0 && index < 256 && type >= 0) polytrn.tileSurfaces[index] = static_cast<uint8_t>(type);
            return 0;
        },
        0);
}

void polytrn_AddScorchRect(int texture, Fixed x, Fixed y, Fixed halfWidth, Fixed halfDepth) {
    if (polytrn_Scorches.size() >= SCORCH_MOST) return;
    Scorch mark{texture, x - halfWidth, y - halfDepth, x + halfWidth, y + halfDepth};
    polytrn_Scorches.push_back(mark);
    polytrn_InvalidateDetailArea(mark.west, mark.south, mark.east, mark.north);
}

static int ScorchTexture(int kind) {
    switch (kind) {
    case SCORCH_CHARGE:
    case SCORCH_EXPLOSION:
    case SCORCH_WRECK:
        return static_cast<int>(math_RandomC() % 3);   // only its look: the world's dice stay as they are
    case SCORCH_CRASH:
        return 4;
    default:
        return -1;
    }
}

void polytrn_AddScorch(Fixed x, Fixed y, int kind) {
    int texture = ScorchTexture(kind);
    if (texture < 0) return;
    if (kind == SCORCH_CRASH)
        polytrn_AddScorchRect(texture, x, y, 12 * FIXED_ONE, 20 * FIXED_ONE);
    else if (kind == SCORCH_CHARGE)
        polytrn_AddScorchRect(texture, x, y, FIXED_ONE / 4, FIXED_ONE / 4);
    else
        polytrn_AddScorchRect(texture, x, y, 4 * FIXED_ONE, 4 * FIXED_ONE);
}

void polytrn_AddScorchSized(Fixed x, Fixed y, int kind, Fixed halfSize) {
    int texture = ScorchTexture(kind);
    if (texture >= 0) polytrn_AddScorchRect(texture, x, y, halfSize, halfSize);
}
