// Who can vote whom out of a full server, by where the players come from and whether they have come into the game.
#include "game/game.h"
#include "net/session/peers.h"
#include "platform/system/timer.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "server/talk/players.h"
#include "world/world.h"

namespace {

struct Group {
    int players = 0;
    enum Home { APART, AT_ONE_ADDRESS, IN_THE_HOUSE } home = APART;   // in which all of that case live
    bool votes = false;
    enum Step { PLAYS, LOADS, NEVER_COMES } step = PLAYS;
};

struct Case {
    const char* who;
    bool leaves;   // the first player of the first group
    std::vector<Group> groups;
};

}   // namespace

class Votes : public WorldTest {
protected:
    Votes() {
        server_InitSlotTable(SLOTS_MOST);
        server_Slots()[0].isHostSlot = true;   // a dedicated server: nobody plays there
        server_Slots()[0].updateMode = UPDATE_HOST_ONLY;
        game_Match.puntvote = 1;
        game_Match.votenumplayersreq = 3;
    }
    ~Votes() override {
        server_ResetSlotTable();
        game_Match = {};
    }

    void Add(const Group& group) {
        const int first = players + 1;
        for (int i = 0; i < group.players; ++i) {
            ServerPlayerSlot& slot = server_Slots()[static_cast<size_t>(++players)];
            int address = group.home == Group::APART ? players : group.home == Group::AT_ONE_ADDRESS ? first : 1;
            lines[players].address = static_cast<uint32_t>(address);
            slot.inUse = true;
            slot.connection = &lines[players];
            slot.enterTick = group.step == Group::PLAYS;
            slot.addTick = time_TickMs() - (group.step == Group::LOADS ? 0 : 100000);
        }
    }

    NetworkConnection lines[SLOTS_MOST];
    int players = 0;
};

TEST_F(Votes, IdleProgramsProtectNobodyAndStrangersSendNoHouseAway) {
    constexpr auto APART = Group::APART, SHARED = Group::AT_ONE_ADDRESS, HOUSE = Group::IN_THE_HOUSE;
    constexpr auto LOADS = Group::LOADS, NEVER_COMES = Group::NEVER_COMES;
    constexpr bool FOR = true, SILENT = false;
    const Case CASES[] = {
        {"brings twelve programs that stand idle", true, {{13, SHARED, SILENT}, {9, APART, FOR}}},
        {"brings twelve programs that stand idle at another address",
         true,
         {{1, APART, SILENT}, {12, SHARED, SILENT}, {9, APART, FOR}}},
        {"has twelve that never come in, all over the world",
         true,
         {{1, SHARED, SILENT}, {12, APART, SILENT, NEVER_COMES}, {9, APART, FOR}}},
        {"is one of nine, against whom somebody brings twelve programs",
         false,
         {{9, APART, SILENT}, {13, SHARED, FOR}}},
        {"has yet to come in, and finds one player there who runs four programs",
         false,
         {{1, APART, SILENT, LOADS}, {4, SHARED, FOR}}},
        {"loads with ten others when only two are in", false, {{11, APART, SILENT, LOADS}, {2, APART, FOR}}},
        {"is one of five friends, against two strangers", false, {{5, SHARED, SILENT}, {2, APART, FOR}}},
        {"has two of three against them", true, {{1, APART, SILENT}, {2, APART, FOR}}},
        {"has one of four against them", false, {{3, APART, SILENT}, {1, APART, FOR}}},
        {"has four of ten against them, all in one house", false, {{6, HOUSE, SILENT}, {4, HOUSE, FOR}}},
        {"has five of ten against them, all in one house", true, {{5, HOUSE, SILENT}, {5, HOUSE, FOR}}},
    };
    for (const Case& c : CASES) {
        for (const Group& group : c.groups) Add(group);
        int voter = 0;
        bool leaves = false;
        for (const Group& group : c.groups)
            for (int i = 0; i < group.players; ++i) {
                ServerPlayerSlot& slot = server_Slots()[static_cast<size_t>(++voter)];
                if (group.votes) server_OnVote(&slot, {1});
                leaves |= group.votes && slot.vote == NO_SLOT;   // it is carried, and forgotten
            }
        EXPECT_EQ(leaves, c.leaves) << "who " << c.who;
        for (ServerPlayerSlot& slot : server_Slots().subspan(1)) server_ClearSlot(&slot);
        players = 0;
    }
}
