// Writes the running mission. The file is built in memory and takes the place of the old one only when it is whole.
#include "audio/music/script/script.h"
#include "combat/player/player.h"
#include "core/files/files.h"
#include "core/text/names.h"
#include "game/game.h"
#include "game/text/gametext.h"
#include "hud/hud.h"
#include "missions/events/airlift.h"
#include "missions/events/facts/outcome.h"
#include "missions/load/bms.h"
#include "missions/save/objects.h"
#include "missions/save/save.h"
#include "missions/save/sections.h"
#include "missions/wac/wac.h"
#include "platform/files/diskfile.h"
#include "render/frame/snapshot.h"
#include "render/lights/lights.h"
#include "server/rules/missionscore.h"
#include "world/env/environment.h"
#include "world/objects/mission/fader.h"
#include "world/objects/mission/tables.h"
#include "worldrender/particles/particles.h"
#include <algorithm>

namespace {

constexpr size_t OTHER_SECTIONS = 300000;   // bytes, about

class GameFile {
public:
    // Before anything is added. A file that grew with its parts would take longer than all the rest.
    void Reserve(size_t bytes) {
        file.Zeros(bytes);
        file.Clear();   // keeps the memory
        file.Zeros(SAVE_HEADER_SIZE);
    }

    // The section's bytes, to be filled before the next one begins.
    std::span<uint8_t> Add(SaveSection section, size_t count, size_t size) {
        size_t start = Begin(section, count, size);
        file.Zeros(count * size);
        return file.From(start);
    }
    size_t Begin(SaveSection section, size_t count, size_t size) {
        entries[section] = {static_cast<uint32_t>(file.Position()), static_cast<uint32_t>(count),
                            static_cast<uint32_t>(size)};
        return file.Position();
    }

