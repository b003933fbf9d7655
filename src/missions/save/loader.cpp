// Reads a saved game over the mission that has just been started afresh. The whole file is checked before anything
// changes.
#include "audio/mission.h"
#include "audio/music/script/script.h"
#include "audio/voices/radio.h"
#include "combat/player/player.h"
#include "combat/rounds/rounds.h"
#include "core/bytes/crc.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "game/text/messages.h"
#include "hud/hud.h"
#include "missions/events/airlift.h"
#include "missions/events/facts/outcome.h"
#include "missions/load/bms.h"
#include "missions/save/objects.h"
#include "missions/save/save.h"
#include "missions/save/sections.h"
#include "missions/wac/wac.h"
#include "render/lights/lights.h"
#include "vehicles/ai/messages.h"
#include "world/env/environment.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include "world/objects/mission/tables.h"
#include "world/sim/soldier/surroundings.h"
#include <algorithm>

namespace {

// --- Header

bool ReadHeader(ByteReader file, SaveHeader* header, SaveEntries* entries) {
    if (file.U32() != SAVE_HEADER_SIZE || file.U32() != SAVE_TAG) return false;
    header->mission = file.Text(SAVE_TEXT);
    header->label = file.Text(SAVE_TEXT);
    header->stamp = file.U32();
    for (uint32_t* word :
         {&header->win_met, &header->lose_met, &header->win_active, &header->lose_active, &header->load_parity})
        *word = file.U32();
    header->ticks = file.I32();
    header->weapon_stat = file.U32();
    file.Seek(SAVE_ENTRIES_AT);
    for (SaveEntry& entry : *entries) {
        entry = {file.U32(), file.U32(), file.U32()};
        file.Skip(4);
    }
    file.Seek(SAVE_HEADER_SIZE);
    return !file.Failed() && file_IsBareName(header->mission);
}

// --- Sections

struct Shape {
    SaveSection section;
    uint32_t count, size;
};
constexpr Shape SHAPES[] = {
    {SAVED_PLAYER, 1, SAVED_PLAYER_SIZE},
    {SAVED_AMMO, 1, SAVED_AMMO_SIZE},
    {SAVED_GROUP_POINTS, MISSION_GROUPS* MISSION_ROUTES, 4},
    {SAVED_SSN_POINTS, 128 * MISSION_ROUTES, 4},
    {SAVED_FADERS, FADERS_MOST, 1},
    {SAVED_GROUPS, MISSION_GROUPS, SAVED_GROUP_SIZE},
    {SAVED_SCORE, 1, SAVED_SCORE_SIZE},
    {SAVED_SCRIPTS, 1, WAC_STATE_SIZE},
    {SAVED_MUSIC, 1, MUSIC_STATE_BYTES},
    {SAVED_AIRLIFT, 1, AIRLIFT_STATE_SIZE},
    {SAVED_ENVIRONMENT, 1, ENV_STATE_SIZE},
    {SAVED_SLOTS, WEAPON_SLOTS, SAVED_SLOT_SIZE},
    {SAVED_LIGHTS, 1, 16},
};
constexpr uint32_t RELATION_WORDS[] = {128, 256, 256, 512};   // three sections of each

struct ObjectShape {
    SaveSection section;
    int pool;
};
constexpr ObjectShape OBJECT_SECTIONS[] = {
    // in the order of their tails
    {SAVED_PEOPLE, POOL_PEOPLE},
    {SAVED_STATIC, POOL_STATIC},
    {SAVED_MOVING, POOL_MOVING},
    {SAVED_MARKERS, POOL_MARKERS},
};

class SavedGame {
public:
    explicit SavedGame(std::span<const uint8_t> bytes) : file(bytes) {}

    const char* Check();   // null, or what is wrong
    void Restore();

private:
    std::span<const uint8_t> Section(SaveSection section) const {
        const SaveEntry& entry = entries[section];
        return file.subspan(entry.offset, size_t{entry.count} * entry.size);
    }
    bool IsWhole() const;
    bool HasShapes() const;
    bool ReadObjects();
    void RestoreWorld();
    void RestoreStates();

