// Item definitions and avatars.
#include "audio/game/profiles.h"
#include "audio/game/sound.h"
#include "audio/mission.h"
#include "combat/weapons/defs/weapondef.h"
#include "game/role.h"
#include "world.h"
#include "world/objects/avatars.h"
#include "world/objects/classes/ctrlreg.h"
#include <set>
#include <sstream>

using Items = WorldTest;

static std::string Text(const Bytes& bytes) { return {bytes.begin(), bytes.end()}; }

TEST_F(Items, StarterItemsAreSound) {
    ProblemLog problems;
    itm_Reset();
    test_LoadItems(Text(test_ReadSource("world/items.def")));
    EXPECT_EQ(problems.Lines(), std::vector<std::string>());
    for (int id : {5000, 5004, 5005, 5006, 5007, 5008, 5305})
        EXPECT_EQ(itm_Get(itm_FindById(id))->kind, KIND_PERSON) << id;
    EXPECT_STREQ(itm_Get(itm_FindById(5008))->name, "Engineer");
    EXPECT_EQ(itm_Get(itm_FindById(5008))->hp, 100);
    EXPECT_EQ(itm_FindById(4711), 0);
    EXPECT_EQ(itm_FindByName("crate"), itm_FindById(5401));
    EXPECT_EQ(itm_FindByName("nothing"), -1);
}

// A second block with the same number would change the first one's item, and what is made of it.
TEST_F(Items, StarterItemsHaveNumbersOfTheirOwn) {
    std::istringstream file(Text(test_ReadSource("world/items.def")));
    std::set<int> numbers;
    for (std::string word, line; std::getline(file, line);) {
        std::istringstream words(line);
        int number = 0;
        if (words >> word && word == "id" && words >> number) {
            EXPECT_TRUE(numbers.insert(number).second) << number;
        }
    }
    EXPECT_GT(numbers.size(), 100u);
}

TEST_F(Items, WrittenFileReadsBackToTheSame) {
    itm_Reset();   // the game's own vehicles would come first
    test_LoadItems("spawnable 1201 \"The truck\"\n"
                   "begin \"Bay\"\nid 7\ntype 5\nattrib: VehicleBay S&D\nvehicles 1201\nkz 0.1\nscale 1.33\n"
                   "husk_swap_at_sec 2.5\ndoor_time 0.7\nseat 9 2 60 -60 20 -10.5\nattach 5401 \"HOOK\"\n"
                   "particlefxs Dust \"WHEEL 1\" Sand\nhusk_sub_part_types 2_WHEEL 16_rock_l\nacceleration 10\n"
                   "deceleration 0\nmax_slope 30\nview_range 300\nsound_profile \"\"\nend\n");
    Bytes first = itm_WriteFile();
    itm_Reset();
    ProblemLog problems;
    test_LoadItems(Text(first));
    EXPECT_EQ(problems.Lines(), std::vector<std::string>());
    EXPECT_EQ(Text(itm_WriteFile()), Text(first));

    const ItemDef& bay = *itm_Get(itm_FindById(7));
    EXPECT_EQ(bay.attrib, ITEM_SD);
    EXPECT_EQ(bay.attrib2, ITEM2_VEHICLE_BAY);
    EXPECT_EQ(bay.vehicles, 1u);
    EXPECT_EQ(bay.husk_swap_at_sec, 155);
    EXPECT_EQ(bay.seat_limits[9].pitch_down, static_cast<Angle>(-10.5 * 0xB60B60));
    EXPECT_EQ(bay.attachments[0].item_id, 5401);
    EXPECT_STREQ(bay.emitters[0].point, "WHEEL 1");
    EXPECT_EQ(bay.husk_sub_part_types[15], 7);
    EXPECT_EQ(bay.deceleration, 0);
    EXPECT_STREQ(bay.sound_profile, "");
}

TEST_F(Items, PhysicsValuesAreConverted) {
    struct Case {
        const char* lines;
        int32_t ItemDef::*field;
        int32_t value;
    };
    const Case cases[] = {
        {"acceleration 10", &ItemDef::acceleration, 40},
        {"acceleration 10", &ItemDef::deceleration, 80},
        {"deceleration 5\nacceleration 10", &ItemDef::deceleration, 20},
        {"max_slope 30", &ItemDef::max_slope, 357913920},
        {"turn_rate 90", &ItemDef::turn_rate, 17318340},
        {"PLAYER_SPEED 100", &ItemDef::player_speed, 29300},
        {"mass 7", &ItemDef::climb_speed, 1},
        {"mass x", &ItemDef::mass, 0},
    };
    for (const Case& c : cases) {
        test_LoadItems(std::string("begin Test\nid 9\n") + c.lines + "\nend\n");
        EXPECT_EQ(itm_Get(itm_FindById(9))->*c.field, c.value) << c.lines;
        itm_Reset();
    }
}

TEST_F(Items, MistakesAreNamedWithTheirLine) {
    ProblemLog problems;
    size_t count = itm_Defs.size();
    test_LoadItems("hp 5\nbegin One\nid 8\nattrib: Door Dor\nhq 5\nend\nbegin Two\nend\nbegin Three\nid 10\n");
    EXPECT_EQ(problems.Lines(),
              (std::vector<std::string>{"test.def:1: outside an item: hp", "test.def:4: no such attribute: Dor",
                                        "test.def:5: no such keyword: hq",
                                        "test.def:8: an item needs an id from 1 to 65535: Two",
                                        "test.def: the last item has no \"end\""}));
    EXPECT_EQ(itm_Defs.size(), count + 1);
}