    ByteWriter file;
    SaveEntries entries;
};

struct ObjectList {
    SaveSection section;
    int pool;
    std::vector<DCB*> objects;
};

std::vector<DCB*> Choose(int pool, auto isKept) {
    std::vector<DCB*> objects;
    for (int i = 0; i < dcb_GetCount(pool); ++i) {
        DCB* object = dcb_GetObject(pool, i);
        if (object != player_Local && isKept(*object)) objects.push_back(object);
    }
    return objects;
}

void AddAllObjects(GameFile* out) {
    auto isKnown = [](const DCB& object) { return object.item || object.reuse_key; };
    auto hasChanged = [](const DCB& object) {   // a marker stays as the mission has it
        return object.reuse_key || object.moved_tick || ptl_IsEffectLive(object.effect) ||
               static_cast<const MarkerDcb&>(object).completed;
    };
    const ObjectList lists[] = {
        // in the order of their tails
        {SAVED_PEOPLE, POOL_PEOPLE, Choose(POOL_PEOPLE, isKnown)},
        {SAVED_STATIC, POOL_STATIC, Choose(POOL_STATIC, isKnown)},
        {SAVED_MOVING, POOL_MOVING, Choose(POOL_MOVING, isKnown)},
        {SAVED_MARKERS, POOL_MARKERS, Choose(POOL_MARKERS, hasChanged)},
    };
    size_t records = SAVED_PLAYER_SIZE + SAVED_OBJECT_SIZE, tails = save_TailSize(POOL_PEOPLE);
    for (const ObjectList& list : lists) {
        records += list.objects.size() * SAVED_OBJECT_SIZE;
        tails += list.objects.size() * save_TailSize(list.pool);
    }
    out->Reserve(records + tails + OTHER_SECTIONS);

    size_t tail = out->Begin(SAVED_TAILS, 1, tails);
    out->file.Zeros(tails);
    auto add = [&](DCB* object, int pool, size_t record) {
        std::span<uint8_t> file = out->file.From(0);
        save_WriteObject(object, file.subspan(record, SAVED_OBJECT_SIZE), file.subspan(tail, save_TailSize(pool)));
        tail += save_TailSize(pool);
    };
    for (const ObjectList& list : lists) {
        size_t record = out->Begin(list.section, list.objects.size(), SAVED_OBJECT_SIZE);
        out->file.Zeros(list.objects.size() * SAVED_OBJECT_SIZE);
        for (DCB* object : list.objects) {
            add(object, list.pool, record);
            record += SAVED_OBJECT_SIZE;
        }
    }
    size_t player = out->Begin(SAVED_PLAYER, 1, SAVED_PLAYER_SIZE);
    out->file.Zeros(SAVED_PLAYER_SIZE + SAVED_OBJECT_SIZE);
    save_WritePlayer(out->file.From(player).first(SAVED_PLAYER_SIZE));
    add(player_Local, POOL_PEOPLE, player + SAVED_PLAYER_SIZE);
}

void AddStates(GameFile* out, int savesLeft) {
    save_WriteFaders(out->Add(SAVED_FADERS, FADERS_MOST, 1));
    save_WriteGroups(out->Add(SAVED_GROUPS, MISSION_GROUPS, SAVED_GROUP_SIZE));
    save_WriteRounds(&out->file, &out->entries[SAVED_ROUNDS]);
    save_WriteScore(out->Add(SAVED_SCORE, 1, SAVED_SCORE_SIZE), savesLeft);
    out->Begin(SAVED_SCRIPTS, 1, WAC_STATE_SIZE);
    wac_SaveState(&out->file);
    out->Begin(SAVED_AIRLIFT, 1, AIRLIFT_STATE_SIZE);
    airlift_Save(&out->file);
    Music_SaveState(out->Add(SAVED_MUSIC, 1, MUSIC_STATE_BYTES).first<MUSIC_STATE_BYTES>());
    out->Begin(SAVED_RESERVED, 1, 0);
    HudSaveEntry hud;
    hud_WriteSaveBlock(&out->file, &hud);
    out->entries[SAVED_HUD] = {hud.offset, hud.count, hud.size};
    out->Begin(SAVED_ENVIRONMENT, 1, ENV_STATE_SIZE);
    env_CaptureState(&out->file);
    int32_t switches[4];
    light_GetSwitches(switches);
    out->Begin(SAVED_LIGHTS, 1, sizeof switches);
    for (int32_t value : switches) out->file.I32(value);
    size_t session = out->Begin(SAVED_SESSION, 1, 0);
    out->file.U32(0);   // the checksum
    save_WriteSession(&out->file);
    out->entries[SAVED_SESSION].size = static_cast<uint32_t>(out->file.Position() - session);
}

void FillHeader(GameFile* out, std::string_view label) {
    ByteWriter header;
    header.U32(SAVE_HEADER_SIZE);
    header.U32(SAVE_TAG);
    header.Text(file_BareName(game_Start.mission_file), SAVE_TEXT);
    header.Text(label.empty() ? text_GetGameString("Overlays", "STROVER_SLOT") : label, SAVE_TEXT);
    header.U32(mission_GetStamp());
    for (uint32_t mask : {evt_Outcome.win_met, evt_Outcome.lose_met, evt_Outcome.win_active, evt_Outcome.lose_active})
        header.U32(mask);
    header.I32(evt_GetLoadParity());
    header.I32(game_TickCount);
    header.I32(player_Weapon() ? player_Weapon()->statid : 0);
    auto reserve = [&header](size_t end) {
        while (header.Position() < end) header.U8(0xFF);
    };
    reserve(SAVE_ENTRIES_AT);
    for (const SaveEntry& entry : out->entries)
        for (uint32_t word : {entry.offset, entry.count, entry.size, 0u}) header.U32(word);
    reserve(SAVE_HEADER_SIZE);
    std::ranges::copy(header.Data(), out->file.From(0).begin());
}

}   // namespace

Bytes save_BuildGame(std::string_view label, int savesLeft) {
    GameFile out;
    AddAllObjects(&out);
    save_WriteAmmo(out.Add(SAVED_AMMO, 1, SAVED_AMMO_SIZE));
    save_WriteSlots(out.Add(SAVED_SLOTS, WEAPON_SLOTS, SAVED_SLOT_SIZE));
    save_WriteRelations(&out.file, &out.entries);
    save_WriteEvents(&out.file, &out.entries);
    AddStates(&out, savesLeft);
    FillHeader(&out, label);
    Bytes file = out.file.Release();
    save_Seal(file);
    return file;
}

SaveResult save_WriteGame(std::string_view fileName, std::string_view label) {
    if (!mission_Score.saves_left) return SAVE_NONE_LEFT;
    int left = mission_Score.saves_left - 1;
    Bytes file = save_BuildGame(label, left);
    if (!file_Replace(fileName, file)) return disk_Find(fileName).empty() ? SAVE_NO_FILE : SAVE_NOT_WRITTEN;
    mission_Score.saves_left = static_cast<uint8_t>(left);
    std::string picture(fileName);
    std::ranges::transform(picture, picture.begin(), name_Lower);
    render_WriteSnapshotPCX(picture);
    return SAVE_WRITTEN;
}
