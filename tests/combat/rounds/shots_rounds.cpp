// Where rounds hit, what they show, and the fight.
#include "combat/player/player.h"
#include "combat/rounds/flight/damage.h"
#include "combat/rounds/range.h"
#include "combat/rounds/traces/hittest.h"
#include "combat/wounds/things.h"
#include "game/actions/actions.h"
#include "world/env/environment.h"
#include "world/sim/view/camera.h"
#include "world/sim/view/frustum.h"
#include <algorithm>
#include <cmath>

// Draws pictures of what rounds do to people, ground and things. A SHOT makes a Range, sets up a
// scene, fires, lets a chosen number of ticks pass and returns a picture, mostly a Strip whose
// cells are filled in order by Add. Look takes a cell from a free camera and leaves that camera
// and the hidden gun in force, so a scene that wants the player's own view must set both back.
// Tick counts decide what is caught in the air, burning or settled.
static constexpr int WIDTH = 520, HEIGHT = 390;

static Picture Look(PlayedGame& game, FixedVec from, FixedVec at) {
    FixedVec way = at - from;
    game_Options.show_gun = 0;
    cam_View.free = true;
    cam_View.pose = {from, math_FixedAtan2(way.y, way.x), math_FixedAtan2(way.z, math_Length2D(way.x, way.y))};
    // Two pictures are thrown away, so that the third has its shadows complete.
    for (int i = 0; i < 2; ++i) game.Draw();   // shadows take turns
    return game.Draw();
}

// A dot for every shot from the camera that hits: head red, torso yellow, upper limbs green, lower limbs blue.
static Picture HitGrid(PlayedGame& game, FixedVec from, FixedVec at) {
    // Indexed by damage zone: 1 is the torso, 2 the upper limbs, 3 the lower limbs and 4 the head.
    // Zone 0 shows white.
    static constexpr uint32_t COLOURS[] = {0xFFFFFFFF, 0xFFFFE000, 0xFF00E000, 0xFF2060FF, 0xFFFF0000};
    Picture picture = Look(game, from, at);
    // Half the width over the tangent of half the view: 260 / 0.839 is about 310 pixels.
    double focus = WIDTH / 2 / std::tan(40 * 3.14159265 / 180);   // pixels, of the 80 degrees that the eyes see
    FixedMatrix camera;
    math_AnglesToMatrix(&camera, cam_View.pose);
    // Stopping one short of the edge leaves room for the dot, which is two pixels wide and high.
    for (int y = 0; y < HEIGHT - 1; y += 5)
        for (int x = 0; x < WIDTH - 1; x += 5) {
            FixedVec end;
            // Left is positive, so x runs backwards: column 0 lies 8 * 260 / 310, about 6.7 m, to
            // the left at 8 m ahead. This is the drawing's own projection, so a dot lies on the
            // pixel its shot went through.
            math_TransformFixed(camera, Metres(8, 8 * (WIDTH / 2 - x) / focus, 8 * (HEIGHT / 2 - y) / focus), &end);
            HitSegment shot;
            rounds_HitSegmentSetup(&shot, from, end);
            // The part is read just for shots that hit.
            if (rounds_HitTestPeople(&shot, 0) == TEST_CLEAR) continue;
            for (int i : {0, 1, WIDTH, WIDTH + 1})
                picture.pixels[static_cast<size_t>(y * WIDTH + x + i)] = COLOURS[rounds_GetDamageZone(shot.last_part)];
        }
    return picture;
}

