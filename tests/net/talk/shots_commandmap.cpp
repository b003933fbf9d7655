// The command map's tabs, as the leader of a fire team sees them.
#include "core/input/mouse.h"
#include "game/actions/actions.h"
#include "game/role.h"
#include "menu/core/gamemenu.h"
#include "net/client/client.h"
#include "net/client/fireteams.h"
#include "net/client/players.h"
#include "server/rules/teams.h"
#include "server/slots/slots.h"
#include "support/party/partyclicks.h"
#include "support/party/partypicture.h"
#include "world/objects/dcb/persondcb.h"

static Picture Draw(int width, int height) {
    Party party;
    PartyMember& host = party.Host(
        {.mission = "arena_tdm.bms", .lines = "startdelay 0\n", .name = "Holt", .width = width, .height = height});
    PartyMember& guest = party.Join("Vic");
    PartyMember& third = party.Join("<b>Ann");
    auto isIn = [](PartyMember& member) { return member.Ask([] { return player_Local && client_State.entered; }); };
    party.Until([&] { return isIn(host) && isIn(guest) && isIn(third); }, 120);
    host.Ask([] {
        for (int slot : {1, 2}) server_SetPlayerTeam(server_Slots()[slot].player, server_Slots()[0].team);
    });
    party.Tick(10);
    guest.Ask([] { client_SendJoinFireTeam(0); });
    third.Ask([] { client_SendJoinFireTeam(0); });
    party.Tick(20);
    host.Ask([] { client_SendFireTeamAssign(1, std::vector<uint8_t>{1}); });
    host.Press(ACTION_COMMAND_MAP);
    party.Tick(20);

    Picture sheet(2 * width, 2 * height);
    party_Click(party, host, "RADIO_TAB_ORDERS");
    party_Click(party, host, "NEW_ORDER");
    party.Tick(5);
    party_DrawInto(&sheet, 0, 0, host, width, height);
    party_Click(party, host, "RADIO_TAB_TEAM");
    party_DrawInto(&sheet, width, 0, host, width, height);
    party_Click(party, host, "RADIO_TAB_PLAYERS");
    party_DrawInto(&sheet, 0, height, host, width, height);
    party_Click(party, host, "RADIO_TAB_RULES");
    party_DrawInto(&sheet, width, height, host, width, height);
    return sheet;
}

SHOT(net_commandmap_800) { return Draw(800, 600); }
SHOT(net_commandmap_1920) { return Draw(1920, 1080); }
