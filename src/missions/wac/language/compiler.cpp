/*
 * Turns a script's text into 32-bit words appended to the shared wac_Program, in one pass and
 * without a syntax tree. Run fetches a token and peeks at the operator behind it; Token then hands
 * it to what is due: a name that a statement asked for, a parenthesis, an argument, an operator or
 * a new word. An expression becomes a chain of values that carry the operator joining them to what
 * came before, with operators saved around groups. Statements keep a stack of open blocks, whose
 * jumps are emitted first and get their targets later.
 */
#include "missions/wac/language/compiler.h"
#include "core/files/files.h"
#include "missions/wac/language/tokens.h"
#include <algorithm>
#include <utility>

WacProgram wac_Program;

// Compiling only appends to wac_Program, so this comes before a fresh set of scripts. It also
// clears the error, which would keep later ones out.
void wac_ResetProgram() { wac_Program = {}; }

void wac_ReportError(const WacPlace& place, std::string_view message) {
    if (!wac_Program.error.empty()) return;
    std::string line = " (" + std::to_string(place.line) + ") ";
    wac_Program.error = std::string(place.source) + line + std::string(message);
}

namespace {

constexpr size_t NAME_MOST = 18, PARENTHESES_MOST = 16;
constexpr int INCLUDES_MOST = 2;
// No jump is pending; 0 can't say that, as it is a valid place.
constexpr size_t NOWHERE = SIZE_MAX;

enum BlockKind { BLOCK_IF, BLOCK_THEN, BLOCK_ELSE, BLOCK_LOOP, BLOCK_DO };   // ENTER and LEAVE are like THEN
struct Block {
    BlockKind kind;
    int line;
    size_t pending_jump = NOWHERE;   // leads to the next branch, once its place is known
    std::vector<size_t> end_jumps = {};
    size_t loop_start = 0;
    size_t do_word = 0;   // takes the number of branches
    uint32_t do_number = 0, branches = 1;
};

// An operator that waits for its right side.
struct Pending {
    uint32_t number = JOIN_NONE;   // WacOperator
    int precedence = 0;
    bool negated = false;

    // A lone NOT counts as pending, too: in "NOT (A AND B)" it must be saved and applied to the
    // whole group.
    bool IsNone() const { return !number && !negated; }
};
struct Parenthesis {
    Pending before;
    bool written;   // else the operators' precedence has asked for it
};

enum Asks { ASKS_NOTHING, ASKS_FILE, ASKS_GROUP, ASKS_VALUE_NAME, ASKS_CHEAT_NAME, ASKS_IF_NAME };

class Compiler {
public:
    Compiler(std::string_view name, std::string_view source) : name_(name), reader_(source) {}
    int Run();

private:
    struct Statement {
        const char* word;   // its first four characters; a longer word with the same counts, too
        void (*read)(Compiler&);
        bool ends_expression = true;
    };
    static const Statement STATEMENTS[];

    void Report(std::string_view message) { wac_ReportError({name_, reader_.Line()}, message); }
    std::optional<WacArgument> Parse(WacType wanted) {
        return wac_ParseArgument(token_, wanted, {name_, reader_.Line()});
    }
    // Decides how the reader takes a "-". In "A - 5" nothing is pending after A, so it is an
    // operator; in "A * -5" the pending "*" makes "-5" one number.
    bool ExpectsValue() const { return pending_.number || !arguments_.empty(); }

    void Emit(uint32_t opcode, size_t operand = 0) { words_.push_back(opcode << 24 | static_cast<uint32_t>(operand)); }
    size_t EmitJump(uint32_t opcode) {   // its place, for Land
        Emit(opcode);
        return words_.size() - 1;
    }
    // Makes the jump lead to the word that is emitted next. The target is ORed into an operand of
    // 0, so a jump may be landed only once.
    void Land(size_t jump) { words_[jump] |= static_cast<uint32_t>(words_.size()); }

    // Tokens
    void Token();
    void AskedToken(Asks asked);
    void Declare(WacType type);
    void NameIf();
    void Include();
    void Argument();
    void MissingArguments();
    void Operator(const OperatorRow& row);

