// Keys of animations, on their way from the source to the file.
#pragma once
#include "world/models/files/bones.h"
#include <map>

// Keys of one number. The curve through them has no bumps that the keys don't have.
struct Curve {
    std::map<float, float> keys;
    float At(float frame, float length, bool loop) const;
};

// A bone's keys, one for each frame and one more; those on the way between their neighbours are left out.
BoneTrack anim_Thin(const std::vector<Quat>& keys);

// Adds a key, the shorter way round from the one before.
void anim_AddKey(std::vector<Quat>* keys, Quat key);
