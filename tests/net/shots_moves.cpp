// What a host and a guest see of each other at the same moment: running, crouching, and together in a car.
#include "game/actions/actions.h"
#include "game/role.h"
#include "net/client/client.h"
#include "support/party/partypicture.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/seats.h"
#include "world/sim/soldier/person.h"
#include "world/terrain/ground.h"
#include <algorithm>

static constexpr int WIDTH = 800, HEIGHT = 600;

static bool IsPlaying(PartyMember& member) {
    return member.Ask([] { return player_Local && client_State.entered && !(player_Local->flags & DCB_HIDDEN); });
}

// So many metres from the host's player, a little to the side, and looking at them.
static void PutGuest(PartyMember& host, PartyMember& guest, int metres, Fixed aside) {
    FixedPose place = host.Ask(
        [](int ahead, Fixed right) {
            FixedPose from = player_Local->pose;
            from.position = math_PointAhead(from, ahead * FIXED_ONE);
            from.position = math_PointAhead({from.position, from.yaw - ANGLE_QUARTER}, right);
            return FixedPose{from.position, from.yaw + INT32_MIN};
        },
        metres, aside);
    guest.Ask(
        [](FixedPose at) {
            player_Local->pose = at;
            sim_ResetMotionState(player_Local);
        },
        place);
}

// The host drives, the other one sits beside them.
static void Board(PartyMember& host) {
    host.Ask([] {
        for (VehicleDcb& car : dcb_Moving()) {
            if (!obj_IsVehicle(&car) || !(car.item->attrib & ITEM_PLAYER_CONTROL)) continue;
            const auto& seats = car.item->seat_points;
            auto seat = std::find_if(seats, seats + SEAT_DRIVER, [](int point) { return point != 0; }) - seats;
            if (seat == SEAT_DRIVER) continue;
            car.team = 0;
            for (PersonDcb& person : dcb_People())
                if (person.item && (person.flags & DCB_PLAYER))
                    dcb_BoardSeat(dcb_HandleOf(&person), dcb_HandleOf(&car),
                                  &person == player_Local ? int{SEAT_DRIVER} : static_cast<int>(seat));
            return;
        }
    });
}

SHOT(net_moves) {
    Party party;
    PartyMember& host =
        party.Host({.mission = "arena_dm.bms", .lines = "startdelay 0\n", .width = WIDTH, .height = HEIGHT});
    PartyMember& guest = party.Join("Vic", {.width = WIDTH, .height = HEIGHT});
    party.Until([&] { return IsPlaying(host) && IsPlaying(guest); }, 120);
    Picture sheet(2 * WIDTH, 3 * HEIGHT);
    auto draw = [&](int row) {
        party_DrawInto(&sheet, 0, row * HEIGHT, host, WIDTH, HEIGHT);
        party_DrawInto(&sheet, WIDTH, row * HEIGHT, guest, WIDTH, HEIGHT);
    };

    PutGuest(host, guest, 8, 3 * FIXED_ONE / 2);
    party.Tick(31);
    for (PartyMember* member : {&host, &guest}) member->Hold(ACTION_FORWARD);
    party.Tick(30);
    draw(0);
    for (PartyMember* member : {&host, &guest}) member->Hold(ACTION_FORWARD, false);

    PutGuest(host, guest, 4, 0);
    party.Tick(31);
    for (PartyMember* member : {&host, &guest}) member->Press(ACTION_CROUCH);
    party.Tick(62);
    draw(1);

    Board(host);
    party.Tick(62);
    host.Press(ACTION_CHASE_VIEW);
    host.Hold(ACTION_FORWARD);
    party.Tick(124);
    draw(2);
    return sheet;
}

// Another player runs past and stops, as the host sees them: no foot slides over the grass.
SHOT(motion_guest) {
    constexpr int WIDE = 300, HIGH = 200, COLUMNS = 6, ROWS = 3;
    Party party;
    PartyMember& host =
        party.Host({.mission = "arena_dm.bms", .lines = "startdelay 0\n", .width = 2 * WIDE, .height = 2 * HIGH});
    PartyMember& guest = party.Join("Vic");
    party.Until([&] { return IsPlaying(host) && IsPlaying(guest); }, 120);
    host.Ask(
        [](DcbHandle runner) {
            auto put = [](DCB* player, int east, int north) {
                player->pose.position = {east * FIXED_ONE, north * FIXED_ONE, 20 * FIXED_ONE};
                sim_ResetMotionState(player);
            };
            put(player_Local, 30, -70);
            put(dcb_FromHandle(runner), 24, -64);
            player_Local->pose.yaw = ANGLE_QUARTER;
            player_Local->pose.pitch = -6 * ANGLE_DEGREE;
        },
        guest.Ask([] { return dcb_HandleOf(player_Local); }));
    party.Tick(31);
    guest.Ask([] { player_Local->pose.yaw = 0; });
    guest.Hold(ACTION_FORWARD);
    Strip strip(COLUMNS, ROWS, WIDE, HIGH);
    Picture seen(2 * WIDE, 2 * HIGH);
    party.Tick(70);
    party_DrawInto(&seen, 0, 0, host, seen.width, seen.height);   // the first one comes before the camera is there
    for (int i = 0; i < COLUMNS * ROWS; ++i) {
        if (i == 6) guest.Hold(ACTION_FORWARD, false);
        party.Tick(3);
        party_DrawInto(&seen, 0, 0, host, seen.width, seen.height);
        strip.Add(seen);
    }
    return strip.picture;
}
