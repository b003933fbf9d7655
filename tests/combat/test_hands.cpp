// Which weapon the player holds, and how.
#include "audio/banks/bank.h"
#include "audio/game/sound.h"
#include "audio/output.h"
#include "combat/weapons.h"
#include "hud/overlays/tips.h"

// Gives the local player a few made-up weapons and checks, tick by tick, what his commands do to
// slots, rounds, scope and muzzle. Arm reads these definitions and hands out the weapons it is
// given by name; Tick and Run then move the game on. RIFLE, CARBINE and PISTOL draw on one pool of
// rounds, BALLS, and RIFLE, CARBINE and HIDDEN share category 3 under different ranks. Several
// expected numbers follow from that. Player, camera and muzzle are global, so some tests put back
// what they change.
static const char* const WEAPONS = R"(
ammoclass_max_carry BALLS 300
ammoclass_max_carry GRENADES 5
weapon RIFLE
    category 3
    flags Scoped
    round_type BALL
    ammoclass BALLS 1
    clipsize 30
    startrounds 100
    weapon_class primary
    scope_max_mag 8 4
    pos 80 -30 -40  0 0 0
    tpos 40 0 -30  0 0 0
    action reload
        delay 40
    end
end
weapon CARBINE
    category 3
    rank 7
    ammoclass BALLS 1
    clipsize 30
    startrounds 100
    weapon_class primary
end
weapon PISTOL
    category 2
    flags Sighted
    flags NoCardSwitch
    ammoclass BALLS 1
    clipsize 10
    startrounds 100
    weapon_class secondary
    pos 100 -30 -40  0 0 0
    tpos 90 0 -20  0 0 0
end
weapon GRENADE
    category 5
    ammoclass GRENADES 1
    clipsize 1
    startrounds 1
    weapon_class grenade
end
weapon HIDDEN
    category 3
    rank 2
    flags NoSelect
    weapon_class primary
end
)";

// Sound runs without a device, but a set that is played still notes the time. That is how a test
// learns that a choice was refused.
class Hands : public WeaponTest {
protected:
    Hands() {
        aud_RestartWithoutDevice({});
        snd_Named.no_weapon = &noWeapon;
    }
    ~Hands() override {
        // snd_Named points to a member of this fixture and must let go of it before the fixture is
        // gone.
        snd_Named = {};
        aud_Shutdown();
    }
    // Until the change that a command asks for is over.
    static const char* After(int command) {
        // One tick takes the command and 80 more outlast the change of weapons. The returned text
        // belongs to the definition and is lost when the table is reset.
        Tick({command});
        Run(80);
        return player_Weapon()->name.c_str();
    }
    // How far the muzzle goes to either side, in 1/65536 m, while its owner runs.
    static int SwingAtARun() {
        int least = INT32_MAX, most = INT32_MIN;
        for (int i = 0; i < 120; ++i) {
            // The owner is moved by hand, 5000/65536 m a tick, which is about 4.7 m a second. The
            // swing is the difference between the two extremes, so the gun's resting place drops
            // out of it.
            player_Local->pose.position.x += 5000;
            Tick({ACTION_FORWARD});
            player_UpdateMuzzleTransform();
            int side = player_Muzzle.matrix.t.y;
            least = std::min(least, side);
            most = std::max(most, side);
        }
        return most - least;
    }
    SndTrigSet noWeapon;
    // Asking also clears the mark, so the next answer covers only what came after this one.
    bool NoWeaponSounded() { return std::exchange(noWeapon.last_played_ms, 0) != 0; }
};

TEST_F(Hands, ALoadoutFillsSlotsAndClips) {
    ProblemLog log;
    Arm(std::string(WEAPONS) + "weapon TWIN\n category 3\nend\n", {"PISTOL", "RIFLE", "TWIN", "NOSUCH"});
    EXPECT_TRUE(log.Mentions("couldn't find wpn index NOSUCH"));
    EXPECT_TRUE(log.Mentions("overloading wpn RIFLE in category 3 rank 0, with wpn TWIN"));
    EXPECT_EQ(player_Weapon()->name, "RIFLE");
    EXPECT_EQ(Slot("RIFLE").loaded, 30);
    EXPECT_EQ(Slot("PISTOL").loaded, 10);
    // RIFLE and PISTOL both start with 100 rounds of one class, but the pool gets them once. Two
    // clips are filled from it: 100 - 30 - 10 = 60.
    EXPECT_EQ(Carried("RIFLE"), 60);
}

