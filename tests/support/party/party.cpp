/*
 * Starts copies of this same program as child processes and drives each over a socket of its own.
 * A TICK or a CALL is answered, PRESS and HOLD are not; runs_ marks a tick whose answer is still
 * due, and it is fetched before anything else is sent. Party sets the order of the members' ticks
 * and, if asked, their pace. A member that fails to answer ends in Bury, which decides whether the
 * test fails.
 */
#include "support/party/party.h"
#include "core/math/random.h"
#include "core/text/format.h"
#include "game/actions/actions.h"
#include "game/role.h"
#include "game/settings/profile.h"
#include "game/state.h"
#include "game/text/messages.h"
#include "game/ticks.h"
#include "input/console/console.h"
#include "input/input.h"
#include "net/client/client.h"
#include "net/session/manager.h"
#include "platform/system/timer.h"
#include "support/party/partyline.h"
#include "support/places.h"
#include "vexa/np/protocol.h"
#include "world/objects/dcb/persondcb.h"
#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <iterator>
#include <poll.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

static constexpr int PATIENCE_MS = 300000;   // for one tick: loading a mission under the sanitizers is one

std::string party_PlayersFile(const std::string& name) {
    std::array<PlayerProfile, PROFILES> profiles;
    profiles[0].name = name;
    profiles[0].noName = name.empty();
    Bytes players = profile_WritePlayers(profiles);
    return {players.begin(), players.end()};
}

// Changes the working folder of the whole process for a while, so that relative names land in the
// member's folder. Nothing else may rely on relative paths meanwhile.
static void WriteFiles(const std::string& folder, const std::string& name, const PartyStart& start) {
    namespace fs = std::filesystem;
    fs::remove_all(folder);
    fs::create_directories(folder);
    fs::path home = fs::current_path();
    fs::current_path(folder);
    test_LinkContent();
    // Written before "game.cfg" and "player.sav", so files of these names given by the test are
    // overwritten below.
    for (const auto& [file, text] : start.files) std::ofstream(file) << text;

    GameSettings settings = start.settings;
    settings.mpipaddressstring = "127.0.0.1";
    for (PortRange* ports : {&settings.mplanserverport, &settings.mplanclientport})
        *ports = {0, 0, 1, 0};   // any free one
    settings.enable_keyboardtips = settings.enable_gameplaytips = 0;
    // A width of 0 leaves the size that the settings bring.
    if (start.width) settings.video_width = start.width, settings.video_height = start.height;
    std::ofstream("game.cfg") << cfg_WriteSettings(settings);

    std::ofstream("player.sav", std::ios::binary) << party_PlayersFile(start.nameless ? "" : name);
    fs::current_path(home);
}

// Whatever needs memory is made before the fork; the child then makes nothing but system calls up
// to execve.
static int StartProcess(const std::string& folder, int line) {
    std::string variable = text_Format("%s=%d", PARTY_VARIABLE, line), log = folder + "/log.txt";
    std::vector<char*> environment;
    // gtest's variables steer the test's own run and are not for the members.
    for (char** entry = environ; *entry; ++entry)
        if (!std::string_view(*entry).starts_with("GTEST_")) environment.push_back(*entry);
    environment.push_back(variable.data());
    environment.push_back(nullptr);
    // The same program file, without arguments: the member's command line follows in the first
    // frame.
    char program[] = "/proc/self/exe", *arguments[] = {program, nullptr};
    // O_CLOEXEC closes this number in the member; the copies that dup2 makes do not have the flag
    // and stay open.
    int output = open(log.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0644);

    int id = fork();
    if (id) {
        close(output);
        return id;
    }
    prctl(PR_SET_PDEATHSIG, SIGKILL);   // whatever becomes of the test, nothing is left running
    // Both ends were made to close on exec, so that no member inherits the line of another. This
    // lifts it for the member's own end, in its process alone.
    fcntl(line, F_SETFD, 0);
    dup2(output, STDOUT_FILENO);
    dup2(output, STDERR_FILENO);
    if (chdir(folder.c_str()) == 0) execve(program, arguments, environment.data());
    _exit(127);
}

PartyMember::PartyMember(std::string name, const PartyStart& start)
    : name_(std::move(name)), folder_(std::filesystem::absolute("party/" + name_)) {
    WriteFiles(folder_, name_, start);
    int ends[2];
    // On failure id_ stays 0, and the member counts as ended.
    if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) return;
    id_ = StartProcess(folder_, ends[1]);
    // If this process kept the member's end open, the line would never report that the member is
    // gone.
    close(ends[1]);
    line_ = ends[0];

    // The first TICK carries the clock, whether there is a window, and the arguments. The member
    // has to read them in this order.
    ByteWriter body;
    body.U64(std::hash<std::string>()(name_) % 1000000 * 1000000);   // no two clocks are the same
    body.U8(start.width != 0);
    for (const std::string& argument : start.arguments) party_Write(&body, argument);
    Send(TICK, body.Data());
    // The answer to the first frame is still due, and the next Wait fetches it.
    runs_ = true;
}

