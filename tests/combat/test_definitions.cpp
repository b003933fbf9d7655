// "ammo.def", "weapon.def" and "charattr.def": what they mean, and what their authors hear about mistakes.
#include "combat/weapons.h"
#include "combat/weapons/availability.h"
#include "combat/weapons/classes/charattr.h"
#include "core/files/files.h"
#include "core/memory.h"
#include "platform/files/diskfile.h"
#include "world/models/animmap.h"
#include "world/models/models.h"

using namespace std::literals;
using Definitions = WeaponTest;

// SECOND gives neither velocity nor max_age and gets both from FIRST, the first entry of the
// table. The rest checks how values in the text turn into the units of the game, such as ticks and
// parts of a turn.
TEST_F(Definitions, AmmunitionTakesWhatItLeavesOutFromTheFirst) {
    ProblemLog log;
    ammo_ParseText(R"(
ammo FIRST
    velocity 300
    max_age 2
    effects_table
        dirt none none 0
    end
end
ammo SECOND
    kz_pieslice 360
    tracer_type stdred
    light_impact 2 255 128 1 0
    turnrate_maxyaw 2
    flag nogravity
    flag silenced
end
)",
                   "ammo.def");
    EXPECT_TRUE(log.Lines().empty());
    // Names are found whatever their case: the text says SECOND.
    const AmmoDef& ammo = *ammo_GetDef(ammo_FindByName("second"));
    EXPECT_EQ(ammo.velocity, 300);
    // Seconds become ticks, 62 to the second: 2 * 62 = 124.
    EXPECT_EQ(ammo.max_age, 124);
    // The text gives the whole width of the slice, the field holds half of it: 360 becomes 180
    // degrees.
    EXPECT_EQ(ammo.kz_pieslice, 180 * 11930464);
    EXPECT_EQ(ammo.tracer_colour_friend, 1);
    EXPECT_EQ(ammo.tracer_colour_foe, 1);
    EXPECT_EQ(ammo.impact_light_ticks, 10);
    // The three colour values are packed into one number, a byte each: 255, 128, 1 is FF 80 01.
    EXPECT_EQ(ammo.impact_light_colour, 0xFF8001);
    // Degrees a second become a turn per tick: 11930464 / 62 is 192426, cut, and then taken twice.
    EXPECT_EQ(ammo.turnrate_maxyaw, 2 * 192426);
    EXPECT_EQ(ammo.flags, uint32_t{AMMO_NO_GRAVITY | AMMO_SILENCED});
    // A number past the end of the table yields the first entry, not null.
    EXPECT_EQ(ammo_GetDef(99), ammo_GetDef(0));
    ammo_FreeAll();
    EXPECT_EQ(ammo_GetDef(0)->velocity, 0);   // the built-in one
}

TEST_F(Definitions, FaultyAmmunitionIsNamedWithItsLine) {
    // Each message names the file, the line, the definition and the word at fault. Where the text
    // simply stops there is no such line, so the message for a missing end carries the name alone.
    struct {
        const char* text;
        const char* problem;
    } cases[] = {{"ammo A\n flag loud\nend", "ammo.def(2): A at flag with param loud: unrecognized flag"},
                 {"ammo A\n speed 3\nend", "ammo.def(2): A at speed: unrecognized token"},
                 {"ammo A\n kztype rounds_kz_null\nend",
                  "ammo.def(2): A at kztype with param rounds_kz_null: bad kill zone type"},
                 {"ammo A\nammo B\nend", "ammo.def(2): A at ammo with param B: definition missing end"},
                 {"ammo A\n velocity 3", "A: definition missing end"},
                 {"ammo A\neffects_table\nwater none none 0\nwater none none 0\nend\nend",
                  "ammo.def(4): A at water: redefining the effect"},
                 {"ammo A\neffects_table\nwater none\nend\nend", "ammo.def(3): A at water: wrong number of columns"},
                 {"ammo A\neffects_table\nmist none none 0\nend\nend", "ammo.def(3): A at mist: unknown effect tag"}};
    for (auto& [text, problem] : cases) {
        ProblemLog log;
        ammo_ParseText(text, "ammo.def");
        EXPECT_TRUE(log.Mentions(problem)) << problem << "\nbut: " << testing::PrintToString(log.Lines());
        // Whatever the fault was, entry 0 must still be there to read, and with a velocity that is
        // not negative.
        EXPECT_GE(ammo_GetDef(0)->velocity, 0) << text;
    }
}