    std::span<const uint8_t> file;
    SaveHeader header;
    SaveEntries entries;
    std::vector<SavedObject> objects;
};

bool SavedGame::IsWhole() const {
    return std::ranges::all_of(entries, [this](const SaveEntry& entry) {
        return entry.offset <= file.size() && ByteReader(file.subspan(entry.offset)).Fits(entry.count, entry.size);
    });
}

bool SavedGame::HasShapes() const {
    for (const Shape& shape : SHAPES)
        if (entries[shape.section].count != shape.count || entries[shape.section].size != shape.size) return false;
    for (size_t i = 0; i < 12; ++i) {
        const SaveEntry& entry = entries[SAVED_RELATIONS + i];
        if (entry.count != RELATION_WORDS[i / 3] || entry.size != 4) return false;
    }
    const SaveEntry &rounds = entries[SAVED_ROUNDS], &session = entries[SAVED_SESSION];
    return rounds.size == SAVED_ROUND_SIZE && session.count == 1 && session.size >= 4;
}

bool SavedGame::ReadObjects() {
    ByteReader tails(Section(SAVED_TAILS));
    std::vector<bool> seen(size_t{POOLS} << 12);
    auto read = [&](int pool, std::span<const uint8_t> record) {
        SavedObject& object = objects.emplace_back();
        std::span<const uint8_t> tail = tails.Take(save_TailSize(pool));
        if (tails.Failed() || !save_ReadObject(pool, record, tail, &object) || seen[object.handle]) return false;
        seen[object.handle] = true;
        return true;
    };
    for (const ObjectShape& shape : OBJECT_SECTIONS) {
        const SaveEntry& entry = entries[shape.section];
        if (entry.size != SAVED_OBJECT_SIZE || entry.count > static_cast<uint32_t>(dcb_Pools[shape.pool].capacity))
            return false;
        for (uint32_t i = 0; i < entry.count; ++i)
            if (!read(shape.pool, Section(shape.section).subspan(i * SAVED_OBJECT_SIZE, SAVED_OBJECT_SIZE)))
                return false;
    }
    size_t player = entries[SAVED_PLAYER].offset + SAVED_PLAYER_SIZE;
    if (player + SAVED_OBJECT_SIZE > file.size()) return false;
    DcbHandle handle = dcb_HandleOf(player_Local);
    return read(POOL_PEOPLE, file.subspan(player, SAVED_OBJECT_SIZE)) && !tails.Left() &&
           objects.back().handle == handle && objects.back().item_index &&
           save_GetPlayerHandle(Section(SAVED_PLAYER)) == handle;
}

uint32_t Checksum(std::span<const uint8_t> file, size_t at) {
    uint32_t crc = crc_Compute(file.data(), at);
    return crc_Continue(crc, file.data() + at + 4, file.size() - at - 4);
}

const char* SavedGame::Check() {
    if (!ReadHeader(ByteReader(file), &header, &entries)) return "it is no saved game";
    if (header.stamp != mission_GetStamp()) return "it belongs to another mission, or to another version of this one";
    if (!IsWhole()) return "it is cut off";
    if (!HasShapes()) return "its sections are damaged";
    size_t at = entries[SAVED_SESSION].offset;
    if (ByteReader(file.subspan(at)).U32() != Checksum(file, at)) return "its checksum is wrong";
    if (!save_IsSessionSound(ByteReader(Section(SAVED_SESSION).subspan(4)))) return "its session is damaged";
    if (!save_AreEventsSound(entries, file)) return "its events are not those of the mission";
    if (!ReadObjects()) return "its objects are not those of this game";
    return nullptr;
}

// --- Into the world

// What the start of the mission has said, shot and called.
void ForgetStart() {
    hud_ClearMessages();
    snd_StopAll();
    radio_Reset();
    for (Round& round : rounds_GetPool())
        if (round.active) rounds_Free(&round);
    rounds_Init();
    airlift_Reset();
    ai_ResetMessages();   // the start events' orders to vehicles
}

void SavedGame::RestoreWorld() {
    std::span<const uint8_t> player = Section(SAVED_PLAYER);
    save_MatchObjects(objects);
    save_RestoreLoadout(player);
    save_RestoreSlots(Section(SAVED_SLOTS));
    save_RestoreAmmo(Section(SAVED_AMMO));
    save_RestoreObjects(objects);
    save_TakeHandWeapon(player, header.weapon_stat);
    save_RestoreSeats();
    save_RestoreFaders(Section(SAVED_FADERS));
    save_SettleObjects();
    save_RestorePlayer(player);
    save_RestoreRounds(Section(SAVED_ROUNDS));
}

void SavedGame::RestoreStates() {
    auto reader = [this](SaveSection section) { return ByteReader(Section(section)); };
    save_RestoreRelations(entries, file);
    save_RestoreEvents(Section(SAVED_EVENTS));
    save_RestoreGroups(Section(SAVED_GROUPS));
    save_RestoreScore(Section(SAVED_SCORE));
    ByteReader scripts = reader(SAVED_SCRIPTS), airlift = reader(SAVED_AIRLIFT), sky = reader(SAVED_ENVIRONMENT),
               lights = reader(SAVED_LIGHTS), hud(file);
    wac_LoadState(&scripts);
    airlift_Restore(&airlift);
    Music_RestoreState(Section(SAVED_MUSIC));   // none, when another piece is played now
    const SaveEntry& entry = entries[SAVED_HUD];
    hud_LoadSaveBlock(&hud, {entry.offset, entry.count, entry.size});
    int32_t epoch = envState.lightEpoch;
    env_RestoreState(&sky);
    envState.lightEpoch = epoch + 1;   // the ground's light is that of the start
    int32_t switches[4];
    for (int32_t& value : switches) value = lights.I32();
    light_SetSwitches(switches);
}

void SavedGame::Restore() {
    ForgetStart();
    evt_RestoreOutcome({header.win_met, header.lose_met, header.win_active, header.lose_active});
    evt_SetLoadParity(static_cast<int>(header.load_parity));
    ByteReader session(Section(SAVED_SESSION));
    session.Skip(4);
    save_RestoreSession(&session, header.ticks);
    RestoreWorld();
    RestoreStates();
    player_ResetSurroundings();
}

}   // namespace

