#include "missions/events/airlift.h"
#include "core/bytes/bytes.h"
#include "game/role.h"
#include "game/ticks.h"
#include "missions/events/orders.h"
#include "missions/load/create.h"
#include "missions/wac/wac.h"
#include "vehicles/ai/messages.h"
#include "vehicles/ai/record.h"
#include "vehicles/move/rotors.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/seats.h"
#include "world/sim/near/proximity.h"
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string_view>
#include <vector>

namespace {

constexpr int ESCORT_A_ITEM = 4529, ESCORT_B_ITEM = 4520, HELICOPTER_ITEM = 1281;
constexpr int ESCORT_A_SSN = 12000, ESCORT_B_SSN = 12001;
constexpr size_t PICKUPS_MOST = 8;
constexpr int BOARDING_TICKS = 310;
constexpr int UNIT_PROTECTED = 10000, HELICOPTER_PROTECTED = 11000;   // who is being fetched is out of danger
constexpr Fixed AT_UNIT = 0x12000;                                    // 1.125 m
constexpr Fixed AT_HELICOPTER = 2 * FIXED_ONE;                        // from its hull
constexpr FixedVec FAR_OUT{600 * FIXED_ONE, 0, 80 * FIXED_ONE};   // where it comes from, seen from the landing place
constexpr int CRUISE = 120, CAREFUL = 20;                         // km/h
constexpr Fixed BRAKES_AT = 250 * FIXED_ONE, STOPS_WITHIN = 38 * FIXED_ONE;
constexpr Fixed HEARD_WITHIN = 40 * FIXED_ONE;

enum PickupState : int32_t {
    CLOSING_IN,
    BOARDING,
    WALKING_BACK,
    ABOARD,
    APPROACHING,
    LANDING,
    LANDED,
    TAKING_OFF,
    LEAVING,
    FINISHED,
};

struct Pickup {
    DCB* unit = nullptr;   // null, as the others, once it is removed
    DCB* escort_a = nullptr;
    DCB* escort_b = nullptr;
    DCB* helicopter = nullptr;   // null: they came on foot
    FixedVec landing;
    Angle heading = 0;
    PickupState state = FINISHED;
    int32_t closing = 0;
    int32_t first_there = 0;    // 1 escort A, 2 escort B, 0 nobody yet
    int32_t boarding_end = 0;   // tick; 0: they have not begun
};

std::vector<Pickup> pickups;

bool IsThere(const DCB* object) { return object && object->item; }
bool IsDead(const DCB* object) { return !IsThere(object) || object->flags & DCB_DEAD; }

bool IsNear(const DCB* a, const DCB* b, Fixed distance) {
    return IsThere(a) && IsThere(b) && math_Length(a->pose.position - b->pose.position) <= distance;
}

DCB* MakeEscort(int item, int ssn, FixedVec at) {
    MissionObjectRecord record;
    record.type = item;
    record.ssn = ssn;
    record.team = 1;
    record.position = at;
    record.accuracy = record.second_accuracy = 100;
    record.alert = ALERT_RED;
    record.search_timer = record.fire_timer = 10;
    record.reaction_timer = 10;
    record.vision_range = 50;
    DCB* escort = mission_SpawnObject(record);
    if (escort)
        std::string_view(escort->item->name).copy(escort->name, sizeof escort->name - 1);   // no mission names him
    return escort;
}

// --- The helicopter

void FlyTo(DCB* helicopter, FixedVec goal, Fixed arrival, int speed) {
    if (!helicopter->vehicle_ai) return;
    helicopter->vehicle_ai->steer = {.kind = STEER_POSITION, .goal = goal, .goal_value = arrival};
    ai_Post(helicopter, AI_MESSAGE_PATROL_SPEED, speed);
}

DCB* MakeHelicopter(FixedVec landing) {
    MissionObjectRecord record;
    record.type = HELICOPTER_ITEM;
    record.team = 1;
    record.position = landing + FAR_OUT;
    record.heading = 270;   // west, towards the landing place
    std::memcpy(record.profile, "H_BHawkN", sizeof record.profile);
    DCB* helicopter = mission_SpawnObject(record);
    if (!helicopter) return nullptr;
    helicopter->invulnerable = HELICOPTER_PROTECTED;
    veh_SetRotorSpeed(dcb_AsVehicle(helicopter), ROTOR_FULL_SPEED);
    ai_Post(helicopter, AI_MESSAGE_ORDER, AI_ORDER_FOLLOW_ROUTE);
    FlyTo(helicopter, landing + FixedVec{0, 0, 35 * FIXED_ONE}, 20 * FIXED_ONE, CRUISE);
    return helicopter;
}

void TakeSeat(DCB* person, DCB* helicopter) {
    VehicleDcb* vehicle = dcb_AsVehicle(helicopter);
    int seat = vehicle && !IsDead(person) && !person->mounted_on ? dcb_FindFreeSeat(vehicle, person) : -1;
    if (seat >= 0) dcb_TakeSeat(dcb_AsPerson(person), vehicle, seat);
}

bool IsOver(const DCB* helicopter, FixedVec place, Fixed distance) {
    FixedVec way = place - helicopter->pose.position;
    return math_Length2D(way.x, way.y) < distance;
}

bool HasLanded(const DCB* helicopter) {
    return helicopter->vehicle_ai && helicopter->vehicle_ai->state == HELO_PRETTY &&
           std::abs(helicopter->pose.position.z - helicopter->previous.position.z) < FIXED_ONE / 64;
}

// --- Escorts

// Either both or none.
bool MakeEscorts(Pickup* pickup, FixedVec at) {
    pickup->escort_a = MakeEscort(ESCORT_A_ITEM, ESCORT_A_SSN, at);
    pickup->escort_b = MakeEscort(ESCORT_B_ITEM, ESCORT_B_SSN, at);
    if (pickup->escort_a && pickup->escort_b) {
        if (MissionAiRecord* ai = pickup->escort_a->ai) {   // he only fetches
            ai->max_attack = 0;
            ai->flags |= AI_BLIND;
        }
        return true;
    }
    dcb_KillObject(pickup->escort_a);
    dcb_KillObject(pickup->escort_b);
    return false;
}

// Who is to be fetched, and where. Nobody fetches a player, whom the game could not do without.
bool Find(int unitSsn, int markerKey, Pickup* pickup) {
    pickup->unit = obj_FindBySsn(POOL_PEOPLE, unitSsn);
    const MarkerDcb* marker = order_FindMarker(markerKey);
    if (!pickup->unit || pickup->unit->flags & DCB_PLAYER || !marker || pickups.size() == PICKUPS_MOST) return false;
    pickup->landing = marker->pose.position;
    pickup->heading = marker->pose.yaw;
    return true;
}

// Who is near the player tells him that help comes.
void Announce() {
    const DCB* player = player_Local;
    DCB* speaker = nullptr;
    Fixed nearest = INT32_MAX;
    for (PersonDcb& person : dcb_People()) {
        if (!player || &person == player || person.team != 1 || IsDead(&person)) continue;
        FixedVec way = person.pose.position - player->pose.position;
        if (std::abs(way.x) > HEARD_WITHIN || std::abs(way.y) > HEARD_WITHIN || math_Length(way) >= nearest) continue;
        nearest = math_Length(way);
        speaker = &person;
    }
    if (speaker) wac_Speak(speaker, "DltB086C.wav", 100 * FIXED_ONE);
}

void Follow(DCB* follower, DCB* leader) {
    if (IsDead(follower) || !IsThere(leader)) return;
    follower->flags &= ~DCB_MOUNTED;
    if (follower->ai) follower->ai->alert = ALERT_RED;
    order_Follow(follower, leader);
}

void Remove(DCB** object) {
    DCB* gone = *object;   // which this record forgets at once
    dcb_KillObject(gone);
    if (gone) gone->reuse_key = 0;
}

// He shifts from one foot to the other while they come.
void Sway(DCB* unit) {
    constexpr Angle SWAY = 0x200000;
    if (!IsDead(unit)) unit->pose.yaw += game_TickCount & 64 ? SWAY : -SWAY;
}

// Who still lives leads the way to the helicopter: the escorts before him whom they fetch.
const DCB* LeadBack(Pickup* pickup) {
    DCB* lead = nullptr;
    for (DCB* person : {pickup->escort_a, pickup->escort_b, pickup->unit}) {
        if (IsDead(person)) continue;
        Follow(person, lead ? lead : pickup->helicopter);
        if (!lead) lead = person;
    }
    pickup->first_there = IsDead(pickup->escort_a) ? IsDead(pickup->escort_b) ? 0 : 2 : 1;
    return lead;
}

bool AreBack(Pickup* pickup) {
    const DCB* helicopter = pickup->helicopter;
    const DCB* lead = pickup->first_there == 1   ? pickup->escort_a
                      : pickup->first_there == 2 ? pickup->escort_b
                                                 : pickup->unit;
    if (IsDead(lead)) lead = LeadBack(pickup);
    return !lead || !helicopter || IsNear(lead, helicopter, helicopter->bounds_radius + AT_HELICOPTER);
}

// Each climbs in by himself. Whom something keeps from it is aboard in the end, too.
void ClimbIn(Pickup* pickup) {
    pickup->boarding_end = game_TickCount + BOARDING_TICKS;
    for (DCB* person : {pickup->unit, pickup->escort_a, pickup->escort_b})
        if (!IsDead(person) && !person->mounted_on && pickup->helicopter) Follow(person, pickup->helicopter);
    pickup->state = ABOARD;
}

bool AreIn(const Pickup& pickup) {
    auto isIn = [](const DCB* person) { return IsDead(person) || person->mounted_on; };
    return isIn(pickup.unit) && isIn(pickup.escort_a) && isIn(pickup.escort_b);
}

void Board(Pickup* pickup) {
    if (!pickup->boarding_end) {
        pickup->boarding_end = game_TickCount + BOARDING_TICKS;
        if (pickup->escort_a) pickup->escort_a->flags |= DCB_MOUNTED;
    }
    if (game_TickCount < pickup->boarding_end) return;
    LeadBack(pickup);
    pickup->state = WALKING_BACK;
}

// Nobody comes any more.
void GiveUp(Pickup* pickup) {
    if (pickup->unit) pickup->unit->invulnerable = 0;
    pickup->state = FINISHED;
}

void Advance(Pickup* pickup) {
    DCB *a = pickup->escort_a, *b = pickup->escort_b, *helicopter = pickup->helicopter;
    switch (pickup->state) {
    case CLOSING_IN:
        Sway(pickup->unit);
        pickup->closing = 1;
        if (IsNear(a, pickup->unit, AT_UNIT)) pickup->first_there = 1;
        if (pickup->first_there || IsDead(a) || !IsThere(pickup->unit)) pickup->state = BOARDING;
        break;
    case BOARDING:
        Board(pickup);
        break;
    case WALKING_BACK:
        if (AreBack(pickup)) ClimbIn(pickup);
        break;
    case ABOARD:
        if (helicopter && !AreIn(*pickup) && game_TickCount < pickup->boarding_end) break;
        pickup->state = TAKING_OFF;
        if (!helicopter) break;
        for (DCB* person : {pickup->unit, a, b}) TakeSeat(person, helicopter);
        ai_Post(helicopter, AI_MESSAGE_ORDER, AI_ORDER_FOLLOW_ROUTE);
        FlyTo(helicopter, pickup->landing + FixedVec{0, 0, 55 * FIXED_ONE}, FIXED_ONE, 0);
        break;
    case APPROACHING:
        if (IsDead(helicopter)) return GiveUp(pickup);
        if (IsOver(helicopter, pickup->landing, BRAKES_AT) && !pickup->closing) {
            ai_Post(helicopter, AI_MESSAGE_PATROL_SPEED, CAREFUL);
            pickup->closing = 1;
        }
        if (!IsOver(helicopter, pickup->landing, 40 * FIXED_ONE)) break;
        pickup->state = LANDING;
        break;
    case LANDING:
        if (IsDead(helicopter)) return GiveUp(pickup);
        if (!IsOver(helicopter, pickup->landing, STOPS_WITHIN)) break;
        FlyTo(helicopter, pickup->landing, 20 * FIXED_ONE, 0);
        ai_Post(helicopter, AI_MESSAGE_ORDER, AI_ORDER_LAND);
        pickup->state = LANDED;
        break;
    case LANDED:
        if (IsDead(helicopter)) return GiveUp(pickup);
        if (!HasLanded(helicopter)) break;
        for (DCB* person : {a, b}) {
            if (IsThere(person)) dcb_ServerDismount(person);
            Follow(person, pickup->unit);
        }
        pickup->first_there = 0;
        pickup->state = CLOSING_IN;
        break;
    case TAKING_OFF:
        if (!IsDead(helicopter)) {
            if (helicopter->pose.position.z < pickup->landing.z + 35 * FIXED_ONE) break;
            FlyTo(helicopter, pickup->landing + FAR_OUT, 20 * FIXED_ONE, CRUISE);
        }
        pickup->state = LEAVING;
        break;
    case LEAVING:
        if (!IsDead(helicopter) && !IsOver(helicopter, pickup->landing + FAR_OUT, 30 * FIXED_ONE)) break;
        for (DCB** object : {&pickup->unit, &pickup->escort_a, &pickup->escort_b, &pickup->helicopter}) Remove(object);
        pickup->state = FINISHED;
        break;
    default:
        pickup->state = FINISHED;
        break;
    }
}

}   // namespace

