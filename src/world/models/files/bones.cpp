#include "world/models/files/bones.h"
#include "core/files/files.h"
#include "core/log/assert.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "game/ticks.h"
#include "world/models/files/vectors.h"
#include <algorithm>
#include <cctype>
#include <cmath>

namespace {

// The file: little-endian, every offset from its start.
//
//   0  2 words, not read          32  offset of the event table        64  offset of the root motion
//   8  frames a second            36  event records                    68  frames an event record
//  12  frames                     40  16 bytes, not read               72  not read
//  16  play flags                 56  frames a motion sample           76  offset, not read
//  20  bones                      60  not read
//  24  offset of the bones: 100 bytes each (name 40, 24 not read, rest rotation 9 floats); the translations follow
//  28  offset of the tracks: 12 bytes each (segments, offset of their lengths, offset of their keys)
constexpr size_t HEADER_SIZE = 80;
constexpr size_t BONE_SIZE = 100;
constexpr size_t BONE_REST = 64;
constexpr size_t NAME_SIZE = 40;
constexpr uint32_t MOST_FRAMES = 20000;
constexpr float LARGEST_VALUE = 1000;   // metres, or an element of a rotation

ByteReader At(const Bytes& file, uint32_t offset) {
    ByteReader r(file);
    r.Seek(offset);
    return r;
}

// What poses and motion are made of ends up in fixed point. False for a NaN too.
bool FitsFixed(std::initializer_list<float> values) {
    return std::ranges::all_of(values, [](float value) { return std::abs(value) <= LARGEST_VALUE; });
}

bool ReadTrack(const Bytes& file, ByteReader& table, BoneTrack* track) {
    uint32_t segments = table.U32() & 0xFFFF;
    ByteReader lengths = At(file, table.U32());
    ByteReader keys = At(file, table.U32());
    if (!lengths.Fits(segments, 2) || !keys.Fits(segments + 1, 16)) return false;
    for (uint32_t i = 0; i < segments; ++i) track->lengths.push_back(lengths.U16());
    for (uint32_t i = 0; i <= segments; ++i) {
        Quat q;
        q.x = keys.F32();
        q.y = keys.F32();
        q.z = keys.F32();
        q.w = keys.F32();
        if (!FitsFixed({q.x, q.y, q.z, q.w})) return false;
        track->keys.push_back(q);
    }
    return true;
}

}   // namespace

bool bonefile_Read(const Bytes& file, BoneAnimation* out) {
    BoneAnimation a;
    ByteReader head(file);
    head.Skip(8);
    a.framesPerSecond = head.U32();
    a.frames = head.U32();
    a.flags = head.U32();
    uint32_t bones = head.U32(), boneTable = head.U32(), trackTable = head.U32();
    uint32_t eventTable = head.U32(), events = head.U32();
    head.Skip(16);
    a.framesPerMotion = std::max(head.U32(), 1u);
    head.Skip(4);
    uint32_t motionTable = head.U32();
    a.framesPerEvent = std::max(head.U32(), 1u);
    if (file.size() < HEADER_SIZE || a.frames == 0 || a.frames > MOST_FRAMES || bones == 0 || bones > MOST_BONES)
        return false;

    ByteReader r = At(file, boneTable);
    if (!r.Fits(bones, BONE_SIZE)) return false;
    for (uint32_t i = 0; i < bones; ++i) {
        BoneAnimation::Bone bone;
        bone.name = r.Text(NAME_SIZE);
        for (char& c : bone.name) c = static_cast<char>(std::toupper(static_cast<unsigned char>(c)));
        r.Skip(BONE_REST - NAME_SIZE);
        for (auto& row : bone.rest.m) {
            for (float& e : row) e = r.F32();
            if (!FitsFixed({row[0], row[1], row[2]})) return false;
        }
        a.bones.push_back(std::move(bone));
    }
    if (a.flags & PLAY_TRANSLATIONS) {
        size_t count = size_t{a.frames + 1} * bones;
        if (!r.Fits(count, 12)) return false;
        a.translations.reserve(count);
        for (size_t i = 0; i < count; ++i) {
            Vec3 t = a.translations.emplace_back(file_ReadVec3(r));
            if (!FitsFixed({t.x, t.y, t.z})) return false;
        }
    }

    r = At(file, trackTable);
    for (uint32_t i = 0; i < bones; ++i) {
        BoneTrack track;
        if (!ReadTrack(file, r, &track)) return false;
        a.tracks.push_back(std::move(track));
    }

    r = At(file, motionTable);
    for (uint32_t i = 0, n = a.frames / a.framesPerMotion + 1; i < n && motionTable && r.Fits(1, 24); ++i) {
        RootMotion m;
        m.x = r.F32();
        m.y = r.F32();
        m.z = r.F32();
        m.a = r.F32();
        m.b = r.F32();
        m.flags = r.U32();
        if (!FitsFixed({m.x, m.y, m.z, m.a, m.b})) return false;
        a.motion.push_back(m);
    }

    r = At(file, eventTable);
    if (events && !r.Fits(events, 8)) return false;
    size_t budget = file.size() / 4;   // lists that share their bytes could ask for any amount of memory
    for (uint32_t i = 0; i < events; ++i) {
        uint32_t count = r.U32();
        ByteReader list = At(file, r.U32());
        if (!list.Fits(count, 4) || count > budget) return false;
        budget -= count;
        std::vector<uint32_t> numbers;
        for (uint32_t k = 0; k < count; ++k) numbers.push_back(list.U32());
        a.events.push_back(std::move(numbers));
    }
    if (r.Failed()) return false;
    *out = std::move(a);
    return true;
}

