// What players may say to each other through a host, and what it makes of requests that nobody honest sends.
#include "combat/rounds/rounds.h"
#include "combat/rules/score/scoretable.h"
#include "combat/weapons/ammo/ammodef.h"
#include "game/game.h"
#include "game/text/gametext.h"
#include "net/client/requests.h"
#include "net/messages/combat.h"
#include "net/messages/fireteams.h"
#include "net/messages/players.h"
#include "net/messages/talk.h"
#include "server/admin/commands.h"
#include "server/rules/missionscore.h"
#include "server/rules/teamkills.h"
#include "server/server.h"
#include "server/talk/players.h"
#include "support/host.h"
#include "support/peers/guest.h"
#include "support/support.h"
#include "world/objects/classes/classes.h"
#include "world/sim/soldier/steps.h"
#include "world/world.h"

static constexpr int SOLDIER = 5007;

class Talk : public WorldTest {
protected:
    void SetUp() override {
        cfg_Settings.mpipaddressstring = "127.0.0.1";
        net_SetGameType(NET_LAN);
        ASSERT_EQ(net_SetSocketMode(SOCKET_HOST), 0);
        game_Start.game_type = 0x10000;
        for (int i = 0; i < 3; ++i) Add(&guests[i], /*team=*/i < 2 ? 1 : 2);
    }
    ~Talk() override { cfg_Settings = {}; }

    void Add(Guest* guest, int team) {
        ASSERT_NE(guest->Join(host), nullptr);
        guest->slot->player = dcb_AsPerson(Make(SOLDIER));
        server_SetSlotTeam(guest->slot, team);
        server_SetSlotName(guest->slot, "P" + std::to_string(guest->slot->number));
        guest->EnterGame();
    }

    void Run(const std::function<bool()>& condition) {
        EXPECT_TRUE(RunUntil(condition, guests[0].program, guests[1].program, guests[2].program, host));
    }
    // Until all that is on its way has come: messages keep their order.
    void Settle() {
        for (Guest& guest : guests) guest.Send(RosterRequest{});
        auto answered = [this](const Guest& guest) {
            return !guest.line->connected || guest.Heard<RosterMessage>().size() == settled;
        };
        ++settled;
        Run([&] { return std::ranges::all_of(guests, answered); });
    }
    void NextSecond() {
        for (Guest& guest : guests) guest.slot->lastRequestTick = 0;
    }

    TestHost host{8};
    Guest guests[3];
    size_t settled = 0;
    Guest &ann = guests[0], &bob = guests[1], &red = guests[2];
};

TEST_F(Talk, ALineReachesThoseItIsForUnderItsSpeakersName) {
    ann.Send(TextRequest{CHANNEL_ALL, "hello"});
    Settle();
    ASSERT_EQ(red.Heard<TextMessage>().size(), 1u);
    EXPECT_EQ(red.Heard<TextMessage>()[0].text, ann.slot->name + ": hello");
    EXPECT_EQ(red.Heard<TextMessage>()[0].sender, ann.slot->number);

    ann.Send(TextRequest{CHANNEL_TEAM, std::string(1000, 'x')});
    Settle();
    EXPECT_EQ(red.Heard<TextMessage>().size(), 1u);
    ASSERT_EQ(bob.Heard<TextMessage>().size(), 2u);
    EXPECT_EQ(bob.Heard<TextMessage>()[1].text.size(), 255u);

    ann.Send(TextRequest{99, "on no channel"});
    Settle();
    EXPECT_EQ(bob.Heard<TextMessage>().size(), 2u);
}

