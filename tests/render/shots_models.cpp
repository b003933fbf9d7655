// Contact sheets of the starter content's models.
#include "core/math/fixed.h"
#include "core/memory/memory.h"
#include "render/models/bones.h"
#include "render/models/read3di.h"
#include "support/soft_view.h"
#include "support/support.h"
#include <algorithm>
#include <cmath>
#include <memory>

namespace {

// Draws the starter models through SoftView and gathers the views as cells of contact sheets. Load
// reads a model by name, after making sure that content, maths and memory are ready. Still things
// go through AddSides, which frames a model by its bounds from several yaws. Bodies go through
// PoseBody and DrawArmed, which turn an animation phase into part matrices and hang a weapon on
// the hand, and AddRun repeats that over a whole animation. Sheet places cells in the order they
// are added, so the order of the loops in a shot decides the layout.
GpmModel Load(const std::string& name) {
    test_UseContent();
    math_Init();
    static bool ready = (mem_Init(), true);
    (void)ready;
    GpmModel model;
    modelgpm_Read3DI(name, &model);
    return model;
}

// Cells fill the rows from left to right and from the top down. They must all have the size given
// to the constructor, since each position is worked out from the size of the cell being added.
struct Sheet {
    Sheet(int columns, int rows, int cellWidth, int cellHeight) : across(columns), picture(columns * cellWidth, rows * cellHeight) {}
    void Add(const Picture& cell) {
        // With 4 across, the sixth cell has next = 5 and goes to column 1 of row 1.
        int x0 = next % across * cell.width, y0 = next / across * cell.height;
        ++next;
        // Rows below the sheet's bottom edge are dropped, so a cell too many writes nothing.
        for (int y = 0; y < cell.height && y0 + y < picture.height; ++y)
            std::copy_n(&cell.pixels[static_cast<size_t>(y * cell.width)], cell.width,
                        &picture.pixels[static_cast<size_t>((y0 + y) * picture.width + x0)]);
    }
    int across, next = 0;
    Picture picture;
};

// From the front's left, its right, behind and above, as large as the cell allows.
void AddSides(Sheet* sheet, const std::string& name, int width, int height, std::initializer_list<float> yaws = {-35, 90, 215}) {
    GpmModel model = Load(name);
    const FixedBox& b = model.collision.bounds;
    Vec3 low = math_FixedToFloatVec(b.min), high = math_FixedToFloatVec(b.max);
    // The diagonal of the bounds serves as the size, so large and small models fill their cells
    // alike: a diagonal of 2 puts the eye 3.7 away.
    float size = math_Length(high - low);
    for (float yaw : yaws) {
        SoftView view(width, height);
        view.LookAt((low + high) * 0.5f, size * 1.85f, yaw, 16);
        // The ground lies at the model's lowest point but no deeper than -0.05. A model that
        // reaches down to -1 is thus partly buried, while one that starts at 0.3 has the ground at
        // 0.3. Taking the smaller y first copes with bounds whose ends are swapped.
        view.Ground(std::max(std::min(low.y, high.y), -0.05f), size * 0.8f);
        view.Draw(model);
        sheet->Add(view.Finish());
    }
}

// A body in the middle of an animation, one matrix a part.
std::vector<Mat4> PoseBody(const GpmModel& model, const BoneAnimation& animation, float phase) {
    BonePlayer player;
    player.skeleton = &animation;
    bone_StartAnimation(&player, &player.current, &animation, PLAY_DEFAULTS, phase);
    std::vector<PosedPart> parts;
    // Parts are listed in the order of level 0's sub-objects, so matrix i belongs to sub-object i.
    // DrawArmed relies on this when it looks up the hand's matrix.
    for (const RModelSubObj& part : model.levels[0].subObjects) parts.push_back({part.pivot, part.bone});
    std::vector<Mat4> out(parts.size());
    bone_PoseSubObjects(player, parts.data(), static_cast<int>(parts.size()), out.data());
    return out;
}

// The weapon's origin lies in the right hand.
void DrawArmed(SoftView* view, const GpmModel& body, const BoneAnimation& animation, float phase, const GpmModel* weapon, int frame = 0) {
    std::vector<Mat4> parts = PoseBody(body, animation, phase);
    view->Draw(body, 0, parts.data(), math_FloatIdentity(), frame);
    // Without a weapon the body is drawn alone. A weapon is drawn at every point named HAND.
    for (const GpmUserpoint& point : body.userpoints)
        if (weapon && point.name == "HAND") {
            Vec3 at = math_FixedToFloatVec(point.position);
            // The weapon is first moved to the point in the body's rest position, then carried
            // along by the matrix of the part that owns the point. The point's sub-object must
            // therefore be one of level 0's.
            view->Draw(*weapon, 0, nullptr, math_MulFloatMatrix(math_FloatTranslation(at.x, at.y, at.z), parts[static_cast<size_t>(point.subObject)]));
        }
}

// An animation as a run of pictures; walking bodies walk.
void AddRun(Sheet* sheet, const GpmModel& model, const std::string& name, int count, float yaw, int width, int height,
            const GpmModel* weapon) {
    // The loaded animation is owned here. When there is none, the cells still go on the sheet with
    // bare ground, and later runs keep their rows.
    std::unique_ptr<BoneAnimation> animation(bonefile_LoadBonesFile(name));
    for (int i = 0; i < count; ++i) {
        SoftView view(width, height);
        view.LookAt({0, 0.92f, 0}, 5.4f, yaw, 8, 24);
        // With 8 pictures the phases run from 0.000125 to 0.875125. They stay below 1, so the end
        // of a loop does not repeat its start, and the small addition keeps them just past the
        // exact eighths.
        float phase = (static_cast<float>(i) + 0.001f) / static_cast<float>(count);
        float travel = 0;
        // Frames over frames per second is the length in seconds, so 30 frames at 15 a second last
        // 2, and phase 0.5 has covered half the way. The speed comes from the first motion entry;
        // without one the ground stays put.
        if (animation && !animation->motion.empty())
            travel = animation->motion[0].z / 2 * ANIMATION_TICKS * static_cast<float>(animation->frames) /
                     static_cast<float>(animation->framesPerSecond) * phase;
        // The body is drawn at the origin in every picture, so the way it has gone is given to the
        // ground instead.
        view.Ground(0, 3, travel);
        if (animation) DrawArmed(&view, model, *animation, phase, weapon);
        sheet->Add(view.Finish());
    }
}

}   // namespace

