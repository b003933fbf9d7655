// Shots on the server: every round of a game is made here, after the checks that a player's shot has to pass.
// Owns the ring of the last 256, from which the world update tells the other players.
#pragma once
#include "server/checks/pace.h"
#include "world/objects/dcb/dcb.h"
#include <span>

struct ServerPlayerSlot;

struct ServerShot {
    ServerPlayerSlot* slot = nullptr;   // null: the shooter is no player
    bool replayed = false;              // from a client's request: their weapon here fires it, and reports it once more
    DCB* shooter = nullptr;
    uint8_t flags = 0;   // ShotFlag
    int index = 0;       // of the weapon, or of the ammunition
    FixedPose muzzle;
    DCB* target = nullptr;
    DCB* ignored = nullptr;     // never hit by the round
    uint8_t aim = 0;            // AimFlag
    uint8_t extra = 0;          // the gun's index, or the power of a throw
    uint16_t round_id = 0;      // of a replayed one: the client's
    bool from_charge = false;   // that they laid earlier: not even their own program has fired it yet
    uint16_t charge_stat = 0;   // its weapon's "statid"
};

// The numbers are those of the logs.
enum ShotResult {
    SHOT_FIRED = 0,
    SHOT_NO_WEAPON = -3,
    SHOT_AMMO_FAILED = -4,
    SHOT_FIRED_WITHOUT_SLOT = -5,   // no refusal: a computer soldier's or a vehicle's
    SHOT_FAILED = -6,
    SHOT_NOT_HERE = -7,
    SHOT_NO_PLAYER = -8,
    SHOT_WRONG_OWNER = -9,
    SHOT_DEAD = -10,
    SHOT_NEEDS_SEAT = -12,
    SHOT_RESTRICTED = -14,
    SHOT_NO_ROUNDS = -15,
    SHOT_WEAPON_REFUSED = -16,
    SHOT_TOO_FAR = -17,
};
ShotResult server_ClientFiredRound(const ServerShot& shot);
bool server_RecordFiredRound(const ServerShot& shot);   // unchecked; false: it has no ammunition

// What a line has held up comes at once. It flies one after another, as fast as their weapon fires: who keeps silent
// for a moment can't empty a magazine in one burst.
struct HeldUpShot {
    ServerShot shot;
    Pace pace;   // theirs, when it came: it flies once that owes no time
};
void server_FireHeldUp();   // every tick

struct FiredRound {
    int32_t frame = 0;
    DcbHandle shooter = DCB_NONE;
    FixedVec muzzle;
    Angle yaw = 0, pitch = 0;   // as it was aimed: every machine adds the same dispersion
    uint16_t round_id = 0;
    uint8_t flags = 0, aim = 0, extra = 0, index = 0;
    bool from_charge = false;
};
inline constexpr size_t FIRED_ROUNDS_MOST = 256;
std::span<const FiredRound> server_FiredRounds();   // as they lie: once it is full, the newest takes the oldest's place
void server_ClearFiredRounds();
// Of these what a player has not been told of, the nearest to them first. Good until the next call.
std::span<const FiredRound* const> server_PickUnseenRounds(ServerPlayerSlot* slot);
