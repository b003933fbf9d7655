// Two programs in one match, side by side: what the host's player and a guest see of each other, say and read.
#include "combat/player/player.h"
#include "combat/wounds/death.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "input/console/console.h"
#include "input/console/prompt.h"
#include "net/client/client.h"
#include "net/client/talk/calls.h"
#include "server/rules/teams.h"
#include "server/slots/slots.h"
#include "support/party/partypicture.h"
#include "world/sim/soldier/person.h"

static constexpr int WIDTH = 800, HEIGHT = 600;

static bool IsPlaying(PartyMember& member) {
    return member.Ask([] { return player_Local && client_State.entered && !(player_Local->flags & DCB_HIDDEN); });
}

// Six metres from the host's player, and looking at them.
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
    PartyMember& host = party.Host(
        {.mission = "arena_tdm.bms", .lines = "startdelay 0\n", .name = "Holt", .width = WIDTH, .height = HEIGHT});
    PartyMember& guest = party.Join("Vic", {.width = WIDTH, .height = HEIGHT});
    party.Until([&] { return IsPlaying(host) && IsPlaying(guest); }, 120);
    host.Ask([] { server_SetPlayerTeam(server_Slots()[1].player, server_Slots()[0].team); });
    StandTogether(host, guest);
    party.Tick(62);
    guest.Ask([] { inp_SendChatLine("There you are."); });
    host.Ask([] { client_SendRadio(1); });
    party.Tick(62);

    Picture sheet(2 * WIDTH, 2 * HEIGHT);
    party_DrawInto(&sheet, 0, 0, host, WIDTH, HEIGHT);
    party_DrawInto(&sheet, WIDTH, 0, guest, WIDTH, HEIGHT);
    for (PartyMember* member : {&host, &guest}) member->Ask([] { game_Session.kill_list = true; });
    party.Tick(320);   // the next scoreboard
    party_DrawInto(&sheet, 0, HEIGHT, host, WIDTH, HEIGHT);
    party_DrawInto(&sheet, WIDTH, HEIGHT, guest, WIDTH, HEIGHT);
    return sheet;
}

// What others say while one has time to answer: dead, over the map, and when the host has ended the match.
SHOT(net_pauses) {
    Party party;
    PartyMember& host = party.Host(
        {.mission = "arena_tdm.bms", .lines = "startdelay 0\n", .name = "Holt", .width = WIDTH, .height = HEIGHT});
    PartyMember& guest = party.Join("Vic", {.width = WIDTH, .height = HEIGHT});
    party.Until([&] { return IsPlaying(host) && IsPlaying(guest); }, 120);
    party.Tick(620);   // who dies at once hardly waits

    Picture sheet(3 * WIDTH, 2 * HEIGHT);
    auto draw = [&](int column, int row, PartyMember& member) {
        party_DrawInto(&sheet, column * WIDTH, row * HEIGHT, member, WIDTH, HEIGHT);
    };
    host.Ask([] { person_Hurt(server_Slots()[1].player, 1000, 0); });
    party.Tick(300);
    guest.Ask([] { inp_SendChatLine("That was a good shot. Where were you?"); });
    host.Ask([] {
        inp_SendChatLine("Behind the barn, since the beginning.");
        game_Options.map_view = 3;
    });
    party.Tick(62);
    draw(0, 0, guest);
    guest.Press(ACTION_CHAT);
    party.Tick(5);
    draw(1, 0, guest);
    guest.Ask([] { prompt_Close(); });
    draw(2, 0, host);
    host.Ask([] {
        game_Options.map_view = 0;
        stats_SetCounter(&server_GetTeamRecord(1)->stats, STAT_ENEMY_KILLS, 1);
    });
    host.Type("end_game");
    party.Tick(62);
    draw(0, 1, guest);
    draw(1, 1, host);
    guest.Ask([] { client_State.game_over.time -= 7000; });
    draw(2, 1, guest);   // opens the table
    party.Tick(5);
    draw(2, 1, guest);
    return sheet;
}

// What the host's player and a guest, who comes late, find out about a match: the tip, the key help, the menu.
SHOT(net_help) {
    Party party;
    PartyMember& host = party.Host(
        {.mission = "arena_tdm.bms", .lines = "startdelay 0\n", .name = "Holt", .width = WIDTH, .height = HEIGHT});
    PartyMember& guest = party.Join("Vic", {.width = WIDTH, .height = HEIGHT});
    for (PartyMember* member : {&host, &guest}) member->Ask([] { cfg_Settings.enable_gameplaytips = 1; });
    party.Until([&] { return IsPlaying(host) && IsPlaying(guest); }, 120);
    party.Tick(62);

    Picture sheet(4 * WIDTH, 2 * HEIGHT);
    for (int row = 0; row < 2; ++row) {
        PartyMember& member = row ? guest : host;
        auto draw = [&](int column) { party_DrawInto(&sheet, column * WIDTH, row * HEIGHT, member, WIDTH, HEIGHT); };
        draw(0);
        for (int page : {1, 2}) {
            member.Ask([](int shown) { game_Session.key_help_page = shown; }, page);
            draw(page);
        }
        for (int i = 0; i < 3; ++i) {   // the help goes first, then the tip
            member.Press(ACTION_MENU);
            party.Tick(5);
        }
        draw(3);
    }
    return sheet;
}
