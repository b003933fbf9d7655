// Several whole programs that play together on this machine, for tests: each is a process of its own that starts with a
// command line and goes from state to state as the game does, without a window. Their time is the test's: nobody moves
// unless it says so, and a second of play takes as long as its work.
//
//     Party party;
//     PartyMember& host = party.Host({.mission = "island.bms"});
//     PartyMember& guest = party.Join("Vic");
//     ASSERT_TRUE(party.Until([&] { return guest.Ask([] { return player_Local != nullptr; }); }));
//     guest.Hold(ACTION_FORWARD);
//     party.Tick(62);
//     FixedVec at = guest.Ask([] { return player_Local->pose.position; });
//
// What is asked of a member is a lambda without captures, which runs in that process, between two of its ticks. Its
// arguments and its result travel: numbers, plain records without pointers, and std::string.
//
// A member that dies or hangs fails the test, with its log; the log stays in party/NAME/log.txt of the test's folder.
#pragma once
#include "core/bytes/bytes.h"
#include "game/settings/settings.h"
#include <cstring>
#include <functional>
#include <memory>
#include <string>
#include <tuple>
#include <type_traits>
#include <vector>

// --- How what is asked travels

template <typename T> void party_Write(ByteWriter* out, const T& value) {
    if constexpr (std::is_same_v<T, std::string>) {
        out->U32(static_cast<uint32_t>(value.size()));
        out->Put(value.data(), value.size());
    } else {
        static_assert(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>, "this cannot travel");
        out->Put(&value, sizeof value);
    }
}

template <typename T> T party_Read(ByteReader* in) {
    if constexpr (std::is_same_v<T, std::string>) {
        auto text = in->Take(in->U32());
        return {text.begin(), text.end()};
    } else {
        T value{};
        auto bytes = in->Take(sizeof value);
        if (!bytes.empty()) std::memcpy(&value, bytes.data(), sizeof value);
        return value;
    }
}

using PartyCall = void (*)(ByteReader* arguments, ByteWriter* result);

template <typename Question, typename... Arguments>
void party_Answer([[maybe_unused]] ByteReader* in, [[maybe_unused]] ByteWriter* out) {
    std::tuple<Arguments...> arguments{party_Read<Arguments>(in)...};
    if constexpr (std::is_void_v<std::invoke_result_t<Question, Arguments...>>)
        std::apply(Question{}, arguments);
    else
        party_Write(out, std::apply(Question{}, arguments));
}

// --- One program

struct PartyStart {
    std::vector<std::string> arguments = {};   // its command line
    GameSettings settings = {};                // of its "game.cfg"; addresses and ports are the party's
    int width = 0, height = 0;                 // 0: no window
    std::vector<std::pair<std::string, std::string>> files = {};   // names and texts, for its folder
    bool nameless = false;                                         // a fresh install, whose player has given no name
};

class PartyMember {
public:
    PartyMember(std::string name, const PartyStart& start);   // use Party::Start
    ~PartyMember();
    PartyMember(const PartyMember&) = delete;
    PartyMember& operator=(const PartyMember&) = delete;

    const std::string& Name() const { return name_; }
    const std::string& Folder() const { return folder_; }

    void Press(int command, int value = 0);   // an input action, in its next tick
    void Hold(int command, bool on = true);   // in every tick, as a held key does
    void Type(const std::string& line);       // into the console, as a player does
    void Wander();   // once a second: it runs on, turns about, fires every other time, and comes back when it is dead
    bool HasRead(const std::string& words);   // in a line that was said to it or that the game told it
    std::string State();                      // of the program: "MainMenu", "PreMenu", "Game Loop", "Post Menu"

    template <typename Question, typename... Arguments> auto Ask(Question, Arguments... arguments) {
        using Result = std::invoke_result_t<Question, Arguments...>;
        ByteWriter body;
        (party_Write(&body, arguments), ...);
        Bytes answer = Call(party_Answer<Question, Arguments...>, body.Data());
        if constexpr (!std::is_void_v<Result>) {
            ByteReader in(answer);
            return party_Read<Result>(&in);
        }
    }

    void BeginTick();   // lets it run for one tick; Wait says that it has
    void Wait();
    bool Ended() const { return !id_; }
    void Leave();              // the window's close button
    void Kill();               // at once: nobody hears a word from it
    void ExpectEnd();          // from here on its end is no failure
    std::string Log() const;   // all that it has printed
    int MemoryMB();            // of its own

private:
    Bytes Call(PartyCall call, std::span<const uint8_t> arguments);
    void Send(int kind, std::span<const uint8_t> body = {});
    bool Receive(Bytes* body);   // false: it has ended
    void Bury(const char* problem);

    std::string name_, folder_;
    int id_ = 0, line_ = -1;   // its process, the socket to it; 0: it has ended
    bool runs_ = false;        // a tick that nobody has waited for yet
    bool mayEnd_ = false;
    bool fires_ = false;
};

std::string party_PlayersFile(const std::string& name);   // "player.sav" of who is called so; "": of a fresh install

// --- All of them

struct PartyHost {
    std::string mission = "island.bms";
    std::string lines = {};                    // more of the "/HOST" file: "mp_gametype 0\n"
    std::vector<std::string> arguments = {};   // more of the command line
    GameSettings settings = {};
    std::string name = "Host";
    int width = 0, height = 0;
    std::vector<std::pair<std::string, std::string>> files = {};   // for its folder
};

class Party {
public:
    enum Pace { FAST, REAL };
    explicit Party(Pace pace = FAST) : pace_(pace) {}
    ~Party();   // they leave, and have to end well

    // It runs when this returns, but has not had a tick. Only the first one hosts.
    PartyMember& Start(const std::string& name, PartyStart start);
    PartyMember& Host(const PartyHost& host = {});
    PartyMember& Join(const std::string& name, PartyStart start = {});   // whoever was hosted
    void Remove(PartyMember* member);                                    // it leaves, and has to end well

    // The first member's tick comes first, then those of the others at the same time.
    void Tick(int ticks = 1);
    bool Until(const std::function<bool()>& condition, int seconds = 60);   // of their time; false: it did not come
    std::function<void()> onTick;   // after each: a line between them that loses datagrams, for one
    int port = 0;                   // that those who join ask; the host's, unless the test changes it

    std::vector<std::unique_ptr<PartyMember>> members;

private:
    Pace pace_;
    uint64_t due_ = 0;
};

// First in the main() of a program that uses this without gtest's. In a member it never returns.
void party_RunMember();
