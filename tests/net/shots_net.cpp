// Programs that play together, each with a window of its own.
#include "combat/player/player.h"
#include "game/role.h"
#include "net/client/client.h"
#include "net/session/quality.h"
#include "support/party/partypicture.h"
#include "world/objects/dcb/pools.h"
#include "world/sim/collide/traces.h"
#include "world/sim/soldier/person.h"

static constexpr int WIDTH = 1024, HEIGHT = 768;

static Picture Draw(PartyMember& member) {
    Picture picture(WIDTH, HEIGHT);
    party_DrawInto(&picture, 0, 0, member, WIDTH, HEIGHT);
    return picture;
}

// The host, and a guest who looks at them from ten metres away.
struct TwoWindows {
    TwoWindows() {
        for (PartyMember* member : {&host, &guest})
            party.Until([&] { return member->Ask([] { return player_Local && client_State.entered; }); });
        FixedVec at = host.Ask([] { return player_Local->pose.position; });
        guest.Ask(
            [](FixedVec other) {
                player_Local->pose = {other - FixedVec{6 << 16, 0, 0}, 0, 0, 0};
                sim_UpdateSupport(player_Local);
                sim_ResetMotionState(player_Local);
            },
            at);
        host.Ask([] { player_Local->pose.yaw = 1u << 31; });
        party.Tick(62);
    }
    Party party;
    PartyMember& host =
        party.Host({.mission = "arena_dm.bms", .lines = "startdelay 0\n", .width = WIDTH, .height = HEIGHT});
    PartyMember& guest = party.Join("Vic", {.width = WIDTH, .height = HEIGHT});
};

SHOT(net_host_has_gone) {
    TwoWindows two;
    two.party.Remove(&two.host);
    two.party.Tick(62);
    return Draw(two.guest);
}
SHOT(net_icons) {
    TwoWindows two;
    two.guest.Ask([] {
        net_Icon.level = QUALITY_POOR;
        for (int i = 0; i < 70; ++i) net_FadeNetIcon();
        net_Icon.quiet_until = 0;
        net_ReportNetProblem(PROBLEM_BOTH);
        for (int i = 0; i < 14; ++i) net_FadeNetIcon();
    });
    return Draw(two.guest);
}
SHOT(net_joining) {
    Party party;
    party.Host({.mission = "arena_dm.bms"});
    PartyMember& guest = party.Join("Vic", {.width = WIDTH, .height = HEIGHT});
    guest.BeginTick();
    return Draw(guest);
}