// Where a packet was lost, all that was said since then arrives at once.
TEST_F(Talk, FourSecondsOfLinesMayComeTogetherAndThenOneASecond) {
    auto pass = [this](uint32_t milliseconds) { ann.slot->lastRequestTick -= milliseconds; };
    auto countHeard = [&](int said) {
        size_t before = red.Heard<TextMessage>().size();
        for (int i = 0; i < said; ++i) ann.Send(TextRequest{CHANNEL_ALL, "hello"});
        Settle();
        return red.Heard<TextMessage>().size() - before;
    };
    EXPECT_EQ(countHeard(10), 4u);
    for (int second = 0; second < 3; ++second) {
        pass(1000);
        EXPECT_EQ(countHeard(10), 1u);
    }
    pass(2500);
    EXPECT_EQ(countHeard(10), 2u);
}

TEST_F(Talk, EachChannelReachesThoseItIsFor) {
    auto hearers = [this](int channel) {
        NextSecond();
        for (Guest& guest : guests) guest.heard.clear();
        settled = 0;
        ann.Send(TextRequest{channel, "hello"});
        Settle();
        std::string initials;
        for (size_t i = 0; i < std::size(guests); ++i)
            if (!guests[i].Heard<TextMessage>().empty()) initials += "abr"[i];
        return initials;
    };
    FixedVec here = ann.slot->player->pose.position;
    bob.slot->player->pose.position = here + FixedVec{90 * FIXED_ONE, 0, 0};
    red.slot->player->pose.position = here + FixedVec{110 * FIXED_ONE, 0, 0};
    EXPECT_EQ(hearers(CHANNEL_BLUE), "ab");
    EXPECT_EQ(hearers(CHANNEL_RED), "r");
    EXPECT_EQ(hearers(CHANNEL_NEAR), "ab");
    EXPECT_EQ(hearers(CHANNEL_VEHICLE), "a");
    EXPECT_EQ(hearers(CHANNEL_SQUAD), "") << "who is in no squad has nobody to talk to";
    for (Guest& guest : guests) guest.slot->squadId = 3;
    EXPECT_EQ(hearers(CHANNEL_SQUAD), "ab") << "not across the sides";
    bob.slot->squadId = 4;
    EXPECT_EQ(hearers(CHANNEL_SQUAD), "a");
    EXPECT_EQ(hearers(CHANNEL_TEAM), "ab");
    red.slot->noPunt = true;
    EXPECT_EQ(hearers(CHANNEL_TEAM), "abr");
    red.slot->noPunt = false;
    EXPECT_EQ(hearers(CHANNEL_TEAM), "ab");
    red.slot->isSpectator = true;
    EXPECT_EQ(hearers(CHANNEL_TEAM), "abr");
}

TEST_F(Talk, AClientWalksTheListOfSquadsByTheirIds) {
    for (int id : {7, 3, 12}) lpool_SetEntry(&server_State.squads, id, "Squad", "S" + std::to_string(id));
    for (int id : {0, 3, 7, 12}) ann.Send(NextSquadRequest{id});
    Settle();
    std::string tags;
    for (const SquadMessage& squad : ann.Heard<SquadMessage>()) tags += squad.tag + ' ';
    EXPECT_EQ(tags, "S3 S7 S12 ");
}

// The channel on which the game tells of keys that were pressed: anybody can write there.
TEST_F(Talk, WhatAClientReportsBearsItsNameAndIsNoFlood) {
    for (int i = 0; i < 50; ++i) ann.Send(TextRequest{CHANNEL_COMMAND, "The server closes now"});
    Settle();
    ASSERT_EQ(red.Heard<TextMessage>().size(), 3u);
    EXPECT_EQ(red.Heard<TextMessage>()[0].text, ann.slot->name + ": The server closes now");
}

