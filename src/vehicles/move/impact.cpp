#include "vehicles/move/impact.h"
#include "audio/game/profiles.h"
#include "audio/game/sound.h"
#include "combat/player/player.h"
#include "combat/wounds/death.h"
#include "game/role.h"
#include "world/models/animstates.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include <algorithm>

void veh_HitPerson(PersonDcb* person, DCB* vehicle, FixedVec push) {
    static constexpr Fixed HARMLESS = 4400, DEADLY = 13000;   // a tick: 15 and 45 km/h
    if (person->flags & DCB_DEAD || person->parent == vehicle || person->support == vehicle) return;
    Fixed speed = math_Dot(vehicle->pose.position - vehicle->previous.position, math_Normalized({push.x, push.y, 0}));
    if (speed <= HARMLESS) return;
    snd_Play3D(snd_GetObjectSound(vehicle, PROFILE_IMPACT_ORGANIC), person->pose.position, vehicle);
    const VehicleDcb* hit = dcb_AsVehicle(vehicle);
    if (hit && hit->driver) person->last_attacker = hit->driver;
    int most = std::max(dcb_GetMaxHealth(person), 1);
    if (game_Role.host)
        person_Hurt(person, static_cast<int>(int64_t{most} * (speed - HARMLESS) / (DEADLY - HARMLESS)) + 1,
                    ANIM_DEATH_BULLET);
    if (person == player_Local) player_OnHitFeedback(person->last_attacker, vehicle->pose.position);
}
