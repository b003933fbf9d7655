#include "worldrender/particles/particles.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/settings/switches.h"
#include "game/ticks.h"
#include "world/env/environment.h"
#include "world/models/models.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/unittypes.h"
#include "world/sim/collide/traces.h"
#include "worldrender/effects/weather/weather.h"
#include "worldrender/particles/manager.h"
#include <bit>

static ParticleEffect* FindEffect(EffectHandle handle) {
    _ParticleManager* manager = ptl_GetManager();
    return manager ? manager->Find(handle) : nullptr;
}

static std::span<ParticleEffect* const> LiveEffects() {
    _ParticleManager* manager = ptl_GetManager();
    return manager ? manager->LiveEffects() : std::span<ParticleEffect* const>();
}

// Stock numbers also come from peers.
static const _ParticleEffectDef* StockDefinition(int number) {
    _ParticleManager* manager = ptl_GetManager();
    bool known = manager && number >= 1 && static_cast<size_t>(number) <= manager->stock.size();
    return known ? manager->stock[static_cast<size_t>(number - 1)] : nullptr;
}

// --- Spawning

static const _ParticleEffectDef* FindDefinition(ParticleLibrary& library, const ParticleSpawnRequest& request) {
    if (request.stock_number >= 1) return StockDefinition(request.stock_number);
    if (!request.name) return nullptr;
    const _ParticleEffectDef* def = library.FindEffect(request.name);
    if (!def && request.name[0])
        library.ReportFault(text_Format("No particle file defines the effect %s", request.name));
    return def;
}

static void ApplyPicks(ParticleEffect* effect, Fixed emissionPick, Fixed agePick) {
    constexpr float SHARE = 1.0f / 65535;
    for (const auto& system : effect->systems) {
        if (emissionPick) system->PickEmission(static_cast<float>(emissionPick) * SHARE);
        if (agePick) system->PickLife(static_cast<float>(agePick) * SHARE);
    }
}

EffectHandle ptl_SpawnEffect(const ParticleSpawnRequest& request, const FixedVec* direction) {
    // Nobody sees it there, but who joins later is told which of the mission's own are going on.
    if (main_Switches.serveOnly && !dcb_AsMarker(request.owner)) return {};
    _ParticleManager* manager = ptl_GetManager();
    const _ParticleEffectDef* def = manager ? FindDefinition(manager->library, request) : nullptr;
    if (!def) return {};
    if (!direction && (request.flags & SPAWN_DIRECTION_BITS)) direction = &request.direction;
    ParticleEffect* effect = manager->Spawn(*def, math_FixedToFloatVec(request.position),
                                            direction ? math_FixedToFloatVec(*direction) : Vec3{},
                                            /*automatic=*/!(request.flags & SPAWN_MANUAL));
    if (!effect) return {};
    effect->owner = request.owner;
    ptl_SetEffectCallback(effect->handle, request.on_release, request.callback_value);
    ApplyPicks(effect, request.emission_pick, request.age_pick);
    if (request.owner) std::ranges::copy(sim_FindRoomsAt(request.position).rooms, effect->rooms);
    return effect->handle;
}

EffectHandle ptl_SpawnStockEffect(DCB* owner, const FixedVec* direction, FixedVec position, int stockNumber) {
    return ptl_SpawnEffect({.stock_number = stockNumber, .owner = owner, .position = position}, direction);
}

EffectHandle ptl_SpawnStockEffectAt(DCB* owner, const FixedVec* direction, Fixed x, Fixed y, Fixed height,
                                    int stockNumber) {
    return ptl_SpawnStockEffect(owner, direction, {x, y, height}, stockNumber);
}

struct EffectPlace {
    FixedVec position, direction;
};

static EffectPlace PlaceOfUserpoint(DCB* object, const GpmUserpoint& point) {
    if (!(object->flags & DCB_MATRIX_SET)) dcb_BuildMatrix(&object->matrix, object);
    EffectPlace place;
    math_TransformFixed(object->matrix, point.position, &place.position);
    geo_RotatePoint(object->matrix, point.orientation, &place.direction);
    return place;
}

int ptl_SpawnAtUserpoints(DCB* object, const GpmModel* model, uint16_t mask, int stockNumber,
                          std::span<EffectHandle> results) {
    if (!ptl_GetManager()) return 0;
    size_t tried = 0;
    for (int bit = 0; bit < EFFECT_POINTS; ++bit) {
        const GpmUserpoint* point = mask >> bit & 1 ? modelgpm_GetUserpoint(model, bit + 1) : nullptr;
        if (!point) continue;
        EffectPlace place = PlaceOfUserpoint(object, *point);
        EffectHandle effect = ptl_SpawnStockEffect(object, &place.direction, place.position, stockNumber & 0xFFFF);
        if (tried < results.size()) results[tried] = effect;
        ++tried;
    }
    return static_cast<int>(tried);
}

// --- A live effect

bool ptl_IsEffectLive(EffectHandle effect) { return FindEffect(effect) != nullptr; }