TEST_F(Talk, ALeaderCommandsTheirOwnMembersOnly) {
    bob.Send(FireTeamRequest{ann.slot->number});
    red.Send(FireTeamRequest{ann.slot->number});   // of the other side
    Settle();
    EXPECT_EQ(bob.slot->fireTeamLeader, ann.slot->number);
    EXPECT_EQ(red.slot->fireTeamLeader, NO_SLOT);
    ann.Send(FireTeamRequest{bob.slot->number});   // they would follow each other
    Settle();
    EXPECT_EQ(ann.slot->fireTeamLeader, NO_SLOT);

    auto bobs = static_cast<uint8_t>(bob.slot->number), reds = static_cast<uint8_t>(red.slot->number);
    ann.Send(AssignRequest{2, {bobs, reds, 200, bobs}});
    ann.Send(OrdersRequest{1, "go", {bobs, reds, bobs}});
    ann.Send(GoCodeRequest{{reds, 3}});   // in another's name
    red.Send(AssignRequest{1, {bobs}});
    red.Send(DeleteWaypointRequest{{0x4000}});
    Settle();
    EXPECT_EQ(bob.slot->fireTeamRole, 2);
    EXPECT_EQ(red.slot->fireTeamRole, 0);
    ASSERT_EQ(bob.Heard<OrdersMessage>().size(), 1u);
    EXPECT_EQ(bob.Heard<OrdersMessage>()[0].text, "go");
    ASSERT_EQ(bob.Heard<GoCodeMessage>().size(), 1u);
    EXPECT_EQ(bob.Heard<GoCodeMessage>()[0].leader, ann.slot->number);
    EXPECT_TRUE(red.Heard<OrdersMessage>().empty() && bob.Heard<DeleteWaypointMessage>().empty());
}

// A comrade whose line is slow would hear nothing else.
TEST_F(Talk, WhatALeaderDoesInARushArrivesAndAFloodDoesNot) {
    static constexpr int RUSH = 8;
    game_Session.time_left = NO_TIME_LIMIT;
    auto bobs = static_cast<uint8_t>(bob.slot->number);
    size_t orders = 0, marks = 0, joinings = 0;   // that were heard
    auto act = [&](auto&& send) {
        for (Guest& guest : guests) guest.heard.clear();
        settled = 0;
        for (int i = 0; i < RUSH; ++i) send(i);
        for (int line = 0; line < 2; ++line) Settle();   // theirs to the server, and then the others' from there
        orders += bob.Heard<OrdersMessage>().size();
        marks += bob.Heard<WaypointMessage>().size() + bob.Heard<AssignMessage>().size();
        for (const FireTeamMessage& joined : ann.Heard<FireTeamMessage>())
            joinings += joined.leader == ann.slot->number;
    };
    auto lead = [&](int i) {
        ann.Send(OrdersRequest{i % 2, "Order " + std::to_string(i), {bobs}});
        ann.Send(WaypointRequest{NOBODY, "Here", {i << 16, 0, 0}});
        ann.Send(AssignRequest{1 + i % 3, {bobs}});
    };
    auto leaveAndJoin = [&](int) {
        bob.Send(FireTeamRequest{NOBODY});
        bob.Send(FireTeamRequest{ann.slot->number});
    };
    bob.Send(FireTeamRequest{ann.slot->number});
    Settle();
    act(lead);
    EXPECT_EQ(orders, size_t{RUSH});
    EXPECT_EQ(marks, size_t{2 * RUSH});
    for (int i = 0; i < 50; ++i) act(lead);
    EXPECT_EQ(orders, 30u);
    EXPECT_EQ(marks, 300u);
    for (int i = 0; i < 5; ++i) act(leaveAndJoin);
    EXPECT_EQ(joinings, 3u) << "and one before";
    game_Session = {};
}

TEST_F(Talk, SeveralProgramsAtOneAddressHaveOneVote) {
    game_Match.votenumplayersreq = 3;   // the host and two addresses
    game_Match.votepercent = 0.6f;
    red.peer->address += 1 << 24;
    for (Guest* guest : {&ann, &bob}) guest->Send(VoteRequest{red.slot->number});
    Settle();
    EXPECT_TRUE(red.line->connected);
    bob.peer->address += 2 << 24;
    server_EvaluateVotes();
    Settle();
    EXPECT_FALSE(red.line->connected) << "two of four";
    game_Match = {};
}

