// A server that runs for an hour with people coming and going all the time: what it holds and what a tick costs must be
// the same in the end as in the beginning. So must what two players hold who stay: one plays, and one only has the
// picture before them.
//
//     TARNWATCH_LONG=1 ./check quick play 'Drift.*'
//
// runs the hour, with a row for each minute in build/play/run/play.0/log.txt. A larger value runs that many seconds;
// under half an hour nothing is compared.
#include "core/text/format.h"
#include "game/game.h"
#include "game/role.h"
#include "input/console/console.h"
#include "net/client/client.h"
#include "net/client/fireteams.h"
#include "net/messages/players.h"
#include "net/session/send.h"
#include "platform/system/timer.h"
#include "support/party/party.h"
#include "support/peers/remoteclient.h"
#include "support/places.h"
#include "world/objects/dcb/persondcb.h"
#include <algorithm>
#include <arpa/inet.h>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <random>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;

// What a program holds.
struct Holdings {
    double memory = 0;   // megabytes of its own
    int files = 0, threads = 0;
};

Holdings ReadHoldings(const std::string& process) {
    Holdings now;
    std::ifstream status("/proc/" + process + "/status");
    for (std::string line; std::getline(status, line);) {
        if (line.starts_with("RssAnon:")) now.memory = std::atoi(line.c_str() + 8) / 1024.0;
        if (line.starts_with("Threads:")) now.threads = std::atoi(line.c_str() + 8);
    }
    std::error_code gone;
    for (fs::directory_iterator at("/proc/" + process + "/fd", gone), end; at != end; at.increment(gone)) ++now.files;
    return now;
}

int FindFreePort(int kind) {
    int probe = socket(AF_INET, kind, 0);
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    auto* plain = reinterpret_cast<sockaddr*>(&address);
    bool known = bind(probe, plain, size) == 0 && getsockname(probe, plain, &size) == 0;
    close(probe);
    return known ? ntohs(address.sin_port) : 0;
}

// The program itself, in a folder of its own, as somebody starts it.
class RealProgram {
public:
    enum Display { WITHOUT_DISPLAY, WITH_DISPLAY };
    using Files = std::vector<std::pair<std::string, std::string>>;   // names and texts, for its folder
    RealProgram(const std::string& folder, const Files& files, std::vector<std::string> arguments, Display display)
        : binary_(test_BuildPath("tarnwatch")) {
        fs::remove_all(folder);
        fs::create_directories(folder);
        fs::path home = fs::current_path();
        fs::current_path(folder);
        test_LinkContent();
        for (const auto& [name, text] : files) std::ofstream(name) << text;
        std::vector<char*> words = {binary_.data()};
        for (std::string& argument : arguments) words.push_back(argument.data());
        words.push_back(nullptr);
        id_ = fork();
        if (id_ == 0) {
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            for (const char* name : {"DISPLAY", "WAYLAND_DISPLAY", "SDL_VIDEODRIVER"}) unsetenv(name);
            if (display == WITH_DISPLAY) setenv("SDL_VIDEODRIVER", "offscreen", /*replace=*/1);
            setenv("SDL_AUDIODRIVER", "dummy", /*replace=*/1);
            if (std::freopen("log.txt", "w", stdout)) dup2(STDOUT_FILENO, STDERR_FILENO);
            execv(binary_.c_str(), words.data());
            _exit(127);
        }
        fs::current_path(home);
    }
    ~RealProgram() { End(); }

    Holdings Look() const { return ReadHoldings(std::to_string(id_)); }
    // Of the thread that runs the ticks, in seconds.
    double WorkingTime() const {
        double nanoseconds = 0;
        std::ifstream("/proc/" + std::to_string(id_) + "/schedstat") >> nanoseconds;
        return nanoseconds / 1e9;
    }
    int End() {                                // its status
        static constexpr int PATIENCE = 600;   // tenths of a second
        int status = 0;
        if (id_ <= 0) return status;
        kill(id_, SIGTERM);
        pid_t ended = 0;
        for (int i = 0; i < PATIENCE && !ended; ++i) time_Sleep(100), ended = waitpid(id_, &status, WNOHANG);
        if (!ended) kill(id_, SIGKILL), waitpid(id_, &status, 0);
        id_ = 0;
        return status;
    }

private:
    std::string binary_;
    pid_t id_ = 0;
};

constexpr const char* OPERATOR[] = {"anna", "word"};

