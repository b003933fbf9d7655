// What a view leaves out, in the starter mission: rooms, what stands outside them, what hides behind a house.
#include "core/files/files.h"
#include "gfx/image/image.h"
#include "render/frame/snapshot.h"
#include "render/visible/portals.h"
#include "render/visible/sets.h"
#include "support/game.h"
#include "support/support.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/parts.h"
#include <filesystem>
#include <gtest/gtest.h>
#include <set>

static constexpr int HOUSE = 200, NEIGHBOUR = 202;

struct Visible : testing::Test {
    PlayedGame game{"island.bms", 640, 480};

    // What the player sees from there; places as PlayedGame::PlaceAt has them.
    void Look(float ahead, float left, float turn, float pitch = 0) {
        game.PlaceAt(HOUSE, ahead, left, turn, pitch);
        game.Play(2);
        game.Draw();
    }
    static bool Sees(const DCB* object) {
        for (auto* list : {&render_Visible.buildings, &render_Visible.objects, &render_Visible.people})
            for (const VisibleEntry& entry : *list)
                if (entry.object == object) return true;
        return false;
    }
    VehicleDcb& Crate() {
        for (VehicleDcb& object : dcb_Moving())
            if (object.item_index && object.ssn == 110) return object;
        ADD_FAILURE() << "the mission has no crate 110";
        return dcb_Moving()[0];
    }
    void PutCrate(float ahead, float left) {
        DCB* house = game.FindStatic(HOUSE);
        FixedVec at, offset{math_ToFixed(ahead), math_ToFixed(left), FIXED_ONE / 2};
        geo_RotatePoint(sim_GetObjectMatrix(house), offset, &at);
        DCB& crate = Crate();
        crate.pose.position = crate.previous.position = house->pose.position + at;
        crate.flags &= ~DCB_MATRIX_SET;
        crate.visibility_countdown = 0;
    }
};

TEST_F(Visible, RoomsShowThroughTheirDoorways) {
    ASSERT_TRUE(game.ok);
    DCB* house = game.FindStatic(HOUSE);
    Look(-1.9f, -2.4f, 40);   // towards the doorway
    EXPECT_TRUE(render_IsRoomVisible(house, 1));
    EXPECT_TRUE(render_IsRoomVisible(house, 2));
    Look(-1.9f, -2.4f, 250);   // away from it
    EXPECT_TRUE(render_IsRoomVisible(house, 1));
    EXPECT_FALSE(render_IsRoomVisible(house, 2));
}

TEST_F(Visible, WhatStandsOutsideShowsThroughWindowsOnly) {
    ASSERT_TRUE(game.ok);
    PutCrate(12, -2.8f);   // before the house, straight out from the window of the first room
    Look(0, -2.8f, 0);
    EXPECT_TRUE(Sees(&Crate()));
    PutCrate(-12, -2.8f);   // behind it: there is a wall
    Look(0, -2.8f, 180);
    EXPECT_FALSE(Sees(&Crate()));
}

TEST_F(Visible, AHouseHidesWhatIsBehindIt) {
    ASSERT_TRUE(game.ok);
    PutCrate(-7, 2.5f);
    Look(12, 2.5f, 180);
    EXPECT_FALSE(Sees(&Crate()));
    EXPECT_GT(render_Visible.culled[4], 0);
    PutCrate(-7, 14);
    Look(12, 2.5f, 165);
    EXPECT_TRUE(Sees(&Crate()));
}

// Houses whose doors touch become one: from one room one looks into the other's.
TEST_F(Visible, TouchingDoorsAreJoined) {
    ASSERT_TRUE(game.ok);
    DCB *house = game.FindStatic(HOUSE), *other = game.FindStatic(NEIGHBOUR);
    ASSERT_TRUE(house && other);
    const Occluder* door = nullptr;
    for (const Occluder& o : house->model->occluders)
        if (o.kind == PORTAL_OUTSIDE && (!door || o.center.y < door->center.y)) door = &o;   // the lowest opening
    ASSERT_NE(door, nullptr);
    Vec3 corner =
        math_TransformFloat(math_FixedMatrixToFloat(sim_GetObjectMatrix(house)), door->vertices[door->faces[0].vertex]);
    Vec3 middle = math_FixedToFloatVec(house->pose.position);
    uint32_t attributes = house->item->attrib2;
    house->item->attrib2 |= ITEM2_TUNNEL_PIECE;
    for (auto [gap, joined] : {std::pair(0.0f, true), {0.15f, true}, {0.3f, false}}) {   // 0.2 m apart is the most
        Vec3 out = math_Normalize({corner.x - middle.x, 0, corner.z - middle.z});
        other->pose = house->pose;
        other->pose.yaw += ANGLE_QUARTER;
        other->pose.yaw += ANGLE_QUARTER;
        Vec3 place = corner * 2 - middle + out * gap * 1.1f;
        place.y = middle.y;
        other->pose.position = math_FloatToFixedVec(place);
        other->flags &= ~DCB_MATRIX_SET;
        render_SetupPortals(true);
        EXPECT_EQ((other->occluder_kinds & 4) != 0, joined) << gap;
    }
    house->item->attrib2 = attributes;
}

TEST_F(Visible, ASavedGameHasItsPicture) {
    ASSERT_TRUE(game.ok);
    game.Draw();
    std::filesystem::create_directories("saves.x");
    render_WriteSnapshotPCX("./saves.x/one.bmx");
    Bytes file = [] {
        Bytes b;
        file_ReadDiskAll("./saves.x/one.pcx", &b);
        return b;
    }();
    ASSERT_GT(file.size(), 128u);
    EXPECT_EQ(file[16], 15);
    EXPECT_EQ(file[63], 0);   // the ramp of greys
    GImageRecord picture;
    ASSERT_EQ(ImportPCXFromDisk32(&picture, "./saves.x/one.pcx"), 0);
    EXPECT_EQ(picture.width, 128);
    EXPECT_EQ(picture.height, 128);
    std::set<uint32_t> colours(picture.pixels.get(), picture.pixels.get() + 128 * 128);
    EXPECT_GT(colours.size(), 500u);
    ProblemLog problems;
    render_WriteSnapshotPCX("./no such folder/one.bmx");
    EXPECT_TRUE(problems.Mentions("no such folder"));
    // One that cannot be written leaves no older one beside the new game: here its name is too long for a second file.
    std::string name(246, 'x');
    ASSERT_TRUE(file_CreateNew(name + ".pcx", file));
    render_WriteSnapshotPCX(name + ".bmx");
    EXPECT_FALSE(file_Exists(name + ".pcx"));
}
