// The answers to the server's checks: is this the same game as theirs?
#include "combat/player/player.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/classes/charattr.h"
#include "combat/weapons/defs/weapondef.h"
#include "game/role.h"
#include "net/client/joining/joining.h"
#include "net/session/send.h"
#include "platform/system/timer.h"
#include "world/models/models.h"
#include "world/objects/dcb/persondcb.h"

// Answers with the attribute checksum that belongs to the server's number and the local player's
// class. Before there is a local player, class 0 stands in.
void client_OnSessionNumber(const SessionNumberMessage& message) {
    int characterClass = player_Local ? player_Local->character_class : 0;
    net_SendToServer(AttributeCheckRequest{charattr_Crc(characterClass, message.number)});
}

void client_OnSlotCounter(const SlotCounterMessage& message) {
    net_SendToServer(SlotCounterRequest{message.counter, time_TickMs()});
}

void client_OnWeaponCheck(const WeaponCheckMessage& message) {
    if (game_Role.host) return;
    // An index gives the checksum of that one definition. WEAPON_NONE with a key gives the fixed
    // ANSWER_WITH_KEY, and without a key the checksum of the whole table; the XOR below then
    // changes nothing, as the key is 0.
    uint32_t crc = message.index != WEAPON_NONE ? wpn_ComputeDefCrc(message.index)
                   : message.key                ? WeaponCheckRequest::ANSWER_WITH_KEY
                                                : wpn_ComputeTableCrc();
    net_SendToServer(WeaponCheckRequest{message.index, message.key ^ crc});
}

void client_OnAmmoCheck(const AmmoCheckMessage& message) {
    if (game_Role.host) return;
    // The index is compared with the count before the definition is read. One beyond the table is
    // answered with a plain 0, without the key mixed in.
    uint32_t crc = message.index < ammo_GetCount() ? message.key ^ ammo_ComputeDefCrc(message.index) : 0;
    net_SendToServer(AmmoCheckRequest{message.index, crc, message.key});
}

void client_OnModelCheck(const ModelCheckMessage& message) {
    const int32_t* list = nullptr;
    int count = 0;
    modelgpm_GetChecksumList(&list, &count);
    ModelCheckRequest answer{.first = message.first};
    // At most MOST checksums go out, from the first that was asked for. With a count of 10 and a
    // first of 8 the answer holds two; from 10 on it is empty, but still sent.
    for (int64_t i = message.first; i < count && answer.checksums.size() < ModelCheckRequest::MOST; ++i)
        answer.checksums.push_back({static_cast<uint32_t>(list[i])});
    net_SendToServer(std::move(answer));
}
