// What a guest sees of the one who hosts.
#include "game/actions/actions.h"
#include "gfx/ghw/frame/scene.h"
#include "net/client/client.h"
#include "shell/loop/gameloop.h"
#include "support/party.h"
#include "support/shots.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/rules.h"
#include "world/sim/soldier/person.h"

static constexpr int WIDTH = 1024, HEIGHT = 768;

static std::string DrawFrame() {
    for (int i = 0; i < 3; ++i) Sniper_Draw();
    GpuRect all{0, 0, WIDTH, HEIGHT};
    std::string pixels(size_t{WIDTH} * HEIGHT * 4, '\0');
    Ghw::ReadBackBuffer(&all, reinterpret_cast<uint32_t*>(pixels.data()), WIDTH * HEIGHT, 1);
    return pixels;
}

SHOT(guest_sees_host) {
    Party party;
    PartyMember& host = party.Host({.mission = "arena_dm.bms"});
    PartyMember& guest = party.Join("Vic", {.width = WIDTH, .height = HEIGHT});
    party.Until([&] { return guest.Ask([] { return client_State.entered; }); });
    FixedPose at = guest.Ask([] { return player_Local->pose; });
    host.Ask(
        [](FixedPose viewer) {
            player_Local->pose = {math_PointAhead(viewer, 4 * FIXED_ONE), viewer.yaw - ANGLE_QUARTER - ANGLE_QUARTER};
            sim_ResetMotionState(player_Local);
        },
        at);
    party.Tick(124);
    Picture picture(WIDTH, HEIGHT);
    std::string pixels = guest.Ask([] { return DrawFrame(); });
    std::memcpy(picture.pixels.data(), pixels.data(), std::min(pixels.size(), picture.pixels.size() * 4));
    return picture;
}
