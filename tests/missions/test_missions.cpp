// Mission files in both forms, and what is made of them.
#include "../world/world.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/defs/weapondef.h"
#include "core/bytes/crc.h"
#include "core/files/files.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "missions/load/bms.h"
#include "missions/load/create.h"
#include "missions/load/markup.h"
#include "missions/rating.h"
#include "missions/report.h"
#include "missions/wac/program.h"
#include "net/client/talk/console.h"
#include "support/game.h"
#include "world/env/environment.h"
#include "world/objects/mission/fader.h"
#include "world/terrain/data/description.h"
#include "world/terrain/data/tiledata.h"
#include "world/terrain/ground.h"
#include "world/terrain/terrain.h"
#include <cstring>
#include <numeric>
#include <zlib.h>

using Missions = WorldTest;
using namespace std::string_literals;

static Bytes BytesOf(std::string_view text) { return {text.begin(), text.end()}; }

static bool LoadBms(const Bytes& data) {
    EXPECT_TRUE(file_Replace("test.bms", data));
    return mission_LoadBms("test.bms", true);
}

static int LoadMarkup(const Bytes& text, const char* name = "test.npj") {
    EXPECT_TRUE(file_Replace(name, text));
    return missionxml_Load(name, true);
}
static int LoadMarkup(const std::string& elements) {
    return LoadMarkup(BytesOf("<KELP_PROJECT>" + elements + "</KELP_PROJECT>"));
}

static MissionObjectRecord Record(int type, int ssn = 0) {
    MissionObjectRecord record;
    record.type = type;
    record.ssn = ssn;
    return record;
}

// --- The same mission, both ways

// Whatever a mission can say about an object.
static std::string Everything(const DCB& object) {
    if (!object.item) return "free";
    auto pose = [](const FixedPose& p) {
        return text_Format("(%i %i %i) %i %i %i", p.position.x, p.position.y, p.position.z, p.yaw, p.pitch, p.roll);
    };
    std::string out =
        text_Format("%s %s size %i flags %X %X ssn %i \"%s\" %i", object.item->name, pose(object.pose).c_str(),
                    object.size, object.flags, object.flags2, object.ssn, object.name, object.name_number);
    out += text_Format(" groups %i %i %i team %i %i zone %i %i %i", object.mission_group, object.group,
                       object.group_member, object.team, object.budget_team, object.zone, object.zone_radius,
                       object.spawn_active);
    out += text_Format(" think %i health %i fader %i parent %X", object.think, object.health, object.first_fader,
                       dcb_HandleOf(object.parent));
    if (const MarkerDcb* m = dcb_AsMarker(&object))
        out += text_Format(" wait %i %i %i effect %s %i", m->wait, m->waypoint_value, m->completing_event,
                           m->effect_name, m->effect_key);
    if (const MissionAiRecord* ai = object.ai) {
        out += text_Format(" ai %X %i %i %i %i", ai->flags, ai->hit_chance, ai->second_hit_chance, ai->accuracy,
                           ai->second_accuracy);
        out += text_Format(" ranges %i %i %i times %i %i", ai->vision, ai->max_attack, ai->hearing, ai->respawn_time,
                           ai->fire_timer);
        out += text_Format(" route %i %i %i profile %.16s", ai->route_mode, ai->route, ai->route_point, ai->profile);
    }
    return out;
}

static std::vector<std::string> WholeWorld() {
    std::vector<std::string> lines;
    for (int pool = 0; pool < POOLS; ++pool)
        for (int i = 0; i < dcb_GetCount(pool); ++i)
            lines.push_back(text_Format("%i.%i ", pool, i) + Everything(*dcb_GetObject(pool, i)));
    for (const MissionRoute& route : mission_Routes)
        for (uint32_t i = 0; i < route.count; ++i)
            lines.push_back(text_Format("route %X %u", route.flags, route.points[i]));
    lines.push_back(text_Format("%s %s %s %X", mission_Header.name, mission_Header.terrain, mission_Header.environment,
                                mission_Header.map_flags));
    return lines;
}

TEST_F(Missions, StarterMissionIsTheSameInBothForms) {
    test_UseContent();
    ammo_LoadFile("ammo.def");
    wpn_ResetTable();
    wpn_LoadDefFile("weapon.def");   // for the mounted gun
    ProblemLog problems;
    ASSERT_EQ(missionxml_Load("island.npj", false), 0);
    ASSERT_TRUE(polytrn_LoadDescription(mission_Header.terrain, mission_Header.environment));
    polytrn_Start(0, "island", true);
    missionxml_PlaceObjects();
    for (const DCB& guard : dcb_People()) EXPECT_GT(guard.pose.position.z, envState.waterLevel) << guard.ssn;
    polytrn_Free();
    mission_SetupAllObjects();
    std::vector<std::string> markup = WholeWorld();

    ASSERT_TRUE(mission_LoadBms("island.bms", false));
    missionxml_PlaceObjects();   // nothing: this mission has no heights above ground
    mission_SetupAllObjects();
    std::vector<std::string> binary = WholeWorld();

    ASSERT_EQ(binary.size(), markup.size());
    for (size_t i = 0; i < binary.size(); ++i) EXPECT_EQ(binary[i], markup[i]);
    EXPECT_EQ(problems.Lines(), std::vector<std::string>());
    EXPECT_EQ(dcb_GetCount(POOL_PEOPLE), 15);      // the player, two comrades and the guards
    EXPECT_EQ(dcb_FindBySsn(1)->item->id, 5007);   // the player's start became the class that was chosen
    EXPECT_EQ(mission_GetRoutePoint(1, 2)->ssn, 302);
    DCB* house = dcb_FindBySsn(200);
    house->on_event(house, EVENT_DOOR_OPEN, 0);
    for (int i = 0; i < 62; ++i) fader_Tick();
    EXPECT_TRUE(obj_IsDoorOpen(house));
    wpn_ResetTable();
    ammo_FreeAll();
}

