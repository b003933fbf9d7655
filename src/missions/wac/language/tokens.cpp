/*
 * Cuts a script's text into tokens for the compiler and tells how tightly an operator binds. The
 * reader walks forward through its own copy of the text, in which line ends have been made
 * uniform, and counts lines as it skips blanks and comments. Next takes a token, while
 * PeekOperator looks at a following sign without moving; SkipOperator then passes over that sign
 * if it shouldn't come as a token.
 */
#include "missions/wac/language/tokens.h"
#include <algorithm>

static constexpr size_t TOKEN_MOST = 64;
static constexpr char LINE_END = '\r';

static constexpr OperatorRow OPERATORS[] = {
    {"AND", JOIN_AND, 1},      {"&&", JOIN_AND, 1},       {"OR", JOIN_OR, 1},      {"||", JOIN_OR, 1},
    {"+", JOIN_ADD, 3},        {"-", JOIN_SUBTRACT, 3},   {"*", JOIN_MULTIPLY, 4}, {"/", JOIN_DIVIDE, 4},
    {"%", JOIN_REMAINDER, 4},  {"^", JOIN_POWER, 5},      {"==", JOIN_EQUAL, 2},   {"!=", JOIN_NOT_EQUAL, 2},
    {"<>", JOIN_NOT_EQUAL, 2}, {"~=", JOIN_NOT_EQUAL, 2}, {"<", JOIN_LESS, 2},     {">", JOIN_GREATER, 2},
    {"<=", JOIN_AT_MOST, 2},   {">=", JOIN_AT_LEAST, 2},
};

const OperatorRow* wac_FindOperator(std::string_view token) {
    for (const OperatorRow& row : OPERATORS)
        if (token == row.spelling) return &row;
    return nullptr;
}

static bool IsBlank(char c) { return static_cast<uint8_t>(c) <= ' ' || c == ','; }
static bool IsSign(char c) { return std::string_view("{}()[]+-*/|&^%<>=!~").find(c) != std::string_view::npos; }

// Lines may end in CR, LF or both; from here on in CR.
TokenReader::TokenReader(std::string_view source) : text_(source) {
    // Compares with source, not text_: of two LFs in a row the first is a CR by now, and the
    // second would pass for its other half.
    for (size_t i = 0; i < text_.size(); ++i)
        if (text_[i] == '\n') text_[i] = i && source[i - 1] == '\r' ? ' ' : LINE_END;
}

size_t TokenReader::SkipBlanks(size_t at) const {
    while (at < text_.size() && IsBlank(text_[at])) ++at;
    return at;
}

void TokenReader::SkipToToken() {
    while (true) {
        size_t next = SkipBlanks(at_);
        line_ += static_cast<int>(std::count(text_.data() + at_, text_.data() + next, LINE_END));
        at_ = next;
        std::string_view rest = std::string_view(text_).substr(at_);
        if (!rest.starts_with(';') && !rest.starts_with("//")) return;
        // Stops on the line end itself, so that the next round counts it.
        at_ = std::min(text_.find(LINE_END, at_), text_.size());
    }
}

std::string_view TokenReader::OperatorAt(size_t at, bool signedNumbers) const {
    static constexpr std::string_view PAIRS[] = {"<=", ">=", "<>", "!=", "~=", "==", "&&", "||"};
    std::string_view rest = std::string_view(text_).substr(at);
    // A "-" that begins a number is left for Next, which reads "-5" as one word.
    if (rest.empty() || !IsSign(rest[0]) || (rest[0] == '-' && signedNumbers)) return {};
    bool isPair = std::find(std::begin(PAIRS), std::end(PAIRS), rest.substr(0, 2)) != std::end(PAIRS);
    return rest.substr(0, isPair ? 2 : 1);
}

bool TokenReader::Next(bool signedNumbers, std::string* token) {
    SkipToToken();
    token->clear();
    if (at_ == text_.size()) return false;
    size_t start = at_;
    if (text_[at_] == '"') {
        auto isInside = [](char c) { return c != '"' && static_cast<uint8_t>(c) >= ' '; };
        // A quote, a control character such as a line end, or the length limit ends the text; the
        // opening quote counts towards the 64.
        for (++at_; at_ < text_.size() && at_ - start < TOKEN_MOST && isInside(text_[at_]);) ++at_;
        *token = text_.substr(start, at_ - start);
        if (at_ < text_.size() && text_[at_] == '"') ++at_;
        return true;
    }
    if (std::string_view sign = OperatorAt(at_, signedNumbers); !sign.empty()) {
        *token = sign;
        at_ += sign.size();
        return true;
    }
    auto isInside = [](char c) { return !IsBlank(c) && c != ';' && !IsSign(c); };
    // The first character is taken untested, as it may be the "-" of a number.
    for (++at_; at_ < text_.size() && at_ - start < TOKEN_MOST && isInside(text_[at_]);) ++at_;
    *token = text_.substr(start, at_ - start);
    for (char& c : *token)
        if (static_cast<uint8_t>(c) >= 'a') c = static_cast<char>(c - 0x20);
    return true;
}

std::string_view TokenReader::PeekOperator(bool signedNumbers) const {
    size_t at = SkipBlanks(at_);
    return text_.compare(at, 2, "//") == 0 ? std::string_view() : OperatorAt(at, signedNumbers);
}

void TokenReader::SkipOperator(std::string_view sign) {
    // The blanks before the sign may hold line ends, which have to be counted.
    SkipToToken();
    at_ += sign.size();
}
