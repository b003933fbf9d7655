// Which model and which level of it an object is drawn with.
#include "game/role.h"
#include "game/ticks.h"
#include "render/frame/world.h"
#include "render/objects/draw.h"
#include "support/game.h"
#include "world/objects/classes/ctrlreg.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/parts.h"
#include "world/sim/view/camera.h"
#include <gtest/gtest.h>

TEST(Levels, FollowTheSizeOnTheScreen) {
    struct {
        std::vector<int> switches;
        float scale;
        int radius, level;
    } const cases[] = {
        {{300}, 1, 10, 0},
        {{300, 100, 30}, 1, 400, 0},
        {{300, 100, 30}, 1, 300, 1},
        {{300, 100, 30}, 1, 200, 1},
        {{300, 100, 30}, 1, 50, 2},
        {{300, 100, 30}, 1, 10, 2},
        {{300, 100, 30}, 2, 200, 0},
        {{300, 100, 30}, 0.5f, 400, 1},
        {{300, 100, 30}, 0.5f, 150, 1},   // the coarsest only for what is really small
        {{300, 100, 30}, 0.5f, 100, 2},
        {{300, 0, 0}, 0.5f, 400, 0},   // so is one that never ends
    };
    for (const auto& c : cases) {
        GpmModel model;
        for (int pixels : c.switches) model.levels.emplace_back().switchDistance = pixels << 16;
        render_View.detailScale = c.scale;
        EXPECT_EQ(render_SelectLod(model, c.radius << 16), c.level) << c.radius << " pixels, times " << c.scale;
    }
    render_View = {};
}

// With low detail a vehicle loses its parts three metres away; one's own is seen from nearly as far all the time.
TEST(Levels, OnesOwnVehicleHasAllItsParts) {
    static int drawn;
    GpmModel model;
    for (int pixels : {110, 45, 0}) {
        RModel& level = model.levels.emplace_back();
        level.switchDistance = pixels << 16;
        level.draw = [](RModel*, uint32_t, DCB*, int number) { return drawn = number; };
    }
    ItemDef item;
    item.kind = KIND_VEHICLE;
    VehicleDcb jeep, gun, other;
    PersonDcb driver;
    for (DCB* object : std::initializer_list<DCB*>{&jeep, &gun, &other, &driver})
        object->item = &item, object->model = &model;
    gun.parent = &jeep;
    cam_View.target = &driver;
    render_View.detailScale = 0.17f;
    auto levelOf = [](DCB* object, int pixels) {
        render_DrawObject(object, pixels << 16, 0, nullptr);
        return drawn;
    };
    for (DCB* mount : {&jeep, &gun}) {
        driver.mounted_on = mount;
        for (DCB* object : std::initializer_list<DCB*>{&jeep, &gun}) EXPECT_EQ(levelOf(object, 200), 0);
        EXPECT_EQ(levelOf(&other, 200), 1);
    }
    driver.mounted_on = nullptr;
    EXPECT_EQ(levelOf(&jeep, 200), 0) << "who gets out would see them vanish";
    EXPECT_EQ(levelOf(&jeep, 50), 1);
    cam_View = {};
    render_View = {};
}

struct Husks : testing::Test {
    static constexpr int BROKEN = 1000;   // the tick
    static inline std::string drawn;      // a letter a model
    GpmModel models[3];
    ItemDef item;
    DCB object;

    Husks() {
        for (size_t i = 0; i < 3; ++i) models[i].levels.emplace_back().owner = &models[i];
        static const GpmModel* first;
        first = models;
        item.draw = [](RModel* level, uint32_t, DCB*, int) { return drawn += "w12"[level->owner - first], 0; };
        object.item = &item;
    }
    ~Husks() override { game_TickCount = 0; }
    void Break(int ticksAgo) {
        object.model = &models[0], object.husk_model = &models[1], object.pending_husk = &models[2];
        object.flags = DCB_WRECK;
        object.death_tick = object.husk_fade_start = BROKEN;
        game_TickCount = BROKEN + ticksAgo;
    }
    std::string Drawn(Fixed radius = 50 << 16) {
        drawn.clear();
        render_DrawObject(&object, radius, 0, nullptr);
        return drawn;
    }
};

