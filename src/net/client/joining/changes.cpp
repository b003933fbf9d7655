// What a client asks when they have entered: what happened since the world was sent to them.
#include "game/role.h"
#include "net/client/client.h"
#include "net/client/handlers/handlers.h"
#include "net/client/joining/joining.h"
#include "net/client/joining/state.h"
#include "net/client/players.h"
#include "net/client/world/objects.h"
#include "net/session/quality.h"
#include "net/session/send.h"
#include "vehicles/move/wrecks.h"
#include "world/objects/avatars.h"
#include "world/objects/dcb/pools.h"

static void AskForEnded(uint16_t first) {
    net_SendToServer(EndedObjectsRequest{client_Setup.world_begun, client_State.spawn_stamp, first});
}

void client_AskForChanges() {
    if (game_Role.host) return;
    AskForEnded(/*first=*/0);
    net_SendToServer(ChangedSideRequest{});
    net_SendToServer(GameInfoRequest{});
    net_SendToServer(FreePeopleRequest{});
    net_ReportNetProblem(PROBLEMS_FORGOTTEN);   // loading has kept them from listening
}

void client_OnEndedObjects(const EndedObjectsMessage& message) {
    if (game_Role.host) return;
    for (const HandleEntry& entry : message.objects) obj_ApplyNetEvent(entry.object, /*value=*/0, DESTROY_QUIET);
    if (!message.objects.empty() && message.next != DCB_NONE) AskForEnded(message.next);
}

void client_OnChangedSide(const ChangedSideMessage& message) {
    static constexpr int TEAMS = 4;
    DCB* object = dcb_FromHandle(message.object);
    if (game_Role.host) return;
    if (object && object->item && message.team <= TEAMS) {
        object->team = static_cast<int8_t>(message.team);
        if (PersonDcb* person = dcb_AsPerson(object); person && (person->flags & DCB_PLAYER)) {
            avatar_Table.BindObject(person, message.avatar);
            person->voice = message.voice;
        }
    }
    if (message.place < UINT16_MAX) net_SendToServer(ChangedSideRequest{static_cast<uint16_t>(message.place + 1)});
}

void client_OnFreePeople(const FreePeopleMessage& message) {
    if (game_Role.host) return;
    for (const FreePeopleMessage::Place& place : message.places) {
        PersonDcb* person = dcb_AsPerson(dcb_GetObjectChecked(POOL_PEOPLE, place.index));
        if (!person || !person->item) continue;
        if (ClientPlayerEntry* entry = client_FindPlayer(person)) entry->object = nullptr;
        client_OnObjectDeleted({{dcb_HandleOf(person)}});
    }
}
