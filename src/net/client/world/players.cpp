// Players who change sides or lie wounded.
#include "net/client/players.h"
#include "combat/player/aim/goals.h"
#include "combat/player/player.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/settings/profile.h"
#include "hud/messageline.h"
#include "net/client/client.h"
#include "net/client/handlers/handlers.h"
#include "net/session/send.h"
#include "server/rules/teams.h"
#include "world/objects/avatars.h"
#include "world/objects/dcb/pools.h"
#include <utility>

static constexpr int TEAMS = 4;

// Each side has weapons of its own: they go on with what they have chosen for the new one.
static void TakeLoadoutOfSide(int team) {
    const LoadoutRecord* record = profile_CurrentLoadout();
    if (record && game_Role.network_game)
        client_SendChosenLoadout(team, record->side[team == 2 || team == 4].characterClass);
}

// Whoever lies dead reads which side they are on, and no longer what has stopped them.
static void TellNewSide(const std::string& name, int team) {
    std::string text = server_DescribeNewSide(name, team);
    if (text.empty()) return;
    hud_SetMessageLine(text);
    client_State.last_notice = std::move(text);
}

void client_OnTeamChange(const TeamChangeMessage& message) {
    PersonDcb* person = dcb_AsPerson(dcb_FromHandle(message.object));
    DCB* object = dcb_FromHandle(message.object);
    if (!object || !object->item || message.team > TEAMS) return;
    if (!game_Role.host) object->team = static_cast<int8_t>(message.team);
    if (!person || !(person->flags & DCB_PLAYER)) return;
    ClientPlayerEntry* entry = client_FindPlayer(person);
    if (entry) entry->team = message.team;
    if (person == player_Local) {
        TakeLoadoutOfSide(message.team);
        TellNewSide(entry ? entry->name : game_Start.player_name, message.team);
    }
    if (person == player_Local) {
        client_AskForPlayers();   // a side hears nothing of the other's fire teams
    } else {
        if (entry) net_SendToServer(PlayerInfoRequest{entry->slot, INFO_TEAM});
        net_SendToServer(RosterRequest{});
    }
    if (person == player_Local && !gametype_IsCoop(game_Start.game_type)) player_ListGoalsByType();
    if (game_Role.host) return;
    person->voice = message.voice;
    avatar_Table.BindObject(person, message.avatar);
}

void client_OnWounded(const WoundedMessage& message) {
    static constexpr int CALLS = 0x80;   // beside the seconds
    const DCB* person = dcb_FromHandle(message.player);
    ClientPlayerEntry* entry = client_FindPlayer(person);
    if (!entry) return;
    entry->countdown = message.seconds & ~CALLS;
    entry->calls_medic = message.seconds & CALLS;
}