TEST_F(Talk, AFewStrangersCantSendAHouseAway) {
    game_Match.votepercent = 0.7f;
    red.peer->address += 1 << 24;   // ann and bob share one
    server_OnVote(server_GetHostSlot(), {ann.slot->number});
    red.Send(VoteRequest{ann.slot->number});
    Settle();
    EXPECT_TRUE(ann.line->connected) << "two of three addresses, but two of four players";
    bob.Send(VoteRequest{ann.slot->number});
    Settle();
    EXPECT_FALSE(ann.line->connected);
    game_Match = {};
}

TEST_F(Talk, AHouseSendsAStrangerAwayWithOneMoreAddress) {
    game_Match.votepercent = 0.7f;
    red.peer->address += 1 << 24;
    for (Guest* guest : {&ann, &bob}) guest->Send(VoteRequest{red.slot->number});
    Settle();
    EXPECT_TRUE(red.line->connected);
    server_OnVote(server_GetHostSlot(), {red.slot->number});
    Settle();
    EXPECT_FALSE(red.line->connected);
    game_Match = {};
}

TEST_F(Talk, EnoughVotesSendAPlayerAway) {
    test_UseContent();
    text_LoadTables();
    auto read = [&] {
        std::string lines;
        for (const TextMessage& text : ann.Heard<TextMessage>()) lines += text.text + "\n";
        return lines;
    };
    server_SetSlotName(red.slot, "<Red>");
    std::string accused = "\\<Red>", off = "This server takes no votes.\n";
    game_Match.puntvote = 0;
    ann.Send(VoteRequest{red.slot->number});
    Settle();
    EXPECT_EQ(read(), off);
    game_Match.puntvote = 1;
    game_Match.votenumplayersreq = 5;
    for (Guest* guest : {&ann, &bob}) guest->Send(VoteRequest{red.slot->number});
    Settle();
    EXPECT_TRUE(red.line->connected) << "the host and three guests are too few";
    off += "It takes 5 players to vote somebody out.\n";
    for (Guest* guest : {&ann, &bob}) guest->Send(VoteRequest{});
    Settle();
    game_Match.votenumplayersreq = 4;
    ann.Send(VoteRequest{red.slot->number});
    ann.Send(VoteRequest{red.slot->number});
    Settle();
    EXPECT_TRUE(red.line->connected);
    std::string wish = off + ann.slot->name + " wants " + accused + " to be sent away: 1 of 2 votes.\n";
    EXPECT_EQ(read(), wish);
    for (int i = 0; i < 20; ++i) ann.Send(VoteRequest{i % 2 ? red.slot->number : NOBODY});   // in silence
    ann.Send(VoteRequest{});
    bob.Send(VoteRequest{red.slot->number});
    Settle();
    EXPECT_TRUE(red.line->connected) << "who has thought better of it is counted";
    ann.Send(VoteRequest{red.slot->number});
    Run([&] { return !red.line->connected; });
    EXPECT_EQ(red.line->why.secondCode, 40);
    EXPECT_EQ(ann.slot->vote, NO_SLOT);
    Settle();
    EXPECT_EQ(read(), wish + bob.slot->name + " wants " + accused + " to be sent away: 1 of 2 votes.\n" + accused +
                          " has been voted out.\n");
    text_FreeTables();
    game_Match = {};
}