static std::string PlayAndDescribe(const char* mission) {
    PlayedGame game(mission, 0, 0);
    game.Play(120);
    return mission_Describe() + text_Format("clock %i", envState.clock);
}

TEST(RunningMission, IsTheSameInBothForms) {
    std::string binary = PlayAndDescribe("island.bms");
    EXPECT_NE(binary.find("Island guard"), binary.npos);
    EXPECT_EQ(binary, PlayAndDescribe("island.npj"));
}

// --- Binary missions

static MissionFile SmallMission() {
    MissionFile m;
    std::snprintf(m.header.name, sizeof m.header.name, "Test");
    m.header.map_flags = MAP_DM | MAP_TDM;
    m.weapons = "WPN_KNIFE\0"
                "1\0"
                "2\0"
                "3\0\0"s;
    m.available = "WPN_KNIFE\0\x01\0"s;
    m.items = {Record(5401, 1), Record(5401, 2), Record(5401, 3)};
    m.decorations = {Record(2101, 4)};
    m.markers = {Record(6005, 5)};
    m.organics = {Record(4501, 6)};
    m.organics[0].heading = 0;
    m.routes[3] = {0, 1, {0}};
    m.groups[2].designer_values[2] = 9;
    m.areas = {{5, 0, 100, 0, 100, 0, 0, 0}, {6, 0, 0, 0, 100, 0, 0, 0}};
    m.events.events = {{EVENT_REPEAT, 0, 0, 0, 1000, 0, 0, 0, 3, 1}, {0, 7, 90, 0, 0, 0, 0, 0, 200, 200}};
    m.events.triggers = {{0, 1, 10, 2, 5, 0}, {0, 7, 37, 6, 0, 0}, {0, 2, 10, 2, 99, 0}};
    m.events.actions = {{0, 12, 1, 5, 33, 0, 0, 0}};
    m.zones = {{{10, 0, 0}, {0, 5, 5}, ZONE_HEALTH, -5, 0}};
    return m;
}

TEST_F(Missions, BinaryMissionFillsTheTables) {
    ProblemLog problems;
    MissionFile mission = SmallMission();
    mission.items[1].type = 4711;
    ASSERT_TRUE(LoadBms(bms_Write(mission)));
    EXPECT_EQ(problems.Lines(),
              (std::vector<std::string>{"mission: events that name conditions or actions beyond the last: 1",
                                        "mission: conditions and actions whose area is missing or empty: 2",
                                        "test.bms: no item has the type 4711; 1 object is left out"}));
    EXPECT_STREQ(mission_Header.name, "Test");
    EXPECT_EQ(mission_GameTypeIndex(mission_Header.map_flags), 11);
    EXPECT_EQ(dcb_GetCount(POOL_MOVING), 3);
    EXPECT_EQ(dcb_GetObject(POOL_MOVING, 1)->item_index, 0);   // its place stays: routes name markers by place
    EXPECT_EQ(dcb_GetObject(POOL_MOVING, 2)->ssn, 3);
    EXPECT_EQ(dcb_GetObject(POOL_PEOPLE, 0)->pose.yaw, ANGLE_QUARTER);
    EXPECT_EQ(dcb_GetObject(POOL_STATIC, 0)->pose.yaw, 0);
    EXPECT_EQ(mission_Routes[3].flags, ROUTE_ENDS);
    EXPECT_EQ(mission_Groups[2].designer_values[2], 9);
    EXPECT_EQ(mission_Zones[0].low, (FixedVec{0, 0, 0}));
    EXPECT_EQ(mission_Zones[0].high, (FixedVec{10, 5, 5}));

    // Areas by place; conditions on a missing or empty one never hold.
    EXPECT_EQ(evt_Block.triggers[0].b, 0);
    EXPECT_EQ(evt_Block.triggers[1].type, 0);
    EXPECT_EQ(evt_Block.triggers[2].type, 0);
    EXPECT_EQ(evt_Block.actions[0].d, 100);
    EXPECT_EQ(evt_Block.actions[0].b, 33);
    EXPECT_EQ(evt_Block.events[0].trigger_count, 3);
    EXPECT_EQ(evt_Block.events[1].trigger_count, 0);   // it named what the tables do not have
    EXPECT_EQ(evt_Block.events[1].action_count, 0);
}

TEST_F(Missions, WrittenMissionReadsBackToTheSame) {
    Bytes first = bms_Write(SmallMission());
    MissionFile again;
    ASSERT_TRUE(bms_Read(first, "test.bms", &again));
    again.zones = SmallMission().zones;   // their corners were put in order,
    again.routes[3].flags = 0;            // and the single point marked
    EXPECT_EQ(bms_Write(again), first);
}