SHOT(models_soldier) {
    Sheet sheet(4, 1, 300, 520);
    GpmModel model = Load("soldier.3di"), rifle = Load("rifle.3di");
    std::unique_ptr<BoneAnimation> idle(bonefile_LoadBonesFile("s_idle.bad"));
    for (float yaw : {25.0f, 90.0f, 180.0f, 315.0f}) {
        SoftView view(300, 520);
        view.LookAt({0, 0.93f, 0}, 5.0f, yaw, 6, 24);
        view.Ground(0, 3);
        DrawArmed(&view, model, *idle, 0, &rifle);
        sheet.Add(view.Finish());
    }
    return sheet.picture;
}

SHOT(models_poses) {
    Sheet sheet(5, 2, 260, 300);
    GpmModel model = Load("soldier.3di"), rifle = Load("rifle.3di");
    // Each yaw makes one row of the five poses, so a pose seen from the side stands above the same
    // pose from nearly ahead.
    for (float yaw : {90.0f, 20.0f})
        for (const char* name : {"s_idle.bad", "s_aim.bad", "s_crouch.bad", "s_prone.bad", "s_idle2.bad"}) {
            std::unique_ptr<BoneAnimation> animation(bonefile_LoadBonesFile(name));
            SoftView view(260, 300);
            // Of these names just s_prone.bad has a 'p' at index 2. A lying body stretches along
            // z, so the view centres half a unit further back.
            view.LookAt({0, 0.85f, name[2] == 'p' ? -0.5f : 0.0f}, 4.9f, yaw, 10, 24);
            view.Ground(0, 3);
            DrawArmed(&view, model, *animation, 0, &rifle);
            sheet.Add(view.Finish());
        }
    return sheet.picture;
}

SHOT(models_walk) {
    // Five runs of eight pictures fill the 40 cells, one run a row.
    Sheet sheet(8, 5, 170, 300);
    GpmModel model = Load("soldier.3di"), rifle = Load("rifle.3di");
    AddRun(&sheet, model, "s_walk_f.bad", 8, 90, 170, 300, &rifle);
    AddRun(&sheet, model, "s_walk_f.bad", 8, 20, 170, 300, &rifle);
    AddRun(&sheet, model, "s_run.bad", 8, 90, 170, 300, &rifle);
    AddRun(&sheet, model, "s_walk_fr.bad", 8, 20, 170, 300, &rifle);
    AddRun(&sheet, model, "s_walk_r.bad", 8, 0, 170, 300, &rifle);
    return sheet.picture;
}

SHOT(models_low) {
    Sheet sheet(8, 5, 170, 200);
    GpmModel model = Load("soldier.3di"), rifle = Load("rifle.3di");
    // One animation a row, seen from a yaw of 70 so that both the stride and the height above the
    // ground show.
    for (const char* name : {"s_low_f.bad", "s_crawl_f.bad", "s_run2cr.bad", "s_run2pr.bad", "s_swim_f.bad"})
        AddRun(&sheet, model, name, 8, 70, 170, 200, &rifle);
    return sheet.picture;
}