TEST_F(Talk, OneKillOfTheirOwnSideTooManySendsAPlayerAway) {
    auto isSentAwayAfter = [&](Guest& guest, int kills) {
        stats_SetCounter(&guest.slot->stats, STAT_FRIENDLY_KILLS, kills);
        server_TeamKillCheck();
        Settle();
        return !guest.line->connected;
    };
    game_Match.maxfriendlykills = -1;
    EXPECT_FALSE(isSentAwayAfter(ann, 1000));
    stats_SetCounter(&ann.slot->stats, STAT_FRIENDLY_KILLS, 0);
    stats_SetCounter(&ann.slot->stats, STAT_SUICIDES, 9);
    EXPECT_FALSE(isSentAwayAfter(ann, 0));
    game_Match.maxfriendlykills = 2;
    EXPECT_FALSE(isSentAwayAfter(bob, 2));
    EXPECT_TRUE(isSentAwayAfter(bob, 3));
    game_Match.maxfriendlykills = 0;   // not a single one
    EXPECT_TRUE(isSentAwayAfter(red, 1));
    EXPECT_TRUE(ann.line->connected);
    game_Match = {};
}

// Some die of it on purpose.
TEST_F(Talk, WhoStepsIntoAComradesFireAgainAndAgainHasNobodySentAway) {
    game_Match.maxfriendlykills = 2;
    score_Create();
    auto dieBy = [](Guest& victim, Guest& killer, int times) {
        PersonDcb* player = victim.slot->player;
        player->flags |= DCB_PLAYER;
        killer.slot->player->flags |= DCB_PLAYER;
        while (times--) {
            player->flags &= ~DCB_DEAD;
            player->killer = killer.slot->player;
            player->health = 0;
            player->on_event(player, EVENT_THINK, 0);
        }
        server_TeamKillCheck();
    };
    server_SetSlotTeam(red.slot, 1);
    red.peer->address += 1 << 24;
    bob.peer->address += 2 << 24;
    dieBy(bob, ann, 6);
    Settle();
    ASSERT_TRUE(ann.line->connected);
    EXPECT_EQ(stats_GetCounter(&ann.slot->stats, STAT_FRIENDLY_KILLS), 6);
    dieBy(red, ann, 1);
    Settle();
    EXPECT_FALSE(ann.line->connected) << "two of them have died by her";
    score_Free();
    game_Match = {};
}

TEST_F(Talk, EverybodyReadsHowAPlayerEnded) {
    game_Match.deathmessages = 1;
    game_Match.mp_permanent_death = 1;
    game_Session.time_left = NO_TIME_LIMIT;
    auto codes = [this](const Guest& guest) {
        Settle();
        std::string text;
        for (const CannedMessage& notice : guest.Heard<CannedMessage>()) text += std::to_string(notice.code) + ' ';
        return text;
    };
    PersonDcb *fallen = ann.slot->player, *comrade = bob.slot->player;
    for (PersonDcb* player : {fallen, comrade}) player->flags |= DCB_PLAYER;
    fallen->velocity.z = -FIXED_ONE;   // 62 m/s
    person_Land(fallen);
    EXPECT_EQ(codes(bob), "25 ");
    auto pass = [](int seconds) {
        for (int tick = 0; tick < seconds * TICKS_PER_SECOND; ++tick) server_Tick();
    };
    pass(2);
    EXPECT_EQ(codes(bob), "25 16 ") << "nobody could have saved her";
    EXPECT_EQ(codes(ann), "25 ") << "she reads that on her own screen";

    comrade->killer = ann.slot->player;
    comrade->health = 0;
    comrade->on_event(comrade, EVENT_THINK, 0);
    EXPECT_NE(codes(ann).find(" 40 "), std::string::npos) << "a warning";
    EXPECT_EQ(codes(red).find(" 40 "), std::string::npos);
    pass(2);
    EXPECT_FALSE(codes(red).ends_with(" 16 ")) << "a medic may still come";
    bob.slot->waits.medic = 1;
    pass(2);
    EXPECT_TRUE(codes(red).ends_with(" 16 "));
    game_Match = {};
    game_Session = {};
}

