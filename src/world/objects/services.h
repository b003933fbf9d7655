// What the world asks of the rooms above it. They put their services in at start-up, and every one may be missing: the
// world runs without a picture, a sound or a network.
#pragma once
#include "core/math/fixed.h"
#include "world/objects/rules.h"

struct AnimChannel;
struct ComboObj;
struct DCB;
struct GpmModel;
struct ParticleEffect;
struct PersonDcb;
struct SndTrigSet;
struct SoundProfile;
struct VehicleDcb;

struct ModelPoint {
    const char* name = "";
    FixedVec position, direction;   // relative to the model
};

struct WorldServices {
    // Models, by the names that items.def gives.
    GpmModel* (*load_model)(const char* name) = nullptr;
    bool (*model_bounds)(const GpmModel* model, FixedVec* low, FixedVec* high) = nullptr;
    int (*userpoint_count)(const GpmModel* model) = nullptr;
    bool (*get_userpoint)(const GpmModel* model, int index, ModelPoint* out) = nullptr;   // from 0
    int (*model_parts)(const GpmModel* model) = nullptr;

    // Looks.
    void (*add_shadow)(DCB* object, int mode) = nullptr;   // 0 people, 1 others
    void (*add_face)(DCB* person) = nullptr;
    void (*add_lights)(DCB* object) = nullptr;              // those of its model
    void (*forget_render_effects)(DCB* object) = nullptr;   // its scars and shadow
    void (*object_removed)(DCB* object) = nullptr;          // lights, sounds, particles, animation channels
    ParticleEffect* (*spawn_effect)(const char* name, DCB* owner, FixedVec position, FixedVec direction) = nullptr;
    void (*stop_effect)(ParticleEffect* effect) = nullptr;
    int (*find_effect)(const char* name) = nullptr;   // a stock effect's number, 0 = none

    // Sound, by the names that items.def gives.
    SoundProfile* (*find_profile)(const char* name) = nullptr;
    SndTrigSet** (*profile_sets)(SoundProfile* profile) = nullptr;   // one for each slot
    SndTrigSet* (*find_sound)(const char* name) = nullptr;
    void (*play_sound)(DCB* object, SndTrigSet* sound) = nullptr;   // where the object is; null plays nothing

    // Rules of higher rooms.
    void (*clear_motion)(VehicleDcb* vehicle) = nullptr;   // vehicles/
    bool (*assign_seat)(PersonDcb* person, VehicleDcb* vehicle, int seat, int kind) = nullptr;
    bool (*mount_gun)(PersonDcb* person, VehicleDcb* gun, int seat) = nullptr;
    void (*release_weapon)(PersonDcb* person, DCB* mount) = nullptr;   // the gun goes back, the hand weapon returns
    void (*vehicle_order)(DCB* vehicle, int message, int value) = nullptr;        // an AI message
    void (*vehicle_setting)(DCB* vehicle, int setting, int b, int c) = nullptr;   // what no message carries
    void (*rebuild_proximity)() = nullptr;                                        // world/sim

    void (*push_vehicle)(VehicleDcb* vehicle, FixedVec direction, FixedVec point, Fixed massFactor) = nullptr;
    void (*explode)(DCB* source, FixedVec place, int type, bool small) = nullptr;   // combat/

    // Network: what the host tells its clients, and what a player asks of the host.
    void (*door_moved)(DCB* object, int part) = nullptr;
    void (*request_seat)(DCB* person, DCB* vehicle, int slot) = nullptr;
    void (*request_leave)(DCB* person, DCB* vehicle) = nullptr;
    void (*request_door)(DCB* door, int event) = nullptr;
};
extern WorldServices world_Services;

// The same, safe to call when nobody provides them.
int model_FindUserpoint(const GpmModel* model, const char* name);              // 1-based, 0 = none
bool model_GetUserpoint(const GpmModel* model, int number, ModelPoint* out);   // 1-based