void airlift_Reset() { pickups.clear(); }

void airlift_EnableTypes() {
    for (int item : {ESCORT_A_ITEM, ESCORT_B_ITEM, HELICOPTER_ITEM}) dcb_EnableItemType(itm_FindById(item));
}

void airlift_CallEscorts(int unitSsn, int markerKey) {
    Pickup pickup{.state = CLOSING_IN};
    if (!Find(unitSsn, markerKey, &pickup) || !MakeEscorts(&pickup, pickup.landing)) return;
    Follow(pickup.escort_a, pickup.unit);
    Follow(pickup.escort_b, pickup.escort_a);
    sim_BuildNearbyLists();
    Announce();
    pickup.unit->invulnerable = UNIT_PROTECTED;
    pickups.push_back(pickup);
}

void airlift_CallHelicopter(int unitSsn, int markerKey) {
    Pickup pickup{.state = APPROACHING};
    if (!Find(unitSsn, markerKey, &pickup) || !(pickup.helicopter = MakeHelicopter(pickup.landing))) return;
    if (!MakeEscorts(&pickup, pickup.helicopter->pose.position)) return dcb_KillObject(pickup.helicopter);
    TakeSeat(pickup.escort_a, pickup.helicopter);
    TakeSeat(pickup.escort_b, pickup.helicopter);
    sim_BuildNearbyLists();
    pickup.unit->invulnerable = 3 * UNIT_PROTECTED;
    pickups.push_back(pickup);
}

