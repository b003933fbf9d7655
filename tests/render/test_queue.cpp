// The render queue: what is drawn, and in which order.
#include "render/lights/table.h"
#include "render/queue/entry.h"
#include "render/scene.h"
#include <algorithm>
#include <gtest/gtest.h>

namespace {

// These tests submit models to the global render queue, then either count the entries waiting in
// its lists or have a ModelScene draw them into a Picture whose pixels are compared with the
// background colour. Pictures taken through the shared helper have the same camera, so two of them
// differ only by what was submitted or by state changed in between. The queue, the light table and
// the water matrix are global and outlast a single submit. Tests that expect exact list counts
// therefore empty the queue or take a count beforehand. The skin test builds its own small model,
// as it needs bones whose effect on the picture is known.
constexpr uint32_t BACKGROUND = 0xff203040;

struct QueueTest : testing::Test {
    ModelScene scene{320, 240};
    GpmModel* crate = modelgpm_GetModel("crate");
    // The clock is static and would carry over into the next test. This body runs before the
    // members are destroyed, so `scene` still exists while the files are closed.
    ~QueueTest() override {
        ModelScene::milliseconds = 0;
        pff_CloseAll();
    }

    // The mean of red, green and blue over what is not background.
    static Vec3 Mean(const Picture& p) {
        Vec3 sum;
        int count = 0;
        for (uint32_t c : p.pixels) {
            // The top byte is masked off on both sides, so alpha plays no part. A drawn pixel that
            // happens to have exactly the background's colour counts as background.
            if ((c & 0xffffff) == (BACKGROUND & 0xffffff)) continue;
            sum = sum + Vec3{static_cast<float>(c >> 16 & 255), static_cast<float>(c >> 8 & 255),
                             static_cast<float>(c & 255)};
            ++count;
        }
        // With nothing covered the result is zero instead of a division by zero. Black objects
        // give zero too, so a check for black also needs Covered.
        return count ? sum * (1 / static_cast<float>(count)) : Vec3{};
    }
    static int Covered(const Picture& p) {
        return static_cast<int>(std::count_if(p.pixels.begin(), p.pixels.end(),
                                              [](uint32_t c) { return (c & 0xffffff) != (BACKGROUND & 0xffffff); }));
    }
    template <class F> Picture See(F&& submit) {
        scene.LookAt({0, 0.5f, 0}, 3, 30, 20);
        return scene.Draw(submit, BACKGROUND);
    }
    Picture SeeCrate() {
        return See([this] { ModelScene::Submit(crate); });
    }
    // Element 0 counts solid entries; elements 1 and 2 count translucent ones, on either side of
    // the water.
    static std::vector<int> Waiting() {
        std::vector<int> counts;
        for (auto& list : renderQueue.lists) counts.push_back(list.count);
        return counts;
    }
};

// The sun is drawn at once, while the windows of a house wait for the ground behind them.
TEST_F(QueueTest, WhatCameBeforeAMarkGoesOnWaiting) {
    See([this] {
        ModelScene::Submit(modelgpm_GetModel("house"), math_FloatTranslation(0, 0, -100));   // out of sight
        std::vector<int> house = Waiting();
        // A failed ASSERT leaves only this lambda, and the drawing after it still runs.
        ASSERT_GT(house[1] + house[2], 0);
        QueueMark mark = RenderQueue::Mark();
        ModelScene::Submit(crate);
        int crates = Waiting()[0] - house[0];
        // Only what came after the mark may be drawn. If the house left 5 entries in list 0 and
        // the crate raised that to 7, the list must be back at 5 and `now.entries` must be 2.
        RenderQueue::Flush(QUEUE_ALL, mark);
        EXPECT_EQ(Waiting(), house);
        EXPECT_EQ(renderQueue.now.entries, crates);
    });
}

TEST_F(QueueTest, DrawsWhatTheDrawStateAsksFor) {
    ASSERT_TRUE(crate);
    Picture plain = SeeCrate();
    EXPECT_GT(Covered(plain), 5000);
    Vec3 day = Mean(plain);
    Vec3 shade = Mean(See([this] {
        // The state is popped again before the callback ends, so a waiting entry has to carry the
        // light factor it was submitted with.
        render_PushState().lightFactor = 0.25f;
        ModelScene::Submit(crate);
        render_PopState();
    }));
    EXPECT_LT(shade.x, day.x * 0.8f);

    // Cut off at the water: only the upper half is left.
    Mat4 water{};
    // The translation is in row 3, so the first coordinate that comes out is simply the height: a
    // point at 0.8 gives 0.8 and stays, one at 0.2 gives 0.2 and is cut.
    water.m[1][0] = 1, water.m[3][0] = 0, water.m[3][3] = 1;   // the surface at 0.5
    RenderQueue::SetWaterMatrix(water);
    int half = Covered(See([this] {
        render_PushState().flags = STATE_CLIPPED;
        ModelScene::Submit(crate);
        render_PopState();
    }));
    // The camera looks down at a slant, so the cut does not halve the pixels exactly. Of 8000
    // covered pixels, between 2000 and 6000 may be left.
    EXPECT_LT(half, Covered(plain) * 3 / 4);
    EXPECT_GT(half, Covered(plain) / 4);

    Picture shadow = See([this] { ModelScene::Submit(crate, math_FloatIdentity(), 0, SUBMIT_SUN_SHADOW); });
    EXPECT_EQ(Covered(shadow), Covered(plain));
    // Together with the equal coverage above this means a black silhouette; alone it would also
    // hold for an empty picture.
    EXPECT_EQ(Mean(shadow), Vec3{});
}

TEST_F(QueueTest, PartsGoToTheListsOfTheirKind) {
    GpmModel* house = modelgpm_GetModel("house");   // its panes are translucent
    ASSERT_TRUE(house);
    RenderQueue::Reset();
    // Water far below the house puts all its panes into list 1. Water far above moves the same
    // number to list 2, and the sum stays as it was.
    RenderQueue::SetWaterHeight(-10);
    ModelScene::Submit(house);
    std::vector<int> dry = Waiting();
    EXPECT_GT(dry[0], 5);
    EXPECT_GT(dry[1], 0);
    EXPECT_EQ(dry[2], 0);
    RenderQueue::Reset();
    RenderQueue::SetWaterHeight(100);
    ModelScene::Submit(house);
    EXPECT_EQ(Waiting()[1], 0);
    EXPECT_EQ(Waiting()[2], dry[1]);

    // Hidden parts are not queued, and a shadow has only solid ones.
    RenderQueue::Reset();
    RModel& level = house->levels[0];
    std::vector<Mat4> parts(level.subObjects.size(), math_FloatIdentity());
    // A zero in the last element marks a part as hidden; the rest of the matrix stays the
    // identity, so nothing else could keep the part out.
    for (Mat4& m : parts) m.m[3][3] = 0;
    render_QueueModel(&level, parts.data(), nullptr, 0);
    EXPECT_EQ(Waiting(), (std::vector<int>{0, 0, 0, 0}));
    ModelScene::Submit(house, math_FloatIdentity(), 0, SUBMIT_LIGHT_SHADOW);
    EXPECT_EQ(Waiting()[1] + Waiting()[2], 0);
    EXPECT_EQ(renderQueue.lists[0][0].type, TYPE_LIGHT_SHADOW);
}

TEST_F(QueueTest, TranslucentThingsAreDrawnFromFarToNear) {
    GpmModel* house = modelgpm_GetModel("house");
    scene.LookAt({0, 1, 0}, 20, 0, 0);
    scene.Render([&] {
        // The distances are neither rising nor falling, so a right order can only come from the
        // keys.
        for (float z : {0.0f, 30.0f, 10.0f}) ModelScene::Submit(house, math_FloatTranslation(0, 0, z));
        auto& list = renderQueue.lists[1];
        std::sort(list.begin(), list.end(), [](auto& a, auto& b) { return a.key < b.key; });
        float last = 1e9f;
        for (const DrawEntry& e : list) {
            // An entry holds only the index of its matrix. The depth is that of the strip's
            // centre, and equal depths are allowed.
            float depth = gsys_ViewDepth(math_TransformFloat(renderQueue.transforms[e.transform], e.strip->center));
            EXPECT_LE(depth, last);
            last = depth;
        }
    });
}

TEST_F(QueueTest, LampsReachOnlyWhomTheyMay) {
    float dark = Mean(SeeCrate()).x;
    LightHandle lamp = light_Create(math_FloatToFixedVec({1, 1.5f, -1.5f}), 4 << 16, 0xffffff, LIGHT_STEADY, -1);
    auto seeLit = [&] {
        return Mean(See([&] {
                   // The lamps near the crate are gathered before the submit, because entries take
                   // their lamps when they are queued. Positions and radii are 16.16 fixed point,
                   // so 9 << 16 is 9.0.
                   light_FindInBox({-9 << 16, -9 << 16, -9 << 16}, {9 << 16, 9 << 16, 9 << 16}, 8);
                   ModelScene::Submit(crate);
               }))
            .x;
    };
    EXPECT_GT(seeLit(), dark + 10);
    // The last argument is a mask of the flags to change: the same flag twice sets it, 0 with the
    // mask clears it.
    light_SetFlags(lamp, LIGHT_NOT_ON_MODELS, LIGHT_NOT_ON_MODELS);
    EXPECT_FLOAT_EQ(seeLit(), dark);
    light_SetFlags(lamp, 0, LIGHT_NOT_ON_MODELS);
    DCB room;
    light_SetOwner(lamp, &room, 2);
    EXPECT_FLOAT_EQ(seeLit(), dark);   // it belongs to a room
    light_SetOwnerFilter(&room, 2);
    EXPECT_GT(seeLit(), dark + 10);
    // The filter is global and would otherwise go on pointing to `room`, which ends with this
    // test.
    light_SetOwnerFilter(nullptr, 0);
}

TEST_F(QueueTest, EveryLampAddsItsLight) {
    float before = Mean(SeeCrate()).x;
    for (int lamps = 1; lamps <= ENTRY_LIGHTS; ++lamps) {
        // No lamp is removed, so round n is lit by n of them. The colour is dim, 64 of 255,
        // because a channel that is already full could not grow any more.
        light_Create(math_FloatToFixedVec({1, 1.5f, -1.5f}), 4 << 16, 0x404040, LIGHT_STEADY, -1);
        float lit = Mean(See([&] {
                        light_FindInBox({-9 << 16, -9 << 16, -9 << 16}, {9 << 16, 9 << 16, 9 << 16}, 8);
                        ModelScene::Submit(crate);
                    })).x;
        EXPECT_GT(lit, before + 3) << lamps;
        before = lit;
    }
}

TEST_F(QueueTest, LampsReachWhatIsMirroredOrTinted) {
    Mat4 water{};
    water.m[3][0] = 1;   // all lies above it
    RenderQueue::SetWaterMatrix(water);
    LightHandle lamp = light_Create(math_FloatToFixedVec({1, 1.5f, -1.5f}), 4 << 16, 0xffffff, LIGHT_STEADY, -1);
    for (uint32_t flags : {SUBMIT_CLIPPED, SUBMIT_ON_GROUND}) {
        auto see = [&](float intensity) {
            light_SetIntensity(lamp, intensity);
            return Mean(See([&] {
                light_FindInBox({-9 << 16, -9 << 16, -9 << 16}, {9 << 16, 9 << 16, 9 << 16}, 8);
                ModelScene::Submit(crate, math_FloatIdentity(), 0, flags);
            }));
        };
        // Both pictures use the same flags, so the lamp is the only difference between them.
        EXPECT_GT(see(1).x, see(0).x + 3) << flags;
    }
}

// The ordinary draw follows the tinted one, and only it may show what is translucent.
TEST_F(QueueTest, ATintedCopyCoversNothingWithItsGlass) {
    for (const char* tag : {"FF_ST_AB", "FF_ST_AD"}) {
        for (GpmMaterial& material : crate->materials) material.effectTag = tag;
        // A tag is only a name; the reload turns it into the effect that is drawn with.
        modelgpm_ReloadAllMaterials(nullptr);
        EXPECT_GT(Covered(SeeCrate()), 5000) << tag;
        EXPECT_EQ(Covered(See([this] { ModelScene::Submit(crate, math_FloatIdentity(), 0, SUBMIT_ON_GROUND); })), 0);
    }
}

TEST_F(QueueTest, TheDevicesOwnLightingHasTheLampsOfEachEntry) {
    auto lamp = [](int x) { return light_Create({x << 16, 0, 0}, 2 << 16, 0xffffff, LIGHT_STEADY, -1); };
    // The crate is at the origin: the lamp at 1 with a radius of 2 reaches it, the one at 50 does
    // not.
    LightHandle near = lamp(1);
    lamp(50);
    for (GpmMaterial& material : crate->materials)
        const_cast<EffectRecord*>(material.effect)->techniques[TYPE_NORMAL].hardwareLights = true;
    See([this] {
        light_ChooseHardwareLights({}, {});
        ModelScene::Submit(crate);
        // If the lamps were looked up at the flush, this later choice would win and the far lamp
        // would be enabled.
        light_ChooseHardwareLights({50 << 16, 0, 0}, {50 << 16, 0, 0});   // for the next object, before the flush
    });
    EXPECT_EQ(lightTable.enabled, std::vector<LightHandle>{near});
}

TEST_F(QueueTest, EntriesGoWithTheirMatricesWhenMemoryRunsOut) {
    RenderQueue::Reset();
    ModelScene::Submit(crate);
    ASSERT_GT(Waiting()[0], 0);
    while (renderQueue.transforms.count < renderQueue.transforms.capacity) renderQueue.transforms.Add({});
    // The matrix array is full and the memory limit equals what is in use, so the next matrix
    // cannot be added. Entries refer to matrices by index, so the queue drops all of them, even
    // the crate queued earlier.
    mem_Init(mem_GetUsed());
    ModelScene::Submit(crate);
    mem_Init();
    EXPECT_EQ(Waiting(), (std::vector<int>{0, 0, 0, 0}));
    EXPECT_GT(Covered(SeeCrate()), 5000);
}

// Geometry may be taken out of the device's buffers at any time, and a reset takes it all.
TEST_F(QueueTest, PicturesSurviveEvictionAndResets) {
    Picture before = SeeCrate();
    pool_DropAllBlocks();
    EXPECT_EQ(SeeCrate().pixels, before.pixels);

    Ghw::SetResetCallbacks(
        [] { fx_UnbindTextures(), fx_OnLostDevice(), modelgpm_OnDeviceLost(); },
        [] { modelgpm_OnDeviceReset(), gsys_RefillCubeMaps(), pool_DropAllBlocks(), fx_OnResetDevice(); });
    ASSERT_EQ(Ghw::Reset(), 0);
    EXPECT_EQ(SeeCrate().pixels, before.pixels);

    fx_LoadAll("", "");   // as after a change of the filter
    // Materials hold pointers to effect records, so they are bound again once the effects have
    // been loaded anew.
    modelgpm_BindEffects();
    EXPECT_EQ(SeeCrate().pixels, before.pixels);
    Ghw::SetResetCallbacks(nullptr, nullptr);
}

// A ribbon two metres high over two bones, the upper one to be moved.
struct Ribbon {
    GpmModel model{};
    Ribbon() {
        GpmMaterial skin{};
        skin.effectTag = "skin";
        skin.flags = MATERIAL_TWO_SIDED;
        skin.layers.push_back({"none.tga", SLOT_DIFFUSE1});
        model.skinned = true;
        model.materials.push_back(skin);
        RModel& level = model.levels.emplace_back();
        // This points into the Ribbon itself, so a copied or moved Ribbon would have a level that
        // refers to the old one.
        level.owner = &model;
        level.skinned = true;
        // Six floats, four bytes of bone numbers and seven floats: 24 + 4 + 28 = 56. The writes
        // below must add up to this.
        level.stride = 56;
        level.vertexCount = 6;
        ByteWriter out;
        for (int i = 0; i < 6; ++i) {
            // Vertices come in pairs at heights 0, 1 and 2, and the upper bone weighs 0, 0.5 and 1
            // there. Vertex 3 lies at (0.3, 1, 0) with weights 0.5 and 0.5.
            float upper = i >= 4 ? 1.0f : i >= 2 ? 0.5f : 0.0f;
            for (float f : {i % 2 ? 0.3f : -0.3f, static_cast<float>(i / 2), 0.0f, 1 - upper, upper, 0.0f}) out.F32(f);
            out.U32(0x00000100);   // bones 0 and 1 of the palette
            for (float f : {0.0f, 0.0f, -1.0f, 0.0f, 0.0f, 0.0f, 0.0f}) out.F32(f);
        }
        level.vertices = out.Release();
        level.indices = {0, 1, 2, 3, 4, 5};
        RModelStrip strip{.firstVertex = 0, .vertexCount = 6, .isStrip = true, .firstIndex = 0, .indexCount = 6};
        // Vertices name places in this palette, not bones: 0 means bone 2 and 1 means bone 1.
        // Moving `bones[1]` thus moves the top, and a renderer that skipped the palette would fail
        // if the order were mixed up.
        strip.palette = {2, 1};
        level.strips.push_back(strip);
        level.subObjects.resize(3);
        level.subObjects[0].stripCount = 1;
        modelgpm_ReloadMaterials(&model);
    }
};

TEST_F(QueueTest, SkinsBendOverTheirBones) {
    Ribbon ribbon;
    // An unknown tag falls back to another effect, and then the test would say nothing about
    // skins.
    ASSERT_EQ(ribbon.model.materials[0].effect->tag, "skin");
    Mat4 bones[3] = {math_FloatIdentity(), math_FloatIdentity(), math_FloatIdentity()};
    auto see = [&] {
        scene.LookAt({0, 1, 0}, 5, 0, 0);
        return scene.Draw([&] { render_QueueModel(&ribbon.model.levels[0], bones, nullptr, 0); }, BACKGROUND);
    };
    // The middle of what is covered in a row; 0 for nothing.
    auto middle = [](const Picture& p, int row) {
        int sum = 0, count = 0;
        for (int x = 0; x < p.width; ++x)
            if ((p.pixels[static_cast<size_t>(row * p.width + x)] & 0xffffff) != (BACKGROUND & 0xffffff))
                sum += x, ++count;
        return count ? sum / count : 0;
    };
    Picture straight = see();
    EXPECT_NEAR(middle(straight, 70), 160, 2);
    EXPECT_NEAR(middle(straight, 170), 160, 2);
    bones[1] = math_FloatTranslation(0.8f, 0, 0);
    Picture bent = see();
    EXPECT_GT(middle(bent, 70), 190);
    // The foot stays, but the middle pair moves by half of 0.8, so the lower half leans a little
    // and gets a wider tolerance.
    EXPECT_NEAR(middle(bent, 180), 160, 12);
    // The path belongs to the whole queue, not to this model. After one step the ribbon is not
    // drawn at all, after the second it shows again.
    RenderQueue::StepPaths();
    EXPECT_EQ(Covered(see()), 0);
    RenderQueue::StepPaths();
    EXPECT_GT(Covered(see()), 0);
    RenderQueue::StepPaths();
}

TEST_F(QueueTest, UnknownEffectsAndMissingTexturesStillShow) {
    crate->materials[0].effectTag = "nobody made this";
    crate->materials[0].layers[0].textureName = "missing.tga";
    modelgpm_ReloadAllMaterials(nullptr);
    EXPECT_EQ(crate->materials[0].effect->tag, "FF_ST_OP");
    Vec3 mean = Mean(SeeCrate());   // grey squares
    EXPECT_GT(mean.x, 10);
    // Grey means that red and blue are nearly equal.
    EXPECT_NEAR(mean.x, mean.z, 15);
}

TEST_F(QueueTest, StatisticsAreThoseOfTheLastFrame) {
    SeeCrate();
    // Three indices make a triangle here, so 36 indices would count as 12.
    EXPECT_EQ(RenderQueue::GetStat(1), static_cast<int>(crate->levels[0].indices.size()) / 3);
    EXPECT_EQ(RenderQueue::GetStat(3), static_cast<int>(crate->levels[0].strips.size()));
    EXPECT_EQ(RenderQueue::GetStat(6), 0);
    RenderQueue::Reset();
    RenderQueue::Flush(99);   // only counts
    // The counters read are those of the last finished frame, so the flush shows up only once the
    // frame has ended.
    RenderQueue::EndFrame();
    EXPECT_EQ(RenderQueue::GetStat(5), 1);
}

}   // namespace
