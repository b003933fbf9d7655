// The stack machine that runs music scripts (opcodes.h). Nothing that a script says is believed: an access that is
// wrong notes a fault and gives 0, and the step ends after that instruction.
#include "audio/music/music.h"
#include "audio/music/script/context.h"
#include "audio/music/script/opcodes.h"
#include "core/log/log.h"
#include <algorithm>
#include <cstring>

namespace {

constexpr int STACK_DEPTH = 1024;
constexpr int STEP_BUDGET = 32;   // instructions; after them a step ends as soon as its stack is empty
constexpr int STEP_MOST = 100'000;

// An address is an offset, with the area that it counts in above it.
enum Area : uint32_t { AREA_DATA = 1, AREA_FILE, AREA_CONTEXT };
constexpr int AREA_SHIFT = 28;
constexpr uint32_t OFFSET_MASK = (1u << AREA_SHIFT) - 1;

enum class Next { GoOn, Yield };

MusicContext& context = Music_Context;
MusicHostFunction hostFunctions[MUSIC_HOST_FUNCTIONS];

struct Stack {
    int32_t values[STACK_DEPTH];
    int depth = 0;
};

struct {
    Stack data, returns;
    const char* fault = nullptr;
    bool stepping = false;
} machine;

int32_t Fault(const char* what) {
    if (!machine.fault) machine.fault = what;
    return 0;
}

void Push(int32_t value, Stack* stack = &machine.data) {
    if (stack->depth < STACK_DEPTH)
        stack->values[stack->depth++] = value;
    else
        Fault("a stack is full");
}

int32_t Pop(Stack* stack = &machine.data) {
    return stack->depth ? stack->values[--stack->depth] : Fault("its stack is empty");
}

// Little-endian, of 1, 2 or 4 bytes.
uint32_t Fetch(int bytes = 1) {
    ByteReader code = Music_ReadAt(context.position);
    uint32_t value = code.Failed() ? 0 : bytes == 4 ? code.U32() : bytes == 2 ? code.U16() : code.U8();
    if (code.Failed() || context.position == 0) Fault("it runs outside its code");
    context.position += static_cast<uint32_t>(bytes);
    return value;
}

int32_t Address(Area area, uint64_t offset) {
    return static_cast<int32_t>(area << AREA_SHIFT | std::min<uint64_t>(offset, OFFSET_MASK));
}

int32_t Global(uint32_t offset) { return Address(AREA_DATA, offset); }
int32_t Local(uint64_t offset) { return Address(AREA_DATA, context.script->global_bytes + offset); }

uint8_t* Resolve(int32_t address, size_t bytes) {
    uint32_t area = static_cast<uint32_t>(address) >> AREA_SHIFT, offset = address & OFFSET_MASK;
    std::span<uint8_t> memory;
    if (area == AREA_DATA) memory = context.data;
    if (area == AREA_FILE) memory = context.file;
    if (offset + bytes <= memory.size()) return &memory[offset];
    Fault("an address lies outside its data");
    return nullptr;
}

int32_t ConstantAddress(uint32_t number) {
    const MusicScript& script = *context.script;
    if (number >= script.constant_count) return Fault("it names a constant that it has not");
    return Address(AREA_FILE,
                   uint64_t{script.record} + Music_ReadAt(script.constant_table + uint64_t{number} * 4).U32());
}

int32_t Truth(bool is) { return is ? -1 : 0; }

int32_t Reckon(uint8_t opcode, int32_t s, int32_t t) {
    if ((opcode == OP_DIVIDE || opcode == OP_REMAINDER) && t == 0) return Fault("it divides by 0");
    // clang-format off
    switch (opcode) {
    case OP_ADD:         return s + t;
    case OP_SUBTRACT:    return s - t;
    case OP_MULTIPLY:    return s * t;
    case OP_DIVIDE:      return static_cast<int32_t>(int64_t{s} / t);
    case OP_REMAINDER:   return static_cast<int32_t>(int64_t{s} % t);
    case OP_BOTH:        return Truth(s && t);
    case OP_EITHER:      return Truth(s || t);
    case OP_AND:         return s & t;
    case OP_OR:          return s | t;
    case OP_XOR:         return s ^ t;
    case OP_SHIFT_LEFT:  return s << (t & 31);
    case OP_SHIFT_RIGHT: return s >> (t & 31);
    case OP_EQUAL:       return Truth(s == t);
    case OP_UNEQUAL:     return Truth(s != t);
    case OP_AT_LEAST:    return Truth(s >= t);
    case OP_AT_MOST:     return Truth(s <= t);
    case OP_GREATER:     return Truth(s > t);
    default:             return Truth(s < t);
    }
    // clang-format on
}

bool TakesTwo(uint8_t opcode) {
    return (opcode >= OP_ADD && opcode <= OP_XOR) || opcode == OP_SHIFT_LEFT || opcode == OP_SHIFT_RIGHT ||
           (opcode >= OP_EQUAL && opcode <= OP_LESS);
}

void PushAddress(int32_t address) {
    Fetch();   // spare
    Push(address);
}

void CopyTo(int32_t to) {
    int32_t words = static_cast<int32_t>(Fetch() / 4), from = Pop();
    for (int32_t i = words - 1; i >= 0; --i) Music_WriteWord(to + 4 * i, Music_ReadWord(from + 4 * i));
}

void AddToByte(int32_t address, int change) {
    if (uint8_t* byte = Resolve(address, 1)) *byte = static_cast<uint8_t>(*byte + change);
}

void JumpIf(bool taken) {
    uint32_t target = context.script->code + Fetch(4);
    if (taken) context.position = target;
}

void Call() {
    uint32_t target = Fetch(4);
    Push(static_cast<int32_t>(context.position), &machine.returns);
    context.position = target;
}

Next Return() {
    int32_t position = machine.returns.depth ? Pop(&machine.returns) : 0;
    if (position <= 0) return Next::Yield;
    context.position = static_cast<uint32_t>(position);
    return Next::GoOn;
}

void TakeArguments() {
    for (uint32_t i = Fetch(); i-- > 0;) Music_WriteWord(Local(uint64_t{context.script->arguments} + 4 * i), Pop());
}

int32_t CallHost(uint32_t number) {
    return number < MUSIC_HOST_FUNCTIONS && hostFunctions[number] ? hostFunctions[number]() : 0;
}

int32_t CallImport(uint32_t number) {
    if (number >= context.imports.size()) return Fault("it calls an import that it has not");
    const MusicOperation* operation = context.imports[number];
    if (!operation) return 0;
    if (machine.data.depth < operation->arguments) return Fault("an import lacks its arguments");
    return operation->run(&machine.data.values[std::max(machine.data.depth - 1, 0)]);
}

Next GoToCue(uint32_t cue) {
    context.cue = cue;
    context.position = Music_FindCue(cue);
    if (!context.position) Fault("it goes to a cue that it has not");
    return Next::Yield;
}

Next PlaySegment(uint32_t number) {
    if (!machine.fault) Music_ChangeSegment(number);
    return Next::Yield;
}

Next RunInstruction();

Next Choose() {
    uint32_t start = context.position - 1, entries = Fetch();
    Fetch();   // spare
    uint32_t entryBytes = Fetch(), after = start + Fetch();
    auto chosen = static_cast<uint32_t>(Pop());
    uint32_t entry = context.position + chosen * entryBytes;
    context.position = after;
    if (chosen >= entries || machine.fault) return Next::GoOn;

    context.position = entry;
    int calls = machine.returns.depth;
    Next next = RunInstruction();
    if (machine.returns.depth > calls)
        machine.returns.values[calls] = static_cast<int32_t>(after);   // not to the next entry
    bool jumped = context.position <= entry || context.position > entry + entryBytes;
    if (!jumped) context.position = after;
    return next;
}

Next RunInstruction() {
    auto opcode = static_cast<uint8_t>(Fetch());
    if (TakesTwo(opcode)) {
        int32_t t = Pop(), s = Pop();
        Push(Reckon(opcode, s, t));
        return Next::GoOn;
    }
    // clang-format off
    switch (opcode) {
    case OP_PUSH_BYTE:        Push(static_cast<int32_t>(Fetch())); break;
    case OP_PUSH_WORD:        Push(static_cast<int32_t>(Fetch(4))); break;
    case OP_GET_GLOBAL:       Push(Music_ReadWord(Global(Fetch()))); break;
    case OP_GET_LOCAL:        Push(Music_ReadWord(Local(Fetch()))); break;
    case OP_GLOBAL_ADDRESS:   PushAddress(Global(Fetch())); break;
    case OP_LOCAL_ADDRESS:    PushAddress(Local(Fetch())); break;
    case OP_CONSTANT_ADDRESS: Push(ConstantAddress(Fetch())); break;
    case OP_PUT_GLOBAL:       Music_WriteWord(Global(Fetch()), Pop()); break;
    case OP_PUT_LOCAL:        Music_WriteWord(Local(Fetch()), Pop()); break;
    case OP_COPY_TO_GLOBAL:   CopyTo(Global(Fetch())); break;
    case OP_COPY_TO_LOCAL:    CopyTo(Local(Fetch())); break;
    case OP_CONTEXT_ADDRESS:  Push(Address(AREA_CONTEXT, 0)); break;   // it can be handed on, but not read
    case OP_EMPTY_STACK:      machine.data.depth = 0; break;
    case OP_NEGATE:           Push(-Pop()); break;
    case OP_INVERT:           Push(~Pop()); break;
    case OP_NOT:              Push(Truth(Pop() == 0)); break;
    case OP_RAISE_GLOBAL:     AddToByte(Global(Fetch()), 1); break;
    case OP_LOWER_GLOBAL:     AddToByte(Global(Fetch()), -1); break;
    case OP_RAISE_LOCAL:      AddToByte(Local(Fetch()), 1); break;
    case OP_LOWER_LOCAL:      AddToByte(Local(Fetch()), -1); break;
    case OP_JUMP:             JumpIf(true); break;
    case OP_JUMP_IF_ZERO:     JumpIf(Pop() == 0); break;
    case OP_JUMP_UNLESS_ZERO: JumpIf(Pop() != 0); break;
    case OP_HOST_FUNCTION:    Push(CallHost(Fetch())); break;
    case OP_CALL:             Call(); break;
    case OP_ARGUMENTS:        TakeArguments(); break;
    case OP_IMPORT:           Push(CallImport(Fetch())); break;
    case OP_CHOOSE:           return Choose();
    case OP_RETURN:           return Return();
    case OP_YIELD:            return Next::Yield;
    case OP_CUE:              return GoToCue(Fetch());
    case OP_DEFAULT_CUE:      return GoToCue(context.script->default_cue);
    case OP_SEGMENT_WIDE:     return PlaySegment(Fetch(2));
    case OP_SEGMENT:          return PlaySegment(Fetch());
    default:                  if (opcode > OP_IMPORT) Fault("it has an unknown instruction");
    }
    // clang-format on
    return Next::GoOn;
}

// The handler is called as a subroutine, with the event and a 0 on the stack.
void EnterHandler() {
    Push(static_cast<int32_t>(context.position), &machine.returns);
    Push(context.event);
    Push(0);
    context.event = 0;
    if (context.script->handler) context.position = context.script->handler;
}

void Step() {
    if (context.event) EnterHandler();
    // A hook or the debugger's callback may stop the music.
    for (int done = 1; context.script && !machine.fault; ++done) {
        Music_DebugStep(context.position);
        if (!context.script || RunInstruction() == Next::Yield) return;
        if (done >= STEP_BUDGET && machine.data.depth == 0) return;
        if (done == STEP_MOST) Fault("a step of it does not end");
    }
}

}   // namespace

int32_t Music_ReadWord(int32_t address) {
    int32_t value = 0;
    if (const uint8_t* word = Resolve(address, sizeof value)) std::memcpy(&value, word, sizeof value);
    return value;
}

void Music_WriteWord(int32_t address, int32_t value) {
    uint8_t* word = Resolve(address, sizeof value);
    if (word && !machine.fault) std::memcpy(word, &value, sizeof value);
}

void Music_SetHostFunctions(std::span<const MusicHostFunction> functions) {
    for (size_t i = 0; i < MUSIC_HOST_FUNCTIONS; ++i) hostFunctions[i] = i < functions.size() ? functions[i] : nullptr;
}

void Music_RunScript() {
    if (!context.script || machine.stepping) return;
    machine.data.depth = machine.returns.depth = 0;
    machine.fault = nullptr;
    machine.stepping = true;
    Step();
    machine.stepping = false;
    if (!machine.fault) return;
    log_Problem("%s: the music halts, its script is wrong: %s", context.file_name.c_str(), machine.fault);
    Music_Halt();
    Music_FreeScript();   // also where a hook has taken the halt's place
}
