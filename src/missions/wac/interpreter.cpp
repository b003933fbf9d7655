// Runs a program once, from its first word to its end. The only jumps back are those of loops over a group, so that a
// run always ends.
#include "audio/music/script/script.h"
#include "combat/player/player.h"
#include "missions/wac/language/vocabulary.h"
#include "missions/wac/program.h"
#include "missions/wac/replicate.h"
#include "missions/wac/values.h"
#include "world/objects/dcb/pools.h"
#include <algorithm>
#include <cmath>

WacState wac_State;

static constexpr size_t STACK_ENTRIES = 16;

// --- References

static int32_t dummy;

int32_t* wac_Cell(uint32_t reference) {
    size_t place = reference & 0xFFFFFF;
    switch (static_cast<WacStore>(reference >> 24)) {
    case STORE_NUMBER:
        return &wac_Program.numbers[place];
    case STORE_V:
        return &wac_State.v[place];
    case STORE_G:
        return &wac_State.g[place];
    case STORE_DECLARED:
        return &wac_State.declared[place];
    case STORE_SYSTEM:
        return wac_SystemVariables()[place].cell;
    case STORE_FIRED:
        return &wac_State.fired[place];
    case STORE_MUSIC:
        if (int32_t* word = Music_VarAddress(static_cast<int>(place))) return word;
        break;
    case STORE_DUMMY:
    case STORE_TEXT:
        break;
    }
    return &dummy;
}

std::string_view wac_Text(uint32_t reference) {
    bool isText = reference >> 24 == STORE_TEXT && reference != NO_TEXT;
    return isText ? wac_Program.texts.c_str() + (reference & 0xFFFFFF) : "";
}

// --- Numbers

uint32_t wac_Random() {
    uint32_t& state = wac_State.random;
    state = state << 9 | state >> 23;
    if (state & 0x80000000) state += 0x1ABB09;
    return state & 0xFFFF;
}

int32_t wac_RandomBelow(uint32_t drawn, int32_t count) {
    return static_cast<int32_t>((int64_t{drawn} * count + 32768) >> 16);
}

static int32_t Power(int32_t base, int32_t exponent) {
    double result = std::pow(static_cast<float>(base), exponent);
    bool fits = result > -2147483649.0 && result < 2147483648.0;   // no number does not
    return fits ? static_cast<int32_t>(result) : 0;
}

static int32_t Join(uint32_t joint, int32_t a, int32_t b) {
    switch (joint) {
    case JOIN_AND:
        return a && b;
    case JOIN_OR:
        return a || b;
    case JOIN_ADD:
        return a + b;
    case JOIN_SUBTRACT:
        return a - b;
    case JOIN_MULTIPLY:
        return a * b;
    case JOIN_DIVIDE:
        return b ? static_cast<int32_t>(int64_t{a} / b) : 0;
    case JOIN_REMAINDER:
        return b ? static_cast<int32_t>(int64_t{a} % b) : 0;
    case JOIN_POWER:
        return Power(a, b);
    case JOIN_EQUAL:
        return a == b;
    case JOIN_NOT_EQUAL:
        return a != b;
    case JOIN_LESS:
        return a < b;
    case JOIN_GREATER:
        return a > b;
    case JOIN_AT_MOST:
        return a <= b;
    case JOIN_AT_LEAST:
        return a >= b;
    default:
        return b;
    }
}

// --- The run

namespace {

class Interpreter {
public:
    explicit Interpreter(size_t first) : at_(first) {}
    void Run() {
        while (Step()) continue;
    }

private:
    uint32_t Next() { return wac_Program.words[at_++]; }
    void JumpUnless(bool condition, uint32_t target) {
        if (!condition) at_ = target;
    }
    bool Step();
    void Call(uint32_t word);
    void JoinWithSaved(uint32_t operand);
    bool Fires(uint32_t opcode);
    void BeginDo(uint32_t opcode, uint32_t target);
    void LoopStep(uint32_t target);