// One weapon that uses many keywords, to check what number each of them leaves in the definition.
TEST_F(Definitions, WeaponsInTheUnitsOfTheGame) {
    ProblemLog log;
    wpn_ParseText(R"(
weapon GUN
    category 3
    flags Scoped
    flags Inset
    round_type ball
    ammoclass NEW_CLASS 0
    heat_values 25 2
    pos 10 0 1.5  0 0 350
    classrounds engineer 40
    charfilter medic
    charfilter engineer
    designation_time 2
    targetpitchmin 10
    action fire
        delay 5
        dupsound 1 10
        function wpn_std_fire 3 70000
    end
    action recoil
        delaystart 1
        delay auto
    end
end
)");
    EXPECT_TRUE(log.Lines().empty()) << testing::PrintToString(log.Lines());
    const WeaponDef& gun = *wpn_GetDefByName("gun");
    EXPECT_EQ(wpn_IndexOfDef(&gun), 1);
    EXPECT_EQ(gun.flags1, uint32_t{WF_SCOPED});
    EXPECT_EQ(gun.flags2, uint32_t{WF2_INSET});
    // The weapon's own line brings the new class into being. New classes are numbered from 11 on.
    EXPECT_EQ(gun.ammoclass, 11);
    // The text asks for 0 rounds a shot, and 1 is stored.
    EXPECT_EQ(gun.ammo_per_shot, 1);
    // Heat is a percentage of 65536: 25 percent is 16384. Cooling is given per second and kept per
    // tick: 2 percent is 1310, and 1310 / 62 is 21.
    EXPECT_EQ(gun.heat_per_shot, 16384);
    EXPECT_EQ(gun.heat_cool, 21);
    // Positions are kept in 1/256: 1.5 * 256 = 384.
    EXPECT_EQ(gun.pos.position[2], 384);
    // The angle is worked out from the full 2^32. With the rounded degree, 350 * 11930464, it
    // would come out 249 lower.
    EXPECT_EQ(gun.pos.angles[2], static_cast<Angle>(4175662649u));   // a turn of 2^32 less ten degrees
    EXPECT_EQ(gun.pos, gun.pos_copy);
    EXPECT_EQ(gun.classrounds[6], 40);
    // Several charfilter lines add up, each with a bit of its own.
    EXPECT_EQ(gun.charfilter, 0x11u);
    EXPECT_EQ(gun.designation_time, 124);
    // The text gives the lower limit as a positive number, and the field holds it as a negative
    // angle.
    EXPECT_EQ(gun.targetpitchmin, -10 * 11930464);
    EXPECT_EQ(gun.fire_cycle, 6);
    EXPECT_EQ(gun.actions[WS_FIRE]->dup_count, 0);
    // Two parameters share one number. The 3 lies in the upper 16 bits; below it are the low 16
    // bits of 70000, 0x1170. What 70000 has beyond 16 bits is not added to the 3.
    EXPECT_EQ(gun.actions[WS_FIRE]->param, 0x00031170);
    EXPECT_EQ(gun.actions[WS_RECOIL]->delay, 0);
    // The text describes only fire and recoil. The parser has to fill in the other states, so that
    // each has an action with a function to call.
    for (int state = 0; state < WEAPON_STATES; ++state) {
        ASSERT_NE(gun.actions[static_cast<size_t>(state)], nullptr);
        EXPECT_NE(gun.actions[static_cast<size_t>(state)]->function, nullptr) << wpn_StateNames[state];
    }
}

