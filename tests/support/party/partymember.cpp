// A member's side of a party: the whole program, whose time is given to it tick by tick.
#include "game/actions/actions.h"
#include "input/input.h"
#include "platform/system/timer.h"
#include "shell/start/startup.h"
#include "support/party/partyline.h"
#include <atomic>
#include <cstdlib>
#include <gtest/gtest.h>
#include <set>
#include <unistd.h>

static struct {
    int line = -1;
    std::atomic<uint64_t> now = 0;   // microseconds; stands still but for the ticks that it is given
    std::set<int> held;
} member;

static void Answer(ByteReader in) {
    auto call = reinterpret_cast<PartyCall>(party_Anchor() + static_cast<intptr_t>(in.U64()));
    ByteWriter result;
    call(&in, &result);
    SendFrame(member.line, CALL, result.Data());
}

// Some actions are told when their key goes down and up, the others in every tick between.
static void Hold(int command, int on) {
    if (inp_GetAction(command).flags & AF_RELEASE)
        inp_QueueAction(command, 0, on ? INPUT_MOUSE : INPUT_RELEASED);
    else if (on)
        member.held.insert(command);
    else
        member.held.erase(command);
}

// The program waits for time to pass: its tick is over.
static void SleepUntilNextTick(int) {
    SendFrame(member.line, TICK, {});
    int kind;
    for (Bytes body; ReceiveFrame(member.line, &kind, &body);) {
        ByteReader in(body);
        if (kind == TICK) {
            member.now += TICK_US;
            for (int command : member.held) inp_QueueAction(command);
            return;
        }
        if (kind == CALL) {
            Answer(in);
        } else if (kind == PRESS) {
            int command = in.I32();
            inp_QueueAction(command, in.I32());
        } else {
            int command = in.I32();
            Hold(command, in.I32());
        }
    }
    _exit(EXIT_FAILURE);   // the test is gone
}

void party_RunMember() {
    const char* line = std::getenv(PARTY_VARIABLE);
    if (!line) return;
    member.line = std::atoi(line);
    int kind;
    Bytes body;
    if (!ReceiveFrame(member.line, &kind, &body)) _exit(EXIT_FAILURE);
    ByteReader in(body);
    member.now = in.U64();
    bool hasWindow = in.U8();
    std::vector<std::string> arguments;
    while (in.Left()) arguments.push_back(party_Read<std::string>(&in));
    static constexpr TimeSource TIME = {[] { return member.now.load(); }, SleepUntilNextTick};
    time_SetSource(&TIME);

    int status = EXIT_SUCCESS;   // as main() does
    if (!main_StartUp(arguments, &status)) std::exit(status);
    if (hasWindow && !main_OpenWindow()) std::exit(EXIT_FAILURE);
    main_Run();
    main_Shutdown();
    std::exit(EXIT_SUCCESS);
}

// gtest's own main() comes here first.
struct MemberEnvironment : testing::Environment {
    void SetUp() override { party_RunMember(); }
};
[[maybe_unused]] static auto* environment =
    std::getenv(PARTY_VARIABLE) ? testing::AddGlobalTestEnvironment(new MemberEnvironment) : nullptr;
