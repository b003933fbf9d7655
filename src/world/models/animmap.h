// Animation maps: which bone animations a kind of body plays for each animation state. A map is a ".adm" text named
// after the model; "default.adm" and "failsafe.bad" stand in for what is missing. A state with several animations
// plays them in turn.
// Every person has two channels on its map, for the body and for the upper body; weapons have one.
// animmap_Init at mission start, animmap_AdvanceObject once a tick for every person, animmap_Shutdown when the game
// is left.
#pragma once
#include "world/models/animstates.h"
#include "world/models/files/bones.h"
#include <string_view>

struct AnimMap;
struct DCB;
struct GpmModel;

struct AnimChannel {
    DCB* owner = nullptr;
    AnimMap* map = nullptr;
    BonePlayer player;
    int state = 0;
    const BoneAnimation* animation = nullptr;
    // These go between 0 and 1 while something begins or ends. The first two are used on the upper body's channel, the
    // last on the body's.
    float hands_weight = 0;   // of what the hands do by themselves, as in a reload
    float look_weight = 1;    // of turning to where they look, which the dead no longer do
    float lying_weight = 0;   // of lying along the ground
    Fixed climbed = 0;        // the height that the root motion had reached at the last tick
};

// What the body's animation moves a person by in one tick, 16.16. Their walk takes the first two: the ground and their
// fall decide how high they are.
struct AnimMotion {
    Fixed forward = 0, right = 0;
    Fixed up = 0;
    Fixed height = 0;   // travelled since the animation began
    Fixed ground = 0;   // of the root above the ground
    uint32_t flags = 0;
};

void animmap_Init();   // again: restarts every channel
void animmap_Shutdown();

// Makes the map current for the next attachment; the channel can be used as it is (weapons). 1: a map with channels
// was found or the file was read.
int animmap_LoadMap(std::string_view name, uint32_t key, AnimChannel** channel);
void animmap_AttachToObject(DCB* object);
void animmap_DetachObject(DCB* object);
void animmap_FreeChannel(AnimChannel* channel);
void animmap_BindModelBones(GpmModel* model);   // finds how each level is drawn and posed

void animmap_AdvanceObject(AnimMotion* motion, DCB* object);   // motion may be null
void animmap_AdvanceWeaponAnim(AnimChannel* channel);
void animmap_SetAnimation(AnimChannel* channel, int state);
int animmap_GetLength(AnimChannel* channel, int state);         // in ticks; the state's next animation takes its turn
bool animmap_HasState(const AnimChannel* channel, int state);   // its own animation, not state 0's

// Five characters of prefix, then the state's name ("anim_idle"); -1: unknown.
int animmap_FindStateByName(std::string_view token);
inline Vec3 animmap_TransformPoint(const Mat4& m, Vec3 point) { return math_TransformFloat(m, point); }
