// The tables that the world comes in. Whatever they say is checked: an object is made only once, and only while the
// mission starts.
#include "net/client/joining/objects.h"
#include "core/text/format.h"
#include "missions/load/create.h"
#include "missions/save/objects.h"
#include "net/client/joining/joining.h"
#include "net/client/joining/state.h"
#include "render/manager/manager.h"
#include "vehicles/ai/states/states.h"
#include "vehicles/move/wrecks.h"
#include "world/models/animmap.h"
#include "world/models/animstates.h"
#include "world/models/pose/attach.h"
#include "world/objects/avatars.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include "world/sim/soldier/person.h"
#include "world/terrain/data/tiledata.h"
#include "worldrender/particles/particles.h"
#include <algorithm>
#include <cstdio>
#include <utility>

static constexpr int TEAMS = 4;

// --- Single objects

DCB* client_PrepareObject(DcbHandle place, int itemId) {
    // A place that exists may still be empty. The handle is claimed only after mission_TakeType
    // has accepted the item, so a refused item claims nothing.
    DCB* object = dcb_FromHandle(place);
    if (!object || !mission_TakeType(object, itemId)) return nullptr;
    dcb_ClaimHandle(place);
    return object;
}

// The group is also the index of the list that client_FindAttachment searches for taken places, so
// an object must have joined before its attachment is looked for.
void client_JoinGroup(DCB* object, uint8_t group, uint8_t member) {
    object->group = group;
    object->group_member = member;
    mission_ObjectSets.Add(group, object);
}

// Things that cannot be hurt have lost their number: they take the first place that nobody has.
void client_FindAttachment(DCB* object) {
    const DCB* parent = object->parent;
    // Attachments count from 1 and 0 means none: the entry at index 2 of the parent's table is
    // stored as 3. An object that finds no place keeps the 0.
    object->attachment = 0;
    // Parent and child must share a group that is not 0, because isFree searches that group's list
    // alone for others on the same parent.
    if (!parent || !parent->item || !object->group || object->group != parent->group) return;
    auto isFree = [&](int place) {
        return std::ranges::none_of(mission_ObjectSets.lists[object->group], [&](const DCB* other) {
            return other != object && other->parent == parent && other->attachment == place + 1;
        });
    };
    for (int place = 0; place < ITEM_ATTACHMENTS; ++place) {
        // The member number is an index into the parent's attachments, and UINT8_MAX says that it
        // is lost. Member 2 may take index 2 alone; member 255 takes the first free index whose
        // item fits.
        bool isItsOwn = object->group_member == place || object->group_member == UINT8_MAX;
        if (parent->item->attachments[place].item_id != object->item->id || !isItsOwn || !isFree(place)) continue;
        object->attachment = static_cast<uint8_t>(place + 1);
        return;
    }
}

// Teams 0 to 4 pass, the last included. A 5 or more becomes 0.
static int8_t TeamOf(uint8_t team) { return team <= TEAMS ? static_cast<int8_t>(team) : int8_t{0}; }

static void SetName(DCB* object, const std::string& name) {
    // The text comes from the server, so it is passed as an argument and not as the format. Longer
    // names are cut to the field.
    std::snprintf(object->name, sizeof object->name, "%s", text_Printable(name).c_str());
}

// Null: not now, not twice, or not possible.
static DCB* Make(DcbHandle place, int pool, int itemId) {
    const DCB* there = dcb_FromHandle(place);
    // A handle has its pool above the low 12 bits, so a record that names a place of another pool
    // than its table's is refused. An item that is already there means the place was filled
    // before; the first record stays.
    if (!client_Setup.takes_world || place >> 12 != pool || !there || there->item) return nullptr;
    return client_PrepareObject(place, itemId);
}

// What static and moving records have in common. The object must come from Make, which gives it
// its item; joining the group is part of this step.
template <typename Record> static void TakeThing(DCB* object, const Record& record) {
    object->pose = record.pose;
    object->team = object->original_team = TeamOf(record.team);
    object->flags = record.flags;
    object->state_byte = record.state;
    object->break_state = record.break_state;
    object->zone = record.zone;
    object->zone_radius = static_cast<int16_t>(record.zone_radius);
    if (object->zone) object->spawn_active = FIXED_ONE;
    client_JoinGroup(object, record.group, record.member);
}

static void OpenDoors(const DCB& object, uint32_t open) {
    // Bit 0 belongs to no door: bit 1 opens the first fader, bit 2 the one after it. With open =
    // 6, parts 1 and 2 are opened through first_fader and first_fader + 1. The limit of 31 keeps
    // the shift within the 32 bits.
    for (int part = 1; part <= std::min(object.item->door_count, 31); ++part)
        if (Fader* fader = open >> part & 1 ? fader_Get(object.first_fader + part - 1) : nullptr) {
            fader->state = FADER_OPEN;
            fader->value = FIXED_ONE;
        }
}

// --- The tables

void client_OnWorldBegins(const WorldBeginsMessage& message) { client_Setup.world_begun = message.stamp; }

// The stamp ends the wait in client_SendWorldStateRequest, which goes on until this is no longer
// 0.
void client_OnWorldEnds(const WorldEndsMessage& message) { client_Setup.world_ended = message.stamp; }

