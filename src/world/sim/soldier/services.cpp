#include "world/sim/soldier/services.h"
#include "game/ticks.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/seats.h"

static constexpr int TURNS = 8;   // they need not be told at once

void person_FindServices(PersonDcb* player) {
    if ((game_WorldTicks + dcb_GetIndex(POOL_PEOPLE, player)) % TURNS) return;
    player->flags &= ~(DCB_AT_ARMORY | DCB_IN_VEHICLE_BAY);
    if (player->flags & (DCB_DEAD | DCB_HIDDEN) || player->mounted_on) return;
    UseTarget armory;
    if (dcb_FindUseTarget(player, &armory, /*atArmory=*/true)) player->flags |= DCB_AT_ARMORY;
    const DCB* under = player->support;
    if (under && under->item && (under->item->attrib2 & ITEM2_VEHICLE_BAY)) player->flags |= DCB_IN_VEHICLE_BAY;
}
