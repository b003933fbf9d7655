// Runs a mission's scripts: loads and compiles them, runs them every tick, and keeps their groups and variables in
// saved games.
#include "audio/voices/radio.h"
#include "combat/player/player.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/game.h"
#include "game/role.h"
#include "game/text/messages.h"
#include "missions/wac/language/compiler.h"
#include "missions/wac/program.h"
#include "missions/wac/values.h"
#include "missions/wac/wac.h"
#include "server/checks/punts.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/seats/seats.h"
#include "world/sim/soldier/hands.h"
#include "world/sim/soldier/person.h"

static constexpr int32_t RUN_TICKS = TICKS_PER_SECOND;

// The program as it was loaded. The console's line is compiled behind it, and over the one before.
static struct { size_t words = 0, ifs = 0, dos = 0, numbers = 0, texts = 0; } loaded;

// --- Groups

std::vector<WacGroup> wac_Groups;

const WacGroup& wac_GetGroup(int32_t number) {
    static const WacGroup NOBODY_AT_ALL;
    bool known = number >= 0 && number < std::ssize(wac_Groups);
    return known ? wac_Groups[static_cast<size_t>(number)] : NOBODY_AT_ALL;
}

static void ClearState() {
    auto declared = wac_State.declared;   // these two outlive the mission
    auto doLeft = wac_State.do_left;
    auto globals = wac_State.g;
    wac_State = {.declared = declared, .do_left = doLeft, .random = 0x12333333};
    if (game_ExitReason == EXIT_RESTART_KEEPING_SCRIPTS) wac_State.g = globals;
    player_State.fired_categories = player_State.blocked_categories = 0;
    sim_ForcedAnimation = 0;
}

void wac_InitGroups() {
    wac_Reset();
    ClearState();
    for (const char* name : {"emptygroup", "humans", "blueplayers", "redplayers", "ai", "blueai", "redai"})
        wac_Groups.push_back({name, {}});
}

void wac_AddGroup(std::string_view name, std::span<const uint16_t> ssns) {
    wac_Groups.push_back({std::string(name), {ssns.begin(), ssns.end()}});
}

// Until the objects exist a declared group's members are SSNs.
static void FindMembers() {
    for (size_t i = GROUPS_BUILT_IN; i < wac_Groups.size(); ++i)
        for (DcbHandle& member : wac_Groups[i].members) member = wac_FindObjectBySsn(member);
}

void wac_UpdateGroups() {
    if (wac_Groups.size() < GROUPS_BUILT_IN) return;
    for (int i = GROUP_HUMANS; i < GROUPS_BUILT_IN; ++i) wac_Groups[static_cast<size_t>(i)].members.clear();
    for (const PersonDcb& person : dcb_People()) {
        if (!person.item) continue;
        bool plays = person.flags & DCB_PLAYER, hidden = person.flags & DCB_HIDDEN;
        auto join = [&person](int group) {
            wac_Groups[static_cast<size_t>(group)].members.push_back(dcb_HandleOf(&person));
        };
        if (plays ? !hidden : true) join(plays ? GROUP_HUMANS : GROUP_AI);
        if (hidden) continue;
        if (person.team == 1) join(plays ? GROUP_BLUE_PLAYERS : GROUP_BLUE_AI);
        if (person.team == 2) join(plays ? GROUP_RED_PLAYERS : GROUP_RED_AI);
    }
    wac_Values.humans = static_cast<int32_t>(wac_Groups[GROUP_HUMANS].members.size());
}

// --- Mission start and end

void wac_Reset() {
    radio_Reset();
    wac_Groups.clear();
    wac_ResetProgram();
    wac_ResetValues();
    loaded = {};
}

static void EndProgram() { wac_Program.words.push_back(PROGRAM_END); }

static void RunProgram() {
    wac_Run(/*first=*/0);
    ++wac_State.ticks;
}

// None of them has to exist.
static void CompileFile(const std::string& file, bool beside) {
    DiskFirst disk(beside);
    wac_CompileFile(file);
}

void wac_LoadScripts() {
    FindMembers();
    wac_ResetProgram();
    if (game_Role.host) {
        CompileFile("game.wac", game_Start.loose_file);
        CompileFile("server.wac", /*beside=*/true);   // an operator's
        CompileFile(file_SetExtension(game_Start.mission_file, "wac"), game_Start.loose_file);
        if (!wac_GetError().empty()) log_Problem("%s", text_Printable(wac_GetError()).c_str());
    }
    EndProgram();
    const WacProgram& program = wac_Program;
    loaded = {program.words.size(), program.ifs.size(), program.dos, program.numbers.size(), program.texts.size()};
    wac_UpdateGroups();   // or a loop that "never" guards would find nobody in its only run
    RunProgram();
}

void wac_SetPaused(bool paused) { wac_Values.paused = paused; }

