#include "server/slots/slots.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/role.h"
#include "net/session/peers.h"
#include "platform/system/timer.h"
#include "server/checks/checks.h"
#include "server/server.h"
#include "world/objects/dcb/persondcb.h"
#include <algorithm>
#include <memory>

static constexpr size_t NAME_LENGTH = 30;

static std::vector<ServerPlayerSlot> slots;

bool Ration::Take(int most, uint32_t period) {
    uint32_t now = time_TickMs();
    if (now - since_ >= period) since_ = now, taken_ = 0;
    if (taken_ >= most) return false;
    ++taken_;
    return true;
}

// --- The table

int server_InitSlotTable(int count) {
    if (count < 1 || count > SLOTS_MOST) return -1;
    server_ResetSlotTable();
    slots.resize(static_cast<size_t>(count));
    for (int i = 0; i < count; ++i) slots[static_cast<size_t>(i)].number = i;
    net_AttachLocalSlot(0);
    return 0;
}

void server_ResetSlotTable() {
    for (ServerPlayerSlot& slot : slots)
        if (slot.connection) slot.connection->slot = nullptr;
    slots = std::vector<ServerPlayerSlot>();
}

void server_ClearSlot(ServerPlayerSlot* slot) {
    int number = slot->number;
    std::destroy_at(slot);   // in place: a fresh one on the stack would take 100 KB
    std::construct_at(slot)->number = number;
}

std::span<ServerPlayerSlot> server_Slots() { return slots; }
ServerPlayerSlot* server_GetHostSlot() { return server_GetSlot(0); }

int server_SetSlotName(ServerPlayerSlot* slot, std::string_view name) {
    slot->name = text_Printable(name.substr(0, NAME_LENGTH));
    return name.size() > NAME_LENGTH ? -1 : 0;
}

// The stamp makes sure that they get exactly the rounds that are fired while they are in the game.
void server_ChangeSlotState(ServerPlayerSlot* slot, SlotState state) {
    if (state == slot->state) return;
    slot->state = state;
    slot->lastRoundStamp = 0;
    if (state != SLOT_IN_GAME) return;
    slot->lastRoundStamp = server_State.frame - 1;
    slot->entryFlags |= ENTRY_OWES_MAP | ENTRY_OWES_ZONE_NOTICE;
    slot->entryFlags &= static_cast<uint8_t>(~ENTRY_HURT_A_PLAYER);
    slot->waits.armory = slot->pingTimer = 0;
    slot->mapTimer = slot->mapCursor = 0;
    slot->enterTick = time_TickMs();
    server_ResetSlotChecks(slot);
}

void server_SetSlotState(ServerPlayerSlot* slot, SlotState state) {
    net_SetPeerState(slot->connection, JOIN_SETUP);
    server_ChangeSlotState(slot, state);
}

bool ServerPlayerSlot::IsPresent() const { return IsInGame() && player && !(player->flags & (DCB_HIDDEN | DCB_DEAD)); }

int ServerPlayerSlot::Disconnect(std::string_view text, int code, std::string_view reason) {
    return isHostSlot || noPunt ? 0 : net_DisconnectPeer(connection, text, code, reason);
}

// --- Look-ups

static ServerPlayerSlot* Find(auto test) {
    auto found = std::ranges::find_if(slots, [&](const ServerPlayerSlot& slot) { return slot.inUse && test(slot); });
    return found == slots.end() ? nullptr : &*found;
}

static int Count(auto test) {
    return static_cast<int>(
        std::ranges::count_if(slots, [&](const ServerPlayerSlot& slot) { return slot.inUse && test(slot); }));
}

ServerPlayerSlot* server_GetSlot(int index) {
    return index >= 0 && index < std::ssize(slots) ? &slots[static_cast<size_t>(index)] : nullptr;
}

ServerPlayerSlot* server_FindSlotByDcb(const DCB* player) {
    return player ? Find([player](const auto& slot) { return slot.player == player; }) : nullptr;
}

ServerPlayerSlot* server_FindSlotByAddress(uint32_t address, int port) {
    return Find([&](const auto& slot) {
        return slot.connection && slot.connection->address == address && slot.connection->port == port;
    });
}

ServerPlayerSlot* server_FindSlotByNameOrNumber(std::string_view text) {
    auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    if (text.size() == 3 && text[0] == '*' && isDigit(text[1]) && isDigit(text[2]))
        if (ServerPlayerSlot* slot = server_GetSlot((text[1] - '0') * 10 + text[2] - '0'))
            return slot->inUse ? slot : nullptr;
    auto named = [text](const auto& slot) { return name_Same(slot.name, text); };
    return Count(named) == 1 ? Find(named) : nullptr;
}

ServerPlayerSlot* server_FindSlotByAccount(std::string_view account) {
    if (!game_Role.network_game || account.empty()) return nullptr;
    return Find([&](const auto& slot) { return slot.connection && name_Same(slot.connection->info.pc_id, account); });
}

ServerPlayerSlot* server_FindFreeSlot() {
    ServerPlayerSlot* oldest = nullptr;
    for (ServerPlayerSlot& slot : slots)
        if (!slot.inUse && (!oldest || slot.framesFree > oldest->framesFree)) oldest = &slot;
    return oldest;
}

uint32_t server_AddressOf(const ServerPlayerSlot& slot) { return slot.connection ? slot.connection->address : 0; }

int server_CountConnectedSlots() {
    return Count([](const auto& slot) { return slot.connection != nullptr; });
}

int server_CountTeamPlayers(int side) {
    return Count([side](const auto& slot) { return slot.connection && !slot.isSpectator && slot.team == side + 1; });
}

int server_CountSquadMembers(int squadId) {
    return squadId ? Count([squadId](const auto& slot) { return slot.squadId == squadId; }) : 0;
}

bool server_IsPlayerSlot(const ServerPlayerSlot& slot) { return slot.inUse && slot.updateMode != UPDATE_HOST_ONLY; }
bool server_TakesPart(const ServerPlayerSlot& slot) { return server_IsPlayerSlot(slot) && !slot.isSpectator; }

// --- Weapons

WeaponSlot* server_GetSlotWeapons(const DCB* player) {
    ServerPlayerSlot* slot = server_FindSlotByDcb(player);
    return slot ? slot->weapons.data() : nullptr;
}

AmmoPools* server_GetSlotAmmo(const DCB* player) {
    ServerPlayerSlot* slot = server_FindSlotByDcb(player);
    return slot ? &slot->ammo : nullptr;
}