SHOT(rounds_hit_grid) {
    Range range(WIDTH, HEIGHT);
    Strip sheet(3, 2, WIDTH, HEIGHT);
    FixedVec feet = OnGround(Metres(-45, -30, 0));
    PersonDcb* man = Range::PutDummy(feet, 215);
    // The man faces 215, so the first row shows him from the front and the second from a right
    // angle to it.
    for (double side : {215.0, 305.0})
        for (uint32_t stance : {0u, uint32_t{CONTROL_CROUCH}, uint32_t{CONTROL_PRONE}}) {
            man->control = stance;
            // Gives him time to get into the stance before he is drawn.
            range.game.Play(80);
            // Half the height of the stance: 0.2 m lying, 0.6 crouching, 0.9 standing.
            FixedVec middle = feet + Metres(0, 0, stance == CONTROL_PRONE ? 0.2 : stance ? 0.6 : 0.9);
            sheet.Add(
                HitGrid(range.game, math_PointAhead({middle, Degrees(side), Degrees(12)}, math_ToFixed(1.9)), middle));
        }
    return sheet.picture;
}

// Ground, water, stone; wood, glass and tracers.
SHOT(rounds_impacts) {
    Range range(WIDTH, HEIGHT);
    Strip sheet(3, 2, WIDTH, HEIGHT);
    auto burst = [&](FixedVec from, FixedVec at, FixedVec eye) {
        for (int i = -2; i <= 2; ++i) {
            // The remainder keeps its sign, so the five heights are 0, -0.12, 0, 0.12 and 0 m, and
            // the marks zigzag along a slanting line. The muzzle stays put.
            Range::Shoot("RIFLE_556", from, at + Metres(i * 0.1, i * 0.1, i % 2 * 0.12));
            range.game.Play(4);
        }
        sheet.Add(Look(range.game, eye, at));
    };
    DCB* house = range.game.FindStatic(HOUSE_SSN);
    // The sea point takes its height from the water level, since OnGround would give the bottom.
    FixedVec road = OnGround(Metres(-45, -30, 0)), sea{-190 * FIXED_ONE, -150 * FIXED_ONE, envState.waterLevel};
    burst(road + Metres(-6, 0, 2), road, road + Metres(-2, -2, 1.2));
    burst(sea + Metres(6, 0, 2), sea, sea + Metres(3, 2, 1.4));
    burst(Beside(house, 9, 0.05, 1.5), Beside(house, 3, -0.1, 1.2), Beside(house, 5, 1, 1.5));
    DCB* crate = Range::Put(CRATE_ITEM, road + Metres(3, 2, 0), 20);
    // Keeps the crate whole while it is shot at.
    crate->invulnerable = 1;
    burst(Beside(crate, -6, 0, 1), Beside(crate, 0, 0, 0.5), Beside(crate, -2.2, 1, 1.1));
    burst(Beside(house, 9, -2.8, 1.6), Beside(house, 3, -2.7, 1.7), Beside(house, 5.5, -3.8, 1.6));
    range.game.SetHour(20);
    for (int i = 0; i < 8; ++i) {
        // Eight rounds two ticks apart, each aimed 1 m further to the side and 1 m higher, are
        // spread along their way when the picture is taken.
        Range::Shoot("heavy", Meadow(-80, 0, 4), Meadow(60, i, 6 + i));
        range.game.Play(2);
    }
    sheet.Add(Look(range.game, Meadow(-15, -8, 2), Meadow(20, 5, 6)));
    return sheet.picture;
}