static DcbHandle PlaceIn(int pool, size_t index) {
    // Pool 2 and index 5 make 0x2005. An index above 0xFFF would run into the bits of the pool, so
    // it gives DCB_NONE instead.
    return index > 0xFFF ? DCB_NONE : static_cast<DcbHandle>(static_cast<size_t>(pool) << 12 | index);
}

void client_OnStaticTable(const StaticTableMessage& table) {
    size_t index = table.first;
    for (const StaticRecord& record : table.records) {
        // Static records carry no handle: their position in the table is their place. The index
        // therefore moves on for empty and refused records too, or all that follow would land in
        // the wrong places.
        DcbHandle place = PlaceIn(POOL_STATIC, index++);
        DCB* object = record.item_id ? Make(place, POOL_STATIC, record.item_id) : nullptr;
        if (!object) continue;
        TakeThing(object, record);
        // The same bits have two meanings. For an object with faders they are its open doors, for
        // others its hidden parts.
        if (object->first_fader >= 0)
            OpenDoors(*object, record.parts);
        else
            object->hidden_parts = record.parts;
    }
    gfx_Manager.RedrawLoadingProgress();
}

static void TakeAi(DCB* object, const MovingRecord& record) {
    // Items without ITEM_AIDATA get no AI record, and if none can be had, the object stays without
    // one.
    MissionAiRecord* ai = object->item->attrib & ITEM_AIDATA ? mission_AllocAiRecord(object) : nullptr;
    if (!ai) return;
    ai->flags = record.ai_flags;
    // A value out of range goes to the nearer end. The calm level starts equal to the present one.
    ai->alert = ai->calm_alert = static_cast<uint8_t>(std::clamp<int32_t>(record.ai_alert, ALERT_GREEN, ALERT_RED));
    std::snprintf(ai->profile, sizeof ai->profile, "%s", record.ai_profile.c_str());
}

void client_OnMovingTable(const MovingTableMessage& table) {
    for (const MovingRecord& record : table.records) {
        // Unlike static records, these name their places. The first without one ends the table,
        // and what follows it is not read.
        if (record.object == DCB_NONE) return;
        DCB* object = Make(record.object, POOL_MOVING, record.item_id);
        if (!object) continue;
        TakeThing(object, record);
        if (object->item->attrib & ITEM_AIDATA) SetName(object, record.name);
        object->hidden_parts = record.parts;
        object->carrier = dcb_FromHandle(record.carrier);   // they may come later: client_SettleWorld looks again
        object->parent = dcb_FromHandle(record.parent);
        TakeAi(object, record);
        // Kept by handle until client_SettleWorld, where SettleMind looks it up under the same
        // handle.
        if (record.has & MovingRecord::HAS_MIND) client_Setup.minds[record.object] = record.mind;
        if (object->flags & DCB_DEAD) object->flags |= DCB_WRECK;
    }
    gfx_Manager.RedrawLoadingProgress();
}

void client_OnPeopleTable(const PeopleTableMessage& table) {
    for (const PersonRecord& record : table.records) {
        PersonDcb* person = record.type ? dcb_AsPerson(Make(record.object, POOL_PEOPLE, record.item_id)) : nullptr;
        if (!person) continue;
        // Taken before the identity, because DCB_PLAYER decides whether that number is stored as a
        // connection or as an ssn.
        person->flags = record.flags;
        // person->ai is written further down. Without an AI record the rest of the table is given
        // up, not just this person.
        if (!mission_AllocAiRecord(person)) return;
        SetName(person, record.name);
        (person->flags & DCB_PLAYER ? person->connection : person->ssn) = record.identity;
        person->pose = record.pose;
        person->body_yaw = record.pose.yaw;
        person->team = person->original_team = TeamOf(record.team);
        person->flags2 = record.flags2;
        person->voice = record.voice;
        person->avatar = record.avatar;
        // Classes above 9 become 0. This has to stand before dcb_SetFullHealth, since the health
        // depends on the class.
        person->character_class = record.character_class <= 9 ? record.character_class : 0;
        person->ai->alert = std::min<uint8_t>(record.alert, ALERT_RED);
        person->kill_byte = record.kill_byte;
        person->seat = record.seat;
        person->mount_kind = record.mount_kind <= MOUNT_DRIVER_ONLY ? record.mount_kind : int32_t{MOUNT_NONE};
        person->mounted_on = dcb_FromHandle(record.mount);
        client_JoinGroup(person, record.group, record.member);
        dcb_SetFullHealth(person);   // with the bonus of their class
    }
}