void PartyMember::Send(int kind, std::span<const uint8_t> body) {
    if (id_) SendFrame(line_, kind, body);   // where it fails, so does the answer
}

bool PartyMember::Receive(Bytes* body) {
    if (!id_) return false;
    pollfd wait = {line_, POLLIN, 0};
    // 0 is the timeout. A member that dies closes its end, which wakes poll, and then ReceiveFrame
    // fails.
    bool hangs = poll(&wait, 1, PATIENCE_MS) == 0;
    // Otherwise Bury would wait for a process that does not end.
    if (hangs) kill(id_, SIGKILL);
    int kind;
    if (!hangs && ReceiveFrame(line_, &kind, body)) return true;
    Bury(hangs ? "does not answer" : nullptr);
    return false;
}

std::string PartyMember::Log() const {
    std::ifstream file(folder_ + "/log.txt");
    return {std::istreambuf_iterator<char>(file), {}};
}

// The search for leaks crashes now and then (scripts/runtests.sh): that is no fault of the member.
void PartyMember::Bury(const char* problem) {
    // Sets id_ to 0 and line_ to -1 on the way, so later calls find the member ended and send
    // nothing.
    int status = 0;
    waitpid(std::exchange(id_, 0), &status, 0);
    close(std::exchange(line_, -1));
    runs_ = false;
    bool endedWell = WIFEXITED(status) && WEXITSTATUS(status) == 0;
    std::string log = Log();
    // An expected end still has to be a good one, and a member that hangs is never excused,
    // because then `problem` is set.
    if (!problem && mayEnd_ && (endedWell || log.find("Tracer caught signal") != log.npos)) return;
    // Keeps the end, where the cause is likely to stand: of 10000 characters, those from 2000 on.
    if (log.size() > 8000) log = "..." + log.substr(log.size() - 8000);
    std::string how = WIFSIGNALED(status) ? text_Format("signal %d", WTERMSIG(status))
                                          : text_Format("status %d", WEXITSTATUS(status));
    ADD_FAILURE() << name_ << (problem ? std::string(" ") + problem : " has ended with " + how) << ". Its log:\n"
                  << log;
}

Bytes PartyMember::Call(PartyCall call, std::span<const uint8_t> arguments) {
    // Fetches the answer of a running tick first; otherwise it would be taken for the answer to
    // this call.
    Wait();
    ByteWriter body;
    // The system may load the same program at another address in each process, so the distance
    // from a fixed point travels: with the anchor at 0x5000 and the function at 0x5400, it is
    // 0x400.
    body.U64(static_cast<uint64_t>(reinterpret_cast<intptr_t>(call) - party_Anchor()));
    body.Put(arguments);
    Send(CALL, body.Data());
    Bytes answer;
    // If the member has ended, the answer stays empty, so a test that polls with Ask should also
    // look for failures, as Until does.
    Receive(&answer);
    return answer;
}

static Bytes Pair(int first, int second) {
    ByteWriter body;
    body.I32(first);
    body.I32(second);
    return body.Release();
}

void PartyMember::Press(int command, int value) { Wait(), Send(PRESS, Pair(command, value)); }
void PartyMember::Hold(int command, bool on) { Wait(), Send(HOLD, Pair(command, on)); }

void PartyMember::Type(const std::string& text) {
    Ask([](std::string line) { console_SubmitLine(line); }, text);
}

// Looks through the lines that both logs still hold, in the member's process.
bool PartyMember::HasRead(const std::string& words) {
    return Ask(
        [](std::string text) {
            for (const MessageLog* log : {&hud_ChatLog, &hud_SystemLog})
                for (const MessageLine& line : log->lines)
                    if (line.text.find(text) != line.text.npos) return true;
            return false;
        },
        words);
}

std::string PartyMember::State() {
    return Ask([] { return std::string(state_GetCurrent() ? state_GetCurrent()->name : ""); });
}

// A held action stays on until it is changed, so one call lasts until the next.
void PartyMember::Wander() {
    fires_ = !fires_;   // a trigger that was held at death has to be pulled again
    Hold(ACTION_FIRE, fires_);
    Hold(ACTION_FORWARD);
    Ask([] {
        // There is no player until the member is in a game.
        if (!player_Local) return;
        player_Local->pose.yaw += static_cast<Angle>(math_RandomC() << 14);
        if ((player_Local->flags & DCB_DEAD) || client_State.choosing_insertion) inp_QueueAction(ACTION_RESPAWN);
    });
}

#ifdef CHECKED_BUILD
extern "C" size_t __sanitizer_get_current_allocated_bytes();   // the compiler brings no header for it
#endif

int PartyMember::MemoryMB() {
    return Ask([] {
#ifdef CHECKED_BUILD   // which keeps what was freed
        return static_cast<int>(__sanitizer_get_current_allocated_bytes() >> 20);
#else
        // The line counts in kB: "RssAnon: 204800 kB" gives 200. The 8 skips the label.
        std::ifstream status("/proc/self/status");
        for (std::string line; std::getline(status, line);)
            if (line.starts_with("RssAnon:")) return std::atoi(line.c_str() + 8) / 1024;
        return 0;
#endif
    });
}

