// A gun on its way from one pose to another: up to the eye, down to the hip, out of sight.
#pragma once
#include "combat/weapons/defs/weapondef.h"

struct WeaponSlot;

struct PoseTransition {
    int remaining = 0;   // ticks
    GunPose step;        // what each tick takes off, towards the target
    GunPose current, target;
    WeaponSlot* slot = nullptr;   // whose weapon gives the poses
    bool running = false;
};

// From `from`, or from where it is while it still moves.
void pose_Start(PoseTransition* t, int ticks, const GunPose& from, const GunPose& to);
bool pose_Tick(PoseTransition* t);   // once a tick; true: it has just stopped
GunPose pose_Difference(const GunPose& a, const GunPose& b);
GunPose pose_Sum(const GunPose& a, const GunPose& b);
GunPose pose_Between(const GunPose& a, const GunPose& b, float part);   // 0: a, 1: b
