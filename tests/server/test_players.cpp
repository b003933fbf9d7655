// What the server's rules mean for those who play: whole programs.
#include "combat/rounds/explosions.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/settings/profile.h"
#include "missions/missiontable.h"
#include "net/client/fireteams.h"
#include "net/client/players.h"
#include "net/messages/players.h"
#include "net/session/joining/lan.h"
#include "net/session/send.h"
#include "net/together.h"
#include "server/rules/gameover.h"
#include "server/rules/missionscore.h"
#include "server/rules/teams.h"
#include "server/server.h"
#include "server/slots/slots.h"

// Plays matches through with whole programs and checks sides, deaths, names and kills as the
// players' own programs show them. Come is meant to be polled: it presses the respawn key while a
// place has to be chosen and tells whether the player plays. EndGame only starts the ending. A
// test therefore waits until the old game has been left before it polls Come again, which would
// otherwise be true for the game that is still there.
static bool Watches(PartyMember& member) {
    return member.Ask([] { return client_State.entered && client_State.spectator; });
}
// Where a place has to be chosen, takes the first one.
static bool Come(PartyMember& member) {
    if (member.Ask([] { return client_State.entered && client_State.choosing_insertion; }))
        member.Press(ACTION_RESPAWN);
    return IsPlaying(member);
}
static void EndGame(PartyMember& host) {
    // The countdown is set after server_GameOver, so that one second holds, whatever the call has
    // put there.
    host.Ask([] { server_GameOver(0), server_State.end_countdown = TICKS_PER_SECOND; });
}

TEST(Players, WhoWatchesAfterDeathPlaysTheNextGame) {
    // Once in a game for oneself and once with teams: the team number from before the death has to
    // come back in both.
    for (const char* mission : {"arena_dm.bms", "arena_tdm.bms"}) {
        Party party;
        PartyMember& host =
            party.Host({.mission = mission,
                        .lines = "startdelay 0\nmp_permanent_death 1\nmpnumspectatorsmax -1\nrespawn_time 1\n"});
        PartyMember& guest = party.Join("Vic");
        ASSERT_TRUE(party.Until([&] { return Come(host) && Come(guest); }));
        int team = guest.Ask([] { return int{player_Local->team}; });
        guest.Ask([] { net_SendToServer(SuicideRequest{}); });
        // With permanent death the respawn key leads to watching. It is pressed in every round, as
        // a single press could come too early.
        ASSERT_TRUE(party.Until([&] { return guest.Press(ACTION_RESPAWN), Watches(guest); }, 20)) << mission;
        for (PartyMember* member : {&host, &guest}) {
            // Number 1 is the guest's slot. Both programs are asked, since each keeps its own list
            // of players.
            auto isOfNoSide = [] { return client_GetPlayer(1)->spectator && !client_GetPlayer(1)->object->team; };
            EXPECT_TRUE(party.Until([&] { return member->Ask(isOfNoSide); }, 2)) << "for " << member->Name();
        }
        EndGame(host);
        // The guest has to leave the old game first, so that the next wait is about the new one.
        ASSERT_TRUE(party.Until([&] { return !guest.Ask([] { return client_State.entered; }); }, 20)) << mission;
        EXPECT_TRUE(party.Until([&] { return Come(guest); }, 60)) << mission;
        EXPECT_EQ(guest.Ask([] { return int{player_Local->team}; }), team) << mission;
    }
}

TEST(Players, GetTheSideThatTheyAskForAndMayChangeIt) {
    Party party;
    PartyMember& host = party.Host({.mission = "arena_tdm.bms", .lines = "startdelay 0\n"});
    ASSERT_TRUE(party.Until([&] { return IsPlaying(host); }));
    int hosts = host.Ask([] { return int{player_Local->team}; });
    PartyMember& guest = party.Join("Vic");   // who asks for nothing would get the other one
    // The value goes in as an argument, as the lambda captures nothing. Sides to ask for count
    // from 0 and teams from 1, so team 2 is side 1.
    guest.Ask([](int side) { net_JoinTarget.side = static_cast<int8_t>(side); }, hosts - 1);
    ASSERT_TRUE(party.Until([&] { return IsPlaying(guest); }));
    auto team = [] { return int{player_Local->team}; };
    EXPECT_EQ(guest.Ask(team), hosts);
    guest.Ask([] { client_SendTeamChange(); });
    // 3 minus a team is the other one: 1 gives 2 and 2 gives 1.
    EXPECT_TRUE(party.Until([&] { return guest.Ask(team) == 3 - hosts; }, 5));
    std::string side = hosts == 1 ? "Vic has joined the Rebels." : "Vic has joined the Tarnwatch side.";
    EXPECT_TRUE(party.Until([&] { return host.HasRead(side); }, 5));
    // The others read of a change of sides only, and of nobody who did not make it.
    EXPECT_FALSE(host.HasRead("did not make it"));
    EXPECT_EQ(guest.Ask([] { return client_State.last_notice; }), side) << "the death screen shows it";
}