// Reader and writer share their offsets. Here every byte holds its own, so a field tells where it was read.
TEST_F(Missions, AnObjectsFieldsLieWhereFilesHaveThem) {
    Bytes data(OBJECT_SIZE);
    std::iota(data.begin(), data.end(), uint8_t{0});
    ByteReader file(data);
    MissionObjectRecord r;
    mission_ReadObject(&file, &r);
    auto lies = [&data](const auto& field, size_t offset, size_t size) {
        EXPECT_EQ(sizeof field, size) << offset;
        EXPECT_EQ(std::memcmp(&field, &data[offset], sizeof field), 0) << offset;
    };
    lies(r.type, 0, 4);
    lies(r.name_id, 4, 4);
    lies(r.ssn, 8, 4);
    lies(r.flags, 12, 4);
    lies(r.position, 16, 12);
    lies(r.radius, 28, 4);
    lies(r.accuracy, 32, 4);
    lies(r.second_accuracy, 36, 4);
    lies(r.hearing, 40, 4);
    lies(r.vision_range, 44, 4);
    lies(r.route_point, 48, 4);
    lies(r.second_miss_chance, 52, 2);
    lies(r.miss_chance, 54, 2);
    lies(r.heading, 56, 2);
    lies(r.pitch, 58, 2);
    lies(r.roll, 60, 2);
    lies(r.respawn, 62, 2);
    lies(r.search_timer, 64, 2);
    lies(r.fire_timer, 66, 2);
    lies(r.completing_event, 68, 2);
    lies(r.alert, 72, 1);
    lies(r.team, 73, 1);
    lies(r.most_players, 74, 1);
    lies(r.least_players, 75, 1);
    lies(r.designer_setting, 76, 1);
    lies(r.soldier_setting, 77, 1);
    lies(r.group, 78, 1);
    lies(r.route, 79, 1);
    lies(r.angle, 80, 1);
    lies(r.designer_value, 81, 1);
    lies(r.reaction_timer, 92, 4);
    lies(r.text_id, 96, 4);
    lies(r.waypoint_value, 100, 4);
    lies(r.profile, 112, 8);
    lies(r.effect, 120, 31);
    lies(r.object_set, 153, 1);
    lies(r.designer_byte1, 154, 1);
    lies(r.spawn_group, 155, 1);
    lies(r.max_attack, 156, 4);
    lies(r.linked, 160, 4);
    lies(r.designer_byte2, 164, 1);
    lies(r.team_budget, 165, 1);
}

TEST_F(Missions, OnlyMissionsAreAccepted) {
    Bytes good = bms_Write(SmallMission());
    struct Case {
        size_t offset;
        uint8_t value;
    };
    for (Case c : {Case{0, 'X'}, Case{3, 18}, Case{3, 0x80}, Case{167, 0x80}}) {   // the last: a negative count
        ASSERT_TRUE(LoadBms(good));
        Bytes bad = good;
        bad[c.offset] = c.value;
        ProblemLog problems;
        EXPECT_FALSE(LoadBms(bad)) << c.offset;
        EXPECT_TRUE(problems.Mentions("test.bms: "));
        EXPECT_STREQ(mission_Header.name, "Test");   // the world is as it was
        EXPECT_EQ(dcb_GetCount(POOL_MOVING), 3);
    }
    EXPECT_FALSE(mission_LoadBms("missing.bms", true));
    MissionListEntry entry;
    EXPECT_FALSE(mission_ReadListEntry("missing.bms", &entry));

    MissionHeader header;
    test_UseContent();
    DiskFirst beside(true);
    EXPECT_TRUE(mission_ReadListEntry("test.bms", &entry));
    EXPECT_FALSE(mission_ReadListHeader("test.bms", &header)) << "a host's list has the game's own";
    EXPECT_TRUE(mission_ReadListHeader("tarn1.bms", &header));
    EXPECT_STREQ(header.name, "1. First Light");
}

TEST_F(Missions, SurplusIsReadAndDropped) {
    MissionFile m = SmallMission();
    m.organics.assign(300, Record(4501));
    m.routes[1].count = 1000000;
    std::fill(m.routes[1].points + 1, std::end(m.routes[1].points), 800u);
    ProblemLog problems;
    ASSERT_TRUE(LoadBms(bms_Write(m)));
    EXPECT_TRUE(problems.Mentions("Too many organics 300 (max is 256)"));
    EXPECT_TRUE(problems.Mentions("route 1: 31 of its markers are not there"));
    EXPECT_TRUE(problems.Mentions("route 1 has 1000000 points (max is 32)"));
    EXPECT_EQ(dcb_GetCount(POOL_PEOPLE), 256);
    EXPECT_EQ(mission_Groups[2].designer_values[2], 9);   // what follows is still in its place
    EXPECT_EQ(evt_Block.events.size(), 2u);
}

TEST_F(Missions, HalfAFileGivesWhatIsThere) {
    Bytes data = bms_Write(SmallMission());
    data.resize(HEADER_SIZE + 40 + 2 * OBJECT_SIZE + 5);
    ProblemLog problems;
    EXPECT_TRUE(LoadBms(data));
    EXPECT_TRUE(problems.Mentions("ends too early"));
    EXPECT_EQ(dcb_GetObject(POOL_MOVING, 0)->ssn, 1);
    EXPECT_EQ(dcb_GetCount(POOL_PEOPLE), 0);
}