TEST_F(Hands, AGunnerBeginsWithMoreRoundsThanOthers) {
    Arm("weapon GUN\n category 3\n ammoclass BALLS 1\n clipsize 30\n startrounds 100\n classrounds gunner 300\nend\n",
        {"GUN"});
    // classrounds replaces startrounds for the class it names. The count is taken before any clip
    // is filled from it.
    for (auto [characterClass, rounds] : {std::pair{CHARACTER_MEDIC, 100}, {CHARACTER_GUNNER, 300}}) {
        std::array<int, AMMO_CLASSES> carried;
        wpn_CollectStartRounds(player_State.slots, &carried, characterClass);
        EXPECT_EQ(carried[static_cast<size_t>(wpn_GetDefByName("GUN")->ammoclass)], rounds);
    }
}

// Clips count shots, the pool counts rounds. With 2 rounds a shot and 7 carried, 3 shots go in, 6
// rounds are spent and 1 is left. A pool of -1 never runs down, and a weapon that needs 0 rounds a
// shot fills its clip for nothing.
TEST_F(Hands, ReloadsTakeWholeShots) {
    struct {
        int perShot, clip, loaded, carried, newLoaded, newCarried;
    } cases[] = {
        {1, 30, 10, 100, 30, 80}, {2, 5, 0, 7, 3, 1}, {1, 30, 0, -1, 30, -1}, {1, 30, 5, 3, 8, 0}, {0, 4, 0, 9, 4, 9}};
    Arm(WEAPONS, {"RIFLE"});
    for (auto& c : cases) {
        WeaponDef& w = *wpn_GetDefByName("RIFLE");
        w.ammo_per_shot = c.perShot;
        w.clipsize = c.clip;
        Slot("RIFLE").loaded = static_cast<uint16_t>(c.loaded);
        wpn_PoolsOf(player_Local)->carried[static_cast<size_t>(w.ammoclass)] = c.carried;
        wpn_ReloadSlot(player_Local, wpn_SlotNumber(&w));
        EXPECT_EQ(Slot("RIFLE").loaded, c.newLoaded);
        EXPECT_EQ(Carried("RIFLE"), c.newCarried);
    }
    game_Flags |= GAME_UNLIMITED_AMMO;
    // With unlimited ammunition the answer is the most that the class may carry, 300. The pool
    // itself, class 11, still holds the 9 of the last case.
    EXPECT_EQ(Carried("RIFLE"), 300);
    EXPECT_EQ(wpn_PoolsOf(player_Local)->carried[11], 9);
}

TEST_F(Hands, CategoriesGoRoundTheirRanks) {
    Arm(WEAPONS, {"RIFLE", "CARBINE", "HIDDEN", "PISTOL", "GRENADE"});
    // HIDDEN has rank 2, between RIFLE with 0 and CARBINE with 7, and is passed over because of
    // NoSelect.
    EXPECT_STREQ(After(ACTION_WEAPONS + 3), "CARBINE");
    EXPECT_STREQ(After(ACTION_WEAPONS + 3), "RIFLE");
    EXPECT_STREQ(After(ACTION_WEAPONS + 2), "PISTOL");
    // A category with a single weapon has nothing to go on to: the pistol stays in hand and the
    // sound of refusal is played.
    EXPECT_STREQ(After(ACTION_WEAPONS + 2), "PISTOL");
    EXPECT_TRUE(NoWeaponSounded());
    EXPECT_STREQ(After(ACTION_WEAPONS + 5), "GRENADE");
    EXPECT_FALSE(NoWeaponSounded());
    EXPECT_STREQ(After(ACTION_WEAPONS + 3), "RIFLE");
    Slot("GRENADE").loaded = 0;   // thrown, and none is carried
    EXPECT_STREQ(After(ACTION_WEAPONS + 5), "RIFLE");
    EXPECT_TRUE(NoWeaponSounded());
}

TEST_F(Hands, TheWheelPassesWhatIsEmptyOrHidden) {
    Arm(WEAPONS, {"RIFLE", "HIDDEN", "PISTOL", "GRENADE"});
    Slot("GRENADE").loaded = 0;
    EXPECT_STREQ(After(ACTION_CYCLE_PREVIOUS), "PISTOL");   // past the end and round
    EXPECT_STREQ(After(ACTION_CYCLE_NEXT), "RIFLE");
    EXPECT_STREQ(After(ACTION_CYCLE_NEXT), "PISTOL");
    // With the pistol alone left, the search for the next weapon must end where it began.
    for (WeaponSlot& slot : std::span(player_State.slots, WEAPON_SLOTS))
        if (slot.weapon && slot.weapon->name != "PISTOL") wpn_InitSlot(&slot, nullptr, player_Local);
    EXPECT_STREQ(After(ACTION_CYCLE_NEXT), "PISTOL");
}

