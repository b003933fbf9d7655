// What a hostile program sends: bodies that are empty, cut, random or huge. Many of their bytes are small or name a
// pool, so that slots, handles and counts mean something. Some are full of the name of a file that is not the game's.
#pragma once
#include "core/bytes/bytes.h"
#include <random>
#include <string_view>

inline constexpr std::string_view FOREIGN_FILE = "../bait/file.wav";

inline Bytes MakeRubbish(std::mt19937* random, size_t most) {
    static constexpr size_t LENGTHS[] = {0, 1, 2, 4, 9, 24, 45, 60, 200, 1000, 5000};
    auto draw = [random](size_t count) { return static_cast<size_t>((*random)()) % count; };
    Bytes body(std::min(LENGTHS[draw(std::size(LENGTHS))], most));
    for (uint8_t& byte : body) {
        size_t small = draw(4);
        byte = static_cast<uint8_t>(draw(2) ? (*random)() : draw(4) ? small : small << 4);
    }
    if (body.size() > 2 && draw(2)) body[0] = static_cast<uint8_t>(draw(160)), body[1] = 0;   // a number of 2 bytes
    if (draw(3)) return body;
    for (size_t at = draw(12), i = 0; at < body.size(); ++at, i = (i + 1) % (FOREIGN_FILE.size() + 1))
        body[at] = i < FOREIGN_FILE.size() ? static_cast<uint8_t>(FOREIGN_FILE[i]) : 0;
    return body;
}
