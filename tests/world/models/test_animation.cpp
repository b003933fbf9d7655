// People's animations: files, poses, and the states that play them.
#include "core/files/files.h"
#include "core/files/pff.h"
#include "core/memory.h"
#include "support/support.h"
#include "world/models/animmap.h"
#include "world/objects/dcb/pools.h"
#include <cmath>
#include <filesystem>
#include <gtest/gtest.h>

namespace {

constexpr Mat3 IDENTITY = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};

Quat AboutX(float degrees) {
    float half = degrees * 3.14159265f / 360;
    return {std::sin(half), 0, 0, std::cos(half)};
}

// Hips at height 1 and a head above them; the head nods to `nod` degrees half way through.
BoneAnimation MakeAnimation(uint32_t frames, uint32_t flags, float nod) {
    BoneAnimation a;
    a.framesPerSecond = 31;
    a.frames = frames;
    a.flags = flags | PLAY_TRANSLATIONS;
    a.bones = {{"hips", IDENTITY}, {"head", IDENTITY}};
    auto half = static_cast<uint16_t>(frames / 2);
    a.tracks = {{{static_cast<uint16_t>(frames)}, {AboutX(0), AboutX(0)}},
                {{half, static_cast<uint16_t>(frames - half)}, {AboutX(0), AboutX(nod), AboutX(0)}}};
    for (uint32_t f = 0; f <= frames; ++f) {
        a.translations.push_back({0, 1, 0});
        a.translations.push_back({});
    }
    a.framesPerMotion = 1;
    for (uint32_t f = 0; f <= frames; ++f) a.motion.push_back({0, 0, 0.1f, 0, 0, 0});
    a.framesPerEvent = half;
    a.events = {{7}, {}, {}};
    return a;
}