TEST_F(Hands, AScopeTakesFifteenTicksAndEndsWithAStep) {
    Arm(WEAPONS, {"RIFLE"});
    Run(2);
    // The command is given directly, not through Tick, so that the 15 ticks are counted from here.
    player_HandleCommand(ACTION_TOGGLE_SCOPE, 0, 1, 0, 0);
    Run(15);
    EXPECT_FALSE(player_GetScopedZoom());
    Tick();
    EXPECT_TRUE(player_GetScopedZoom());
    // The definition says 8 at most and 4 to begin with. Each step is 2, and five steps down from
    // 6 end at 2.
    EXPECT_EQ(player_GetScopeMag(), 4);
    Tick({ACTION_CYCLE_PREVIOUS});
    EXPECT_EQ(player_GetScopeMag(), 6);
    for (int i = 0; i < 5; ++i) Tick({ACTION_CYCLE_NEXT});
    EXPECT_EQ(player_GetScopeMag(), 2);
    player_Slot()->magnification = -2;
    EXPECT_EQ(player_GetScopeMag(), 0);
    player_Slot()->magnification = 0;
    // A magnification of 0 stands for the weapon's greatest, while a negative one reads as 0.
    EXPECT_EQ(player_GetScopeMag(), 8);

    Tick({ACTION_FORWARD});
    EXPECT_FALSE(player_GetScopedZoom());
    Run(20);
    EXPECT_FALSE(player_GetScopedZoom());   // one has to ask again
    Tick({ACTION_FORWARD});
    // He is already moving when he asks, and then the scope does not come up at all.
    Tick({ACTION_FORWARD, ACTION_TOGGLE_SCOPE});
    Run(20);
    EXPECT_FALSE(player_GetScopedZoom());
}

TEST_F(Hands, TheScopeComesBackAfterAReload) {
    Arm(WEAPONS, {"RIFLE"});
    Slot("RIFLE").loaded = 3;
    Tick({ACTION_TOGGLE_SCOPE});
    Run(20);
    ASSERT_TRUE(player_GetScopedZoom());
    Tick({ACTION_RELOAD});
    Run(20);
    EXPECT_EQ(player_Slot()->state, WS_RELOAD);
    EXPECT_FALSE(player_GetScopedZoom());
    EXPECT_EQ(player_State.offset, GunPose{});
    // The reload takes 40 ticks. About half have passed, and 50 more cover the rest and the 15 in
    // which the scope comes up.
    Run(50);
    EXPECT_TRUE(player_GetScopedZoom());
    EXPECT_EQ(Slot("RIFLE").loaded, 30);
}

TEST_F(Hands, SightsNarrowTheViewAndAllowAWalk) {
    Arm(WEAPONS, {"PISTOL"});
    wpn_GetDefByName("PISTOL")->mag_max = 2;
    Tick({ACTION_TOGGLE_SCOPE});
    // Unlike a scope, sights stay up while he walks.
    for (int i = 0; i < 20; ++i) Tick({ACTION_FORWARD});
    EXPECT_TRUE(player_GetSightedZoom());
    // The usual view of 80 degrees is divided by the magnification of 2.
    EXPECT_EQ(envState.FOV.target, 40 << 16);
    // The gun stays where the sights are.
    EXPECT_EQ(player_State.offset.position[1], 30 * 256);
    Tick({ACTION_TOGGLE_SCOPE});
    Run(20);
    EXPECT_EQ(envState.FOV.target, 80 << 16);
    EXPECT_EQ(player_State.offset, GunPose{});
}

TEST_F(Hands, ScopesAreZeroedInSteps) {
    Arm(WEAPONS, {"RIFLE"});
    WeaponDef& w = *player_Weapon();
    w.zero_count = 3;
    w.zero_step = 100;
    w.zero_table = {0, 1000, 3000, 6000};
    Tick({ACTION_ZERO_UP});
    EXPECT_EQ(player_Slot()->zero_index, 0);   // not without the scope
    Tick({ACTION_TOGGLE_SCOPE});
    Run(20);
    for (int i = 0; i < 5; ++i) Tick({ACTION_ZERO_UP});
    EXPECT_EQ(player_Slot()->zero_index, 3);
    // The view is raised by the table's entry for the step, not by the sum of the entries.
    EXPECT_EQ(player_Local->pose.pitch, 6000);
    for (int i = 0; i < 6; ++i) Tick({ACTION_ZERO_DOWN});
    // From 3 the steps lead through 2, 1 and 0 to -1, and the sixth press changes nothing.
    EXPECT_EQ(player_Slot()->zero_index, -1);   // automatic
    EXPECT_EQ(player_Local->pose.pitch, 0);
    game_Role.network_game = true;
    Tick({ACTION_ZERO_UP});
    Tick({ACTION_ZERO_DOWN});
    // In a network game the steps end at 0, and the automatic setting cannot be reached.
    EXPECT_EQ(player_Slot()->zero_index, 0);
}

