/*
 * Splits a script into lines of words, links each block to its "end" and runs the result, handing
 * statements it does not know to a callback. The constructor does the splitting and linking; Run
 * then walks the lines and handles "let", "if" and "repeat" itself. The callback takes words in
 * order through a Words cursor, where a number may be an expression that Reckoner works out. Names
 * live on one stack in Script: the latest wins, and RunBlock drops those added inside it. Words
 * left untaken are an error.
 */
#include "script.h"
#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdarg>
#include <cstdlib>
#include <cstring>
#include <numbers>

static std::vector<std::string> Split(const std::string& line) {
    std::vector<std::string> words;
    for (size_t at = 0; (at = line.find_first_not_of(" \t", at)) != line.npos && line[at] != ';';) {
        bool quoted = line[at] == '"';
        size_t end = std::min(line.size(), quoted ? line.find('"', at + 1) : line.find_first_of(" \t;", at));
        words.push_back(line.substr(at + quoted, end - at - quoted));
        at = end + quoted;
        if (at >= line.size()) break;
    }
    return words;
}

Script::Script(const MakeSource& from, std::set<std::string> blocks) : source(from) {
    blocks.insert({"repeat", "if"});
    std::vector<size_t> open;
    int number = 0;
    for (const std::string& text : make_ReadLines(source)) {
        ++number;
        std::vector<std::string> words = Split(text);
        if (words.empty()) continue;
        // The index this line will have once it is stored below, so it must be noted before the
        // push_back.
        if (blocks.count(words[0])) open.push_back(lines_.size());
        if (words[0] == "end") {
            if (open.empty()) make_Fail(source, number, "an \"end\" too many");
            lines_[open.back()].end = lines_.size();
            open.pop_back();
        }
        lines_.push_back({number, std::move(words), 0});
    }
    if (!open.empty())
        make_Fail(source, lines_[open.back()].number, "\"%s\" has no end", lines_[open.back()].words[0].c_str());
}

void Script::Set(const std::string& name, float value) { names_.emplace_back(name, value); }

void Script::Run(const Statement& statement) { RunLines(0, lines_.size(), statement); }

// Takes an index into lines_, not a line number of the file. The caller decides how often the
// block runs, as RunLines steps past the body either way.
void Script::RunBlock(size_t line, const Statement& statement) {
    size_t names = names_.size();
    RunLines(line + 1, lines_[line].end, statement);
    names_.resize(names);
}

void Script::RunLines(size_t from, size_t to, const Statement& statement) {
    // Jumps past a block's "end"; plain lines have an end of 0 and move on by one.
    for (size_t i = from; i < to; i = std::max(i, lines_[i].end) + 1) {
        Words line(*this, i, lines_[i].words);
        const std::string& what = lines_[i].words[0];
        if (what == "let") {
            std::string name = line.Name();
            // Reckoned before the name is added, so "let x x+1" builds on the earlier x.
            Set(name, line.Number());
        } else if (what == "if") {
            // RunLines and not RunBlock: names set inside an "if" live on after it.
            if (line.Number() != 0) RunLines(i + 1, lines_[i].end, statement);
        } else if (what == "repeat") {
            std::string name = line.Name();
            int count = static_cast<int>(line.Number());
            uint32_t turns = turns_;
            for (int k = 0; k < count; ++k) {
                // Gives each turn its own chances, nested ones too. Counting from 0, turn 1 of an
                // outer loop has 2, and turn 2 of a loop within it 2 * 31 + 3 = 65.
                turns_ = turns * 31 + static_cast<uint32_t>(k) + 1;
                Set(name, static_cast<float>(k));
                RunBlock(i, statement);
                // RunBlock has cut the stack back to the counter, so this removes just that.
                names_.pop_back();
            }
            turns_ = turns;
        } else {
            statement(what, line);
        }
        if (line.More()) line.Fail("\"%s\" is not understood here", line.words_[line.next_].c_str());
    }
}

void Words::Fail(const char* format, ...) const {
    char text[512];
    va_list args;
    va_start(args, format);
    std::vsnprintf(text, sizeof text, format, args);
    va_end(args);
    // Passed through %s, as the text may hold percent signs from the script.
    make_Fail(script_.source, script_.lines_[line_].number, "%s", text);
}

std::string Words::Name() {
    if (!More()) Fail("\"%s\" needs more words", words_[0].c_str());
    return words_[next_++];
}

