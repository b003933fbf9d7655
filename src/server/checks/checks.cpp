#include "server/checks/checks.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/defs/weapondef.h"
#include "game/role.h"
#include "game/ticks.h"
#include "net/session/peers.h"
#include "net/session/send.h"
#include "server/checks/punts.h"
#include "server/checks/way.h"
#include "server/senders.h"
#include "server/slots/slots.h"
#include "world/models/models.h"
#include "world/terrain/terrain.h"
#include <algorithm>

// Frames
static constexpr int REQUEST_PERIOD = 744, NEW_PLAYER = 1859, MODELS_MOST = 10 * REQUEST_PERIOD;
static constexpr int UNANSWERED_MOST = 8, MODELS_EACH = 50;
static constexpr int OTHER_DATA = 46;   // why the game ended the connection

// --- Signs of life

void server_ResetSlotChecks(ServerPlayerSlot* slot) {
    slot->checks = {.request_timer = REQUEST_PERIOD, .models_answered = game_WorldTicks};
    pace_Begin(&slot->checks.way.pace);
    std::ranges::fill(slot->entryCounters, 0);
    slot->counterFirstTime = slot->counterPeriodTime = 0;
}

static void AskForModels(ServerPlayerSlot* slot) {
    int count = 0;
    modelgpm_GetChecksumList(/*list=*/nullptr, &count);
    int& next = slot->checks.next_model;
    if (next >= count) next = 0;
    net_Send(ToSlot(slot), ModelCheckMessage{static_cast<uint32_t>(next)});
    next += MODELS_EACH;
}

static void Ask(ServerPlayerSlot* slot) {
    server_SendSessionNumber(slot);
    server_SendSlotCounter(slot);
    AskForModels(slot);
    for (int32_t& unanswered : slot->entryCounters) ++unanswered;
}

void server_TickSlotChecks(ServerPlayerSlot* slot) {
    SlotChecks& checks = slot->checks;
    server_NotePlace(slot);
    if (slot->isHostSlot || slot->noPunt || slot->isSpectator || ++checks.frames_in_game <= NEW_PLAYER) return;
    if (!slot->checksExempt && slot->entryCounters[UNANSWERED_ATTRIBUTES] >= UNANSWERED_MOST)
        return LogPuntEvent(slot, PUNT_NO_ATTRIBUTES);
    if (!slot->checksExempt && slot->entryCounters[UNANSWERED_COUNTERS] >= UNANSWERED_MOST)
        return LogPuntEvent(slot, PUNT_NO_TIMESTAMP);
    if (game_WorldTicks - checks.models_answered > MODELS_MOST) return LogPuntEvent(slot, PUNT_NO_MODELS);
    if (--checks.request_timer > 0) return;
    checks.request_timer = REQUEST_PERIOD;
    Ask(slot);
}

void server_OnAttributeCheck(ServerPlayerSlot* slot, const AttributeCheckRequest&) {
    slot->entryCounters[UNANSWERED_ATTRIBUTES] = 0;
}

void server_OnSlotCounter(ServerPlayerSlot* slot, const SlotCounterRequest&) {
    slot->entryCounters[UNANSWERED_COUNTERS] = 0;
    slot->counterPeriodTime = 0;   // the next one begins a new period
}

void server_OnModelCheck(ServerPlayerSlot* slot, const ModelCheckRequest&) {
    slot->checks.models_answered = game_WorldTicks;
}

// --- Definitions

static bool IsChecked(const ServerPlayerSlot& slot) { return !slot.isHostSlot && !slot.checksExempt; }

static void ThrowOut(ServerPlayerSlot* slot, const char* label) {
    server_LogPuntText(slot, label, "");
    server_PuntSlot(slot, OTHER_DATA, "", std::string("PUNT ") + label);
}

void server_OnWeaponCheck(ServerPlayerSlot* slot, const WeaponCheckRequest& answer) {
    if (!IsChecked(*slot)) return;
    bool ofTable = answer.index == WEAPON_NONE;
    if (ofTable && slot->weaponCheckKey && answer.crc == (WeaponCheckRequest::ANSWER_WITH_KEY ^ slot->weaponCheckKey))
        return;
    uint32_t own = ofTable ? wpn_ComputeTableCrc() : wpn_ComputeDefCrc(answer.index);
    if (answer.crc != (own ^ slot->weaponCheckKey)) ThrowOut(slot, "WCRC");
}

void server_OnAmmoCheck(ServerPlayerSlot* slot, const AmmoCheckRequest& answer) {
    if (!IsChecked(*slot) || answer.index >= ammo_GetCount()) return;
    if (answer.crc != (ammo_ComputeDefCrc(answer.index) ^ slot->ammoCheckKey)) ThrowOut(slot, "ACRC");
}

// --- The ground

void server_CheckTerrain(ServerPlayerSlot* slot, const EnterRequest& request) {
    if (!game_Role.network_game || !IsChecked(*slot)) return;
    uint32_t heights, colours;
    polytrn_GetMapCrcs(&heights, &colours);
    if (request.height_crc != heights) {
        server_LogPuntText(slot, "HMCRC", "");
        return LogPuntEvent(slot, PUNT_HEIGHTS, request.height_crc, heights);
    }
    if (request.colour_crc == colours) return;
    server_LogPuntText(slot, "CMCRC", "");
    LogPuntEvent(slot, PUNT_COLOURS, request.colour_crc, colours);
}
