#include "world/terrain/data/description.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/names.h"
#include "world/env/environment.h"
#include <algorithm>
#include <cstdlib>

PolyTrnDesc polytrn_Desc;

static constexpr size_t TEXT_MOST = 255;

// The reader's place among the "foliage" blocks.
static struct {
    bool inBlock;
    int count;
} blocks;

static bool Is(const AsciiLine* line, const char* key) { return name_Same(line->token[0], key); }
static int Number(const AsciiLine* line, int token) { return std::atoi(line->token[token]); }
static std::string Text(const AsciiLine* line) { return std::string(line->token[1]).substr(0, TEXT_MOST); }

static void ReadFoliageLine(const AsciiLine* line) {
    if (blocks.count == FOLIAGE_LAYERS) return;   // a fifth block never ends: what follows it does not count
    FoliageLayer& layer = polytrn_Desc.foliage[blocks.count];
    if (Is(line, "end")) {
        blocks.inBlock = false;
        ++blocks.count;
    } else if (Is(line, "graphic"))
        layer.graphic = Text(line);
    else if (Is(line, "stampdown_file"))
        layer.stampdownFile = Text(line);
    else if (Is(line, "stampdown_color"))
        layer.stampdownColor = Number(line, 1);
    else if (Is(line, "stampdown_radius"))
        layer.stampdownRadius = math_ToFixed(std::atof(line->token[1]));
    else if (Is(line, "color_lower"))
        layer.colorLower = Number(line, 1);
    else if (Is(line, "color_upper"))
        layer.colorUpper = Number(line, 1);
    else if (Is(line, "match"))
        for (int i = 0; i < 4 && i + 1 < line->count; ++i) layer.match[i] = static_cast<uint8_t>(Number(line, i + 1));
    else if (Is(line, "attrib"))
        for (int i = 1; i < line->count; ++i) {
            if (name_Same(line->token[i], "forceon")) layer.flags |= FOLIAGE_FORCE_ON;
            if (name_Same(line->token[i], "shadow")) layer.flags |= FOLIAGE_SHADOW;
        }
}

static void ReadSectorRow(const AsciiLine* line) {
    PolyTrnDesc& d = polytrn_Desc;
    int row = d.sectorRows++;
    if (row >= GROUND_SECTORS) return;
    for (int i = 0; i < std::min(GROUND_SECTORS, d.sectorColumns) && i + 1 < line->count; ++i) {
        int block = Number(line, i + 1);
        d.sectors[row][i] = block >= 0 && block <= 4 ? block : 0;
    }
}

