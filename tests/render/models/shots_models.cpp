// Contact sheets of the starter content's models.
#include "render/scene.h"
#include "world/models/files/bones.h"
#include <algorithm>
#include <memory>

namespace {

struct Sheet {
    Sheet(int columns, int rows, int cellWidth, int cellHeight)
        : scene(cellWidth, cellHeight), across(columns), picture(columns * cellWidth, rows * cellHeight) {}
    template <class F> void Add(F&& submit) {
        Picture cell = scene.Draw(submit);
        int x0 = next % across * cell.width, y0 = next / across * cell.height;
        ++next;
        for (int y = 0; y < cell.height && y0 + y < picture.height; ++y)
            std::copy_n(&cell.pixels[static_cast<size_t>(y * cell.width)], cell.width,
                        &picture.pixels[static_cast<size_t>((y0 + y) * picture.width + x0)]);
    }
    ModelScene scene;
    int across, next = 0;
    Picture picture;
};

Mat4 Turned(float degrees) { return math_FloatRotationY(degrees * 3.14159265f / 180); }

// As large as the cell allows.
void AddThing(Sheet* sheet, const char* name, std::initializer_list<float> yaws) {
    GpmModel* model = modelgpm_GetModel(name);
    if (!model) return;
    Vec3 low = math_FixedToFloatVec(model->collision.bounds.min),
         high = math_FixedToFloatVec(model->collision.bounds.max);
    sheet->scene.LookAt((low + high) * 0.5f, math_Length(high - low) * 1.55f, 0, 16);
    for (float yaw : yaws) {
        Mat4 place =
            math_MulFloatMatrix(math_FloatTranslation(-(low.x + high.x) / 2, 0, -(low.z + high.z) / 2), Turned(yaw));
        place = math_MulFloatMatrix(place, math_FloatTranslation((low.x + high.x) / 2, 0, (low.z + high.z) / 2));
        sheet->Add([&] { ModelScene::Submit(model, place); });
    }
}

struct PosedBody {
    GpmModel* model;
    std::vector<Mat4> parts;
    Mat4 At(const char* point, const Mat4& place) const {   // without it: at the body's feet
        const GpmUserpoint* found = modelgpm_FindUserpointByName(model, point);
        if (!found) return place;
        Vec3 at = math_FixedToFloatVec(found->position);
        Mat4 inPart = math_FloatTranslation(at.x, at.y, at.z);
        return math_MulFloatMatrix(math_MulFloatMatrix(inPart, parts[static_cast<size_t>(found->subObject)]), place);
    }
};

// In the middle of an animation.
PosedBody Pose(const char* name, const char* animationName, float phase) {
    PosedBody body{modelgpm_GetModel(name), {}};
    std::unique_ptr<BoneAnimation> animation(bonefile_LoadBonesFile(animationName));
    if (!body.model || !animation) return {};
    BonePlayer player;
    bone_StartAnimation(&player, &player.current, animation.get(), PLAY_DEFAULTS, phase);
    std::vector<PosedPart> parts;
    for (const RModelSubObj& part : body.model->levels[0].subObjects) parts.push_back({part.pivot, part.bone});
    body.parts.resize(parts.size());
    bone_PoseSubObjects(player, parts.data(), static_cast<int>(parts.size()), body.parts.data());
    return body;
}

// With its weapon in the right hand; null: with nothing.
void SubmitBody(const char* name, const char* animationName, float phase, const char* weapon, const Mat4& place) {
    PosedBody body = Pose(name, animationName, phase);
    if (!body.model) return;
    render_QueueModel(&body.model->levels[0], body.parts.data(), &place, 0);
    if (weapon && modelgpm_FindUserpointByName(body.model, "HAND"))
        ModelScene::Submit(modelgpm_GetModel(weapon), body.At("HAND", place));
}

void AddRun(Sheet* sheet, const char* animation, int count, float yaw, const char* weapon = "rifle") {
    for (int i = 0; i < count; ++i) {
        float phase = (static_cast<float>(i) + 0.01f) / static_cast<float>(count);
        sheet->Add([&] { SubmitBody("soldier", animation, phase, weapon, Turned(yaw)); });
    }
}

struct Death {
    const char* animation;
    Vec3 middle;   // of who lies
};
constexpr Death DEATHS[] = {
    {"s_die_b.bad", {0, 0, -0.7f}}, {"s_die_f.bad", {0, 0, 0.5f}},   {"s_die_d.bad", {}},
    {"s_die_r.bad", {0.45f, 0, 0}}, {"s_die_l.bad", {-0.45f, 0, 0}}, {"s_die_0.bad", {0, 0, 0.4f}}};

void SubmitDeath(const Death& death, float phase, float yaw) {
    Mat4 ground = math_FloatTranslation(0, -0.02f, 0);   // a crate, flat and wide
    ground.m[0][0] = ground.m[2][2] = 4, ground.m[1][1] = 0.02f;
    ModelScene::Submit(modelgpm_GetModel("crate"), ground);
    Mat4 middle = math_FloatTranslation(-death.middle.x, 0, -death.middle.z);
    SubmitBody("soldier", death.animation, phase, "rifle", math_MulFloatMatrix(middle, Turned(yaw)));
}

}   // namespace

