// Twelve who only play, for ten minutes on lines that lose a tenth: they run, jump, fall, drive, ride on roofs, are
// blown about, die, come back, and for four seconds of each minute, once for twenty, none of their lines works. The
// server must believe all their moves:
//
//     TARNWATCH_LONG=1 ./check quick net 'Honest.*'
//
// build/play/run/net.0/log.txt then has a row for each minute. A larger value plays that many seconds, with other dice.
#include "combat/weapons/ammo/ammodef.h"
#include "core/math/random.h"
#include "game/actions/actions.h"
#include "game/role.h"
#include "game/ticks.h"
#include "input/input.h"
#include "net/client/client.h"
#include "net/client/requests.h"
#include "net/messages/combat.h"
#include "server/fire/shots.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "support/party/relay.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/seats.h"
#include "world/sim/soldier/person.h"
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <gtest/gtest.h>

namespace {

constexpr int PLAYERS = 12;

int Draw(int sides) { return static_cast<int>(math_RandomC() % static_cast<uint32_t>(sides)); }

bool IsNear(const DCB& a, const DCB& b, Fixed reach) {
    return math_Length(a.pose.position - b.pose.position) - b.size < reach;
}

// --- Each second, in a player's program, beside what everybody does who wanders

constexpr auto PLAY = [] {
    if (!player_Local || player_Local->flags & DCB_DEAD || !client_State.entered) return;
    auto chance = [](int percent) { return Draw(100) < percent; };
    if (chance(40)) inp_QueueAction(ACTION_JUMP);
    if (player_Local->mounted_on) {
        if (chance(12)) client_SendLeaveVehicle(player_Local, player_Local->mounted_on);
        return;
    }
    for (VehicleDcb& vehicle : dcb_Moving()) {
        if (!vehicle.item || !obj_IsVehicle(&vehicle) || !IsNear(*player_Local, vehicle, 4 * FIXED_ONE)) continue;
        int seat = dcb_FindFreeSeat(&vehicle, player_Local);
        if (seat >= 0 && chance(50)) return client_SendBoardSeat(player_Local, &vehicle, seat);
    }
};

// --- Each second, on the server

PersonDcb* Anybody() {
    ServerPlayerSlot& slot = server_Slots()[static_cast<size_t>(1 + Draw(PLAYERS))];
    return slot.IsPresent() ? slot.player : nullptr;
}

// Beside somebody a shell goes off, and somebody else finds themselves on a roof, most of all on one that moves.
constexpr auto STIR = [] {
    PersonDcb *player = Anybody(), *gunner = Anybody();
    if (player && gunner && player != gunner) {
        FixedVec beside = player->pose.position + FixedVec{(2 + Draw(6)) * FIXED_ONE, 0, FIXED_ONE};
        server_RecordFiredRound({.shooter = gunner,   // whose own program would not hear of it
                                 .flags = SHOT_BY_AMMO,
                                 .index = ammo_FindByName("AI_ROCKET"),
                                 .muzzle = {beside, 0, -ANGLE_QUARTER, 0}});
    }
    PersonDcb* rider = Anybody();
    if (!rider || rider->mounted_on) return;
    VehicleDcb* best = nullptr;
    for (VehicleDcb& vehicle : dcb_Moving())
        if (vehicle.item && obj_IsVehicle(&vehicle) && !(vehicle.flags & DCB_DEAD) && (!best || vehicle.driver))
            best = &vehicle;
    if (!best) return;
    rider->pose.position = best->pose.position + FixedVec{0, 0, 3 * FIXED_ONE};
    sim_ResetMotionState(rider);
};

// Their rounds have numbers in a row: what is missing did not count.
struct Shots {
    int counted = 0, missing = 0, driving = 0, riding = 0, dead = 0;
};
constexpr auto COUNT = [] {
    static constexpr int SEQUENCE = 512;
    static int32_t seen = 0;
    static int last[SLOTS_MOST];
    Shots shots;
    for (const FiredRound& round : server_FiredRounds()) {
        const ServerPlayerSlot* slot =
            round.frame > seen ? server_FindSlotByDcb(dcb_FromHandle(round.shooter)) : nullptr;
        if (!slot || round.round_id / SEQUENCE != slot->number) continue;
        int& before = last[slot->number];
        int step = (round.round_id - before + SEQUENCE) % SEQUENCE;
        if (step > 0 && step < SEQUENCE / 2) {
            shots.missing += step - 1;
            before = round.round_id;
        } else {
            --shots.missing;   // it came after a later one
        }
        ++shots.counted;
    }
    seen = server_State.frame;
    for (const ServerPlayerSlot& slot : server_Slots()) {
        if (!slot.IsInGame() || !slot.player) continue;
        shots.driving += slot.player->mounted_on != nullptr;
        shots.riding += slot.player->net_parent != DCB_NONE && !slot.player->mounted_on;
        shots.dead += (slot.player->flags & DCB_DEAD) != 0;
    }
    return shots;
};

int CountRefusals(const PartyMember& server) {
    std::ifstream log(server.Folder() + "/_CHEAT.TXT");
    int lines = 0;
    for (std::string line; std::getline(log, line);)
        if (line.find("Player") != std::string::npos) ++lines, std::puts(line.c_str());
    return lines;
}

TEST(Honest, NobodyWhoPlaysIsRefused) {
    const char* wanted = std::getenv("TARNWATCH_LONG");
    if (!wanted) GTEST_SKIP() << "only with TARNWATCH_LONG=1";
    const int seconds = std::max(std::atoi(wanted), 1) == 1 ? 600 : std::atoi(wanted);
    Party party;
    PartyMember& server = party.Host({.mission = "moor_tdm.bms",
                                      .lines = "startdelay 0\ntime_limit 0\nmax_kills 0\nmax_score 0\nmpmaxplayers 24\n"
                                               "maxfriendlykills 9999\nrespawn_time 1\n",
                                      .arguments = {"/SERVEONLY", "/CHEATLOG"}});
    Relay relay(party);
    std::vector<PartyMember*> players;
    for (int i = 0; i < PLAYERS; ++i) players.push_back(&party.Join("Player" + std::to_string(i)));
    auto playing = [&] {
        return std::ranges::count_if(players, [](PartyMember* player) {
            return player->Ask([] { return player_Local && client_State.entered; });
        });
    };
    ASSERT_TRUE(party.Until([&] { return playing() == PLAYERS; }, 180));
    server.Ask(COUNT);
    constexpr auto SEED = [](int dice) { math_SeedRandomC(static_cast<uint32_t>(dice)); };
    int dice = seconds * (PLAYERS + 1);
    server.Ask(SEED, dice);
    for (PartyMember* player : players) player->Ask(SEED, ++dice);

    std::puts("second  counted  missing  seated  riding  dead");
    Shots sum;
    for (int second = 1; second <= seconds && !HasFailure(); ++second) {
        relay.loss = second % 60 < (second / 60 == 5 ? 20 : 4) ? 100 : 10;
        for (PartyMember* player : players) {
            player->Wander();
            player->Ask(PLAY);
        }
        server.Ask(STIR);
        for (int half = 0; half < 2; ++half) {
            party.Tick(TICKS_PER_SECOND / 2);
            Shots shots = server.Ask(COUNT);
            sum.counted += shots.counted;
            sum.missing += shots.missing;
            sum.driving += shots.driving;
            sum.riding += shots.riding;
            sum.dead += shots.dead;
        }
        if (second % 60 == 0)
            std::printf("%6d %8d %8d %7d %7d %5d\n", second, sum.counted, sum.missing, sum.driving / 2, sum.riding / 2,
                        sum.dead / 2);
        std::fflush(stdout);
    }
    EXPECT_EQ(playing(), PLAYERS);
    EXPECT_EQ(CountRefusals(server), 0);
}

}   // namespace