TEST_F(Missions, DamagedBinaryMissionsAreHarmless) {
    ProblemLog problems;
    MissionFile m = SmallMission();
    // Only the blocks with contents, so that the changes hit them.
    test_DamagedCopies(bms_Write(m), 60, 1500, [](const Bytes& copy) {
        MissionFile file;
        if (!bms_Read(copy, "test.bms", &file)) return;
        bms_Build(file, "test.bms");
        mission_SetupAllObjects();
        mission_Describe();
        mission_CountGroupMembers();
        for (int route = 0; route < MISSION_ROUTES; ++route) mission_GetRoutePoint(route, 31);
    });
}

TEST_F(Missions, ThePlayerIsAskedAboutSurplus) {
    ProblemLog boxes;   // without a window a box is a line in the log
    MissionFile m = SmallMission();
    m.organics.assign(300, Record(4501));
    m.items.assign(1201, Record(5401));
    ASSERT_TRUE(file_Replace("test.bms", bms_Write(m)));
    EXPECT_TRUE(mission_CheckBmsHeader("test.bms", true));
    EXPECT_EQ(boxes.Lines(), (std::vector<std::string>{"Error: Too many items 1201 (max is 1200)",
                                                       "Error: Too many organics 300 (max is 256)"}));
}

TEST_F(Missions, StampIsTheFilesChecksum) {
    test_UseContent();
    Bytes data;
    ASSERT_TRUE(file_ReadAll("island.bms", &data));
    EXPECT_TRUE(mission_CheckBmsHeader("island.bms", false));
    EXPECT_EQ(mission_GetStamp(), crc_Compute(data.data(), data.size()));
    EXPECT_FALSE(mission_CheckBmsHeader("missing.bms", false));
    EXPECT_EQ(mission_GetStamp(), NO_STAMP);
}

TEST_F(Missions, WeaponListsGetTheirFourthText) {
    struct Case {
        std::string list, normal;
    };
    const Case cases[] = {
        {""s, ""s},
        {"A\0"
         "1\0"
         "2\0\0"s,
         "A\0"
         "1\0"
         "2\0-1\0\0"s},
        {"A\0"
         "1\0"
         "2\0B\0"
         "3\0"
         "4\0"
         "5\0\0"s,
         "A\0"
         "1\0"
         "2\0-1\0B\0"
         "3\0"
         "4\0"
         "5\0\0"s},
        {"A\0"
         "1\0"
         "2\0"
         "0\0\0"s,
         "A\0"
         "1\0"
         "2\0"
         "0\0\0"s},
        {"A\0"
         "1\0"
         "2\0-B\0"
         "3\0"
         "4\0\0"s,
         "A\0"
         "1\0"
         "2\0-1\0-B\0"
         "3\0"
         "4\0-1\0\0"s},
        {"A"s, "A\0\0\0-1\0\0"s},
    };
    for (const Case& c : cases) EXPECT_EQ(mission_NormaliseWeaponList(c.list), c.normal);
    EXPECT_LE(mission_NormaliseWeaponList(std::string(4000, 'x')).size(), WEAPON_LIST_MOST);
}

TEST_F(Missions, LoadoutKeepsWhatThePlayerMayHave) {
    std::string& given = game_Start.loadout;
    wpn_ResetTable();
    wpn_ParseText("weapon WPN_RIFLE\nend\n");
    MissionFile m = SmallMission();
    m.weapons = "WPN_GUN\0"
                "1\0"
                "2\0"
                "3\0WPN_RIFLE\0"
                "4\0"
                "5\0"
                "6\0\0"s;
    ASSERT_TRUE(LoadBms(bms_Write(m)));
    EXPECT_EQ(given, "WPN_RIFLE\0"
                     "4\0"
                     "5\0"
                     "6\0\0"s);
    m.weapons = "WPN_GUN\0"
                "1\0"
                "2\0"
                "3\0\0"s;
    ASSERT_TRUE(LoadBms(bms_Write(m)));
    EXPECT_EQ(given, "WPN_KNIFE\0-1\0-1\0-1\0\0"s);
    given = "untouched";
    game_Role.network_game = true;
    ASSERT_TRUE(LoadBms(bms_Write(m)));
    EXPECT_EQ(given, "untouched");
    given.clear();
    wpn_ResetTable();
}

TEST_F(Missions, AnImpossibleLengthCostsOnlyItsList) {
    Bytes data = bms_Write(SmallMission());
    data[578] = data[579] = 0xFF;   // the weapon list has -1 bytes
    data.erase(data.begin() + HEADER_SIZE, data.begin() + HEADER_SIZE + 17);
    ProblemLog problems;
    ASSERT_TRUE(LoadBms(data));
    EXPECT_TRUE(problems.Mentions("its weapon lists are damaged"));
    EXPECT_EQ(dcb_GetObject(POOL_PEOPLE, 0)->ssn, 6);
}

// --- Which objects a game has

