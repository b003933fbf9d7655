// Another program at the host's socket: what it presents, what it is told, and what its leaving clears.
#include "game/settings/settings.h"
#include "net/messages/joining.h"
#include "net/messages/objects.h"
#include "net/session/manager.h"
#include "net/session/peers.h"
#include "net/session/session.h"
#include "server/senders.h"
#include "server/slots/admit.h"
#include "server/slots/slots.h"
#include "support/host.h"
#include "vexa/programs.h"
#include "world/objects/classes/classes.h"
#include "world/objects/mission/fader.h"
#include "world/world.h"

// Joins a host with a second Program over a real socket on this machine and looks at both ends of
// the line. SetUp opens the host, connects the guest and leaves line as the guest's end and peer
// as the host's end of one connection; most tests then give the peer a slot and run both programs
// until something has arrived. Door messages are noted at the guest and at the host's own client,
// so that a test can tell who was told.
class RemotePeer : public WorldTest {
protected:
    void SetUp() override {
        WorldTest::SetUp();
        cfg_Settings.mpipaddressstring = "127.0.0.1";
        net_SetGameType(NET_LAN);
        ASSERT_EQ(net_SetSocketMode(SOCKET_HOST), 0);
        NoteDoors(net_Manager.protocol, &own_doors);
        NoteDoors(guest.protocol, &guest_doors);
        guest.protocol->identity = net_Manager.protocol->identity;
        line = guest.Join(net_Manager.manager->Socket()->BoundPort());
        // Attached before anything runs, so it goes out with the joining. Side 7 and packet size
        // 50 are out of range on purpose: the host must turn them into -1 and NET_PACKET_LEAST.
        net_AttachJoinInfo(line, {.password = "word", .side = 7, .classes = {5, 6}, .packet_size = 50});
        // Two peers are the host's own client and the guest, who came last and is therefore at the
        // back.
        ASSERT_TRUE(RunUntil([this] { return line->connected && net_Peers().size() == 2; }, guest, host));
        peer = net_GetPeer(net_Peers().back().np);
    }
    ~RemotePeer() override {
        // net_Manager outlives the fixture, and its handler holds a pointer to own_doors.
        net_Manager.protocol->clientEvents.onUnknown = {};
        cfg_Settings = {};
    }

    // Before their first word, whatever it is, a peer may be nobody.
    static int Speak(VexaNPConnection* connected) { return connected->SendMessage(/*message=*/255, {}), 0; }
    bool IsHeard() {
        Speak(line);
        Speak(net_Manager.client);
        auto all = [] { return std::ranges::all_of(net_Peers(), [](const auto& other) { return other.np->heard; }); };
        return RunUntil(all, guest, host);
    }

    static void NoteDoors(VexaNPProtocol* protocol, std::vector<Bytes>* bodies) {
        protocol->clientEvents.onUnknown = [bodies](VexaNPConnection*, uint8_t id, VexaNPEvents::Datagram body) {
            if (id == DoorMessage::ID) bodies->emplace_back(body.begin(), body.end());
        };
    }

    TestHost host{2};
    std::vector<Bytes> own_doors, guest_doors;
    // Declared after the door lists, so it is destroyed before them and its handler never points
    // to a list that is gone.
    Program guest;
    VexaNPConnection* line = nullptr;
    NetworkConnection* peer = nullptr;
};

TEST_F(RemotePeer, JoinInformationFillsASlotWhichLeavingFrees) {
    EXPECT_EQ(peer->state, JOIN_CONNECTED);
    EXPECT_EQ(peer->connection_id, line->member);
    EXPECT_EQ(peer->info.side, -1);
    EXPECT_EQ(peer->np->own[NP_PACKET_SIZE], NET_PACKET_LEAST);
    const ServerPlayerSlot* slot = server_NewSlotForPeer(peer);
    ASSERT_NE(slot, nullptr);
    EXPECT_EQ(slot->name, "Vic");
    EXPECT_EQ(slot->password, "word");
    EXPECT_EQ(slot->playerClass, 6u);

    line->Disconnect();
    ASSERT_TRUE(RunUntil([] { return net_Peers().size() == 1; }, guest, host));
    EXPECT_FALSE(slot->inUse);
}

TEST_F(RemotePeer, LanListsCountThemAndLetOthersInAlsoAfterTheNextMissionIsAdvertised) {
    game_Role.network_game = true;
    ASSERT_TRUE(IsHeard());
    uint32_t key = net_Manager.protocol->session.hostKey;
    net_RepublishSession();
    EXPECT_EQ(net_Manager.protocol->session.players, 2);
    EXPECT_EQ(net_Manager.protocol->session.hostKey, key);   // who found the game before may still join it
}

