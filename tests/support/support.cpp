#include "support/support.h"
#include "core/files/pff.h"
#include "core/log/log.h"
#include "support/places.h"
#include "support/shots.h"
#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <iterator>

static std::vector<std::string> problems;

ProblemLog::ProblemLog() {
    problems.clear();
    log_SetSink([](std::string_view line) { problems.emplace_back(line); });
}

ProblemLog::~ProblemLog() { log_SetSink(nullptr); }

const std::vector<std::string>& ProblemLog::Lines() const { return problems; }

bool ProblemLog::Mentions(std::string_view text) const {
    return std::any_of(problems.begin(), problems.end(),
                       [&](const auto& line) { return line.find(text) != line.npos; });
}

void test_UseContent() {
    if (!pff_GetArchive(0)) pff_Open(0, test_BuildPath("content/tarnwatch.pff"));
}

Bytes test_ReadSource(std::string_view path) {
    std::ifstream file(test_SourcePath("content/").append(path), std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

void test_DamagedCopies(const Bytes& good, int cuts, int changes, const std::function<void(const Bytes&)>& load) {
    size_t step = std::max<size_t>(1, good.size() / static_cast<size_t>(std::max(cuts, 1)));
    for (size_t length = 0; length < good.size(); length += step)
        load(Bytes(good.begin(), good.begin() + static_cast<std::ptrdiff_t>(length)));
    if (good.empty()) return;
    uint32_t state = 12345;
    auto next = [&state] { return (state = state * 1664525 + 1013904223) >> 8; };
    static constexpr uint8_t VALUES[] = {0, 1, 0x7F, 0x80, 0xFF};
    for (int i = 0; i < changes; ++i) {
        Bytes copy = good;
        copy[next() % copy.size()] = VALUES[next() % std::size(VALUES)];
        load(copy);
    }
}

void sheet_Put(Picture* sheet, const Picture& cell, int left, int top) {
    for (int y = 0; y < cell.height; ++y)
        std::copy_n(cell.pixels.begin() + y * cell.width, cell.width,
                    sheet->pixels.begin() + (top + y) * sheet->width + left);
}

Strip::Strip(int columns, int rows, int width, int height)
    : picture(columns * width, rows * height), columns_(columns), width_(width), height_(height) {}

void Strip::Add(const Picture& one) {
    Picture cell(width_, height_);
    int right = std::max(one.width - width_, 0) / 2, down = std::max(one.height - height_, 0) / 2;
    for (int y = 0; y < std::min(height_, one.height); ++y)
        std::copy_n(one.pixels.begin() + (down + y) * one.width + right, std::min(width_, one.width),
                    cell.pixels.begin() + y * width_);
    int top = next_ / columns_ * height_;
    if (top < picture.height) sheet_Put(&picture, cell, next_ % columns_ * width_, top);
    ++next_;
}

double MeanDifference(const Picture& a, const Picture& b) {
    if (a.pixels.size() != b.pixels.size()) return 255;
    int64_t sum = 0;
    for (size_t i = 0; i < a.pixels.size(); ++i)
        for (int shift : {0, 8, 16})
            sum +=
                std::abs(static_cast<int>(a.pixels[i] >> shift & 255) - static_cast<int>(b.pixels[i] >> shift & 255));
    return static_cast<double>(sum) / static_cast<double>(a.pixels.size() * 3);
}
