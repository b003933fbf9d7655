#include "worldrender/particles/manager.h"
#include "world/objects/dcb/dcb.h"
#include "worldrender/particles/services.h"
#include "worldrender/particles/systems/classes.h"
#include <cmath>
#include <utility>

std::unique_ptr<_ParticleManager> ptl_Manager;

// --- One effect

void ParticleEffect::SetPosition(Vec3 position) {
    for (const auto& system : systems) system->SetPosition(position);
}

// The direction is the frame's y.
static ParticleFrame FrameAlong(Vec3 direction) {
    Vec3 y = math_Normalize(direction);
    if (y == Vec3{} || std::abs(y.y) == 1) return {};
    Vec3 x = math_Normalize(math_Cross(y, std::abs(y.z) == 1 ? Vec3{0, -1, 0} : Vec3{0, 0, 1}));
    return {x, y, math_Normalize(math_Cross(x, y))};
}

void ParticleEffect::SetDirection(Vec3 direction) {
    ParticleFrame frame = FrameAlong(direction);
    for (const auto& system : systems) system->SetDirection(direction, frame);
}

void ParticleEffect::EmitOnce(Vec3 position, Vec3 direction) {
    for (const auto& system : systems)
        if (!system->IsManualExempt()) system->SpawnParticle({.position = position, .axis = direction});
}

void ParticleEffect::Stop() {
    for (const auto& system : systems)
        if (!system->IsManualExempt()) system->StopEmitting();
}

bool ParticleEffect::IsAlive() const {
    return std::ranges::any_of(systems, [](const auto& system) { return system->IsAlive(); });
}

// --- The pool

// Without callbacks: what they write into may be gone by now.
_ParticleManager::~_ParticleManager() {
    for (ParticleEffect& effect : pool_) effect.systems.clear();
}

bool _ParticleManager::Raise(ParticleEvent event, const void* object) {
    return !event_hook || event_hook(*this, event, object, event_user);
}

ParticleEffect* _ParticleManager::TakeRecord() {
    static EffectHandle last;   // outlives the manager, as handles may
    for (size_t tried = 0; tried < PTL_EFFECTS; ++tried) {
        size_t index = (cursor_ + tried) % PTL_EFFECTS;
        if (pool_[index].handle) continue;
        cursor_ = (index + 1) % PTL_EFFECTS;
        last.index = index % PTL_EFFECTS;
        if (++last.generation == 0) last.generation = 1;
        pool_[index].handle = last;
        return &pool_[index];
    }
    return nullptr;
}

ParticleEffect* _ParticleManager::Find(EffectHandle handle) {
    return handle && pool_[handle.index].handle == handle ? &pool_[handle.index] : nullptr;
}

_ParticleSystem* _ParticleManager::AddSystem(ParticleEffect* effect, _ParticleDef& def) {
    if (!def.system_class || !def.params.enabled) return nullptr;
    return effect->systems.emplace_back(def.system_class->create(def, *this)).get();
}

ParticleEffect* _ParticleManager::Spawn(const _ParticleEffectDef& def, Vec3 position, Vec3 direction, bool automatic) {
    ParticleEffect* effect = def.IsResolved() ? TakeRecord() : nullptr;
    if (!effect) return nullptr;
    effect->def = &def;
    for (_ParticleDef* member : def.GetMembers()) AddSystem(effect, *member);
    live_.push_back(effect);
    Raise(PTL_EVENT_EFFECT_CREATED, effect);
    for (size_t i = 0; i < effect->systems.size(); ++i)   // children join the list meanwhile
        if (!effect->systems[i]->IsInitialised()) effect->systems[i]->Init({position, direction, automatic}, effect);
    effect->SetDirection(direction);
    return effect;
}

void _ParticleManager::DeleteSystem(std::unique_ptr<_ParticleSystem> system) {
    if (!Raise(PTL_EVENT_SYSTEM_DELETED, system.get())) static_cast<void>(system.release());
}

void _ParticleManager::KillSystems(ParticleEffect* effect) {
    for (auto& system : effect->systems) DeleteSystem(std::move(system));
    effect->systems.clear();
}

void _ParticleManager::Remove(ParticleEffect* effect) {
    bool allowed = Raise(PTL_EVENT_EFFECT_REMOVED, effect);
    KillSystems(effect);
    if (!allowed) return;
    if (effect->on_release) effect->on_release(effect->handle, effect->callback_value);
    if (effect->owner && effect->owner->effect == effect->handle) effect->owner->effect = {};
    *effect = {};
}

void _ParticleManager::RemoveAll() {
    while (!live_.empty())   // a callback may spawn
        for (ParticleEffect* effect : std::exchange(live_, {})) Remove(effect);
    chance = {};
}

// --- The tick

bool _ParticleManager::UpdateEffect(ParticleEffect* effect, float dt) {
    effect->visible = ptl_EffectCellsVisible(*effect);
    effect->ticked = true;
    for (auto& system : effect->systems)
        if (!system->Update(dt)) DeleteSystem(std::move(system));
    std::erase(effect->systems, nullptr);
    return !effect->systems.empty();
}

// The ended ones are released after the walk, because their callbacks may spawn and stop effects.
void _ParticleManager::Tick(float dt) {
    std::vector<ParticleEffect*> ended;
    for (ParticleEffect*& effect : live_)
        if (!UpdateEffect(effect, dt)) ended.push_back(std::exchange(effect, nullptr));
    std::erase(live_, nullptr);
    for (ParticleEffect* effect : ended) Remove(effect);
}