TEST_F(RemotePeer, MayComeBackFromWhereTheirProgramDiedAlsoWhenNoOtherPlaceIsFree) {
    net_Manager.session.max_spectators = 0;
    ASSERT_TRUE(IsHeard());
    // The port is read while the socket is still open. Closing it sends no goodbye, so the host
    // goes on counting the dead peer.
    int port = guest.Port();
    guest.manager->CloseSocket();   // nobody hears a word from it
    Program again(/*socket=*/false), other;
    // A range of a single port makes the new program speak from the very address of the old one.
    again.manager->options.firstPort = again.manager->options.lastPort = port;
    ASSERT_EQ(again.manager->OpenSocket(), 0);
    again.protocol->identity = other.protocol->identity = guest.protocol->identity;
    int hosts = net_Manager.manager->Socket()->BoundPort();
    VexaNPConnection* refused = other.Join(hosts);
    // The refusal shows that the dead peer still takes up the last place, so the return that
    // follows cannot be an ordinary joining.
    ASSERT_TRUE(RunUntil([refused] { return refused->failure != 0; }, other, host));
    VexaNPConnection* back = again.Join(hosts);
    back->onConnected = Speak;
    EXPECT_TRUE(RunUntil([back] { return back->connected && net_Peers().back().np->heard; }, again, host));
    // Still two: who comes back has replaced the old peer and is not a third.
    EXPECT_EQ(net_Peers().size(), 2);
}

TEST_F(RemotePeer, LearnsTheSwitchesOfTheClassesAlsoWhenTheirPacketIsLost) {
    bool heard = false;
    guest.protocol->clientEvents.onUnknown = [&heard](VexaNPConnection*, uint8_t id, auto) {
        heard |= id == AttributeSwitchesMessage::ID;
    };
    ServerPlayerSlot* slot = server_NewSlotForPeer(peer);
    // All that reaches the guest is thrown away for ten rounds, and the message is sent only once
    // by the test, so hearing it later means that it was repeated.
    guest.manager->receiveLoss = 100;
    server_SendAttributeSwitches(slot);
    for (int i = 0; i < 10; ++i) host.Tick(), guest.Tick();
    guest.manager->receiveLoss = 0;
    EXPECT_TRUE(RunUntil([&heard] { return heard; }, guest, host));
    // The handler refers to a local variable and must not outlast it.
    guest.protocol->clientEvents.onUnknown = {};
}

TEST_F(RemotePeer, IsToldOfDoorsThatMoveAndComeToRestOnceInTheGame) {
    DCB* house = Make(2101);
    house->first_fader = fader_Alloc();
    *fader_Get(house->first_fader) = {FADER_CLOSED, 0, FIXED_ONE / 8, FIXED_ONE / 8, house, 1};
    auto swing = [house](int event) {
        obj_OperateDoor(house, event);
        // Twenty ticks are enough for the door to come to rest, so each swing makes two messages,
        // one for moving and one for resting.
        for (int tick = 0; tick < 20; ++tick) fader_Tick();
    };
    ServerPlayerSlot* slot = server_NewSlotForPeer(peer);
    server_ChangeSlotState(server_GetHostSlot(), SLOT_IN_GAME);
    swing(EVENT_DOOR_OPEN);   // the guest is still joining
    server_ChangeSlotState(slot, SLOT_IN_GAME);
    swing(EVENT_DOOR_CLOSE);
    swing(EVENT_DOOR_OPEN);

    ASSERT_TRUE(RunUntil([this] { return guest_doors.size() >= 4; }, guest, host));
    // The handle travels low byte first: 0x0102 would be 02 01.
    auto low = static_cast<uint8_t>(dcb_HandleOf(house)), high = static_cast<uint8_t>(dcb_HandleOf(house) >> 8);
    auto in = [&](FaderState state) { return Bytes{low, high, static_cast<uint8_t>(state), 0, 1}; };
    // Three swings make six changes, but the first two fell in the time of joining. The whole list
    // is compared, so one message too many fails as well.
    EXPECT_EQ(guest_doors, (std::vector{in(FADER_CLOSING), in(FADER_CLOSED), in(FADER_OPENING), in(FADER_OPEN)}));
    net_SettleLoopBack();
    EXPECT_TRUE(own_doors.empty());   // the host's player sees the door itself
}