// What bullets leave on round and bent things: sandbags from two sides, drums, a truck, a well, a tree.
SHOT(rounds_marks) {
    Range range(WIDTH, HEIGHT);
    Strip sheet(3, 2, WIDTH, HEIGHT);
    // From where, ahead and to the left of a thing, at what height of it.
    auto burst = [&](DCB* thing, double ahead, double left, double height) {
        // Four rows of six: across from -0.425 to 0.425 m, and 0.21 m below to 0.21 above the
        // given height.
        for (int i = 0; i < 24; ++i) {
            double along = (i % 6 - 2.5) * 0.17, up = height + (i / 6 - 1.5) * 0.14;
            // The row runs across the line of fire, so either ahead or left must be 0. Muzzle and
            // target shift together, which keeps the shots parallel.
            double x = ahead ? 0 : along, y = ahead ? along : 0;
            Range::Shoot("RIFLE_556", Beside(thing, x + ahead * 4, y + left * 4, up), Beside(thing, x, y, up));
            range.game.Play(2);
        }
        range.game.Play(200);   // the dust settles
        // Stands 2 m off on the side the shots came from and 0.6 m aside, to see the marks at a
        // slant.
        FixedVec eye = Beside(thing, ahead * 2 + left * 0.6, left * 2 - ahead * 0.6, height + 0.5);
        sheet.Add(Look(range.game, eye, Beside(thing, 0, 0, height)));
    };
    constexpr int SANDBAGS_SSN = 416, DRUMS_SSN = 418, WELL_SSN = 406, TREE_SSN = 220, TRUCK_ITEM = 1201;
    burst(range.game.FindStatic(SANDBAGS_SSN), 1, 0, 0.65);
    // The same sandbags from behind; they already carry the marks of the first burst.
    burst(range.game.FindStatic(SANDBAGS_SSN), -1, 0, 0.65);
    burst(range.game.FindStatic(DRUMS_SSN), 1, 0, 0.5);
    burst(range.game.FindStatic(WELL_SSN), 1, 0, 0.5);
    burst(Range::Put(TRUCK_ITEM, OnGround(Metres(-45, -30, 0)), 20), 0, 1, 0.9);
    burst(range.game.FindStatic(TREE_SSN), 1, 0, 1.2);
    return sheet.picture;
}

// Tracers that pass 8, 30 and 100 m away: enemies' are green. Of a comrade's rounds each third is one, in red.
SHOT(rounds_tracers) {
    Range range(1280, 720);
    range.game.SetHour(21);
    range.game.Place(20, -70, 0, 6);
    range.game.Play(40);
    FixedVec eye = range.game.player->pose.position;
    // Height grows with distance: 0.3 gives 2.4 m at 8 m and 30 m at 100 m, so all three pass at
    // the same angle above the eye, about 17 degrees. The 0.4 row lies higher and belongs to the
    // player; the lower one has no owner.
    for (double away : {8.0, 30.0, 100.0})
        for (double above : {0.3, 0.4})
            Range::Shoot("RIFLE_556", eye + Metres(away, 50, away * above), eye + Metres(away, -100, away * above),
                         above > 0.3 ? range.game.player : nullptr);
    range.game.Play(4);
    return range.game.Draw();
}

// A grenade beside a man and a crate; the charges; a rocket; a palm that is shot through twice.
SHOT(rounds_ordnance) {
    Range range(WIDTH, HEIGHT);
    PlayedGame& game = range.game;
    Strip sheet(3, 2, WIDTH, HEIGHT);
    FixedVec road = OnGround(Metres(-45, -30, 0)), eye = road + Metres(-5, -4, 1.7);
    // The four lie 0.4 m apart, from -12 to -10.8, and the camera below looks at their middle,
    // -11.4.
    for (int i = 0; const char* ammo : {"satchel", "claymore", "AV_Mine", "frag"}) {
        FixedVec at = road + Metres(-20, -12 + 0.4 * i++, 0);
        Range::Shoot(ammo, OnGround(at) + Metres(0, 0, 0.4), OnGround(at) + Metres(1, 0, 0), game.player, 10);
    }
    game.Play(60);
    FixedVec laid = OnGround(road + Metres(-20, -11.4, 0));
    sheet.Add(Look(game, laid + Metres(1.1, -0.3, 0.7), laid));
    Range::PutDummy(OnGround(road + Metres(1, -2, 0)));
    Range::Put(CRATE_ITEM, OnGround(road + Metres(-1, 2, 0)));
    Range::Shoot("frag", road + Metres(0, 0, 1), road, game.player, 10);
    // Both pictures of the grenade hang on this count: the second is taken 70 ticks after the
    // first, from the same place.
    game.Play(228);
    sheet.Add(Look(game, eye, road + Metres(0, 0, 1)));
    game.Play(70);
    sheet.Add(Look(game, eye, road + Metres(0, 0, 1)));
    Round* rocket = Range::Shoot("STINGER", Meadow(0, 0, 2), Meadow(40, 0, 8), game.player);
    game.Play(14);
    // The rocket must still be flying after the 14 ticks, as its place is read from the pool. The
    // camera is ahead of it and to its right and looks at a point 1.5 m behind it, which takes in
    // the trail.
    sheet.Add(Look(game, rocket->pose.position + Metres(1, -2, 0.3), rocket->pose.position - Metres(1.5, 0, 0)));
    DCB* palm = game.FindStatic(PALM_SSN);
    // First high in the palm, then near its foot, with two rounds on the same line each time. The
    // longer wait gives the second its time to play out.
    for (auto [ahead, height, ticks] : {std::tuple{0.78, 5.6, 45}, {0.04, 0.6, 300}}) {
        for (int i = 0; i < 2; ++i)
            Range::Shoot("RIFLE_556", Beside(palm, ahead, 4, height), Beside(palm, ahead, 0, height));
        game.Play(ticks);
        sheet.Add(Look(game, Beside(palm, 0, -9, 3), Beside(palm, 0, 0, 3)));
    }
    return sheet.picture;
}

