// The view camera: where the player looks from. Follows a target in one of a few modes.
// cam_TickChase once per tick keeps the chase camera's memory; cam_UpdateView once per frame gives the pose that the
// frame is drawn from, between two ticks as far as the frame lies between them. It also runs at the end of a tick,
// for sounds and rules that ask where the camera is.
#pragma once
#include "core/math/fixed.h"
#include <optional>

struct DCB;

enum CameraMode {
    CAMERA_EYES = 0,
    CAMERA_CHASE = 1,
    CAMERA_BEHIND = 3,
    CAMERA_DEAD = 4,
    CAMERA_SPECTATOR = 186,
    CAMERA_CINEMATIC = 187
};

inline constexpr Fixed EYES_OFF_WALLS = 0x4C00;   // 0.3 m: nearer, the near plane's corners look through a wall

struct ViewCamera {
    FixedPose pose;
    DCB* target = nullptr;
    FixedVec targetPlace;   // at the last tick
    int mode = CAMERA_EYES;
    bool free = false;   // a cinematic places it; the target is left alone
    FixedVec shake;      // decays by itself; explosions and engines add to it
    Angle chaseYaw = 0, chasePitch = 0;
    Fixed chaseDistance = 0;
    Angle previousYaw = 0, previousPitch = 0;   // of the chase camera at the start of the tick, as is the distance
    Fixed previousDistance = 0;
    Fixed room = 0;                         // behind the target, when it was last drawn: so far it steps back
    Angle followYaw = 0, followPitch = 0;   // of a spectator who follows another player: they turn it themselves
    Angle followedYaw = 0;                  // the chase camera's, when this one last turned with it
    Fixed followDistance = 4 * FIXED_ONE;
    std::optional<FixedVec> killer;   // of the local player: where they stood when they fired
};
extern ViewCamera cam_View;

// How much of the way from the last tick to the next one has passed when a frame is drawn: 0 to 1.0.
extern Fixed sim_FrameFraction;

// An object's pose at the moment of the frame: what is drawn moves evenly whatever the frame rate.
FixedPose sim_GetDrawPose(const DCB* object);
FixedPose sim_GetDrawPose(const FixedPose& before, const FixedPose& now);

void cam_SetTarget(DCB* object, int mode);
void cam_WatchKiller(FixedVec place);   // the local player's, who has just died; their own place for none
void cam_TickChase();
void cam_UpdateView();
