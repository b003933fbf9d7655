// The states of a weapon, tick by tick. A state takes one tick to enter, then its delaystart, then its delay; so a shot
// follows the one before after fire.delay + recoil.delaystart + recoil.delay + 2.
#include "combat/weapons.h"
#include "combat/weapons/slots/soldiers.h"
#include <cstring>

static const char* const WEAPONS = R"(
ammoclass_max_carry BALLS 500
ammoclass_max_carry PACKS 9
weapon RIFLE
    category 3
    flags Auto
    round_type BALL
    ammoclass BALLS 1
    clipsize 5
    startrounds 12
    weapon_class primary
    action fire
        delay 3
    end
    action recoil
        delaystart 1
        delay 2
    end
    action reload
        delaystart 10
        delay 5
    end
end
weapon PISTOL
    category 2
    weapon_class secondary
    round_type BALL
    ammoclass BALLS 1
    clipsize 3
    action fire
        delaystart 2
        delay 4
    end
    action recoil
        delay 6
    end
end
weapon MEDPACK
    category 9
    round_type BALL
    ammoclass PACKS 1
    clipsize 1
    startrounds 5
    action fire
        delaystart 31
        delay 31
    end
    action reload
        delay 31
    end
end
weapon BURSTER
    category 3
    rank 1
    flags Burst
    round_type BALL
    ammoclass BALLS 1
    clipsize 30
    weapon_class primary
    action fire
        delay 1
    end
    action recoil
        delay 1
    end
end
)";

class States : public WeaponTest {
protected:
    // Every change of the current weapon's state, as "tick:state".
    static std::string Trace(int ticks) {
        std::string trace;
        int last = -1;
        const WeaponSlot* slot = nullptr;
        for (int i = 0; i < ticks; ++i) {
            Tick();
            if (player_Slot() == slot && slot->state == last) continue;
            slot = player_Slot();
            last = slot->state;
            trace += std::to_string(game_TickCount - 1) + ":" + wpn_StateNames[last] + " ";
        }
        return trace;
    }
};

TEST_F(States, AutomaticFireUntilTheClipIsEmptyThenReload) {
    Arm(WEAPONS, {"RIFLE"});
    EXPECT_EQ(Slot("RIFLE").loaded, 5);
    EXPECT_EQ(Carried("RIFLE"), 7);
    Press();
    // Shots every 3 + 1 + 2 + 2 = 8 ticks. After the fifth, at 32, recoil is entered at 36 and over at 37; with nothing
    // left to fire the reload is entered at once, at 38. It takes 10 + 5 and a tick; the trigger is still held, but
    // nobody pulled it anew.
    EXPECT_EQ(Trace(70), "0:fire 4:recoil 8:fire 12:recoil 16:fire 20:recoil 24:fire 28:recoil 32:fire 36:recoil "
                         "38:reload 54:idle ");
    EXPECT_EQ(shots, (std::vector{0, 8, 16, 24, 32}));
    EXPECT_EQ(Slot("RIFLE").loaded, 5);
    EXPECT_EQ(Carried("RIFLE"), 2);
}

TEST_F(States, OnePullIsOneShot) {
    Arm(WEAPONS, {"PISTOL"});
    Press();   // and held
    EXPECT_EQ(Trace(40), "0:fire 7:recoil 14:idle ");
    EXPECT_EQ(shots, std::vector{2});
}

TEST_F(States, ATapDuringAShotIsNotLost) {
    Arm(WEAPONS, {"RIFLE"});
    Press();
    Release();
    Run(2);
    Press();
    Release();
    Run(40);
    EXPECT_EQ(shots, (std::vector{0, 8}));
}

TEST_F(States, BurstsHaveThreeShots) {
    Arm(WEAPONS, {"BURSTER"});
    Press();
    EXPECT_EQ(Trace(30), "0:fire 2:recoil 4:fire 6:recoil 8:fire 10:recoil 12:idle ");
    EXPECT_EQ(shots, (std::vector{0, 4, 8}));
}

TEST_F(States, ChangingLowersTheOneAndRaisesTheOther) {
    Arm(WEAPONS, {"RIFLE", "PISTOL"});
    Tick({ACTION_WEAPONS + 2});
    // 31 ticks down (0 to 30), the other one is taken up at 31, enters switchto at 32 and is up after 31 ticks.
    EXPECT_EQ(player_Slot(), &Slot("RIFLE"));
    EXPECT_EQ(Slot("RIFLE").state, WS_SWITCH_FROM);
    EXPECT_EQ(Trace(80), "1:switchfrom 31:idle 32:switchto 63:idle ");
    EXPECT_EQ(player_Slot(), &Slot("PISTOL"));
    EXPECT_EQ(player_Local->weapon_id, wpn_FindByName("PISTOL"));
}

