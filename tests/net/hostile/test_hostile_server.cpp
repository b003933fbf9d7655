// A server that sends rubbish: each of its clients plays on, or leaves as after any lost game.
#include "combat/player/player.h"
#include "core/files/files.h"
#include "game/game.h"
#include "missions/wac/language/vocabulary.h"
#include "net/client/client.h"
#include "net/messages/mission.h"
#include "net/session/manager.h"
#include "net/session/send.h"
#include "support/party/party.h"
#include "support/peers/rubbish.h"
#include "vexa/np/connection.h"
#include "world/objects/mission/tables.h"
#include <filesystem>
#include <gtest/gtest.h>
#include <sys/inotify.h>
#include <unistd.h>

static constexpr int MESSAGES = 140;

// To everybody but the host's own player.
static constexpr auto SEND = [](int id, int seed, int count) {
    std::mt19937 random(static_cast<uint32_t>(seed));
    for (int i = 0; i < count; ++i)
        net_SendToSelected({TARGET_EVERY_PEER | TARGET_NOT_LOCAL},
                           static_cast<uint8_t>(id < 0 ? random() % MESSAGES : static_cast<uint32_t>(id)), DELIVER_ONCE,
                           MakeRubbish(&random, 4096));
};

static bool Plays(PartyMember& guest) {
    return !guest.Ended() && guest.State() == "Game Loop" && guest.Ask([] {
        bool connected = net_Manager.client && net_Manager.client->connected;
        return player_Local && client_State.entered && connected && !game_Session.game_over;
    });
}

// Beside the folders of the guests: what they look for there, they look for because the server said so.
class ForeignFolder {
public:
    ForeignFolder() {
        std::filesystem::create_directories("party/bait");
        watch_ = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
        inotify_add_watch(watch_, "party/bait", IN_ALL_EVENTS);
    }
    ~ForeignFolder() { close(watch_); }
    bool IsUntouched() const {
        char event[4096];
        return read(watch_, event, sizeof event) < 0 && errno == EAGAIN;
    }

private:
    int watch_;
};

class HostileServer : public testing::Test {
protected:
    // Who prefers files on the disk to those of the archives, so that only the checks of names protect them.
    PartyMember& Join() {
        PartyMember& joining = party.Join("Vic" + std::to_string(++guests));
        joining.Ask([] { file_SetPreferDisk(true); });
        return joining;
    }

    // Most messages leave the guest in the game. Where one ends it, as it may, another guest comes.
    void NeedGuest() {
        if (guest && party.Until([this] { return Plays(*guest); }, 2)) return;
        if (guest) party.Remove(guest);
        guest = &Join();
        ASSERT_TRUE(party.Until([this] { return Plays(*guest); }));
    }

    ForeignFolder foreign;
    Party party;
    PartyMember& host = party.Host({.mission = "arena_tdm.bms"});
    PartyMember* guest = nullptr;
    int guests = 0;
};

TEST_F(HostileServer, SendsEveryMessageToAPlayer) {
    constexpr int ENDING_MOST = 14;
    for (int id = 0; id < MESSAGES; ++id) {
        ASSERT_NO_FATAL_FAILURE(NeedGuest());
        for (int tick = 0; tick < 8; ++tick) {
            host.Ask(SEND, id, id * 100 + tick, 20);
            party.Tick();
        }
    }
    EXPECT_LT(guests, ENDING_MOST);
    EXPECT_TRUE(foreign.IsUntouched());
    EXPECT_EQ(host.State(), "Game Loop");
}

TEST_F(HostileServer, SendsThemToThoseWhoJoin) {
    for (int seed = 0; seed < 6; ++seed) {
        PartyMember& joining = Join();
        for (int tick = 0; tick < 200; ++tick) {
            host.Ask(SEND, -1, seed * 1000 + tick, seed);
            party.Tick();
        }
        party.Remove(&joining);
    }
    EXPECT_TRUE(foreign.IsUntouched());
    EXPECT_EQ(host.State(), "Game Loop");
}

// Everything that names a file: a script's keywords, what is played, and the mission's own header.
TEST_F(HostileServer, NamesFilesThatAreNotTheGames) {
    ASSERT_TRUE(party.Until([this] { return host.Ask([] { return player_Local != nullptr; }); }));
    host.Ask([] { game_Start.mission_file = "../bait/file.bms"; });
    ASSERT_NO_FATAL_FAILURE(NeedGuest());
    host.Ask([] {
        for (uint16_t keyword = 0; keyword < wac_Keywords().size(); ++keyword)
            net_Send(TO_REMOTE_PLAYERS, ScriptMessage{keyword, {FOREIGN_FILE.begin(), FOREIGN_FILE.end()}});
    });
    party.Tick(62);
    EXPECT_TRUE(foreign.IsUntouched());

    host.Ask([] {
        for (char* name : {mission_Header.terrain, mission_Header.environment, mission_Header.dialogue})
            std::strcpy(name, "../bait/file");
    });
    PartyMember& refuses = Join();
    ASSERT_TRUE(party.Until([&] { return refuses.State() == "MainMenu"; }, 30));
    EXPECT_NE(refuses.Log().find("names the file \"../bait/file\""), std::string::npos);
    EXPECT_TRUE(foreign.IsUntouched());
}