// Where grenades went off: on grass and on a road, thrown and from a launcher; a rocket; a mine.
SHOT(rounds_scorches) {
    Range range(WIDTH, HEIGHT);
    PlayedGame& game = range.game;
    Strip sheet(3, 2, WIDTH, HEIGHT);
    FixedVec road = OnGround(Metres(-45, -30, 0)), sand = OnGround(Metres(-165, -108, 0));
    // The first entry fixes the type of the pair and the others follow it.
    for (auto [ammo, at] : {std::pair{"frag", Meadow(0, 0)},
                            {"frag", road},
                            {"frag", sand},
                            {"lobbed", Meadow(0, 20)},
                            {"STINGER", Meadow(0, 40)},
                            {"AV_Minekillzone", Meadow(0, 60)}}) {
        // Compared as text; two equal literals need not share an address.
        bool thrown = ammo == std::string_view("frag"), mine = ammo == std::string_view("AV_Minekillzone");
        if (mine)
            dcb_SpawnExplosion(nullptr, at, ammo_FindByName(ammo));
        else if (thrown)
            Range::Shoot(ammo, at + Metres(0, 0, 1), at, game.player, 10);
        else
            Range::Shoot(ammo, at + Metres(-25, 0, 12), at, game.player);
        // Long enough that the picture shows what stays on the ground and not the burst.
        game.Play(1500);
        sheet.Add(Look(game, at + Metres(-6, 0, 1.7), at));
    }
    return sheet.picture;
}

