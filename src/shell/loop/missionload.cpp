/*
 * Loads a mission's weapons, file, terrain and objects, one function for each. The mission's
 * header has to be there before the terrain, which takes its names, water level and flags from it,
 * and the terrain before the objects. Guests take the same path, but get the mission from the
 * server instead of a file. A restart skips what is still loaded and only resets it.
 */
#include "shell/loop/missionload.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/defs/weapondef.h"
#include "combat/wounds/palms.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/role.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/machine/adapter.h"
#include "gfx/ghw/machine/caps.h"
#include "missions/events.h"
#include "missions/events/airlift.h"
#include "missions/load/bms.h"
#include "missions/load/create.h"
#include "missions/load/errors.h"
#include "missions/load/markup.h"
#include "net/client/joining/joining.h"
#include "render/faces/faces.h"
#include "render/lights/lights.h"
#include "render/manager/manager.h"
#include "shell/loop/guest.h"
#include "shell/loop/missionsky.h"
#include "world/env/environment.h"
#include "world/models/animmap.h"
#include "world/models/pose/attach.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include "world/objects/seats/places.h"
#include "world/sim/soldier/person.h"
#include "world/sim/worldtick.h"
#include "world/terrain/data/description.h"
#include "world/terrain/terrain.h"
#include "worldrender/effects/shadows/shadows.h"
#include "worldrender/particles/particles.h"
#include "worldrender/terrain/draw/pictures/detailcache.h"
#include "worldrender/terrain/draw/view.h"

void main_LoadWeapons(int restart) {
    animmap_Init();
    // On a restart the tables of ammunition and weapons stay as they are; only the weapons'
    // animated objects are reset.
    if (restart) return wpn_ResetAnimObjects();
    ammo_LoadFile("ammo.def");
    wpn_ResetTable();
    wpn_LoadDefFile("weapon.def");
    err_Log(text_Format("Weapon Table CRC: %x", wpn_ComputeTableCrc()));
}

static bool LoadFile() {
    const std::string& file = game_Start.mission_file;
    // The extension picks the loader. A .bms file is loaded only if its header passes; the other
    // loader reports success as 0.
    bool loaded = file_HasExtension(file, ".bms") ? mission_CheckBmsHeader(file, game_Start.loose_file) &&
                                                        mission_LoadBms(file, game_Start.loose_file)
                                                  : missionxml_Load(file, game_Start.loose_file) == 0;
    if (!loaded) main_AddMissionError(/*code=*/1, "Mission", file);
    return loaded;
}

bool main_LoadMission() { return guest_IsOne() ? client_BeginWorld() : LoadFile(); }

// Graphics hardware that leaves the geometry to the processor cannot draw as far.
static void LimitFog() {
    GhwCaps caps{};
    // Without a device, or when its caps cannot be read, the limit stays as it was.
    if (Ghw::GetDevice() && Ghw::GetEffectiveCaps(&caps) == 0 && !(caps.flags & CAPS_TRANSFORM_LIGHT))
        envState.fogLimit = 768 * FIXED_ONE;
}

bool main_LoadTerrain(int restart) {
    const MissionHeader& header = mission_Header;
    bool largeTiles = game_Video.terrain_texdetail >= 3;
    if (!polytrn_LoadDescription(header.terrain, header.environment, header.tileset, largeTiles)) {
        main_AddMissionError(/*code=*/1, "Polytrn", text_Format("%s or %s", header.terrain, header.environment));
        return false;
    }
    main_ApplyMissionEnvironment();
    // Half metres; the top bit says that there is a level at all.
    uint32_t level = (static_cast<uint32_t>(header.water_level) | 0xFFFF0000) << 15;
    // A level of 20 gives 0x800A0000: the top bit, and 10 metres above 16 bits of fraction. A
    // level of 0 gives 0x80000000, so it differs from the plain 0 of a map without water.
    int32_t water = header.map_flags & MAP_WATER ? static_cast<int32_t>(level) : 0;
    // The quad tree and the terrain's data outlive a restart; the scorches and lights of the last
    // round must not.
    if (restart) {
        polytrn_Restart(water);
        polytrn_ClearDetailCacheAndScorches();
        light_Reset();
    } else {
        polytrn_Start(water, game_Start.mission_file, game_Role.host);
        LimitFog();
        polytrn_BuildQuadTree();
        gfx_Manager.RedrawLoadingProgress();
    }
    return true;
}

void main_SetUpWorld(int restart) {
    // Blobs are only for the lowest shadow setting on a software device; every other case gets
    // pictures.
    bool simple = game_Video.shadow_quality == 1 && Ghw::IsSoftware();
    // The objects' set-up registers them, and makes their lights.
    shadow_StartMission(game_Video.shadow_quality, simple ? SHADOW_BLOBS : SHADOW_PICTURES);
    face_ResetInstances();
    if (!restart) light_ClearAll();   // a restart keeps the lights' materials
    attach_ForgetLights();
    ptl_SetWaterLevel(envState.waterLevel);
    if (evt_UsesAirlift()) airlift_EnableTypes();
    mission_LoadModels();
    palm_EnableSections();
    missionxml_PlaceObjects();
    mission_CountGroupMembers();
    itm_BindSounds();
    // Comes after the models are loaded, the objects placed and their sounds bound. The insertion
    // points and animations below are then made from objects that are set up.
    mission_SetupAllObjects();
    dcb_BuildInsertionPoints();
    // The pool is walked whole, and an item_index of 0 marks a person without an item, who gets no
    // animation.
    for (PersonDcb& person : dcb_People())
        if (person.item_index) sim_AttachAnimation(&person);
    sim_StartMission();
    if (guest_IsOne()) client_SettleWorld();
}