TEST(Players, AreNotAllOnOneSideInTheNextMatch) {
    Party party;
    PartyMember& host = party.Host({.mission = "arena_tdm.bms", .lines = "startdelay 0\n"});
    ASSERT_TRUE(party.Until([&] { return IsPlaying(host); }));
    PartyMember& guest = party.Join("Vic");
    auto team = [] { return int{player_Local->team}; };
    int hosts = host.Ask(team);
    guest.Ask([](int side) { net_JoinTarget.side = static_cast<int8_t>(side); }, hosts - 1);
    ASSERT_TRUE(party.Until([&] { return IsPlaying(guest); }));
    // Two against none is the uneven start that the next match has to put right.
    ASSERT_EQ(guest.Ask(team), hosts);
    EndGame(host);
    ASSERT_TRUE(party.Until([&] { return !guest.Ask([] { return client_State.entered; }); }, 20));
    ASSERT_TRUE(party.Until([&] { return Come(guest); }, 60));
    // The host keeps their side and the guest is moved, so the guest is the one who reads why.
    EXPECT_EQ(guest.Ask(team), 3 - hosts);
    EXPECT_TRUE(party.Until([&] { return guest.HasRead("You have changed sides, so that they are even."); }, 5));
}

TEST(Players, ReadInASecondHalfForWhichSideTheyPlay) {
    Party party;
    PartyMember& host = party.Host({.mission = "arena_tdm.bms", .lines = "startdelay 0\nautobalance 1\n"});
    ASSERT_TRUE(party.Until([&] { return IsPlaying(host); }));
    for (const char* name : {"Vic", "Ann", "Bob"}) {
        PartyMember& guest = party.Join(name);
        // Each is playing before the next one joins, so Vic, Ann and Bob have slots 1, 2 and 3, on
        // which the sides below depend.
        ASSERT_TRUE(party.Until([&] { return IsPlaying(guest); }));
    }
    host.Ask([] {
        // Three against one. If all changed over it would be one against three, so Ann in slot 2,
        // the last of the larger side, stays on 1. Host and Vic go to 2 and Bob to 1, which makes
        // two against two.
        for (int slot : {0, 1, 2, 3}) server_SetPlayerTeam(server_GetSlot(slot)->player, slot == 3 ? 2 : 1);
        for (MissionEntry& mission : mission_Table) mission.switchSides = true;
    });
    EndGame(host);
    PartyMember &vic = *party.members[1], &ann = *party.members[2], &bob = *party.members[3];
    ASSERT_TRUE(party.Until([&] { return !vic.Ask([] { return client_State.entered; }); }, 20));
    ASSERT_TRUE(party.Until([&] { return Come(host) && Come(vic) && Come(ann) && Come(bob); }));
    // HasRead is asked just once below, so the lines get a second to arrive.
    party.Tick(TICKS_PER_SECOND);
    auto team = [] { return int{player_Local->team}; };
    for (PartyMember* member : {&host, &vic, &bob}) {
        EXPECT_EQ(member->Ask(team), member == &bob ? 1 : 2);
        EXPECT_TRUE(member->HasRead("you play for the other side now")) << member->Name();
    }
    EXPECT_EQ(ann.Ask(team), 1) << "who came last of the larger side";
    EXPECT_TRUE(ann.HasRead("you stay on your side, so that they are even"));
}