TEST_F(Items, AddOnChangesAnItemInPlace) {
    int crate = itm_FindById(5401);
    test_LoadItems("begin \"Iron crate\"\nid 5401\nhp 90\nend\n");
    EXPECT_EQ(itm_FindById(5401), crate);
    EXPECT_STREQ(itm_Get(crate)->name, "Iron crate");
    EXPECT_EQ(itm_Get(crate)->hp, 90);
    EXPECT_STREQ(itm_Get(crate)->model_names[0], "crate.3di");
}

TEST_F(Items, OwnSoundsComeBeforeTheProfiles) {
    test_UseContent();
    snd_LoadProfiles("SndProf.def");
    snd_LoadBanks();
    snd_ResolveProfileSounds();
    test_LoadItems("begin One\nid 8\nsound_profile TRUCK\nSoundloop_2 LPWIND\nend\nbegin Two\nid 9\nend\n");
    itm_BindSounds();
    const ItemDef& one = *itm_Get(itm_FindById(8));
    ASSERT_NE(one.loops[0], nullptr);
    EXPECT_EQ(one.loops[0], snd_FindSound("LPTRUCK_IDLE"));
    EXPECT_EQ(one.loops[1], snd_FindSound("LPWIND"));
    EXPECT_EQ(one.door_open, nullptr);
    EXPECT_EQ(itm_Get(itm_FindById(9))->door_open, snd_FindSound("DOOR_OPEN"));
    itm_ClearSoundSets();
    EXPECT_EQ(one.loops[0], nullptr);
    snd_UnloadBanks();
    snd_FreeProfiles();
}

TEST_F(Items, DamagedFilesAreHarmless) {
    ProblemLog problems;
    test_DamagedCopies(test_ReadSource("world/items.def"), 60, 400, [](const Bytes& copy) {
        itm_Reset();
        test_LoadItems(Text(copy));
    });
}

TEST(Registers, NamesLeadToNumbers) {
    EXPECT_EQ(ctrlreg_FindByName("flicker"), 3);
    EXPECT_EQ(ctrlreg_FindByName("LIGHTSWITCH3"), 36);
    EXPECT_EQ(ctrlreg_FindByName("TEX_CAMO3") - ctrlreg_FindByName("TEX_CAMO1"), 2);
    EXPECT_EQ(ctrlreg_FindByName("no such register"), 0);
    EXPECT_STREQ(ctrlreg_GetName(255), "");
}

TEST_F(Items, PlayerReadoutsSettle) {
    auto readouts = [](int ticks) {
        while (ticks--) ctrlreg_SmoothPlayerHealth();
        ctrlreg_SetHudHealth();
        return std::pair(ctrlreg_Values[REG_HUD_HEALTH].value, ctrlreg_Values[REG_HUD_MANA].value);
    };
    ammoclass_max_carry[CLASS_MANA] = 200;
    player_Local = nullptr;
    EXPECT_EQ(readouts(1), std::pair(0, 0));   // without a player it forgets the one of an earlier game
    player_Local = static_cast<PersonDcb*>(Make(5007));
    player_Local->health = static_cast<int16_t>(dcb_GetMaxHealth(player_Local));
    player_Local->mana = 50;
    EXPECT_GT(readouts(1).first, 0);
    EXPECT_LT(readouts(1).first, FIXED_ONE / 2);
    EXPECT_EQ(readouts(200), std::pair(FIXED_ONE, FIXED_ONE / 4));
    player_Local->health = 0;
    EXPECT_EQ(readouts(200).first, 0);
}

// --- Avatars

TEST_F(Items, AvatarCodesNameCombinations) {
    ProblemLog problems;
    AvatarTable table;
    table.Parse(Text(test_ReadSource("world/Avatars.def")), "Avatars.def");
    EXPECT_EQ(problems.Lines(), std::vector<std::string>());
    std::vector<uint16_t> codes = table.ListCombos(1, 0);
    ASSERT_EQ(codes.size(), 2u);
    EXPECT_STREQ(table.GetComboName1(codes[0]), "FARROW");
    EXPECT_EQ(table.GetComboKey(codes[0]), 0);
    EXPECT_EQ(table.GetComboFlags(codes[0]), 2);
    EXPECT_EQ(table.GetDefault(2), codes[0]);
    EXPECT_NE(table.GetDefault(1), codes[0]);
    for (int code : {0, 0x7FFF, 0xFFFF}) {
        EXPECT_FALSE(table.IsValidCode(static_cast<uint16_t>(code))) << code;
        EXPECT_EQ(table.GetComboFlags(static_cast<uint16_t>(code)), 1);
    }
    EXPECT_EQ(table.GetDivisionName(2), nullptr);
    EXPECT_EQ(table.GetDivisionName(-1), nullptr);

    auto* person = static_cast<PersonDcb*>(Make(5007));
    person->team = 2;
    table.BindObject(person, 0x7FFF);
    EXPECT_EQ(person->avatar, codes[0]);

    AvatarTable again;
    again.Parse(Text(table.Write()), "Avatars.def");
    EXPECT_EQ(again.Write(), table.Write());
}

TEST(Avatars, DamagedFilesAreHarmless) {
    ProblemLog problems;
    AvatarTable table;
    test_DamagedCopies(test_ReadSource("world/Avatars.def"), 40, 300,
                       [&](const Bytes& copy) { table.Parse(Text(copy), "Avatars.def"); });
}