TEST_F(Definitions, FaultyWeaponsAreNamedWithTheirLine) {
    struct {
        const char* line;
        const char* problem;
    } cases[] = {
        {"rank 65", "weapon.def: GUN in item rank with param 65: rank out of range, reset to zero (line 2)"},
        {"category -1", "in item category with param -1: category out of range, reset to zero (line 2)"},
        {"flags scopedd", "in item flags with param scopedd: unrecognized flag (line 2)"},
        {"clipsiez 30", "in item clipsiez: unknown keyword (line 2)"},
        {"round_type 5.57", "in item round_type with param 5.57: unknown round (line 2)"},
        {"classrounds pilot 3", "unrecognized character type"},
        {"pos 1 2 3", "in item pos: too few params (line 2)"},
        {"gfx1 nosuch.3di", "in item gfx1 with param nosuch.3di: load failed (line 2)"},
        {"crosshair nosuch.tga", "could not find file"},
        {"switchcategory 12", "category out of range"},
        {"scope_max_zero 60 100 100", "39 zeroing steps at most"},
        {"loadout_subclasses 254", "so many weapons cannot follow this one"},
        {"action shoot\nend", "in item action with param shoot: invalid action (line 2)"},
        {"action fire\nfunction jump\nend", "Couldn't find function (jump) for action (GUN_fire) (weapon.def, line 3)"},
        {"action fire\naction recoil\nend", "Error parsing action recoil: forgot an end (weapon.def, line 3)"},
        {"action fire\nanim anim_wpn_fire\nend", "Error, need to define a anim adm"},
        {"weapon OTHER", "weapon didn't have an end (line 2)"}};
    for (auto& [line, problem] : cases) {
        ProblemLog log;
        // Without this the GUN of the case before would still be in the table.
        wpn_ResetTable();
        wpn_ParseText("weapon GUN\n" + std::string(line) + "\nend\n");
        EXPECT_TRUE(log.Mentions(problem)) << problem << "\nbut: " << testing::PrintToString(log.Lines());
        const WeaponDef* gun = wpn_GetDefByName("GUN");
        ASSERT_NE(gun, nullptr) << line;
        EXPECT_NE(gun->actions[WS_IDLE], nullptr) << line;
        EXPECT_EQ(gun->rank, 0);
        // zero_count is itself the last index used in zero_table, so it has to stay below
        // ZERO_STEPS. A scope that asks for 60 steps must not get them.
        EXPECT_LT(gun->zero_count, ZERO_STEPS);
    }
}

// Both tables are given more than they hold. C0 becomes class 11, so C116 is 127, the last one,
// and C117 is refused. W0 becomes weapon 1, so W253 is 254, and W254 finds no room. Names that
// were refused are looked up as 0 and WEAPON_NONE.
TEST_F(Definitions, TheTableHoldsSoMuchAndNoMore) {
    ProblemLog log;
    std::string text;
    for (int i = 0; i < 130; ++i) text += "ammoclass_max_carry C" + std::to_string(i) + " 5\n";
    for (int i = 0; i < 256; ++i) text += "weapon W" + std::to_string(i) + "\nend\n";
    wpn_ParseText(text);
    EXPECT_EQ(ammoclass_FindByName("C116"), 127);
    EXPECT_EQ(ammoclass_FindByName("C117"), 0);
    EXPECT_TRUE(log.Mentions("with param C117: unrecognized ammo class"));
    EXPECT_EQ(wpn_FindByName("W253"), 254);
    EXPECT_EQ(wpn_FindByName("W254"), WEAPON_NONE);
    EXPECT_TRUE(log.Mentions("need more space in table"));
    EXPECT_EQ(wpn_FindByName("null"), WEAPON_NONE);
}