TEST_F(States, AnotherWeaponWaitsForTheReload) {
    Arm(WEAPONS, {"RIFLE", "PISTOL"});
    Slot("RIFLE").loaded = 2;
    Tick({ACTION_RELOAD});
    Run(3);
    EXPECT_EQ(Slot("RIFLE").state, WS_RELOAD);
    Tick({ACTION_WEAPONS + 2});
    EXPECT_EQ(player_State.asked, &Slot("RIFLE"));
    Run(120);
    EXPECT_EQ(Slot("RIFLE").loaded, wpn_GetDefByName("RIFLE")->clipsize);
    EXPECT_EQ(player_Slot(), &Slot("PISTOL"));
}

// The hand is empty after a throw: it need not fetch another grenade to put that away.
TEST_F(States, AfterAThrowTheOtherWeaponComesAtOnce) {
    Arm(std::string(WEAPONS) + R"(
weapon GRENADE
    category 5
    flags NoClipsNoDraw
    switchcategory 3
    ammoclass PACKS 1
    clipsize 1
    startrounds 3
    round_type BALL
    action fire
        delaystart 14
        delay 12
    end
    action reload
        delaystart 30
    end
end
)",
        {"RIFLE", "GRENADE"});
    static constexpr int THROW = 28, CHANGE = 31;   // ticks: until the hand is empty; of a weapon, down or up
    // Until the rifle is ready, asked for so many ticks after the throw began.
    auto ready = [](int asks) {
        player_SetCurrentSlot(wpn_SlotNumber(5, 0));
        Slot("GRENADE").state = WS_IDLE;
        Press();
        Release();
        Run(asks);
        if (player_Slot() == &Slot("GRENADE")) Tick({ACTION_WEAPONS + 3});
        int ticks = asks + 1;
        while (ticks < 200 && (player_Slot() != &Slot("RIFLE") || wpn_IsChanging(player_Slot()))) Tick(), ++ticks;
        Run(5);
        EXPECT_EQ(player_Slot(), &Slot("RIFLE"));
        return ticks;
    };
    EXPECT_LE(ready(/*asks=*/10), THROW + CHANGE + 6);
    EXPECT_EQ(Slot("GRENADE").loaded, 1) << "it is there for the next throw";
    int half = ready(/*asks=*/THROW + 15);   // the next one has come halfway up, and goes down again from there
    EXPECT_GT(half, THROW + 15 + CHANGE + 10);
    EXPECT_LE(half, THROW + 15 + CHANGE + 22);
    EXPECT_LE(ready(/*asks=*/THROW), THROW + CHANGE + 6) << "the last one: the rifle comes by itself";
    EXPECT_EQ(Slot("GRENADE").loaded, 0);
    EXPECT_EQ(Carried("GRENADE"), 0);
}

TEST_F(States, TheReloadKeyNeverJamsAWeaponThatReloadsByItself) {
    Arm(WEAPONS, {"MEDPACK"});
    for (int wait = 0; wait < 130; wait += 3) {
        Slot("MEDPACK").loaded = 1;
        wpn_SetAmmo(4, wpn_GetDefByName("MEDPACK")->ammoclass, player_Local);
        Press();
        Release();
        Run(wait);
        Tick({ACTION_RELOAD});
        Run(200);
        ASSERT_EQ(Slot("MEDPACK").state, WS_IDLE) << wait;
        ASSERT_EQ(Slot("MEDPACK").loaded, 1) << wait;
    }
}

TEST_F(States, WithoutTheOptionThePlayerReloadsByHand) {
    Arm(WEAPONS, {"RIFLE"});
    game_Options.auto_reload = false;
    Slot("RIFLE").loaded = 1;
    Press();
    Release();
    Run(60);
    EXPECT_EQ(Slot("RIFLE").state, WS_EMPTY_IDLE);
    Tick({ACTION_RELOAD});
    Run(30);
    EXPECT_EQ(Slot("RIFLE").state, WS_IDLE);
    EXPECT_EQ(Slot("RIFLE").loaded, 5);
}

TEST_F(States, AnEmptyWeaponClicksOnly) {
    Arm(WEAPONS, {"RIFLE"});
    Slot("RIFLE").loaded = 0;
    wpn_SetAmmo(0, wpn_GetDefByName("RIFLE")->ammoclass, player_Local);
    Run(3);
    EXPECT_EQ(Slot("RIFLE").state, WS_EMPTY_IDLE);
    Press();
    Run(10);
    EXPECT_TRUE(shots.empty());
}

TEST_F(States, WhatIsShotAwayMakesWayForAnother) {
    Arm(std::string(WEAPONS) + R"(
weapon TUBE
    category 4
    clipsize 1
    ammoclass BALLS 1
    startrounds 1
    switchcategory 2
    round_type BALL
end
)",
        {"PISTOL", "TUBE"});
    Slot("TUBE").loaded = 1;
    for (int more : {1, 0}) {
        wpn_SetAmmo(more, wpn_GetDefByName("TUBE")->ammoclass, player_Local);
        player_SetCurrentSlot(wpn_SlotNumber(4, 0));
        Press();
        Release();
        Run(80);
        EXPECT_EQ(player_Slot(), &Slot(more ? "TUBE" : "PISTOL")) << more;
    }
    EXPECT_EQ(shots.size(), 2u);
}

