// Two programs in one match, side by side: what the host's player and his guest see of each other, say and read.
#include "combat/player/player.h"
#include "game/console/console.h"
#include "game/game.h"
#include "gfx/ghw/frame/scene.h"
#include "net/client/client.h"
#include "net/client/talk/calls.h"
#include "net/session/manager.h"
#include "server/rules/teams.h"
#include "server/slots/slots.h"
#include "shell/loop/gameloop.h"
#include "support/party.h"
#include "support/shots.h"
#include "vexa/wire/manager.h"
#include "world/sim/soldier/person.h"
#include <algorithm>

static constexpr int WIDTH = 800, HEIGHT = 600;

static void DrawInto(Picture* sheet, int left, PartyMember& member) {
    std::string pixels = member.Ask([] {
        std::string bytes(WIDTH * HEIGHT * 4, '\0');
        for (int i = 0; i < 3; ++i) Sniper_Draw();
        GpuRect all = {0, 0, WIDTH, HEIGHT};
        Ghw::ReadBackBuffer(&all, reinterpret_cast<uint32_t*>(bytes.data()), WIDTH * HEIGHT, 1);
        return bytes;
    });
    for (int y = 0; y < HEIGHT; ++y)
        std::memcpy(&sheet->pixels[static_cast<size_t>(y * sheet->width + left)],
                    &pixels[static_cast<size_t>(y * WIDTH * 4)], WIDTH * 4);
}

static bool IsPlaying(PartyMember& member) {
    return member.Ask([] { return player_Local && client_State.entered && !(player_Local->flags & DCB_HIDDEN); });
}

// Six metres from the host's player, and looking at him.
static void StandTogether(PartyMember& host, PartyMember& guest) {
    FixedPose hosts = host.Ask([] {
        player_Local->pose.pitch = 0;
        return player_Local->pose;
    });
    guest.Ask(
        [](FixedPose other) {
            player_Local->pose = {math_PointAhead(other, 6 * FIXED_ONE), other.yaw + INT32_MIN};
            sim_ResetMotionState(player_Local);
        },
        hosts);
}

SHOT(net_together) {
    Party party;
    PartyMember& host = party.Start("Holt", {.arguments = {"/HOST", "host.cfg", "/MANY"},
                                             .width = WIDTH,
                                             .height = HEIGHT,
                                             .files = {{"host.cfg", "mission \"arena_tdm.bms\"\nstartdelay 0\n"}}});
    party.port = host.Ask([] { return net_Manager.manager->Socket()->BoundPort(); });
    PartyMember& guest = party.Join("Vic", {.width = WIDTH, .height = HEIGHT});
    party.Until([&] { return IsPlaying(host) && IsPlaying(guest); }, 120);
    host.Ask([] { server_SetPlayerTeam(server_Slots()[1].player, server_Slots()[0].team); });
    StandTogether(host, guest);
    party.Tick(62);
    guest.Ask([] { inp_SendChatLine("There you are."); });
    host.Ask([] { client_SendRadio(1); });
    party.Tick(62);

    Picture sheet(2 * WIDTH, 2 * HEIGHT);
    DrawInto(&sheet, 0, host);
    DrawInto(&sheet, WIDTH, guest);
    for (PartyMember* member : {&host, &guest}) member->Ask([] { game_Session.killList = true; });
    party.Tick(320);   // the next scoreboard
    Picture lists(2 * WIDTH, HEIGHT);
    DrawInto(&lists, 0, host);
    DrawInto(&lists, WIDTH, guest);
    std::ranges::copy(lists.pixels, sheet.pixels.begin() + 2 * WIDTH * HEIGHT);
    return sheet;
}