struct Animation : testing::Test {
    Animation() {
        math_Init();
        mem_Init();
        dcb_CreatePools();
        preferredDisk = file_SetPreferDisk(true);
    }
    ~Animation() override {
        animmap_Shutdown();
        dcb_FreePools();
        mem_Shutdown();
        file_SetPreferDisk(preferredDisk);
        // Left on disk they would take the place of the starter content's in later tests.
        for (const char* name : {"default.adm", "reset.bad", "failsafe.bad"}) std::filesystem::remove(name);
    }
    static void Save(const char* name, const BoneAnimation& a) { file_Replace(name, bonefile_Write(a)); }
    static void SaveText(const char* name, std::string_view text) {
        file_Replace(name, {reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    }
    PersonDcb* Person(const char* map) {
        auto* person = static_cast<PersonDcb*>(dcb_AllocObject(POOL_PEOPLE, 0));
        person->item_index = 1;
        animmap_LoadMap(map, 0, nullptr);
        animmap_AttachToObject(person);
        return person;
    }
    bool preferredDisk;
};

TEST_F(Animation, FileSurvivesTheRoundTripAndDamage) {
    Bytes good = bonefile_Write(MakeAnimation(10, PLAY_LOOP, 40));
    BoneAnimation a;
    ASSERT_TRUE(bonefile_Read(good, &a));
    EXPECT_EQ(a.bones[1].name, "HEAD");
    EXPECT_EQ(a.tracks[1].lengths, (std::vector<uint16_t>{5, 5}));
    EXPECT_EQ(a.motion.size(), 11u);
    EXPECT_EQ(a.events[0], (std::vector<uint32_t>{7}));
    EXPECT_EQ(bonefile_Write(a).size(), good.size());
    test_DamagedCopies(good, 400, 2000, [](const Bytes& file) {
        BoneAnimation damaged;
        if (!bonefile_Read(file, &damaged)) return;
        BonePlayer player;
        bone_StartAnimation(&player, &player.current, &damaged, PLAY_DEFAULTS, 0.5f);
        Mat4 pose[MOST_BONES];
        bone_EvaluatePose(player, pose);
        bone_SampleMotion(player);
    });
}

TEST_F(Animation, EventListsCannotAskForMoreThanTheFileHolds) {
    BoneAnimation a = MakeAnimation(10, 0, 0);
    a.events.assign(3000, {});
    a.events[0].assign(4000, 1);
    Bytes file = bonefile_Write(a);
    ASSERT_TRUE(bonefile_Read(file, &a));
    ByteReader head(file);
    head.Seek(32);
    auto table = file.begin() + head.U32();
    for (int i = 1; i < 3000; ++i) std::copy_n(table, 8, table + i * 8);   // all name the same long list
    EXPECT_FALSE(bonefile_Read(file, &a));
}

TEST_F(Animation, PoseHangsPartsOnTheirCarriers) {
    BoneAnimation a = MakeAnimation(10, 0, 90);
    BonePlayer player;
    bone_StartAnimation(&player, &player.current, &a, PLAY_DEFAULTS, 0.5f);
    // The head's pivot is half a unit above the hips'.
    PosedPart parts[] = {{{0, 1, 0}, 0}, {{0, 1.5f, 0}, 0}};
    Mat4 out[2];
    EXPECT_EQ(bone_PoseSubObjects(player, parts, 2, out), 2);
    EXPECT_LT(math_Length(math_TransformFloat(out[0], {0, 1, 0}) - Vec3{0, 1, 0}), 1e-5f);
    EXPECT_LT(math_Length(math_TransformFloat(out[1], {0, 1.5f, 0}) - Vec3{0, 1.5f, 0}), 1e-5f);
    // Nodding by a quarter turn brings the crown from above the neck to behind it: the key turns y to -z.
    Vec3 crown = math_TransformFloat(out[1], {0, 1.7f, 0});
    EXPECT_NEAR(crown.y, 1.5f, 1e-5f);
    EXPECT_NEAR(crown.z, -0.2f, 1e-5f);
    EXPECT_EQ(out[1].m[3][3], 1);

    // Parts that the animation has no bone for turn as the first does, however many the skeleton has.
    BoneAnimation hipsOnly = a;
    hipsOnly.bones.resize(1);
    hipsOnly.tracks = {a.tracks[1]};
    bone_StartAnimation(&player, &player.current, &hipsOnly, PLAY_DEFAULTS, 0.5f);
    player.skeleton = &a;
    EXPECT_EQ(bone_PoseSubObjects(player, parts, 2, out), 1);
    EXPECT_NEAR(math_RotateFloat(out[1], {0, 1, 0}).z, -1, 1e-5f);
}

TEST_F(Animation, AnExtensionBeginsAtTheLastPoint) {
    for (const char* name : {"rest.v2.bad", "reset.bad", "failsafe.bad"}) Save(name, MakeAnimation(10, PLAY_LOOP, 0));
    SaveText("default.adm", "anim_reset reset\r\n");
    SaveText("guard.v2.adm", "anim_reset reset\r\nanim_idle rest.v2.xyz\r\n");
    animmap_Init();
    AnimChannel* channel;
    ASSERT_EQ(animmap_LoadMap("guard.v2.3di", 0, &channel), 1);
    animmap_SetAnimation(channel, ANIM_IDLE);
    EXPECT_EQ(channel->animation->fileName, "rest.v2.bad");
}

TEST_F(Animation, StatesPlayTheirAnimationsInTurnAndFallBackToReset) {
    for (const char* name : {"a.bad", "b.bad", "c.bad", "reset.bad", "failsafe.bad"})
        Save(name, MakeAnimation(10, PLAY_LOOP, 0));
    SaveText("default.adm", "anim_reset reset\r\nanim_idle a b.xyz c / d\r\nanim_nonsense a\r\n");
    ProblemLog problems;
    animmap_Init();
    AnimChannel* channel;
    EXPECT_EQ(animmap_LoadMap("nobody.3di", 0, &channel), 1);
    EXPECT_TRUE(problems.Mentions("default.adm:3"));
    std::string played;
    for (int i = 0; i < 4; ++i) {
        animmap_SetAnimation(channel, ANIM_IDLE);
        played += channel->animation->fileName[0];
    }
    EXPECT_EQ(played, "cbac");
    animmap_SetAnimation(channel, ANIM_RUN);
    EXPECT_EQ(channel->animation->fileName, "reset.bad");

    // What is started plays on, though the state before it was about to change its animation.
    animmap_SetAnimation(channel, ANIM_IDLE);
    while (!channel->player.pending.animation) animmap_AdvanceWeaponAnim(channel);
    animmap_SetAnimation(channel, ANIM_RUN);
    for (int i = 0; i < 10; ++i) animmap_AdvanceWeaponAnim(channel);
    EXPECT_EQ(channel->player.current.animation->fileName, "reset.bad");
}

TEST_F(Animation, WithoutAMapNothingIsAttached) {
    for (const char* name : {"reset.bad", "failsafe.bad"}) Save(name, MakeAnimation(10, PLAY_LOOP, 0));
    SaveText("man.adm", "anim_reset reset\r\n");
    pff_CloseAll();
    std::filesystem::remove("default.adm");
    animmap_Init();
    EXPECT_TRUE(Person("man")->body_channel);
    EXPECT_FALSE(Person("stranger")->body_channel);   // not the last one's
}

TEST_F(Animation, GoingDownFromARunPlaysTheMovementBetween) {
    for (const char* name : {"reset.bad", "run.bad", "prone.bad"}) Save(name, MakeAnimation(20, PLAY_LOOP, 0));
    Save("down.bad", MakeAnimation(20, 0, 0));
    SaveText("man.adm",
             "anim_reset reset\r\nanim_walk_forward run\r\nanim_walk_prone_forward prone\r\nanim_run2prone down\r\n");
    animmap_Init();
    PersonDcb* man = Person("man");
    ASSERT_NE(man->body_channel, nullptr);
    ASSERT_NE(man->upper_channel, nullptr);
    man->requested_body = ANIM_WALK;
    AnimMotion motion;
    for (int i = 0; i < 30; ++i) animmap_AdvanceObject(&motion, man);
    EXPECT_EQ(motion.forward, 3276);   // 0.1 half metres
    man->requested_body = ANIM_PRONE_WALK;
    animmap_AdvanceObject(&motion, man);
    EXPECT_EQ(man->body_channel->state, ANIM_RUN_TO_PRONE);
    int ticks = 0;
    while (man->body_channel->state != ANIM_PRONE_WALK && ticks < 200) {
        animmap_AdvanceObject(&motion, man);
        ++ticks;
    }
    EXPECT_NEAR(ticks, 40, 3);   // 20 frames at half the tick rate
    animmap_DetachObject(man);
    EXPECT_EQ(man->body_channel, nullptr);
}

TEST(AnimationStates, NumbersThatFilesAndPeersRelyOn) {
    struct {
        int state;
        const char* name;
        bool blends_slowly;
    } cases[] = {{1, "walk_forward", true},
                 {43, "idle", false},
                 {100, "sit_24", true},
                 {149, "run_forward", false},
                 {172, "run2prone", false},
                 {180, "death_bullet_hip_forward", false},
                 {239, "death_bullet_leftfoot_left", false},
                 {240, "wpn_reset", false},
                 {251, "wpn_scopedown", false}};
    for (auto& c : cases) {
        EXPECT_EQ(anim_GetStateName(c.state), c.name);
        EXPECT_EQ(anim_BlendsSlowly(c.state), c.blends_slowly) << c.name;
        EXPECT_EQ(animmap_FindStateByName(std::string("xxxx_") + c.name), c.state);
    }
}

}   // namespace