    // Expressions
    void GroupByPrecedence();
    void OpenParenthesis();
    void CloseParenthesis();
    void CloseTop();
    void CloseExpression();
    void Word();
    void Call(int keyword);
    void Assign(uint32_t target);
    void EndAssignment();

    // Statements. `word` is for messages.
    bool IsOutsideIf(const char* word);
    Block& OpenBlock(BlockKind kind);
    void BeginCondition();
    void EndCondition(const char* word, uint32_t opcode);
    bool LeaveBranch(const char* word);
    void Else();
    void End();
    void Do(const char* word, uint32_t opcode);
    void Next();
    void Loop(const char* word, WacBuiltInGroup group);
    void LandBlock(const Block& block);
    void Finish();

    std::string name_, token_;
    TokenReader reader_;
    // Bound to the shared program, so a file that RUN compiles adds its words right where this one
    // stands.
    std::vector<uint32_t>& words_ = wac_Program.words;

    std::string_view ahead_;   // the operator behind the token, if there is one
    Asks asks_ = ASKS_NOTHING;
    size_t group_word_ = 0;
    std::vector<WacType> arguments_;   // that still have to come, the next one last
    int keyword_ = 0;                  // whose they are
    size_t around_keyword_ = 0;        // parentheses that were open before it
    Pending pending_;
    bool push_ = false;   // the next value is the first of a parenthesis: what there is is saved
    std::vector<Parenthesis> parentheses_;
    std::vector<Block> blocks_;
    // True from IF or ELSEIF up to THEN, ENTER or LEAVE.
    bool in_condition_ = false;
    int loops_ = 0;
    std::optional<uint32_t> target_;   // of an assignment
    bool has_value_ = false;           // since its "="
};

// --- Expressions

// "A AND B < 5": the "AND" waits for all of "B < 5".
void Compiler::GroupByPrecedence() {
    const OperatorRow* next = wac_FindOperator(ahead_);
    // Equal precedence doesn't wait, so "A - B - C" joins from the left. Only signs are peeked,
    // not the words "AND" and "OR", but those bind loosest and nothing would wait for them.
    bool waits = arguments_.empty() && !push_ && pending_.number && next && pending_.precedence < next->precedence;
    if (!waits) return;
    if (parentheses_.size() == PARENTHESES_MOST) return Report("Auto Paren nesting too deep");
    // In "A AND B < 5" the "AND" is saved here, B is called with WORD_PUSH, "< 5" joins B, and
    // CloseTop emits the "AND" when the expression or the parenthesis around it closes.
    parentheses_.push_back({pending_, /*written=*/false});
    pending_ = {};
    push_ = true;
}

void Compiler::OpenParenthesis() {
    if (parentheses_.size() == PARENTHESES_MOST) return Report("Paren nesting too deep");
    if (!arguments_.empty()) pending_ = {};
    parentheses_.push_back({pending_, /*written=*/true});
    // Nothing to save, as at the start of an expression or right behind another "(". Closing then
    // emits no operator, and a push_ that is already set stays for the first value.
    if (pending_.IsNone()) return;
    pending_ = {};
    push_ = true;
}

void Compiler::CloseTop() {
    Pending before = parentheses_.back().before;
    parentheses_.pop_back();
    if (before.IsNone()) return;
    Emit(OP_OPERATOR, before.number | (before.negated ? OPERATOR_NOT : 0));
    // An operator without its right side, as in "A OR (B AND)", is dropped, so that it can't join
    // a value outside.
    pending_ = {};
    push_ = false;
}

// What closes may leave an operator word behind, which must not come between a keyword and its arguments.
void Compiler::CloseParenthesis() {
    // Parentheses that were open before the keyword enclose it, so a ")" for them ends its
    // arguments. One opened behind it may close early: in "KEY (1) 2" the 2 is still an argument
    // if KEY takes two.
    bool closes_around_keyword = !parentheses_.empty() && parentheses_.size() <= around_keyword_;
    if (closes_around_keyword) MissingArguments();
    while (!parentheses_.empty() && !parentheses_.back().written) CloseTop();
    if (parentheses_.empty()) return Report("Unexpected )");
    Parenthesis& top = parentheses_.back();
    const OperatorRow* next = wac_FindOperator(ahead_);
    // In "2 + (3) * 4" the "+" has precedence 3 and the "*" 4, so the parenthesis goes on as an
    // unwritten one: 3 * 4 gives 12, and the later operator word adds the 2.
    if (!top.before.IsNone() && next && top.before.precedence < next->precedence)
        top.written = false;   // "A + (B) * C": the "+" still has to wait
    else
        CloseTop();
}

void Compiler::CloseExpression() {
    // Closes even a parenthesis that was reported, so that a pushed value still gets its operator
    // word.
    while (!parentheses_.empty()) {
        if (parentheses_.back().written) Report("Open Paren");
        CloseTop();
    }
}

void Compiler::Operator(const OperatorRow& row) {
    if (!pending_.IsNone()) return Report("Unexpected " + token_);
    pending_ = {row.number, row.precedence};
}

void Compiler::Call(int keyword) {
    // One word holds the NOT and PUSH flags, the joining operator from bit 24 up, and the keyword
    // below.
    words_.push_back((pending_.negated ? WORD_NOT : 0) | (push_ ? WORD_PUSH : 0) | pending_.number << 24 |
                     static_cast<uint32_t>(keyword));
    const WacKeyword& row = wac_Keywords()[static_cast<size_t>(keyword)];
    arguments_.assign(row.types, row.types + row.Count());
    std::reverse(arguments_.begin(), arguments_.end());
    keyword_ = keyword;
    around_keyword_ = parentheses_.size();
    pending_ = {};
    push_ = false;
    has_value_ = true;
}

void Compiler::Argument() {
    std::optional<WacArgument> argument = Parse(arguments_.back());
    arguments_.pop_back();
    if (!argument) Report(wac_KeywordUsage(keyword_));
    // Even a bad argument takes a word, so that the keyword is followed by as many words as it has
    // parameters.
    words_.push_back(argument ? argument->reference : wac_MakeReference(STORE_DUMMY, 0));
}

void Compiler::MissingArguments() {
    if (arguments_.empty()) return;
    Report(wac_KeywordUsage(keyword_));
    words_.resize(words_.size() + arguments_.size(), wac_MakeReference(STORE_DUMMY, 0));
    arguments_.clear();
}

void Compiler::EndAssignment() {
    CloseExpression();
    if (has_value_) {
        // The target was read first but comes last: "A = B + 1" emits B, the 1 with its "+", then
        // OP_STORE and A.
        Emit(OP_STORE);
        words_.push_back(*target_);
    } else {
        Report("Variable not set");
    }
    target_.reset();
}

void Compiler::Assign(uint32_t target) {
    if (parentheses_.empty() && pending_.number) Report("Unexpected =");
    CloseExpression();
    if (target_) EndAssignment();
    reader_.SkipOperator("=");
    target_ = target;
    has_value_ = false;
}

// --- Tokens

void Compiler::Token() {
    // A token that was asked for is taken as it is, before parentheses and operators are looked
    // at. Clearing asks_ first limits the request to one token.
    if (asks_ != ASKS_NOTHING) return AskedToken(std::exchange(asks_, ASKS_NOTHING));
    GroupByPrecedence();
    if (token_ == "(") return OpenParenthesis();
    if (token_ == ")") return CloseParenthesis();
    if (!arguments_.empty()) return Argument();
    if (token_ == "NOT" || token_ == "!") {
        if (pending_.negated) Report("Unexpected NOT");
        pending_.negated = true;
        return;
    }
    const OperatorRow* row = wac_FindOperator(token_);
    row ? Operator(*row) : Word();
}

void Compiler::AskedToken(Asks asked) {
    switch (asked) {
    case ASKS_NOTHING:
        break;
    case ASKS_FILE:
        Include();
        break;
    case ASKS_GROUP:
        if (auto group = Parse(TYPE_GROUP))
            words_[group_word_] |= static_cast<uint32_t>(*wac_Cell(group->reference)) & 0xFFFFFF;
        break;
    case ASKS_VALUE_NAME:
        Declare(TYPE_VALUE);
        break;
    case ASKS_CHEAT_NAME:
        Declare(TYPE_CHEAT);
        break;
    case ASKS_IF_NAME:
        NameIf();
        break;
    }
}

void Compiler::Declare(WacType type) {
    if (wac_Program.variables.size() == WAC_VARIABLES) return Report("Over Variable Buffersize");
    // Asked without a type: whatever the token already means, be it a variable, an IF, a prefixed
    // name or a number, rules it out. Keywords aren't looked at.
    if (Parse(TYPE_NONE)) return Report("Variable Name already used");
    wac_Program.variables.push_back({token_.substr(0, NAME_MOST), type});
}

void Compiler::NameIf() {
    std::string& name = wac_Program.ifs.back().name;
    if (!name.empty()) return Report("If already named");
    if (Parse(TYPE_NONE)) return Report("IF Name already used");
    name = token_.substr(0, NAME_MOST);
}

void Compiler::Include() {
    if (!blocks_.empty()) return Report("Can't run files inside blocks");
    // Counted in the shared program because a run file gets a Compiler of its own. At depth 0 and
    // 1 a file may run another, at 2 no longer.
    if (wac_Program.include_depth >= INCLUDES_MOST) return Report("A run file can't run more files");
    std::string file = file_SetExtension(std::string_view(token_).substr(token_.starts_with('"')), "wac");
    ++wac_Program.include_depth;
    if (!file_IsBareName(file) || wac_CompileFile(file) != 0) Report("Unable to run file");
    --wac_Program.include_depth;
}

// A statement, a value or a keyword. Any of them ends an assignment that has its value.
void Compiler::Word() {
    // In "A = B + 1 C = 2" the first assignment ends at C: at B it has no value yet, and at 1 the
    // "+" is still pending.
    if (target_ && has_value_ && !pending_.number && !push_) EndAssignment();
    // Four characters tell the statements apart, but "ELSEIF" would be cut to "ELSE". Statements
    // are tried before variables, so a name like "NEXTWAVE" is read as NEXT.
    std::string_view code = token_ == "ELSEIF" ? std::string_view(token_) : std::string_view(token_).substr(0, 4);
    for (const Statement* statement = STATEMENTS; statement->word; ++statement) {
        if (code != statement->word) continue;
        if (statement->ends_expression) CloseExpression();
        return statement->read(*this);
    }
    // Values are tried before keywords, so a declared variable hides a keyword of the same name.
    std::optional<WacArgument> value = Parse(TYPE_VALUE);
    if (value && value->assignable && ahead_ == "=") return Assign(value->reference);
    if (value && ahead_ != "=") {
        static const int LOAD = wac_FindKeyword("load");
        Call(LOAD);
        arguments_.clear();
        words_.push_back(value->reference);
    } else if (int keyword = wac_FindKeyword(token_); keyword >= 0) {
        Call(keyword);
    } else {
        Report("Unknown '" + token_ + "'");
    }
}

// --- Statements

const Compiler::Statement Compiler::STATEMENTS[] = {
    {"IF",
     [](Compiler& c) {
         if (!c.IsOutsideIf("IF")) return;
         c.OpenBlock(BLOCK_IF);
         c.BeginCondition();
     }},
    {"[",
     [](Compiler& c) {
         if (c.in_condition_)
             c.asks_ = ASKS_IF_NAME;
         else
             c.Report("[ifname] without IF");
     }},
    {"]", [](Compiler&) {}, /*ends_expression=*/false},
    {"THEN", [](Compiler& c) { c.EndCondition("THEN", OP_THEN); }},
    {"ENTE", [](Compiler& c) { c.EndCondition("ENTER", OP_ENTER); }},
    {"LEAV", [](Compiler& c) { c.EndCondition("LEAVE", OP_LEAVE); }},
    {"ELSE", [](Compiler& c) { c.Else(); }},
    {"ELSEIF",
     [](Compiler& c) {
         // The chain stays one block: an ELSEIF brings a new IF and a new pending jump, and a
         // single END closes it all.
         if (!c.LeaveBranch("ELSEIF")) return;
         c.blocks_.back().kind = BLOCK_IF;
         c.BeginCondition();
     }},
    {"END", [](Compiler& c) { c.End(); }},
    {"ENDD", [](Compiler& c) { c.End(); }},   // "ENDDO" ...
    {"ENDI", [](Compiler& c) { c.End(); }},
    {"ENDL", [](Compiler& c) { c.End(); }},
    {"ENDP", [](Compiler& c) { c.End(); }},
    {"DOSE", [](Compiler& c) { c.Do("DOSEQ", OP_DOSEQ); }},
    {"DORN", [](Compiler& c) { c.Do("DORND", OP_DORND); }},
    {"NEXT", [](Compiler& c) { c.Next(); }},
    {"PLOO", [](Compiler& c) { c.Loop("PLOOP", GROUP_HUMANS); }},
    {"GLOO", [](Compiler& c) { c.Loop("GLOOP", GROUP_EMPTY); }},
    {"VAR", [](Compiler& c) { c.asks_ = ASKS_VALUE_NAME; }, /*ends_expression=*/false},
    {"CHEA", [](Compiler& c) { c.asks_ = ASKS_CHEAT_NAME; }, /*ends_expression=*/false},
    {"RUN", [](Compiler& c) { c.asks_ = ASKS_FILE; }, /*ends_expression=*/false},
    {},
};

bool Compiler::IsOutsideIf(const char* word) {
    if (in_condition_) Report(std::string("Unexpected ") + word);
    return !in_condition_;
}

Block& Compiler::OpenBlock(BlockKind kind) {
    blocks_.push_back({kind, reader_.Line()});
    return blocks_.back();
}

// Beyond the last number that one serves again.
void Compiler::BeginCondition() {
    std::vector<WacIf>& ifs = wac_Program.ifs;
    // The depth is the number of open blocks with the IF's own, so an outermost IF gets 1, and an
    // ELSEIF the same as its IF. It stops at 255, the most that a byte holds.
    if (ifs.size() < WAC_IFS) ifs.push_back({static_cast<uint8_t>(std::min<size_t>(blocks_.size(), UINT8_MAX)), {}});
    Emit(OP_IF, ifs.size() - 1);
    if (ifs.size() == WAC_IFS) Report("Out of IF space");
    in_condition_ = true;
}

void Compiler::EndCondition(const char* word, uint32_t opcode) {
    if (!in_condition_) return Report(std::string(word) + " without IF");
    if (pending_.negated) Report(std::string(word) + " after NOT");
    // Otherwise the NOT would apply to the first value of the branch.
    pending_.negated = false;
    blocks_.back().pending_jump = EmitJump(opcode);
    blocks_.back().kind = BLOCK_THEN;
    in_condition_ = false;
}

// The branch that ends here jumps over the next one.
bool Compiler::LeaveBranch(const char* word) {
    if (!IsOutsideIf(word)) return false;
    if (blocks_.empty() || blocks_.back().kind != BLOCK_THEN) {
        Report(std::string(word) + " without THEN/ENTER/LEAVE");
        return false;
    }
    Block& block = blocks_.back();
    // Emitted before the landing, so that the failed condition leads behind it. "IF a THEN b ELSE
    // c END" becomes IF, a, THEN (to c), b, JUMP (to the end), c.
    block.end_jumps.push_back(EmitJump(OP_JUMP));
    Land(std::exchange(block.pending_jump, NOWHERE));
    return true;
}

void Compiler::Else() {
    if (LeaveBranch("ELSE")) blocks_.back().kind = BLOCK_ELSE;
}

void Compiler::Do(const char* word, uint32_t opcode) {
    if (!IsOutsideIf(word)) return;
    Block& block = OpenBlock(BLOCK_DO);
    // Once the numbers have run out, further blocks share the last one.
    block.do_number = static_cast<uint32_t>(std::min<size_t>(wac_Program.dos, WAC_DOS - 1));
    block.pending_jump = EmitJump(opcode);
    block.do_word = words_.size();
    // The block's number goes into the upper 16 bits; End fills in the branches below, once the
    // NEXTs are counted.
    words_.push_back(block.do_number << 16);
    if (wac_Program.dos < WAC_DOS && ++wac_Program.dos == WAC_DOS) Report("Out of DO space");
}

void Compiler::Next() {
    if (!IsOutsideIf("NEXT")) return;
    if (blocks_.empty() || blocks_.back().kind != BLOCK_DO) return Report("NEXT without DO");
    Block& block = blocks_.back();
    block.end_jumps.push_back(EmitJump(OP_JUMP));
    // The branches form a chain, in which each DO or NEXT word leads to the following NEXT word.
    // For "DOSEQ a NEXT b NEXT c END", End writes 3 branches, and the last NEXT leads behind the
    // block.
    Land(block.pending_jump);
    block.pending_jump = EmitJump(OP_NEXT);
    words_.push_back(block.do_number);
    ++block.branches;
}

void Compiler::Loop(const char* word, WacBuiltInGroup group) {
    if (!IsOutsideIf(word)) return;
    // A nested loop is reported but still opens its block, so that its END finds a partner.
    if (loops_++ > 0) Report("No LOOP Nesting!");
    Block& block = OpenBlock(BLOCK_LOOP);
    group_word_ = words_.size();
    Emit(OP_LOOP, group);
    if (group == GROUP_EMPTY) asks_ = ASKS_GROUP;
    // Serves twice: END jumps back to this word, and its own target, which End lands, is the way
    // out.
    block.loop_start = block.pending_jump = EmitJump(OP_LOOP_STEP);
}

void Compiler::LandBlock(const Block& block) {
    if (block.pending_jump != NOWHERE) Land(block.pending_jump);
    for (size_t jump : block.end_jumps) Land(jump);
}

void Compiler::End() {
    if (in_condition_) return Report("END inside IF");
    if (blocks_.empty()) return Report("Unexpected END");
    const Block& block = blocks_.back();
    if (block.kind == BLOCK_LOOP) {
        // Has to come before LandBlock, so that the way out of the loop leads behind this jump and
        // not onto it.
        Emit(OP_JUMP, block.loop_start);
        --loops_;
    }
    if (block.kind == BLOCK_DO) words_[block.do_word] |= std::min<uint32_t>(block.branches, UINT16_MAX);
    LandBlock(block);
    blocks_.pop_back();
}

// --- The whole text

void Compiler::Finish() {
    // The order matters: missing arguments must directly follow their keyword, then come the saved
    // operators, then the store.
    MissingArguments();
    CloseExpression();
    if (target_) EndAssignment();
    if (blocks_.empty()) return;
    wac_ReportError({name_, blocks_.back().line}, "Missing END");
    // A jump that never lands would keep the target 0, the program's first word.
    for (const Block& block : blocks_) LandBlock(block);
}

int Compiler::Run() {
    bool full = false;
    while (!full && reader_.Next(ExpectsValue(), &token_)) {
        ahead_ = reader_.PeekOperator(ExpectsValue());
        bool asked = asks_ != ASKS_NOTHING;
        // Tested between tokens, so the program can pass PROGRAM_WORDS by what one token and
        // Finish add. A token that was asked for is still taken, as it completes a statement.
        full = !asked && words_.size() > PROGRAM_WORDS;
        if (full)
            Report("Over Compile Buffersize");
        else
            Token();
    }
    Finish();
    return full;
}

}   // namespace

int wac_Compile(std::string_view sourceName, std::string_view source) { return Compiler(sourceName, source).Run(); }

int wac_CompileFile(std::string_view fileName) {
    Bytes source;
    if (!file_ReadAll(fileName, &source) || source.empty()) return 1;
    wac_Compile(fileName, {reinterpret_cast<const char*>(source.data()), source.size()});
    return 0;
}
