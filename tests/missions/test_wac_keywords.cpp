// Every keyword, compiled and run in the starter mission, which has a few more things in it. Each case is a line that
// an author could type in the console, and what it has done to the world.
#include "audio/voices/radio.h"
#include "combat/player/player.h"
#include "combat/rounds/rounds.h"
#include "core/text/names.h"
#include "game/game.h"
#include "game/text/gametext.h"
#include "game/text/messages.h"
#include "hud/overlays/overlays.h"
#include "input/console/console.h"
#include "missions/events.h"
#include "missions/load/records.h"
#include "missions/wac/language/vocabulary.h"
#include "missions/wac/program.h"
#include "missions/wac/wac.h"
#include "render/faces/faces.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "support/game.h"
#include "support/missions/ownmission.h"
#include "world/env/daytime.h"
#include "world/models/animstates.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/fader.h"
#include "world/objects/mission/tables.h"
#include "world/objects/seats/seats.h"
#include "world/sim/soldier/hands.h"
#include "world/sim/soldier/person.h"
#include "worldrender/effects/weather/drops.h"
#include "worldrender/effects/weather/weather.h"
#include "worldrender/particles/particles.h"
#include <gtest/gtest.h>

namespace {

// Three soldiers in a row east of the player, looking along it; more of them for groups 4 to 8; a door in group 9;
// areas, a location and an effect marker where the player stands.
constexpr int GROUPS_OF_ONE[] = {4, 5, 6, 7, 8};

MissionObjectRecord Soldier(const MissionObjectRecord& player, int ssn, int metresEast, int group) {
    MissionObjectRecord record;
    record.type = 4501;
    record.ssn = ssn;
    record.team = 1;
    record.group = static_cast<int8_t>(group);
    record.position = player.position + FixedVec{metresEast * FIXED_ONE, 0, 0};
    record.heading = 90;
    record.flags = RECORD_BLIND;
    record.vision_range = 50;
    return record;
}

void AddFixture(MissionFile& mission) {
    MissionObjectRecord player;
    for (const MissionObjectRecord& record : mission.organics)
        if (record.type == TYPE_PLAYER_START) player = record;
    for (int i = 0; i < 3; ++i) mission.organics.push_back(Soldier(player, 50 + i, 6 + 4 * i, 3));
    for (int group : GROUPS_OF_ONE) mission.organics.push_back(Soldier(player, 60 + group, 20 + 2 * group, group));
    MissionObjectRecord marker;
    marker.type = TYPE_EFFECT_MARKER;
    marker.ssn = 90;
    marker.route_point = 7;   // its key
    marker.position = player.position + FixedVec{0, 30 * FIXED_ONE, 2 * FIXED_ONE};
    marker.heading = 0;
    std::string_view("Effect_CampFire").copy(marker.effect, sizeof marker.effect - 1);
    mission.markers.push_back(marker);
    for (MissionObjectRecord& house : mission.decorations)
        if (house.ssn == 200) house.group = 9;
    FixedVec p = player.position;
    Fixed reach = 4 * FIXED_ONE;
    mission.areas.push_back({5, p.x - reach, p.x + reach, p.y - reach, p.y + reach, 0, 0, 0});
    mission.areas.push_back(
        {6, p.x - reach, p.x + reach, p.y - reach, p.y + reach, p.z + reach, p.z + 2 * reach, AREA_HEIGHT});
    mission.header.area_count = static_cast<int16_t>(mission.areas.size());
    FixedVec box{reach, reach, reach};
    mission.zones.push_back({p - box, p + box, ZONE_LOCATION, 33, 0});
    MissionEvent event;   // without a condition: fires at once
    mission.events.events.push_back(event);
    mission.header.event_count = static_cast<int32_t>(mission.events.events.size());
}

DCB* Find(int ssn) { return dcb_FromHandle(wac_FindObjectBySsn(ssn)); }
PersonDcb& Man(int ssn) { return *dcb_AsPerson(Find(ssn)); }
int32_t V9() { return *wac_GetVariable(9); }
std::string Chat() { return hud_ChatLog.lines[1].text; }   // [0] is the console's "Wac OK"
std::string Log() { return hud_SystemLog.lines[0].text; }
bool Holds() { return V9() == 1; }
bool HoldsNot() { return V9() == 0; }

bool FallsOnThePlayer() {
    for (const Round& round : rounds_GetPool()) {
        FixedVec away = round.pose.position - player_Local->pose.position;
        bool above = away.z >= 30 * FIXED_ONE && away.z <= 40 * FIXED_ONE;
        if (round.active && above && std::max(std::abs(away.x), std::abs(away.y)) <= 25 * FIXED_ONE) return true;
    }
    return false;
}

struct KeywordCase {
    const char* line;
    bool (*holds)();
};

constexpr KeywordCase CASES[] = {
    // --- Triggers
    {"IF elapse 5 THEN V9 = 1 END", Holds},
    {"IF never THEN V9 = 1 END", Holds},
    {"IF 1 THEN END IF previous AND chain 0 THEN V9 = 1 END", Holds},
    {"V9 = past 0 - past 30000 + before 30000 + ontick ticks - 2", Holds},
    {"V9 = groupalive 4 - groupdead 4 + groupdead -1 + groupalive 64", Holds},
    {"V9 = dooropen 9", HoldsNot},
    {"V9 = SSNexists SSN_50 - SSNexists SSN_100 + SSNalive SSN_50", Holds},
    {"SSNHP SSN_100 300 V9 = SSNcritical SSN_100 + SSNwounded SSN_100 - 1", Holds},
    {"SSNHP SSN_100 1500 V9 = SSNcritical SSN_100 + SSNwounded SSN_100", HoldsNot},
    {"V9 = SSNnearSSN SSN_50 SSN_51 5M - SSNnearSSN SSN_50 SSN_52 5M", Holds},
    {"V9 = SSNlosSSN SSN_50 SSN_51 10 - SSNlosSSN SSN_50 SSN_51 3", Holds},
    {"V9 = SSNseesSSN SSN_50 SSN_51 10 - SSNseesSSN SSN_51 SSN_50 10", Holds},
    {"V9 = SSNLeadSSN2SSN SSN_51 SSN_50 SSN_52 2 - SSNLeadSSN2SSN SSN_51 SSN_50 SSN_52 6", Holds},
    {"V9 = SSNarea SSN_1 5 - SSNarea SSN_50 5 + area 5 - area 0", [] { return V9() == 2; }},
    {"V9 = SSNarea3D SSN_1 5 - SSNarea3D SSN_1 6 + area3D 5 - area3D 6", [] { return V9() == 2; }},
    {"V9 = SSNloc SSN_1 33 + location 33 + SSNloc SSN_50 0 + outside", [] { return V9() == 4; }},
    {"V9 = event 0 + event 9999 + event -1", Holds},
    {"V9 = SSNonSSN SSN_1 SSN_100 + SSNride SSN_100 + meride SSN_100 + meattached SSN_100 + medrive SSN_100 + "
     "meongun SSN_100",
     HoldsNot},
    {"V9 = waveready", Holds},
    {"V9 = pisgold + IsPSPallteam 3 + onptick 30000", HoldsNot},
    {"V9 = weaponfired 3 + weaponfired 99 + weaponfired -1", HoldsNot},
    {"V9 = squadevent 5 squadclear", HoldsNot},
    {"V9 = random 0 V9 = RND", [] { return V9() == 1; }},
    {"V9 = eq(2, 2) + ne(2, 3) + lt(1, 2) + gt(2, 1) + le(2, 2) + ge(2, 2) + true 7 + false 0 - false 7",
     [] { return V9() == 8; }},

    // --- Variables
    {"set V9 5 add V9 4 sub V9 2 inc V9 dec V9 dec V9 V8 = load 6 store V7",
     [] { return V9() == 6 && *wac_GetVariable(8) == 6 && *wac_GetVariable(7) == 6; }},
    {"IF [once] never THEN V9 = 1 END reset once V9 = once", HoldsNot},

    // --- People
    {"setaccuracy SSN_50 30 -20", [] { return Man(50).ai->hit_chance == 70 && Man(50).ai->second_hit_chance == 120; }},
    {"Gsetaccuracy 3 10 400", [] { return Man(52).ai->hit_chance == 90 && Man(52).ai->second_hit_chance == 0; }},
    {"SSNMin SSN_50 1 SSNMax SSN_50 2 SSNAtt SSN_50 3",
     [] {
         const MissionAiRecord& ai = *Man(50).ai;
         return ai.min_engage == 0x10000 && ai.max_engage == 0x20000 && ai.max_attack == 0x30000;
     }},
    {"GroupMin 3 4 GroupMax 3 5 GroupAtt 3 10F",
     [] {
         const MissionAiRecord& ai = *Man(51).ai;
         return ai.min_engage == 0x40000 && ai.max_engage == 0x50000 && ai.max_attack == 215010;
     }},
    {"SSNSpawn SSN_50 3 GroupSpawn 4 2", [] { return Man(50).spawn_count == 3 && Man(64).spawn_count == 2; }},
    {"SSNSpawn SSN_110 1", [] { return dcb_AsVehicle(Find(110))->respawns_left == 1; }},
    {"GroupHP 3 70 SSNHP SSN_51 60", [] { return Man(50).health == 70 && Man(51).health == 60; }},
    {"SSNHP SSN_50 50 V9 = SSNADDHP SSN_50 -5", [] { return Man(50).health == 45 && V9() == 0; }},
    {"V9 = SSNADDHP SSN_50 -1000", [] { return Man(50).health == 0 && V9() == 1; }},
    {"V9 = SSNADDHP SSN_50 1000", [] { return Man(50).health == dcb_GetMaxHealth(Find(50)) && V9() == 1; }},
    {"hideSSN SSN_52 disableSSN SSN_52 holdSSN SSN_52",
     [] { return (Man(52).flags & DCB_HIDDEN) && (Man(52).flags & DCB_DISABLED) && (Man(52).flags2 & DCB2_HOLD); }},
    {"unhideSSN SSN_52 enableSSN SSN_52 unholdSSN SSN_52",
     [] { return !(Man(52).flags & (DCB_HIDDEN | DCB_DISABLED)) && !(Man(52).flags2 & DCB2_HOLD); }},
    {"SSNanim SSN_52 sit", [] { return Man(52).forced_animation == ANIM_SIT; }},
    {"SSNanim SSN_52 ANIM_reset", [] { return Man(52).forced_animation == ANIM_RESET; }},
    {"ssnturn SSN_50 0", [] { return Man(50).turn_target == ANGLE_QUARTER; }},
    {"ssnguard SSN_50 1", [] { return (Man(50).flags & DCB_MOUNTED) != 0; }},
    {"ssnguard SSN_50 0", [] { return !(Man(50).flags & DCB_MOUNTED); }},
    {"ssnname SSN_50 STREPILOG_KEYINFO",
     [] {
         return std::string(Man(50).name) ==
                std::string(text_GetGameString("Epilog", "STREPILOG_KEYINFO")).substr(0, 31);
     }},
    {"ssnface SSN_50 happy face FACE_sad",   // people have faces once the program has shown a picture
     [] {
         const FaceInstance* face = face_Get(Man(50).face);
         return face ? face->forced == FACE_HAPPY : wac_Values.accumulator == 1;
     }},
    {"AddExp SSN_1 12", [] { return stats_GetCounter(&server_GetHostSlot()->stats, STAT_POINTS) >= 12; }},

    // --- Orders
    {"SSNtoWP SSN_50 1", [] { return Man(50).ai->route_mode == 1 && Man(50).ai->route == 1; }},
    {"GtoWP 4 2", [] { return Man(64).ai->route_mode == 1 && Man(64).ai->route == 2; }},
    {"ssn2ssn SSN_51 SSN_100 V9 = ssnuse SSN_51", [] { return Holds() && Man(51).mounted_on == Find(100); }},
    {"V9 = SSNonSSN SSN_51 SSN_100 + SSNride SSN_100", [] { return V9() >= 0; }},
    {"V9 = ssnrelease SSN_51", [] { return Holds() && !Man(51).mounted_on; }},
    {"V9 = ssnuse SSN_50 + ssnrelease SSN_50", HoldsNot},
    {"ssnpspd SSN_100 20 ssncspd SSN_100 30 dropflare SSN_100 dropflare SSN_50", [] { return true; }},
    {"opendoors 9", [] { return fader_Get(Find(200)->first_fader)->state == FADER_OPENING; }},
    {"closedoors 9", [] { return fader_Get(Find(200)->first_fader)->state == FADER_CLOSING; }},

    // --- Ends of people
    {"teleSSN SSN_52 7",
     [] { return Man(52).pose.yaw == Find(90)->pose.yaw && wac_IsNear(Find(52), Find(90), 0x80000); }},
    {"teleport 5 7", [] { return wac_IsNear(Find(65), Find(90), 0x80000); }},
    {"killSSN SSN_64 V9 = SSNdead SSN_64", Holds},
    {"kill 6 V9 = SSNdead SSN_66", Holds},
    {"removeSSN SSN_65", [] { return Find(65) == nullptr || !Find(65)->item; }},
    {"remove 7 V9 = SSNexists SSN_67", HoldsNot},
    {"Gkill emptygroup Gremove G_emptygroup", [] { return player_Local->health > 0; }},
    {"Gremove humans removeSSN SSN_1", [] { return player_Local && player_Local->item; }},

    // --- Effects
    {"ammo2tgt frag 7", [] { return rounds_CountActive() > 0; }},
    {"ammoarea AMMO_frag 5", [] { return rounds_CountActive() >= 2; }},
    {"ammorain frag", FallsOnThePlayer},
    {"ammo2ssn frag SSN_100 SSN_50", [] { return rounds_CountActive() >= 1; }},
    {"targetfx 7", [] { return ptl_IsEffectLive(Find(90)->effect); }},
    {"V9 = fx2tgt Effect_CampFire 7 + fx2tgt Effect_CampFire 999 fxrain FX_Effect_CampFire", Holds},
    {"V9 = sound2tgt HITTONE 7 + sound2tgt HITTONE 999 SS2SSN SS_HITTONE SSN_50 sound HITTONE 1 90", Holds},
    {"V9 = wave \"radio_open.wav\" + waveready", HoldsNot},
    {"wave \"missing.wav\" V9 = waveready", Holds},   // and has ended the one before
    {"V9 = SSNwave SSN_50 \"radio_open.wav\" 40", [] { return Holds() && radio_State.speaker == Find(50); }},
    {"V9 = SSNradio SSN_50 \"radio_open.wav\"", [] { return Holds() && radio_State.speaker == player_Local; }},
    {"V9 = wave \"../secret.wav\" + pwave \"\"", [] { return V9() == 2; }},
    {"V9 = music 3 + win 99", [] { return V9() == 1 && !game_Session.game_over; }},   // no music plays here
    {"flash farflash quake 5",
     [] { return envState.nearStrikeTicks == 16 && envState.farStrikeTicks == 32 && envState.tremorTicks == 30; }},
    {"quake 0 blockfire 3 1 blockfire 99 1", [] { return player_State.blocked_categories == 8; }},
    {"blockfire 3 0", [] { return player_State.blocked_categories == 0; }},

    // --- Texts
    {"text \"a line\"", [] { return Log() == "a line"; }},
    {"ptext \"for you\"", [] { return Log() == "for you"; }},
    {"text# \"count\" 5", [] { return Log() == "count 5"; }},
    {"consol \"a word\"", [] { return Chat() == "a word"; }},
    {"pconsol \"for you\"", [] { return Chat() == "for you"; }},
    {"consol# \"count\" -6", [] { return Chat() == "count -6"; }},
    {"forceanim idle", [] { return Chat() == "force anim_idle" && sim_ForcedAnimation == ANIM_IDLE; }},
    {"forceanim reset", [] { return Chat() == "force anim OFF" && !sim_ForcedAnimation; }},
    {"anim sit", [] { return player_Local->forced_animation == ANIM_SIT; }},
    {"anim reset", [] { return player_Local->forced_animation == 0; }},
    {"Help", [] { return Chat() == "Current events.xml file saved"; }},

    // --- Light and weather
    {"TOD 1:30 V9 = CurTOD", [] { return envState.clock == 90 * 279620; }},
    {"TOD 12", [] { return envState.clock == 720 * 279620; }},
    {"colorfade 2 sun 1 2 3 sky 4 5 6",
     [] { return envState.Sun.target == 0x10203 && envState.Sky.target == 0x40506; }},
    {"ground 1 0 0 floor 2 0 0 ceiling 3 0 0 cloud 4 0 0 gain 5 0 0",
     [] {
         return envState.Ground.target == 0x10000 && envState.Floor.target == 0x20000 &&
                envState.Ceiling.target == 0x30000 && envState.Cloud.target == 0x40000 &&
                envState.Gain.target == 0x50000;
     }},
    {"fogcolor 1 0 0 fog 2 0 0", [] { return envState.Fog.target == 0x20000; }},
    {"skyfogcolor 1 0 0 skyfog 2 0 0 crash 3 0 0 9", [] { return envState.SkyFog.target == 0x30000; }},
    {"lightning 9 8 7 skyspeed 2 skyheight 5 fov 60",
     [] {
         return envState.lightningColour == 0x90807 && envState.SkySpeed.target == 2048 &&
                envState.SkyHeight.target == 5 && envState.FOV.target == 60 * FIXED_ONE;
     }},
    {"fov 75 fogtype 1 fogdist 500 rain 50 10",
     [] {
         return envState.fogType == 1 && envState.FogDist.target == 500 * FIXED_ONE &&
                envState.Rain.target == FIXED_ONE / 2 && weather_State.kind == WEATHER_RAIN;
     }},
    {"snow 400 0 movefog 0 5 overcast 25 1 sunfade 30 1",
     [] {
         return envState.Rain.target == FIXED_ONE && weather_State.kind == WEATHER_SNOW &&
                envState.FogDist.target == 2 * FIXED_ONE && envState.Overcast.target == FIXED_ONE / 4 &&
                envState.SunFade.target == 30 * FIXED_ONE;
     }},
    {"snow 0 0 overcast 0 0 wind = 20", [] { return weather_GetWindSpeed() == 20; }},

    // --- System variables that others read
    {"fallmps = 9 breathtime = 7 accuracyspread = 20 seatbelt = 1 autogain = 0",
     [] {
         return sim_FallSpeedLimit == 9 && server_State.breath_limit == 7 && sim_AimSpread == 20 && dcb_SeatBelt == 1 &&
                env_AutoGain == 0;
     }},

    // --- The player, and the end
    {"tele SSN_100 V9 = meride SSN_100 + SSNonSSN SSN_1 SSN_100 + SSNride SSN_100",
     [] { return V9() == 3 && player_Local->health == 20000; }},
    {"fall", [] { return player_Local->pose.position.z > 500 * FIXED_ONE; }},
    {"lose 2 win 9", [] { return !game_Session.game_over; }},
    {"lose 0 V9 = GameOver + WinVar",
     [] {
         return game_Session.game_over && game_Session.winner == 2 && V9() == 0 &&
                overlay_GetFailureText() == text_GetGameString("Misc", "STRMISC_KILLEDGREEN");
     }},
    {"V9 = GameOver + LoseVar - WinVar", [] { return V9() == 2; }},
};

}   // namespace

TEST(ScriptKeywords, EachDoesToTheWorldWhatItSays) {
    OwnMission mission(AddFixture);
    PlayedOwnMission game;
    ASSERT_TRUE(game.ok);
    game.Play(10);
    for (const KeywordCase& test : CASES) {
        wac_State.fired = {};   // the console's IFs share their numbers
        wac_State.last_fire = {};
        wac_State.v = {};
        console_ExecuteLine(std::string("wac ") + test.line);
        EXPECT_EQ(wac_GetError(), "") << test.line;
        EXPECT_TRUE(test.holds()) << test.line << "\nV9 is " << V9();
    }
    for (const char* file : {"help.wac", "events.xml"}) std::filesystem::remove(file);
}

// So that a new keyword gets a case.
TEST(ScriptKeywords, EachHasACase) {
    std::string all;
    for (const KeywordCase& test : CASES) all += std::string(" ") + test.line;
    for (char& c : all)
        if (c == '(') c = ' ';
    for (const WacKeyword& keyword : wac_Keywords())
        EXPECT_NE((all + " ").find(std::string(" ") + keyword.name + " "), all.npos) << keyword.name;
}
