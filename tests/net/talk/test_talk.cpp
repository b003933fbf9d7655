// What a client shows and does of what it is told, in a match that this program hosts.
#include "game/game.h"
#include "game/text/messages.h"
#include "hud/markers.h"
#include "input/console/console.h"
#include "missions/wac/keywords/handlers.h"
#include "missions/wac/program.h"
#include "net/client/handlers/handlers.h"
#include "net/client/players.h"
#include "net/client/talk/calls.h"
#include "net/client/talk/console.h"
#include "net/messages/report.h"
#include "net/session/send.h"
#include "server/slots/slots.h"
#include "support/game.h"
#include "world/objects/dcb/pools.h"
#include <gtest/gtest.h>

// Checks what a client makes of messages, either by calling its handlers directly, which act at
// once, or by sending something and playing some ticks until it has gone through the server and
// back. Results are read from the chat and system logs, the player list, the console state and the
// player's object. Each ClientTalk test has a fresh PlayedGame, and most play 20 ticks first so
// that the player list is there. The report test needs no game and only goes through bytes.
static const MessageLine& LastChat() { return hud_ChatLog.lines[0]; }

class ClientTalk : public testing::Test {
protected:
    PlayedGame game{"arena_dm.bms", 0, 0};
};

TEST_F(ClientTalk, TellsOfOthersOnlyWhoeverWantsToKnow) {
    ASSERT_TRUE(game.ok);
    game.Play(20);   // the player list has come
    int own = dcb_GetIndex(POOL_PEOPLE, game.player);
    hud_ClearMessages();
    game_Session.verbose = false;
    // The killer comes first, then the victim. Nobody is listed under 200 and 201, so where a text
    // does appear they are called Somebody.
    client_OnCanned({CANNED_KILL, 200, 201});
    EXPECT_EQ(LastChat().text, "");
    client_OnCanned({CANNED_KILL, 200, own});
    EXPECT_EQ(LastChat().text, "Somebody stopped " + server_GetHostSlot()->name + ".");
    EXPECT_EQ(LastChat().colour, 0xFFFEFEFE);
    game_Session.verbose = true;
    client_OnCanned({CANNED_KILL, own, 201});
    EXPECT_EQ(LastChat().text, server_GetHostSlot()->name + " stopped Somebody.");
    hud_ClearMessages();
    // No text belongs to 255, so nothing is shown even though the player is named in every place.
    client_OnCanned({255, own, own, own});
    EXPECT_EQ(LastChat().text, "");
}

TEST_F(ClientTalk, PlayersBearTheirSquadsTagWhileThereIsOne) {
    ASSERT_TRUE(game.ok);
    game.Play(20);
    ClientPlayerEntry* own = client_GetPlayer(0);
    own->squad_id = 7;
    // Squad 3 is not the player's, so its tag must not land on them; squad 7 is.
    client_OnSquad({SquadMessage::JOINED, 3, "Others", "OT"});
    EXPECT_EQ(own->squad_tag, "");
    client_OnSquad({SquadMessage::JOINED, 7, "Tarn Watch", "TW"});
    EXPECT_EQ(own->squad_tag, "TW");
    client_OnSquad({SquadMessage::LEFT, 7});
    EXPECT_EQ(own->squad_tag, "");
}

TEST_F(ClientTalk, ChatComesBackFromTheServerUnderThePlayersName) {
    ASSERT_TRUE(game.ok);
    game.Play(20);
    hud_ClearMessages();
    inp_SendChatLine("hello");
    game.Play(3);
    EXPECT_EQ(hud_SystemLog.lines[0].text, server_GetHostSlot()->name + ": hello");
    client_GetPlayer(0)->mute = MUTE_CHAT;
    client_ShowChannelMessage(0, CHANNEL_ALL, "unheard");
    EXPECT_EQ(hud_SystemLog.lines[0].text, server_GetHostSlot()->name + ": hello");
    client_GetPlayer(0)->mute = 0;
    client_ShowChannelMessage(0, CHANNEL_ALL, R"(<Vic> hello \o/)");
    // The tag's bracket gets a backslash before it and a backslash of the player's own is doubled,
    // so both are drawn as typed.
    EXPECT_EQ(hud_SystemLog.lines[0].text, R"(\<Vic> hello \\o/)") << "the font takes a backslash away, and no tag";
    // The literal is split because a hex escape takes in every hex digit that follows: joined up,
    // \x07 would swallow the 01.
    client_ShowChannelMessage(NOBODY, CHANNEL_ALL,
                              "\x07"
                              "01"
                              "Hello");
    EXPECT_EQ(hud_SystemLog.lines[0].text, "Hello");
}

