// WEAPON, as a player uses it in a mission: walks up to the armory, presses the use key and chooses.
#include "cine/cine.h"
#include "combat/player/player.h"
#include "combat/weapons/slots/rounds.h"
#include "core/input/keyboard.h"
#include "core/math/random.h"
#include "game/game.h"
#include "game/role.h"
#include "game/settings/profile.h"
#include "game/settings/settings.h"
#include "game/ticks.h"
#include "gfx/ghw/texture/texture.h"
#include "menu/ingame.h"
#include "menu/screens/player/loadout.h"
#include "menu/widgets/lists/combo.h"
#include "menu/widgets/lists/spinlist.h"
#include "net/client/client.h"
#include "net/client/requests.h"
#include "net/messages/players.h"
#include "net/session/send.h"
#include "server/rules/teams.h"
#include "server/server.h"
#include "support/party/party.h"
#include "support/program.h"
#include "support/support.h"
#include "world/objects/avatars.h"
#include <filesystem>
#include <gtest/gtest.h>
#include <malloc.h>

// Plays the armory from the player's side and then checks what the player really carries. The
// fixture starts a program with no saved profile; a test goes into a mission with ComeToFirstLight
// or into a hosted match with HostTeamDeathmatch, works the WEAPON page, lets some ticks pass so
// that the choice takes effect, and reads the result with Rounds. Settings of a host have to be
// changed before the match is hosted. The tests after the fixture's do without it: one brings a
// guest into a match, the other repeats screens and a mission to see whether memory grows.
class Armory : public testing::Test {
protected:
    void ComeToFirstLight() {
        program.Click("PLAY_ALONE");
        program.ClickItem("IA_LIST", "1.");
        program.Click("ACCEPT");
        program.Tick(20);
        cine_Stop();
        // A failed ASSERT leaves only this function; the test that called it goes on to its own
        // checks.
        ASSERT_TRUE(program.WalkToArmory());
    }
    void HostTeamDeathmatch() {
        program.StayOnThisMachine();
        program.Click("OPEN_LAN");
        program.Click("LAN_HOSTGAME");
        program.Click("RADIO_TAB_HOST_MISSIONS");
        program.ClickItem("MISSION_LIST", "Cove Farm: Team");
        program.Click("ADD_MISSIONS");
        program.Click("START_GAME");
        program.Tick(100);
    }
    // Loaded and carried; -1: there is no such weapon.
    static int Rounds(const char* weapon) {
        const WeaponSlot* slot = wpn_FindSlotByDef(wpn_GetDefByName(weapon), player_State.slots);
        return slot ? wpn_GetRounds(slot, player_Local) : -1;
    }

    // Neither finds what another test's player has chosen, nor leaves any of it.
    struct NewProfiles {
        NewProfiles() { Remove(); }
        ~NewProfiles() { Remove(); }
        static void Remove() {
            // A file that is not there is no error: remove then just returns false.
            for (const char* file : {"player.sav", "weapon.sav"}) std::filesystem::remove(file);
        }
    } profiles;
    // The order of these members matters. Old profiles are removed before the program starts, and
    // since members are destroyed in reverse, what the program writes while closing is removed
    // after it. The log is there before the program and outlives it.
    ProblemLog problems;
    MenuProgram program;
};

