#include "combat/player/player.h"
#include "combat/player/controls.h"
#include "combat/player/services.h"
#include "core/log/log.h"
#include "world/objects/dcb/pools.h"

PlayerServices player_Services;

PersonDcb* player_FindLocalObject() {
    int connection = player_Services.connection_id ? player_Services.connection_id() : 0;
    for (PersonDcb& person : dcb_People())
        if (person.item_index && person.flags & DCB_PLAYER && person.connection == connection) return &person;
    return nullptr;
}

bool player_initPlayer(bool) {
    player_Controls = {};
    player_Local = player_FindLocalObject();
    if (!player_Local) {
        log_Problem("Could not find player dcb in list of dcbs sent from the server!");
        return false;
    }
    player_Local->eye_offset = {0, 0, 45875};   // 0.7 m, until the simulation has measured the stance
    return true;
}

void player_UpdateFrame() {}

void player_EyeOrigin(const DCB* object, FixedPose* out) {
    *out = object->pose;
    if (const PersonDcb* person = dcb_AsPerson(object)) out->position = out->position + person->eye_offset;
}
