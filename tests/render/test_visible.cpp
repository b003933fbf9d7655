// What a view leaves out, in the starter mission: rooms, what stands outside them, what hides behind a house.
#include "core/files/files.h"
#include "game/actions/actions.h"
#include "gfx/image/image.h"
#include "render/frame/snapshot.h"
#include "render/visible/occluders.h"
#include "render/visible/portals.h"
#include "render/visible/sets.h"
#include "support/game.h"
#include "support/support.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/parts.h"
#include "world/sim/collide/traces.h"
#include "world/sim/near/proximity.h"
#include "world/sim/view/camera.h"
#include "world/sim/view/frustum.h"
#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <set>

// The tests start the starter mission, put the player, a crate or a whole house in a chosen place,
// and check what the visibility code keeps. Some play and draw real frames and then search the
// global lists of visible things. Others build a camera by hand and call the portal or occluder
// functions directly, after clearing what earlier looks left in those globals. Object matrices are
// cached, so whoever moves or scales an object also clears its DCB_MATRIX_SET flag. The last test
// covers the small picture that is written beside a saved game.
static constexpr int HOUSE = 200, NEIGHBOUR = 202, THIRD = 201, SHED = 267;

struct Visible : testing::Test {
    PlayedGame game{"island.bms", 640, 480};