TEST_F(Armory, ArmsThePlayerOfAMission) {
    cfg_Settings.avail_wpn["WPN_SHOTGUN"] = 0;   // of games that the player hosts
    ComeToFirstLight();
    program.Key('F');
    ASSERT_EQ(program.Screen(), "WEAPON");
    EXPECT_FALSE(program.Find("PLAYER_CLASS")->IsVisible());
    program.Choose("PRIMARY", "Assault Rifle");
    program.Choose("PRIMARY_AMMO1", "90 - 5.56 mm");
    program.Choose("PRIMARY_AMMO1_TYPE", "Piercing");
    // Can be chosen although its setting is 0, which shows that a host's rules do not reach into a
    // mission played alone.
    program.Choose("SECONDARY", "Shotgun");
    EXPECT_FALSE(program.Find("SECONDARY_AMMO1_TYPE")->IsEnabled());
    program.Choose("SECONDARY_AMMO2", "6 - Slugs");
    program.Choose("ACCESSORY", "Body Armour");
    program.Choose("GRENADE_AMMO1", "0 - Grenades");
    // Taken while the menu is open; that the ticks have gone on afterwards shows that the mission
    // runs again.
    int tick = game_WorldTicks;
    program.Key('F');   // accepts
    program.Tick(3);
    EXPECT_EQ(program.Screen(), "");
    EXPECT_GT(game_WorldTicks, tick);
    EXPECT_EQ(Rounds("WPN_M4AUTO"), 90);
    EXPECT_EQ(Rounds("WPN_SHOTGUN"), 30);
    // The slugs count as a weapon of their own, so the choice in SECONDARY_AMMO2 is found here,
    // apart from the shotgun's 30 rounds.
    EXPECT_EQ(Rounds("WPN_SLUGGUN"), 6);
    // 0 and not -1: a weapon chosen without rounds still has its slot.
    EXPECT_EQ(Rounds("WPN_FRAG"), 0);
    EXPECT_TRUE(player_Local->flags2 & DCB2_ARMOR);
    EXPECT_EQ(Rounds("WPN_SCOUT"), -1);
    ASSERT_TRUE(player_Weapon());
    EXPECT_EQ(player_Weapon()->name, "WPN_M4AUTO");

    program.Key('F');
    ASSERT_EQ(program.Screen(), "WEAPON");
    EXPECT_EQ(program.Chosen("PRIMARY_AMMO1"), "90 - 5.56 mm");
    EXPECT_EQ(program.Chosen("PRIMARY_AMMO1_TYPE"), "Piercing");
    program.Choose("PRIMARY", "None");
    // Leaves without accepting, so the "None" just chosen must be forgotten and the rifle keep its
    // 90 rounds.
    program.Key(KEY_ESCAPE);
    program.Tick(2);
    EXPECT_EQ(program.Screen(), "");
    EXPECT_EQ(Rounds("WPN_M4AUTO"), 90);
    EXPECT_EQ(problems.Lines(), std::vector<std::string>{});
}

TEST_F(Armory, TheKeyThatOpensItDoesNotAcceptBeforeItCameUp) {
    ComeToFirstLight();
    // Sends presses and releases one by one, so the key can stay down over many ticks.
    auto press = [](bool down, bool repeated = false) { key_OnKey({.code = 'F', .down = down, .repeat = repeated}); };
    press(true);
    program.Tick(2);
    ASSERT_EQ(program.Screen(), "WEAPON");
    // The repeats of a key that is held down must not count as the second press, the one that
    // accepts.
    for (int i = 0; i < 5; ++i) {
        press(true, true);
        program.Tick(2);
    }
    program.Click("CANCEL");
    EXPECT_EQ(program.Screen(), "WEAPON");
    press(false);
    program.Tick(2);
    press(true);
    // If a held key counted as a new press, the armory would open again within these ticks.
    program.Tick(20);   // still held when the menu has gone
    EXPECT_EQ(program.Screen(), "");
    press(false);
}