TEST_F(Missions, GamesChooseTheirObjects) {
    struct Case {
        uint32_t flags;
        int team, players, teams, gameType;
        bool network, there;
    };
    const Case cases[] = {
        {0, 0, 1, 2, 0x10020, false, true},
        {RECORD_FROM_PLAYERS, 0, 16, 2, 0, false, false},
        {RECORD_FROM_PLAYERS, 0, 8, 2, 0, true, true},
        {RECORD_FROM_PLAYERS, 0, 7, 2, 0, true, false},
        {RECORD_TO_PLAYERS, 0, 33, 2, 0, true, false},
        {RECORD_TO_PLAYERS, 0, 33, 2, 0, false, true},
        {RECORD_NOT_NETWORK, 0, 16, 2, 0, true, false},
        {RECORD_ONLY_NETWORK, 0, 1, 2, 0x10020, false, false},
        {0, 3, 16, 2, 0x10000, true, false},
        {0, 3, 16, 4, 0x10000, true, true},
    };
    for (const Case& c : cases) {
        game_Role.network_game = c.network;
        game_Start.player_limit = c.players;
        game_Start.game_type = c.gameType;
        game_Match.mp_numteams = c.teams;
        MissionObjectRecord record = Record(5401);
        record.flags = c.flags;
        record.team = static_cast<uint8_t>(c.team);
        record.least_players = 8;
        record.most_players = 32;
        EXPECT_EQ(mission_CreateObject(dcb_GetObject(POOL_MOVING, 0), record, false), c.there) << &c - cases;
    }
    game_Start.player_limit = 1;
    game_Start.game_type = 0x10020;
    game_Match.mp_numteams = 2;
}

// "enable_ai" is the host's choice, and co-operative games need their enemies.
TEST_F(Missions, AHostMayLeaveComputerSoldiersOut) {
    const struct {
        bool network, host;
        int gameType;
        bool there;
    } cases[] = {
        {true, true, GAMETYPE_TDM, false},
        {true, true, GAMETYPE_COOP, true},
        {true, false, GAMETYPE_TDM, true},
        {false, true, GAMETYPE_SINGLE, true},
    };
    cfg_Settings.enable_ai = 0;
    for (const auto& c : cases) {
        game_Role.network_game = c.network;
        game_Role.host = c.host;
        game_Start.game_type = c.gameType;
        EXPECT_EQ(mission_CreateObject(dcb_GetObject(POOL_PEOPLE, 0), Record(5008), false), c.there) << &c - cases;
    }
    cfg_Settings.enable_ai = 1;
    game_Start.game_type = GAMETYPE_SINGLE;
}

TEST_F(Missions, WaypointsAreNamedByTheirText) {
    MissionObjectRecord record = Record(TYPE_WAYPOINT);
    record.linked = 7;
    record.text_id = 12;
    MissionObjectRecord crate = Record(5401);
    crate.linked = 7;
    ASSERT_TRUE(mission_CreateObject(dcb_GetObject(POOL_MARKERS, 0), record, false));
    ASSERT_TRUE(mission_CreateObject(dcb_GetObject(POOL_MOVING, 0), crate, false));
    EXPECT_EQ(dcb_GetObject(POOL_MARKERS, 0)->name_number, 12);
    EXPECT_EQ(dcb_GetObject(POOL_MOVING, 0)->name_number, 7);
}

// Whoever comes near reaches a waypoint, unless it waits for an event. Other makers write -1 where there is none.
TEST_F(Missions, OnlyWaypointsThatAnEventCompletesAreReachedByNothingElse) {
    const struct {
        int radius;
        int16_t event;
        Fixed size;
    } cases[] = {{0, 3, 0}, {0, 0, FIXED_ONE / 2}, {0, -1, FIXED_ONE / 2}, {8, 3, 8 * FIXED_ONE}};
    for (const auto& c : cases) {
        MissionObjectRecord record = Record(TYPE_WAYPOINT);
        record.radius = c.radius;
        record.completing_event = c.event;
        ASSERT_TRUE(mission_CreateObject(dcb_GetObject(POOL_MARKERS, 0), record, false));
        const MarkerDcb* waypoint = dcb_AsMarker(dcb_GetObject(POOL_MARKERS, 0));
        EXPECT_EQ(waypoint->size, c.size) << c.radius << " " << c.event;
        EXPECT_EQ(waypoint->completing_event, std::max<int>(c.event, 0)) << "the report on a mission names it";
    }
}

TEST_F(Missions, ObjectsStayInPoolsThatFitThem) {
    ProblemLog problems;
    EXPECT_FALSE(mission_CreateObject(dcb_GetObject(POOL_STATIC, 0), Record(1201), false));
    EXPECT_FALSE(mission_CreateObject(dcb_GetObject(POOL_PEOPLE, 0), Record(5401), false));
    EXPECT_FALSE(mission_CreateObject(dcb_GetObject(POOL_MOVING, 0), Record(TYPE_PLAYER_START), false));
    MissionObjectRecord hover = Record(2101);
    hover.flags = RECORD_HOVER;   // of a house
    EXPECT_TRUE(mission_CreateObject(dcb_GetObject(POOL_STATIC, 0), hover, false));
}

