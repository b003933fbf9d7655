// What the server says about the local player: their waits, their weapons, their death and their return.
#include "world/objects/dcb/life.h"
#include "audio/game/sound.h"
#include "combat/player/hands/drop.h"
#include "combat/player/hands/select.h"
#include "combat/player/player.h"
#include "combat/weapons/classes/camouflage.h"
#include "combat/weapons/mounts/mounts.h"
#include "combat/weapons/slots/carried.h"
#include "combat/weapons/slots/rounds.h"
#include "combat/weapons/states/states.h"
#include "game/game.h"
#include "hud/overlays/tips.h"
#include "net/client/client.h"
#include "net/client/handlers/handlers.h"
#include "net/client/requests.h"
#include "net/session/manager.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include "world/sim/view/camera.h"

static constexpr uint8_t RELOAD_TICKS = 80;   // for which others see them at their magazine

void client_WelcomeSpectator() {
    if (game_Session.game_over) return;
    mrclippy_OnEvent(TIP_SPECTATOR);
    client_State.spectator_notice = SPECTATOR_NOTICE_TICKS;
}

// --- Weapons

void client_OnFireClock(const FireClockMessage& message) {
    client_State.net_tick = client_State.net_tick_reported = message.time;
    net_CloseLog("CLIENT");
}

void client_OnReload(const ReloadMessage& message) {
    DCB* owner = dcb_FromHandle(message.object);
    if (!owner || !owner->item) return;
    PersonDcb* person = dcb_AsPerson(owner);
    if (person && person != player_Local) {
        person->reload = RELOAD_TICKS;
        if (wpn_InHand(person)) wpn_RequestReload(person->weapon);   // so that one hears it, too
    } else if (person && message.value == ReloadMessage::DISARMED) {
        player_EmptyClips(person);
    } else {
        wpn_ReloadSlot(owner, message.value);
    }
}

static void TakeLoadout(PersonDcb* player, const std::string& packed) {
    LocalPlayer& p = player_State;
    const WeaponSlot* held = player_Slot();
    bool atGun = held && held->mount;
    if (atGun) held = held->saved_slot;
    int inHand = held && held->weapon ? wpn_SlotNumber(held->weapon) : p.selected;
    p.asked = p.saved = p.animated = nullptr;
    wpn_ClearSlots(p.slots, player);
    wpnslots_loadall(p.slots, player, p.loadout);
    wpn_GiveLoadoutRounds(p.slots, player, packed);
    wpn_TakeInHand(player, /*slot=*/nullptr);
    if (!(player->flags & DCB_DEAD)) player_SetCurrentSlot(inHand);   // the dead take it up when they return
    if (atGun)
        wpn_TakeVehicleGun(player, dcb_AsVehicle(player->mounted_on));   // they find the new ones when they leave it
    player->carried_weight = wpn_GetCarriedWeight(p.slots, player);
}

void client_OnLoadout(const LoadoutMessage& message) {
    std::vector<LoadoutItem> items;
    for (const LoadoutEntry& entry : message.entries)
        if (const WeaponDef* weapon = wpn_GetDef(entry.weapon); weapon && entry.weapon)   // row 0 is no weapon
            items.push_back({weapon->name, {entry.counts[0], entry.counts[1]}, entry.counts[2]});
    std::string packed = loadout_Pack(items);
    mainmenu_UnpackLoadout(&player_State.loadout, packed);
    if (!game_Role.host) game_Start.loadout = packed;
    client_State.waiting_for_spawn = false;

    PersonDcb* player = player_Local;
    if (!player || !player_State.slots) return;
    player->character_class = message.character_class;
    // The next match begins with it, unless it only stands in for one that this mission withholds. Who watches plays
    // for no side.
    auto& own = game_Start.character_class[player->team != 1 && player->team != 3];
    if (game_Role.network_game && player->team && client_PickClass(own) != message.character_class)
        own = static_cast<uint8_t>(message.character_class);
    charattr_Dress(player);
    // Another class may stand less: what they lose by it is no wound.
    if (!game_Role.host) player->health = static_cast<int16_t>(std::min<int>(player->health, dcb_GetMaxHealth(player)));
    TakeLoadout(player, packed);
}

void client_OnDropDone(const DropDoneMessage& message) { player_CompleteDrop(message.tag, message.drop_id); }

// --- Death

void client_OnDeathView(const DeathViewMessage& message) { cam_WatchKiller(message.position); }

void client_OnSpawnGroups(const SpawnGroupsMessage& message) {
    client_State.spawn_groups.clear();
    client_State.own_spawn_point = nullptr;
    for (const SpawnGroupsMessage::Group& sent : message.groups) {
        DCB* point = dcb_FromHandle(sent.point);
        if (!point || !point->item) continue;
        ClientSpawnGroup group{point, std::min(static_cast<int>(sent.members.size()), SPAWN_GROUP_MOST), sent.wait};
        std::copy_n(sent.members.begin(), group.waiting, group.members.begin());
        if (player_Local && std::ranges::count(sent.members, dcb_HandleOf(player_Local)))
            client_State.own_spawn_point = point;
        client_State.spawn_groups.push_back(group);
    }
}

void client_OnRevived(const RevivedMessage&) {
    if (!player_Local) return;
    client_State.revived = (player_Local->flags & DCB_DEAD) != 0;   // the world update may have been quicker
    if (client_State.revived) client_SendRespawn(0);                // other hosts wait for their word
    player_State.fade = UINT8_MAX;
    snd_Play3D(snd_Named.medic_kit_use, player_Local->pose.position, player_Local);
}