TEST_F(Armory, AMatchBeginsWithWhatThePlayerHadChosen) {
    program.Click("OPEN_PLAYER");
    program.Click(program.InRow("PLAYERCLASS", 0));
    program.Choose("COMBO_LIST", "Hale - Meadow");
    program.Choose("PLAYERVOICE", "Woman 2");
    program.Choose("PRIMARY", "Carbine");
    program.Choose("PRIMARY_AMMO1", "60 - 5.56 mm");
    program.Choose("SECONDARY", "Shotgun");
    // Not chosen but offered by the menu itself; the same 18 must turn up in the match.
    EXPECT_EQ(program.Chosen("SECONDARY_AMMO2"), "18 - Slugs");
    program.Click("ACCEPT");
    HostTeamDeathmatch();
    ASSERT_TRUE(player_Local);
    EXPECT_EQ(player_Local->character_class, 5);
    EXPECT_STREQ(avatar_Table.GetComboName1(player_Local->avatar), "HALE");
    EXPECT_EQ(player_Local->voice, 8);
    EXPECT_EQ(Rounds("WPN_CARBINE"), 60);
    EXPECT_EQ(Rounds("WPN_SLUGGUN"), 18);
    EXPECT_EQ(Rounds("WPN_M4AUTO"), -1);
}

TEST_F(Armory, AHostWhoChangesSidesGoesOnWithWhatTheyChoseForTheNewOne) {
    HostTeamDeathmatch();
    ASSERT_TRUE(player_Local && player_Local->team == 1);
    // The sides count from 0 and the teams from 1, so this is the loadout for team 2. It is
    // written straight into the profile, as if chosen earlier.
    LoadoutSide& red = profile_CurrentLoadout()->side[1];
    red.characterClass = FIRST_CLASS;
    // The 2 comes out as 40 rounds at the end of the test.
    red.texts[0] = loadout_Pack({{"WPN_CARBINE", {2, 0}, 0}});
    ASSERT_EQ(Rounds("WPN_CARBINE"), -1);
    server_SetPlayerTeam(player_Local, 2);
    program.Tick(5);
    EXPECT_EQ(Rounds("WPN_CARBINE"), 40);
}

// With that one's weapons, not with those of the class that is not played here.
TEST_F(Armory, WhoMayNotPlayTheirClassComesInAsTheNextOne) {
    cfg_Settings.avail_class[8] = cfg_Settings.avail_class[9] = 0;
    HostTeamDeathmatch();
    ASSERT_TRUE(player_Local);
    // A new player would be class 8, as the next test shows. With 8 and 9 both closed the search
    // goes round the end to the first class.
    EXPECT_EQ(player_Local->character_class, FIRST_CLASS);
    EXPECT_GT(Rounds("WPN_MEDPACK"), 0);
}

// A guest's program may ask for anything.
TEST_F(Armory, AHostGivesNoMoreThanTheMenusOffer) {
    cfg_Settings.avail_class[6] = 0;
    HostTeamDeathmatch();
    // Goes to the server past the menu, which would not offer a closed class. The player stays in
    // class 8.
    net_SendToServer(ClassRequest{6});
    // Two weapons that the menu offers in the one PRIMARY box, so a player could not choose both
    // there. The first is given and the second is not. No amounts are named, and the carbine comes
    // with 200 rounds.
    client_SendLoadout(player_Local->team, 0, loadout_Pack({{"WPN_CARBINE"}, {"WPN_M4AUTO"}, {"WPN_FRAG"}}), 0);
    program.Tick(5);
    EXPECT_EQ(player_Local->character_class, 8);
    EXPECT_EQ(Rounds("WPN_CARBINE"), 200);
    EXPECT_EQ(Rounds("WPN_M4AUTO"), -1);
    EXPECT_EQ(Rounds("WPN_FRAG"), 3);
}

