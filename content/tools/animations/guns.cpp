// How weapons move before their owner's eyes, in the language of lines that script.h tells:
//
//   gun SOURCE.model FILE.3di                 the first-person model; its parts are the channels
//   animation FILE.bad TICKS ... end          62 ticks are a second
//     at TICK PART x y z  yaw pitch roll      metres and degrees from where the part rests; what is left out is 0
//
// The first part carries the others: they go and turn with it, and their own numbers count in its axes.
#include "../models/plan.h"
#include "../script.h"
#include "body.h"
#include "curve.h"
#include "game/ticks.h"
#include <optional>

namespace {

using PartCurves = std::array<Curve, 6>;

std::array<float, 6> At(const PartCurves& curves, float tick, float length) {
    std::array<float, 6> now{};
    for (size_t i = 0; i < now.size(); ++i)
        if (!curves[i].keys.empty()) now[i] = curves[i].At(tick, length, false);
    return now;
}

Bytes Bake(const ModelPlan& gun, const std::vector<PartCurves>& parts, uint32_t ticks) {
    constexpr Mat3 IDENTITY = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
    BoneAnimation out;
    out.framesPerSecond = TICKS_PER_SECOND;
    out.frames = ticks;
    out.flags = PLAY_TRANSLATIONS;
    std::vector<std::vector<Quat>> keys(parts.size());
    for (const PlanPart& part : gun.parts) out.bones.push_back({part.name, IDENTITY});
    for (uint32_t tick = 0; tick <= ticks; ++tick) {
        Mat3 carrier = IDENTITY;
        for (size_t i = 0; i < parts.size(); ++i) {
            auto now = At(parts[i], static_cast<float>(tick), static_cast<float>(ticks));
            Mat3 turn = math_Mul3x3(carrier, body_Turn(&now[3]));
            anim_AddKey(&keys[i], body_Key(turn));
            out.translations.push_back(body_FilePlace(body_Apply(carrier, {now[0], now[1], now[2]})));
            if (i == 0) carrier = turn;
        }
    }
    for (const auto& list : keys) out.tracks.push_back(anim_Thin(list));
    out.framesPerMotion = out.framesPerEvent = ticks;
    out.motion = {{}, {}};
    out.events = {{}, {}};
    return bonefile_Write(out);
}

}   // namespace

void make_GunAnimations(const MakeSource& source, MakeContent* content) {
    Script script(source, {"animation"});
    std::optional<ModelPlan> gun;
    script.Run([&](const std::string& what, Words& w) {
        if (what == "gun") {
            std::string file = w.Name(), model = w.Name();
            gun = model_Read({"models/" + file, source.file.parent_path().parent_path() / "models" / file}, model);
            return;
        }
        if (what != "animation" || !gun) w.Fail("a \"gun\" stands first, then its animations");
        std::string name = w.Name();
        auto ticks = static_cast<uint32_t>(std::max(1.0f, w.Number()));
        std::vector<PartCurves> parts(gun->parts.size());
        script.RunBlock(w.Line(), [&](const std::string& at, Words& line) {
            if (at != "at") line.Fail("a key is written: at TICK PART x y z  yaw pitch roll");
            float tick = line.Number();
            std::string part = line.Name();
            size_t i = 0;
            while (i < parts.size() && gun->parts[i].name != part) ++i;
            if (i == parts.size()) line.Fail("%s has no part \"%s\"", gun->name.c_str(), part.c_str());
            for (Curve& curve : parts[i]) curve.keys[tick] = line.Number(0);
        });
        content->Add(source, name, Bake(*gun, parts, ticks));
    });
}