TEST_F(Definitions, AMissionSaysWhichWeaponsMayBeTaken) {
    wpn_ParseText("weapon WPN_RIFLE\r\nend\r\nweapon WPN_RIFLE_AP\r\nend\r\nweapon WPN_KNIFE\r\nend\r\n");
    uint8_t available[255];
    // Each entry is a name, a zero and one byte for the availability; an empty name ends the list.
    // The suffix s keeps the zeros inside the string, where a plain literal would end at the
    // first. The byte 0xFF comes out as 3, and a name that no weapon has is passed over.
    game_ApplyWeaponAvailability(available, nullptr, "WPN_KNIFE\0\xFFWPN_NOWHERE\0\0WPN_RIFLE\0\0\0"s);
    EXPECT_EQ(available[wpn_FindByName("WPN_KNIFE")], 3);
    EXPECT_EQ(available[wpn_FindByName("WPN_RIFLE")], 0);
    // Not in the list, so it gets 1. The 0 for WPN_RIFLE must not spread to a longer name that
    // begins alike.
    EXPECT_EQ(available[wpn_FindByName("WPN_RIFLE_AP")], 1);
}

// There are two checksums: the one for the table covers less than the one for a single definition.
// Fields that are filled in while the program runs belong to neither, or equal files would give
// unequal sums.
TEST_F(Definitions, ChecksumsTellWeaponsApart) {
    const char* text = "weapon GUN\n clipsize 30\n pos 1 2 3 0 0 0\nend\n";
    wpn_ParseText(text);
    uint32_t table = wpn_ComputeTableCrc(), gun = wpn_ComputeDefCrc(1);
    wpn_GetDef(1)->loadout_text = "Gewehr";   // what each program finds out by itself
    wpn_GetDef(1)->pickup_type = 9901;
    EXPECT_EQ(wpn_ComputeTableCrc(), table);
    EXPECT_EQ(wpn_ComputeDefCrc(1), gun);
    wpn_GetDef(1)->pos.position[0] = 9;   // a weapon's own affair, not the table's
    EXPECT_EQ(wpn_ComputeTableCrc(), table);
    EXPECT_NE(wpn_ComputeDefCrc(1), gun);
    wpn_GetDef(1)->clipsize = 31;
    EXPECT_NE(wpn_ComputeTableCrc(), table);
    // A number with no weapon behind it has the sum 0.
    EXPECT_EQ(wpn_ComputeDefCrc(200), 0u);
}

TEST_F(Definitions, DamagedFilesAreRead) {
    ProblemLog quiet;
    Bytes weapons = test_ReadSource("world/weapon.def"), ammo = test_ReadSource("world/ammo.def");
    // The view copies nothing and is not ended by a zero, so it is good only as long as the bytes
    // it was made from.
    auto view = [](const Bytes& b) { return std::string_view(reinterpret_cast<const char*>(b.data()), b.size()); };
    test_DamagedCopies(ammo, 40, 100, [&](const Bytes& copy) { ammo_ParseText(view(copy), "ammo.def"); });
    test_DamagedCopies(weapons, 40, 100, [&](const Bytes& copy) {
        // Each copy starts with an empty table; otherwise weapons would pile up from one copy to
        // the next.
        wpn_ResetTable();
        wpn_ParseText(view(copy));
        for (int id = 1; id < WEAPONS_MOST; ++id) {
            const WeaponDef* weapon = wpn_GetDef(id);
            // However damaged the text, a weapon that made it into the table must have its fire
            // action.
            ASSERT_TRUE(!weapon || weapon->actions[WS_FIRE]) << id;
        }
    });
}