TEST_F(ClientTalk, AServerRunsNoLineThatTheClientDidNotSend) {
    ASSERT_TRUE(game.ok);
    client_Console = {};
    client_OnConsoleLine({{"dirtyupstream 3"}});
    EXPECT_EQ(client_Console.upstream_level, 0);
    client_SendConsoleLine("dirtyupstream 9");
    // The same line that was refused above counts once the client has sent it itself, and its 9 is
    // held to 5.
    for (int i = 0; i < 2; ++i) client_OnConsoleLine({{"dirtyupstream 9"}});
    EXPECT_EQ(client_Console.upstream_level, 5);
    // Clearing the console also forgets what was sent, so the same line is refused again.
    client_Console = {};
    client_OnConsoleLine({{"dirtyupstream 9"}});
    EXPECT_EQ(client_Console.upstream_level, 0);
}

TEST_F(ClientTalk, ACallForARideEndsByItself) {
    ASSERT_TRUE(game.ok);
    game.Play(20);
    client_SendRadio(6);
    game.Play(20);
    EXPECT_TRUE(wac_MatchSquadEvent(6)) << "scripts hear of it";
    EXPECT_EQ(wac_Values.squad_object, dcb_HandleOf(game.player));
    game.Play(5 * TICKS_PER_SECOND);
    EXPECT_EQ(game.player->info_mode, INFO_WANTS_RIDE);
    // The call still stands after the first five seconds and must be gone after thirty more,
    // without anybody answering it.
    game.Play(30 * TICKS_PER_SECOND);
    EXPECT_EQ(game.player->info_mode, 0);
}

TEST_F(ClientTalk, CommandWordsAreKnownByTheirBeginning) {
    ASSERT_TRUE(game.ok);
    CommandWordMessage word{7, 3, {'A', 'B', 'C'}};
    // The word travels masked, so the test masks it as a server would.
    for (uint8_t& c : word.word) c ^= CommandWordMessage::MASK;
    EXPECT_FALSE(client_ExecConsoleText("abcdef"));
    client_StoreCommandWord(word);
    EXPECT_TRUE(client_ExecConsoleText(" abcdef"));
    // Longer text that begins with the word will do, in either case and after a space, but a part
    // of the word will not.
    EXPECT_FALSE(client_ExecConsoleText("ab"));
}

TEST(Report, ReadsAsItWasWritten) {
    GameOverReport report{.reason = 1, .results = {3, 2}, .columns = {{4, 1}, {6, 0}}};
    report.players = {{.slot = 2, .name = "Ann", .squad_tag = "TW", .team = 1, .result = 9, .values = {5, 6}},
                      {.slot = 1, .name = "Bob", .team = 2, .shots_per_kill = -1, .values = {7, -8}}};
    report.teams = {{0, 0}, {5, 6}, {7, 8}};
    ByteWriter body;
    net_WriteMessage(&body, report);
    ByteReader in(body.Data());
    auto read = net_ReadMessage<GameOverReport>(&in);
    // Nothing may be left over: the reader has to take exactly as many bytes as the writer put
    // down. The negative values check that signs survive too.
    EXPECT_EQ(in.Left(), 0u);
    ASSERT_EQ(read.players.size(), 2u);
    EXPECT_EQ(read.players[0].DisplayName(), "TW Ann");
    EXPECT_EQ(read.players[1].shots_per_kill, -1);
    EXPECT_EQ(read.players[1].values, (std::vector<int>{7, -8}));
    EXPECT_EQ(read.teams, report.teams);
}
