#include "audio/sources/bodies.h"
#include "audio/game/loops.h"
#include "audio/game/profiles.h"
#include "audio/game/sound.h"
#include "audio/voices/voices.h"
#include "combat/weapons/defs/actiondef.h"
#include "combat/weapons/defs/weapondef.h"
#include "combat/weapons/slots/slots.h"
#include "world/env/environment.h"
#include "world/models/animmap.h"
#include "world/models/models.h"
#include "world/models/pose/attach.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/parts.h"
#include "world/sim/soldier/person.h"
#include "world/terrain/ground.h"
#include "world/terrain/surfaces.h"
#include <algorithm>

namespace {

enum FootEvent : uint32_t { EVENT_RIGHT_FOOT = 1, EVENT_LEFT_FOOT = 2 };
constexpr int STEP_VOLUMES[] = {255, 170, 130};   // by Stance
constexpr int STEP_APART_TICKS = 8;               // two animations that blend may both put a foot down
constexpr int FALL_TICKS = 12;                    // a shorter time in the air is a stumble, not a fall
constexpr int AMBIENCE_KEY = 0;

// A person as they were a tick ago.
struct Body {
    bool known = false;
    bool dead = false;
    Stance stance = STANCE_STAND;
    int air_ticks = 0;
    int step_wait = 0;
    const void* events = nullptr;   // of his animation; they stand for all ticks of their frame
};
Body bodies[PEOPLE_MOST];

void Play(SndTrigSet* set, PersonDcb* person) { snd_Play3D(set, person->pose.position, person); }

// What sounds: a mouth, a machine in a corner of its house. Without the point "SOUND" it is where the object stands.
FixedVec SourceOf(DCB* object) {
    const ItemDef& item = *object->item;
    const GpmUserpoint* source =
        object->model == item.models[0] ? modelgpm_GetUserpoint(object->model, item.sound_point) : nullptr;
    if (!source) return object->pose.position;
    FixedPose at;
    attach_GetUserpointWorld(&at, sim_GetObjectMatrix(object), /*direction=*/nullptr, object, *source, *object->model);
    return at.position;
}

bool IsInWater(const PersonDcb& person) {
    return envState.waterLevel != 0 && person.pose.position.z < envState.waterLevel;
}

int StepSlot(const PersonDcb& person, bool left) {
    if (IsInWater(person)) return PROFILE_FOOT_WATER;
    if (person.support) return left ? PROFILE_LEFT_FOOT_OBJECT : PROFILE_RIGHT_FOOT_OBJECT;
    if (polytrn_GetSurfaceType(person.pose.position.x, person.pose.position.y) == TSD_SNOW)
        return left ? PROFILE_LEFT_FOOT_SNOW : PROFILE_RIGHT_FOOT_SNOW;
    return left ? PROFILE_LEFT_FOOT_GROUND : PROFILE_RIGHT_FOOT_GROUND;
}

void HearSteps(PersonDcb* person, Body* body) {
    if (!person->body_channel) return;
    const BonePlayer& player = person->body_channel->player;
    const std::vector<uint32_t>* events =
        bone_GetEventRecord(player.pending.animation ? player.pending : player.current);
    bool fresh = events && events != body->events;
    body->events = events;
    body->step_wait = std::max(body->step_wait - 1, 0);
    if (!fresh || body->step_wait || (person->flags & DCB_AIRBORNE)) return;
    for (uint32_t event : *events) {
        if (event != EVENT_RIGHT_FOOT && event != EVENT_LEFT_FOOT) continue;
        SndTrigSet* step = snd_GetObjectSound(person, StepSlot(*person, event == EVENT_LEFT_FOOT));
        snd_Play3DVolume(step, person->pose.position, person, STEP_VOLUMES[body->stance]);
        body->step_wait = STEP_APART_TICKS;
    }
}

void HearLanding(PersonDcb* person, Body* body) {
    bool airborne = person->flags & DCB_AIRBORNE;
    if (!airborne && body->air_ticks >= FALL_TICKS) {
        int onLand = body->dead ? PROFILE_FALL_DEAD : PROFILE_FALL_ALIVE;
        Play(snd_GetObjectSound(person, IsInWater(*person) ? PROFILE_FOOT_WATER : onLand), person);
    }
    body->air_ticks = airborne ? body->air_ticks + 1 : 0;
}

SndTrigSet* StanceSound(Stance stance) {
    return stance == STANCE_PRONE    ? snd_Named.to_prone
           : stance == STANCE_CROUCH ? snd_Named.to_crouch
                                     : snd_Named.to_stand;
}

// Whoever dies in the middle of it does not finish.
void StopReload(const PersonDcb* person) {
    const WeaponDef* weapon = wpn_InHand(person);
    const ActionDef* reload = weapon ? weapon->actions[WS_RELOAD] : nullptr;
    if (reload) snd_StopOwned(reload->soundset, person);
}

void Hear(PersonDcb* person, Body* body) {
    bool dead = person->flags & DCB_DEAD;
    Stance stance = person_GetStance(*person);
    if (body->known && dead && !body->dead) {
        StopReload(person);
        bool knifed = person->flags2 & DCB2_KNIFED;
        snd_Play3D(snd_FindVoiceLine(person, knifed ? VOICE_DEATH_K : VOICE_DEATH), SourceOf(person), person);
    }
    bool onFoot = !dead && !person->mounted_on;   // in a seat the bits of the stance mean other things
    if (body->known && onFoot && !body->dead && stance != body->stance) Play(StanceSound(stance), person);
    body->known = true;
    body->dead = dead;
    body->stance = stance;
    HearLanding(person, body);
    if (onFoot) HearSteps(person, body);
}

}   // namespace

void snd_ResetBodies() { std::ranges::fill(bodies, Body{}); }

void snd_TickBodies() {
    if (!snd_IsRunning()) return;
    Body* body = bodies;
    for (PersonDcb& person : dcb_People()) {
        if (person.item_index && !(person.flags & DCB_HIDDEN))
            Hear(&person, body);
        else
            *body = {};
        ++body;
    }
}

void snd_LoopAmbience(DCB* object, int turnTicks) {
    if (!object->item || (object->flags & DCB_DEAD) || !object->item->loops[PROFILE_LOOP_1]) return;
    snd_LoopObjectSound(object, object->item->loops[PROFILE_LOOP_1], SourceOf(object), AMBIENCE_KEY,
                        /*holdTicks=*/2 * turnTicks, LOOP_PITCH_UNCHANGED, LOOP_VOLUME_FULL, /*velocity=*/nullptr,
                        /*divisor=*/0);
}