TEST_F(Missions, TrucksBringTheirGuns) {
    test_LoadItems("begin Gun\nid 70\ntype 6\nattrib: EWeap\nattach 70\nend\n"
                   "begin Carrier\nid 71\nlike 1201\nattach 70 HOOK\nattach 70\nend\n");
    MissionFile m;
    m.items = {Record(71, 9)};
    ASSERT_TRUE(LoadBms(bms_Write(m)));
    ASSERT_EQ(dcb_GetCount(POOL_MOVING), 3);
    const DCB* gun = dcb_GetObject(POOL_MOVING, 2);
    EXPECT_EQ(gun->parent, dcb_GetObject(POOL_MOVING, 0));
    EXPECT_EQ(gun->group_member, 1);
    EXPECT_EQ(gun->group, 1);
    EXPECT_EQ(mission_ObjectSets.lists[1].size(), 3u);
    for (int i : {2, 1, 0}) dcb_KillObject(dcb_GetObject(POOL_MOVING, i));
    EXPECT_EQ(mission_ObjectSets.FirstFree(), 1);   // the next truck takes the key
}

TEST_F(Missions, TurretsBringTheirGunsToo) {
    test_LoadItems("begin Gun\nid 70\ntype 6\nattrib: EWeap\nend\n"
                   "begin Turret\nid 71\ntype 6\nattrib: EWeap\nattach 70\nend\n"
                   "begin Tank\nid 72\nlike 1201\nattach 71\nend\n");
    MissionFile m;
    m.items = {Record(72, 1), Record(4711), Record(72, 2)};   // the first turret takes the free place
    ASSERT_TRUE(LoadBms(bms_Write(m)));
    ASSERT_EQ(dcb_GetCount(POOL_MOVING), 6);
    std::vector<int> ridersOf(6);
    for (const VehicleDcb& object : dcb_Moving())
        if (object.parent) ++ridersOf[static_cast<size_t>(dcb_GetIndex(POOL_MOVING, object.parent))];
    EXPECT_EQ(ridersOf, (std::vector<int>{1, 1, 1, 0, 1, 0}));
}

// --- Mark-up missions

TEST_F(Missions, MarkupPlacesByItsOwnAxes) {
    ProblemLog problems;
    ASSERT_EQ(
        LoadMarkup(
            "<DYNAMIC><ID>65541</ID><TYPE_ID>5401</TYPE_ID><POSITION><X>1.5</X><Y>2</Y><Z>3</Z><THETA>90</THETA>"
            "<PHI>-45</PHI></POSITION></DYNAMIC>"
            "<AREA_TRIGGER><TYPE_ID>6005</TYPE_ID><ID>8</ID><POSITION><X>1</X><X2>-1</X2><ABSOLUTE>true</ABSOLUTE>"
            "</POSITION></AREA_TRIGGER>"
            "<STATIC><TYPE_ID>4711</TYPE_ID></STATIC><STATIC><TYPE_ID>2101</TYPE_ID><ID>9</ID></STATIC>"),
        0);
    const DCB* crate = dcb_GetObject(POOL_MOVING, 0);
    EXPECT_EQ(crate->ssn, 5);
    EXPECT_EQ(crate->pose,
              (FixedPose{{3 * FIXED_ONE, -FIXED_ONE * 3 / 2, 2 * FIXED_ONE}, ANGLE_QUARTER, -ANGLE_QUARTER / 2, 0}));
    ASSERT_EQ(dcb_GetCount(POOL_MARKERS), 2);
    EXPECT_EQ(dcb_GetObject(POOL_MARKERS, 1)->pose.position.y, FIXED_ONE);
    EXPECT_TRUE(dcb_GetObject(POOL_MARKERS, 1)->flags2 & DCB2_ABSOLUTE);
    EXPECT_TRUE(problems.Mentions("test.npj: no item has the type 4711; 1 object is left out"));
    EXPECT_EQ(dcb_GetCount(POOL_STATIC), 1);   // what is left out takes no place
    EXPECT_EQ(dcb_GetObject(POOL_STATIC, 0)->ssn, 9);
}

TEST_F(Missions, MarkupSpawnTimesCountTwice) {
    struct Case {
        const char* seconds;
        int ticks;
    };
    for (Case c : {Case{"2", 2 * 62 * 62}, Case{"528", 528 * 62 * 62}, Case{"529", 528 * 62 * 62}, Case{"x", 0}}) {
        ASSERT_EQ(LoadMarkup("<AI><TYPE_ID>4501</TYPE_ID><SPAWN>"s + c.seconds + "</SPAWN></AI>"), 0);
        EXPECT_EQ(dcb_GetObject(POOL_PEOPLE, 0)->ai->respawn_time, c.ticks) << c.seconds;
    }
}

TEST_F(Missions, MarkupDropsWhatThePoolsCannotHold) {
    ProblemLog problems;
    std::string people;
    for (int i = 0; i < PEOPLE_MOST + 5; ++i) people += "<AI><TYPE_ID>4501</TYPE_ID></AI>";
    ASSERT_EQ(LoadMarkup(people), 0);
    EXPECT_EQ(dcb_GetCount(POOL_PEOPLE), PEOPLE_MOST);
    EXPECT_EQ(problems.Lines(), std::vector<std::string>{"test.npj: 5 objects too many for their pools"});
}