void save_Seal(std::span<uint8_t> file) {
    SaveHeader header;
    SaveEntries entries;
    if (!ReadHeader(ByteReader(file), &header, &entries)) return;
    size_t at = entries[SAVED_SESSION].offset;
    if (at > file.size() || file.size() - at < 4) return;
    uint32_t crc = Checksum(file, at);
    for (size_t i = 0; i < 4; ++i) file[at + i] = static_cast<uint8_t>(crc >> 8 * i);
}

bool save_ReadHeader(std::string_view fileName, SaveHeader* header) {
    Bytes file;
    SaveEntries entries;
    return file_ReadDiskAll(fileName, &file) && ReadHeader(ByteReader(file), header, &entries);
}

const char* save_RestoreGame(std::span<const uint8_t> file) {
    if (!player_Local || !player_State.slots) return "there is no player";
    SavedGame game(file);
    if (const char* fault = game.Check()) return fault;
    game.Restore();
    return nullptr;
}

static bool IsTaken(std::string_view fileName, const char* (*tryFile)(std::span<const uint8_t>)) {
    Bytes file;
    const char* fault = file_ReadDiskAll(fileName, &file) ? tryFile(file) : "it cannot be read";
    if (fault) log_Problem("%s: the game is not loaded, %s", text_Printable(fileName).c_str(), fault);
    return !fault;
}

bool save_FitsMission(std::string_view fileName) {
    return IsTaken(fileName, [](std::span<const uint8_t> file) { return SavedGame(file).Check(); });
}

bool save_LoadGame(std::string_view fileName) { return IsTaken(fileName, save_RestoreGame); }