Bytes bonefile_Write(const BoneAnimation& a) {
    ByteWriter w;
    w.Zeros(8);
    w.U32(a.framesPerSecond);
    w.U32(a.frames);
    w.U32(a.flags);
    w.U32(static_cast<uint32_t>(a.bones.size()));
    w.Zeros(12);
    w.U32(static_cast<uint32_t>(a.events.size()));
    w.Zeros(16);
    w.U32(a.framesPerMotion);
    w.Zeros(8);
    w.U32(a.framesPerEvent);
    w.Zeros(8);
    auto here = [&w](size_t field) { w.Patch32(field, static_cast<uint32_t>(w.Position())); };

    here(24);
    for (const auto& bone : a.bones) {
        w.Text(bone.name, NAME_SIZE);
        w.Zeros(BONE_REST - NAME_SIZE);
        for (const auto& row : bone.rest.m)
            for (float e : row) w.F32(e);
    }
    for (Vec3 t : a.translations) {
        w.F32(t.x);
        w.F32(t.y);
        w.F32(t.z);
    }

    here(28);
    size_t table = w.Position();
    w.Zeros(a.tracks.size() * 12);
    for (size_t i = 0; i < a.tracks.size(); ++i) {
        const BoneTrack& track = a.tracks[i];
        w.Patch32(table + i * 12, static_cast<uint32_t>(track.lengths.size()));
        here(table + i * 12 + 4);
        for (uint16_t length : track.lengths) w.U16(length);
        here(table + i * 12 + 8);
        for (const Quat& q : track.keys)
            for (float e : {q.x, q.y, q.z, q.w}) w.F32(e);
    }

    here(32);
    table = w.Position();
    w.Zeros(a.events.size() * 8);
    for (size_t i = 0; i < a.events.size(); ++i) {
        w.Patch32(table + i * 8, static_cast<uint32_t>(a.events[i].size()));
        here(table + i * 8 + 4);
        for (uint32_t number : a.events[i]) w.U32(number);
    }

    here(64);
    for (const RootMotion& m : a.motion) {
        for (float e : {m.x, m.y, m.z, m.a, m.b}) w.F32(e);
        w.U32(m.flags);
    }
    return w.Release();
}

BoneAnimation* bonefile_LoadBonesFile(std::string_view name) {
    Bytes file;
    if (!file_ReadAll(name, &file)) {
        err_Log(text_Format("bonefile_LoadBonesFile: Couldn't find %s", std::string(name).c_str()));
        return nullptr;
    }
    auto* animation = new BoneAnimation;
    if (file.size() > MOST_BONE_FILE || !bonefile_Read(file, animation)) {
        log_Problem("%s: %s", std::string(name).c_str(),
                    file.size() > MOST_BONE_FILE ? "longer than 500,000 bytes" : "the animation is damaged");
        delete animation;
        return nullptr;
    }
    animation->fileName = name;
    return animation;
}

void bone_StartAnimation(BonePlayer* player, AnimPlay* play, const BoneAnimation* animation, uint32_t flags,
                         float phase) {
    play->animation = animation;
    play->flags = (flags & PLAY_DEFAULTS ? animation->flags : flags) & 0xFFFF;
    play->phase = phase;
    play->rate =
        static_cast<float>(animation->framesPerSecond) / TICKS_PER_SECOND / static_cast<float>(animation->frames);
    player->events = bone_GetEventRecord(player->current);
}

static BonePose PoseAt(const BonePlayer& player, size_t bone);

static std::vector<BonePose> PoseNow(const BonePlayer& player) {
    std::vector<BonePose> pose;
    size_t count = std::min(player.current.animation->bones.size(), player.pending.animation->bones.size());
    for (size_t i = 0; i < count; ++i) pose.push_back(PoseAt(player, i));
    return pose;
}