// A mark-up mission that is given up before its objects are placed leaves nothing for the next.
TEST_F(Missions, AnUnplacedMissionIsForgotten) {
    ASSERT_EQ(LoadMarkup("<GROUP><NAME>Crew</NAME></GROUP><MARKER><TYPE_ID>6005</TYPE_ID><ID>5</ID></MARKER>"
                         "<WAYPOINT_LIST><ID>3</ID><MEMBERS>5</MEMBERS></WAYPOINT_LIST>"),
              0);
    ASSERT_TRUE(LoadBms(bms_Write(SmallMission())));
    missionxml_PlaceObjects();
    EXPECT_EQ(mission_Routes[3].points[0], 0u);
    EXPECT_EQ(wac_Groups.size(), size_t{GROUPS_BUILT_IN});
}

TEST_F(Missions, MarkupTilesLieOnTheTerrain) {
    for (int load = 0; load < 2; ++load) {   // a restart lays them once more
        ASSERT_EQ(LoadMarkup("<TERRAIN_TILES><TILESET>road</TILESET><TILE>16 -32 2 7</TILE></TERRAIN_TILES>"), 0);
        missionxml_PlaceObjects();
    }
    EXPECT_STREQ(mission_Header.tileset, "road");
    ASSERT_EQ(polytrn.tiles.size(), 1u);
    EXPECT_EQ(polytrn.tiles[0].x, -32 * FIXED_ONE);
    EXPECT_EQ(polytrn.tiles[0].y, -16 * FIXED_ONE);
    EXPECT_EQ(polytrn.tiles[0].type, 7);
    EXPECT_EQ(polytrn.tiles[0].orientation, 2);
    polytrn_FreeTileData();
}

TEST_F(Missions, MarkupRoutesFindTheirMarkers) {
    ProblemLog problems;
    ASSERT_EQ(
        LoadMarkup(
            "<MARKER><TYPE_ID>6005</TYPE_ID><ID>5</ID></MARKER><MARKER><TYPE_ID>6005</TYPE_ID><ID>7</ID></MARKER>"
            "<WAYPOINT_LIST><ID>0</ID><MEMBERS>7 99&lt;5</MEMBERS><ATTRIBUTES>NAV LOOP</ATTRIBUTES></WAYPOINT_LIST>"
            "<WAYPOINT_LIST><ID>1</ID><MEMBERS>7</MEMBERS><ATTRIBUTES>LOOP</ATTRIBUTES></WAYPOINT_LIST>"
            "<WAYPOINT_LIST><ID>128</ID><MEMBERS>7</MEMBERS></WAYPOINT_LIST><WAYPOINT_LIST><ID>2</ID></WAYPOINT_LIST>"),
        0);
    missionxml_PlaceObjects();
    EXPECT_EQ(mission_Routes[0].flags, 0u);
    EXPECT_EQ(mission_Routes[0].points[0], 1u);
    EXPECT_EQ(mission_Routes[0].points[1], 0xFFFu);
    EXPECT_EQ(problems.Lines(), std::vector<std::string>{"mission: route 0: no marker has the SSN 99"});
    EXPECT_EQ(mission_Routes[0].points[2], 0u);
    EXPECT_EQ(mission_GetRoutePoint(0, 1), nullptr);
    EXPECT_EQ(mission_Routes[1].flags, ROUTE_ENDS);
    EXPECT_EQ(mission_Routes[2].count, 0u);
}

TEST_F(Missions, MarkupHeaderFields) {
    ASSERT_EQ(
        LoadMarkup(
            "<MAP_TYPE>tdm</MAP_TYPE><MAP_ATTRIB>X sp_respawn</MAP_ATTRIB><MISSION_NAME>"s + std::string(40, 'n') +
            "</MISSION_NAME><TERRAIN><WATER_LEVEL>2.75</WATER_LEVEL><WATER_COLOR>102030</WATER_COLOR>"
            "<FOG_DISTANCE>900.9</FOG_DISTANCE><TIME_OF_DAY>88000</TIME_OF_DAY><TIME_OF_DAY_RATE>5a</TIME_OF_DAY_RATE>"
            "</TERRAIN><GROUP><NAME>Crew</NAME><MEMBERS>1 2\n3</MEMBERS></GROUP>"),
        0);
    EXPECT_EQ(mission_Header.map_flags, MAP_TDM | MAP_SP_RESPAWN | MAP_WATER | MAP_FOG_DISTANCE);
    EXPECT_EQ(std::string(mission_Header.name), std::string(31, 'n'));
    EXPECT_EQ(mission_Header.water_level, 5);
    EXPECT_EQ(mission_Header.water_color[2], 0x30);
    EXPECT_EQ(mission_Header.fog_distance, 900 << 16);
    EXPECT_EQ(mission_Header.time_of_day << 16, 0x8800000);   // what the mission start sets the clock by
    EXPECT_EQ(mission_Header.day_length, 90);
    ASSERT_EQ(wac_Groups.size(), size_t{GROUPS_BUILT_IN} + 1);
    EXPECT_EQ(wac_Groups.back().members, (std::vector<uint16_t>{1, 2, 3}));
}

