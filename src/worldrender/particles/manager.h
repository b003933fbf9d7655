// The particle manager: owns the definitions, the pool of live effects, and what all their systems share: light, wind,
// water level, random numbers, and the budget of memory. For the particle code itself; the game uses particles.h.
// ptl_LoadAll makes the one instance, ptl_Shutdown deletes it.
// The game itself does not call ParticleEffect::IsAlive.
#pragma once
#include "game/ticks.h"
#include "worldrender/particles/defs/definitions.h"
#include "worldrender/particles/particles.h"
#include "worldrender/particles/systems/chance.h"
#include "worldrender/particles/systems/system.h"

inline constexpr size_t PTL_EFFECTS = 1024;
inline constexpr size_t PTL_BUDGET_BYTES = 2u << 20;   // for the particles of all systems
inline constexpr float PTL_TICK_SECONDS = static_cast<float>(1 / TICKS_PER_REAL_SECOND);

// A live effect: one system for each member of its definition, and behind them their child systems.
struct ParticleEffect {
    EffectHandle handle;   // none: the record is free
    const _ParticleEffectDef* def = nullptr;
    std::vector<std::unique_ptr<_ParticleSystem>> systems;
    DCB* owner = nullptr;
    uint32_t rooms[4] = {};   // RoomRef: those that it started in
    bool visible = true;      // one of them is seen, or it is out of doors
    bool ticked = false;
    EffectCallback on_release = nullptr;
    void* callback_value = nullptr;

    void SetPosition(Vec3 position);
    void SetDirection(Vec3 direction);
    void EmitOnce(Vec3 position, Vec3 direction);
    void Stop();
    bool IsAlive() const;
};

// For tools that watch the particles; the game installs no hook.
enum ParticleEvent {
    PTL_EVENT_EFFECT_CREATED = 0,
    PTL_EVENT_EFFECT_REMOVED = 1,   // refused: its record stays taken
    PTL_EVENT_SYSTEM_CREATED = 2,
    PTL_EVENT_SYSTEM_DELETED = 3,   // refused: the system is the hook's to delete
    PTL_EVENT_MESSAGE = 5,          // the object is the text
};
using ParticleEventHook = bool (*)(_ParticleManager& manager, ParticleEvent event, const void* object, void* user);

class _ParticleManager {
public:
    ~_ParticleManager();
    bool IsEnabled() const { return ready; }

    // Null: the definition is not resolved, or the pool is full.
    ParticleEffect* Spawn(const _ParticleEffectDef& def, Vec3 position, Vec3 direction, bool automatic);
    _ParticleSystem* AddSystem(ParticleEffect* effect, _ParticleDef& def);      // null: the definition cannot run
    ParticleEffect* Find(EffectHandle handle);                                  // null: none, or over
    const std::vector<ParticleEffect*>& LiveEffects() const { return live_; }   // oldest first

    void Tick(float dt);
    void KillSystems(ParticleEffect* effect);
    void RemoveAll();

    void InitGfx();   // makes the shared buffers, where there is a device
    void ReleaseGfx();

    bool Raise(ParticleEvent event, const void* object);   // false: the hook refuses
    void Message(const std::string& text) { Raise(PTL_EVENT_MESSAGE, text.c_str()); }

    ParticleLibrary library;
    std::vector<const _ParticleEffectDef*> stock;   // stock number n is entry n - 1
    bool ready = false;                             // loading has ended

    uint32_t ambient_light = PTL_NEUTRAL_LIGHT, direct_light = PTL_NEUTRAL_LIGHT;
    Vec3 wind;   // metres a second
    float water_level = 0;
    bool has_water = false;
    float detail_scale = 1;
    ParticleChance chance;
    size_t budget_used = 0;   // bytes

    ParticleEventHook event_hook = nullptr;
    void* event_user = nullptr;

private:
    ParticleEffect* TakeRecord();
    bool UpdateEffect(ParticleEffect* effect, float dt);
    void DeleteSystem(std::unique_ptr<_ParticleSystem> system);
    void Remove(ParticleEffect* effect);   // it has left the live list

    ParticleEffect pool_[PTL_EFFECTS];
    size_t cursor_ = 0;   // where the search for a free record begins
    std::vector<ParticleEffect*> live_;
};

extern std::unique_ptr<_ParticleManager> ptl_Manager;

// Null unless particles are loaded and switched on.
inline _ParticleManager* ptl_GetManager() {
    return ptl_Manager && ptl_Manager->IsEnabled() ? ptl_Manager.get() : nullptr;
}
