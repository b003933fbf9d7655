// Animation sources, in the language of lines that script.h tells. Places are metres from where the body stands
// (x forward, y left, z up), turns are degrees of yaw, pitch and roll, in the body's axes unless it says otherwise.
//
//   body SOURCE.model FILE.3di                the model that is moved; body.h names its parts
//   pose NAME [like POSE] ... end             with lines of a channel and its numbers
//   animation FILE.bad FRAMES [loop] [like POSE] ... end     31 frames are a second
//
// Channels (numbers that are left out are 0):
//   hips x y z  yaw pitch roll
//   chest yaw pitch roll, look yaw pitch roll         the chest, the head
//   shoulder_r, shoulder_l yaw pitch roll             in the chest's axes
//   gun x y z  yaw pitch roll                         its grip, from the right shoulder
//   fore x y z                                        where the left hand holds it, from the grip
//   grip_r, grip_l 0 to 1                             how much the hand keeps to the gun
//   hand_r, hand_l x y z  yaw pitch roll              where it is without: from its shoulder, in the chest's axes
//   elbow_r, elbow_l, knee_r, knee_l degrees          how far they point outwards
//   foot_r, foot_l x y z  yaw pitch roll              the sole below the ankle
//
// In an animation such a line holds all the time; these change it:
//   at FRAME CHANNEL ...                      a key; between keys the value flows
//   at FRAME by CHANNEL ...                   a key that far from the value that holds all the time
//   at FRAME like POSE                        a key for all channels
//   walk FORWARD LEFT [stand part] [lift m] [roll part] [bob m] [sway degrees]    metres a second. The body moves with
//                                             this speed, and a foot on the ground stays where it is. `stand` is the
//                                             part of a step that a foot is on the ground; its path is laid round the
//                                             keyed place. The hips go up and down and turn with the steps, the chest
//                                             against them
//   walk 0 0 turn DEGREES [as above]          a second, to the left: the feet step round on the spot, and make no noise
//   move FORWARD LEFT                         the same speed without steps
//
// Walking feet raise the events 1 (right) and 2 (left) when they touch the ground.
// Who moves on and on without steps swims: each stroke raises event 1.
#include "../script.h"
#include "body.h"
#include "curve.h"
#include "game/ticks.h"
#include <algorithm>
#include <cmath>
#include <cstddef>
#include <map>
#include <memory>
#include <numbers>
#include <optional>

