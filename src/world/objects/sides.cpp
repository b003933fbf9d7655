#include "world/objects/sides.h"
#include "world/objects/dcb/dcb.h"
#include "world/objects/mission/airecord.h"

int8_t SideOf(const DCB* object) {
    bool alone = !object || (object->ai && object->ai->flags & AI_ATTACK_ALL);
    return alone ? TEAM_OF_ONE : object->team;
}

bool AreComrades(const DCB* a, const DCB* b) {
    if (!a || !b) return false;
    return a == b || (SideOf(a) > 0 && SideOf(a) == SideOf(b));
}

bool AreEnemies(const DCB* a, const DCB* b) { return a && b && SideOf(a) && SideOf(b) && !AreComrades(a, b); }
