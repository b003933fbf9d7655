// PLAYER_INFO, as a player uses it.
#include "combat/weapons/defs/carryitems.h"
#include "core/input/keyboard.h"
#include "game/settings/profile.h"
#include "game/settings/settings.h"
#include "menu/screens/player/loadout.h"
#include "menu/widgets/lists/combo.h"
#include "menu/widgets/text/edit.h"
#include "support/program.h"
#include "support/support.h"
#include "world/objects/avatars.h"
#include <algorithm>
#include <filesystem>
#include <gtest/gtest.h>

// Fills in PLAYER_INFO by clicks, choices and typing, and compares the result with the profile,
// the loadout and the screen's own lists. Names go into the current profile while they are typed,
// so some tests look at it without accepting. Clean removes the players, their loadouts and the
// settings around each test. The settings count here because they hold the number of the chosen
// player, which would otherwise point into another test's profiles.
class Player : public testing::Test {
protected:
    void SetUp() override { Clean(); }
    void TearDown() override { Clean(); }
    static void Clean() {
        for (const char* file : {"player.sav", "weapon.sav", "game.cfg"}) std::filesystem::remove(file);
    }
};

// Lists what one class of one side carries, in the stored order. An amount is added only where one
// was chosen: "WPN_CARBINE 3" has three clips, "WPN_FRAG 0" none by choice, and a plain "WPN_FRAG"
// was left alone and has a negative amount. The class must not lie below FIRST_CLASS, or the index
// would wrap round to a huge number.
static std::vector<std::string> Carried(int side, int characterClass) {
    std::vector<std::string> names;
    const std::string& text =
        profile_CurrentLoadout()->side[side].texts[static_cast<size_t>(characterClass - FIRST_CLASS)];
    for (const LoadoutItem& item : loadout_Unpack(text)) {
        names.push_back(item.name);
        if (item.amount[0] >= 0) names.back() += " " + std::to_string(item.amount[0]);
    }
    return names;
}

using Names = std::vector<std::string>;

TEST_F(Player, EachClassAndSideKeepsWhatWasChosenForIt) {
    ProblemLog problems;
    MenuProgram program;
    program.Click("OPEN_PLAYER");
    ASSERT_EQ(program.Screen(), "PLAYER_INFO");
    EXPECT_EQ(program.Chosen("PRIMARY_AMMO1"), "210 - 5.56 mm");
    program.Choose("PRIMARY", "Carbine");
    program.Choose("PRIMARY_AMMO1", "60 - 5.56 mm");
    program.Choose("GRENADE_AMMO1", "0 - Grenades");
    // Row 0 is class 5, and row 3, with which the screen opened, is class 8. The other class must
    // show its own rifle, not the carbine just chosen.
    program.Click(program.InRow("PLAYERCLASS", 0));
    EXPECT_EQ(program.Chosen("PRIMARY"), "Assault Rifle");
    program.Choose("SECONDARY", "Pistol");
    // Changing the side keeps the class, so the choice of None goes to class 5 of the red side.
    program.Click("SIDE_RED");
    program.Choose("PRIMARY", "None");
    program.Click("ACCEPT");
    EXPECT_EQ(program.Screen(), "STARTUP");

    // Side 0 is blue and side 1 red. The 60 rounds are stored as 3 clips of 20. The three lists
    // together show that no choice spilled over into another class or side.
    EXPECT_EQ(Carried(0, 8), (Names{"WPN_KNIFE", "WPN_CARBINE 3", "WPN_FRAG 0"}));
    EXPECT_EQ(Carried(0, 5), (Names{"WPN_KNIFE", "WPN_MEDPACK", "WPN_M4AUTO", "WPN_PISTOL", "WPN_FRAG"}));
    EXPECT_EQ(Carried(1, 5), (Names{"WPN_KNIFE2", "WPN_MEDPACK", "WPN_FRAG"}));
    EXPECT_EQ(profile_CurrentLoadout()->side[0].characterClass, 5);
    EXPECT_EQ(profile_CurrentLoadout()->side[1].characterClass, 5);

    // Sends the choices through the files, so the checks below see what was stored and not what
    // was still in memory.
    profile_Save();   // as the start of a game does
    profile_Load();
    program.Click("OPEN_PLAYER");
    program.Click(program.InRow("PLAYERCLASS", 3));
    program.Click("SIDE_BLUE");
    EXPECT_EQ(program.Chosen("PRIMARY"), "Carbine");
    EXPECT_EQ(program.Chosen("PRIMARY_AMMO1"), "60 - 5.56 mm");
    EXPECT_EQ(program.Chosen("GRENADE_AMMO1"), "0 - Grenades");
    // 6.5 for the things themselves and 0.8 for each of the three clips make 8.9. The grenades,
    // set to 0, add nothing.
    EXPECT_NEAR(playerinfo_ComputeWeight(), 6.5 + 3 * 0.8, 0.01);
    program.Key(KEY_ESCAPE);
    EXPECT_EQ(program.Screen(), "STARTUP");
    EXPECT_EQ(problems.Lines(), std::vector<std::string>{});
}