namespace {

constexpr uint32_t FRAMES_A_SECOND = 31;
constexpr size_t POSE_NUMBERS = sizeof(BodyPose) / sizeof(float);
const std::set<std::string> BLOCKS = {"pose", "animation"};

struct Channel {
    size_t first, count;
};
const std::map<std::string, Channel>& Channels() {
#define CHANNEL(member)                                                                                                \
    Channel { offsetof(BodyPose, member) / sizeof(float), sizeof(BodyPose::member) / sizeof(float) }
#define SIDES(name, member)                                                                                            \
    {name "_r", Channel{offsetof(BodyPose, member) / sizeof(float), sizeof(BodyPose::member) / sizeof(float) / 2}}, {  \
        name "_l", Channel {                                                                                           \
            (offsetof(BodyPose, member) + sizeof(BodyPose::member) / 2) / sizeof(float),                               \
                sizeof(BodyPose::member) / sizeof(float) / 2                                                           \
        }                                                                                                              \
    }
    static const std::map<std::string, Channel> CHANNELS = {
        {"hips", CHANNEL(hips)}, {"chest", CHANNEL(chest)},   {"look", CHANNEL(look)}, {"gun", CHANNEL(gun)},
        {"fore", CHANNEL(fore)}, SIDES("shoulder", shoulder), SIDES("grip", grip),     SIDES("hand", hand),
        SIDES("elbow", elbow),   SIDES("knee", knee),         SIDES("foot", foot)};
    return CHANNELS;
#undef CHANNEL
#undef SIDES
}

struct Numbers {   // a BodyPose, number by number
    float v[POSE_NUMBERS] = {};
    BodyPose Pose() const {
        BodyPose pose;
        std::copy_n(v, POSE_NUMBERS, reinterpret_cast<float*>(&pose));
        return pose;
    }
};

struct Walk {
    float forward = 0, left = 0, turn = 0, stand = 0.6f, lift = 0.1f, roll = 1, bob = 0.02f, sway = 6;
    bool steps = true;
};

struct Animation {
    Numbers base;
    std::map<size_t, Curve> curves;
    uint32_t frames = 1;
    bool loop = false;
    std::optional<Walk> walk;
};

// Moves a foot along its step; `phase` 0 is where it comes down.
void Step(const Walk& walk, float cycle, float phase, float* foot) {
    float speed = std::hypot(walk.forward, walk.left);
    float ahead = speed > 0 ? walk.forward / speed : 0;
    float reach = walk.stand / 2, travel, lift = 0, pitch = 0;
    // Walking backwards, the foot rolls the other way.
    float stance = phase / walk.stand, swing = (phase - walk.stand) / (1 - walk.stand);
    bool down = phase < walk.stand;
    float s = ahead < 0 ? 1 - stance : stance, q = ahead < 0 ? 1 - swing : swing;
    if (down) {
        travel = reach - phase;
        pitch = s < 0.16f ? 16 * (1 - s / 0.16f) : s > 0.6f ? -42 * std::pow((s - 0.6f) / 0.4f, 1.4f) : 0;
    } else {
        float t = swing, u = 1 - t, tangent = -(1 - walk.stand);
        travel = -reach * (1 + 2 * t) * u * u + tangent * t * u * u + reach * t * t * (3 - 2 * t) - tangent * t * t * u;
        lift = walk.lift * std::sin(std::numbers::pi_v<float> * std::pow(t, 0.8f));
        pitch = q < 0.25f ? -42 - 40 * q : -52 + (68 * (q - 0.25f) / 0.75f) * (1 + 0.3f * (1 - q));
    }
    pitch *= walk.roll * std::abs(ahead);
    foot[0] += travel * walk.forward * cycle;
    foot[1] += travel * walk.left * cycle;
    float round[] = {travel * walk.turn * cycle, 0, 0};
    Vec3 place = body_Apply(body_Turn(round), {foot[0], foot[1], 0});
    foot[0] = place.x, foot[1] = place.y, foot[3] += round[0];
    // The heel, or the ball, stays on its place while the sole turns.
    Vec3 contact = {pitch > 0 ? -0.06f : 0.13f, 0, 0};
    float turn[] = {foot[3], 0, 0};
    Vec3 flat = body_Apply(body_Turn(turn), contact);
    foot[4] += pitch;
    Vec3 turned = body_Apply(body_Turn(foot + 3), contact);
    foot[0] += flat.x - turned.x;
    foot[1] += flat.y - turned.y;
    foot[2] += flat.z - turned.z + lift;
}

// What the body does with the steps; it is lowest when both feet are down.
void Sway(const Walk& walk, float phase, BodyPose* pose) {
    float angle = phase * 2 * std::numbers::pi_v<float>, c = std::cos(angle), s = std::sin(angle);
    float turn = walk.forward < 0 ? -walk.sway : walk.sway;
    pose->hips[1] -= walk.sway * 0.002f * s;
    pose->hips[2] -= walk.bob / 2 * std::cos(2 * angle);
    pose->hips[3] += turn * 0.8f * c;
    pose->hips[5] -= walk.sway * 0.25f * s;
    pose->chest[0] -= turn * 0.6f * c;
    pose->gun[2] -= walk.bob / 3 * std::cos(2 * angle);
    pose->gun[3] -= turn * 0.25f * c;
}

Bytes Bake(const Animation& a, const Body& body) {
    constexpr Mat3 IDENTITY = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
    BoneAnimation out;
    out.framesPerSecond = FRAMES_A_SECOND;
    out.frames = a.frames;
    out.flags = PLAY_TRANSLATIONS | (a.loop ? uint32_t{PLAY_LOOP} : 0);
    for (const char* name : BODY_PART_NAMES) out.bones.push_back({name, IDENTITY});
    std::vector<Quat> keys[BODY_PARTS];
    auto length = static_cast<float>(a.frames);
    out.framesPerEvent = 1;
    for (uint32_t f = 0; f <= a.frames; ++f) {
        Numbers now = a.base;
        for (auto& [number, curve] : a.curves) now.v[number] = curve.At(static_cast<float>(f), length, a.loop);
        BodyPose pose = now.Pose();
        std::vector<uint32_t>& events = out.events.emplace_back();
        if (a.walk && a.walk->steps) {
            Sway(*a.walk, static_cast<float>(f) / length, &pose);
            float speed = std::hypot(a.walk->forward, a.walk->left);
            for (int side : {0, 1}) {
                float phase = static_cast<float>(f) / length + 0.5f * static_cast<float>(side);
                phase -= std::floor(phase);
                Step(*a.walk, length / static_cast<float>(FRAMES_A_SECOND), phase, pose.foot[side]);
                if (speed > 0 && phase * length < 1) events.push_back(static_cast<uint32_t>(side) + 1);
            }
        }
        if (a.walk && !a.walk->steps && a.loop && f == a.frames / 4) events.push_back(1);
        Mat3 turns[BODY_PARTS];
        Vec3 hips;
        body.Pose(pose, turns, &hips);
        for (int i = 0; i < BODY_PARTS; ++i) {
            anim_AddKey(&keys[i], body_Key(turns[i]));
            out.translations.push_back(i ? Vec3{} : body_FilePlace(hips));
        }
    }
    for (const auto& list : keys) out.tracks.push_back(anim_Thin(list));

    // Half metres a tick, 62 ticks a second.
    RootMotion motion;
    if (a.walk) motion.x = -a.walk->left * 2 / TICKS_PER_SECOND, motion.z = a.walk->forward * 2 / TICKS_PER_SECOND;
    out.framesPerMotion = a.frames;
    out.motion = {motion, motion};
    return bonefile_Write(out);
}

class AnimationReader {
public:
    AnimationReader(const MakeSource& source, MakeContent* content) : script_(source, BLOCKS), content_(content) {}
    void Run() {
        script_.Run([this](const std::string& what, Words& w) {
            if (what == "body") {
                std::string file = w.Name(), model = w.Name();
                MakeSource from{"models/" + file, script_.source.file.parent_path().parent_path() / "models" / file};
                try {
                    body_ = std::make_unique<Body>(model_Read(from, model));
                } catch (const std::string& part) {
                    w.Fail("%s lacks the part %s in its place", model.c_str(), part.c_str());
                }
            } else if (what == "pose") {
                std::string name = w.Name();
                Numbers pose = w.Take("like") ? Pose(w) : Numbers{};
                script_.RunBlock(
                    w.Line(), [&](const std::string& channel, Words& line) { Read(line, Find(channel, line), &pose); });
                poses_[name] = pose;
            } else if (what == "animation") {
                Make(w);
            } else {
                w.Fail("\"%s\" does not stand here", what.c_str());
            }
        });
    }

private:
    Script script_;
    MakeContent* content_;
    std::unique_ptr<Body> body_;
    std::map<std::string, Numbers> poses_;

