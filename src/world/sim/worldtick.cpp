#include "world/sim/worldtick.h"
#include "audio/sources/bodies.h"
#include "cine/cine.h"
#include "combat/rounds/explosions.h"
#include "combat/rounds/rounds.h"
#include "game/game.h"
#include "game/role.h"
#include "hud/hud.h"
#include "missions/events/airlift.h"
#include "render/faces/faces.h"
#include "vehicles/ai/messages.h"
#include "vehicles/ai/rope.h"
#include "vehicles/physics/state.h"
#include "world/models/pose/attach.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/debris.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include "world/sim/near/proximity.h"
#include "world/sim/paths.h"
#include "world/sim/soldier/person.h"
#include "world/sim/soldier/services.h"
#include "world/sim/soldier/soldier.h"
#include "world/sim/soldier/surroundings.h"
#include "world/sim/view/camera.h"
#include "worldrender/effects/rotorwash/rotorwash.h"
#include "worldrender/effects/wakes/wakes.h"
#include "worldrender/effects/weather/weather.h"
#include "worldrender/particles/particles.h"
#include <bitset>

static constexpr int STATIC_TURNS = 8, MARKER_TURNS = 64;   // so many ticks between two looks at one of them

void sim_NullMotion(DCB*) {}

static void Think(DCB* object, int ticks) {
    if (object->effect) ptl_UpdateObjectEffect(object);
    object->think -= ticks;
    if (object->think < 1 && object->on_event) object->on_event(object, 0, 0);
}

void sim_UpdateObject(DCB* object) {
    object->previous = object->pose;
    FixedMatrix before = object->matrix;
    if (dcb_IsAttachment(object))
        dcb_PlaceAttachment(object);
    else if (!object->move)   // what has a motion follows its parent in its own way
        dcb_RideParent(object);
    if (object->move) object->move(object);
    bool matrixIsStale =
        (object->flags & DCB_MATRIX_SET) && object->pose != object->previous && object->matrix == before;
    if (matrixIsStale) dcb_BuildMatrix(&object->matrix, object);
    Think(object, 1);
}

static std::bitset<MOVING_MOST> updated;   // by their place in the pool

// What rides on something moves after it, so that nothing lags a tick behind. The marks also end a circle of parents
// that a damaged mission could make.
static void UpdateWithParents(VehicleDcb* object) {
    auto place = static_cast<size_t>(object - dcb_Moving().data());
    if (!object->item_index || updated[place]) return;
    updated.set(place);
    for (DCB* below : {object->parent, object->support})
        if (VehicleDcb* carrier = dcb_AsVehicle(below)) UpdateWithParents(carrier);
    sim_UpdateObject(object);
    if (object->light) attach_MoveLights(object);
}

// A vehicle with somebody aboard does not go to rest: they may want to drive.
static void KeepOccupiedAwake() {
    static constexpr int TURNS = 4;
    if (game_WorldTicks % TURNS) return;
    for (const PersonDcb& person : dcb_People())
        if (person.item_index && obj_IsVehicle(person.mounted_on)) veh_MarkMoved(person.mounted_on);
}

static void UpdateInTurn(auto pool, int turns) {
    for (size_t i = static_cast<size_t>(game_WorldTicks % turns); i < pool.size(); i += static_cast<size_t>(turns))
        if (pool[i].item_index) {
            snd_LoopAmbience(&pool[i], turns);
            Think(&pool[i], turns);
        }
}

void sim_WorldTick() {
    if (!player_Local) return;
    if (game_Flags & GAME_PAUSE_STEP) return cine_Tick();   // an end screen stands before the world
    sim_RefreshProximity(game_WorldTicks);

    KeepOccupiedAwake();
    updated.reset();
    for (VehicleDcb& object : dcb_Moving()) UpdateWithParents(&object);

    airlift_Tick();
    face_TickAll();
    fader_Tick();
    weather_Tick();
    dcb_TickDebris();
    hud_TickHealth();
    ai_RunMessagePump();
    ai_TickRopes();
    wake_Tick();
    cine_Tick();
    rotorwash_Tick();
    rounds_UpdateAll();
    rounds_UpdateExplosions();

    UpdateInTurn(dcb_Static(), STATIC_TURNS);
    UpdateInTurn(dcb_Markers(), MARKER_TURNS);
    sim_SteerSoldiers();
    for (PersonDcb& person : dcb_People())
        if (person.item_index && person.item) {
            sim_UpdatePerson(&person);
            if (person.flags & DCB_PLAYER) person_FindServices(&person);
            if (person.effect) ptl_UpdateObjectEffect(&person);
        }
    player_TickUpdate();
}

void sim_EndMission() {
    rounds_Init();
    sim_Near = {};
    cam_View = {};
    path_Clear();
}

void sim_StartMission() {
    sim_ResetProximity();
    path_Build();
    soldier_ResetMinds();
    for (PersonDcb& person : dcb_People())
        if (person.item_index) {
            sim_ResetMotionState(&person);
            sim_SettleAnimation(&person);
        }
    player_ResetSurroundings();
}