bool Words::Take(std::string_view word) {
    bool is = More() && words_[next_] == word;
    next_ += is;
    return is;
}

// Only looks and takes nothing, so a statement can have optional numbers. Unless a name says
// otherwise, a bare "sin" is a word and "sin(30)" a number.
bool Words::NumberFollows() const {
    if (!More()) return false;
    const std::string& word = words_[next_];
    if (std::isdigit(static_cast<unsigned char>(word[0])) || std::strchr("-.(~", word[0])) return true;
    std::string name = word.substr(0, word.find_first_of("+-*/~("));
    for (auto& known : script_.names_)
        if (known.first == name) return true;
    return name.size() < word.size() && (name == "sin" || name == "cos");
}

float Words::Number() {
    if (!More()) Fail("\"%s\" needs more numbers", words_[0].c_str());
    float first = script_.Reckon(*this, words_[next_++]);
    // On an "if" line a comparison may follow, giving 1 or 0: "if k > 2" with k at 3 gives 1.
    if (words_[0] != "if" || !More()) return first;
    std::string how = Name();
    float second = script_.Reckon(*this, Name());
    return how == "<" ? first < second : how == ">" ? first > second : first == second;
}

Vec3 Words::Point() {
    float x = Number(), y = Number();
    return {x, y, Number()};
}

namespace {

// Sum calls Product and Product calls Factor, so * and / bind tighter: "2+3*4" is 14. "~" spreads
// a value by chance: "10~2" lies between 8 and 12.
struct Reckoner {
    const Words& line;
    const std::string& text;
    const std::vector<std::pair<std::string, float>>& names;
    uint32_t seed;
    size_t at = 0;

    bool Take(char c) {
        bool is = at < text.size() && text[at] == c;
        at += is;
        return is;
    }
    float Chance() {   // -1 to 1
        uint32_t h = (seed + static_cast<uint32_t>(at)) * 0x9e3779b1u;
        h ^= h >> 15, h *= 0x85ebca6bu, h ^= h >> 13, h *= 0xc2b2ae35u, h ^= h >> 16;
        return static_cast<float>(h >> 8) / 8388608 - 1;
    }
    float Sum() {
        float sum = Product();
        for (;;)
            if (Take('+'))
                sum += Product();
            else if (Take('-'))
                sum -= Product();
            else if (Take('~'))
                sum += Product() * Chance();
            else
                return sum;
    }
    float Product() {
        float product = Factor();
        for (;;)
            if (Take('*'))
                product *= Factor();
            else if (Take('/'))
                product /= Factor();
            else
                return product;
    }
    float Factor() {
        if (Take('-')) return -Factor();
        if (Take('~')) return Factor() * Chance();
        if (Take('(')) {
            float sum = Sum();
            if (!Take(')')) line.Fail("\"%s\" lacks a )", text.c_str());
            return sum;
        }
        if (at < text.size() && (std::isdigit(static_cast<unsigned char>(text[at])) || text[at] == '.')) {
            const char* begin = text.c_str() + at;
            char* end;
            float value = std::strtof(begin, &end);
            at += static_cast<size_t>(std::max<ptrdiff_t>(end - begin, 1));
            return value;
        }
        std::string name = text.substr(at, text.find_first_of("+-*/~()", at) - at);
        at += name.size();
        if (name == "sin" || name == "cos") {
            // In degrees, and of the next factor alone: "sin(30)*2" is about 1.
            float angle = Factor() * std::numbers::pi_v<float> / 180;
            return name == "sin" ? std::sin(angle) : std::cos(angle);
        }
        for (size_t i = names.size(); i-- > 0;)
            if (names[i].first == name) return names[i].second;
        // Nothing is returned after this, so Fail must not return.
        line.Fail("\"%s\" is not a number", text.c_str());
    }
};

}   // namespace

float Script::Reckon(const Words& line, const std::string& text) {
    // The same word in the same turn of its loops gets the same chances in each run; moving its
    // line to another number changes them.
    uint32_t seed = static_cast<uint32_t>(lines_[line.Line()].number) * 7919 + static_cast<uint32_t>(line.next_) * 131 +
                    turns_ * 65537;
    Reckoner reckoner{line, text, names_, seed};
    float value = reckoner.Sum();
    if (reckoner.at != text.size()) line.Fail("\"%s\" is not a number", text.c_str());
    return value;
}
