// The parts of a saved game that are tables: relations, events, doors, groups, score and session.
#include "world/objects/mission/tables.h"
#include "combat/player/aim/goals.h"
#include "combat/player/player.h"
#include "game/game.h"
#include "missions/events/dialogue.h"
#include "missions/events/facts/relations.h"
#include "missions/save/fields.h"
#include "missions/save/sections.h"
#include "missions/wac/program.h"
#include "server/rules/missionscore.h"
#include "server/rules/teams.h"
#include "server/slots/slots.h"
#include "world/env/daytime.h"
#include "world/objects/mission/fader.h"
#include "world/objects/seats/seats.h"
#include "worldrender/effects/weather/weather.h"
#include <algorithm>
#include <cstring>

// --- Relations

// In the order of the sections. The tables are plain words.
static std::array<std::span<uint32_t>, 12> RelationWords() {
    std::array<std::span<uint32_t>, 12> tables;
    EventRelation* kinds[] = {&evt_Relations.targeted, &evt_Relations.spotted, &evt_Relations.hit};
    for (size_t kind = 0; kind < 3; ++kind) {
        EventRelation& r = *kinds[kind];
        auto words = [](auto& table) { return std::span(&table.words[0][0], sizeof table.words / sizeof(uint32_t)); };
        tables[kind] = words(r.group_to_group);
        tables[3 + kind] = words(r.group_to_ssn);
        tables[6 + kind] = words(r.ssn_to_group);
        tables[9 + kind] = words(r.ssn_to_ssn);
    }
    return tables;
}

template <int ROWS> static void ForPointWords(RoutePointTable<ROWS>& table, auto act) {
    for (auto& actor : table.of)
        for (auto& route : actor.words) act(route[0]);
}

static void WriteWords(ByteWriter* file, SaveEntry* entry, auto writeAll) {
    size_t start = file->Position();
    writeAll();
    entry->offset = static_cast<uint32_t>(start);
    entry->count = static_cast<uint32_t>((file->Position() - start) / sizeof(uint32_t));
    entry->size = sizeof(uint32_t);
}

void save_WriteRelations(ByteWriter* file, SaveEntries* entries) {
    auto put = [file](uint32_t& word) { file->U32(word); };
    WriteWords(file, &(*entries)[SAVED_GROUP_POINTS], [&] { ForPointWords(evt_Relations.group_points, put); });
    WriteWords(file, &(*entries)[SAVED_SSN_POINTS], [&] { ForPointWords(evt_Relations.ssn_points, put); });
    size_t section = SAVED_RELATIONS;
    for (std::span<uint32_t> table : RelationWords())
        WriteWords(file, &(*entries)[section++], [&] { std::ranges::for_each(table, put); });
}

void save_RestoreRelations(const SaveEntries& entries, std::span<const uint8_t> file) {
    auto reader = [&](size_t section) {
        const SaveEntry& entry = entries[section];
        return ByteReader(file.subspan(entry.offset, size_t{entry.count} * entry.size));
    };
    ByteReader groups = reader(SAVED_GROUP_POINTS), people = reader(SAVED_SSN_POINTS);
    ForPointWords(evt_Relations.group_points, [&](uint32_t& word) { word = groups.U32(); });
    ForPointWords(evt_Relations.ssn_points, [&](uint32_t& word) { word = people.U32(); });
    size_t section = SAVED_RELATIONS;
    for (std::span<uint32_t> table : RelationWords()) {
        ByteReader words = reader(section++);
        for (uint32_t& word : table) word = words.U32();
    }
}

// --- Events. Conditions and actions never change while a mission runs, so those of a save must be the mission's own.

// Their block as mission files have it: three counts, then the three tables.
static constexpr size_t COUNTS = 12;

void save_WriteEvents(ByteWriter* file, SaveEntries* entries) {
    ByteWriter block;
    evt_WriteBlock(&block, evt_Block);
    auto start = static_cast<uint32_t>(file->Position());
    file->Put(std::span(block.Data()).subspan(COUNTS));
    auto take = [&](SaveSection section, size_t count, size_t size) {
        (*entries)[section] = {start, static_cast<uint32_t>(count), static_cast<uint32_t>(size)};
        start += static_cast<uint32_t>(count * size);
    };
    take(SAVED_EVENTS, evt_Block.events.size(), EVENT_SIZE);
    take(SAVED_TRIGGERS, evt_Block.triggers.size(), TRIGGER_SIZE);
    take(SAVED_ACTIONS, evt_Block.actions.size(), ACTION_SIZE);
}