TEST_F(Player, ANameTakesOnlyWhatANameMayHave) {
    // Refused characters drop out while the rest is kept, but a space at either end leaves the
    // player without a name. Accented letters are given in Latin-1 and turn into plain ones, some
    // of them into two. The last case has 15 letters, so just one of "oe" still fits into 16. In a
    // new case the letter behind a hex escape must not be a hex digit itself, or it would become
    // part of the escape.
    static constexpr struct {
        const char *typed, *name;   // "": still nobody
    } CASES[] = {{"Vic 2", "Vic 2"},
                 {"a#b<B>c", "abBc"},
                 {" Vic", ""},
                 {"Vic ", ""},
                 {"#", ""},
                 {"J\xF6rg", "Joerg"},
                 {"Jos\xE9 \xD1u\xF1o", "Jose Nuno"},
                 {"Max Gro\xDF", "Max Gross"},
                 {"fifteen letters\xF6", "fifteen letterso"}};
    for (auto [typed, name] : CASES) {
        MenuProgram program;
        // Each case needs a player without a name. Otherwise the typed text would be added to the
        // name before.
        profile_SetDefaults(0);   // somebody new
        program.Click("OPEN_PLAYER");
        program.Click("PLAYERNAME");
        program.Type(typed);
        program.Click("ACCEPT");
        EXPECT_EQ(profile_Current()->name, name) << typed;
        // The flag has to agree with the name: set exactly when the expected name is empty.
        EXPECT_EQ(profile_Current()->noName, !*name) << typed;
    }
}

TEST_F(Player, WhatIsAcceptedIsKept) {
    MenuProgram program;
    program.Click("OPEN_PLAYER");
    program.Choose("PLAYER", "2 (New Player)");
    program.Click("PLAYERNAME");
    program.Type("Vic");
    program.Click("ACCEPT");
    // The number in memory is made wrong on purpose, so the 1 expected below can come only from
    // the file that ACCEPT wrote. "2 (New Player)" is profile 1, counted from 0.
    cfg_Settings.player_index = 0;   // the program was killed, and starts again
    profile_Load();
    EXPECT_EQ(profile_Store.profiles[1].name, "Vic");
    cfg_LoadGameCfg();
    EXPECT_EQ(cfg_Settings.player_index, 1);
}

TEST_F(Player, ARefusedCharacterInsideANameLeavesTheCaretWhereItWas) {
    MenuProgram program;
    profile_SetDefaults(0);
    program.Click("OPEN_PLAYER");
    program.Click("PLAYERNAME");
    program.Type("Vc");
    // Puts the caret between V and c. The refused # must not move it: the next letter, which
    // becomes a plain i, would then end up behind the c and give "Vci".
    program.Key(KEY_LEFT);
    program.Type("#\xED");
    EXPECT_EQ(profile_Current()->name, "Vic");
}

