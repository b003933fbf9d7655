// A body that takes poses: hands and feet go where they are told, elbows and knees follow. Model axes, metres, degrees.
// Its parts have the names below. At rest it stands upright with its upper arms down and its forearms forward, so that
// a hand that is not turned holds a rifle level.
#pragma once
#include "../models/plan.h"
#include "world/models/files/bones.h"

enum BodyPart {
    HIPS,
    BELLY,
    CHEST,
    SHOULDER_R,
    SHOULDER_L,
    UPPER_ARM_R,
    UPPER_ARM_L,
    THIGH_R,
    THIGH_L,
    FOREARM_R,
    FOREARM_L,
    CALF_R,
    CALF_L,
    NECK,
    HEAD,
    HAND_R,
    HAND_L,
    FOOT_R,
    FOOT_L,
    BODY_PARTS
};
extern const char* const BODY_PART_NAMES[BODY_PARTS];

// Three numbers of a place are followed by yaw, pitch and roll. Sides: 0 right, 1 left.
struct BodyPose {
    float hips[6];
    float chest[3], look[3];   // of chest and head, in the body's axes, not in those of what carries them
    float shoulder[2][3];      // ... in the chest's
    float gun[6];              // the grip, from the right shoulder
    float grip[2];             // 1: the hand is on the gun, 0: where `hand` says
    float hand[2][6];          // the palm, from its shoulder, in the chest's axes
    float elbow[2], knee[2];   // how far they point outwards
    float foot[2][6];          // the sole below the ankle
    float fore[3];             // where the left hand holds the gun, from its grip
};

struct Body {
    std::string modelName;
    Vec3 pivots[BODY_PARTS];   // from the carrier's pivot
    int parents[BODY_PARTS];
    Vec3 palms[2];   // from the wrist

    explicit Body(const ModelPlan& model);   // throws the name of a part that is missing or out of order
    void Pose(const BodyPose& pose, Mat3 turns[BODY_PARTS], Vec3* hips) const;
};

Mat3 body_Turn(const float* yawPitchRoll);
Vec3 body_Apply(const Mat3& turn, Vec3 v);
Quat body_Key(const Mat3& turn);   // as animation files keep it
Vec3 body_FilePlace(Vec3 place);