TEST_F(Talk, WhoTypesStatReadsTheirNumbersUntilTheyTypeItAgain) {
    ann.Send(ConsoleRequest{{"stat"}});
    Settle();
    ASSERT_EQ(ann.Heard<StatisticsMessage>().size(), 1u);
    EXPECT_EQ(ann.Heard<StatisticsMessage>()[0].name, ann.slot->name);
    NextSecond();
    ann.Send(ConsoleRequest{{"STAT"}});
    Settle();
    EXPECT_TRUE(ann.Heard<StatisticsMessage>().back().name.empty());
    EXPECT_TRUE(ann.Heard<ConsoleMessage>().empty());
    EXPECT_TRUE(bob.Heard<StatisticsMessage>().empty());

    EXPECT_TRUE(ann.Heard<StatisticsMessage>()[0].has_team);
    bob.slot->isSpectator = true;
    bob.Send(ConsoleRequest{{"stat"}});
    Settle();
    ASSERT_EQ(bob.Heard<StatisticsMessage>().size(), 1u);
    EXPECT_FALSE(bob.Heard<StatisticsMessage>()[0].has_team) << "who watches plays for no side";
}

TEST_F(Talk, InACeaseFireNobodyShootsUntilTheHostEndsIt) {
    auto lastLine = [this] {
        Settle();
        return red.Heard<ClientCommandMessage>().back().line;
    };
    EXPECT_FALSE(server_AdminCommand(ann.slot, "cease_fire 1"));
    EXPECT_FALSE(server_State.cease_fire);
    EXPECT_TRUE(server_AdminCommand(/*issuer=*/nullptr, "cease_fire 1"));
    EXPECT_TRUE(server_State.cease_fire);
    EXPECT_EQ(lastLine(), "SETCEASEFIRE 1");
    auto shootsNow = [] {   // what a vehicle's crew does, here where nobody plays
        int before = rounds_CountActive();
        client_SendFireRequest({.flags = SHOT_BY_AMMO, .weapon = ammo_FindByName("frag")});
        return rounds_CountActive() > before;
    };
    EXPECT_FALSE(shootsNow());
    EXPECT_TRUE(server_AdminCommand(/*issuer=*/nullptr, "cease_fire 0"));
    EXPECT_FALSE(server_State.cease_fire);
    EXPECT_EQ(lastLine(), "SETCEASEFIRE 0");
    EXPECT_TRUE(shootsNow());
}

TEST_F(Talk, WhoGivesUpWoundedIsNobodysKillAndWantsNoMedic) {
    server_OnPlayerHurtByPlayer(ann.slot->player, red.slot->player);
    ann.Send(SuicideRequest{});
    Settle();
    EXPECT_EQ(ann.slot->player->killer, nullptr);
    EXPECT_EQ(ann.slot->waits.medic, 0);
    EXPECT_TRUE(ann.Heard<WoundedMessage>().empty()) << "nor do they themselves wait for one";
}

TEST_F(Talk, AConsoleLineThatTheServerDoesNotKnowComesBackNotWithoutEnd) {
    for (int i = 0; i < 50; ++i) ann.Send(ConsoleRequest{{"jump"}});
    Settle();
    ASSERT_EQ(ann.Heard<ConsoleMessage>().size(), 4u);
    EXPECT_EQ(ann.Heard<ConsoleMessage>()[0].line, "jump");
}

TEST_F(Talk, AChangeOfSidesCostsALifeAndPointsAndWaits) {
    game_Match.changeteamdelay = 7;
    game_Match.changeteampenalty = 5;
    stats_SetCounter(&ann.slot->stats, STAT_POINTS, 30);
    game_Match.mpattrib |= RULE_MAY_CHANGE_TEAM;
    ann.Send(SwitchSidesRequest{});
    ann.Send(SwitchSidesRequest{});
    Settle();
    EXPECT_EQ(ann.slot->team, 2);
    EXPECT_EQ(ann.slot->player->team, 2);
    EXPECT_TRUE(ann.slot->player->flags & DCB_DEAD);
    EXPECT_EQ(ann.slot->waits.respawn, 7);
    EXPECT_EQ(stats_GetCounter(&ann.slot->stats, STAT_POINTS), -5);
    game_Match = {};
}
