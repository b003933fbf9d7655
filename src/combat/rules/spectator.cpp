#include "combat/rules/spectator.h"
#include "game/role.h"
#include "input/input.h"
#include "net/client/client.h"
#include "world/objects/dcb/pools.h"
#include "world/sim/soldier/person.h"
#include "world/sim/view/camera.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <utility>

SpectatorState spectator_State;

static constexpr Angle PITCH_MOST = 80 * ANGLE_DEGREE;
static constexpr Angle TURN_STEP = 0x1000000;   // 1.4 degrees a tick
static constexpr Fixed DISTANCE_STEP = FIXED_ONE / 8, NEAREST = FIXED_ONE, FARTHEST = 30 * FIXED_ONE;
static constexpr Fixed FLIGHT_SPEED = FIXED_ONE / 4;                        // a tick: 15 m/s
static constexpr Fixed LOWEST = FIXED_ONE / 2, HIGHEST = 200 * FIXED_ONE;   // of the flying eyes, above the ground

static void SetMode(SpectatorMode mode) {
    if (std::exchange(spectator_State.mode, mode) != mode) client_State.spectator_notice = SPECTATOR_NOTICE_TICKS;
}

static bool HasTarget() { return spectator_State.target && spectator_State.target != player_Local; }

static bool IsPlayerToFollow(const DCB* object) {
    return object->item_index && object != player_Local && (object->flags & DCB_PLAYER) &&
           !(object->flags & (DCB_HIDDEN | DCB_DEAD));
}

void spectator_AimCamera() {
    if (spectator_State.mode != SPECTATE_FREE && HasTarget())
        cam_SetTarget(spectator_State.target, CAMERA_SPECTATOR);
    else
        cam_SetTarget(player_Local, CAMERA_SPECTATOR);
}

void spectator_SetAllowed(bool allowed) {
    if (allowed == spectator_State.allowed) return;
    spectator_State = {.allowed = allowed};
    inp_SetSpectating(allowed);
    cam_SetTarget(player_Local, allowed ? CAMERA_SPECTATOR : CAMERA_EYES);
}

static void Follow(DCB* object, bool any) {
    SpectatorState& s = spectator_State;
    s.target = object;
    s.any_object = any;
    if (s.mode == SPECTATE_FREE) SetMode(SPECTATE_FOLLOW);
    spectator_AimCamera();
}

void spectator_Follow(DCB* object) {
    if (object && IsPlayerToFollow(object)) Follow(object, /*any=*/false);
}

void spectator_FollowAny(DCB* object) {
    bool player = object && object->flags & DCB_PLAYER;
    if (player) return spectator_Follow(object);
    if (object && object->item_index) Follow(object, /*any=*/true);
}

// Once round the pool of `from`, which comes last. Null: nobody.
static DCB* NextPlayer(const DCB* from, int direction) {
    int pool = dcb_PoolOf(from);
    if (pool < 0) return nullptr;
    int count = dcb_GetCount(pool), index = dcb_GetIndex(pool, from);
    for (int step = 0; step < count; ++step) {
        index = (index + (direction > 0 ? 1 : count - 1)) % count;
        if (DCB* object = dcb_GetObject(pool, index); IsPlayerToFollow(object)) return object;
    }
    return nullptr;
}

int spectator_CycleTarget(int direction) {
    SpectatorState& s = spectator_State;
    bool onFromTarget = s.target && !s.any_object;
    s.target = direction ? NextPlayer(onFromTarget ? s.target : player_Local, direction) : nullptr;
    s.any_object = false;
    if (!s.target) SetMode(SPECTATE_FREE);
    if (s.allowed) spectator_AimCamera();
    return s.target ? dcb_GetCount(dcb_PoolOf(s.target)) : 0;
}

void spectator_ShowNext(int direction) {
    if (spectator_CycleTarget(direction)) spectator_Follow(spectator_State.target);
}

void spectator_ForgetObject(const DCB* object) {
    if (object != spectator_State.target) return;
    spectator_CycleTarget(1);
    if (object == spectator_State.target) spectator_CycleTarget(0);   // they were the only one
}

// The free camera goes on from where the following one stood.
static void MovePlayerToCamera() {
    cam_UpdateView();
    player_Local->pose = cam_View.pose;
    player_Local->pose.position = cam_View.pose.position - player_Local->eye_offset;
    player_Local->previous = player_Local->pose;
}

void spectator_CycleMode(int direction) {
    SpectatorState& s = spectator_State;
    if (!direction || !player_Local) return;
    bool follows = direction > 0 ? s.mode == SPECTATE_FREE : s.mode != SPECTATE_FOLLOW;
    SetMode(follows ? SPECTATE_FOLLOW : SPECTATE_FREE);
    if (follows && !HasTarget()) spectator_CycleTarget(1);
    if (!follows && (direction < 0 || HasTarget())) MovePlayerToCamera();
    spectator_AimCamera();
}

// Their own body