void client_OnMarkerTable(const MarkerTableMessage& table) {
    size_t index = table.first;
    for (const MarkerRecord& record : table.records) {
        DcbHandle place = PlaceIn(POOL_MARKERS, index++);
        MarkerDcb* marker = record.item_id ? dcb_AsMarker(Make(place, POOL_MARKERS, record.item_id)) : nullptr;
        if (!marker) continue;
        marker->pose = record.pose;
        marker->size = record.size;
        marker->zone_radius = static_cast<int16_t>(record.zone_radius);
        marker->ssn = record.ssn;
        marker->team = marker->original_team = TeamOf(record.team);
        marker->name_number = record.name_number;
        marker->zone = record.zone;
        if (record.item_id == TYPE_EFFECT_MARKER) {
            // For an effect marker the radius field carries the effect's number. It is taken out
            // and 0 is left behind, so that the number does not remain as a radius. A number
            // without a name gives an empty one.
            const char* effect = ptl_GetEffectName(std::exchange(marker->zone_radius, int16_t{0}));
            std::snprintf(marker->effect_name, sizeof marker->effect_name, "%s", effect ? effect : "");
            marker->effect_key = record.name_number;
        }
        // Places are numbered in the order in which they come, from the 0 that
        // client_SendWorldStateRequest sets. Once LOCATION_NAMES are given out, further markers
        // get no number.
        if (record.item_id == TYPE_LOCATION && client_Setup.locations < LOCATION_NAMES)
            marker->location = client_Setup.locations++;   // the names come when they enter
    }
}

void client_OnTileData(const TileDataMessage& message) {
    // Terrain pieces obey the same gate as the objects: outside the wait for the world they are
    // dropped.
    if (client_Setup.takes_world) polytrn_ReadTileDataPiece(message.piece);
}

// --- When everything is there

// What rides on what must exist, and end somewhere.
void client_LinkObjects() {
    for (int pool : {POOL_PEOPLE, POOL_MOVING})
        for (int i = 0; i < dcb_GetCount(pool); ++i) {
            DCB* object = dcb_GetObject(pool, i);
            // A handle may have led to a place that no record filled. Such a link points to a
            // record without an item and is cleared before anything follows it.
            for (DCB** link : {&object->parent, &object->carrier, &object->mounted_on})
                if (*link && !(*link)->item) *link = nullptr;
            int steps = 0;
            // A chain of parents may run in a circle, so the walk stops at 20 steps and the object
            // then loses its parent. If A rides on B and B on A, the walk from A reaches 20 and A
            // is cut loose; B, looked at later, has one step and keeps A.
            for (const DCB* at = object->parent; at && steps < 20; at = at->parent) ++steps;
            if (steps == 20) object->parent = nullptr;
            bool isHeld = object->carrier && (object->flags & DCB_CARRIED);   // else only theirs: a mine, a vehicle
            // The first object found for a carrier is the one it holds; a second does not replace
            // it, and nothing carries itself.
            if (isHeld && !object->carrier->carried && object->carrier != object) object->carrier->carried = object;
        }
    // A loop of its own, because finding an attachment compares the parents of other objects, and
    // those must all have been checked first.
    for (DCB& object : dcb_Moving())
        if (object.item) client_FindAttachment(&object);
}

static void SettleWreck(DCB* object) {
    object->health = 0;
    attach_FreeLights(object);
    // The pending husk becomes the model at once and its field is emptied, so that it is not taken
    // a second time.
    if (object->pending_husk) object->husk_model = std::exchange(object->pending_husk, nullptr);
    VehicleDcb* vehicle = dcb_AsVehicle(object);
    // Other objects end here: motion, start mark and team concern vehicles alone.
    if (!vehicle || !obj_IsVehicle(vehicle)) return;
    vehicle->move = veh_GetWreckMotion(vehicle);
    vehicle->wreck_started = true;
    vehicle->team = 0;   // until it comes back
}

static void SettleMind(VehicleDcb* vehicle) {
    auto mind = client_Setup.minds.find(dcb_HandleOf(vehicle));
    if (!vehicle->vehicle_ai || mind == client_Setup.minds.end()) return;
    // The parked mark shares the byte with the state and is taken off first. What remains is
    // assumed only if this vehicle's AI has such a state; otherwise it keeps the one it has.
    int state = mind->second & ~MovingRecord::MIND_PARKED;
    if (ai_IsStateOf(*vehicle->vehicle_ai, state)) ai_AssumeState(vehicle->vehicle_ai, state);
}

static void SettlePerson(PersonDcb* person) {
    // Stands before the test for the dead, since a dead player needs the avatar as well.
    if (person->flags & DCB_PLAYER) avatar_Table.BindObject(person, person->avatar);
    if (!(person->flags & DCB_DEAD)) return;
    person->health = 0;
    // State and request are set alike, so that no change to another animation is left open for the
    // body.
    person->body_state = person->requested_body = ANIM_DEATH_BULLET;
    if (person->body_channel) animmap_SetAnimation(person->body_channel, person->body_state);
    sim_SettleAnimation(person);
}

void client_SettleWorld() {
    for (DCB& object : dcb_Static())
        if (object.item && (object.flags & DCB_DEAD)) SettleWreck(&object);
    for (VehicleDcb& object : dcb_Moving()) {
        if (!object.item) continue;
        if (object.flags & DCB_DEAD) SettleWreck(&object);
        SettleMind(&object);
    }
    for (PersonDcb& person : dcb_People())
        if (person.item) SettlePerson(&person);
    save_RestoreSeats();
    // The handles mean something in this world alone, and a later one must not find them.
    client_Setup.minds.clear();
}
