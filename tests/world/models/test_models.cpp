// The models of the starter content, and damaged ones.
#include "core/files/files.h"
#include "core/math/fixed.h"
#include "core/memory.h"
#include "game/ticks.h"
#include "render/visible/occluders.h"
#include "support/support.h"
#include "world/models/animmap.h"
#include "world/models/files/read3di.h"
#include "world/models/pose/subobjects.h"
#include <algorithm>
#include <array>
#include <cstring>
#include <fstream>
#include <gtest/gtest.h>
#include <map>
#include <memory>

namespace {

struct Models : testing::Test {
    Models() {
        math_Init();
        mem_Init();
        test_UseContent();
    }
    ~Models() override { mem_Shutdown(); }
};

TEST_F(Models, ACrateHasAllThatAModelCanHave) {
    GpmModel crate;
    ASSERT_TRUE(modelgpm_Read3DI("crate.3di", &crate));
    EXPECT_EQ(crate.collision.bounds.max, (FixedVec{0x8000, 0x8000, 0x10000}));
    ASSERT_EQ(crate.collision.objects.size(), 3u);
    EXPECT_EQ(crate.collision.volumes.size(), 6u);   // a board each
    // The middle of a hull lies behind all its planes.
    for (const CVolume& v : crate.collision.volumes) {
        ASSERT_EQ(v.planeCount, 6);
        for (int i = v.firstPlane; i < v.firstPlane + v.planeCount; ++i) {
            const CPlane& p = crate.collision.planes[static_cast<size_t>(i)];
            int64_t sum = int64_t{p.normal[0]} * (v.bounds.min.x + v.bounds.max.x) +
                          int64_t{p.normal[1]} * (v.bounds.min.y + v.bounds.max.y) +
                          int64_t{p.normal[2]} * (v.bounds.min.z + v.bounds.max.z);
            EXPECT_LT((sum >> 15) + p.distance, -1000);
        }
    }
}

TEST_F(Models, DamagedFilesAreRefusedOrSound) {
    file_SetPreferDisk(true);
    ProblemLog quiet;
    // Parts that can be hit, a lamp, rooms with openings, and parts that turn by themselves.
    for (const char* name : {"crate.3di", "lamp.3di", "hut.3di", "msun.3di"}) {
        Bytes good;
        ASSERT_TRUE(file_ReadAll(name, &good));
        int read = 0;
        test_DamagedCopies(good, 120, 600, [&](const Bytes& file) {
            std::ofstream("damaged.3di", std::ios::binary)
                .write(reinterpret_cast<const char*>(file.data()), static_cast<std::streamsize>(file.size()));
            GpmModel model;
            if (!modelgpm_Read3DI("damaged.3di", &model)) return;
            ++read;
            // All that drawing and collision follow must lead somewhere.
            std::vector<ViewPlane4> outline, faces;
            for (const Occluder& o : model.occluders)
                modelgpm_BuildOccluderPlanes(o, math_FloatIdentity(), {9, 2, 5}, &outline, &faces);
            for (const RModel& level : model.levels) {
                Mat4 place = math_FloatIdentity();
                gsys_EvaluateSubObjects(level, gsys_SameMatrix(level, place), &place);
            }
            for (const RModel& level : model.levels)
                for (const RModelSubObj& part : level.subObjects)
                    for (int s = part.firstStrip; s < part.firstStrip2 + part.stripCount2; ++s) {
                        const RModelStrip& strip = level.strips[static_cast<size_t>(s)];
                        EXPECT_LT(static_cast<size_t>(strip.material), model.materials.size());
                        for (uint32_t i = 0; i < strip.indexCount; ++i)
                            EXPECT_LT(strip.firstVertex + level.indices[strip.firstIndex + i], level.vertexCount);
                    }
        });
        EXPECT_GT(read, 0);   // a changed texture name or normal does no harm
    }
    file_SetPreferDisk(false);
}

// Square decimetres over the ground that a level covers, seen along the third axis. It is a list of triangles.
int CoveredBy(const RModel& level) {
    static constexpr int SIDE = 100;
    std::vector<bool> covered(SIDE * SIDE);
    for (const RModelStrip& strip : level.strips)
        for (uint32_t i = 0; i < strip.indexCount; i += 3) {
            Vec3 p[3];
            for (uint32_t k = 0; k < 3; ++k) {
                size_t vertex = static_cast<size_t>(strip.firstVertex) + level.indices[strip.firstIndex + i + k];
                std::memcpy(&p[k], &level.vertices[vertex * static_cast<size_t>(level.stride)], sizeof p[k]);
            }
            for (int cell = 0; cell < SIDE * SIDE; ++cell) {
                float x = 0.1f * static_cast<float>(cell % SIDE - SIDE / 2), y = 0.1f * static_cast<float>(cell / SIDE);
                int left = 0;
                for (int k = 0; k < 3; ++k) {
                    const Vec3 &a = p[k], &b = p[(k + 1) % 3];
                    left += (b.x - a.x) * (y - a.y) > (b.y - a.y) * (x - a.x);
                }
                if (left % 3 == 0) covered[static_cast<size_t>(cell)] = true;
            }
        }
    return static_cast<int>(std::ranges::count(covered, true));
}

// A ledge lost a quarter of itself in one frame as one went away from it.
TEST_F(Models, RocksKeepTheirOutlineFromAfar) {
    for (const char* name : {"boulder.3di", "ledge.3di"}) {
        GpmModel rock;
        ASSERT_TRUE(modelgpm_Read3DI(name, &rock));
        ASSERT_EQ(rock.levels.size(), 4u);
        for (size_t i = 1; i < rock.levels.size(); ++i)
            EXPECT_NEAR(CoveredBy(rock.levels[i]) / static_cast<double>(CoveredBy(rock.levels[i - 1])), 1, 0.08)
                << name << ", level " << i;
    }
}

// How far a foot slides over the ground while it is down, at worst, in metres.
float Slip(const GpmModel& body, const BoneAnimation& animation) {
    constexpr int STEPS = 400;
    constexpr Vec3 HEEL{0, -0.09f, -0.06f}, BALL{0, -0.09f, 0.13f};   // from the ankle, in renderer axes
    std::vector<PosedPart> parts;
    for (const RModelSubObj& part : body.levels[0].subObjects) parts.push_back({part.pivot, part.bone});
    float seconds = static_cast<float>(animation.frames) / static_cast<float>(animation.framesPerSecond), worst = 0;
    Vec3 speed = Vec3{animation.motion[0].x, 0, animation.motion[0].z} * (TICKS_PER_SECOND / 2.0f);
    for (size_t foot : {17u, 18u})
        for (Vec3 sole : {HEEL, BALL}) {
            float slipped = 0;
            Vec3 before;
            bool wasDown = false;
            for (int i = 0; i < STEPS; ++i) {
                float phase = static_cast<float>(i) / STEPS;
                BonePlayer player;
                bone_StartAnimation(&player, &player.current, &animation, PLAY_DEFAULTS, std::max(phase, 0.0001f));
                Mat4 posed[MODEL_SUB_OBJECTS];
                bone_PoseSubObjects(player, parts.data(), static_cast<int>(parts.size()), posed);
                Vec3 at = math_TransformFloat(posed[foot], parts[foot].pivot + sole) + speed * (phase * seconds);
                bool down = at.y < 0.004f;
                slipped = down && wasDown ? slipped + math_Length(Vec3{at.x - before.x, 0, at.z - before.z}) : 0;
                worst = std::max(worst, slipped);
                wasDown = down;
                before = at;
            }
        }
    return worst;
}

TEST_F(Models, WhatCanBeHitIsWhereTheBodyIs) {
    GpmModel soldier;
    ASSERT_TRUE(modelgpm_Read3DI("soldier.3di", &soldier));
    std::unique_ptr<BoneAnimation> animation(bonefile_LoadBonesFile("s_prone.bad"));
    ASSERT_TRUE(animation);
    BonePlayer player;
    bone_StartAnimation(&player, &player.current, animation.get(), PLAY_DEFAULTS, 0.3f);
    std::vector<PosedPart> drawn, hit;
    for (const RModelSubObj& part : soldier.levels[0].subObjects) drawn.push_back({part.pivot, part.bone});
    for (const CObject& part : soldier.collision.objects)
        hit.push_back({math_FixedToFloatVec(part.pivot), part.parent});
    Mat4 drawnAt[MODEL_SUB_OBJECTS], hitAt[MODEL_SUB_OBJECTS];
    bone_PoseSubObjects(player, drawn.data(), static_cast<int>(drawn.size()), drawnAt);
    bone_PoseCollisionObjects(player, hit.data(), static_cast<int>(hit.size()), hitAt);
    for (size_t i = 0; i < drawn.size(); ++i) {
        const CObject& sphere = soldier.collision.objects[i];
        Vec3 middle = math_TransformFloat(hitAt[i], math_FixedToFloatVec(sphere.center));
        Vec3 joint = math_TransformFloat(drawnAt[i], drawn[i].pivot);
        EXPECT_LT(math_Length(middle - joint), math_ToFloat(sphere.radius) + 0.06f) << i;
        EXPECT_LT(middle.y, 0.5f) << i;   // it lies
    }
}

// Cut out of soft bodies by the build: nothing may gape, and one must not look into them.
TEST_F(Models, HandsAreClosedAndSeenFromOutside) {
    GpmModel rifle;
    ASSERT_TRUE(modelgpm_Read3DI("rifle1.3di", &rifle));
    const RModel& level = rifle.levels[0];
    int hands = 0;
    for (const RModelStrip& strip : level.strips) {
        if (rifle.materials[static_cast<size_t>(strip.material)].layers[0].textureName != "glove.tga") continue;
        ++hands;
        auto place = [&](uint32_t index) {
            size_t vertex = static_cast<size_t>(strip.firstVertex) + level.indices[strip.firstIndex + index];
            std::array<float, 3> at;
            std::memcpy(at.data(), &level.vertices[vertex * static_cast<size_t>(level.stride)], sizeof at);
            return at;
        };
        std::map<std::pair<std::array<float, 3>, std::array<float, 3>>, int> edges;
        float volume = 0;
        for (uint32_t i = 0; i < strip.indexCount; i += 3) {
            std::array<float, 3> p[3] = {place(i), place(i + 1), place(i + 2)};
            for (int k = 0; k < 3; ++k) {
                ++edges[{p[k], p[(k + 1) % 3]}];
                --edges[{p[(k + 1) % 3], p[k]}];
            }
            auto vec = [](const auto& v) { return Vec3{v[0], v[1], v[2]}; };
            volume += math_Dot(vec(p[0]), math_Cross(vec(p[1]), vec(p[2]))) / 6;
        }
        EXPECT_TRUE(std::ranges::all_of(edges, [](const auto& edge) { return edge.second == 0; }));
        EXPECT_NEAR(volume, 0.0004f, 0.0002f);   // cubic metres
    }
    EXPECT_EQ(hands, 2);
}

TEST_F(Models, EverySoldiersAnimationIsThere) {
    ProblemLog problems;
    animmap_Init();
    for (const char* map : {"soldier.3di", "unarmed.adm"}) {
        AnimChannel* channel;
        EXPECT_EQ(animmap_LoadMap(map, 0, &channel), 1);
        for (int state : std::initializer_list<int>{
                 ANIM_IDLE_CROUCH, ANIM_IDLE_PRONE, ANIM_WALK + 7, ANIM_CROUCH_WALK + 7, ANIM_PRONE_WALK + 7, ANIM_RUN,
                 ANIM_RUN_TO_PRONE, ANIM_JUMP_LOOP, ANIM_SWIM_IDLE, ANIM_RELOAD, ANIM_KNIFE_ATTACK, ANIM_GRENADE_ATTACK,
                 ANIM_SIT, ANIM_WEAPON_RESET - 1})
            EXPECT_TRUE(animmap_HasState(channel, state)) << map << " " << anim_GetStateName(state);
    }
    animmap_Shutdown();
    EXPECT_TRUE(problems.Lines().empty()) << problems.Lines()[0];
}

TEST_F(Models, WalkingFeetStayWhereTheyStand) {
    GpmModel soldier;
    ASSERT_TRUE(modelgpm_Read3DI("soldier.3di", &soldier));
    for (const char* name : {"s_walk_f", "s_walk_fr", "s_walk_r", "s_walk_br", "s_walk_b", "s_walk_bl", "s_walk_l",
                             "s_walk_fl", "s_run", "s_low_f", "s_low_fr", "s_low_r", "s_low_br", "s_low_b", "s_low_bl",
                             "s_low_l", "s_low_fl", "u_walk", "u_run"}) {
        std::unique_ptr<BoneAnimation> animation(bonefile_LoadBonesFile(std::string(name) + ".bad"));
        ASSERT_TRUE(animation) << name;
        EXPECT_LT(Slip(soldier, *animation), 0.02f) << name;
    }
}

// The lowest point of each part as it is drawn, in metres over the ground.
std::vector<float> LowestPoints(const RModel& level, const BoneAnimation& animation, float phase) {
    std::vector<PosedPart> parts;
    for (const RModelSubObj& part : level.subObjects) parts.push_back({part.pivot, part.bone});
    BonePlayer player;
    bone_StartAnimation(&player, &player.current, &animation, PLAY_DEFAULTS, phase);
    Mat4 posed[MODEL_SUB_OBJECTS];
    bone_PoseSubObjects(player, parts.data(), static_cast<int>(parts.size()), posed);
    std::vector<float> lowest(parts.size(), 9);
    for (size_t i = 0; i < parts.size(); ++i) {
        const RModelSubObj& part = level.subObjects[i];
        for (int s = part.firstStrip; s < part.firstStrip2 + part.stripCount2; ++s) {
            const RModelStrip& strip = level.strips[static_cast<size_t>(s)];
            for (uint32_t k = 0; k < strip.indexCount; ++k) {
                size_t vertex = static_cast<size_t>(strip.firstVertex) + level.indices[strip.firstIndex + k];
                Vec3 at;
                std::memcpy(&at, &level.vertices[vertex * static_cast<size_t>(level.stride)], sizeof at);
                lowest[i] = std::min(lowest[i], math_TransformFloat(posed[i], at).y);
            }
        }
    }
    return lowest;
}

TEST_F(Models, TheDeadLieFlatOnTheGround) {
    static constexpr size_t HIPS = 0, FIRST_LIMB = 5, NECK = 13, HEAD = 14;
    GpmModel soldier;
    ASSERT_TRUE(modelgpm_Read3DI("soldier.3di", &soldier));
    for (const char* name : {"s_die_b", "s_die_f", "s_die_d", "s_die_r", "s_die_l", "s_die_0"}) {
        std::unique_ptr<BoneAnimation> animation(bonefile_LoadBonesFile(std::string(name) + ".bad"));
        ASSERT_TRUE(animation) << name;
        bool onSide = name[6] == 'r' || name[6] == 'l';   // the upper arm and leg lie on the lower ones
        std::vector<float> low = LowestPoints(soldier.levels[0], *animation, 0.999f);
        EXPECT_LT(low[HIPS], 0.05f) << name;
        EXPECT_NEAR(low[HEAD], 0.02f, 0.06f) << name;
        for (size_t part = FIRST_LIMB; part < low.size(); ++part) {
            if (part == NECK || part == HEAD) continue;
            EXPECT_GT(low[part], -0.05f) << name << ", part " << part;
            EXPECT_LT(low[part], onSide ? 0.27f : 0.12f) << name << ", part " << part;
        }
    }
}

}   // namespace
