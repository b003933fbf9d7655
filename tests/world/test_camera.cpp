// The view moves evenly however often it is drawn, and never through a wall.
#include "game/actions/actions.h"
#include "support/game.h"
#include "world/objects/dcb/pools.h"
#include "world/sim/collide/traces.h"
#include "world/sim/view/camera.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>

namespace {

// The way of the camera from frame to frame, in metres, while the player does something for two seconds.
std::vector<float> FrameSteps(PlayedGame& game, double framesPerSecond, std::initializer_list<int> keys) {
    std::vector<float> steps;
    FixedVec last{};
    double ticks = 0;
    int done = 0;
    for (int frame = 0; frame < 2 * framesPerSecond; ++frame, ticks += 62.5 / framesPerSecond) {
        for (; done < static_cast<int>(ticks); ++done) game.Play(1, keys);
        sim_FrameFraction = static_cast<Fixed>((ticks - std::floor(ticks)) * FIXED_ONE);
        cam_UpdateView();
        FixedVec moved = cam_View.pose.position - last;
        if (frame) steps.push_back(math_ToFloat(math_Length2D(moved.x, moved.y)));
        last = cam_View.pose.position;
    }
    return steps;
}

TEST(Camera, MovesEvenlyAtAnyFrameRate) {
    PlayedGame game("island.bms", 0);
    ASSERT_TRUE(game.ok);
    for (double rate : {24.0, 60.0, 75.0, 144.0, 240.0}) {
        game.Place(-60, -70, 90);
        cam_SetTarget(game.player, CAMERA_EYES);
        game.Play(90, {ACTION_FORWARD});   // into a steady run
        std::vector<float> steps = FrameSteps(game, rate, {ACTION_FORWARD});
        float mean = 0;
        for (float s : steps) mean += s / static_cast<float>(steps.size());
        EXPECT_GT(mean * static_cast<float>(rate), 2) << "metres a second";
        // A frame that stood still or jumped would be seen. The stride itself swings a little.
        EXPECT_GT(*std::min_element(steps.begin(), steps.end()), mean * 0.6f) << rate;
        EXPECT_LT(*std::max_element(steps.begin(), steps.end()), mean * 1.5f) << rate;
    }
}

TEST(Camera, BehindThePlayerItStaysOutOfTheGround) {
    PlayedGame game("island.bms", 0);
    ASSERT_TRUE(game.ok);
    game.Place(120, 118, 225, 30);   // up the hill at one's back, looking up: the camera would be in the slope
    cam_SetTarget(game.player, CAMERA_CHASE);
    for (int i = 0; i < 60; ++i) {
        game.Play(1);
        FixedVec eye = cam_View.pose.position;
        ASSERT_GE(eye.z, polytrn_GetGroundHeight(eye.x, eye.y)) << i;
    }
}

TEST(Camera, WhoWatchesATanksDriverSeesTheTankFromOutside) {
    constexpr int SSN_TANK = 105;
    PlayedGame game("proving.bms", 0);
    ASSERT_TRUE(game.ok);
    DCB* tank = dcb_FindBySsn(SSN_TANK);
    auto driver = std::ranges::find_if(dcb_People(), [&](const auto& p) { return p.item && &p != game.player; });
    ASSERT_TRUE(tank && driver != dcb_People().end());
    driver->mounted_on = tank;
    driver->mount_kind = MOUNT_DRIVER;
    cam_SetTarget(&*driver, CAMERA_SPECTATOR);
    for (int turn = 0; turn < 8; ++turn) {
        cam_View.followYaw = turn * (ANGLE_QUARTER / 2);
        cam_UpdateView();
        EXPECT_GT(math_Length(cam_View.pose.position - tank->pose.position), tank->size) << turn;
    }
}

TEST(Camera, WhoHasDiedSeesWhoeverFiredBehindTheBody) {
    PlayedGame game("island.bms", 0);
    ASSERT_TRUE(game.ok);
    game.Place(-60, -70, 90);
    FixedVec body = game.player->pose.position;
    for (int side = 0; side < 8; ++side) {
        FixedVec killer = math_PointAhead({body, side * (ANGLE_QUARTER / 2)}, 40 * FIXED_ONE);
        cam_SetTarget(game.player, CAMERA_EYES);
        cam_UpdateView();
        cam_SetTarget(game.player, CAMERA_DEAD);
        cam_WatchKiller(killer);
        for (int frame = 0; frame < 3; ++frame) cam_UpdateView();
        for (FixedVec place : {body, killer}) {
            FixedVec way = place - cam_View.pose.position;
            Angle aside = math_FixedAtan2(way.y, way.x) - cam_View.pose.yaw;
            Angle above = math_FixedAtan2(way.z, math_Length2D(way.x, way.y)) - cam_View.pose.pitch;
            EXPECT_LT(std::abs(aside), ANGLE_QUARTER / 9) << side;   // 10 degrees
            EXPECT_LT(std::abs(above), ANGLE_QUARTER / 4) << side;
        }
    }
}

// With a wall at one's back there is no room for the camera there.
TEST(Camera, WhoHasDiedAtAWallSeesMoreThanTheirVest) {
    constexpr int HOUSE = 203;
    PlayedGame game("island.bms", 0);
    ASSERT_TRUE(game.ok);
    FixedPose& player = game.player->pose;
    for (int side = 0; side < 360; side += 90) {
        float angle = static_cast<float>(side) * 3.14159f / 180;
        game.PlaceAt(HOUSE, 9 * std::cos(angle), 9 * std::sin(angle), static_cast<float>(side));
        game.Play(2);
        FixedVec eyes = player.position + FixedVec{0, 0, FIXED_ONE};
        FixedVec wall = math_PointAhead({eyes, player.yaw}, -9 * FIXED_ONE);
        ASSERT_TRUE(geo_ClipSegmentToWorld(game.player, eyes, &wall)) << side;
        player.position = math_PointAhead({wall, player.yaw}, FIXED_ONE / 2) - FixedVec{0, 0, FIXED_ONE};
        game.player->previous = player;
        cam_SetTarget(game.player, CAMERA_EYES);
        cam_UpdateView();
        cam_SetTarget(game.player, CAMERA_DEAD);
        cam_WatchKiller(math_PointAhead(player, 40 * FIXED_ONE));
        cam_UpdateView();
        FixedVec away = cam_View.pose.position - player.position;
        EXPECT_GT(math_Length2D(away.x, away.y), 3 * FIXED_ONE / 2) << side;
    }
}

TEST(Camera, WhoIsThrownAtItKeepsItAtADistance) {
    PlayedGame game("island.bms", 0);
    ASSERT_TRUE(game.ok);
    game.Place(-60, -70, 90);
    FixedPose& body = game.player->pose;
    cam_SetTarget(game.player, CAMERA_DEAD);
    cam_WatchKiller(math_PointAhead(body, 40 * FIXED_ONE));
    cam_UpdateView();
    for (int tick = 0; tick < 60; ++tick) {
        FixedVec before = cam_View.pose.position;
        body.position = math_PointAhead(body, -FIXED_ONE / 15);
        game.player->previous = body;
        math_AnglesToMatrix(&game.player->matrix, body);
        cam_UpdateView();
        FixedVec away = cam_View.pose.position - body.position;
        ASSERT_GT(math_Length2D(away.x, away.y), 2 * FIXED_ONE) << tick;
        ASSERT_LT(math_Length(cam_View.pose.position - before), FIXED_ONE / 4) << tick << ": it leapt";
    }
}

TEST(Camera, WhoHasDiedOnASlopeIsSeenFromAboveTheGround) {
    PlayedGame game("tarn2.bms", 0);
    ASSERT_TRUE(game.ok);
    FixedPose& body = game.player->pose;
    for (auto [x, y] : {std::pair{133.7f, 155.0f}, {129.6f, 151.6f}, {170.9f, 134.4f}}) {
        for (int side = 0; side < 8; ++side) {
            game.Place(x, y, 45.0f * static_cast<float>(side));
            cam_SetTarget(game.player, CAMERA_DEAD);
            cam_WatchKiller(math_PointAhead(body, 20 * FIXED_ONE));
            for (int tick = 0; tick < 30; ++tick) {   // falls towards it
                body.position = math_PointAhead(body, -FIXED_ONE / 20);
                body.position.z = polytrn_GetGroundHeight(body.position.x, body.position.y);
                game.player->previous = body;
                cam_UpdateView();
                const FixedVec eye = cam_View.pose.position;
                ASSERT_GT(eye.z, polytrn_GetGroundHeight(eye.x, eye.y) + FIXED_ONE / 5) << x << " " << side;
            }
        }
    }
}

TEST(Camera, TheHeadTiltsToTheSideThatItLeansTo) {
    PlayedGame game("island.bms", 0);
    ASSERT_TRUE(game.ok);
    game.Place(-60, -70, 0);   // looks east: its left is north
    cam_SetTarget(game.player, CAMERA_EYES);
    for (int side : {ACTION_LEAN_LEFT, ACTION_LEAN_RIGHT}) {
        game.Play(60, {side});
        FixedMatrix view;
        math_AnglesToMatrix(&view, cam_View.pose);
        Fixed aside = cam_View.pose.position.y - game.player->pose.position.y, up = math_GetFixedAxisZ(view).y;
        EXPECT_GT(std::abs(aside), FIXED_ONE / 3);
        EXPECT_EQ(up > 0, aside > 0);
    }
}

TEST(Camera, BehindItsTargetItStandsStill) {
    PlayedGame game("island.bms", 0);
    ASSERT_TRUE(game.ok);
    cam_SetTarget(game.player, CAMERA_BEHIND);
    FixedPose placed = cam_View.pose;
    cam_View.shake = {0x4000, 0, 0};
    for (int i = 0; i < 10; ++i) cam_UpdateView();
    EXPECT_EQ(cam_View.pose, placed);
    cam_SetTarget(nullptr, CAMERA_EYES);
    cam_UpdateView();
    EXPECT_EQ(cam_View.pose, FixedPose{});
}

}   // namespace