TEST_F(Armory, AHostsRulesHoldInItsMatch) {
    cfg_Settings.avail_wpn["WPN_CARBINE"] = 0;
    // 0 takes a weapon out of the match altogether; 2 keeps it from the choice before the start
    // but leaves it at the armory, as both halves of this test show.
    cfg_Settings.avail_wpn["WPN_LAUNCHER"] = 2;
    cfg_Settings.avail_wpn["WPN_FRAG"] = 0;
    cfg_Settings.avail_class[6] = 0;
    HostTeamDeathmatch();
    ASSERT_GT(client_State.waits.start_countdown, 0);
    auto offers = [&](std::string_view text) {
        // Any text but "Carbine" is looked for among the accessories, so another main weapon would
        // need its own case here. The page has to be open.
        const _ListWnd& list = program.Find<_ComboWnd>(text == "Carbine" ? "PRIMARY" : "ACCESSORY")->GetList();
        for (int i = 0; i < list.GetItemCount(); ++i)
            if (list.GetItemText(i) == text) return true;
        return false;
    };
    program.Key('F');   // anywhere, before it begins
    ASSERT_EQ(program.Screen(), "WEAPON");
    EXPECT_FALSE(offers("Carbine"));
    EXPECT_FALSE(offers("Grenade Launcher"));
    EXPECT_TRUE(offers("Claymore"));
    EXPECT_EQ(program.Chosen("GRENADE_AMMO1"), "0 - Grenades");
    EXPECT_NEAR(playerinfo_ComputeWeight(), 7.5 + 7 * 1.1, 0.01);
    auto* classes = program.Find<_SpinListWnd>("PLAYER_CLASS");
    EXPECT_EQ(classes->GetCurrentText(), "Rifleman");
    classes->SetCurrent(0);
    program.Click("PLAYER_CLASS");   // from the medic over the sniper, whom nobody plays here
    EXPECT_EQ(classes->GetCurrentText(), "Gunner");
    program.Choose("SECONDARY", "Pistol");
    program.Click("ACCEPT");
    program.Tick(5);
    EXPECT_EQ(program.Screen(), "");
    // The first class in the list is 5, so the Gunner, two places further, is 7.
    EXPECT_EQ(player_Local->character_class, 7);
    EXPECT_EQ(game_Start.character_class[0], 7) << "the next match begins with it";
    EXPECT_EQ(Rounds("WPN_PISTOL"), 48);

    // Shortens the wait at the server. The client keeps a count of its own, so the loop watches
    // that one, and gives up after 200 ticks instead of hanging.
    server_State.start_countdown = 1;
    for (int i = 0; i < 200 && client_State.waits.start_countdown; ++i) program.Tick();
    program.Key('F');
    EXPECT_EQ(program.Screen(), "");   // now only at the armory
    ASSERT_TRUE(program.WalkToArmory());
    program.Key('F');
    ASSERT_EQ(program.Screen(), "WEAPON");
    EXPECT_TRUE(offers("Grenade Launcher"));
    program.Choose("ACCESSORY", "Grenade Launcher");
    program.Click("ACCEPT");
    program.Tick(5);
    EXPECT_EQ(Rounds("WPN_LAUNCHER"), 8);

    // Who was served has to wait, and reads how long.
    for (int i = 0; i < 100 && !client_State.waits.armory; ++i) program.Tick();
    program.Key('F');
    ASSERT_EQ(program.Screen(), "WEAPON");
    // The page still opens during the wait; only accepting is barred.
    EXPECT_FALSE(program.Find("ACCEPT")->IsEnabled());
    EXPECT_TRUE(program.Find<_StaticWnd>("ARMORY_WAIT")->GetText().starts_with("Armory in "));
    EXPECT_EQ(problems.Lines(), std::vector<std::string>{});
}

TEST(ArmoryOfAMatch, OffersGuestsWhatTheyHaveChosenAndGetOnlyThere) {
    Party party;
    party.Host({.mission = "arena_tdm.bms", .lines = "startdelay 0\navail_wpn_WPN_M4AUTO 2\n"});
    PartyMember& guest = party.Join("Vic", {.width = 320, .height = 240});
    ASSERT_TRUE(party.Until([&] { return guest.Ask([] { return player_Local && client_State.entered; }); }));
    party.Tick(30);
    // The guest comes in without the rifle, as 2 gives it out at the armory only.
    EXPECT_FALSE(
        guest.Ask([] { return wpn_FindSlotByDef(wpn_GetDefByName("WPN_M4AUTO"), player_State.slots) != nullptr; }));
    EXPECT_EQ(guest.Ask([] {
        // Puts the guest at the armory without a walk. The page is then closed and opened again,
        // so that it is filled with the flag set.
        player_Local->flags |= DCB_AT_ARMORY;
        mainmenu_CloseInGameMenu();
        mainmenu_OpenInGameMenu("weapon.mnu", "WEAPON");
        const _ListWnd& list = mnu_Menu->Find<_ComboWnd>("WEAPON", "PRIMARY")->GetList();
        return std::string(list.GetItemText(list.GetFirstSelected()));
    }),
              "Assault Rifle");
}

