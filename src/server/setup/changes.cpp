// What has happened between the moment in which a client got the world and their entry, as they ask for it.
#include "combat/rules/score/gameinfo.h"
#include "game/game.h"
#include "net/session/send.h"
#include "server/server.h"
#include "server/setup/setup.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/fader.h"

static bool IsRunning() { return server_State.join_steps && !game_Session.game_over; }

// --- Who died, and what was destroyed

static bool IsBetween(uint32_t time, uint32_t from, uint32_t to) { return time - from <= to - from; }   // times wrap

static bool HasEnded(const DCB& object, const EndedObjectsRequest& request) {
    return object.item && object.event_time && !(object.flags & DCB_PLAYER) &&
           IsBetween(static_cast<uint32_t>(object.event_time), request.from, request.to) &&
           ((object.flags & (DCB_DEAD | DCB_WRECK)) || object.health < 1);
}

void server_OnEndedObjects(ServerPlayerSlot* slot, const EndedObjectsRequest& request) {
    if (!IsRunning()) return;
    EndedObjectsMessage message;
    int index = request.first & 0xFFF;
    for (int pool = request.first >> 12; pool <= POOL_STATIC; ++pool, index = 0)
        for (; index < dcb_GetCount(pool); ++index) {
            const DCB* object = dcb_GetObject(pool, index);
            if (!HasEnded(*object, request)) continue;
            if (message.objects.size() == EndedObjectsMessage::MOST) {
                message.next = dcb_HandleOf(object);
                return net_Send(ToPlayer(slot), std::move(message));
            }
            message.objects.push_back({dcb_HandleOf(object)});
        }
    if (!message.objects.empty()) net_Send(ToPlayer(slot), std::move(message));
}

// --- What was taken over

void server_OnChangedSide(ServerPlayerSlot* slot, const ChangedSideRequest& request) {
    if (!IsRunning() || request.place >= server_State.changed_sides.size()) return;
    const DCB* object = dcb_FromHandle(server_State.changed_sides[request.place]);
    if (!object) return;
    ChangedSideMessage message{request.place, dcb_HandleOf(object), static_cast<uint8_t>(object->team)};
    if (const PersonDcb* person = dcb_AsPerson(object); person && (person->flags & DCB_PLAYER)) {
        message.avatar = person->avatar;
        message.voice = person->voice;
    }
    net_Send(ToPlayer(slot), message);
}

// --- Who is gone

void server_OnFreePeople(ServerPlayerSlot* slot, const FreePeopleRequest&) {
    if (!IsRunning()) return;
    FreePeopleMessage message;
    uint16_t index = 0;
    for (const PersonDcb& person : dcb_People()) {
        if (!person.item) message.places.push_back({index});
        ++index;
    }
    net_Send(ToSlot(slot), std::move(message));
}

void server_SendGameInfo(const Recipients& to) {
    ByteWriter body;
    gameinfo_Build(&game_Info);
    if (gameinfo_Write(&game_Info, &body) == 0) net_SendToSelected(to, GAME_INFO_MESSAGE, DELIVER_ALWAYS, body.Data());
}

void server_OnGameInfo(ServerPlayerSlot* slot, const GameInfoRequest&) { server_SendGameInfo(ToSlot(slot)); }