TEST_F(Player, WhoClicksIntoANameGoesOnAtItsEnd) {
    MenuProgram program;
    profile_SetDefaults(0);
    program.Click("OPEN_PLAYER");
    program.Find<_EditWnd>("PLAYERNAME")->SetText("Vic");
    // The click lands in the middle of the field, wherever the text ends. The caret must still go
    // behind the last letter.
    program.Click("PLAYERNAME");
    program.Type("tor");
    EXPECT_EQ(profile_Current()->name, "Victor");
}

TEST_F(Player, ProfilesAreChosenNamedAndReset) {
    MenuProgram program;
    profile_SetDefaults(0);
    program.Click("OPEN_PLAYER");
    program.Click("PLAYERNAME");
    program.Type("Vic");
    // The entry in the list follows the name while it is typed, without ACCEPT.
    EXPECT_EQ(program.Chosen("PLAYER"), "1 (Vic)");
    program.Choose("PLAYER", "3 (New Player)");
    // The number is held twice, in the settings and in the store. They must change together, or
    // the next start would open another profile than the one edited now.
    EXPECT_EQ(cfg_Settings.player_index, 2);
    EXPECT_EQ(profile_Store.current, 2);
    EXPECT_EQ(program.Find<_EditWnd>("PLAYERNAME")->GetText(), "");
    EXPECT_TRUE(profile_Current()->noName);
    program.Choose("PLAYER", "1 (Vic)");
    EXPECT_EQ(program.Find<_EditWnd>("PLAYERNAME")->GetText(), "Vic");
    // A reset is asked about first. QUERY_NO must leave the name, and QUERY_YES empties this
    // profile but keeps it chosen.
    program.Click("RESET_PLAYER");
    program.Click("QUERY_NO");
    EXPECT_EQ(profile_Current()->name, "Vic");
    program.Click("RESET_PLAYER");
    program.Click("QUERY_YES");
    EXPECT_TRUE(profile_Current()->noName);
    EXPECT_EQ(program.Chosen("PLAYER"), "1 (New Player)");
}

TEST_F(Player, ALookBringsItsVoices) {
    MenuProgram program;
    program.Click("OPEN_PLAYER");
    // A voice other than the first, so that its return to 0 with the new look can be seen.
    program.Choose("PLAYERVOICE", "Man 5");
    EXPECT_EQ(profile_Current()->voice[0], 5);
    program.Choose("COMBO_LIST", "Hale - Meadow");
    EXPECT_EQ(profile_Current()->voice[0], 0);
    program.Choose("PLAYERVOICE", "Woman 2");
    // A new division cannot keep the old look. It picks one of its own, and that again resets the
    // voice, though nobody touched COMBO_LIST.
    program.Choose("DIVISION", "Dune Patrol");
    EXPECT_EQ(program.Chosen("COMBO_LIST"), "Rowe - Sand");
    program.Click("ACCEPT");
    const LoadoutSide& side = profile_CurrentLoadout()->side[0];
    EXPECT_EQ(side.division, 1);
    EXPECT_STREQ(avatar_Table.GetComboName1(side.combination), "ROWE");
    EXPECT_EQ(profile_Current()->voice[0], 0);
}

// The front end has no weapon table; the numbers must be those of a mission all the same.
TEST_F(Player, WhatCanBeCarriedHasTheNumbersOfTheWeapons) {
    MenuProgram program;
    // Read before a mission is chosen, while the weapon table is not there yet. The same numbers
    // are then looked up in the loaded table.
    std::vector<CarryItem> items = wpn_ReadCarryItems();
    ASSERT_GT(items.size(), 10u);
    program.ChooseMission();
    // Starts at 1: entry 0 is not compared.
    for (size_t i = 1; i < items.size(); ++i) {
        const WeaponDef *read = &items[i].weapon, *loaded = wpn_GetDef(static_cast<int>(i));
        // Stops the test at once, because the next lines read through the pointer.
        ASSERT_TRUE(loaded) << read->name;
        EXPECT_EQ(read->name, loaded->name);
        EXPECT_EQ(read->maxclips, loaded->maxclips) << read->name;
    }
    // The number after the last must be free. With that, the list is neither shorter nor longer
    // than the table.
    EXPECT_EQ(wpn_GetDef(static_cast<int>(items.size())), nullptr);
}