TEST(Players, WhoStillLoadsInTheFirstHalfHasNotChangedSides) {
    Party party;
    PartyMember& host = party.Host({.mission = "arena_tdm.bms", .lines = "startdelay 0\n"});
    ASSERT_TRUE(party.Until([&] { return IsPlaying(host); }));
    host.Ask([] {
        for (MissionEntry& mission : mission_Table) mission.switchSides = true;
    });
    auto team = [] { return int{player_Local->team}; };
    int asked = host.Ask(team);
    PartyMember& guest = party.Join("Vic");
    guest.Ask([](int side) { net_JoinTarget.side = static_cast<int8_t>(side); }, asked - 1);
    // As soon as the host has given out slot 1 the match is ended, while the guest is still
    // loading.
    ASSERT_TRUE(party.Until([&] { return host.Ask([] { return server_Slots()[1].inUse; }); }));
    EndGame(host);
    // Come is not called before the old game is over at the host, as it would succeed there at
    // once.
    ASSERT_TRUE(party.Until([&] { return !host.Ask([] { return game_Session.game_over; }) && Come(host); }, 60));
    ASSERT_TRUE(party.Until([&] { return Come(guest); }));
    party.Tick(TICKS_PER_SECOND);
    EXPECT_TRUE(host.HasRead("you play for the other side now"));
    // The guest asked for the host's side of the first half. The host has changed over since and
    // the guest has not, so the two now play against each other.
    EXPECT_EQ(guest.Ask(team), asked) << "and so they read nothing";
    for (const char* line : {"you play for the other side now", "You have changed sides", "you stay on your side"})
        EXPECT_FALSE(guest.HasRead(line)) << line;
}

// In a game with one life they would be out before they were in.
TEST(Players, ChangeSidesAtNoCostBeforeTheyComeIn) {
    Party party;
    party.Host({.mission = "arena_aas.bms", .lines = "startdelay 0\nmp_permanent_death 1\n"});
    PartyMember& guest = party.Join("Vic");
    ASSERT_TRUE(party.Until([&] { return guest.Ask([] { return client_State.choosing_insertion; }); }));
    auto team = [] { return int{player_Local->team}; };
    int before = guest.Ask(team);
    static constexpr int SNIPER = 6;
    // Only the loadout of the other side is changed: from team 1 the other is 2, which is side[1].
    // The sniper can then appear only if the class is chosen anew with the change.
    guest.Ask([](int other) { profile_CurrentLoadout()->side[other - 1].characterClass = SNIPER; }, 3 - before);
    guest.Ask([] { client_SendTeamChange(); });
    ASSERT_TRUE(party.Until([&] { return guest.Ask(team) == 3 - before; }, 5));
    // Pressed once and not in a loop: if the change had cost the only life, the guest would not
    // come in.
    guest.Press(ACTION_RESPAWN);
    EXPECT_TRUE(party.Until([&] { return IsPlaying(guest); }, 5));
    EXPECT_EQ(guest.Ask([] { return player_Local->character_class; }), SNIPER) << "as they wish to play on that side";
}

TEST(Players, DieAndComeBackAlsoInTheCountDown) {
    Party party;
    PartyMember& host = party.Host({.mission = "arena_dm.bms", .lines = "startdelay 60\n"});
    PartyMember& guest = party.Join("Vic");
    ASSERT_TRUE(party.Until([&] { return IsPlaying(host) && IsPlaying(guest); }));
    guest.Type("give_up");
    EXPECT_TRUE(party.Until([&] { return !IsPlaying(guest); }, 5));
    EXPECT_TRUE(party.Until([&] { return guest.Press(ACTION_RESPAWN), IsPlaying(guest); }, 10));
    // More than half of the 60 seconds are left, so death and return both fell into the countdown.
    EXPECT_GT(guest.Ask([] { return client_State.waits.start_countdown; }), 30);
    // The clock of the match has not lost a tick yet.
    EXPECT_EQ(host.Ask([] { return game_Session.time_left - game_GetTimeLimit(); }), 0);
}