TEST_F(Husks, FadeInFiveStages) {
    struct {
        int each, apart, ticks;
        float whole, stages[5];
    } const cases[] = {{0, 0, 0, 0, {0, 0, 0, 0, 0}},
                       {0, 0, 75, 0.5f, {1, 1, 0.5f, 0, 0}},
                       {0, 0, 150, 1, {1, 1, 1, 1, 1}},
                       {0, 0, 300, 2, {1, 1, 1, 1, 1}},
                       {40, 10, 20, 0.25f, {0.5f, 0.25f, 0, 0, 0}}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.ticks);
        item.destroy_timing[1] = c.each, item.destroy_timing[2] = c.apart;
        Break(c.ticks);
        EXPECT_FLOAT_EQ(render_UpdateHuskFade(&object), c.whole);
        EXPECT_EQ(ctrlreg_Values[REG_HUSK_FADE].value, math_ToFixed(std::min(c.whole, 1.0f)));
        for (int i = 0; i < 5; ++i) EXPECT_EQ(ctrlreg_Values[REG_HUSK_FADE + 1 + i].value, math_ToFixed(c.stages[i]));
    }
}

TEST_F(Husks, TheFadeBeginsAfterItsDelay) {
    Break(75);
    render_UpdateHuskFade(&object);   // leaves its registers behind
    object.husk_fade_delay = 76;
    EXPECT_EQ(render_UpdateHuskFade(&object), 0);
    EXPECT_EQ(ctrlreg_Values[REG_HUSK_FADE + 1].value, 0);
    ++game_TickCount;
    EXPECT_EQ(render_UpdateHuskFade(&object), 0);
    game_TickCount += 75;
    EXPECT_FLOAT_EQ(render_UpdateHuskFade(&object), 0.5f);
}

TEST_F(Husks, BothShowUntilTheSecondTakesOver) {
    struct {
        int swapAfter;
        float swapAt;
        int ticks;
        std::string drawn;
    } const cases[] = {{0, 0.5f, 74, "1"},  {0, 0.5f, 75, "21"},  {0, 0.5f, 149, "21"}, {0, 0.5f, 150, "2"},
                       {124, 60, 123, "1"}, {124, 60, 124, "21"}, {124, 60, 183, "21"}, {124, 60, 184, "2"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.ticks);
        item.husk_swap_at_sec = c.swapAfter, item.husk_swap_at = c.swapAt;
        Break(c.ticks);
        EXPECT_EQ(sim_GetShownModel(&object), &models[c.drawn == "2" ? 2 : 1]) << "what is hit, before any drawing";
        EXPECT_EQ(Drawn(), c.drawn);
    }
    EXPECT_EQ(Drawn(0xC000), "");   // less than a pixel
    Break(500);
    object.flags = 0;
    EXPECT_EQ(Drawn(), "w");
}

// By the end of the fade nothing of the first husk is left that could vanish at a stroke.
TEST(Crate, FallsToAshes) {
    GameSettings settings;
    settings.shadow_quality = 0;
    PlayedGame game("island.bms", 320, 240, false, settings);
    ASSERT_TRUE(game.ok);
    DCB* crate = dcb_FindBySsn(110);
    ASSERT_TRUE(crate && crate->husk_model && crate->pending_husk);
    const GpmModel* ashes = crate->pending_husk;
    game.Place(-61.7f, -5.3f, 37, -31);
    game.Play(20);
    auto after = [&](int ticks) { return crate->husk_fade_start = game_TickCount - ticks, game.Draw(); };
    auto changed = [](const Picture& a, const Picture& b) {
        int count = 0;
        for (size_t i = 0; i < a.pixels.size(); ++i)
            count += std::abs(static_cast<int>(a.pixels[i] >> 8 & 255) - static_cast<int>(b.pixels[i] >> 8 & 255)) > 24;
        return count;
    };
    Picture whole = game.Draw();
    crate->flags |= DCB_WRECK;
    Picture broken = after(0), almost = after(149), over = after(150);
    EXPECT_EQ(sim_GetShownModel(crate), ashes);
    EXPECT_GT(changed(whole, broken), 200);
    EXPECT_GT(changed(broken, almost), 200);
    EXPECT_LT(changed(almost, over), 20);
}
