#include "combat/weapons/classes/camouflage.h"
#include "combat/weapons/classes/charattr.h"
#include "game/role.h"
#include "world/objects/avatars.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include "world/sim/soldier/person.h"

void charattr_Dress(PersonDcb* player) {
    static constexpr CharEntry BY_TERRAIN[] = {CHAR_DESERT_CAMMO, CHAR_JUNGLE_CAMMO, CHAR_ARCTIC_CAMMO};
    int terrain = mission_Header.terrain_kind;
    CharEntry kind = BY_TERRAIN[terrain == 1 || terrain == 2 ? terrain : 0];
    charattr_Wear(player, itm_FindById(charattr_GetCamouflage(player->character_class, kind)));
}

void charattr_Wear(PersonDcb* player, int index) {
    ItemDef* item = itm_Get(index);
    if (!item || item == player->item || item->kind != KIND_PERSON) return;
    dcb_EnableItemType(index);
    player->item_index = index;
    player->item = item;
    player->model = item->models[0];
    if (game_Role.network_game) avatar_Table.BindObject(player, player->avatar);
    sim_AttachAnimation(player);
}
