// The administration console against clients that speak its protocol, and others that do not.
#include "combat/weapons/availability.h"
#include "core/files/files.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/state.h"
#include "server/admin/console/commands.h"
#include "server/admin/console/console.h"
#include "server/cycle.h"
#include "server/slots/slots.h"
#include "support/game.h"
#include "support/online/scriptedserver.h"
#include "support/peers/remoteclient.h"
#include "support/support.h"
#include "world/objects/dcb/persondcb.h"
#include <atomic>
#include <chrono>
#include <deque>
#include <functional>
#include <gtest/gtest.h>
#include <memory>
#include <random>
#include <thread>

struct Console : testing::Test {
    Console() {
        file_Replace("admin.cfg", std::string_view("ip_restrict = 127.0.0.1\n"
                                                   "Anna Secret1 FFFFFFFF\n"
                                                   "anna other FFFFFFFF\n"
                                                   "guest visitor 40\n"));
        EXPECT_EQ(admin_Console.LoadConfig("admin.cfg"), 0);
        EXPECT_EQ(admin_Console.Listen(0), 0);
    }
    ~Console() override { admin_Console.Shutdown(); }

    std::unique_ptr<RemoteClient> Connect() { return std::make_unique<RemoteClient>(admin_Console.Port()); }
    static bool Until(RemoteClient& client, const std::function<bool()>& done) {
        for (int i = 0; i < 3000 && !done(); ++i) {
            admin_Console.Poll();
            client.Read();
            if (i > 50) std::this_thread::sleep_for(std::chrono::microseconds(200));
        }
        return done();
    }
    static bool Closes(RemoteClient& client) {
        return Until(client, [&] { return client.Closed(); });
    }
    static bool Greets(RemoteClient& client) {
        return Until(client, [&] { return !client.key.empty(); });
    }
    std::unique_ptr<RemoteClient> Login(const char* name, const char* password) {
        auto client = Connect();
        Greets(*client);
        clock.Pass(1000);   // after a wrong one the next has to wait
        client->Login(name, password);
        Until(*client, [&] { return client->Closed() || !client->answers.empty(); });
        return client;
    }
    static std::string Ask(RemoteClient& client, const std::string& line) {
        client.answers.clear();
        client.SendText(line);
        Until(client, [&] { return client.Closed() || !client.answers.empty(); });
        return client.answers.empty() ? "" : client.answers[0];
    }
    static std::string LogText() {
        Bytes log;
        file_ReadDiskAll("admin_log.txt", &log);
        return {log.begin(), log.end()};
    }

    TestClock clock;
};

TEST_F(Console, TellsItsStatusToEverybody) {
    auto client = Connect();
    client->SendText("query");
    EXPECT_TRUE(Closes(*client));
    ASSERT_EQ(client->answers.size(), 1u);
    EXPECT_TRUE(client->answers[0].starts_with("SERVER: "));
    EXPECT_NE(client->answers[0].find("MAP QUEUE: \r\nNo missions in queue."), std::string::npos);
}

TEST_F(Console, LetsOperatorsIn) {
    auto anna = Login("ANNA", "Secret1");
    ASSERT_FALSE(anna->answers.empty());
    EXPECT_EQ(anna->answers[0], "OK - User: Anna successfully logged in.");
    for (auto [name, password] : {std::pair("Anna", "secret1"), {"anna", "other"}, {"nobody", "x"}, {"", ""}}) {
        auto refused = Login(name, password);
        EXPECT_TRUE(refused->Closed() && refused->answers.empty()) << name;
    }
    // Without the right there is the usage line, which leaves out what 0x40 allows by other bits.
    auto guest = Login("guest", "visitor");
    EXPECT_EQ(Ask(*guest, "PLAYER PUNT 1"), "USAGE - [QUIT | GOTO]");
    EXPECT_EQ(Ask(*guest, "banlist list"), "ERROR - This feature not yet implemented.");
    guest->SendText("quit");
    EXPECT_TRUE(Closes(*guest));
}

TEST_F(Console, KeepsPasswordsOutOfItsLog) {
    Login("Anna", "wrongpass");
    auto anna = Login("Anna", "Secret1");
    EXPECT_EQ(Ask(*anna, "SET ServerPassword hidden1"), "OK - Setting Changed.");
    Ask(*anna, "set  SIDEApassword hidden2");
    Ask(*anna, "SET ServerPasword hidden3");
    Ask(*anna, "SET MaxPing 300");
    EXPECT_NE(Ask(*anna, "GET GAMESETTINGS").find("ServerPassword       = hidden1\n"), std::string::npos);
    Ask(*anna, "SET ServerPassword");
    std::string log = LogText();
    for (const char* secret : {"Secret1", "wrongpass", "hidden"}) EXPECT_EQ(log.find(secret), std::string::npos);
    EXPECT_NE(log.find("User command (Anna) - SET MaxPing 300\n"), std::string::npos);
    EXPECT_NE(log.find("User failed log in (Anna/****)\n"), std::string::npos);
}

