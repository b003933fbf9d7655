// What tests of several modules share.
#pragma once
#include "core/bytes/bytes.h"
#include <functional>
#include <string>
#include <string_view>
#include <vector>

// Opens the starter content's archive, as start-up does.
void test_UseContent();

// A readable source file of content/, whole.
Bytes test_ReadSource(std::string_view path);

// Hands the loader damaged copies of a good file: cut off at every length (at most `cuts` of them, spread evenly),
// then with single bytes changed (`changes` of them, the same ones in every run).
void test_DamagedCopies(const Bytes& good, int cuts, int changes, const std::function<void(const Bytes&)>& load);

// Collects the lines of log_Problem while it lives, instead of printing them.
class ProblemLog {
public:
    ProblemLog();
    ~ProblemLog();
    const std::vector<std::string>& Lines() const;
    bool Mentions(std::string_view text) const;
};
