// What the render queue draws: a crate, lamps, people.
#include "combat/weapons/defs/weapondef.h"
#include "core/bytes/scramble.h"
#include "render/objects/transforms.h"
#include "render/scene.h"
#include "world/models/animmap.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"

// Draws models through the whole render queue, from a single crate to lit and animated people.
// Each shot builds a ModelScene, which must exist before any model is fetched, aims the camera and
// queues its models inside the callable given to Draw. The lamp shot adds lights and looks them up
// within the frame. The people shot allocates objects from the pools, runs their animations
// forward and lets the model's own draw function pose them.
SHOT(queue_crate) {
    ModelScene scene;
    GpmModel* crate = modelgpm_GetModel("crate");
    scene.LookAt({0, 0.5f, 0}, 3, 30, 20);
    return scene.Draw([&] { ModelScene::Submit(crate); });
}

// By night, between a warm lamp and a cold one.
SHOT(queue_lamps) {
    ModelScene scene;
    GpmModel *crate = modelgpm_GetModel("crate"), *soldier = modelgpm_GetModel("soldier");
    FixedVec warm = math_FloatToFixedVec({-1.6f, 1.4f, -1.2f}), cold = math_FloatToFixedVec({1.5f, 1.3f, -0.8f});
    // Distances are fixed point with 16 bits of fraction: 4 << 16 is a reach of 4 units.
    light_Create(warm, 4 << 16, 0xffb060, LIGHT_STEADY, -1);
    light_Create(cold, 3 << 16, 0x6090ff, LIGHT_STEADY, -1);
    scene.LookAt({0, 0.8f, 0}, 4.2f, 10, 12);
    SceneLighting night = ModelScene::Day();
    // The sun goes out, and sky and ambient drop to a fifth: a sky red of 0.26 becomes 0.052.
    for (int i = 0; i < 3; ++i) night.sun[i] = 0, night.sky[i] *= 0.2f, night.ambient[i] *= 0.2f;
    return scene.Draw(
        [&] {
            // The lookup runs inside the frame and before the models are queued, in a box of 10
            // units each way that holds both lamps.
            light_FindInBox({-10 << 16, -10 << 16, -10 << 16}, {10 << 16, 10 << 16, 10 << 16}, 8);
            ModelScene::Submit(crate, math_FloatTranslation(-0.9f, 0, 0.3f));
            ModelScene::Submit(soldier,
                               math_MulFloatMatrix(math_FloatRotationY(2.6f), math_FloatTranslation(0.7f, 0, 0)));
        },
        0xff101620, night);
}

// People as the game poses them: legs by their feet, upper bodies by where they look, hands by what they do.
SHOT(queue_people) {
    ModelScene scene(1000, 760);
    dcb_CreatePools();
    animmap_Init();
    // Static, so the definition outlives the people who point at it.
    static ItemDef item;
    item.draw = nullptr;
    GpmModel *soldier = modelgpm_GetModel("soldier"), *rifle = modelgpm_GetModel("rifle");
    static WeaponDef weapon;
    weapon.gfx3 = rifle;
    struct {
        int body, upper;
        float turn, pitch, lean;
    } people[] = {{ANIM_IDLE, 0, 0, 0, 0},         {ANIM_IDLE, 0, 40, 0, 0},
                  {ANIM_IDLE, 0, -40, 30, 0},      {ANIM_IDLE, 0, 0, -35, 0},
                  {ANIM_IDLE, 0, 0, 0, 1},         {ANIM_WALK, ANIM_RELOAD, 0, 0, 0},
                  {ANIM_IDLE_CROUCH, 0, 0, 10, 0}, {ANIM_IDLE_PRONE, 0, 0, 10, 0},
                  {ANIM_RUN, 0, 0, 0, 0},          {ANIM_IDLE, ANIM_BINOCULARS, 20, 5, 0}};
    int i = 0;
    std::vector<PersonDcb*> all;
    for (auto& p : people) {
        PersonDcb* person = dcb_AsPerson(dcb_AllocObject(POOL_PEOPLE, 1));
        person->item_index = 1;
        person->item = &item;
        person->model = soldier;
        // A full turn is 2^32 units, hence 2^32 / 360 a degree: 90 degrees become about
        // 1073741823. Going through 64 bits first leaves room for angles past half a turn before
        // the value is narrowed.
        auto angle = [](float degrees) { return static_cast<Angle>(static_cast<int64_t>(degrees * 11930464.7)); };
        // Five to a row: person 6 has i / 5 = 1 and i % 5 = 1, so stands at x = -2.6 and y = 1.5.
        person->pose = {
            {math_ToFixed(i / 5 * -2.6), math_ToFixed((i % 5 - 2) * -1.5), 0}, angle(150 + p.turn), angle(p.pitch), 0};
        // With both poses equal there is no movement between them to show.
        person->previous = person->pose;
        // The body keeps 150 degrees whatever the turn, so a turn of 40 has the person look
        // towards 190 over feet that stay.
        person->body_yaw = angle(150);
        person->lean = math_ToFixed(p.lean);
        person->gun.weapon = &weapon;
        person->weapon = &person->gun;
        animmap_LoadMap("default.adm", KEY_WEAPONS, nullptr);
        animmap_AttachToObject(person);
        person->requested_body = p.body;
        person->requested_upper = p.upper;
        // The requests above take effect as the animation advances; these ticks carry each person
        // well into the asked-for pose.
        for (int tick = 0; tick < 34; ++tick) animmap_AdvanceObject(nullptr, person);
        all.push_back(person);
        ++i;
    }
    animmap_BindModelBones(soldier);
    scene.LookAt({0, 0.9f, -1.0f}, 9.5f, 0, 14, 52);
    Picture picture = scene.Draw([&] {
        // The level's draw function is called directly, because it takes the person whose pose and
        // weapon are to be drawn, which Submit has no place for.
        for (PersonDcb* person : all) soldier->levels[0].draw(&soldier->levels[0], DRAW_WITH_WEAPON, person, 0);
    });
    animmap_Shutdown();
    dcb_FreePools();
    return picture;
}
