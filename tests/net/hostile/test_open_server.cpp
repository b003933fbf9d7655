// A dedicated server that everybody can reach, and all that strangers do to it at once: they ask for places that they
// never take, also in a player's name, and guess the console's passwords; and one who plays asks for packets without
// end and writes lines without end. Whoever comes to play notices nothing of it.
#include "game/role.h"
#include "net/client/client.h"
#include "net/hostile/joiners.h"
#include "net/messages/talk.h"
#include "net/session/joining/joininfo.h"
#include "net/session/manager.h"
#include "net/session/peers.h"
#include "net/session/send.h"
#include "server/admin/console/console.h"
#include "support/party/relay.h"
#include "support/peers/remoteclient.h"
#include "vexa/text/scramble.h"
#include <gtest/gtest.h>

namespace {

// Who does not play.
class Strangers {
public:
    Strangers(int port, int console) : port_(port), console_(console) {
        asking_.protocol->identity = GameIdentity();
        asking_.protocol->clientEvents.onSent = [this](uint32_t, int, uint8_t type, uint32_t, auto datagram) {
            if (type != NP_CONNECT_REQUEST) return;
            request_.resize(datagram.size() + NP_FRAME_HEAD);
            VexaUdpSocket::WrapFrame(datagram, request_);
        };
        net_AttachJoinInfo(asking_.Join(port), {.packet_size = 1300});
    }