    const Numbers& Pose(Words& w) {
        std::string name = w.Name();
        auto found = poses_.find(name);
        if (found == poses_.end()) w.Fail("there is no pose \"%s\"", name.c_str());
        return found->second;
    }
    static Channel Find(const std::string& name, Words& w) {
        auto found = Channels().find(name);
        if (found == Channels().end()) w.Fail("\"%s\" is no channel", name.c_str());
        return found->second;
    }
    static void Read(Words& w, Channel channel, Numbers* pose) {
        for (size_t i = 0; i < channel.count; ++i) pose->v[channel.first + i] = w.Number(0);
    }

    void Make(Words& w) {
        Animation a;
        std::string name = w.Name();
        a.frames = static_cast<uint32_t>(std::max(1.0f, w.Number()));
        a.loop = w.Take("loop");
        if (w.Take("like")) a.base = Pose(w);
        script_.RunBlock(w.Line(), [&](const std::string& what, Words& line) {
            if (what == "at") {
                Key(&a, line);
            } else if (what == "walk" || what == "move") {
                Walk walk;
                walk.steps = what == "walk";
                walk.forward = line.Number(), walk.left = line.Number();
                while (line.More()) {
                    if (line.Take("turn"))
                        walk.turn = line.Number();
                    else if (line.Take("stand"))
                        walk.stand = line.Number();
                    else if (line.Take("lift"))
                        walk.lift = line.Number();
                    else if (line.Take("roll"))
                        walk.roll = line.Number();
                    else if (line.Take("bob"))
                        walk.bob = line.Number();
                    else if (line.Take("sway"))
                        walk.sway = line.Number();
                    else
                        line.Fail("\"%s\" is not understood here", line.Name().c_str());
                }
                a.walk = walk;
            } else {
                Read(line, Find(what, line), &a.base);
            }
        });
        if (!body_) w.Fail("no \"body\" stands before this");
        content_->Add(script_.source, name, Bake(a, *body_));
    }
    void Key(Animation* a, Words& w) {
        float frame = w.Number();
        if (frame < 0 || frame > static_cast<float>(a->frames)) w.Fail("the animation has %u frames", a->frames);
        if (a->loop && frame == static_cast<float>(a->frames)) frame = 0;
        if (w.Take("like")) {
            const Numbers& pose = Pose(w);
            for (size_t i = 0; i < POSE_NUMBERS; ++i) a->curves[i].keys[frame] = pose.v[i];
            return;
        }
        bool by = w.Take("by");
        Channel channel = Find(w.Name(), w);
        Numbers value;
        Read(w, channel, &value);
        for (size_t i = channel.first; i < channel.first + channel.count; ++i)
            a->curves[i].keys[frame] = value.v[i] + (by ? a->base.v[i] : 0);
    }
};

}   // namespace

void make_Animations(const MakeSource& source, MakeContent* content) { AnimationReader(source, content).Run(); }