void bone_BlendTo(BonePlayer* player, const BoneAnimation* animation, int ticks, uint32_t startFrame, uint32_t flags) {
    player->start = player->current.animation && player->pending.animation ? PoseNow(*player) : std::vector<BonePose>{};
    bone_StartAnimation(player, &player->pending, animation, flags, 0);
    if (startFrame >= animation->frames) startFrame = 0;
    player->pending.phase = player->pending.rate * static_cast<float>(startFrame);
    player->blendTicks = ticks;
    player->blendFraction = 0;
    player->blendStep = 1.0f / static_cast<float>(ticks);
    player->events = bone_GetEventRecord(player->pending);
}

const std::vector<uint32_t>* bone_GetEventRecord(const AnimPlay& play) {
    const BoneAnimation* a = play.animation;
    if (!a || a->events.empty()) return nullptr;
    auto i = static_cast<size_t>(play.phase * static_cast<float>(a->frames) / static_cast<float>(a->framesPerEvent));
    return &a->events[std::min(i, a->events.size() - 1)];
}

static RootMotion SampleOne(const AnimPlay& play) {
    const BoneAnimation* a = play.animation;
    if (!a || a->motion.empty()) return {};
    auto i = static_cast<size_t>(play.phase * static_cast<float>(a->frames) / static_cast<float>(a->framesPerMotion));
    return a->motion[std::min(i, a->motion.size() - 1)];
}

RootMotion bone_SampleMotion(const BonePlayer& player) {
    RootMotion m = SampleOne(player.current);
    if (!player.pending.animation) return m;
    RootMotion n = SampleOne(player.pending);
    float t = player.blendFraction, s = 1 - t;
    return {m.x * s + n.x * t, m.y * s + n.y * t, m.z * s + n.z * t, m.a * s + n.a * t, m.b * s + n.b * t, n.flags};
}

static Quat KeyAt(const AnimPlay& play, size_t bone) {
    const BoneTrack& track = play.animation->tracks[bone];
    float frame = play.phase * static_cast<float>(play.animation->frames);
    auto whole = static_cast<uint32_t>(frame);
    uint32_t start = 0;
    for (size_t k = 0; k < track.lengths.size(); ++k) {
        uint32_t end = start + track.lengths[k];
        if (end > whole)
            return math_QuatSlerp(track.keys[k], track.keys[k + 1],
                                  (frame - static_cast<float>(start)) / track.lengths[k]);
        start = end;
    }
    return track.keys[0];
}

static bool HasTranslations(const AnimPlay& play) { return !play.animation->translations.empty(); }

static Vec3 TranslationAt(const AnimPlay& play, size_t bone) {
    const BoneAnimation& a = *play.animation;
    float frame = play.phase * static_cast<float>(a.frames);
    if (frame == 0) frame = 1;
    size_t row = std::min(static_cast<size_t>(frame), size_t{a.frames} - 1);
    float t = std::min(frame - static_cast<float>(row), 1.0f);
    const Vec3* at = &a.translations[row * a.bones.size() + bone];
    return at[0] * (1 - t) + at[a.bones.size()] * t;
}

static BonePose Between(const BonePose& a, const BonePose& b, float t) {
    return {math_QuatSlerp(a.turn, b.turn, t), a.move * (1 - t) + b.move * t};
}

static BonePose PoseOf(const AnimPlay& play, size_t bone) {
    return {KeyAt(play, bone), HasTranslations(play) ? TranslationAt(play, bone) : Vec3{}};
}

static BonePose PoseAt(const BonePlayer& player, size_t bone) {
    const AnimPlay &a = player.current, &b = player.pending;
    BonePose from = PoseOf(a, bone);
    if (!b.animation) return from;
    float t = player.blendFraction;
    BonePose to = PoseOf(b, bone);
    if (!HasTranslations(a)) from.move = to.move;
    if (!HasTranslations(b)) to.move = from.move;
    if (bone < player.start.size()) from = Between(player.start[bone], from, t);
    return Between(from, to, t);
}

int bone_EvaluatePose(const BonePlayer& player, Mat4* out) {
    const AnimPlay &a = player.current, &b = player.pending;
    if (!a.animation) return 0;
    const BoneAnimation& skeleton = player.skeleton ? *player.skeleton : *a.animation;
    size_t posed = a.animation->bones.size();
    if (b.animation) posed = std::min(posed, b.animation->bones.size());

    for (size_t i = 0; i < skeleton.bones.size(); ++i) {
        auto [q, move] = i < posed ? PoseAt(player, i) : BonePose{{0, 0, 0, 1}, {}};
        out[i] = math_3x3To4x4(math_Mul3x3(math_Transpose3x3(skeleton.bones[i].rest), math_QuatToMatrix(q)));
        if (skeleton.flags & PLAY_TRANSLATIONS) {
            out[i].m[3][0] = move.x;
            out[i].m[3][1] = move.y;
            out[i].m[3][2] = move.z;
        }
    }
    return static_cast<int>(skeleton.bones.size());
}