bool save_AreEventsSound(const SaveEntries& entries, std::span<const uint8_t> file) {
    ByteWriter writer;
    evt_WriteBlock(&writer, evt_Block);
    std::span<const uint8_t> own = std::span(writer.Data()).subspan(COUNTS + evt_Block.events.size() * EVENT_SIZE);
    auto isOwn = [&](SaveSection section, size_t count, size_t size) {
        const SaveEntry& entry = entries[section];
        if (entry.count != count || entry.size != size) return false;
        bool same = std::ranges::equal(file.subspan(entry.offset, count * size), own.first(count * size));
        own = own.subspan(count * size);
        return same;
    };
    return entries[SAVED_EVENTS].count == evt_Block.events.size() && entries[SAVED_EVENTS].size == EVENT_SIZE &&
           isOwn(SAVED_TRIGGERS, evt_Block.triggers.size(), TRIGGER_SIZE) &&
           isOwn(SAVED_ACTIONS, evt_Block.actions.size(), ACTION_SIZE);
}

void save_RestoreEvents(std::span<const uint8_t> events) {
    ByteReader file(events);
    for (MissionEvent& event : evt_Block.events) {
        ByteReader record = file.Part(EVENT_SIZE);
        event.flags = record.U32();
        record.Skip(8);   // where its conditions and actions begin
        for (int16_t* time : {&event.rearm_countdown, &event.rearm_delay, &event.action_countdown, &event.action_delay})
            *time = record.I16();
        event.fired = record.U8();
    }
    evt_Block.next_quarter = 0;
}

// --- Doors. One that was on its way has arrived.

void save_WriteFaders(std::span<uint8_t> states) {
    for (int i = 0; i < fader_GetCount(); ++i) {
        const Fader* fader = fader_Get(i);
        bool open = fader->object && (fader->state == FADER_OPENING || fader->state == FADER_OPEN);
        states[static_cast<size_t>(i)] = open ? FADER_OPEN : FADER_CLOSED;
    }
}

void save_RestoreFaders(std::span<const uint8_t> states) {
    for (int i = 0; i < fader_GetCount(); ++i) {
        Fader* fader = fader_Get(i);
        if (!fader->object) continue;
        bool open = states[static_cast<size_t>(i)] == FADER_OPEN;
        fader->state = open ? FADER_OPEN : FADER_CLOSED;
        fader->value = open ? FIXED_ONE : 0;
    }
}

// --- Groups

static void DescribeGroup(auto row, MissionGroup& g) {
    row.Numbers(g.designer_values[0], g.designer_values[1], g.designer_values[2], g.spare, g.state, g.members, g.alive,
                g.censuses, g.speed);
}

void save_WriteGroups(std::span<uint8_t> groups) {
    for (size_t i = 0; i < size_t{MISSION_GROUPS}; ++i)
        DescribeGroup(FieldRow{FieldWriter(groups), i * SAVED_GROUP_SIZE}, mission_Groups[i]);
}
void save_RestoreGroups(std::span<const uint8_t> groups) {
    for (size_t i = 0; i < size_t{MISSION_GROUPS}; ++i)
        DescribeGroup(FieldRow{FieldReader(groups), i * SAVED_GROUP_SIZE}, mission_Groups[i]);
}

// --- Score. The last bytes are how long the player has been in the game, which scripts ask with "onptick", the saves
// that the mission allows, those that are left, and how often it was loaded.

static constexpr size_t PLAYED_AT = 120, SAVES_AT = 124;

static void DescribeScore(auto row, MissionScore& s) {
    row.Numbers(s.special_total, s.enemy_total, s.enemies[0], s.enemies[1], s.enemies[2]);
    for (ScoreTally* tally :
         {&s.special, &s.others_enemy[0], &s.others_enemy[1], &s.others_enemy[2], &s.others_team, &s.others_neutral,
          &s.local_enemy[0], &s.local_enemy[1], &s.local_enemy[2], &s.local_team, &s.local_neutral, &s.objectives})
        row.Numbers(tally->count, tally->points);
    row.Numbers(s.objectives_total);
}

void save_WriteScore(std::span<uint8_t> block, int savesLeft) {
    MissionScore score = mission_Score;
    score.saves_left = static_cast<uint8_t>(savesLeft);
    DescribeScore(FieldRow{FieldWriter(block)}, score);
    FieldRow(FieldWriter(block), SAVES_AT).Numbers(score.saves_allowed, score.saves_left, score.load_count);
    if (const ServerPlayerSlot* host = server_GetHostSlot()) FieldWriter(block).Number(PLAYED_AT, host->framesAlive);
}

void save_RestoreScore(std::span<const uint8_t> block) {
    MissionScore& score = mission_Score;
    uint8_t allowed = score.saves_allowed;
    DescribeScore(FieldRow{FieldReader(block)}, score);
    FieldRow(FieldReader(block), SAVES_AT).Numbers(score.saves_allowed, score.saves_left, score.load_count);
    if (ServerPlayerSlot* host = server_GetHostSlot()) FieldReader(block).Number(PLAYED_AT, host->framesAlive);
    score.saves_allowed = allowed;   // the mission's own
    score.saves_left = std::min(score.saves_left, allowed);
    ++score.load_count;
}

// --- Session

