/*
 * Turns the text of a music script into the bytes of a script file. One object walks the source
 * twice: the first pass collects the names and where they lie, the second emits the code again
 * with the names resolved, and only then are the record and the file header laid around it. This
 * works only while both passes emit equally many bytes, so an operand's width must not depend on
 * whether its name is known yet. Faults are thrown with the line being read.
 */
#include "assembler.h"
#include "audio/music/script/opcodes.h"
#include <algorithm>
#include <charconv>
#include <map>
#include <sstream>

namespace {

// 72 is what Record writes before the code: 8 zero bytes, 16 for the name and twelve words, 48
// bytes. A new field there must move CODE_AT too.
constexpr uint32_t FILE_HEADER_BYTES = 28, RECORD_AT = FILE_HEADER_BYTES + 4,
                   CODE_AT = 72;   // the code follows the record
constexpr uint32_t GLOBAL_WORDS = 32, LOCAL_BYTES = 64, VARIABLE_BYTES = 48;

const std::map<std::string, MusicOpcode> PLAIN = {
    {"+", OP_ADD},         {"-", OP_SUBTRACT},  {"*", OP_MULTIPLY}, {"/", OP_DIVIDE}, {"%", OP_REMAINDER},
    {"and", OP_BOTH},      {"or", OP_EITHER},   {"not", OP_NOT},    {"==", OP_EQUAL}, {"!=", OP_UNEQUAL},
    {">=", OP_AT_LEAST},   {"<=", OP_AT_MOST},  {">", OP_GREATER},  {"<", OP_LESS},   {"drop", OP_EMPTY_STACK},
    {"return", OP_RETURN}, {"yield", OP_YIELD},
};
const std::map<std::string, MusicOpcode> TO_LABEL = {
    {"jump", OP_JUMP}, {"if", OP_JUMP_UNLESS_ZERO}, {"unless", OP_JUMP_IF_ZERO}, {"call", OP_CALL}};

using Numbers = std::map<std::string, uint32_t>;

// Runs over the source twice: the first pass finds where labels and cues lie.
class Assembler {
public:
    explicit Assembler(const std::vector<std::string>& segments) {
        for (const std::string& name : segments) segments_.emplace(name, segments_.size());
    }

    // Code and lines start afresh, while names, cue places and imports stay from the first pass
    // for the second. An instruction must end on its own line, since words_ is replaced with each
    // line.
    void Pass(std::string_view source, bool last) {
        last_ = last;
        code_.Clear();
        lines_.Clear();
        line_ = 0;
        std::istringstream all{std::string(source)};
        for (std::string text; std::getline(all, text);) {
            ++line_;
            words_ = std::istringstream(text.substr(0, text.find(';')));
            // Blank and comment lines get an entry too, with the offset of whatever code comes
            // next, so several lines can share one offset.
            lines_.U32(Here());
            lines_.I32(line_);
            for (std::string word; words_ >> word;)
                if (!Declare(word)) Instruction(word);
        }
        if (cuePlaces_.empty()) Fail("the script has no cue");
    }

    Bytes File(std::string_view listing) const {
        ByteWriter script = Record(listing), w;
        uint32_t names = RECORD_AT + Size(script.Data());
        for (uint32_t word : {MUSIC_SCRIPT_MAGIC, 0u, 1u, FILE_HEADER_BYTES, Size(imports_), names, 0u, RECORD_AT})
            w.U32(word);
        w.Put(script.Data());
        for (const std::string& name : imports_) {
            w.U8(Size(name) + 2);
            w.TextZ(name);
        }
        // The header's seventh word, at byte 24, was 0 until the end of the names was known. One
        // zero word for each import begins there.
        w.Patch32(FILE_HEADER_BYTES - 4, Size(w.Data()));
        w.Zeros(imports_.size() * 4);
        return w.Release();
    }

private:
    static uint32_t Size(const auto& list) { return static_cast<uint32_t>(list.size()); }
    uint32_t Here() const { return Size(code_.Data()); }
    [[noreturn]] void Fail(const std::string& what) const { throw AssemblyFault{line_, what}; }

    std::string Word() {
        std::string word;
        if (!(words_ >> word)) Fail("a word is missing");
        return word;
    }

    // The whole word must be a decimal number within a signed 32-bit range. A negative one comes
    // back as a large value, -1 as 4294967295, so an upper limit refuses it as well.
    uint32_t Number(const std::string& word) const {
        int32_t value = 0;
        auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
        if (error != std::errc() || *end) Fail("\"" + word + "\" is not understood");
        return static_cast<uint32_t>(value);
    }

    uint32_t Find(const Numbers& known, const char* kind) { return Find(known, kind, Word()); }
    // In the first pass an unknown name yields 0, which holds the operand's place for a label
    // further down. In the second it is an error.
    uint32_t Find(const Numbers& known, const char* kind, const std::string& name) const {
        if (known.count(name)) return known.at(name);
        if (last_) Fail("there is no " + std::string(kind) + " \"" + name + "\"");
        return 0;
    }

    // Only the first pass adds names; in the second each is already there and would seem to stand
    // twice.
    void Define(Numbers* known, const std::string& name, uint32_t number) {
        if (!last_ && !known->emplace(name, number).second) Fail("\"" + name + "\" stands twice");
    }

