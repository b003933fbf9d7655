#include "worldrender/particles/defs/values.h"
#include "core/text/ascii.h"
#include "core/text/names.h"
#include <algorithm>
#include <climits>
#include <cmath>
#include <cstdlib>

// "key" and "key =" read as one empty value: the first three places of a line always exist.
static constexpr int PLACES_OF_EVERY_LINE = 3;

static bool Contains(std::string_view text, std::string_view part) { return text.find(part) != text.npos; }

std::optional<std::string> LineValues::Next() {
    while (!ended_ && next_ < std::max(line_.count, PLACES_OF_EVERY_LINE)) {
        std::string value = line_.token[static_cast<size_t>(next_++)];
        if (value == "=" || value == "," || value == ";") continue;
        ended_ = std::erase(value, ';') > 0;
        if (std::erase(value, ',') + std::erase(value, '=') > 0) ended_ = false;
        return value;
    }
    return std::nullopt;
}

bool LineValues::ReadText(std::string* text, size_t longest) {
    std::optional<std::string> value = Next();
    if (!value) return false;
    if (value->size() > longest) fault = "a name is too long, and is cut";
    *text = value->substr(0, longest);
    return true;
}

bool LineValues::Read(int* value) {
    std::optional<std::string> text = Next();
    if (text)
        *value = static_cast<int>(std::clamp<long long>(std::strtoll(text->c_str(), nullptr, 10), INT_MIN, INT_MAX));
    return text.has_value();
}

void LineValues::Read(float* value) {
    std::optional<std::string> text = Next();
    if (!text) return;
    *value = std::strtof(text->c_str(), nullptr);
    if (std::isfinite(*value)) return;
    *value = 0;
    fault = "a number is not finite, and counts as 0";
}

void LineValues::Read(Vec3* value) {
    for (float* component : {&value->x, &value->y, &value->z}) Read(component);
}

// `grow reverse` adds to the modifiers that the function has; `"grow reverse"` replaces them.
void LineValues::Read(ParticleFunc* func) {
    if (!ReadText(&func->table, PTL_NAME_LENGTH)) return;
    if (size_t blank = func->table.find(' '); blank != std::string::npos) {
        std::string rest = func->table.substr(blank);
        func->table.resize(blank);
        func->modifiers = 0;
        if (Contains(rest, "reverse")) func->modifiers |= CURVE_REVERSE;
        if (Contains(rest, "invert")) func->modifiers |= CURVE_INVERT;
    }
    while (std::optional<std::string> word = Next()) {
        if (name_Same(*word, "reverse")) func->modifiers |= CURVE_REVERSE;
        if (name_Same(*word, "invert") || name_Same(*word, "inverse")) func->modifiers |= CURVE_INVERT;
    }
}

// The list ends at the first word that is no keyword in any case; only those in capitals count, each with the
// keywords that it contains.
uint32_t LineValues::ReadKeywords(std::span<const ParticleKeyword> words) {
    uint32_t bits = 0;
    while (std::optional<std::string> value = Next()) {
        if (std::ranges::none_of(words, [&](const ParticleKeyword& word) { return name_Same(word.name, *value); }))
            break;
        for (const ParticleKeyword& word : words)
            if (Contains(*value, word.name)) bits |= word.bit;
    }
    return bits;
}

ParticleBlend LineValues::ReadBlend() {
    std::string value = Next().value_or("");
    // Long names before the short ones that they contain.
    for (ParticleBlend mode :
         {PTL_ADDITIVE, PTL_BLEND, PTL_PREMULT, PTL_BUMPADD, PTL_BUMP, PTL_MOD2X, PTL_MOD, PTL_DISTORT})
        if (Contains(value, PTL_BLEND_NAMES[mode])) return mode;
    return PTL_BLEND;
}