// The pose in the model's axes: bones mirror x. Turns every part about its own pivot; the callers then hang it
// on the part that carries it.
static int TurnParts(const BonePlayer& player, int count, Mat4* out, Vec3* positions) {
    Mat4 bones[MOST_BONES];
    int posed = bone_EvaluatePose(player, bones);
    if (posed) posed = std::min(posed, static_cast<int>(player.current.animation->bones.size()));
    for (int i = 0; i < count; ++i) {
        out[i] = i < posed || posed == 0 ? math_FloatIdentity() : out[0];
        positions[i] = {};
        if (i >= posed) continue;
        for (int r = 0; r < 3; ++r)
            for (int c = 0; c < 3; ++c) out[i].m[r][c] = (r == 0) != (c == 0) ? -bones[i].m[c][r] : bones[i].m[c][r];
        positions[i] = {-bones[i].m[3][0], bones[i].m[3][1], bones[i].m[3][2]};
    }
    return posed;
}

// Between two turns; close ones, so a straight line will do.
static Mat4 LerpRotation(const Mat4& a, const Mat4& b, float t) {
    auto row = [&](int r) {
        return Vec3{a.m[r][0], a.m[r][1], a.m[r][2]} * (1 - t) + Vec3{b.m[r][0], b.m[r][1], b.m[r][2]} * t;
    };
    Vec3 x = math_Normalize(row(0)), y = math_Normalize(row(1) - x * math_Dot(x, row(1))), z = math_Cross(x, y);
    return {{{x.x, x.y, x.z, 0}, {y.x, y.y, y.z, 0}, {z.x, z.y, z.z, 0}, {0, 0, 0, 1}}};
}

static void AddLayer(const PoseLayer& layer, int count, Mat4* out) {
    Mat4 turns[MOST_BONES];
    Vec3 positions[MOST_BONES];
    int posed = layer.player ? TurnParts(*layer.player, count, turns, positions) : 0;
    for (int i = 0; i < count; ++i) {
        if (!(layer.parts >> i & 1)) continue;
        if (i < posed) out[i] = layer.weight < 1 ? LerpRotation(out[i], turns[i], layer.weight) : turns[i];
        out[i] = math_MulFloatMatrix(out[i], layer.turn);
    }
}

static void Move(Mat4* m, Vec3 by) {
    m->m[3][0] += by.x;
    m->m[3][1] += by.y;
    m->m[3][2] += by.z;
}

static void TurnAbout(Mat4* m, Vec3 pivot) {
    Vec3 t = math_RotateFloat(*m, pivot * -1);
    m->m[3][0] = t.x;
    m->m[3][1] = t.y;
    m->m[3][2] = t.z;
}

int bone_PoseSubObjects(const BonePlayer& player, const PosedPart* parts, int count, Mat4* out,
                        const PoseLayer* layer) {
    ASSERT(count <= MOST_BONES);
    Vec3 positions[MOST_BONES];
    count = std::min(count, MOST_BONES);
    int posed = TurnParts(player, count, out, positions);
    if (layer) AddLayer(*layer, count, out);
    for (int i = 0; i < count; ++i) {
        TurnAbout(&out[i], parts[i].pivot);
        // The root carries itself: its pivot then stands at the bone's own position.
        const Mat4 carrier = out[std::clamp(parts[i].parent, 0, count - 1)];
        Move(&out[i], math_TransformFloat(carrier, parts[i].pivot) + positions[i]);
    }
    return posed;
}

int bone_PoseCollisionObjects(const BonePlayer& player, const PosedPart* parts, int count, Mat4* out,
                              const PoseLayer* layer) {
    ASSERT(count <= MOST_BONES);
    Vec3 positions[MOST_BONES];
    count = std::min(count, MOST_BONES);
    int posed = TurnParts(player, count, out, positions);
    if (layer) AddLayer(*layer, count, out);
    for (int i = 0; i < count; ++i) {
        int parent = std::clamp(parts[i].parent, 0, count - 1);
        TurnAbout(&out[i], parts[parent].pivot);
        // Where the root goes, what can be hit goes with it, as what is drawn does.
        Move(&out[i], i > 0 ? math_TransformFloat(out[parent], parts[i].pivot) + positions[i] : positions[0]);
    }
    return posed;
}
