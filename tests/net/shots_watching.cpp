// Who only watches: what they see in the course of a match, and how the others see them.
#include "combat/player/player.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "net/client/client.h"
#include "net/session/joining/lan.h"
#include "server/slots/playerlist.h"
#include "support/party/partypicture.h"
#include "world/objects/dcb/dcb.h"

static constexpr int WIDTH = 800, HEIGHT = 600;

SHOT(net_watching) {
    Party party;
    PartyMember& host = party.Host({.mission = "arena_tdm.bms",
                                    .lines = "startdelay 0\nmpnumspectatorsmax 2\n",
                                    .name = "Holt",
                                    .width = WIDTH,
                                    .height = HEIGHT});
    party.Until([&] { return host.Ask([] { return client_State.entered; }); }, 120);
    PartyMember& watcher = party.Join("Vic", {.width = WIDTH, .height = HEIGHT});
    watcher.Ask([] {
        net_JoinTarget.only_watches = true;
        cfg_Settings.enable_keyboardtips = 1;
    });
    party.Until([&] { return watcher.Ask([] { return client_State.entered && client_State.spectator; }); }, 120);

    Picture sheet(3 * WIDTH, 2 * HEIGHT);
    auto draw = [&](int column, int row, PartyMember& member) {
        party_DrawInto(&sheet, column * WIDTH, row * HEIGHT, member, WIDTH, HEIGHT);
    };
    party.Tick(31);
    draw(0, 0, watcher);
    draw(1, 0, host);
    watcher.Press(ACTION_KILL_LIST);   // it came by itself
    watcher.Press(ACTION_SPECTATOR_NEXT);
    party.Tick(2);
    draw(2, 0, watcher);
    watcher.Press(ACTION_SPECTATOR_MODE);
    party.Tick(2);
    watcher.Hold(ACTION_BACK);
    party.Tick(62);
    draw(0, 1, watcher);
    for (PartyMember* member : {&host, &watcher}) member->Ask([] { game_Session.kill_list = true; });
    host.Ask([] { server_SendScoreboard(); });
    party.Tick(2);
    draw(1, 1, watcher);
    draw(2, 1, host);
    return sheet;
}