std::string HostFileOf(int port, int adminPort) {
    std::string text = "replay 1\ntime_limit 1\nmax_kills 0\nmax_score 0\nstartdelay 1\nrespawn_time 2\n"
                       "mpmaxplayers 32\nmaxfriendlykills 0\nmpipaddressstring \"127.0.0.1\"\n" +
                       text_Format("mpattrib %d\nmplanserverportmin %d\nmplanserverportmax %d\nremote_admin_port %d\n",
                                   GameSettings{}.mpattrib | RULE_MAY_CHANGE_TEAM, port, port, adminPort);
    for (const char* name : {"arena_tdm", "arena_ctf", "island", "arena_dm", "arena_koth", "arena_coop"})
        text += text_Format("mission \"%s\"\n", name);
    return text;
}

// No clock ends a co-operative mission; the operator does.
bool IsEndedByOperator(std::string_view mission) { return mission == "island.bms" || mission == "arena_coop.bms"; }

void EndMission(int adminPort) {
    RemoteClient console(adminPort);
    auto wait = [&console](auto done) {
        for (int i = 0; i < 500 && !done() && !console.Closed(); ++i) time_Sleep(10), console.Read();
        return done();
    };
    bool greeted = wait([&] { return !console.key.empty(); });
    if (greeted) console.Login(OPERATOR[0], OPERATOR[1]);
    bool knows = greeted && wait([&] { return !console.answers.empty(); });
    if (knows) console.SendText("MISSION CYCLE");
    EXPECT_TRUE(knows && wait([&] { return console.answers.size() == 2; })) << "the console does not answer";
}

struct Row {
    Holdings server, player, idler;
    double tick;   // microseconds of work
};

// The middle one of a part of the rows.
template <typename Of> double Median(const std::vector<Row>& rows, double from, double to, Of of) {
    std::vector<double> values;
    auto count = static_cast<double>(rows.size());
    for (auto i = static_cast<size_t>(from * count); i < static_cast<size_t>(to * count); ++i)
        values.push_back(static_cast<double>(of(rows[i])));
    std::ranges::sort(values);
    return values.empty() ? 0 : values[values.size() / 2];
}

bool IsInGame(PartyMember& member) {
    return member.Ask([] { return player_Local && client_State.entered && !game_Session.game_over; });
}

// Since the member was last asked.
bool HasDied() {
    static bool was;
    bool is = player_Local && player_Local->flags & DCB_DEAD;
    bool before = std::exchange(was, is);
    return is && !before;
}

// Somebody who comes, plays for a while and goes. They are back at once, under the old name.
struct Seat {
    PartyMember* player = nullptr;
    int secondsLeft = 0;
    bool hasPlayed = false;
};

class Hour {
public:
    Hour() {
        party_.port = port_;
        stays_ = &party_.Join("Stays");
    }
    double Seconds() const { return static_cast<double>(time_Microseconds() - begun_) / 1e6; }

    void ComeAndGo() {
        for (Seat& seat : seats_) {
            if (!seat.player) {
                std::string name = "Guest" + std::to_string(&seat - seats_);
                seat = {&party_.Join(name), 20 + static_cast<int>(random_() % 160)};
                ++came_;
                continue;
            }
            seat.hasPlayed |= IsInGame(*seat.player);
            if (--seat.secondsLeft) continue;
            watched_ += !seat.hasPlayed;
            bool quits = random_() % 2;
            ++(quits ? quit_ : vanished_);
            if (!quits) seat.player->Kill();
            party_.Remove(std::exchange(seat.player, nullptr));
        }
    }

    void PlayOneSecond() {
        for (auto& member : party_.members) {
            EXPECT_NE(member->State(), "MainMenu") << member->Name() << " was sent away:\n" << member->Log();
            deaths_ += member->Ask([] { return HasDied(); });
            member->Wander();
            if (random_() % 10 == 0) member->Ask([] { inp_SendChatLine("Is anybody there?"); });
            if (random_() % 30 == 0) member->Ask([] { net_SendToServer(SuicideRequest{}); });
            if (random_() % 60 == 0) member->Ask([] { client_SendTeamChange(); });
        }
        double from = Seconds(), worked = server_.WorkingTime();
        party_.Tick(TICKS_PER_SECOND);
        if (IsInGame(*stays_)) ticks_.push_back((server_.WorkingTime() - worked) / (Seconds() - from) * TICK_US);
    }

    void FollowTheCycle() {
        static constexpr double PATIENCE = 90;   // seconds
        std::string now = stays_->Ask([] { return game_Start.mission_file; });
        if (now != mission_) mission_ = now, missionBegun_ = Seconds(), ++missions_;
        if (!IsEndedByOperator(mission_) || Seconds() - missionBegun_ < PATIENCE) return;
        EndMission(adminPort_);
        missionBegun_ = Seconds();
    }