// From the operator's own address.
TEST_F(Console, AFloodOfConnectionsLeavesTheOperatorIn) {
    static constexpr int TICKS = 300, EACH_TICK = 20;   // 1,250 a second
    std::atomic<bool> isIn = false, ended = false;
    std::thread anna([&isIn, &ended, port = admin_Console.Port()] {
        auto wait = [] { std::this_thread::sleep_for(std::chrono::milliseconds(1)); };
        std::this_thread::sleep_for(std::chrono::seconds(1));
        RemoteClient client(port);
        for (; client.key.empty() && !client.Closed(); client.Read()) wait();
        client.Login("Anna", "Secret1");
        for (; client.answers.empty() && !client.Closed(); client.Read()) wait();
        isIn = !client.answers.empty();
        ended = true;
    });
    std::deque<int> flood;
    for (int tick = 0; tick < TICKS && !ended; ++tick) {
        admin_Console.Poll();
        for (int i = 0; i < EACH_TICK; ++i) {
            flood.push_back(tcp_Connect(ADDRESS_SELF, admin_Console.Port()));
            std::this_thread::sleep_for(std::chrono::microseconds(16000 / EACH_TICK));
        }
        for (; flood.size() > 500; flood.pop_front()) socket_Close(&flood.front());
    }
    EXPECT_TRUE(isIn);
    while (!ended) admin_Console.Poll();
    anna.join();
    for (int& socket : flood) socket_Close(&socket);
}

TEST_F(Console, WhoeverGuessesPasswordsGetsOneGuessASecond) {
    Login("Anna", "guess");
    std::vector<std::unique_ptr<RemoteClient>> guessing;
    for (int i = 0; i < 20; ++i) {
        guessing.push_back(Connect());
        ASSERT_TRUE(Greets(*guessing.back()));
        guessing.back()->Login("Anna", i ? "another" : "Secret1");
    }
    auto asking = Connect();   // which needs no login
    asking->SendText("query");
    EXPECT_TRUE(Closes(*asking));
    EXPECT_EQ(asking->answers.size(), 1u);
    EXPECT_FALSE(Until(*guessing[0], [&] { return !guessing[0]->answers.empty() || guessing[0]->Closed(); }));

    clock.Pass(1000);
    EXPECT_TRUE(Until(*guessing[0], [&] { return !guessing[0]->answers.empty(); }));
    EXPECT_TRUE(Closes(*guessing[1]));
    EXPECT_FALSE(Until(*guessing[2], [&] { return guessing[2]->Closed(); }));
    std::string log = LogText();
    auto count = [&log](std::string_view text) {
        size_t lines = 0;
        for (size_t at = 0; (at = log.find(text, at)) != log.npos; ++at) ++lines;
        return lines;
    };
    EXPECT_EQ(count("failed log in"), 2u);
    EXPECT_EQ(count("New connection"), 2u);   // of 22
}

TEST_F(Console, TakesFramesHoweverTheyCome) {
    auto anna = Login("Anna", "Secret1");
    anna->answers.clear();
    std::string frame("\0\0\r\n\x16\0\0\0GET GAMESTATE\0", 22);
    for (char byte : frame) {
        anna->SendRaw({byte});
        admin_Console.Poll();
    }
    anna->SendRaw(frame + frame + frame.substr(0, 5));
    anna->SendRaw(frame.substr(5));
    EXPECT_TRUE(Until(*anna, [&] { return anna->answers.size() == 4; }));
    for (const std::string& answer : anna->answers) EXPECT_EQ(answer, "OK - Current State = Unknown");
}

