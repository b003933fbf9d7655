// What the world needs to know of the running game, and what it asks of rooms above it.
// The shell copies the settings in before a mission loads; the higher rooms put their services in at start-up.
// Every service may be missing: the world runs without a picture, a sound or a network.
#pragma once
#include "core/math/fixed.h"

struct AnimChannel;
struct ComboObj;
struct DCB;
struct GpmModel;
struct ParticleEffect;
struct PersonDcb;
struct VehicleDcb;

struct GameRules {
    bool host = true; // this program decides: it has the server role, as in every single-player game
    bool network_game = false;
    int game_type = 0x10020; // game-type code
    int options = 0;         // the option word `mpattrib`
    int max_players = 1;
    int teams = 2;
    int player_class = 8;  // the character class that the player chose, 5 to 9
    int difficulty = 1;    // 0 easy, 1 normal, 2 hard
    int shadow_detail = 0; // above 0: objects cast shadows and people have faces
    int tick = 0;          // the game tick, set at the start of each
};
extern GameRules game_Rules;

// The person that is played on this machine; null before there is one.
extern PersonDcb* player_Local;

struct Userpoint {
    const char* name = "";
    FixedVec position, direction; // relative to the model
};

struct WorldServices {
    // Models, by the names that items.def gives.
    GpmModel* (*load_model)(const char* name) = nullptr;
    bool (*model_bounds)(const GpmModel* model, FixedVec* low, FixedVec* high) = nullptr;
    int (*userpoint_count)(const GpmModel* model) = nullptr;
    bool (*get_userpoint)(const GpmModel* model, int index, Userpoint* out) = nullptr; // from 0
    int (*model_parts)(const GpmModel* model) = nullptr;

    // Looks.
    void (*add_shadow)(DCB* object, int mode) = nullptr; // 0 people, 1 others
    void (*add_face)(DCB* person) = nullptr;
    void (*forget_render_effects)(DCB* object) = nullptr; // its scars and shadow
    void (*object_removed)(DCB* object) = nullptr;        // lights, sounds, particles, animation channels
    ParticleEffect* (*spawn_effect)(const char* name, DCB* owner, FixedVec position, FixedVec direction) = nullptr;
    void (*stop_effect)(ParticleEffect* effect) = nullptr;
    void (*play_sound)(DCB* object, int profileSlot) = nullptr;

    // Rules of higher rooms.
    void (*clear_motion)(VehicleDcb* vehicle) = nullptr; // vehicles/
    bool (*assign_seat)(PersonDcb* person, VehicleDcb* vehicle, int seat, int kind) = nullptr;
    void (*release_weapon)(PersonDcb* person, DCB* mount) = nullptr; // the gun goes back, the hand weapon returns
    void (*vehicle_order)(DCB* vehicle, int message, int value) = nullptr;
    void (*rebuild_proximity)() = nullptr; // world/sim

    void (*push_vehicle)(VehicleDcb* vehicle, FixedVec direction, FixedVec point, Fixed massFactor) = nullptr;
    void (*explode)(DCB* source, FixedVec place, int type, bool small) = nullptr; // combat/

    // Network: what the host tells its clients, and what a player asks of the host.
    void (*door_moved)(DCB* object, int part) = nullptr;
    void (*request_seat)(DCB* person, DCB* vehicle, int slot) = nullptr;
    void (*request_leave)(DCB* person, DCB* vehicle) = nullptr;
};
extern WorldServices world_Services;

// The same, safe to call when nobody provides them.
int model_FindUserpoint(const GpmModel* model, const char* name);           // 1-based, 0 = none
bool model_GetUserpoint(const GpmModel* model, int number, Userpoint* out); // 1-based