SHOT(models_soldier) {
    Sheet sheet(6, 3, 250, 260);
    for (float yaw : {200.0f, 90.0f, 330.0f})
        for (auto [model, animation] : {std::pair{"soldier", "s_idle.bad"},
                                        {"soldier", "s_walk_f.bad"},
                                        {"soldier", "s_run.bad"},
                                        {"guard", "s_aim.bad"},
                                        {"soldier", "s_crouch.bad"},
                                        {"soldier", "s_prone.bad"}}) {
            bool lies = animation[2] == 'p';
            sheet.scene.LookAt({0, lies ? 0.3f : 0.9f, 0}, lies ? 3.0f : 2.9f, 0, 10);
            sheet.Add([&] {
                SubmitBody(model, animation, 0.01f, "rifle",
                           math_MulFloatMatrix(math_FloatTranslation(0, 0, lies ? 0.5f : 0), Turned(yaw)));
            });
        }
    return sheet.picture;
}

SHOT(models_moving) {
    Sheet sheet(8, 9, 150, 170);
    sheet.scene.LookAt({0, 0.85f, 0}, 3.2f, 0, 8);
    for (const char* name : {"s_walk_f.bad", "s_run.bad", "s_walk_r.bad", "s_low_f.bad", "s_crawl_f.bad",
                             "s_run2pr.bad", "s_reload.bad", "s_wave.bad"})
        AddRun(&sheet, name, 8, name[2] == 'r' && name[4] == 'l' ? 160.0f : 110.0f);
    AddRun(&sheet, "s_stab.bad", 8, 110, "knife");
    return sheet.picture;
}

SHOT(models_falling) {
    constexpr int MOMENTS = 8;
    Sheet sheet(MOMENTS, 6, 190, 170);
    sheet.scene.LookAt({0, 0.6f, 0}, 4.2f, 0, 12);
    for (const Death& death : DEATHS)
        for (int i = 0; i < MOMENTS; ++i)
            sheet.Add([&] { SubmitDeath(death, 0.01f + 0.1f * static_cast<float>(i), 130); });
    return sheet.picture;
}

// They lie flat, with all their limbs on the ground.
SHOT(models_dead) {
    Sheet sheet(4, 6, 360, 230);
    for (const Death& death : DEATHS)
        for (auto [yaw, pitch] : {std::pair{90.0f, 8.0f}, {0.0f, 15.0f}, {215.0f, 25.0f}, {90.0f, 88.0f}}) {
            sheet.scene.LookAt({0, 0.15f, 0}, 2.9f, 0, pitch);
            sheet.Add([&] { SubmitDeath(death, 0.999f, yaw); });
        }
    return sheet.picture;
}

SHOT(models_face) {
    Sheet sheet(3, 2, 480, 480);
    sheet.scene.LookAt({0, 1.62f, 0}, 0.85f, 0, 3);
    for (auto [model, yaw] : {std::pair{"soldier", 190.0f},
                              {"guard", 165.0f},
                              {"soldier", 100.0f},
                              {"lark", 190.0f},
                              {"lark", 140.0f},
                              {"lark", 70.0f}})
        sheet.Add([&] { SubmitBody(model, "s_idle.bad", 0.01f, "rifle", Turned(yaw)); });
    return sheet.picture;
}

// Hands from close by: those of the dead, and of who holds nothing.
SHOT(models_hands) {
    Sheet sheet(4, 3, 400, 340);
    auto add = [&](const char* model, const char* animation, float yaw, float pitch) {
        for (const char* point : {"HAND", "HAND2"}) {
            Mat4 hand = Pose(model, animation, 0.999f).At(point, Turned(yaw));
            sheet.scene.LookAt({hand.m[3][0], hand.m[3][1], hand.m[3][2]}, 0.62f, 0, pitch);
            sheet.Add([&] { SubmitBody(model, animation, 0.999f, nullptr, Turned(yaw)); });
        }
    };
    for (const char* death : {"s_die_b.bad", "s_die_f.bad", "s_die_d.bad", "s_die_0.bad"})
        add("soldier", death, 30, 50);
    add("villager", "pi_idle.bad", 150, 5);
    add("captive", "u_sit.bad", 150, 25);
    return sheet.picture;
}

SHOT(models_house) {
    Sheet sheet(2, 2, 620, 440);
    AddThing(&sheet, "house", {205, 40});
    GpmModel* house = modelgpm_GetModel("house");
    for (auto [eye, yaw] : {std::pair<Vec3, float>{{3.3f, 1.7f, -2.2f}, -55.0f}, {{-0.9f, 1.7f, 2.4f}, 215.0f}}) {
        sheet.scene.LookAt(eye, 0.01f, yaw, 8, 75);
        sheet.Add([&] { ModelScene::Submit(house); });
    }
    return sheet.picture;
}

SHOT(models_things) {
    Sheet sheet(6, 5, 230, 200);
    for (const char* name : {"truck", "hut", "crate", "wall", "fence", "lamp", "pine", "oak", "palm", "bush", "rifle",
                             "pistol", "knife", "binoc"})
        AddThing(&sheet, name, {205, 70});
    for (const char* name : {"grass", "fern"}) AddThing(&sheet, name, {205});
    return sheet.picture;
}
