// The scripts' source text, cut into tokens: words (in capitals), texts (with their opening quote) and operators.
#pragma once
#include "missions/wac/program.h"

struct OperatorRow {
    const char* spelling;
    WacOperator number;
    int precedence;   // a higher one binds tighter
};
const OperatorRow* wac_FindOperator(std::string_view token);   // null: it joins nothing

class TokenReader {
public:
    explicit TokenReader(std::string_view source);

    // `signedNumbers`: a "-" begins a number, because a value must come.
    bool Next(bool signedNumbers, std::string* token);   // false at the end
    // What comes next, when that is an operator's sign and not a comment; else "".
    std::string_view PeekOperator(bool signedNumbers) const;
    void SkipOperator(std::string_view sign);   // one that was peeked

    int Line() const { return line_; }

private:
    size_t SkipBlanks(size_t at) const;
    void SkipToToken();
    std::string_view OperatorAt(size_t at, bool signedNumbers) const;

    std::string text_;
    size_t at_ = 0;
    int line_ = 1;
};