void PartyMember::BeginTick() {
    Wait();
    Send(TICK);
    // A member that ended during Wait gets no tick, so none is due.
    runs_ = id_ != 0;
}

void PartyMember::Wait() {
    Bytes nothing;
    // The flag is cleared first, so a second Wait returns at once.
    if (std::exchange(runs_, false)) Receive(&nothing);
}

void PartyMember::ExpectEnd() { mayEnd_ = true; }

void PartyMember::Leave() {
    // Comes before ExpectEnd: if the member dies in a tick that was still running, the test fails.
    Wait();
    ExpectEnd();
    // This just asks. The member needs further ticks to go through its leaving, which the
    // destructor gives it.
    if (id_) kill(id_, SIGTERM);
}

// Goes past Bury, so this end is neither judged nor reported.
void PartyMember::Kill() {
    if (!id_) return;
    kill(id_, SIGKILL);
    waitpid(std::exchange(id_, 0), nullptr, 0);
    close(std::exchange(line_, -1));
    runs_ = false;
}

PartyMember::~PartyMember() {
    static constexpr int TICKS_TO_LEAVE = 10 * TICKS_PER_SECOND;
    Leave();
    // Stops as soon as a tick stays without an answer, since Receive then buries the member and
    // id_ is 0.
    for (int i = 0; i < TICKS_TO_LEAVE && id_; ++i) BeginTick(), Wait();
    if (!id_) return;
    kill(id_, SIGKILL);
    Bury("does not leave");
}

// --- All of them

// Whoever hosts goes last: the others take their leave of the host.
Party::~Party() {
    while (!members.empty()) members.pop_back();
}

PartyMember& Party::Start(const std::string& name, PartyStart start) {
    // The members are held by pointer, so the reference stays good while the list grows.
    return *members.emplace_back(std::make_unique<PartyMember>(name, start));
}

PartyMember& Party::Host(const PartyHost& host) {
    PartyStart start{.arguments = {"/HOST", "host.cfg", "/MANY"},
                     .settings = host.settings,
                     .width = host.width,
                     .height = host.height,
                     .files = host.files};
    start.arguments.insert(start.arguments.end(), host.arguments.begin(), host.arguments.end());
    // Added last, so it replaces a "host.cfg" among the host's own files. An example: mission
    // "island.bms", then the line mp_gametype 0.
    start.files.emplace_back("host.cfg", "mission \"" + host.mission + "\"\n" + host.lines);
    PartyMember& member = Start(host.name, start);
    // The settings let the system choose the port, so only the member knows it. Ask first waits
    // until the program has answered its start.
    port = member.Ask([] {
        const VexaUdpSocket* socket = net_Manager.manager ? net_Manager.manager->Socket() : nullptr;
        return socket ? socket->BoundPort() : 0;
    });
    if (!port) ADD_FAILURE() << host.name << " does not host. Its log:\n" << member.Log();
    return member;
}

// Takes the port as it is now, so Host has to come first. The test's arguments follow those of the
// party.
PartyMember& Party::Join(const std::string& name, PartyStart start) {
    std::vector<std::string> first = {"/JOIN", "127.0.0.1:" + std::to_string(port), "/MANY"};
    start.arguments.insert(start.arguments.begin(), first.begin(), first.end());
    return Start(name, start);
}

// Erasing runs the destructor, which ticks this member alone while the others stand still. The
// pointer is dead afterwards.
void Party::Remove(PartyMember* member) {
    std::erase_if(members, [member](const auto& other) { return other.get() == member; });
}

void Party::Tick(int ticks) {
    for (int i = 0; i < ticks; ++i) {
        for (size_t m = 0; m < members.size(); ++m) {
            members[m]->BeginTick();
            // The first member ends its tick before the others begin, so they can find what it has
            // just sent. The others run side by side.
            if (m == 0) members[m]->Wait();
        }
        for (const auto& member : members) member->Wait();
        if (onTick) onTick();
        if (pace_ == FAST) continue;
        uint64_t now = time_Microseconds();
        // Time lost is not caught up. If TICK_US were 16000 and due_ 100000, the next is due at
        // 116000: at 110000 it sleeps 6 ms, at 130000 not at all, and due_ becomes 130000.
        due_ = std::max(due_ + TICK_US, now);
        time_Sleep(static_cast<int>((due_ - now) / 1000));
    }
}

bool Party::Until(const std::function<bool()>& condition, int seconds) {
    // Asks before each tick, so a condition that holds already costs none; the check behind the
    // loop sees what the last tick brought.
    for (int i = 0; i < seconds * TICKS_PER_SECOND; ++i) {
        if (condition()) return true;
        if (testing::Test::HasFailure()) return false;   // somebody is gone
        Tick();
    }
    return condition();
}