// A guard aims, kneels, reloads and falls; the player under fire, and dead.
SHOT(rounds_fight) {
    Range range(WIDTH, HEIGHT);
    PlayedGame& game = range.game;
    Strip sheet(3, 2, WIDTH, HEIGHT);
    game.EndTruce();
    // The guard is 13 m east and 9 m north, which is a heading of 35 degrees, and looks back at
    // 215. His hit chance of 0 keeps the player alive through the first three cells.
    game.Place(-58, -39, 35);
    PersonDcb* guard = Range::PutSoldier(OnGround(Metres(-45, -30, 0)), 215, 2, /*hitChance=*/0);
    auto watch = [&](auto until, int more) {
        // One tick at a time, since some of the conditions hold for a single tick. After 3000
        // ticks the cell is drawn anyway, so a guard who never does it shows up in the picture.
        for (int i = 0; i < 3000 && !until(); ++i) game.Play(1);
        game.Play(more);
        sheet.Add(Look(game, guard->pose.position + Metres(-0.6, -2.8, 1.3), guard->pose.position + Metres(0, 0, 0.8)));
    };
    watch([&] { return guard->loud_ticks == 62 && !guard->control; }, 13);
    // Asks for crouching and no other control, so he isn't moving either.
    watch([&] { return guard->loud_ticks == 62 && guard->control == CONTROL_CROUCH; }, 13);
    watch([&] { return guard->reload; }, 40);
    guard->ai->hit_chance = 100;
    // Back to the player's eyes and gun, which the cells before had switched off.
    cam_View.free = false;
    game_Options.show_gun = 3;
    // Stops at the first wound; the next loop goes on until death.
    for (int i = 0; i < 3000 && game.player->health == 100; ++i) game.Play(1);
    sheet.Add(game.Draw());
    for (int i = 0; i < 3000 && game.player->health > 0; ++i) game.Play(1);
    game.Draw();
    game.Play(120);
    sheet.Add(game.Draw());
    for (int i = 0; i < 2; ++i) Range::Shoot("RIFLE_556", ChestOf(guard) + Metres(-3, 0, 0), ChestOf(guard));
    // Nothing to wait for: the condition holds at once, so just the 100 ticks pass.
    watch([] { return true; }, 100);
    return sheet.picture;
}

// Shot against a wall, from in front and along it: they lie before it, not in it.
SHOT(rounds_fallen_at_a_wall) {
    Range range(WIDTH, HEIGHT);
    PlayedGame& game = range.game;
    Strip sheet(3, 1, WIDTH, HEIGHT);
    DCB* house = game.FindStatic(HOUSE_SSN);
    std::vector<PersonDcb*> men;
    for (int i = 0; i < 4; ++i) {
        // Four men 2.4 m apart along the wall, each turned 90 degrees further, so that they fall
        // from different facings.
        FixedVec at = OnGround(Beside(house, -3.6 + 2.4 * i, 4.5, 0));
        men.push_back(Range::PutDummy(at, 90 * i));
    }
    game.Play(30);
    sheet.Add(Look(game, Beside(house, 0, 10, 4), Beside(house, 0, 4, 0.5)));
    for (PersonDcb* man : men)
        for (int i = 0; i < 3 && man->health > 0; ++i) {
            // The difference of two points leaves the bare direction, 3 m away from the house.
            // Shots come from there and push the men towards the wall. The chest is read again for
            // each shot, as the man may be falling by then.
            FixedVec chest = ChestOf(man), outward = Beside(house, 0, 3, 0) - Beside(house, 0, 0, 0);
            Range::Shoot("RIFLE_556", chest + outward, chest);
            game.Play(8);
        }
    game.Play(200);
    sheet.Add(Look(game, Beside(house, 0, 10, 4), Beside(house, 0, 4, 0.5)));
    sheet.Add(Look(game, men[1]->pose.position + Metres(-1, 1.5, 2), men[1]->pose.position));
    return sheet.picture;
}

// Hit by an automatic rifle, ten rounds a second: the player still sees who shoots.
SHOT(rounds_under_automatic_fire) {
    Range range(WIDTH, HEIGHT);
    PlayedGame& game = range.game;
    Strip sheet(3, 2, WIDTH, HEIGHT);
    game.Place(-58, -39, 35);
    Range::PutDummy(OnGround(Metres(-45, -30, 0)), 215);
    game.Play(60);
    for (int tick = 0; tick < 60; ++tick) {
        // Ten wounds in 60 ticks, without any round in the air.
        if (tick % 6 == 0) player_FeelWound();
        game.Play(1);
        // Taken at ticks 2, 12, 22, 32, 42 and 52, which are 2, 0, 4, 2, 0 and 4 ticks after the
        // latest wound, so the strip shows different stages of the effect.
        if (tick % 10 == 2) sheet.Add(game.Draw());
    }
    return sheet.picture;
}