TEST_F(Console, EndsWhoeverSpeaksNoFrames) {
    using namespace std::string_literals;
    for (const std::string& bytes :
         {"GET / HTTP/1.1\r\n\r\n"s, "\0\0\r\n\x08\0\0\0"s, "\0\0\r\n\x01\x04\0\0"s, "\0\0\r\n\xFF\xFF\xFF\xFF"s,
          "\0\0\r\n\0\0\0\0"s, "\0\0\r\n\x4A\0\0\0"s + std::string(66, 'a'),
          "\0\0\r\n\x49\0\0\0"s + std::string(65, 'a')}) {
        auto client = Connect();
        client->SendRaw(bytes);
        EXPECT_TRUE(Closes(*client));
        EXPECT_TRUE(client->answers.empty());
    }
    auto anna = Login("Anna", "Secret1");
    anna->SendFrame("GET GAMESTATE");   // without its zero byte
    EXPECT_TRUE(Closes(*anna));

    std::mt19937 dice(1);
    for (int i = 0; i < 300; ++i) {
        auto client = i % 2 ? Connect() : Login("Anna", "Secret1");
        std::string noise(dice() % 1200, '\0');
        for (char& byte : noise) byte = static_cast<char>(dice());
        if (i % 3) noise = "\0\0\r\n"s + static_cast<char>(dice()) + static_cast<char>(dice() % 4) + "\0\0"s + noise;
        client->SendRaw(noise);
        for (int polls = 0; polls < 5; ++polls) admin_Console.Poll();
    }
    EXPECT_EQ(Login("Anna", "Secret1")->answers.size(), 1u);
}

TEST_F(Console, OperatorsGetInBesideAHundredSilentConnections) {
    auto first = Login("Anna", "Secret1");
    std::vector<std::unique_ptr<RemoteClient>> silent;
    for (int i = 0; i < 100; ++i) {
        silent.push_back(Connect());
        admin_Console.Poll();
    }
    EXPECT_EQ(Login("guest", "visitor")->answers.size(), 1u);
    EXPECT_EQ(Ask(*first, "GET GAMESTATE"), "OK - Current State = Unknown");
    silent[0]->Read();
    EXPECT_TRUE(silent[0]->Closed());
}

TEST_F(Console, EndsAReaderThatNeverReads) {
    auto deaf = std::make_unique<RemoteClient>(admin_Console.Port(), /*receiveBuffer=*/4096);
    Greets(*deaf);
    deaf->Login("Anna", "Secret1");
    auto other = Login("Anna", "Secret1");
    // The system takes some megabytes for them; then the console owes them the rest.
    for (int frames = 0; frames < 100000 && !deaf->Closed(); ++frames) {
        deaf->SendText("GET GAMESETTINGS");
        admin_Console.Poll();
    }
    EXPECT_TRUE(deaf->Closed());
    EXPECT_EQ(Ask(*other, "GET GAMESTATE"), "OK - Current State = Unknown");
}

// --- Commands in a running mission

static PlayedGame* game;
static void (*commands)();
static void InGame(void (*run)()) {
    PlayedGame played("island.bms", 0, 0);
    ASSERT_TRUE(played.ok);
    game = &played;
    commands = run;
    ProgramState state{"Game Loop", nullptr, [] { return commands(), 1; }};   // they ask for the state's name
    state_Run(&state);
    cfg_Settings = {};
    game_Start.game_type = GAMETYPE_SINGLE;
    server_MissionCycleReset();
}
static std::string Give(const std::string& line) {
    std::string all;
    for (const std::string& reply : admin_Execute(admin_Split(line), ~0u)) all += reply + "|";
    return all;
}

TEST(ConsoleCommands, ChangeTheRunningMatchAndTheNext) {
    InGame([] {
        EXPECT_EQ(Give("SET FriendlyFire 0"), "OK - Setting Changed.|");
        EXPECT_TRUE(game_Match.mpattrib & RULE_NO_FRIENDLY_FIRE);
        game_Start.game_type = GAMETYPE_DM;   // others end by their events alone
        EXPECT_EQ(Give("set gametime 7"), "OK - Setting Changed.|");
        EXPECT_EQ(game_Session.time_left, 7 * TICKS_PER_MINUTE);
        Give("SET AutoBalanceOnRecycle 3");
        Give("SET MaxPing 1000000");
        Give("SET ServerName Two words that are short, and a verylongonethatdoesnotfit ok");
        Give("SET ServerPassword abcdefghijklmnopqrs");
        for (const char* line : {"SET", "SET MaxPing", "SET VotePercent"})
            EXPECT_TRUE(Give(line).starts_with("USAGE -  SET ["));
        EXPECT_TRUE(Give("SET LevelRestrict 1").ends_with("|ERROR - Setting Not Found.|"));
        EXPECT_EQ(Give("SET MaxPing soon"), "ERROR - Value Not Readable.|");

        std::string now = Give("GET GAMESETTINGS");
        for (const char* line :
             {"FriendlyFire         = 0\n", "Tracers              = 1\n", "GameTime             = 7/7\n",
              "MaxPing              = 99999\n", "AutoBalanceOnRecycle = 3\n",
              "ServerName           = Two words that are short, and \n", "ServerPassword       = abcdefghijklmnop\n"})
            EXPECT_NE(now.find(line), std::string::npos) << line << now;
        game->Restart();
        EXPECT_EQ(Give("GET GAMESETTINGS"), now);

        GameSettings saved;
        std::string problem;
        Bytes file;
        file_ReadDiskAll("game.cfg", &file);
        EXPECT_TRUE(cfg_ReadSettings({reinterpret_cast<const char*>(file.data()), file.size()}, &saved, &problem));
        EXPECT_EQ(saved.time_limit, 7);
        EXPECT_EQ(saved.autobalance, 0);   // of the running server only
    });
}