static Bytes Pack(std::string_view text, uint32_t stated, bool longHeader) {
    ByteWriter file;
    file.U32(longHeader ? 0x4E505A31 : 0x4E505A30);
    file.U32(stated);
    file.U32(MAP_COOP);
    if (longHeader) {
        file.Text("Packed", 255);
        file.Text("Somebody", 257);
    }
    Bytes packed(compressBound(static_cast<uLong>(text.size())));
    uLongf length = static_cast<uLongf>(packed.size());
    compress(packed.data(), &length, reinterpret_cast<const Bytef*>(text.data()), static_cast<uLong>(text.size()));
    packed.resize(length);
    file.Put(packed);
    return file.Release();
}

TEST_F(Missions, PackedMarkupLoadsAndIsListed) {
    ProblemLog problems;
    const std::string text = "<KELP_PROJECT><DYNAMIC><TYPE_ID>5401</TYPE_ID></DYNAMIC></KELP_PROJECT>";
    auto size = static_cast<uint32_t>(text.size());
    EXPECT_EQ(LoadMarkup(Pack(text, size, true), "test.npz"), 0);
    EXPECT_EQ(dcb_GetCount(POOL_MOVING), 1);
    MissionHeader header;
    EXPECT_EQ(missionxml_ReadHeader("test.npz", true, &header), 0);
    EXPECT_STREQ(header.name, "Packed");
    EXPECT_EQ(header.map_flags, MAP_COOP);

    EXPECT_EQ(LoadMarkup(Pack(text, size + 10, false), "test.npz"), 0);   // shorter than it says
    EXPECT_EQ(LoadMarkup(Pack(text, size - 10, false), "test.npz"), MISSION_FAILED);
    EXPECT_EQ(LoadMarkup(Pack(text, 0xFFFFFFFF, false), "test.npz"), MISSION_FAILED);
    Bytes cut = Pack(text, size, true);
    cut.resize(500);
    EXPECT_EQ(LoadMarkup(cut, "test.npz"), MISSION_FAILED);
    EXPECT_EQ(missionxml_ReadHeader("test.npz", true, &header), MISSION_FAILED);
}

TEST_F(Missions, MarkupListHeaderIsReadWithoutTheTree) {
    ASSERT_TRUE(file_Replace("test.npj", BytesOf("<KELP_PROJECT><MAP_TYPE>COOP </MAP_TYPE><MISSION_NAME></MISSION_NAME>"
                                                 "<DESIGNER_NAME>Ada</DESIGNER_NAME>")));
    MissionHeader header;
    EXPECT_EQ(missionxml_ReadHeader("test.npj", true, &header), 0);
    EXPECT_EQ(header.map_flags, MAP_COOP);
    EXPECT_STREQ(header.name, "");
    EXPECT_STREQ(header.designer, "Ada");
}

TEST_F(Missions, DamagedMarkupIsHarmless) {
    ProblemLog problems;
    auto load = [](const Bytes& copy) {
        LoadMarkup(copy, "damaged.npj");
        missionxml_PlaceObjects();
        mission_SetupAllObjects();
    };
    test_DamagedCopies(test_ReadSource("world/island.npj"), 40, 300, load);
    Bytes source = test_ReadSource("world/island.npj");
    std::string_view text(reinterpret_cast<const char*>(source.data()), source.size());
    test_DamagedCopies(Pack(text, static_cast<uint32_t>(text.size()), false), 40, 200,
                       [](const Bytes& copy) { LoadMarkup(copy, "damaged.npz"); });
}

// --- Rating

TEST_F(Missions, FastPlayGivesABonus) {
    struct Case {
        int minutes, points, ticks, bonus;
    };
    for (Case c : {Case{0, 1000, 0, 200}, Case{0, 1000, 15 * 30 * 62, 100}, Case{0, 1000, 15 * 60 * 62, 0},
                   Case{0, 1000, 30 * 60 * 62, 0}, Case{10, 1000, 5 * 60 * 62, 100}, Case{10, -1000, 0, 0}}) {
        mission_Header.time_limit = static_cast<int16_t>(c.minutes);
        EXPECT_EQ(mission_ComputeRating(c.points, c.ticks), c.bonus) << c.ticks;
    }
}

// --- Reports

TEST_F(Missions, ReportsNameWhatIsThere) {
    ASSERT_TRUE(LoadBms(bms_Write(SmallMission())));
    EXPECT_TRUE(client_RunOwnCommand("savenfo"));
    Bytes report;
    ASSERT_TRUE(file_ReadDiskAll("debug.nfo", &report));
    std::string text(report.begin(), report.end());
    EXPECT_TRUE(text.starts_with("Object usage for debug.nfo\nNumber of OITEMS (people and players)        :\t1\n"))
        << text;
    EXPECT_NE(text.find("type id-0005401  count-0003  Crate \n"), text.npos) << text;
    mission_WriteUsageReport("nothing");
    EXPECT_FALSE(file_Exists("nothing"));
    EXPECT_FALSE(file_Exists("nothing.nfo"));

    std::string listing = mission_Describe();
    EXPECT_NE(listing.find("Vehicles and moving things: 3 of 1200"), listing.npos) << listing;
    EXPECT_NE(listing.find("   3  once: SSN 5\n"), listing.npos) << listing;
    EXPECT_NE(listing.find("Groups\n   2  0 members, values 0 0 9\n"), listing.npos) << listing;
}