    bool Declare(const std::string& word) {
        if (word.ends_with(':')) {
            Define(&labels_, word.substr(0, word.size() - 1), Here());
        } else if (word == "cue") {
            Define(&cues_, Word(), Size(cues_));
            if (!last_) cuePlaces_.push_back(CODE_AT + Here());
        } else if (word == "handler") {
            handler_ = CODE_AT + Here();
        } else if (word == "word") {
            std::string name = Word();
            uint32_t number = Number(Word());
            if (number >= GLOBAL_WORDS) Fail("there are only 32 words");
            // Kept as a byte offset: word 5 becomes 20, and the last, 31, becomes 124, which still
            // fits a one-byte operand.
            Define(&globals_, name, number * 4);
        } else {
            return false;
        }
        return true;
    }

    void Emit(std::initializer_list<uint32_t> bytes) {
        for (uint32_t byte : bytes) code_.U8(byte);
    }

    void Play(uint32_t segment) {
        code_.U8(OP_SEGMENT_WIDE);
        code_.U16(segment);
    }

    void Choose() {
        constexpr uint32_t HEAD_BYTES = 5, ENTRY_BYTES = 3;
        uint32_t count = Number(Word());
        // The length emitted below must fit a byte: 83 choices make 5 + 83 * 3 = 254, one more
        // would make 257.
        if (count > (255 - HEAD_BYTES) / ENTRY_BYTES) Fail("too many to choose from");
        Emit({OP_CHOOSE, count, 0, ENTRY_BYTES, HEAD_BYTES + count * ENTRY_BYTES});
        std::string name = Word();
        bool inBankOrder = name == "from";
        if (inBankOrder) name = Word();
        for (uint32_t i = 0; i < count; ++i) {
            if (i > 0 && !inBankOrder) name = Word();
            // After "from" the name stays the same and i counts on from it. In a bank of six,
            // three from number 4 would reach 6 and fail.
            uint32_t segment = Find(segments_, "segment", name) + (inBankOrder ? i : 0);
            if (last_ && segment >= segments_.size()) Fail("the bank ends before that many segments");
            Play(segment);
        }
    }

    void Import() {
        std::string name = Word();
        // For a new name the search ends at the list's size, the very index that push_back then
        // gives it. The second pass finds the same numbers again.
        auto number = static_cast<uint32_t>(std::ranges::find(imports_, name) - imports_.begin());
        if (number == imports_.size()) imports_.push_back(name);
        Emit({OP_IMPORT, number});
    }

    void Instruction(const std::string& word) {
        if (PLAIN.count(word)) return Emit({PLAIN.at(word)});
        // A bare name must be declared above its use, or the first pass takes it for a number and
        // fails. After put and address it may come earlier, as Find waits for the second pass.
        if (globals_.count(word)) return Emit({OP_GET_GLOBAL, globals_.at(word)});
        if (word == "put") return Emit({OP_PUT_GLOBAL, Find(globals_, "word")});
        if (word == "address") return Emit({OP_GLOBAL_ADDRESS, Find(globals_, "word"), 0});
        if (word == "goto") return Emit({OP_CUE, Find(cues_, "cue")});
        if (word == "byte") return Emit({Number(Word())});
        if (word == "play") return Play(Find(segments_, "segment"));
        if (word == "choose") return Choose();
        if (word == "import") return Import();
        if (TO_LABEL.count(word)) {
            Emit({TO_LABEL.at(word)});
            // Jumps count from the start of the code, calls from the start of the record: a label
            // at 10 becomes 10 for jump and 82 for call.
            return code_.U32(Find(labels_, "label") + (word == "call" ? CODE_AT : 0));
        }
        uint32_t number = Number(word);
        if (number < 256) return Emit({OP_PUSH_BYTE, number});
        Emit({OP_PUSH_WORD});
        code_.U32(number);
    }

    // The record, the code, the cues, the variables, the lines and the debug record, in this order.
    ByteWriter Record(std::string_view listing) const {
        // Offsets count from the start of the record. Ten bytes of code, one cue, one global and
        // two lines give 82, 86, 134 and 150; the writes below must keep this order and these
        // sizes.
        uint32_t cues = CODE_AT + Here(), variables = cues + Size(cuePlaces_) * 4;
        uint32_t lines = variables + Size(globals_) * VARIABLE_BYTES, debug = lines + Size(lines_.Data());
        ByteWriter w;
        w.Zeros(8);
        w.Text("music", 16);
        for (uint32_t word :
             {GLOBAL_WORDS * 4, LOCAL_BYTES, CODE_AT, cues, Size(cuePlaces_), 0u, 0u, 0u, debug, 0u, handler_, 0u})
            w.U32(word);
        w.Put(code_.Data());
        for (uint32_t place : cuePlaces_) w.U32(place);
        for (const auto& [name, offset] : globals_) {
            w.U32(offset);
            w.Zeros(12);
            w.Text(name, VARIABLE_BYTES - 16);
        }
        w.Put(lines_.Data());
        w.Text(listing, 256);
        for (uint32_t word :
             {VARIABLE_BYTES, 0u, 0u, variables, Size(globals_), 0u, 0u, 0u, 0u, lines, Size(lines_.Data()) / 8})
            w.U32(word);
        return w;
    }

    Numbers segments_, globals_, labels_, cues_;
    std::vector<uint32_t> cuePlaces_;
    std::vector<std::string> imports_;
    uint32_t handler_ = 0;
    ByteWriter code_, lines_;
    std::istringstream words_;   // the rest of the line
    int line_ = 0;
    bool last_ = false;
};

}   // namespace

Bytes make_MusicScript(std::string_view source, const std::vector<std::string>& segments, std::string_view listing) {
    Assembler assembler(segments);
    assembler.Pass(source, /*last=*/false);
    assembler.Pass(source, /*last=*/true);
    return assembler.File(listing);
}