void ptl_MoveEffect(EffectHandle handle, const FixedVec* position, const FixedVec* direction, Fixed emissionPick,
                    Fixed agePick) {
    ParticleEffect* effect = FindEffect(handle);
    if (!effect) return;
    if (position) effect->SetPosition(math_FixedToFloatVec(*position));
    if (direction) effect->SetDirection(math_FixedToFloatVec(*direction));
    ApplyPicks(effect, emissionPick, agePick);
}

void ptl_EmitAt(EffectHandle handle, FixedVec position) {
    if (ParticleEffect* effect = FindEffect(handle)) effect->EmitOnce(math_FixedToFloatVec(position), {0, 1, 0});
}

void ptl_SetEffectCallback(EffectHandle handle, EffectCallback callback, void* value) {
    ParticleEffect* effect = FindEffect(handle);
    if (!effect || !callback) return;
    effect->on_release = callback;
    effect->callback_value = value;
}

void ptl_ClearHandle(EffectHandle effect, void* handle) {
    auto* held = static_cast<EffectHandle*>(handle);
    if (held && *held == effect) *held = {};
}

void ptl_StopEffect(EffectHandle handle) {
    if (ParticleEffect* effect = FindEffect(handle)) effect->Stop();
}

void ptl_KillEffect(EffectHandle handle) {
    if (ParticleEffect* effect = FindEffect(handle)) ptl_Manager->KillSystems(effect);
}

// --- The effects of an object

static bool IsBoat(const ItemDef* item) { return item && itm_IsBoat(*item); }

void ptl_UpdateObjectEffect(DCB* object) {
    if (!ptl_IsEffectLive(object->effect)) return;
    uint16_t mask = object->item ? object->item->idle.mask : 0;
    const GpmUserpoint* point = mask ? modelgpm_GetUserpoint(object->model, std::countr_zero(mask) + 1) : nullptr;
    EffectPlace place = point ? PlaceOfUserpoint(object, *point) : EffectPlace{object->pose.position};
    if (IsBoat(object->item)) place.position.z = std::max(place.position.z, envState.waterLevel);
    ptl_MoveEffect(object->effect, &place.position, point ? &place.direction : nullptr);
}

void ptl_DetachObjectEffect(DCB* object) {
    ParticleEffect* effect = FindEffect(object->effect);
    if (effect && effect->owner != object) return;
    if (effect) effect->Stop();
    object->effect = {};
}

void ptl_StopStockEffect(const DCB* owner, int stockNumber) {
    const _ParticleEffectDef* def = StockDefinition(stockNumber);
    for (ParticleEffect* effect : LiveEffects())
        if (effect->owner == owner && effect->def == def) effect->Stop();
}

// The explosion that an object ends in has not emitted yet when the object is removed.
static bool IsPartingEffect(const ParticleEffect& effect) {
    return !effect.ticked && effect.owner->effect != effect.handle &&
           std::ranges::all_of(effect.systems, [](const auto& s) { return s->EndsByItself() || s->IsManualExempt(); });
}

void ptl_ForgetObject(const DCB* object) {
    for (ParticleEffect* effect : LiveEffects()) {
        if (effect->owner != object) continue;
        if (!IsPartingEffect(*effect)) effect->Stop();
        effect->owner = nullptr;
        effect->on_release = nullptr;
    }
}

// --- Tick and end

void ptl_SetWaterLevel(Fixed height) {
    if (!ptl_Manager) return;
    ptl_Manager->water_level = math_ToFloat(height);
    ptl_Manager->has_water = height != 0;
}

// The gain counts 0x40 as 1, a particle's light 0x80.
static uint32_t DoubleColor(uint32_t color) {
    uint32_t doubled = color & 0xFF000000;
    for (int shift : {0, 8, 16}) doubled |= std::min((color >> shift & 255) * 2, 255u) << shift;
    return doubled;
}

void ptl_Tick() {
    _ParticleManager* manager = ptl_GetManager();
    if (!manager || game_IsPaused() || (game_Flags & GAME_PAUSE_STEP)) return;
    manager->wind = math_FixedToFloatVec(weather_GetWind()) * TICKS_PER_SECOND;
    manager->ambient_light = envState.OutDoor;
    manager->direct_light = DoubleColor(envState.Gain.current);
    ptl_SetWaterLevel(envState.waterLevel);
    manager->Tick(PTL_TICK_SECONDS);
}

int ptl_CountEffects() { return static_cast<int>(LiveEffects().size()); }

ParticleTotals ptl_CountParticles() {
    ParticleTotals totals;
    for (const ParticleEffect* effect : LiveEffects())
        for (const auto& system : effect->systems) {
            ParticleCounts counts = system->GetCounts();
            ++totals.systems;
            totals.particles += counts.live;
            totals.most += counts.peak;
        }
    return totals;
}

void ptl_RemoveAllEffects() {
    if (_ParticleManager* manager = ptl_GetManager()) manager->RemoveAll();
}