TEST_F(Definitions, CharacterClassesOfTheStarterContent) {
    test_UseContent();
    ASSERT_TRUE(charattr_Load());
    float value = -1;
    EXPECT_TRUE(charattr_GetValue(5, CHAR_HP_BONUS, &value));
    EXPECT_FLOAT_EQ(value, 0.1f);
    EXPECT_TRUE(charattr_HasAttribute(5, CHARATTR_MEDIC));
    EXPECT_FALSE(charattr_HasAttribute(6, CHARATTR_MEDIC));
    EXPECT_FALSE(charattr_GetValue(12, CHAR_HP_BONUS, &value));
    // Class numbers wrap at 16: 17 - 16 = 1.
    EXPECT_TRUE(charattr_GetValue(17, CHAR_HP_BONUS, &value));   // class 1 again
    int number = 0;
    EXPECT_TRUE(charattr_GetIntValue(7, CHAR_RUN_MODIFIER, &number));
    EXPECT_EQ(number, -10);

    uint32_t crc = charattr_Crc(5, 77);
    // These flags switch off the medic's attribute and the bonus on health. Clearing them brings
    // back the same checksum, so the values themselves are kept and only hidden.
    charattr_UnpackRuleFlags(0x1003);
    EXPECT_EQ(charattr_PackRuleFlags(), 0x1003u);
    EXPECT_FALSE(charattr_HasAttribute(5, CHARATTR_MEDIC));
    EXPECT_FALSE(charattr_GetValue(5, CHAR_HP_BONUS, &value));
    charattr_UnpackRuleFlags(0);
    EXPECT_EQ(charattr_Crc(5, 77), crc);
    EXPECT_EQ(charattr_Crc(12, 77), 0u);
    Bytes source = test_ReadSource("world/charattr.def");
    std::string text(source.begin(), source.end());
    // Old and new text are both 11 characters long. If the content no longer has this entry, find
    // returns npos and replace throws.
    text.replace(text.find("HPBONUS 0.1"), 11, "HPBONUS 0.9");
    ASSERT_TRUE(file_Replace("charattr.def", text));
    {
        // The block limits DiskFirst to this one load, in which the changed copy on disk is to be
        // read.
        DiskFirst own;
        charattr_Load();
    }
    disk_Delete("charattr.def");
    EXPECT_NE(charattr_Crc(5, 77), crc) << "somebody has made medics stronger";

    charattr_UnpackRuleFlags(0x1000);   // of a server that the player leaves
    charattr_ApplyProfileSwitches();
    EXPECT_EQ(charattr_PackRuleFlags(), 0u);
}

TEST_F(Definitions, TheStarterWeaponsHaveNoFaults) {
    test_UseContent();
    mem_Init();
    animmap_Init();
    ProblemLog log;
    // Ammunition comes first, because a weapon's round_type is looked up by name among the rounds
    // already loaded.
    EXPECT_TRUE(ammo_LoadFile("ammo.def"));
    EXPECT_TRUE(wpn_LoadDefFile("weapon.def"));
    wpn_ResolveMissionRefs();
    EXPECT_TRUE(log.Lines().empty()) << testing::PrintToString(log.Lines());
    const WeaponDef* rifle = wpn_GetDefByName("WPN_M4AUTO");
    ASSERT_NE(rifle, nullptr);
    EXPECT_NE(rifle->gfx1, nullptr);
    EXPECT_NE(rifle->launch_userpoint, 0);
    // 148 ticks of 62 a second, counted in the game's 62.5, and one to end
    EXPECT_EQ(rifle->actions[WS_RELOAD]->delaystart, 150);
    EXPECT_NE(wpn_DescribeTable().find("WPN_M4AUTO"), std::string::npos);
    Bytes bytes = test_ReadSource("text/gametext.txt");
    std::string texts(bytes.begin(), bytes.end());
    for (int id = 1; id < WEAPONS_MOST; ++id) {
        const WeaponDef* weapon = wpn_GetDef(id);
        // Each weapon needs a line in the game's texts that begins with its name and a space. A
        // weapon added to the file without one fails here.
        EXPECT_TRUE(!weapon || texts.find("\n" + std::string(weapon->name) + " ") != texts.npos) << weapon->name;
    }
    // Weapons point to their models, so the table is emptied before the models are freed.
    wpn_ResetTable();
    animmap_Shutdown();
    modelgpm_FreeAll();
}