    // What the player sees from there; places as PlayedGame::PlaceAt has them.
    void Look(float ahead, float left, float turn, float pitch = 0) {
        game.PlaceAt(HOUSE, ahead, left, turn, pitch);
        game.Play(2);
        game.Draw();
    }
    static CameraFrustum CameraAt(const FixedPose& pose) {
        CameraFrustum camera;
        // The window's corners are inclusive, hence 639 and 479 for a picture of 640 x 480.
        geo_BuildFrustum(&camera, {pose, 640, 480, 0, 0, 639, 479, 80 << 16});
        return camera;
    }
    // This reads the lists as the last look left them, so a draw has to come first.
    static bool Sees(const DCB* object) {
        for (auto* list : {&render_Visible.buildings, &render_Visible.objects, &render_Visible.people})
            for (const VisibleEntry& entry : *list)
                if (entry.object == object) return true;
        return false;
    }
    VehicleDcb& Crate() {
        for (VehicleDcb& object : dcb_Moving())
            if (object.item_index && object.ssn == 110) return object;
        // The failure is recorded, but the caller still needs a valid reference, so it gets the
        // first moving object and the test runs on.
        ADD_FAILURE() << "the mission has no crate 110";
        return dcb_Moving()[0];
    }
    void PutCrate(float ahead, float left, int building = HOUSE) {
        DCB* house = game.FindStatic(building);
        // The offset is in the house's own axes and is turned by its matrix, so the numbers hold
        // whichever way the house faces. The crate is put half a unit above the house's origin.
        FixedVec at, offset{math_ToFixed(ahead), math_ToFixed(left), FIXED_ONE / 2};
        geo_RotatePoint(sim_GetObjectMatrix(house), offset, &at);
        DCB& crate = Crate();
        // The previous position is set as well, or the crate would seem to have travelled here
        // from its old place.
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
    // The player stands in room 1, so it is visible whichever way they look; only room 2 depends
    // on the turn.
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

// Half a metre round a room belongs to it. Walls are thinner, but nobody's eyes may come so near from outside.
TEST_F(Visible, WhoLeansAgainstAWallIsOutside) {
    ASSERT_TRUE(game.ok);
    struct {
        int building;
        float ahead, left;   // its outer walls
    } const BUILDINGS[] = {{SHED, 2, 1.5f}, {HOUSE, 3, 4}};
    constexpr float BODY = 0.3f, SLANT = 65;
    for (auto b : BUILDINGS)
        for (int side = 0; side < 4; ++side)
            for (int lean : {ACTION_LEAN_LEFT, ACTION_LEAN_RIGHT}) {
                // Even sides are the ends, odd ones the flanks; sides 0 and 1 lie on the positive
                // half, 2 and 3 on the negative. Side 3 of the shed gives left = -(1.5 + 0.3) =
                // -1.8 and a turn of 270 degrees, less or plus the slant.
                bool atEnd = side % 2 == 0;
                float out = side < 2 ? 1.0f : -1.0f, along = lean == ACTION_LEAN_LEFT ? -SLANT : SLANT;
                game.PlaceAt(b.building, atEnd ? out * (b.ahead + BODY) : 0, atEnd ? 0 : out * (b.left + BODY),
                             (atEnd ? 0.0f : 90.0f) + (side < 2 ? 0.0f : 180.0f) + along);
                game.Play(40, {lean});
                // The eyes are tested, not the feet: leaning moves the eye offset towards the
                // wall.
                EXPECT_EQ(sim_FindRoomsAt(game.player->pose.position + game.player->eye_offset).count, 0)
                    << b.building << ", side " << side << ", " << lean;
            }
}

// Nor the camera behind somebody who has a wall at their back.
TEST_F(Visible, SoIsTheCameraBehindWhoStandsBeforeAWall) {
    ASSERT_TRUE(game.ok);
    for (float slant : {0.0f, 25.0f, 50.0f}) {
        // At -3 and turned by 180 degrees the player looks away from the shed, whose wall is one
        // unit behind them.
        game.PlaceAt(SHED, -3, 0, 180 + slant);
        cam_SetTarget(game.player, CAMERA_CHASE);
        game.Play(60);
        FixedVec eye = cam_View.pose.position;
        // This shows that the wall has really pulled the camera in; a camera that hung freely
        // elsewhere could pass the room check without meaning anything.
        EXPECT_LT(math_Length(eye - game.player->pose.position), 3 * FIXED_ONE) << "the shed is in its way";
        EXPECT_EQ(sim_FindRoomsAt(eye).count, 0) << slant;
    }
}

// A room's air ends before its boards, but what lies at them is in it.
TEST_F(Visible, WhatStandsInACornerIsIndoors) {
    ASSERT_TRUE(game.ok);
    // The walls are at 2 ahead and 1.5 to the left. So 1.38 is just inside, 1.75 is outside, and
    // the last place is close to two walls at once.
    for (auto [ahead, left, indoors] : {std::tuple(0.0f, 1.38f, true), {0, 1.75f, false}, {1.88f, 1.38f, true}}) {
        PutCrate(ahead, left, SHED);
        // The crate's rooms are worked out here; without this call the check would see those of
        // its former place.
        sim_BuildNearbyLists();
        EXPECT_EQ(Crate().rooms[0] != 0, indoors) << ahead << " " << left;
    }
}

TEST_F(Visible, AHouseHidesWhatIsBehindIt) {
    ASSERT_TRUE(game.ok);
    PutCrate(-7, 2.5f);
    Look(12, 2.5f, 180);
    EXPECT_FALSE(Sees(&Crate()));
    PutCrate(-7, 14);
    // The line from (12, 2.5) to (-7, 14) passes the front wall, 3 ahead, at about 7.9 to the
    // left, well clear of the house, which ends at 4.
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
        // The other house is turned by half a turn and mirrored through the door's corner, so that
        // the two doors meet there. With the middle at 10 and the corner at 13 it goes to 16. The
        // gap then pushes it outwards: 0.15 becomes 0.165 and 0.3 becomes 0.33, on either side of
        // the limit.
        Vec3 place = corner * 2 - middle + out * gap * 1.1f;
        place.y = middle.y;
        other->pose.position = math_FloatToFixedVec(place);
        other->flags &= ~DCB_MATRIX_SET;
        render_SetupPortals(true);
        // Here 4 stands for a door joined to another house and 2 for one that leads outside.
        EXPECT_EQ((other->occluder_kinds & 4) != 0, joined) << gap;
        EXPECT_EQ(game.FindStatic(THIRD)->occluder_kinds & 6, 2) << gap;   // the same model, and its door leads out

        // Even if nothing else has found the other house, the look through the door does.
        Mat4 world = math_FixedMatrixToFloat(sim_GetObjectMatrix(house));
        const OccluderPlane& p = door->planes[door->faces[0].plane];
        // The door's plane may face either way. If `rooms[0]` is set, the room lies against the
        // normal, so the sign is turned and the eye ends up one unit inside the house.
        Vec3 in = Vec3{p.a, p.b, p.c} * (door->rooms[0] ? -1.0f : 1.0f);
        FixedVec eye = math_FloatToFixedVec(math_TransformFloat(world, door->center + in));
        FixedVec way = math_FloatToFixedVec(math_TransformFloat(world, door->center)) - eye;
        auto looksInto = [&] {
            render_Visible = {};
            occl_Clear();
            render_UpdatePortalVisibility(CameraAt({eye, math_FixedAtan2(way.y, way.x), 0, 0}));
            // A door to the outside has a room on one side and 0 on the other, so OR gives the
            // room's number.
            return render_Portals.inRoom && render_IsRoomVisible(other, door->rooms[0] | door->rooms[1]);
        };
        EXPECT_EQ(looksInto(), joined) << gap;
        ItemDef* item = std::exchange(other->item, nullptr);   // as when a script removes it
        EXPECT_FALSE(looksInto());
        // The item goes back before the next round, which needs the whole house again.
        other->item = item;
    }
    house->item->attrib2 = attributes;
}

TEST_F(Visible, ScaledHousesAreMeasuredOnce) {
    ASSERT_TRUE(game.ok);
    DCB *house = game.FindStatic(HOUSE), *other = game.FindStatic(NEIGHBOUR);
    auto scale = [](DCB* object, Fixed by) {
        object->scale = by;
        object->flags &= ~DCB_MATRIX_SET;
        render_UpdateObjectBounds(object);
    };
    // Twice as large and twice as far, it looks the same.
    int32_t keys[2];
    Fixed heights[2];
    for (int i = 0; i < 2; ++i) {
        // The first round has scale 1 at a distance of 15, the second scale 2 at 30.
        scale(house, (i + 1) << 16);
        heights[i] = render_GetBoundsCentre(house).z - house->pose.position.z;
        CameraFrustum camera = CameraAt({house->pose.position - FixedVec{(i + 1) * 15 << 16, 0, 0}, 0, 0, 0});
        occl_Clear();
        occl_Gather(house, &camera);
        ASSERT_FALSE(render_Occluders.empty());
        keys[i] = render_Occluders[0].key;
    }
    // A scale that was applied twice would give four times the height here instead of twice.
    EXPECT_NEAR(heights[1], 2 * heights[0], 16);
    EXPECT_NEAR(keys[1], keys[0], keys[0] / 100);

    // Half as large, its door still faces another.
    const Occluder& door = *std::ranges::find(house->model->occluders, PORTAL_OUTSIDE, &Occluder::kind);
    scale(house, FIXED_ONE / 2);
    FixedVec corner = math_FloatToFixedVec(
        math_TransformFloat(math_FixedMatrixToFloat(sim_GetObjectMatrix(house)), door.vertices[door.faces[0].vertex]));
    other->pose = house->pose;
    // A full turn is 2^32, so this is half a turn. The next lines mirror the position through the
    // door's corner, in the plane only, as z is the height.
    other->pose.yaw += INT32_MIN;
    other->pose.position.x += 2 * (corner.x - house->pose.position.x);
    other->pose.position.y += 2 * (corner.y - house->pose.position.y);
    scale(other, FIXED_ONE / 2);
    house->item->attrib2 |= ITEM2_TUNNEL_PIECE;
    render_SetupPortals(true);
    EXPECT_TRUE(other->occluder_kinds & 4);
}

TEST_F(Visible, AnOccluderAtTheNoseCountsMost) {
    ASSERT_TRUE(game.ok);
    DCB* house = game.FindStatic(HOUSE);
    const Occluder& wall = *std::ranges::find(house->model->occluders, OCCLUDER_BUILDING, &Occluder::kind);
    Vec3 centre = math_TransformFloat(math_FixedMatrixToFloat(sim_GetObjectMatrix(house)), wall.center);
    CameraFrustum camera = CameraAt({math_FloatToFixedVec(centre), 0, 0, 0});
    occl_Clear();
    occl_Gather(house, &camera);
    auto kept = std::ranges::find(render_Occluders, &wall, &KeptOccluder::occluder);
    ASSERT_NE(kept, render_Occluders.end());
    // The camera is at the wall's own centre, where the distance is next to nothing. The key must
    // stay large and positive there, not overflow or come out as zero.
    EXPECT_GT(kept->key, 1 << 30);
}

// With only some of its planes it would hide too much.
TEST(Occluders, OneOfTooManyPlanesIsLeftOutWhole) {
    ItemDef item;
    DCB building;
    building.item = &item;
    // No game is started in this test, so the maths tables have to be set up here.
    math_Init();
    ProblemLog problems;
    for (int corners : {OCCLUDER_PLANES, OCCLUDER_PLANES + 1}) {
        Occluder disc{};   // a fan that faces the camera
        disc.planes = {{0, 0, -1, 0}};
        for (int i = 0; i < corners; ++i) {
            float angle = 6.2832f * static_cast<float>(i) / static_cast<float>(corners);
            disc.vertices.push_back({std::cos(angle), std::sin(angle), 0});
        }
        auto edge = [](int a, int b) { return static_cast<uint16_t>(a | b << 8); };
        // Both triangles at an inner edge write it with the same order of vertices, so it can be
        // recognised as shared. With four corners, edge 0-2 occurs twice and four outline edges
        // remain, one for each corner.
        for (int i = 1; i + 1 < corners; ++i)
            disc.faces.push_back({0, 0, {edge(0, i), edge(i, i + 1), edge(0, i + 1)}});
        render_Occluders = {{&building, &disc, 1, {}, {}}};
        occl_Choose({0, 0, -5});
        EXPECT_EQ(render_Occluders.size(), corners == OCCLUDER_PLANES ? 1u : 0u);
    }
    EXPECT_TRUE(problems.Mentions("too many planes"));
    // The kept entries point to local objects of this test, so none may stay behind in the global
    // list.
    occl_Clear();
}

TEST_F(Visible, ASavedGameHasItsPicture) {
    ASSERT_TRUE(game.ok);
    game.Draw();
    std::filesystem::create_directories("saves.x");
    // The writer replaces the extension, so the picture is found under .pcx.
    render_WriteSnapshotPCX("./saves.x/one.bmx");
    Bytes file = [] {
        Bytes b;
        file_ReadDiskAll("./saves.x/one.pcx", &b);
        return b;
    }();
    ASSERT_GT(file.size(), 128u);
    // In a PCX header the 16-colour palette fills bytes 16 to 63, so these are its first and its
    // last value.
    EXPECT_EQ(file[16], 15);
    EXPECT_EQ(file[63], 0);   // the ramp of greys
    GImageRecord picture;
    ASSERT_EQ(ImportPCXFromDisk32(&picture, "./saves.x/one.pcx"), 0);
    EXPECT_EQ(picture.width, 128);
    EXPECT_EQ(picture.height, 128);
    std::set<uint32_t> colours(picture.pixels.get(), picture.pixels.get() + 128 * 128);
    // More than 256 colours cannot come from a palette of single bytes, so the picture must be
    // stored in full colour.
    EXPECT_GT(colours.size(), 500u);
    ProblemLog problems;
    render_WriteSnapshotPCX("./no such folder/one.bmx");
    EXPECT_TRUE(problems.Mentions("no such folder"));
    // One that cannot be written leaves no older one beside the new game: here its name is too long for a second file.
    std::string name(246, 'x');
    // With its extension the name has 250 characters, which still fits the usual limit of 255. The
    // stream is a temporary and closes at the end of this statement, so the file is complete
    // before the next check.
    std::ofstream(name + ".pcx") << "old";
    ASSERT_TRUE(file_Exists(name + ".pcx"));
    render_WriteSnapshotPCX(name + ".bmx");
    EXPECT_FALSE(file_Exists(name + ".pcx"));
}
