// Inside a house one sees what one would if nothing were left out because of its walls: 216 looks from all rooms of the
// starter mission, each drawn once as in the game and once with every part of every house.
#include "game/ticks.h"
#include "gfx/ghw/frame/scene.h"
#include "render/visible/portals.h"
#include "shell/loop/gameloop.h"
#include "support/game.h"
#include "world/models/gpm.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/parts.h"
#include "world/sim/view/camera.h"
#include <algorithm>
#include <array>
#include <cstdlib>
#include <gtest/gtest.h>
#include <random>
#include <set>
#include <utility>

namespace {

constexpr int WIDTH = 320, HEIGHT = 180, LOOKS = 216;

// While it lives no house has rooms or openings, and everything is drawn.
class WithoutRooms {
public:
    WithoutRooms() {
        std::set<GpmModel*> models;
        for (StaticDcb& building : dcb_Static())
            if (building.item && building.model) models.insert(building.model);
        for (GpmModel* model : models) {
            kept_.push_back({model, std::exchange(model->occluders, {}), model->collision.volumes});
            for (CVolume& volume : model->collision.volumes)
                if (volume.kind == VOLUME_ROOM) volume.kind = VOLUME_SOLID;
        }
        render_SetupPortals(/*buildTables=*/true);
    }
    ~WithoutRooms() {
        for (Kept& kept : kept_) {
            kept.model->occluders = std::move(kept.occluders);
            kept.model->collision.volumes = std::move(kept.volumes);
        }
        render_SetupPortals(/*buildTables=*/true);
    }

private:
    struct Kept {
        GpmModel* model;
        std::vector<Occluder> occluders;
        std::vector<CVolume> volumes;
    };
    std::vector<Kept> kept_;
};

struct Room {
    DCB* house;
    FixedBox inside;   // in the house's own frame
};

std::vector<Room> AllRooms() {
    std::vector<Room> rooms;
    for (StaticDcb& house : dcb_Static())
        if (house.item && house.model)
            for (const CVolume& volume : house.model->collision.volumes)
                if (volume.kind == VOLUME_ROOM) rooms.push_back({&house, volume.bounds});
    return rooms;
}

// Somebody who stands anywhere in the room and looks anywhere.
FixedPose LookFrom(const Room& room, std::mt19937* dice) {
    constexpr Fixed FROM_WALL = FIXED_ONE / 2, EYES = math_ToFixed(1.7f);
    auto between = [dice](int low, int high) {
        return low + static_cast<int>((*dice)() % static_cast<uint32_t>(high - low));
    };
    const FixedBox& in = room.inside;
    FixedVec place{between(in.min.x + FROM_WALL, in.max.x - FROM_WALL),
                   between(in.min.y + FROM_WALL, in.max.y - FROM_WALL), in.min.z + EYES};
    FixedPose eyes;
    math_TransformFixed(sim_GetObjectMatrix(room.house), place, &eyes.position);
    eyes.yaw = static_cast<Angle>((*dice)());
    eyes.pitch = between(-15, 10) * ANGLE_DEGREE;
    return eyes;
}

Picture Draw(int frames) {
    for (int i = 0; i < frames; ++i) Sniper_Draw();
    Picture picture(WIDTH, HEIGHT);
    const GpuRect all{0, 0, WIDTH, HEIGHT};
    Ghw::ReadBackBuffer(&all, picture.pixels.data(), static_cast<int>(picture.pixels.size()), 1);
    return picture;
}

int CountOtherPixels(const Picture& a, const Picture& b) {
    constexpr int PLAINLY = 40;   // of 255
    auto differs = [](uint32_t one, uint32_t other) {
        auto value = [](uint32_t colour, int shift) { return static_cast<int>(colour >> shift & 255); };
        return std::ranges::any_of(std::array{0, 8, 16}, [&](int shift) {
            return std::abs(value(one, shift) - value(other, shift)) > PLAINLY;
        });
    };
    int count = 0;
    for (size_t i = 0; i < a.pixels.size(); ++i) count += differs(a.pixels[i], b.pixels[i]);
    return count;
}

TEST(Rooms, HaveNoHoles) {
    PlayedGame game("island.bms", WIDTH, HEIGHT);
    ASSERT_TRUE(game.ok);
    game.Play(TICKS_PER_SECOND);
    std::vector<Room> rooms = AllRooms();
    ASSERT_FALSE(rooms.empty());
    cam_View.free = true;
    std::mt19937 dice(1);
    for (size_t i = 0; i < LOOKS; ++i) {
        FixedPose eyes = cam_View.pose = LookFrom(rooms[i % rooms.size()], &dice);
        Picture seen = Draw(/*frames=*/3);   // by then the ground is painted
        WithoutRooms all;
        EXPECT_LT(CountOtherPixels(seen, Draw(/*frames=*/1)), 6)
            << "from " << eyes.position.x / 65536.0 << ", " << eyes.position.y / 65536.0 << " towards "
            << eyes.yaw / ANGLE_DEGREE << " degrees";
    }
}

// A quarter of a metre before a door still counts as in the room.
TEST(Rooms, FromADoorstepOneSeesTheTreesBesideTheHouse) {
    PlayedGame game("island.bms", WIDTH, HEIGHT);
    ASSERT_TRUE(game.ok);
    game.Play(TICKS_PER_SECOND);
    cam_View.free = true;
    FixedVec doorstep{math_ToFixed(-131.881f), math_ToFixed(-104.193f), math_ToFixed(14.347f)};   // of a boat shed
    cam_View.pose = {doorstep, static_cast<Angle>(134 * int64_t{ANGLE_DEGREE}), 9 * ANGLE_DEGREE};
    Picture seen = Draw(/*frames=*/3);
    EXPECT_TRUE(render_Portals.inRoom);
    WithoutRooms all;
    EXPECT_LT(CountOtherPixels(seen, Draw(/*frames=*/1)), 6);
}

}   // namespace