TEST_F(Hands, TheMuzzleLiesWhereTheGunIsHeld) {
    Arm(WEAPONS, {"RIFLE", "PISTOL"});
    FixedPose& eyes = cam_View.pose;
    eyes = {{10 << 16, 20 << 16, 5 << 16}, ANGLE_QUARTER, 0, 0};   // looks north
    player_UpdateMuzzleTransform();
    // 80 forward, 30 to the right, 40 down, in 1/256 m
    EXPECT_NEAR(player_Muzzle.muzzle.x, eyes.position.x + 30 * 256, 64);
    EXPECT_NEAR(player_Muzzle.muzzle.y, eyes.position.y + 80 * 256, 64);
    EXPECT_NEAR(player_Muzzle.muzzle.z, eyes.position.z - 40 * 256, 64);

    player_Muzzle.aspect = 0.75f;   // a tall picture
    player_UpdateMuzzleTransform();
    // The taller picture lowers the gun by 5 more units of 1/256 m: 5 * 256 = 1280.
    EXPECT_NEAR(player_Muzzle.muzzle.z, eyes.position.z - 40 * 256 - 1280, 64);
    Tick({ACTION_TOGGLE_SCOPE});
    Run(20);
    player_UpdateMuzzleTransform();
    // Through the scope tpos counts, 30 down and not 40. The aspect is still 0.75, but its extra
    // 1280 no longer applies.
    EXPECT_NEAR(player_Muzzle.muzzle.z, eyes.position.z - 30 * 256, 64);
    player_Muzzle.aspect = 0.5f;

    Tick({ACTION_WEAPONS + 2});
    Run(28);   // nearly down
    player_UpdateMuzzleTransform();
    // In the middle of a change the gun is held more than half a metre below the eyes.
    EXPECT_LT(player_Muzzle.muzzle.z, eyes.position.z - 65536 / 2);
    Run(80);
    player_UpdateMuzzleTransform();
    EXPECT_NEAR(player_Muzzle.muzzle.z, eyes.position.z - 40 * 256, 64);
    eyes = {};
}

TEST_F(Hands, AGunSwingsWithTheStepsButSightsAreHeldStill) {
    Arm(WEAPONS, {"PISTOL"});
    cam_View.pose = {};
    int swing = SwingAtARun();
    // In 1/65536 m this is between about half a centimetre and three centimetres.
    EXPECT_GT(swing, 300);
    EXPECT_LT(swing, 2000);
    Run(60);
    player_UpdateMuzzleTransform();
    EXPECT_NEAR(player_Muzzle.matrix.t.y, -30 * 256, 8);   // at rest again

    player_Local->pose.yaw += ANGLE_QUARTER / 8;   // to the left: the gun comes a little later
    Tick();
    player_UpdateMuzzleTransform();
    // A turn of a little over 11 degrees to the left leaves the gun behind, on the right, where y
    // is smaller.
    EXPECT_LT(player_Muzzle.matrix.t.y, -30 * 256 - 200);

    Tick({ACTION_TOGGLE_SCOPE});
    Run(60);
    EXPECT_LT(SwingAtARun(), 8);
}

TEST_F(Hands, BinocularsNeedAStandingMan) {
    Arm(WEAPONS, {"RIFLE"});
    mrclippy_Reset(/*clearCounters=*/true);
    Tick({ACTION_BINOCULARS});
    EXPECT_TRUE(player_State.binoculars);
    Press();
    Run(3);
    // While he looks through the binoculars the trigger does nothing.
    EXPECT_TRUE(shots.empty());
    Tick({ACTION_FORWARD});
    Run(2);
    EXPECT_FALSE(player_State.binoculars);
    EXPECT_EQ(mrclippy_Get().tip, GP_BINOC_RANGE);
    EXPECT_FALSE(mrclippy_IsShowing());   // it fades with them
}

TEST_F(Hands, KeptWeaponsComeAlongByName) {
    Arm(WEAPONS, {"RIFLE", "PISTOL"});
    Slot("PISTOL").loaded = 4;
    player_SetCurrentSlot(wpn_SlotNumber(2, 0));
    // Slots point into the table, so they have to be saved before it is reset.
    player_SaveSlots();
    wpn_ResetTable();
    // OTHER takes the first number, so the old weapons come back under different ones and can only
    // be matched by name.
    wpn_ParseText("weapon OTHER\n category 1\nend\n");
    wpn_ParseText(WEAPONS);
    game_Options.keep_weapons = true;
    game_Start.loadout = loadout_Pack({{"RIFLE"}});
    ASSERT_TRUE(player_initPlayer(false));
    EXPECT_EQ(player_Weapon()->name, "PISTOL");
    // The clip comes back with the 4 rounds it had and is not filled up, although the new loadout
    // names only the rifle.
    EXPECT_EQ(Slot("PISTOL").loaded, 4);
    EXPECT_EQ(Carried("PISTOL"), 60);
}