// ---- Again and again ----

static void SeeEveryScreen(MenuProgram& program) {
    for (auto [open, close] :
         {std::pair{"OPEN_OPTIONS", "BACK"}, {"OPEN_PLAYER", "BACK"}, {"OPEN_LAN", "BACK"}, {"OPEN_ITEMS", "BACK"}}) {
        program.Click(open);
        // Drawn once before it closes, so that whatever is loaded for drawing is part of the round
        // too.
        program.Draw();
        program.Click(close);
    }
}

// From the armory of the first mission, always at the same tick and with the same dice.
static Picture LookOverTheIsland(MenuProgram& program) {
    program.Click("PLAY_ALONE");
    program.ClickItem("IA_LIST", "1.");
    // Seeded right before the mission starts, so that each round begins with the same dice.
    for (auto seed : {math_SeedRandom, math_SeedRandomB, math_SeedRandomC}) seed(1);
    program.Click("ACCEPT");
    program.Tick(20);
    cine_Stop();
    // EXPECT and not ASSERT, which cannot be used in a function that returns a value.
    EXPECT_TRUE(program.WalkToArmory());
    program.Key('F');
    EXPECT_EQ(program.Screen(), "WEAPON");
    program.Click("ACCEPT");
    // Fills up to tick 400 however long the walk took: after 150 ticks, 250 more. The walk and the
    // menu must be done by then.
    program.Tick(400 - game_TickCount);
    Picture island = program.Draw();
    program.Key(KEY_ESCAPE);
    program.Click("ABORT");
    program.Click("CONFIRM_YES");
    program.Tick(2);
    EXPECT_EQ(program.Screen(), "SINGLE_PLAYER");
    program.Key(KEY_ESCAPE);
    return island;
}

// From one value of a colour to the other: 0 to 255.
TEST(Rounds, TenOfThemLeaveTheIslandAsItWasAndNothingBehind) {
    ProblemLog problems;
    MenuProgram program(640, 480);
    auto textureBytes = [] { return Ghw::TextureStat(Ghw::STAT_TEXTURES); };
    auto heapBytes = [] { return static_cast<int64_t>(mallinfo2().uordblks); };   // 0 under the sanitizers
    SeeEveryScreen(program);
    Picture first = LookOverTheIsland(program);
    // Measured after a full first round, so what is loaded once and kept does not count as growth.
    int64_t textures = textureBytes();
    std::vector<int64_t> heap = {heapBytes()};
    for (int round = 1; round < 10; ++round) {
        SeeEveryScreen(program);
        Picture island = LookOverTheIsland(program);
        EXPECT_LT(MeanDifference(first, island), 1) << round;   // clouds and grass move with the clock
        EXPECT_EQ(textureBytes(), textures) << round;
        // Ten values in the end. The smallest of the last five may lie up to 25,000,000 bytes
        // above the largest of the first three, so a single high value does no harm while steady
        // growth shows. Where the count is 0 the check passes and tells nothing.
        heap.push_back(heapBytes());
    }
    // A software driver keeps some textures for a while that are gone, and the menus' videos their frames.
    EXPECT_LT(*std::min_element(heap.end() - 5, heap.end()),
              *std::max_element(heap.begin(), heap.begin() + 3) + 25'000'000);
    EXPECT_EQ(problems.Lines(), std::vector<std::string>{});
}