TEST(ConsoleCommands, ActOnPlayersWeaponsAndMissions) {
    InGame([] {
        ServerPlayerSlot& host = *server_GetHostSlot();
        for (auto [line, answer] : std::initializer_list<std::pair<const char*, const char*>>{
                 {"PLAYER PUNT 0", "ERROR - Cannot punt Host.|"},
                 {"PLAYER KILL 9", "ERROR - Player Not Found.|"},
                 {"PLAYER KILL me", "ERROR - Player Not Found.|"},
                 {"PLAYER DANCE 0", ""},
                 {"PLAYER CEASEFIRE 256", "OK - Player Modified.|"},
                 {"WEAPON SET 255 NEVER", "ERROR - Weapon Not Found.|"},
                 {"WEAPON SET 300 NEVER", "OK - Weapon availbility changed.|"},
                 {"MISSION REMOVE 0", "ERROR - Mission Not Found.|"},
                 {"MISSION ADD nothere.bms", "ERROR - File Not Found.|"},
                 {"MISSION ADD island.bms 1 5", "ERROR - Position Not Found.|"},
                 {"MISSION ADD ISLAND.bms 0 0 ONESHOT", "OK - Entry Added\n|"},
                 {"MISSION SETNEXT 0", "OK - Next Mission Set.|"},
                 {"MISSION LIST", "0: island.bms - () () (ONE_SHOT) <> <NEXT MISSION>\n|"},
                 {"CMD nonsense", "ERROR - Command not executed.|"},
                 {"CHAT SEND", "OK - Chat sent.|"},
                 {"PETERRABBIT", "|"},
             })
            EXPECT_EQ(Give(line), answer) << line;
        EXPECT_EQ(game_WeaponAvailability[300 % 256], 0);

        stats_SetCounter(&host.stats, STAT_ENEMY_KILLS, 5);
        EXPECT_NE(Give("PLAYER LIST").find("\t5\t0\t"), std::string::npos);
        EXPECT_EQ(Give("PLAYER ZEROSCORE ALL"), "OK - All Players Zeroed.|");
        EXPECT_EQ(stats_GetCounter(&host.stats, STAT_ENEMY_KILLS), 0);
        int team = host.player->team;
        Give("PLAYER SWAPTEAM 0");
        EXPECT_NE(host.team, team);
        EXPECT_EQ(Give("PLAYER KILL 0"), "OK - Player Killed.|");
        EXPECT_TRUE(host.player->flags & DCB_DEAD);
        EXPECT_EQ(stats_GetCounter(&host.stats, STAT_DEATHS), 1);
        game->Play(100);
    });
}

TEST(ConsoleAccounts, AddressesAreKeptOut) {
    static constexpr uint32_t HOME = 0x0107A8C0, AWAY = 0x0100000A;   // 192.168.7.1 and 10.0.0.1
    struct {
        const char* lines;
        bool home, away;
        size_t problems;
    } cases[] = {
        {"", true, true, 0},
        {"ip_restrict = 192.168.*", true, false, 0},
        {"ip_restrict = 192.168", true, false, 0},
        {"IP_Restrict = 192.168.7.1\nip_restrict = 10.*", true, true, 0},
        {"ip_restrict = 192.168.7.2", false, false, 0},
        {"ip_restrict 192.168.*", false, false, 1},
        {"ip_restrict=192.168.*", false, false, 1},
        {"ip_restrict = 192.168.7.1.5", false, false, 1},
        {"ip_restrict = 192.168.x\nip_restrict = 10.0.0.1", false, true, 1},
    };
    for (const auto& c : cases) {
        ProblemLog problems;
        AdminAccounts accounts;
        ascii_ParseText(c.lines,
                        [&](const AsciiLine* line, int n) { return admin_ParseConfigLine(line, n, &accounts); });
        EXPECT_EQ(accounts.MayConnect(HOME), c.home) << c.lines;
        EXPECT_EQ(accounts.MayConnect(AWAY), c.away) << c.lines;
        EXPECT_EQ(problems.Lines().size(), c.problems) << c.lines;
        EXPECT_TRUE(accounts.accounts.empty());
    }
}
