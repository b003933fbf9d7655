// Particle effects as the rest of the game sees them: found by name, spawned, moved, stopped.
// Owns the definitions, which are read once, and the live effects, which are ticked after the world and removed at a
// mission's end or restart. Drawing is in draw/passes.h, the effects that code names in stock.h.
//
// An effect that was not created is "none", and every call accepts "none" and stale handles. Every spawn
// gives "none" with /NOPARTICLES, which loads nothing either, and on a dedicated server, where only a mission's markers
// have theirs. Effects never change the world or its random streams.
// Safe without a device.
// The game itself does not call ptl_SpawnStockEffectAt and ptl_WriteDefinitions.
#pragma once
#include "core/math/fixed.h"
#include "worldrender/particles/handle.h"
#include <span>
#include <string_view>

struct DCB;
struct GpmModel;

enum ParticleSpawnFlag : uint32_t {
    SPAWN_HAS_DIRECTION = 0x2,
    SPAWN_DIRECTION_BITS = 0x3,   // either says so
    SPAWN_MANUAL = 0x4,           // emits only by ptl_EmitAt, and lives until it is stopped or killed
};

// Called once, when the effect is over.
using EffectCallback = void (*)(EffectHandle effect, void* value);
// The usual callback: `handle` is the address of an EffectHandle, which is cleared if it still holds this effect.
void ptl_ClearHandle(EffectHandle effect, void* handle);

struct ParticleSpawnRequest {
    uint32_t flags = 0;     // ParticleSpawnFlag
    int stock_number = 0;   // from 1; below that the name is used
    const char* name = nullptr;
    DCB* owner = nullptr;   // with one, an effect that starts in a room is seen only with that room
    FixedVec position, direction;
    // Picks: 0 leaves it to chance; else 0 to 1.0, a place between the ends of the definition's range.
    Fixed emission_pick = 0;   // rate and duration
    Fixed age_pick = 0;        // the particles' life
    EffectCallback on_release = nullptr;
    void* callback_value = nullptr;
};

// --- Definitions

int ptl_LoadAll(uint32_t key);   // every particle file; only the first call reads. The key unscrambles
void ptl_CheckEffectNames();     // fills the numbers of stock.h, and links the definitions to each other
void ptl_PrepareMission();
bool ptl_IsReady();   // false: no definitions are loaded, so no name can be found
// Its stock number, from 1, valid for the rest of the run; 0: none. An unknown name gets a copy of "stockeffect".
int ptl_FindStockEffect(std::string_view name);
// For scripts and the messages that carry them: the same on every machine with the same files. From 1; 0: no such.
int ptl_GetEffectNumber(std::string_view name);
const char* ptl_GetEffectName(int number);   // null: no such
// All that are loaded, as one particle file for authors to copy from. False: there are none, or the disk is full.
bool ptl_WriteDefinitions(std::string_view path);

// --- Spawning. A `direction` that is given replaces the request's.

EffectHandle ptl_SpawnEffect(const ParticleSpawnRequest& request, const FixedVec* direction = nullptr);
EffectHandle ptl_SpawnStockEffect(DCB* owner, const FixedVec* direction, FixedVec position, int stockNumber);
EffectHandle ptl_SpawnStockEffectAt(DCB* owner, const FixedVec* direction, Fixed x, Fixed y, Fixed height,
                                    int stockNumber);
// One at each userpoint whose bit is set. Returns how many were tried; `results` takes as many as fit.
int ptl_SpawnAtUserpoints(DCB* object, const GpmModel* model, uint16_t mask, int stockNumber,
                          std::span<EffectHandle> results = {});

// --- A live effect

bool ptl_IsEffectLive(EffectHandle effect);
// Null, or a pick of 0, keeps what it has.
void ptl_MoveEffect(EffectHandle effect, const FixedVec* position, const FixedVec* direction = nullptr,
                    Fixed emissionPick = 0, Fixed agePick = 0);
void ptl_EmitAt(EffectHandle effect, FixedVec position);   // one particle of each of its systems, upwards
void ptl_SetEffectCallback(EffectHandle effect, EffectCallback callback, void* value);
void ptl_StopEffect(EffectHandle effect);   // it emits no more; its particles live to their end
inline void ptl_StopEffectIfAny(EffectHandle effect) { ptl_StopEffect(effect); }
void ptl_KillEffect(EffectHandle effect);   // its particles vanish now; the next tick releases it

// --- The effects of an object

void ptl_UpdateObjectEffect(DCB* object);   // takes `object->effect` along, at its item's idle point
void ptl_DetachObjectEffect(DCB* object);   // stops and clears `object->effect`, if the object owns it
void ptl_StopStockEffect(const DCB* owner, int stockNumber);
// The object is removed: all its effects stop, and lose their owner and their callbacks.
void ptl_ForgetObject(const DCB* object);

// --- Tick and end

void ptl_SetWaterLevel(Fixed height);   // 0: no water. Before the objects are set up; ptl_Tick keeps it current
void ptl_Tick();                        // rests in a pause
bool ptl_ToggleVisible();               // whether particles are drawn from now on
int ptl_CountEffects();
struct ParticleTotals {
    int systems = 0, particles = 0;
    int most = 0;   // particles that the systems have had, each at its time
};
ParticleTotals ptl_CountParticles();
void ptl_RemoveAllEffects();   // before objects and weapon slots go: release callbacks write into them
void ptl_Shutdown();