static FixedVec WantedFlight(const PersonDcb& body) {
    if (!(body.control & CONTROL_MOVE)) return {};
    Angle way = person_GetMovingAngle(body);
    FixedPose ahead{{}, body.pose.yaw, body.pose.pitch, 0}, left{{}, body.pose.yaw + ANGLE_QUARTER, 0, 0};
    return math_PointAhead(ahead, math_Mul22(FLIGHT_SPEED, math_Cos(way))) +
           math_PointAhead(left, math_Mul22(FLIGHT_SPEED, math_Sin(way)));
}

// Through walls and people; the ground alone ends it, but for cellars.
static void Fly(PersonDcb* body) {
    FixedVec wanted = WantedFlight(*body), &speed = body->velocity, &at = body->pose.position;
    speed = speed + FixedVec{(wanted.x - speed.x) / 8, (wanted.y - speed.y) / 8, (wanted.z - speed.z) / 8};
    at = at + speed;
    Fixed ground = polytrn_GetGroundHeight(at.x, at.y) - body->eye_offset.z;
    if (!body->rooms[0]) at.z = std::clamp(at.z, ground + LOWEST, ground + HIGHEST);
}

void spectator_MoveBody(PersonDcb* body) {
    const SpectatorState& s = spectator_State;
    bool watchesToo = HasTarget() && !s.any_object && s.target->flags & DCB_HIDDEN;   // since they are out of the game
    if (watchesToo) spectator_CycleTarget(1);
    body->flags &= ~(DCB_AIRBORNE | DCB_IN_WATER);
    body->parent = body->support = nullptr;
    body->eye_offset = body->previous_eyes = {0, 0, person_GetEyeHeight(STANCE_STAND)};
    if (s.mode == SPECTATE_FREE || !HasTarget()) return Fly(body);
    body->velocity = {};
    body->pose = {s.target->pose.position, cam_View.followYaw, cam_View.followPitch, 0};
}

// Commands

static void PitchCamera(int64_t by) {
    cam_View.followPitch = static_cast<Angle>(std::clamp<int64_t>(cam_View.followPitch + by, -PITCH_MOST, PITCH_MOST));
}

void spectator_MoveCamera(int command) {
    ViewCamera& c = cam_View;
    if (command == ACTION_CAMERA_LEFT) c.followYaw += TURN_STEP;
    if (command == ACTION_CAMERA_RIGHT) c.followYaw -= TURN_STEP;
    if (command == ACTION_CAMERA_UP) PitchCamera(TURN_STEP);
    if (command == ACTION_CAMERA_DOWN) PitchCamera(-TURN_STEP);
    if (command == ACTION_CAMERA_FORWARD) c.followDistance = std::max(c.followDistance - DISTANCE_STEP, NEAREST);
    if (command == ACTION_CAMERA_BACK) c.followDistance = std::min(c.followDistance + DISTANCE_STEP, FARTHEST);
}

// The free camera is the player's own object: the camera's keys move them. A following one is moved by their keys.
static constexpr struct {
    ActionId camera, movement;
} SAME_WAY[] = {
    {ACTION_CAMERA_LEFT, ACTION_TURN_LEFT},   {ACTION_CAMERA_RIGHT, ACTION_TURN_RIGHT},
    {ACTION_CAMERA_UP, ACTION_LOOK_UP},       {ACTION_CAMERA_DOWN, ACTION_LOOK_DOWN},
    {ACTION_CAMERA_FORWARD, ACTION_FORWARD},  {ACTION_CAMERA_BACK, ACTION_BACK},
    {ACTION_CAMERA_LEFT, ACTION_STRAFE_LEFT}, {ACTION_CAMERA_RIGHT, ACTION_STRAFE_RIGHT},
};

static int FilterFree(int command, int value) {
    for (auto row : SAME_WAY)
        if (row.camera == command) return inp_ExecuteCommand(row.movement, value);
    return 0;
}

static int FilterFollowing(int command, int value) {
    for (auto row : SAME_WAY)
        if (row.movement == command) return inp_ExecuteCommand(row.camera, value);
    int64_t turn = int64_t{value} * 65536;
    if (command == ACTION_LOOK_PITCH || command == ACTION_LOOK_PITCH_BACK)
        PitchCamera(turn);
    else if (command == ACTION_LOOK_HEADING || command == ACTION_LOOK_HEADING_BACK)
        cam_View.followYaw -= static_cast<Angle>(turn);
    else
        return 0;
    return 1;
}

static bool IsMovement(int command) {
    bool walks = command >= ACTION_BACK && command <= ACTION_TURN_RIGHT && command != ACTION_JUMP;
    return walks || (command >= ACTION_LOOK_PITCH && command <= ACTION_LOOK_HEADING_BACK);
}

int spectator_FilterCommand(int command, int value) {
    const SpectatorState& s = spectator_State;
    if (!s.allowed) return 0;
    if (s.mode == SPECTATE_FREE) return FilterFree(command, value);
    if (!s.target) {
        spectator_CycleTarget(1);
        return 0;
    }
    return s.mode == SPECTATE_FOLLOW ? FilterFollowing(command, value) : IsMovement(command);
}