    size_t at_;
    int32_t& accumulator_ = wac_Values.accumulator;
    int32_t stack_[STACK_ENTRIES] = {};
    size_t saved_ = 0;
    const WacGroup* loop_ = &wac_GetGroup(GROUP_EMPTY);
    size_t members_left_ = 0;
};

bool Interpreter::Step() {
    uint32_t word = Next();
    if (word == PROGRAM_END) return false;
    uint32_t opcode = word >> 24 & 63, operand = word & 0xFFFFFF;
    switch (opcode) {
    case OP_IF:
        wac_Values.current_if = operand;
        saved_ = 0;
        break;
    case OP_THEN:
    case OP_ENTER:
    case OP_LEAVE:
        JumpUnless(Fires(opcode), operand);
        break;
    case OP_JUMP:
        at_ = operand;
        break;
    case OP_DOSEQ:
    case OP_DORND:
        BeginDo(opcode, operand);
        break;
    case OP_NEXT:
        JumpUnless(--wac_State.do_left[Next()] == 0, operand);
        break;
    case OP_OPERATOR:
        JoinWithSaved(operand);
        break;
    case OP_STORE:
        *wac_Cell(Next()) = accumulator_;
        break;
    case OP_LOOP:
        loop_ = &wac_GetGroup(static_cast<int32_t>(operand));
        members_left_ = loop_->members.size();
        break;
    case OP_LOOP_STEP:
        LoopStep(operand);
        break;
    default:
        Call(word);
    }
    return true;
}

// ENTER: the condition has begun to hold. LEAVE: it has ceased to.
bool Interpreter::Fires(uint32_t opcode) {
    uint32_t number = wac_Values.current_if;
    bool holds = accumulator_, held = wac_State.held[number];
    wac_State.held[number] = holds;
    bool fires = opcode == OP_THEN ? holds : opcode == OP_ENTER ? holds && !held : held && !holds;
    if (!fires) return false;
    wac_State.last_fire[number] = wac_State.ticks;
    wac_State.fired[number] = 1;
    return true;
}

void Interpreter::JoinWithSaved(uint32_t operand) {
    if (saved_) --saved_;
    int32_t right = operand & OPERATOR_NOT ? !accumulator_ : accumulator_;
    accumulator_ = Join(operand & 63, stack_[saved_], right);
}

// One branch of DORND's choice is none at all: each NEXT then passes.
void Interpreter::BeginDo(uint32_t opcode, uint32_t target) {
    uint32_t word = Next(), number = word >> 16, branches = word & 0xFFFF;
    uint32_t branch;
    if (opcode == OP_DORND) {
        branch = static_cast<uint32_t>(wac_RandomBelow(wac_Random(), static_cast<int32_t>(branches)));
    } else {
        uint8_t& next = wac_State.do_next[number];
        branch = next < branches ? next : 0;
        next = static_cast<uint8_t>(branch + 1);
    }
    wac_State.do_left[number] = static_cast<uint8_t>(branch);
    JumpUnless(branch == 0, target);
}

void Interpreter::LoopStep(uint32_t target) {
    if (members_left_) {
        wac_Values.item = loop_->members[--members_left_];
    } else {
        wac_Values.item = dcb_HandleOf(player_Local);
        at_ = target;
    }
}

void Interpreter::Call(uint32_t word) {
    if (word & WORD_PUSH) {
        stack_[std::min(saved_, STACK_ENTRIES - 1)] = accumulator_;
        if (saved_ < STACK_ENTRIES) ++saved_;
    }
    const WacKeyword& keyword = wac_Keywords()[word & 0xFFFF];
    WacCall call;
    for (int i = 0; i < keyword.Count(); ++i) {
        uint32_t reference = Next();
        if (wac_IsText(keyword.types[i]))
            call.text = wac_Text(reference);
        else if (keyword.types[i] == TYPE_VARIABLE)
            call.variable = wac_Cell(reference);
        else
            call.value[i] = *wac_Cell(reference);
    }
    bool runsElsewhere = wac_Replicate(static_cast<int>(word & 0xFFFF), call);
    int32_t value = runsElsewhere ? 1 : keyword.handler(call);
    if (word & WORD_NOT) value = !value;
    accumulator_ = Join(word >> 24 & 63, accumulator_, value);
}

}   // namespace

// What happens between two runs is seen by one of them.
static void EndRun() {
    for (WacState::SquadEvent& event : wac_State.squad_events) event.life = std::max(event.life - 1, 0);
    player_State.fired_categories = 0;
}

void wac_Run(size_t first) {
    if (!game_Role.host || first >= wac_Program.words.size()) return;
    dummy = 0;
    wac_Values.accumulator = 0;
    wac_Values.current_if = 0;
    wac_ReadWorld();
    Interpreter(first).Run();
    wac_WriteWorld();
    EndRun();
}