    void Tick(const Relay& players) {
        if (request_.empty()) return asking_.Tick();
        for (int i = 0; i < 32; ++i) {
            int sender = udp_Open(ADDRESS_SELF, 0);   // one that it never had before
            udp_Send(sender, ADDRESS_SELF, port_, request_.data(), static_cast<int>(request_.size()));
            socket_Close(&sender);
        }
        players.Forge(request_);

        logins_.push_back(std::make_unique<RemoteClient>(console_));
        for (auto& guess : logins_) {
            bool greeted = !guess->key.empty();
            guess->Read();
            if (!greeted && !guess->key.empty()) guess->Login("Anna", "guess");
        }
        std::erase_if(logins_, [](const auto& guess) { return guess->Closed(); });
    }
    bool Began() const { return !request_.empty(); }

private:
    int port_, console_;
    Program asking_;
    Bytes request_;   // to join, as it leaves a program
    std::vector<std::unique_ptr<RemoteClient>> logins_;
};

// Who does: in each of their ticks.
constexpr auto MISBEHAVE = [] {
    static uint32_t key = 0;   // which their packets carry
    VexaNPProtocol* protocol = net_Manager.protocol;
    protocol->clientEvents.onSent = [](uint32_t, int, uint8_t type, uint32_t, auto datagram) {
        if (type != (NP_TO_HOST | NP_DATA)) return;
        Bytes plain(datagram.begin(), datagram.end());
        VexaScramble::Decode(plain.data() + 1, static_cast<int>(plain.size()) - 1, VEXA_DATAGRAM_KEY);
        key = ByteReader(std::span(plain).subspan(1)).U32();
    };
    for (int i = 0; i < 50 && key; ++i) {
        ByteWriter& ack = protocol->Begin(NP_TO_HOST | NP_ACK);
        ack.U32(key);
        ack.Zeros(16 * 4);
        protocol->Send(NP_CLIENT, net_Manager.client->address, net_Manager.client->port);
    }
    for (int i = 0; i < 5; ++i) net_SendToServer(TextRequest{CHANNEL_COMMAND, "The server closes now"});
};

bool Plays(PartyMember& member) {
    return member.Ask([] { return player_Local && client_State.entered && net_Manager.client->connected; });
}

int CountLines(PartyMember& member) {
    return member.Ask([] {
        static int lines = 0;
        net_Manager.protocol->clientEvents.onMessage = [](VexaNPConnection*, uint8_t id, auto) {
            lines += id == TextMessage::ID;
        };
        return std::exchange(lines, 0);
    });
}

TEST(OpenServer, WhoComesToPlayNoticesNothingOfStrangers) {
    static constexpr int SECONDS = 5;
    Party party;
    PartyMember& server =
        party.Host({.mission = "arena_dm.bms", .lines = "startdelay 0\n", .arguments = {"/SERVEONLY"}});
    int console = server.Ask([] { return admin_Console.Listen(0), admin_Console.Port(); });
    Strangers strangers(party.port, console);
    PartyMember& mallory = party.Join("Mallory");
    ASSERT_TRUE(party.Until([&] { return Plays(mallory); }));

    Relay relay(party);
    relay.loss = relay.doubled = relay.delay = relay.jitter = 0;
    party.onTick = [&, before = party.onTick] {
        before();
        strangers.Tick(relay);
        mallory.Ask(MISBEHAVE);
    };
    ASSERT_TRUE(party.Until([&] { return strangers.Began(); }));
    party.Tick(2 * TICKS_PER_SECOND);

    PartyMember& vic = party.Join("Vic");
    ASSERT_TRUE(party.Until([&] { return Plays(vic); }, 5));
    CountLines(vic);
    party.Tick(TICKS_PER_SECOND);
    int memory = server.MemoryMB();
    for (int second = 0; second < SECONDS; ++second) {
        vic.Wander();
        party.Tick(TICKS_PER_SECOND);
    }
    EXPECT_TRUE(Plays(vic));
    EXPECT_LE(CountLines(vic), 3 * (SECONDS + 2));
    EXPECT_LE(server.MemoryMB(), memory + 1);
    party.onTick = {};
}

TEST(OpenServer, WhoHoldsAPlaceAndDoesNotJoinGivesWay) {
    Party party;
    party.Host({.mission = "arena_dm.bms",
                .lines = "startdelay 0\nmpmaxplayers 8\nmpnumspectatorsmax 0\n",
                .arguments = {"/SERVEONLY"}});
    Joiners slow(1, party.port, ADDRESS_SELF, Joiners::SAY_HELLO),
        holders(12, party.port, ELSEWHERE, Joiners::SAY_HELLO);
    party.onTick = [&] { slow.Tick(); };
    ASSERT_TRUE(party.Until([&] { return slow.Connected() == 1; }, 5));
    party.onTick = [&] { slow.Tick(), holders.Tick(); };
    ASSERT_TRUE(party.Until([&] { return holders.Connected() >= 7; }, 5));

    for (const char* name : {"Ann", "Vic"}) {
        PartyMember& guest = party.Join(name);
        EXPECT_TRUE(party.Until([&] { return Plays(guest); }, 5)) << name;
    }
    party.Tick(5 * TICKS_PER_SECOND);
    for (size_t guest : {1u, 2u}) EXPECT_TRUE(Plays(*party.members[guest])) << guest;
    EXPECT_EQ(slow.Connected(), 1);
    party.onTick = {};
}

// They never load the mission. Who has a slow machine has minutes to do so.
TEST(OpenServer, AnAddressThatKeepsAllSlotsGivesWay) {
    static constexpr int SLOTS = 8, SLOW = 2;
    for (const char* watchers : {"0", "20"}) {
        SCOPED_TRACE(watchers);
        Party party;
        PartyMember& server = party.Host(
            {.mission = "arena_dm.bms",
             .lines = "startdelay 0\nmpmaxplayers " + std::to_string(SLOTS) + "\nmpnumspectatorsmax " + watchers + "\n",
             .arguments = {"/SERVEONLY"}});
        Joiners slow(SLOW, party.port, ELSEWHERE + (1 << 24), Joiners::KEEP_A_SLOT),
            keepers(SLOTS - SLOW, party.port, ELSEWHERE, Joiners::KEEP_A_SLOT);
        party.onTick = [&] { slow.Tick(), keepers.Tick(); };
        ASSERT_TRUE(party.Until([&] { return slow.slots + keepers.slots == SLOTS; }, 20));
        PartyMember& vic = party.Join("Vic");
        EXPECT_FALSE(party.Until([&] { return Plays(vic); }, 5)) << "they may only be slow";
        server.Ask([] {
            for (NetworkConnection& peer : net_Peers())
                if (peer.slot) peer.state_since -= 61000;
        });
        if (vic.State() == "MainMenu") party.Join("Vic again");
        EXPECT_TRUE(party.Until([&] { return Plays(*party.members.back()); }, 10));
        EXPECT_EQ(slow.slots, SLOW);
        EXPECT_EQ(slow.Connected(), SLOW);
        party.onTick = {};
    }
}

TEST(OpenServer, WhoComesAndGoesWithoutEndWaits) {
    static constexpr int SECONDS = 40, AT_ONCE = 64;
    Party party;
    party.Host({.mission = "arena_dm.bms",
                .lines = "startdelay 0\nmpmaxplayers 8\nmpnumspectatorsmax 0\n",
                .arguments = {"/SERVEONLY"}});
    Joiners restless(12, party.port, ELSEWHERE, Joiners::TAKE_A_SLOT);
    party.onTick = [&] { restless.Tick(); };
    party.Tick(SECONDS * TICKS_PER_SECOND);
    EXPECT_GE(restless.slots, AT_ONCE);
    EXPECT_LE(restless.slots, AT_ONCE + SECONDS / 2 + 1);
    PartyMember& vic = party.Join("Vic");
    EXPECT_TRUE(party.Until([&] { return Plays(vic); }, 5));
    party.onTick = {};
}

}   // namespace
