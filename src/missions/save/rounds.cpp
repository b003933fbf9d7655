// Rounds in flight: those that move by the motion of their item, as grenades, charges and rockets do.
#include "combat/rounds/fire.h"
#include "combat/weapons/ammo/ammodef.h"
#include "missions/save/fields.h"
#include "missions/save/sections.h"
#include "world/objects/items/itemdef.h"

static bool IsInFlight(const Round& round) { return round.active && round.move && round.life > 0; }

static void Describe(auto& at, Round& round) {
    at.Number(12, round.flags);
    at.Number(16, round.round_flags);
    at.Number(44, round.velocity.x);
    at.Number(48, round.velocity.y);
    at.Number(52, round.velocity.z);
    at.Number(56, round.fresh);
    at.Number(60, round.max_age);
    at.Number(64, round.weapon_stat);
    at.Number(68, round.life);
}

static void DescribePose(auto& at, FixedPose& pose) {
    size_t offset = 20;
    for (int32_t* value : {&pose.position.x, &pose.position.y, &pose.position.z, &pose.yaw, &pose.pitch, &pose.roll}) {
        at.Number(offset, *value);
        offset += 4;
    }
}

void save_WriteRounds(ByteWriter* file, SaveEntry* entry) {
    *entry = {static_cast<uint32_t>(file->Position()), 0, SAVED_ROUND_SIZE};
    for (Round& round : rounds_GetPool()) {
        if (!IsInFlight(round)) continue;
        size_t start = file->Position();
        file->Zeros(SAVED_ROUND_SIZE);
        FieldWriter at(file->From(start));
        at.Object(0, round.carrier);
        at.Number(4, int32_t{round.team});
        at.Number(8, round.item ? round.item->id : 0);
        Describe(at, round);
        DescribePose(at, round.pose);
        at.Number(72, round.ammo);
        ++entry->count;
    }
}

// Fired once more, which must not kick who has done so long ago.
static Round* FireAgain(DCB* owner, int ammo, FixedPose muzzle) {
    PersonDcb* person = dcb_AsPerson(owner);
    uint32_t flags = owner->flags;
    int32_t recoil = person ? person->recoil : 0, loudTicks = person ? person->loud_ticks : 0;
    Round* round = rounds_GetByIndex(rounds_Fire({.muzzle = &muzzle, .owner = owner, .ammo = ammo, .exact = true}));
    owner->flags = flags;
    if (person) {
        person->recoil = recoil;
        person->loud_ticks = loudTicks;
    }
    return round;
}

void save_RestoreRounds(std::span<const uint8_t> records) {
    for (; records.size() >= SAVED_ROUND_SIZE; records = records.subspan(SAVED_ROUND_SIZE)) {
        FieldReader at(records.first(SAVED_ROUND_SIZE));
        DCB* owner = nullptr;
        int32_t ammo = 0;
        FixedPose pose;
        at.Object(0, owner);
        at.Number(72, ammo);
        DescribePose(at, pose);
        if (!owner || ammo < 0 || ammo >= ammo_GetCount()) continue;
        Round* round = FireAgain(owner, ammo, pose);
        if (!round) continue;
        round->pose = round->previous = pose;
        Describe(at, *round);
    }
}
