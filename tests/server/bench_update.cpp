// What the world updates cost: the server's tick with 63 clients, 64 people and 200 moving things in their view. The
// clients are connections of the real protocol, in this program; only the server's tick is measured.
#include "game/role.h"
#include "missions/load/create.h"
#include "net/messages/worldupdate.h"
#include "net/session/manager.h"
#include "net/session/peers.h"
#include "net/session/session.h"
#include "server/server.h"
#include "server/slots/admit.h"
#include "server/slots/slots.h"
#include "support/game.h"
#include "vexa/programs.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/soldier/person.h"
#include <benchmark/benchmark.h>
#include <ctime>

static constexpr int CLIENTS = 63, THINGS = 200;

static double CpuMicroseconds() {
    timespec now;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) * 1e6 + static_cast<double>(now.tv_nsec) / 1e3;
}

// All within 100 metres, in rows, looking at each other.
static void Place(DCB* object, int number) {
    FixedVec middle = player_Local->pose.position;
    object->pose.position = middle + FixedVec{(number % 16 - 8) * 6 * FIXED_ONE, (number / 16 - 8) * 6 * FIXED_ONE, 0};
    object->pose.yaw = number << 26;
    object->previous = object->pose;
}

static void FillWithVehicles() {
    auto isReported = [](const VehicleDcb& thing) {
        return thing.item && thing.item->object_class && thing.item->object_class->net_sync;
    };
    auto made = static_cast<int>(std::ranges::count_if(dcb_Moving(), isReported));
    MissionObjectRecord car;
    car.type = 1300;
    while (made < THINGS) {
        DCB* vehicle = mission_SpawnObject(car);
        if (!vehicle) return;
        Place(vehicle, ++made);
    }
}

static void ServerTickWithClients(benchmark::State& state) {
    GameSettings settings;
    settings.mpmaxplayers = CLIENTS + 1;
    PlayedGame game("arena_dm.bms", 0, 0, /*firstStart=*/false, settings);
    std::vector<std::unique_ptr<Program>> guests;
    double updates = 0, bytes = 0;
    for (int i = 0; i < CLIENTS; ++i) {
        Program& guest = *guests.emplace_back(std::make_unique<Program>());
        guest.protocol->identity = net_Manager.protocol->identity;
        guest.protocol->clientEvents.onUnknown = [&](VexaNPConnection*, uint8_t id, VexaNPEvents::Datagram body) {
            if (id != WorldUpdateMessage::ID) return;
            ++updates;
            bytes += static_cast<double>(body.size());
        };
        guest.Join(net_Manager.manager->Socket()->BoundPort());
    }
    auto tickGuests = [&] {
        for (auto& guest : guests) guest->Tick();
    };
    for (int i = 0; i < 2000 && net_Peers().size() <= CLIENTS; ++i) {
        tickGuests();
        net_PollManager();
        net_PumpHostPhase1();
        net_PumpHostPhase2();
    }
    int number = 0;
    for (const NetworkConnection& peer : net_Peers()) {
        auto* own = const_cast<NetworkConnection*>(&peer);
        if (!peer.IsLocal() && !peer.slot) server_NewSlotForPeer(own);
        if (!peer.slot || peer.IsLocal()) continue;
        net_SetPeerState(own, JOIN_IN_GAME);
        server_ChangeSlotState(peer.slot, SLOT_IN_GAME);
        peer.slot->checksExempt = true;
        if (peer.slot->player) Place(peer.slot->player, ++number * 4);
    }
    FillWithVehicles();
    state.counters["clients"] = number;
    double sum = 0, longest = 0;
    int ticks = 0;
    for (auto _ : state) {
        game.Play(1);
        state.PauseTiming();
        tickGuests();
        state.ResumeTiming();
        // Again, alone: with every client's packet due, as on a line without pauses between two packets.
        for (const NetworkConnection& peer : net_Peers()) peer.np->ClearSendHoldoff();
        double before = CpuMicroseconds();
        server_Tick();
        double used = CpuMicroseconds() - before;
        sum += used;
        longest = std::max(longest, used);
        ++ticks;
    }
    state.counters["us of server_Tick"] = sum / ticks;
    state.counters["us of the longest"] = longest;
    state.counters["updates of a client"] = updates / CLIENTS;
    state.counters["bytes of one"] = bytes / updates;
}
BENCHMARK(ServerTickWithClients)->Unit(benchmark::kMicrosecond)->Iterations(300);
