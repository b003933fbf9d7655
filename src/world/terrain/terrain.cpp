#include "world/terrain/terrain.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "gfx/image/image.h"
#include "render/manager/manager.h"
#include "world/env/environment.h"
#include "world/terrain/data/description.h"
#include "world/terrain/data/polydata.h"
#include "world/terrain/data/tiledata.h"
#include "world/terrain/surfaces.h"

static void LoadMap(GroundMap* map, const std::string& name) {
    *map = {};
    GImageRecord8 image;
    if (name.empty()) return;
    if (ImportPCXFromPff(&image, name) != 0)
        log_Problem("%s: missing or not an 8-bit PCX", name.c_str());
    else if (!ground_SetMap(map, image.pixels.get(), image.width, image.height))
        log_Problem("%s: %d x %d does not cover the ground", name.c_str(), image.width, image.height);
    FreeImage8(&image);
}

static void OverrideWater(int32_t level) {
    if (level < 0) envState.waterLevel = level & 0x7fffffff;
}

void polytrn_Start(int32_t waterOverride, std::string_view missionName, bool server) {
    PolyTrnDesc& d = polytrn_Desc;
    polytrn_SetTintColor(envState.terrainColour);
    envState.fogLimit = FOG_LIMIT;
    OverrideWater(waterOverride);
    gfx_Manager.RedrawLoadingProgress();
    if (!d.tileInfo.empty()) d.tileInfo = file_SetExtension(d.tileInfo, "TIL");

    std::copy(&d.sectors[0][0], &d.sectors[0][0] + GROUND_SECTORS * GROUND_SECTORS, &polytrn.sectors[0][0]);
    std::copy(std::begin(d.locks), std::end(d.locks), polytrn.locks);
    polytrn.wrapMaskX = d.wrapX ? 0 : -16;
    polytrn.wrapMaskY = d.wrapY ? 0 : -16;
    polytrn.originColumn = d.originColumn;
    polytrn.originRow = d.originRow;

    polytrn.heights.resize(GROUND_SIDE * GROUND_SIDE);
    gfx_Manager.RedrawLoadingProgress();
    lod_LoadPolyData(d.polyData);
    lod_SetDetailDensity(d.detailDensity);
    lod_SetPictureSide(d.PictureSide());
    gfx_Manager.RedrawLoadingProgress();
    ground_BuildRanges();
    gfx_Manager.RedrawLoadingProgress();
    LoadMap(&polytrn.surfaces, d.charMap);
    LoadMap(&polytrn.foliage, d.foliageMap);
    for (uint8_t& cell : polytrn.foliage.cells) cell = static_cast<uint8_t>(foliage_LayerMask(cell));
    gfx_Manager.RedrawLoadingProgress();
    polytrn_LoadSurfaceDefinitions(d.surfaceDefinitions);
    polytrn_Scorches.clear();

    if (server && !polytrn_LoadTileData(file_SetExtension(missionName, "TIL")) && !d.tileInfo.empty())
        polytrn_LoadTileData(d.tileInfo);
}

void polytrn_Restart(int32_t waterOverride) {
    OverrideWater(waterOverride);   // the description was read anew
    polytrn_Scorches.clear();
}

void polytrn_Free() {
    polytrn_FreeTileData();
    ground_Clear();
    lod_FreeStream();
}