void airlift_Tick() {
    for (size_t i = 0; i < pickups.size();)
        if (pickups[i].state == FINISHED)
            pickups.erase(pickups.begin() + static_cast<ptrdiff_t>(i));
        else
            Advance(&pickups[i++]);
}

bool airlift_IsActive() { return !pickups.empty(); }

void airlift_ForgetObject(const DCB* gone) {
    for (Pickup& pickup : pickups)
        for (DCB** object : {&pickup.unit, &pickup.escort_a, &pickup.escort_b, &pickup.helicopter})
            if (*object == gone) *object = nullptr;
}

// | number of pick-ups, 4 | 8 of them, 48 each: four handles, position, heading, state and three values | 28 unused |
void airlift_Save(ByteWriter* file) {
    size_t start = file->Position();
    file->U32(static_cast<uint32_t>(pickups.size()));
    for (const Pickup& p : pickups) {
        for (const DCB* object : {p.unit, p.escort_a, p.escort_b, p.helicopter}) file->U32(dcb_HandleOf(object));
        for (int32_t value : {p.landing.x, p.landing.y, p.landing.z, p.heading, int32_t{p.state}, p.closing,
                              p.first_there, p.boarding_end})
            file->I32(value);
    }
    file->Zeros(start + AIRLIFT_STATE_SIZE - file->Position());
}

void airlift_Restore(ByteReader* file) {
    airlift_Reset();
    ByteReader block = file->Part(AIRLIFT_STATE_SIZE);
    uint32_t count = std::min<uint32_t>(block.U32(), PICKUPS_MOST);
    for (uint32_t i = 0; i < count && !block.Failed(); ++i) {
        Pickup p;
        for (DCB** object : {&p.unit, &p.escort_a, &p.escort_b, &p.helicopter}) {
            *object = dcb_FromHandle(static_cast<DcbHandle>(block.U32()));
            if (!IsThere(*object)) *object = nullptr;
        }
        p.landing = {block.I32(), block.I32(), block.I32()};
        p.heading = block.I32();
        int32_t state = block.I32();
        p.state = state >= CLOSING_IN && state < FINISHED ? static_cast<PickupState>(state) : FINISHED;
        p.closing = block.I32();
        p.first_there = block.I32();
        p.boarding_end = block.I32();
        pickups.push_back(p);
    }
}
