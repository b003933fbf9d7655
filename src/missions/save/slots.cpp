// Slots, their files, and what the player is told.
#include "server/slots/slots.h"
#include "combat/player/player.h"
#include "core/files/files.h"
#include "game/game.h"
#include "game/settings/profile.h"
#include "game/text/gametext.h"
#include "game/text/messages.h"
#include "hud/feed.h"
#include "missions/save/save.h"
#include "net/client/client.h"
#include "platform/files/diskfile.h"
#include "server/rules/missionscore.h"
#include <algorithm>
#include <utility>

static constexpr int FILE_SLOTS = 10;
static constexpr int LOADED_TICKS = 5 * TICKS_PER_SECOND;

static struct {
    std::string file;   // that waits to be loaded
    enum { NOTHING, FAILED, NOT_FOUND } status = NOTHING;
    uint32_t colour = 0xFFFFE080;   // of the next line: each has another one than the line before
} front;

static void Say(const char* key, int ticks = LOG_TICKS) {
    hud_AddChatMessage(text_GetGameString("Overlays", key), static_cast<int>(front.colour), ticks);
}
static void ChangeColour() { front.colour ^= 0x3F3F3F; }

// --- Files

static int CurrentProfile() { return std::max(profile_Store.current, 0); }

std::string save_MakeSlotFileName(int profile, std::string_view missionFile, int slot) {
    if (missionFile.empty()) return {};
    std::string_view stem = missionFile.substr(0, missionFile.find('.'));
    return std::to_string(profile) + std::string(stem) + std::to_string(slot) + ".bmx";
}

static std::string SlotFile(int slot) {
    return save_MakeSlotFileName(CurrentProfile(), file_BareName(game_Start.mission_file), slot);
}

int save_CountSlots(int profile, std::string_view missionFile) {
    int count = 0;
    SaveHeader header;
    for (int slot = 0; slot < FILE_SLOTS; ++slot)
        count += save_ReadHeader(save_MakeSlotFileName(profile, missionFile, slot), &header);
    return count;
}

static bool Delete(const std::string& file) {
    if (!disk_Delete(file)) return false;
    disk_Delete(file_SetExtension(file, "pcx"));
    return true;
}

int save_DeleteSlots(int profile, std::string_view missionFile) {
    int count = 0;
    for (int slot = 0; slot < FILE_SLOTS; ++slot) count += Delete(save_MakeSlotFileName(profile, missionFile, slot));
    return count;
}

void save_DeleteAll() {
    for (const FoundFile& file : file_FindAll("*.bmx"))
        if (file.loose) Delete(file.name);
}

void save_ListSlots() {
    hud_Feed.saves.clear();
    for (int slot = 1; slot <= mission_Score.saves_allowed && !game_Role.network_game; ++slot) {
        SaveHeader header;
        bool read = save_ReadHeader(SlotFile(slot), &header);
        hud_Feed.saves.push_back(read ? std::optional<SaveSlotInfo>({header.label, header.ticks}) : std::nullopt);
    }
}

// --- Saving

bool save_SaveToSlot(int slot, std::string_view label) {
    const MissionScore& score = mission_Score;
    if (slot == NEXT_SLOT) slot = score.saves_allowed - score.saves_left + 1;
    if (game_Role.network_game || !player_Local || player_Local->flags & DCB_DEAD || game_Session.game_over)
        return false;
    SaveResult result = save_WriteGame(SlotFile(slot), label);
    if (result == SAVE_WRITTEN) {
        const char* format = text_GetGameString("Overlays", "STROVER_SAVEGAME");
        hud_AddChatMessage(txt_Fill(format, {int{score.saves_left}}), static_cast<int>(front.colour), LOG_TICKS);
        save_ListSlots();
    } else {
        Say(result == SAVE_NONE_LEFT ? "STROVR_NO_SAVES_LEFT"
            : result == SAVE_NO_FILE ? "STROVR_NO_FILE"
                                     : "STROVR_NO_WRITE");
        Say("STROVER_SAVEGAMEFAIL");
    }
    ChangeColour();
    return result == SAVE_WRITTEN;
}

// --- Loading

static bool Wait(std::string_view fileName) {
    if (game_Role.network_game || fileName.empty() || !file_Exists(fileName)) return false;
    front.file = fileName;
    game_Session.save_load_pending = true;
    return true;
}

// Who would lose a game that they still play keeps it, when the other one can't be loaded.
static bool IsRefused(std::string_view fileName) {
    bool plays = !game_Session.game_over && player_Local && !(player_Local->flags & DCB_DEAD);
    return plays && !game_Role.network_game && file_Exists(fileName) && !save_FitsMission(fileName);
}

void save_RequestLoad(std::string_view fileName) {
    if (IsRefused(fileName)) {
        Say("STROVER_LOADGAMEFAIL");
        ChangeColour();
    } else if (Wait(fileName)) {
        game_ExitReason = EXIT_RESTART;
    } else if (!game_Role.network_game) {
        Say("STROVER_SAVEGAME_FNF");
    }
}

void save_RequestLoadSlot(int slot) { save_RequestLoad(SlotFile(slot)); }

void save_TakeStartMission() {
    SaveHeader header;
    if (!game_Start.save_slot || !save_ReadHeader(SlotFile(game_Start.save_slot), &header)) return;
    DiskFirst beside(game_Start.loose_file);
    if (file_ExistsAny(header.mission)) game_Start.mission_file = header.mission;
}

void save_BeginStartSlot() {
    int slot = std::exchange(game_Start.save_slot, 0);
    if (slot && !Wait(SlotFile(slot))) front.status = front.NOT_FOUND;
}

// The fresh start has asked where to come in, on a map with spawn points. Whom the save has in the game is not asked,
// or their answer would take them away from where they were.
static void EndChoice() {
    ServerPlayerSlot* slot = server_FindSlotByDcb(player_Local);
    if (!slot || (player_Local->flags & DCB_HIDDEN)) return;   // saved before they had answered
    slot->entryFlags &= static_cast<uint8_t>(~ENTRY_CHOOSING);
    client_State.choosing_insertion = false;
}

bool save_PerformPendingLoad() {
    if (game_Role.network_game) return false;
    if (!file_Exists(front.file)) {
        front.status = front.NOT_FOUND;
        return false;
    }
    bool loaded = save_LoadGame(front.file);
    if (loaded) EndChoice();
    Say(loaded ? "STROVER_LOADGAME" : "STROVER_LOADGAMEFAIL", loaded ? LOADED_TICKS : LOG_TICKS);
    ChangeColour();
    front.status = loaded ? front.NOTHING : front.FAILED;
    return loaded;
}

void save_ShowLoadStatus() {
    if (front.status == front.FAILED) Say("STROVER_LOADGAMEFAIL");
    if (front.status == front.NOT_FOUND) Say("STROVER_SAVEGAME_FNF");
    front.status = front.NOTHING;
}
