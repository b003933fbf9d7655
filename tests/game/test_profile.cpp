// The player's profile and chosen weapons.
#include "combat/weapons/defs/weapondef.h"
#include "core/files/files.h"
#include "game/actions/actions.h"
#include "game/settings/profile.h"
#include "game/settings/settings.h"
#include "support/support.h"
#include <algorithm>
#include <filesystem>
#include <gtest/gtest.h>

using namespace std::literals;

class ProfileTest : public testing::Test {
protected:
    void SetUp() override {
        for (const char* name : {"player.sav", "weapon.sav"}) std::filesystem::remove(name);
        inp_ResetActions();
        cfg_Settings = {};
        profile_Load();
    }
};

TEST_F(ProfileTest, TheFilesKeepEverything) {
    PlayerProfile& profile = profile_Store.profiles[3];
    profile.name = "Sixteen letters!";
    profile.noName = false;
    profile.mouseSensitivity = 300;
    profile.hello[2] = "hello";
    profile.bindings[5].key[0] = 'Q';
    profile.bindings[5].modifier[0] = 17;
    LoadoutRecord& loadout = profile_Store.loadouts[3];
    loadout.side[1].combination = 4711;
    loadout.side[1].texts[2] = loadout_Pack({{"WPN_KNIFE"}, {"WPN_RIFLE", {4, -1}, 2}});
    ProfileStore saved = profile_Store;
    profile_Save();
    EXPECT_EQ(file_GetSize("player.sav"), 16 + 5 * 15480 + 8);
    EXPECT_EQ(file_GetSize("weapon.sav"), 16 + 5 * 67596);

    profile_Load();
    EXPECT_EQ(profile_Store.profiles, saved.profiles);
    EXPECT_EQ(profile_Store.loadouts, saved.loadouts);
}

// Or who gets another keyboard would walk with the keys of the old one.
TEST_F(ProfileTest, OnlyChosenKeysAreKept) {
    PlayerProfile& profile = profile_Store.profiles[0];
    auto reload = std::ranges::find(profile.bindings, ACTION_RELOAD, &ProfileBinding::id);
    reload->key[0] = 'L';
    std::vector<ProfileBinding> all = profile.bindings;
    profile_Save();
    Bytes data;
    std::array<PlayerProfile, PROFILES> stored;
    ASSERT_TRUE(file_ReadDiskAll("player.sav", &data) && profile_ReadPlayers(data, &stored));
    EXPECT_EQ(stored[0].bindings, std::vector{*reload});
    EXPECT_TRUE(stored[1].bindings.empty());

    // Earlier versions kept them all.
    for (PlayerProfile& one : stored) one.bindings = all;
    ASSERT_TRUE(file_Replace("player.sav", profile_WritePlayers(stored)));
    profile_Load();
    EXPECT_EQ(profile_Store.profiles[4].bindings, all);
}

// Earlier versions gave new players none, and their page showed three.
TEST_F(ProfileTest, OnlyWhoHasNeverChosenGetsTheDefaultsGrenades) {
    auto& blue = profile_Store.loadouts[0].side[0].texts;
    auto& red = profile_Store.loadouts[0].side[1].texts;
    std::string medic = blue[0], rifleman = red[3], chosen = loadout_Pack({{"WPN_KNIFE"}, {"WPN_RIFLE"}});
    blue[0] = loadout_Pack({{"WPN_KNIFE"}, {"WPN_MEDPACK"}, {"WPN_M4AUTO"}});
    red[3] = loadout_Pack({{"WPN_KNIFE2"}, {"WPN_M4AUTO"}});
    blue[3] = chosen;
    profile_Save();
    profile_Load();
    EXPECT_EQ(blue[0], medic);
    EXPECT_EQ(red[3], rifleman);
    EXPECT_EQ(blue[3], chosen);
    EXPECT_EQ(loadout_Unpack(red[3]).back().name, "WPN_FRAG");
}

TEST_F(ProfileTest, ADamagedFileIsKeptBeside) {
    profile_Store.profiles[0].name = "Ann";
    profile_Save();
    Bytes good;
    ASSERT_TRUE(file_ReadDiskAll("player.sav", &good));
    ProblemLog problems;
    std::array<PlayerProfile, PROFILES> untouched = profile_Store.profiles, read = untouched;
    test_DamagedCopies(good, 20, 40, [&](const Bytes& damaged) {
        if (damaged != good) {
            EXPECT_FALSE(profile_ReadPlayers(damaged, &read));
        }
    });
    EXPECT_EQ(read, untouched);

    good[500] ^= 1;
    ASSERT_TRUE(file_Replace("player.sav", good));
    profile_Load();
    EXPECT_EQ(profile_Store.profiles[0].name, "");
    EXPECT_EQ(problems.Lines().size(), 1u);
    EXPECT_TRUE(file_Exists("player.sav.damaged"));
}

TEST_F(ProfileTest, ItsKeysReachTheActions) {
    auto& bindings = profile_Store.profiles[0].bindings;
    auto reload = std::find_if(bindings.begin(), bindings.end(), [](auto& b) { return b.id == ACTION_RELOAD; });
    ASSERT_NE(reload, bindings.end());
    reload->key[0] = 'L';
    EXPECT_TRUE(profile_ApplySessionOptions());
    EXPECT_EQ(inp_GetAction(ACTION_RELOAD).key[0], 'L');
    profile_Select(7);
    EXPECT_FALSE(profile_ApplySessionOptions());
}

TEST(Loadout, TextAndListAgree) {
    std::string packed = loadout_Pack({{"WPN_KNIFE"}, {"WPN_RIFLE", {4, -1}, 2}});
    EXPECT_EQ(packed, "WPN_KNIFE\0-1\0-1\0-1\0WPN_RIFLE\0"
                      "4\0-1\0"
                      "2\0\0"s);
    LoadoutList list;
    mainmenu_UnpackLoadout(&list, packed);
    EXPECT_EQ(list[1].name, "WPN_RIFLE");
    EXPECT_FALSE(list[2].inUse);
    EXPECT_EQ(loadout_Unpack("WPN_CUT\0"
                             "3"s)
                  .size(),
              1u);   // from outside, without its end
    EXPECT_TRUE(loadout_Unpack("").empty());
    std::vector<LoadoutItem> items = loadout_Unpack("WPN_GONE\0WPN_RIFLE\0"
                                                    "4\0-1\0"
                                                    "2\0\0"s);
    ASSERT_EQ(items.size(), 2u);
    EXPECT_EQ(items[1].name, "WPN_RIFLE");
    EXPECT_EQ(items[1].amount[0], 4);
}

TEST(Loadout, WeaponsBringTheirKindsOfAmmunition) {
    wpn_ResetTable();
    wpn_ParseText("weapon WPN_RIFLE\r\nloadout_subclasses 1\r\nend\r\nweapon WPN_RIFLE_AP\r\nend\r\n"
                  "weapon WPN_KNIFE\r\nend\r\n");
    LoadoutList list;
    mainmenu_UnpackLoadout(&list, loadout_Pack({{"WPN_RIFLE"}, {"WPN_KNIFE"}}));
    EXPECT_EQ(list[1].name, "WPN_RIFLE_AP");
    EXPECT_EQ(list[2].name, "WPN_KNIFE");
    wpn_ResetTable();
}