// Takes nothing away from the environment, which sees every line after this.
static int ParseDescriptionLine(const AsciiLine* line, int) {
    if (!line) return 0;
    if (blocks.inBlock) {
        ReadFoliageLine(line);
        return 0;
    }
    PolyTrnDesc& d = polytrn_Desc;
    const struct {
        const char* key;
        std::string* text;
    } texts[] = {
        {"polytrn_colormap", &d.colorMap},
        {"polytrn_detailmap", &d.detailMap},
        {"polytrn_detailmap_c1", &d.detailMapC[0]},
        {"polytrn_detailmap_c2", &d.detailMapC[1]},
        {"polytrn_detailmap_c3", &d.detailMapC[2]},
        {"polytrn_detailmap2", &d.detailMap2},
        {"polytrn_detailmap_paved", &d.detailMapPaved},
        {"polytrn_detailmapdist", &d.detailMapDist},
        {"polytrn_detailmapdist2", &d.detailMapDist2},
        {"polytrn_detailblendmap", &d.detailBlendMap},
        {"polytrn_charmap", &d.charMap},
        {"polytrn_depthmap", &d.depthMap},
        {"polytrn_polydata", &d.polyData},
        {"polytrn_tilestrip", &d.tileStrip},
        {"polytrn_foliagemap", &d.foliageMap},
        {"polytrn_tileinfo", &d.tileInfo},
    };
    const struct {
        const char* key;
        int* number;
    } numbers[] = {
        {"polytrn_wrapx", &d.wrapX},
        {"polytrn_wrapy", &d.wrapY},
        {"polytrn_detaildensity", &d.detailDensity},
        {"polytrn_detaildensity2", &d.detailDensity2},
        {"polytrn_sectorcount", &d.sectorColumns},
        {"polytrn_scale", &d.scale},
    };
    const struct {
        const char* key;
        int block;
    } locks[] = {{"lock_topleft", 1}, {"lock_bottomleft", 2}, {"lock_topright", 3}, {"lock_bottomright", 4}};

    for (const auto& row : texts)
        if (Is(line, row.key)) *row.text = Text(line);
    for (const auto& row : numbers)
        if (Is(line, row.key)) *row.number = Number(line, 1);
    for (const auto& row : locks)
        if (Is(line, row.key)) d.locks[row.block - 1] = {Number(line, 1), Number(line, 2)};
    if (Is(line, "foliage")) blocks.inBlock = true;
    if (Is(line, "polytrn_sectors")) ReadSectorRow(line);
    if (Is(line, "polytrn_tilestrip")) d.surfaceDefinitions = file_SetExtension(d.tileStrip, "TSD");
    if (Is(line, "polytrn_origin")) d.originColumn = Number(line, 1), d.originRow = Number(line, 2);
    return 0;
}

// The given pattern fills the map: repeated along an axis that wraps, else its last column and row go on.
static void ExpandSectors() {
    PolyTrnDesc& d = polytrn_Desc;
    int columns = d.sectorColumns, rows = d.sectorRows;
    if (columns == 0 || rows == 0) return;   // no terrain anywhere
    for (int i = 0; i < rows; ++i)
        for (int j = columns; j < GROUND_SECTORS; ++j)
            d.sectors[i][j] = d.sectors[i][d.wrapX ? j - columns : columns - 1];
    for (int i = rows; i < GROUND_SECTORS; ++i)
        std::copy_n(d.sectors[d.wrapY ? i - rows : rows - 1], GROUND_SECTORS, d.sectors[i]);
}

static bool IsSectorCount(int count) { return count >= 0 && count <= GROUND_SECTORS && (count & (count - 1)) == 0; }

bool polytrn_LoadDescription(std::string_view terrainFile, std::string_view environmentFile,
                             std::string_view missionTileSet, bool largeDetail) {
    PolyTrnDesc& d = polytrn_Desc;
    env_SetDefaults();
    d = {};
    d.largeDetail = largeDetail;
    blocks = {};
    env_LoadFiles(terrainFile, environmentFile, ParseDescriptionLine);   // logs what is missing; defaults go on
    if (!missionTileSet.empty()) {
        d.tileStrip = file_SetExtension(missionTileSet, "TGA");
        d.surfaceDefinitions = file_SetExtension(missionTileSet, "TSD");
    }

    std::string name(terrainFile);
    if (d.colorMap.empty() || d.detailMap.empty() || d.polyData.empty()) {
        log_Problem("%s: a terrain needs polytrn_colormap, polytrn_detailmap and polytrn_polydata", name.c_str());
        return false;
    }
    if (!IsSectorCount(d.sectorColumns) || !IsSectorCount(d.sectorRows)) {
        log_Problem("%s: %d x %d sectors; each must be 1, 2, 4, 8 or 16", name.c_str(), d.sectorColumns, d.sectorRows);
        return false;
    }
    ExpandSectors();
    return true;
}

int foliage_LayerMask(int mapValue) {
    int mask = 0;
    for (int k = 0; k < FOLIAGE_LAYERS; ++k) {
        const FoliageLayer& layer = polytrn_Desc.foliage[k];
        if (mapValue && !layer.graphic.empty() && std::count(layer.match, layer.match + 4, mapValue)) mask |= 1 << k;
    }
    return mask;
}
