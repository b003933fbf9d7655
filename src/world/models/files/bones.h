// Bone animations (".bad" files) and the poses that they give.
// An animation holds a track of rotation keys for each bone, optionally a translation per frame, the root motion
// that moves a soldier over the ground, and events. A BonePlayer plays one, or blends two. A pose becomes
// matrices for the sub-objects of a segmented model, or for the objects of its collision model.
// Animation maps (animmap.h) decide what plays; they load the files and own them.
// The game itself does not call bonefile_Write.
#pragma once
#include "core/bytes/bytes.h"
#include "core/math/floatmath.h"
#include <string>
#include <string_view>
#include <vector>

inline constexpr int MOST_BONES = 64;
inline constexpr size_t MOST_BONE_FILE = 500000;   // bytes

enum PlayFlags : uint32_t {
    PLAY_LOOP = 0x1,
    PLAY_TRANSLATIONS = 0x2,   // the file carries a translation per bone and frame
    PLAY_DEFAULTS = 0x1000,    // when starting: take the file's own flags
    PLAY_ENDED = 0x10000,
    PLAY_HELD = 0x20000,   // the end was reached while a hold was asked for
    PLAY_HOLD_ASKED = 0x40000,
};

struct BoneTrack {
    std::vector<uint16_t> lengths;   // of each segment, in frames; they add up to the frame count
    std::vector<Quat> keys;          // one more than segments
};
struct RootMotion {
    float x = 0, y = 0, z = 0;   // half metres right, up and forward a tick
    float a = 0, b = 0;          // height travelled so far, height above the ground
    uint32_t flags = 0;
};
struct BoneAnimation {
    struct Bone {
        std::string name;   // upper case
        Mat3 rest;
    };
    std::string fileName;
    uint32_t framesPerSecond = 0, frames = 0;
    uint32_t flags = 0;   // the play flags that it starts with
    std::vector<Bone> bones;
    std::vector<BoneTrack> tracks;    // one a bone
    std::vector<Vec3> translations;   // frames + 1 rows of one for each bone; empty without PLAY_TRANSLATIONS
    uint32_t framesPerMotion = 1;
    std::vector<RootMotion> motion;
    uint32_t framesPerEvent = 1;
    std::vector<std::vector<uint32_t>> events;
};

struct AnimPlay {
    const BoneAnimation* animation = nullptr;
    float phase = 0;   // 0 to 1
    float rate = 0;    // phase a tick
    uint32_t flags = 0;
};
struct BonePose {
    Quat turn;
    Vec3 move;
};
struct BonePlayer {
    AnimPlay current;
    AnimPlay pending;     // being blended in; no animation when not blending
    int blendTicks = 0;   // left
    float blendFraction = 0, blendStep = 0;
    std::vector<BonePose> start;                     // of this blend, when it has cut another one short
    const BoneAnimation* skeleton = nullptr;         // whose bone list the pose uses; none: the current one's
    const std::vector<uint32_t>* events = nullptr;   // where it began; bone_GetEventRecord goes on with the play
};

// Null for a missing, oversized or damaged file, with a line in the log.
BoneAnimation* bonefile_LoadBonesFile(std::string_view name);
bool bonefile_Read(const Bytes& file, BoneAnimation* out);
Bytes bonefile_Write(const BoneAnimation& animation);   // for the tool that makes the files

void bone_StartAnimation(BonePlayer* player, AnimPlay* play, const BoneAnimation* animation, uint32_t flags,
                         float phase);
void bone_BlendTo(BonePlayer* player, const BoneAnimation* animation, int ticks, uint32_t startFrame, uint32_t flags);
const std::vector<uint32_t>* bone_GetEventRecord(const AnimPlay& play);
RootMotion bone_SampleMotion(const BonePlayer& player);   // of the current play, or of both mixed

// One matrix a bone, space for MOST_BONES; returns the bone count.
int bone_EvaluatePose(const BonePlayer& player, Mat4* out);

// What of a sub-object or a collision object a pose needs: its pivot in renderer axes and the object that
// carries it, which comes before it (or is itself, for the root).
struct PosedPart {
    Vec3 pivot;
    int parent;
};
// What some of the parts do in place of the rest: an upper body that aims while the legs walk.
struct PoseLayer {
    uint64_t parts = 0;                   // bit for each
    const BonePlayer* player = nullptr;   // none: as the others
    float weight = 1;                     // of its animation
    Mat4 turn = math_FloatIdentity();     // then, in the model's axes
};
// Fill `count` matrices of a model's sub-objects or collision objects; return the animation's bone count.
int bone_PoseSubObjects(const BonePlayer& player, const PosedPart* parts, int count, Mat4* out,
                        const PoseLayer* layer = nullptr);
int bone_PoseCollisionObjects(const BonePlayer& player, const PosedPart* parts, int count, Mat4* out,
                              const PoseLayer* layer = nullptr);
