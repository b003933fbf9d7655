#include "server/updates/describe.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"

template <typename Message> static void AddSeats(const DCB& object, Message* message) {
    const VehicleDcb* vehicle = dcb_AsVehicle(&object);
    if (!vehicle) return;
    for (int seat = 0; seat < SEAT_DRIVER; ++seat) {
        message->passengers[seat] = vehicle->occupants[seat];
        if (vehicle->occupants[seat] != DCB_NONE) message->seat_mask |= static_cast<uint8_t>(1 << seat);
    }
    message->driver = vehicle->occupants[SEAT_DRIVER];
    message->gunner = vehicle->occupants[SEAT_GUNNER];
}

FullObjectMessage server_DescribeObject(const DCB& object) {
    FullObjectMessage message{.object = dcb_HandleOf(&object),
                              .item_id = object.item->id,
                              .kind = static_cast<uint8_t>(object.item->kind),
                              .team = static_cast<uint8_t>(object.team),
                              .flags = static_cast<uint16_t>(object.flags),
                              .identity = object.ssn,
                              .name = object.name,
                              .carrier = dcb_HandleOf(object.carrier),
                              .parent = dcb_HandleOf(object.parent),
                              .mount = dcb_HandleOf(object.mounted_on),
                              .pose = object.pose,
                              .flags2 = static_cast<uint8_t>(object.flags2),
                              .kill_byte = object.kill_byte,
                              .group = object.group,
                              .member = object.group_member};
    AddSeats(object, &message);
    const PersonDcb* person = dcb_AsPerson(&object);
    if (!person) return message;
    if (person->flags & DCB_PLAYER) message.identity = person->connection;
    message.voice = person->voice;
    message.avatar = person->avatar;
    message.character_class = static_cast<uint8_t>(person->character_class);
    return message;
}

ObjectDroppedMessage server_DescribeDropped(const DCB& object, uint16_t dropper) {
    ObjectDroppedMessage message{.object = dcb_HandleOf(&object),
                                 .item_id = object.item->id,
                                 .flags = object.flags,
                                 .pose = object.pose,
                                 .team = static_cast<uint8_t>(object.team),
                                 .dropper = dropper,
                                 .parent = dcb_HandleOf(object.parent),
                                 .weapon = object.weapon_id};
    AddSeats(object, &message);
    return message;
}
