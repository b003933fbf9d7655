// Objects that come while the mission runs: players who join, vehicles from a bay, weapons that somebody has dropped.
#include "core/text/format.h"
#include "game/role.h"
#include "missions/load/create.h"
#include "net/client/handlers/handlers.h"
#include "net/client/joining/objects.h"
#include "world/objects/avatars.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include <cstdio>

static constexpr int TEAMS = 4;

// An empty record in its place, whatever was there. Null: it cannot be, or it is the local player's.
static DCB* Replace(DcbHandle place, int itemId) {
    DCB* there = dcb_FromHandle(place);
    if (game_Role.host || !there || there == player_Local || !player_Local) return nullptr;
    if (there->item) dcb_KillObject(there);
    return client_PrepareObject(place, itemId);
}

static DCB* Find(uint16_t handle) {
    DCB* object = dcb_FromHandle(handle);
    return object && object->item ? object : nullptr;
}

// Null when it rides on the object itself, over whatever others.
static DCB* ParentFor(const DCB* object, uint16_t handle) {
    static constexpr int STEPS_MOST = 20;
    int steps = 0;
    for (const DCB* at = Find(handle); at; at = at->parent)
        if (at == object || ++steps == STEPS_MOST) return nullptr;
    return Find(handle);
}

template <typename Message> static void TakeFields(DCB* object, const Message& message) {
    object->pose = object->previous = message.pose;
    object->flags = message.flags;
    object->team = object->original_team = message.team <= TEAMS ? static_cast<int8_t>(message.team) : int8_t{0};
    object->parent = ParentFor(object, message.parent);
    std::snprintf(object->name, sizeof object->name, "%s", text_Printable(message.name).c_str());
}

// Whoever sits in it says so in their own state.
static void TakeSeats(DCB* object, const auto& message) {
    VehicleDcb* vehicle = dcb_AsVehicle(object);
    if (!vehicle) return;
    std::ranges::copy(message.passengers, vehicle->occupants);
    vehicle->occupants[SEAT_DRIVER] = message.driver;
    vehicle->occupants[SEAT_GUNNER] = message.gunner;
}

static void TakePerson(PersonDcb* person, const FullObjectMessage& message) {
    (person->flags & DCB_PLAYER ? person->connection : person->ssn) = message.identity;
    person->body_yaw = message.pose.yaw;
    person->flags2 = message.flags2;
    person->voice = message.voice;
    person->avatar = message.avatar;
    person->character_class = message.character_class <= 9 ? message.character_class : 0;
    mission_AllocAiRecord(person);
}

void client_OnFullObject(const FullObjectMessage& message) {
    DCB* object = Replace(message.object, message.item_id);
    if (!object) return;
    TakeFields(object, message);
    object->carrier = Find(message.carrier);
    object->kill_byte = message.kill_byte;
    TakeSeats(object, message);
    PersonDcb* person = dcb_AsPerson(object);
    if (person)
        TakePerson(person, message);
    else
        object->ssn = message.identity;
    client_JoinGroup(object, message.group, message.member);
    client_FindAttachment(object);
    if (!person && (object->item->attrib & ITEM_AIDATA)) mission_AllocAiRecord(object);
    mission_FinishObject(object);
    if (person) {
        dcb_SetFullHealth(person);   // with the bonus of their class
        if (person->flags & DCB_PLAYER) avatar_Table.BindObject(person, person->avatar);
        if (person->flags & DCB_DEAD) person->health = 0;
    }
}

void client_OnObjectDropped(const ObjectDroppedMessage& message) {
    DCB* object = Replace(message.object, message.item_id);
    if (!object) return;
    TakeFields(object, message);
    object->weapon_id = static_cast<uint8_t>(message.weapon);
    TakeSeats(object, message);
    mission_FinishObject(object);
    object->velocity = math_PointAhead({{}, object->pose.yaw}, DropRequest::SLOW_SPEED);   // it falls, as for the host
}