static constexpr uint32_t DIALOGUES_MOST = 256;
static constexpr size_t DIALOGUE_NAME = 24, WAYPOINT_SIZE = 8 + sizeof DCB::name;

// What scripts remember and the record of their state has no place for, and what the player and both sides have done.
static std::vector<int32_t*> KeptWords() {
    std::vector<int32_t*> words = {&env_AutoGain, &wac_Values.random, &wac_Values.squad_object, &wac_Values.squad_who,
                                   &wac_Values.colour_ticks};
    auto add = [&words](PlayerStats& stats) {
        for (int32_t& counter : stats.counters) words.push_back(&counter);
    };
    for (int team : {1, 2}) add(server_GetTeamRecord(team)->stats);
    if (ServerPlayerSlot* host = server_GetHostSlot()) add(host->stats);
    return words;
}

// The player's own, from their map.
static void WriteWaypoints(ByteWriter* file) {
    std::vector<const MarkerDcb*> own;
    for (const MarkerDcb& marker : dcb_Waypoints())
        if (marker.item && marker.sender == player_Local) own.push_back(&marker);
    file->U32(static_cast<uint32_t>(own.size()));
    for (const MarkerDcb* marker : own) {
        file->I32(marker->pose.position.x);
        file->I32(marker->pose.position.y);
        file->Text(marker->name, sizeof marker->name);
    }
}

static void RestoreWaypoints(ByteReader* file) {
    for (uint32_t left = file->U32(); left; --left) {
        Fixed x = file->I32(), y = file->I32();
        player_ReceiveWaypoint(x, y, file->Text(sizeof DCB::name), player_Local);
    }
}

void save_WriteSession(ByteWriter* file) {
    const ServerPlayerSlot* host = server_GetHostSlot();
    for (int32_t value : {game_WorldTicks, game_StepTicks, game_Session.time_left, obj_BoundaryCounter(), dcb_SeatBelt,
                          host ? host->breathCounter : 0})
        file->I32(value);
    file->U32(game_Session.mission_flags);
    WeatherSetting weather = weather_GetSetting();
    for (int32_t value : {weather.kind, weather.wind_heading, weather.wind_speed}) file->I32(value);
    for (const int32_t* word : KeptWords()) file->I32(*word);
    WriteWaypoints(file);
    const std::vector<std::string>& spoken = dlgmgr_GetHistory();
    file->U32(static_cast<uint32_t>(spoken.size()));
    for (const std::string& name : spoken) file->Text(name, DIALOGUE_NAME);
    std::vector<DialogueRest> rest = dlgmgr_GetRest();
    file->U32(static_cast<uint32_t>(rest.size()));
    for (const DialogueRest& left : rest) {
        file->Text(left.name, DIALOGUE_NAME);
        file->U32(static_cast<uint32_t>(left.line));
    }
}

bool save_IsSessionSound(ByteReader file) {
    constexpr size_t VALUES = 40;
    file.Skip(VALUES + KeptWords().size() * sizeof(int32_t));
    uint32_t waypoints = file.U32();
    if (file.Failed() || waypoints > WAYPOINTS_MOST) return false;
    file.Skip(waypoints * WAYPOINT_SIZE);
    uint32_t spoken = file.U32();
    if (file.Failed() || spoken > DIALOGUES_MOST || !file.Fits(spoken, DIALOGUE_NAME)) return false;
    file.Skip(spoken * DIALOGUE_NAME);
    if (!file.Left()) return true;   // a save from before speech waited in it
    uint32_t rest = file.U32();
    return !file.Failed() && rest <= DIALOGUES_WAITING_MOST && file.Left() == rest * (DIALOGUE_NAME + sizeof(uint32_t));
}

void save_RestoreSession(ByteReader* file, int32_t ticks) {
    int32_t values[6];
    for (int32_t& value : values) value = file->I32();
    uint32_t flags = file->U32();
    WeatherSetting weather{file->I32(), file->I32(), file->I32()};
    for (int32_t* word : KeptWords()) *word = file->I32();
    RestoreWaypoints(file);
    uint32_t count = file->U32();
    std::vector<std::string> spoken;
    for (uint32_t i = 0; i < count; ++i) spoken.push_back(file->Text(DIALOGUE_NAME));
    std::vector<DialogueRest> rest;
    for (uint32_t left = file->Left() ? file->U32() : 0; left; --left) {
        std::string name = file->Text(DIALOGUE_NAME);
        rest.push_back({std::move(name), file->U32()});
    }
    game_TickCount = ticks;
    game_WorldTicks = values[0];
    game_StepTicks = values[1];
    game_Session.time_left = values[2];
    obj_SetBoundaryCounter(values[3]);
    dcb_SeatBelt = values[4];
    if (ServerPlayerSlot* host = server_GetHostSlot()) host->breathCounter = std::max(0, values[5]);
    game_Session.mission_flags = flags;
    weather_Apply(weather);
    dlgmgr_Restore(std::move(spoken), rest);
}
