// What lies on the ground to be taken: first aid, ammunition and weapons.
#include "combat/arms/armedgame.h"
#include "combat/weapons/powerups/powerup.h"
#include "combat/weapons/slots/carried.h"
#include "combat/wounds/death.h"
#include "game/settings/loadout.h"
#include "game/ticks.h"
#include "hud/messageline.h"
#include "support/support.h"
#include <gtest/gtest.h>

TEST(Powerups, FirstAidIsRefusedTakenAndComesBack) {
    ArmedGame game;
    VehicleDcb* aid = ArmedGame::Find(FIRST_AID);
    game.StepOn(aid);
    EXPECT_TRUE(aid->model) << "the player is not hurt";
    game.player->health = 10;
    game.Play(1);
    EXPECT_EQ(game.player->health, dcb_GetMaxHealth(game.player));
    EXPECT_FALSE(aid->model);
    EXPECT_EQ(hud_GetMessageLine(), "First aid");

    game.player->health = 10;
    game.Play(45 * TICKS_PER_SECOND - 1);
    EXPECT_EQ(game.player->health, 10);
    game.Play(1);
    EXPECT_GT(game.player->health, 10);
}

TEST(Powerups, AmmunitionIsLeftLyingByWhoIsFullAndTakesNothingFromWhoHasMore) {
    ArmedGame game;
    VehicleDcb* boxes = ArmedGame::Find(AMMUNITION);
    wpn_AddAmmo(5, ammoclass_FindByName("CLASS_9MM"), game.player);
    game.StepOn(boxes);
    EXPECT_TRUE(boxes->model);
    game.GoToOpenGround();
    game.Fire(/*heldTicks=*/30);
    game.Play(10);
    ASSERT_LT(game.Rounds("WPN_M4AUTO"), 210);
    game.StepOn(boxes);
    EXPECT_EQ(game.Rounds("WPN_M4AUTO"), 210);
    EXPECT_EQ(game.Rounds("WPN_PISTOL"), 53);
    EXPECT_FALSE(boxes->model);
}

TEST(Powerups, AmmunitionGivesBackWhatALoadoutBeganWith) {
    ArmedGame game;
    game.StepOn(ArmedGame::Find(SHOTGUN));
    wpn_GiveLoadoutRounds(player_State.slots, game.player, loadout_Pack({{"WPN_SHOTGUN"}}));
    int slugs = game.Rounds("WPN_SLUGGUN");
    wpn_TakeAmmo(10, ammoclass_FindByName("CLASS_SLUGS"), game.player);
    ASSERT_LT(game.Rounds("WPN_SLUGGUN"), slugs);
    game.StepOn(ArmedGame::Find(AMMUNITION));
    EXPECT_EQ(game.Rounds("WPN_SLUGGUN"), slugs);
}

TEST(Powerups, AWeaponTakesNoRoundsFromWhoHasMore) {
    ArmedGame game;
    VehicleDcb* supply = ArmedGame::Find(SHOTGUN);
    game.StepOn(supply);
    EXPECT_EQ(game.Rounds("WPN_SHOTGUN"), 30);
    wpn_AddAmmo(5, ammoclass_FindByName("CLASS_SHELLS"), game.player);
    game.Play(61 * TICKS_PER_SECOND);
    EXPECT_FALSE(supply->model) << "it would stand in the player's face";
    game.GoToOpenGround();
    game.Play(2);
    EXPECT_TRUE(supply->model);
    EXPECT_EQ(game.Rounds("WPN_SHOTGUN"), 35);
}

TEST(Powerups, ItCanBeHadAsOftenAsItsLimitSays) {
    ArmedGame game;
    ProblemLog log;
    VehicleDcb* supply = ArmedGame::Find(FIRST_AID);
    powerup_ParseText("powerup FIRST_AID\n ammo CLASS_9MM 7\n respawn_time 10\n max_respawns 3\nend\n", "test.def");
    powerup_BindAll();   // removes the others, whose definitions are gone
    EXPECT_TRUE(log.Mentions("AMMUNITION"));
    EXPECT_FALSE(ArmedGame::Find(AMMUNITION));
    game.StepOn(supply);
    game.Play(4 * 620);
    EXPECT_EQ(game.Rounds("WPN_PISTOL"), 48 + 3 * 7);
    EXPECT_EQ(supply->item_index, 0);
}