void wac_Tick() {
    bool isAlone = wac_State.ticks && !wac_Values.humans;
    if (wac_Program.words.empty() || wac_Values.paused || isAlone || (game_Flags & GAME_FROZEN)) return;
    if (++wac_State.divider < RUN_TICKS) return;
    wac_State.divider = 0;
    RunProgram();
}

// --- The console

void wac_ConsoleCommand(std::string_view line) {
    if (!game_Role.host || !loaded.words) return;
    wac_Program.words.resize(loaded.words);
    wac_Program.ifs.resize(loaded.ifs);
    wac_Program.dos = loaded.dos;
    wac_Program.numbers.resize(loaded.numbers);
    wac_Program.texts.resize(loaded.texts);
    wac_Program.error.clear();
    {
        DiskFirst beside;   // what it may RUN is its author's
        wac_Compile("Consol", line);
    }
    EndProgram();
    wac_Run(loaded.words);
    const std::string& error = wac_GetError();
    std::string result = "Wac OK - Result: " + std::to_string(wac_Values.accumulator);
    hud_AddChatMessage(error.empty() ? result : text_Printable(error), /*colour=*/-1, LOG_TICKS);
}

bool wac_ToggleCheat(std::string_view name) {
    if (!game_Role.host) return false;
    for (size_t i = 0; i < wac_Program.variables.size(); ++i) {
        const WacVariable& variable = wac_Program.variables[i];
        if (variable.type != TYPE_CHEAT || !name_Same(variable.name, name)) continue;
        wac_State.declared[i] = !wac_State.declared[i];
        server_LogCheatText(server_GetHostSlot(), variable.name + (wac_State.declared[i] ? " on" : " off"));
        return true;
    }
    return false;
}

// --- For others

const std::string& wac_GetError() { return wac_Program.error; }

int32_t* wac_GetVariable(int number) {
    return number >= 0 && number < WAC_VARIABLES ? &wac_State.v[static_cast<size_t>(number)] : nullptr;
}

DcbHandle wac_FindObjectBySsn(int ssn) {
    for (int pool = POOL_PEOPLE; pool <= POOL_MARKERS; ++pool)
        if (const DCB* object = obj_FindBySsn(pool, ssn & 0xFFFF)) return dcb_HandleOf(object);
    return DCB_NONE;
}

// --- Saved games
//
//       0  V0 to V255, declared variables, G0 to G255           256 x 4 each
//    3072  last run in which each IF has fired, whether it has  1024 x 4 each
//   11264  whether each IF's condition held                     1024 x 1
//   12288  DOSEQ's next branch, NEXTs to pass                   1024 x 1 each
//   14336  random generator
//   14340  weapon categories: fired, blocked                    10 x 4 each
//   14420  squad events: keys, objects, originators, lives      4 x 4 each
//   14484  ticks since the last run, runs
//   14492  "seatbelt", "breathtime", "fallmps", "accuracyspread"

static constexpr int SCRIPT_CATEGORIES = 10;

template <typename Word, typename Byte> static void Visit(WacState& s, uint32_t categories[2], Word word, Byte byte) {
    for (auto* list : {&s.v, &s.declared, &s.g})
        for (int32_t& value : *list) word(value);
    for (auto* list : {&s.last_fire, &s.fired})
        for (int32_t& value : *list) word(value);
    for (auto* list : {&s.held, &s.do_next, &s.do_left})
        for (uint8_t& value : *list) byte(value);
    word(s.random);
    for (int i = 0; i < 2; ++i)
        for (int category = 0; category < SCRIPT_CATEGORIES; ++category) {
            int32_t set = categories[i] >> category & 1;
            word(set);
            categories[i] = set ? categories[i] | 1u << category : categories[i] & ~(1u << category);
        }
    using Event = WacState::SquadEvent;
    for (int32_t Event::*field : {&Event::key, &Event::object, &Event::who, &Event::life})
        for (Event& event : s.squad_events) word(event.*field);
    word(s.divider);
    word(s.ticks);
    for (int32_t* value : {&dcb_SeatBelt, &server_State.breath_limit, &sim_FallSpeedLimit, &sim_AimSpread})
        word(*value);
}

void wac_SaveState(ByteWriter* save) {
    uint32_t categories[2] = {player_State.fired_categories, player_State.blocked_categories};
    Visit(
        wac_State, categories, [save](auto& value) { save->U32(static_cast<uint32_t>(value)); },
        [save](uint8_t value) { save->U8(value); });
}

bool wac_LoadState(ByteReader* save) {
    ByteReader record = save->Part(WAC_STATE_SIZE);
    if (save->Failed()) return false;
    uint32_t categories[2] = {};
    Visit(
        wac_State, categories, [&](auto& value) { value = static_cast<std::decay_t<decltype(value)>>(record.U32()); },
        [&](uint8_t& value) { value = record.U8(); });
    player_State.fired_categories = categories[0];
    player_State.blocked_categories = categories[1];
    wac_Values.wave_end = 0;   // the voice is not saved
    return true;
}
