// The language of lines that the sources of models, textures and animations are written in:
//
//     box 0 -w/2 0  1.2 w/2 0.4      a word that says what, then words and numbers
//     ; a comment
//     let w 4.2                      a name for a number, until its block ends (an "if" is no block for this)
//     repeat i 5 ... end             i counts from 0
//     if level < 2 ... end           also >
//
// Numbers can be reckoned with: + - * / ( ), sin(degrees) and cos(degrees), without blanks inside. 1.2~0.1 is 1.2, off
// by up to 0.1 by chance, but the same in every build.
#pragma once
#include "core/math/floatmath.h"
#include "maker.h"
#include <functional>
#include <set>

class Script;

// One line, read from left to right. What is missing or wrong fails the build with the line's number.
class Words {
public:
    bool More() const { return next_ < words_.size(); }
    bool NumberFollows() const;
    std::string Name();
    float Number();
    float Number(float otherwise) { return NumberFollows() ? Number() : otherwise; }
    Vec3 Point();
    bool Take(std::string_view word);       // steps over the next word if it is this one
    size_t Line() const { return line_; }   // its index in the script
    [[noreturn, gnu::format(printf, 2, 3)]] void Fail(const char* format, ...) const;

private:
    friend class Script;
    Words(Script& script, size_t line, const std::vector<std::string>& words)
        : script_(script), line_(line), words_(words) {}
    Script& script_;
    size_t line_, next_ = 1;
    const std::vector<std::string>& words_;
};

class Script {
public:
    // `blocks` are the words that open a block, besides repeat and if.
    Script(const MakeSource& source, std::set<std::string> blocks);

    using Statement = std::function<void(const std::string& what, Words& line)>;
    void Run(const Statement& statement);                     // the whole source
    void RunBlock(size_t line, const Statement& statement);   // what stands between this line and its end
    void Set(const std::string& name, float value);           // a name that every line can use

    const MakeSource& source;

private:
    friend class Words;
    struct Line {
        int number;
        std::vector<std::string> words;
        size_t end;   // of its block
    };
    void RunLines(size_t from, size_t to, const Statement& statement);
    float Reckon(const Words& line, const std::string& text);

    std::vector<Line> lines_;
    std::vector<std::pair<std::string, float>> names_;
    uint32_t turns_ = 0;   // of the loops that run, for chance
};