TEST(Powerups, OneThatWasAwayInTheSavedGameStaysAwayForTheRestOfItsTime) {
    ArmedGame game;
    VehicleDcb* aid = ArmedGame::Find(FIRST_AID);
    aid->powerup = {.countdown = 20, .respawns_left = 4};
    powerup_RestoreObject(aid);
    game.Play(19);
    EXPECT_FALSE(aid->model);
    game.Play(1);
    EXPECT_TRUE(aid->model);
    EXPECT_EQ(aid->powerup.respawns_left, 3);
}

TEST(Powerups, TheWeaponOfTheDeadLiesOnTheGroundToBeTaken) {
    ArmedGame game;
    ASSERT_TRUE(game.Fetch(SHOTGUN, "WPN_SHOTGUN"));
    int pickup = player_Weapon()->pickup_type;
    person_Hurt(game.player, 1000, /*deathState=*/180);
    game.Play(4);
    VehicleDcb* dropped = ArmedGame::Find(pickup);
    ASSERT_TRUE(dropped);
    const FixedVec& at = dropped->pose.position;
    auto height = [&] { return math_ToFloat(at.z - polytrn_GetGroundHeight(at.x, at.y)); };
    EXPECT_NEAR(height(), 1.2f, 0.2f) << "it falls out of the hands";
    game.Play(40);
    EXPECT_NEAR(height(), 0, 0.1f);
    game.Play(76);
    for (int i = 0; i < 20 && (game.player->flags & DCB_DEAD); ++i) game.Fire(/*heldTicks=*/60);
    ASSERT_FALSE(game.player->flags & DCB_DEAD);
    EXPECT_EQ(game.Rounds("WPN_SHOTGUN"), 0);
    game.StepOn(dropped);
    EXPECT_EQ(game.Rounds("WPN_SHOTGUN"), 30);
    EXPECT_FALSE(ArmedGame::Find(pickup));
}

TEST(Powerups, AFaultyLineGivesOneLineAndSpoilsNothingElse) {
    ArmedGame game;
    const std::pair<std::string, const char*> faults[] = {
        {"colour red", "test.def(3): A at colour: unrecognized token"},
        {"weapon WPN_NONE", "test.def(3): A at weapon with param WPN_NONE: Weapon not found"},
        {"ammo CLASS_NONE 5", "ammo class error"},
        {"action burn\n delay 3\n end", "Invalid for powerup"},
        {"action pickup\n function nothing\n end", "Couldn't find function (nothing) for action (A_pickup)"},
        {"mana 4\nend\nend\npowerup C", "definition missing start"},
        {"mana 4\npowerup C", "definition missing end"},
    };
    for (const auto& [line, message] : faults) {
        ProblemLog log;
        powerup_ParseText("powerup A\n hp 25\n" + line + "\n mana 4\nend\npowerup B\n allammo\nend\n", "test.def");
        ASSERT_EQ(log.Lines().size(), 1u) << line;
        EXPECT_TRUE(log.Mentions(message)) << log.Lines()[0];
        const PowerupDef *a = powerup_FindByName("a"), *b = powerup_FindByName("b");
        ASSERT_TRUE(a && b) << line;
        EXPECT_EQ(a->hp, 25);
        EXPECT_EQ(a->mana, 4);
        EXPECT_EQ(a->pickup_action->powerup_function, powerup_pickup);
        EXPECT_TRUE(b->allammo);
        EXPECT_EQ(b->pickup_action->name, "powerup_pickup");
    }
}

TEST(Powerups, DamagedFiles) {
    ArmedGame game;
    ProblemLog log;
    test_DamagedCopies(test_ReadSource("world/powerup.def"), 60, 200, [](const Bytes& text) {
        powerup_ParseText({reinterpret_cast<const char*>(text.data()), text.size()}, "powerup.def");
    });
}
