// View selection: how the player sees the world in this frame. Chosen anew each time, from their state and their
// weapon.
#pragma once
#include "core/math/fixed.h"

struct FrameView {
    FixedPose pose;
    Fixed fov = 0;   // degrees
    bool terrain = true, sky = true;
    bool spectating = false;
    bool scope = false, sight = false;
    bool inset = false;   // a scope whose picture stands beside what the eye sees
    bool thermal = false, monitor = false;
    bool binoculars = false;
    bool night = false;
    bool weapon = false;   // the gun is in view
    bool cinematic = false;
};
FrameView view_Choose();
FrameView view_ChooseCinematic();   // its camera, which may be the player's eyes

void view_FollowZeroing(FixedPose* pose);   // a scope that is set to a distance looks lower than the barrel