    void TakeRow() {
        std::ranges::sort(ticks_);
        double tick = !ticks_.empty() ? ticks_[ticks_.size() / 2] : rows.empty() ? 0 : rows.back().tick;
        ticks_.clear();
        rows.push_back({server_.Look(), stays_->Ask([] { return ReadHoldings("self"); }), idler_.Look(), tick});
        if (rows.size() == 1) std::puts("second  tick us        MB files threads of the server, a player and an idler");
        std::printf("%6.0f %8.0f", Seconds(), tick);
        for (const Holdings& h : {rows.back().server, rows.back().player, rows.back().idler}) {
            std::printf("   %7.1f %4d %4d", h.memory, h.files, h.threads);
            EXPECT_GT(h.files, 0) << "a program has ended";
        }
        std::printf("   %s\n", mission_.c_str());
        std::fflush(stdout);
    }

    void End() {
        std::printf("%d came, %d quit, %d vanished; %d of them only saw results. %d missions, %d deaths\n", came_,
                    quit_, vanished_, watched_, missions_, deaths_);
        EXPECT_LE(watched_, came_ / 4);
        EXPECT_EQ(server_.End(), 0);
        EXPECT_EQ(idler_.End(), 0);
    }

    std::vector<Row> rows;

private:
    static constexpr int SEATS = 8;
    static constexpr double TICK_US = 16000;

    static GameSettings SmallPicture() {
        GameSettings settings{.video_width = 320, .video_height = 240};
        settings.mpipaddressstring = "127.0.0.1";
        return settings;
    }

    const int port_ = FindFreePort(SOCK_DGRAM), adminPort_ = FindFreePort(SOCK_STREAM);
    RealProgram server_{"server",
                        {{"host.cfg", HostFileOf(port_, adminPort_)},
                         {"admin.cfg", text_Format("%s %s FF\n", OPERATOR[0], OPERATOR[1])}},
                        {"/SERVEONLY", "/HOST", "host.cfg", "/MANY"},
                        RealProgram::WITHOUT_DISPLAY};
    RealProgram idler_{"idler",
                       {{"game.cfg", cfg_WriteSettings(SmallPicture())}, {"player.sav", party_PlayersFile("Idler")}},
                       {"/JOIN", "127.0.0.1:" + std::to_string(port_), "/MANY"},
                       RealProgram::WITH_DISPLAY};
    Party party_{Party::REAL};
    PartyMember* stays_ = nullptr;
    Seat seats_[SEATS];
    std::mt19937 random_{1};
    std::string mission_;
    double missionBegun_ = 0;
    std::vector<double> ticks_;   // microseconds of the server's, since the last row
    int came_ = 0, quit_ = 0, vanished_ = 0, watched_ = 0, deaths_ = 0, missions_ = 0;
    const uint64_t begun_ = time_Microseconds();
};

// After a third of the hour every mission has been played twice, and what stays loaded is there.
template <typename Of>
void ExpectLevel(const std::vector<Row>& rows, const std::string& what, double share, double more, Of of) {
    double early = Median(rows, 1.0 / 3, 1.0 / 2, of), late = Median(rows, 2.0 / 3, 1, of);
    std::printf("%s: %.1f, in the end %.1f\n", what.c_str(), early, late);
    EXPECT_LE(late, early * (1 + share) + more) << what;
}

}   // namespace

TEST(Drift, AnHourOfComingAndGoingLeavesNothingBehind) {
    const char* wish = std::getenv("TARNWATCH_LONG");
    if (!wish) GTEST_SKIP() << "only with TARNWATCH_LONG=1";
    constexpr double ROWS = 60, SHORTEST = 1800;
    const double length = std::atoi(wish) > 1 ? std::atoi(wish) : 3600;

    Hour hour;
    const std::vector<Row>& rows = hour.rows;
    while (hour.Seconds() < length && !HasFailure()) {
        hour.ComeAndGo();
        hour.PlayOneSecond();
        hour.FollowTheCycle();
        if (hour.Seconds() >= length * static_cast<double>(rows.size() + 1) / ROWS) hour.TakeRow();
    }
    hour.End();
    if (length < SHORTEST) return;

    const std::pair<std::string, Holdings Row::*> programs[] = {
        {"server", &Row::server}, {"player", &Row::player}, {"idler", &Row::idler}};
    for (const auto& [name, whose] : programs) {
        ExpectLevel(rows, name + ", MB", 0.01, 1, [whose](const Row& row) { return (row.*whose).memory; });
        ExpectLevel(rows, name + ", files", 0, 1, [whose](const Row& row) { return (row.*whose).files; });
        ExpectLevel(rows, name + ", threads", 0, 0, [whose](const Row& row) { return (row.*whose).threads; });
    }
    // Whoever shares the machine makes the same work longer or shorter.
    ExpectLevel(rows, "microseconds of a tick", 0.5, 100, [](const Row& row) { return row.tick; });
}