TEST_F(States, TheDeadDoNotShoot) {
    Arm(WEAPONS, {"RIFLE"});
    Press();
    Run(2);
    player_Local->flags |= DCB_DEAD;
    Run(40);
    Press();
    Run(5);
    EXPECT_EQ(shots.size(), 1u);
}

TEST_F(States, SoldiersShootWhereTheyAimAndNeverRunOut) {
    Arm(WEAPONS, {"RIFLE"});
    auto* soldier = static_cast<PersonDcb*>(Make(4501));
    std::strcpy(soldier->item->gun_weapon, "RIFLE");
    soldier->eye_offset.z = 2 << 16;
    wpn_ArmSoldiers();
    ASSERT_EQ(soldier->weapon, &soldier->gun);
    for (int i = 0; i < 200; ++i) {
        wpn_FireAt(soldier, {0, 10 << 16, 2 << 16});
        Tick();
    }
    EXPECT_GT(shots.size(), 12u);   // more than two clips
    EXPECT_EQ(last_shot.shooter, dcb_HandleOf(soldier));
    EXPECT_EQ(last_shot.muzzle.z, 2 << 16);
    EXPECT_NEAR(last_shot.yaw, ANGLE_QUARTER, 0x1000);
    EXPECT_EQ(last_shot.pitch, 0);
    EXPECT_EQ(Slot("RIFLE").loaded, 5);   // the player's own are untouched
    EXPECT_EQ(Carried("RIFLE"), 7);
    EXPECT_EQ(wpn_GetAmmo(11, soldier), UNLIMITED);
    int rifleRounds = wpn_GetDefByName("RIFLE")->ammoclass;
    EXPECT_EQ(wpn_TakePlayerAmmo(3, rifleRounds, soldier), 0);   // he has no pools
    EXPECT_EQ(wpn_TakePlayerAmmo(3, rifleRounds, player_Local), 4);
    EXPECT_EQ(wpn_TakePlayerAmmo(9, rifleRounds, player_Local), 0);
}

TEST_F(States, WithoutAClipItFiresWhatIsCarried) {
    Arm(R"(
ammoclass_max_carry CELLS 10
weapon LASER
    category 3
    clipsize -1
    ammoclass CELLS 2
    startrounds 5
    round_type BALL
end
weapon KNIFE
    category 1
    clipsize -1
    round_type BALL
end
)",
        {"LASER", "KNIFE"});
    for (int i = 0; i < 5; ++i) {
        Press();
        Run(10);
    }
    EXPECT_EQ(shots.size(), 2u);   // one round is left, and a shot takes two
    EXPECT_EQ(Carried("LASER"), 1);
    player_SetCurrentSlot(wpn_SlotNumber(1, 0));
    for (int i = 0; i < 5; ++i) {
        Press();
        Run(10);
    }
    EXPECT_EQ(shots.size(), 7u);
}

TEST_F(States, HotBarrelsWait) {
    Arm(R"(
weapon GUN
    category 3
    flags Auto
    clipsize -1
    round_type BALL
    heat_values 25 10
end
)",
        {"GUN"});
    Press();
    Run(200);
    // Each shot adds 16384 / 105 + 1 ticks; the fifth would begin above full heat, which is 625 ticks.
    EXPECT_EQ(shots.size(), 5u);
    EXPECT_GT(wpn_GetHeatLevel(player_Slot()), 0);
    Release();
    Run(900);
    EXPECT_EQ(wpn_GetHeatLevel(player_Slot()), 0);
    Press();
    Run(2);
    EXPECT_EQ(shots.size(), 6u);
}

TEST_F(States, RampsPulseARegisterOnce) {
    ActionDef action;
    action.ctrlreg = 1;
    EXPECT_EQ(ctrlramp_Start(&action, 1, 0x1FFFF), 0);
    std::vector<int> seen;
    for (int i = 0; i < 12; ++i) {
        ctrlramp_Tick();
        seen.push_back(ctrlreg_Values[1].value);
    }
    EXPECT_EQ(seen, (std::vector{65535, 57343, 49151, 40959, 32767, 24575, 16383, 8191, 8191, 8191, 8191, 8191}));
    action.ctrlreginc = 0;   // written once, then free again
    for (int i = 0; i < 30; ++i) EXPECT_EQ(ctrlramp_Start(&action, 1, 0), i);
    EXPECT_EQ(ctrlramp_Start(&action, 1, 0), -1);
    ctrlramp_Tick();
    EXPECT_EQ(ctrlramp_Start(&action, 1, 0), 0);
}