SHOT(models_deaths) {
    Sheet sheet(8, 5, 170, 200);
    GpmModel model = Load("soldier.3di"), rifle = Load("rifle.3di");
    // The five deaths go down the sheet, and time goes across it from left to right.
    for (const char* name : {"s_die_b.bad", "s_die_f.bad", "s_die_r.bad", "s_die_l.bad", "s_die_0.bad"})
        AddRun(&sheet, model, name, 8, 60, 170, 200, &rifle);
    return sheet.picture;
}

SHOT(models_faces) {
    Sheet sheet(3, 2, 380, 360);
    GpmModel model = Load("soldier.3di"), rifle = Load("rifle.3di");
    std::unique_ptr<BoneAnimation> idle(bonefile_LoadBonesFile("s_idle.bad"));
    // The upper row looks at the head, at a height of 1.60 and through a narrow field of view.
    for (float yaw : {10.0f, 60.0f, 150.0f}) {
        SoftView view(380, 360);
        view.LookAt({0, 1.60f, 0}, 2.0f, yaw, 4, 22);
        DrawArmed(&view, model, *idle, 0, &rifle);
        sheet.Add(view.Finish());
    }
    // The lower row aims at 1.15 and a little forward, where the arms hold the rifle.
    for (float yaw : {30.0f, 330.0f, 250.0f}) {
        SoftView view(380, 360);
        view.LookAt({0, 1.15f, 0.2f}, 2.6f, yaw, 12, 22);
        DrawArmed(&view, model, *idle, 0, &rifle);
        sheet.Add(view.Finish());
    }
    return sheet.picture;
}

SHOT(models_house) {
    Sheet sheet(2, 2, 620, 440);
    // Two yaws fill the upper row; the views from standing height below fill the other.
    AddSides(&sheet, "house.3di", 620, 440, {-30, 215});
    GpmModel house = Load("house.3di");
    // The first entry names the pair type because the list's type is deduced from it; the second
    // is converted to match. Each pair is an eye position and a direction, not a target.
    for (auto [eye, way] : {std::pair<Vec3, Vec3>{{3.2f, 1.7f, -2.2f}, {-0.62f, -0.12f, 0.8f}}, {{-0.9f, 1.7f, 2.4f}, {-0.5f, -0.12f, -0.7f}}}) {
        SoftView view(620, 440);
        view.LookFrom(eye, way, 70);
        view.Draw(house);
        sheet.Add(view.Finish());
    }
    return sheet.picture;
}

SHOT(models_trees) {
    Sheet sheet(4, 2, 330, 420);
    // Each call adds one cell, so this loop makes the upper row and the next shows the same four
    // plants below, from another side.
    for (const char* name : {"pine.3di", "oak.3di", "palm.3di", "bush.3di"}) AddSides(&sheet, name, 330, 420, {-30});
    for (const char* name : {"pine.3di", "oak.3di", "palm.3di", "bush.3di"}) AddSides(&sheet, name, 330, 420, {70});
    return sheet.picture;
}

SHOT(models_truck) {
    Sheet sheet(2, 2, 560, 400);
    // Four yaws fill the two rows of two.
    AddSides(&sheet, "truck.3di", 560, 400, {-30, 90, 215, 0});
    return sheet.picture;
}

// As the player sees them: from a little behind, above and left of the grip.
SHOT(models_inhand) {
    Sheet sheet(3, 1, 460, 345);
    for (auto [name, at] : {std::pair<const char*, Vec3>{"rifle1.3di", {0.13f, -0.17f, 0.36f}},
                            {"pistol1.3di", {0.08f, -0.12f, 0.42f}},
                            {"knife1.3di", {0.13f, -0.14f, 0.34f}}}) {
        SoftView view(460, 345);
        // The eye stays at the origin looking along z, and the weapon is moved instead: the rifle
        // goes 0.17 down and 0.36 ahead.
        view.LookFrom({0, 0, 0}, {0, 0, 1}, 64);
        view.Draw(Load(name), 0, nullptr, math_FloatTranslation(at.x, at.y, at.z));
        sheet.Add(view.Finish());
    }
    return sheet.picture;
}

SHOT(models_village) {
    Sheet sheet(3, 3, 400, 300);
    // Four models from two sides make eight cells, and the grass takes the ninth.
    for (const char* name : {"hut.3di", "wall.3di", "fence.3di", "lamp.3di"}) AddSides(&sheet, name, 400, 300, {-35, 200});
    AddSides(&sheet, "grass.3di", 400, 300, {20});
    return sheet.picture;
}

SHOT(models_things) {
    Sheet sheet(3, 5, 300, 260);
    // The default three yaws fill a row, so five models fill the 15 cells.
    AddSides(&sheet, "crate.3di", 300, 260);
    for (const char* name : {"rifle.3di", "pistol.3di", "knife.3di", "binoc.3di"}) AddSides(&sheet, name, 300, 260);
    return sheet.picture;
}
