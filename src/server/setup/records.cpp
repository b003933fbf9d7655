#include "server/setup/records.h"
#include "missions/load/records.h"
#include "vehicles/ai/record.h"
#include "vehicles/move/rotors.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/airecord.h"
#include "world/objects/mission/fader.h"
#include "worldrender/particles/particles.h"

// Fields that come with a flag come when they are not 0.
template <typename Record> static void Mark(Record* record, uint32_t flag, bool comes) {
    if (comes) record->has = static_cast<decltype(record->has)>(record->has | flag);
}

template <typename Record> static void DescribePlace(const DCB& object, Record* record) {
    record->pose = object.pose;
    Mark(record, Record::HAS_HEADING, object.pose.yaw);
    Mark(record, Record::HAS_PITCH, object.pose.pitch);
    Mark(record, Record::HAS_ROLL, object.pose.roll);
}

// What buildings and moving things have in common.
template <typename Record> static void DescribeThing(const DCB& object, Record* record) {
    record->item_id = object.item->id;
    DescribePlace(object, record);
    record->team = static_cast<uint8_t>(object.team);
    record->flags = object.flags;
    record->state = object.state_byte;
    record->group = object.group;
    record->member = object.group_member;
    record->break_state = static_cast<uint8_t>(object.break_state);
    record->zone = object.zone;
    record->zone_radius = object.zone_radius;
    Mark(record, Record::HAS_TEAM, record->team);
    Mark(record, Record::HAS_FLAGS, record->flags);
    Mark(record, Record::HAS_GROUP, record->group);
    Mark(record, Record::HAS_MEMBER, record->member);
    Mark(record, Record::HAS_BREAK_STATE, record->break_state);
    Mark(record, Record::HAS_RADIUS, !object.zone && (object.item->attrib & ITEM_SPAWN_POINT));
}

static uint32_t ListOpenDoors(const DCB& object) {
    uint32_t open = 0;
    for (int part = 1; part <= std::min(object.item->door_count, 31); ++part)
        if (const Fader* fader = fader_Get(object.first_fader + part - 1))
            if (fader->state == FADER_OPENING || fader->state == FADER_OPEN) open |= 1u << part;
    return open;
}

StaticRecord server_DescribeStatic(const DCB& object) {
    StaticRecord record;
    if (!object.item) return record;
    DescribeThing(object, &record);
    bool hasDoors = object.first_fader >= 0;
    record.parts = hasDoors ? ListOpenDoors(object) : object.hidden_parts;
    Mark(&record, StaticRecord::HAS_PARTS, hasDoors || record.parts);
    return record;
}

static void DescribeSeats(const VehicleDcb& vehicle, MovingRecord* record) {
    for (int seat = 0; seat < SEATS; ++seat) {
        record->occupants[seat] = vehicle.occupants[seat];
        if (vehicle.occupants[seat] == DCB_NONE) continue;
        if (seat < SEAT_DRIVER) record->seat_mask |= static_cast<uint8_t>(1 << seat);
        Mark(record, MovingRecord::HAS_SEATS, /*comes=*/true);
    }
}

static void DescribeAi(const VehicleDcb& vehicle, MovingRecord* record) {
    if (const MissionAiRecord* ai = vehicle.ai; ai && (vehicle.item->attrib & ITEM_AIDATA)) {
        record->ai_flags = ai->flags;
        record->ai_alert = ai->alert;
        record->ai_profile = ai->profile;
        Mark(record, MovingRecord::HAS_AI, /*comes=*/true);
    }
    if (const AiVehicleRecord* mind = vehicle.vehicle_ai) {
        record->mind = static_cast<uint8_t>(mind->state);
        if (mind->flies && mind->state == HELO_PRETTY) record->mind |= MovingRecord::MIND_PARKED;
        Mark(record, MovingRecord::HAS_MIND, record->mind);
    }
}

MovingRecord server_DescribeMoving(VehicleDcb& vehicle) {
    MovingRecord record{.object = dcb_HandleOf(&vehicle)};
    DescribeThing(vehicle, &record);
    if (vehicle.vehicle_ai) record.state = veh_DescribeEngine(vehicle);
    if (vehicle.flags & DCB_DEAD) record.team = static_cast<uint8_t>(vehicle.original_team);   // it comes back on it
    Mark(&record, MovingRecord::HAS_TEAM, record.team);
    if (vehicle.zone) {
        record.has &= static_cast<uint16_t>(~MovingRecord::HAS_RADIUS);
        Mark(&record, MovingRecord::HAS_ZONE, /*comes=*/true);
    }
    if (vehicle.item->attrib & ITEM_AIDATA) record.name = vehicle.name;
    record.parts = vehicle.hidden_parts;
    record.carrier = dcb_HandleOf(vehicle.carrier);
    record.parent = dcb_HandleOf(vehicle.parent);
    Mark(&record, MovingRecord::HAS_PARTS, record.parts);
    Mark(&record, MovingRecord::HAS_CARRIER, vehicle.carrier);
    Mark(&record, MovingRecord::HAS_PARENT, vehicle.parent);
    DescribeSeats(vehicle, &record);
    DescribeAi(vehicle, &record);
    return record;
}

PersonRecord server_DescribePerson(const PersonDcb& person) {
    return {.object = dcb_HandleOf(&person),
            .type = person.item->person_type,
            .item_id = person.item->id,
            .identity = person.flags & DCB_PLAYER ? person.connection : person.ssn,
            .name = person.name,
            .flags = static_cast<uint16_t>(person.flags),
            .pose = person.pose,
            .team = static_cast<uint8_t>(person.team),
            .flags2 = static_cast<uint8_t>(person.flags2),
            .voice = person.voice,
            .avatar = person.avatar,
            .character_class = static_cast<uint8_t>(person.character_class),
            .alert = person.ai ? person.ai->alert : uint8_t{0},
            .kill_byte = person.kill_byte,
            .group = person.group,
            .member = person.group_member,
            .seat = person.seat,
            .mount_kind = static_cast<uint8_t>(person.mount_kind),
            .mount = dcb_HandleOf(person.mounted_on)};
}

MarkerRecord server_DescribeMarker(const MarkerDcb& marker) {
    MarkerRecord record;
    if (!marker.item) return record;
    record = {.item_id = marker.item->id,
              .pose = marker.pose,
              .size = marker.size,
              .zone_radius = marker.zone_radius,
              .ssn = static_cast<uint16_t>(marker.ssn),
              .team = static_cast<uint8_t>(marker.team),
              .name_number = static_cast<uint16_t>(marker.name_number),
              .zone = marker.zone};
    if (record.item_id == TYPE_EFFECT_MARKER) {
        record.zone_radius = ptl_GetEffectNumber(marker.effect_name);
        record.name_number = static_cast<uint16_t>(marker.effect_key);
    }
    Mark(&record, MarkerRecord::HAS_HEADING, marker.pose.yaw);
    Mark(&record, MarkerRecord::HAS_SIZE, record.size);
    Mark(&record, MarkerRecord::HAS_RADIUS, record.zone_radius);
    Mark(&record, MarkerRecord::HAS_TEAM, record.team);
    Mark(&record, MarkerRecord::HAS_NAME_NUMBER, record.name_number);
    Mark(&record, MarkerRecord::HAS_ZONE, record.zone);
    return record;
}