TEST(Players, WhoChangesSidesWoundedDeniesNobodyTheKillAndWhoGivesUpIsNobodys) {
    Party party;
    PartyMember& host =
        party.Host({.mission = "arena_tdm.bms",
                    .lines = "startdelay 0\nrespawn_time 1\nchangeteaminterval 0\nchangeteamdelay 1\n"});
    PartyMember& guest = party.Join("Vic");
    ASSERT_TRUE(party.Until([&] { return IsPlaying(host) && IsPlaying(guest); }));
    // Counted at the server for the host, the only one here who can be given a kill for the guest.
    auto kills = [&] { return host.Ask([] { return server_GetHostSlot()->stats.counters[STAT_ENEMY_KILLS]; }); };
    enum Wound { UNHURT, BY_A_SHOT, BY_A_GRENADE };
    enum Way { GIVES_UP, CHANGES_SIDES };
    auto die = [&](Way way, Wound wound) {
        // Notes the host as the one who hurt the guest, without an actual shot.
        if (wound == BY_A_SHOT) host.Ask([] { server_OnPlayerHurtByPlayer(server_GetSlot(1)->player, player_Local); });
        if (wound == BY_A_GRENADE)
            host.Ask([] {
                DCB* victim = server_GetSlot(1)->player;
                victim->health = 1000;      // they survive it
                victim->invulnerable = 0;   // as if they had shot: they have only just come back
                // The grenade is the host's own and goes off wherever the guest stands, so the
                // host is protected from it for a second.
                player_Local->invulnerable = TICKS_PER_SECOND;
                rounds_QueueExplosion(ammo_GetDef(ammo_FindByName("frag")), victim->pose, player_Local, nullptr, 0);
            });
        party.Tick(2 * TICKS_PER_SECOND);   // a line a second
        way == GIVES_UP ? guest.Type("give_up") : guest.Ask([] { client_SendTeamChange(); });
        EXPECT_TRUE(party.Until([&] { return !IsPlaying(guest); }, 5));
        // The guest is brought back to life, so that each call of die starts with a player in the
        // game.
        EXPECT_TRUE(party.Until([&] { return guest.Press(ACTION_RESPAWN), IsPlaying(guest); }, 10));
    };
    // The order matters. Wounded and giving up leaves 0, wounded and changing sides makes 1. The
    // unhurt change comes right after that wounded life, so a wound carried over would show as 2.
    // The grenade then makes 2 by way of a real explosion.
    die(GIVES_UP, BY_A_SHOT);
    EXPECT_EQ(kills(), 0);
    die(CHANGES_SIDES, BY_A_SHOT);
    EXPECT_EQ(kills(), 1);
    die(CHANGES_SIDES, UNHURT);
    EXPECT_EQ(kills(), 1) << "that wound was of their last life";
    die(CHANGES_SIDES, BY_A_GRENADE);
    EXPECT_EQ(kills(), 2);
}

// Thousands of packets are missing then, in both directions.
TEST(Players, PlayOnAfterALineThatWasDeadForAMinuteAndAHalf) {
    Party party;
    PartyMember& host = party.Host({.mission = "arena_dm.bms", .lines = "startdelay 0\n"});
    // Set up before the guest joins, so that the guest's line runs through it from the start.
    Relay relay(party);
    relay.loss = 0;
    PartyMember& guest = party.Join("Vic");
    ASSERT_TRUE(party.Until([&] { return IsPlaying(host) && IsPlaying(guest); }));
    relay.loss = 100;
    party.Tick(90 * TICKS_PER_SECOND);
    relay.loss = 0;
    // A running wait for respawn means that the request has reached the server and its answer has
    // come back, so one check covers both directions.
    auto answers = [] { return client_State.waits.respawn > 0; };
    guest.Ask([] { net_SendToServer(SuicideRequest{}); });
    EXPECT_TRUE(party.Until([&] { return guest.Ask(answers); }, 40));
}

TEST(Players, OfOneNameAreToldApartByAll) {
    Party party;
    PartyMember& host = party.Host({.mission = "arena_dm.bms", .lines = "startdelay 0\n", .name = "Vic"});
    PartyMember& second = party.Join("vic");
    ASSERT_TRUE(party.Until([&] { return Come(host) && Come(second); }));
    PartyMember& third = party.Join("VIC");
    ASSERT_TRUE(party.Until([&] { return Come(third); }));
    // Joins the names of slots 0 to 2, each followed by a slash, so that a single comparison
    // covers order, spelling and a missing entry.
    auto names = [] {
        std::string all;
        for (int slot = 0; slot < 3; ++slot)
            if (const ClientPlayerEntry* entry = client_GetPlayer(slot)) all += entry->name + '/';
        return all;
    };
    auto read = [&](const char* all) {
        for (PartyMember* member : {&host, &second, &third})
            EXPECT_TRUE(party.Until([&] { return member->Ended() || member->Ask(names) == all; }, 5))
                << member->Name() << " reads " << member->Ask(names);
    };
    auto own = [] { return std::string(player_Local->name); };
    // Names that differ only in upper and lower case count as one. Each keeps its own spelling,
    // and those who come later get a number: 2 for the second, 3 for the third.
    read("Vic/vic (2)/VIC (3)/");
    // The name on the player's own object is a different copy from the one in the list, so it is
    // checked by itself.
    EXPECT_EQ(third.Ask(own), "VIC (3)");
    EndGame(host);
    ASSERT_TRUE(party.Until([&] { return !third.Ask([] { return client_State.entered; }); }, 20));
    ASSERT_TRUE(party.Until([&] { return Come(host) && Come(second) && Come(third); }));
    // The names must come through the change of match as they are, without a second number behind
    // the first.
    read("Vic/vic (2)/VIC (3)/");
    EXPECT_EQ(third.Ask(own), "VIC (3)") << "in the next match, too";
}
