#include "menu/core/pages/style.h"
#include "core/text/names.h"
#include <algorithm>

static constexpr size_t NONE = std::string_view::npos;
static constexpr std::string_view UTF8_MARK = "\xEF\xBB\xBF";
static constexpr std::string_view BLANKS = " \t\r\n\v\f";
static constexpr std::string_view NAME_ENDS = " \t\r\n\v\f\\/%<>#";
static constexpr std::string_view REFERENCE_ENDS = NAME_ENDS.substr(0, NAME_ENDS.size() - 1);

namespace {

// Takes definitions off the front of a text, and keeps track of the conditional blocks.
class StyleReader {
public:
    explicit StyleReader(std::string_view text) : rest_(text) { Take(UTF8_MARK); }

    // To the next name. False: the text has ended.
    bool FindDefinition() {
        for (;;) {
            if (IsSkipping()) SkipTo(rest_.find('#'));
            SkipAnyOf(" \t\r\n\v\f\\");
            if (rest_.empty()) return false;
            if (TakeDirective()) continue;
            if (IsSkipping())
                SkipTo(1);
            else if (rest_.starts_with("//"))
                SkipTo(rest_.find('\n'));
            else
                return true;
        }
    }

    // Empty for a malformed one.
    std::string_view TakeName() {
        size_t end = rest_.find_first_of(NAME_ENDS);
        bool wellEnded = end != NONE && (rest_[end] == ' ' || rest_[end] == '\t' || rest_[end] == '\\');
        return wellEnded ? SkipTo(end) : "";
    }

    std::string TakeValue() {
        std::string value;
        do {
            SkipToValue();
        } while (TakeValueLine(&value));
        return value;
    }

    size_t Left() const { return rest_.size(); }

private:
    std::string_view SkipTo(size_t position) {
        std::string_view skipped = rest_.substr(0, position);
        rest_.remove_prefix(skipped.size());
        return skipped;
    }
    void SkipAnyOf(std::string_view characters) { SkipTo(rest_.find_first_not_of(characters)); }
    bool Take(std::string_view text) { return rest_.starts_with(text) && !SkipTo(text.size()).empty(); }

    bool IsSkipping() const { return skipped_depth_ > 0; }

    bool TakeDirective() {
        if (Take("#if")) {
            SkipAnyOf(" \t");
            if (IsSkipping() || rest_.starts_with('0')) ++skipped_depth_;
            if (!rest_.empty() && BLANKS.find(rest_[0]) == NONE) SkipTo(1);
        } else if (Take("#else")) {
            if (skipped_depth_ <= 1) skipped_depth_ = 1 - skipped_depth_;
        } else if (Take("#endif")) {
            if (IsSkipping()) --skipped_depth_;
        } else {
            return false;
        }
        return true;
    }

    // Directives may stand between the lines of a value. Any other "#" belongs to it.
    void SkipToValue() {
        for (;;) {
            if (IsSkipping()) SkipTo(rest_.find('#'));
            SkipAnyOf(BLANKS);
            if (TakeDirective()) continue;
            if (!IsSkipping() || rest_.empty()) return;
            SkipTo(1);
        }
    }

    // True: it ended in a single backslash, so the value goes on.
    bool TakeValueLine(std::string* value) {
        const size_t before = value->size();
        while (!rest_.empty() && rest_[0] != '\r' && rest_[0] != '\n' && !rest_.starts_with("//")) {
            if (rest_.starts_with("\\\\"))
                *value += SkipTo(2);
            else if (Take("\\"))
                return true;
            else
                *value += SkipTo(1);
        }
        while (value->size() > before && BLANKS.find(value->back()) != NONE) value->pop_back();
        return false;
    }

    std::string_view rest_;
    int skipped_depth_ = 0;   // open blocks from the outermost skipped one on
};

}   // namespace

const std::string* MenuStyle::Find(std::string_view name) const {
    for (const MenuStyleString& string : strings_)
        if (name_Same(string.name, name)) return &string.value;
    return nullptr;
}

int MenuStyle::Parse(std::string_view text) {
    text = text.substr(0, text.find('\0'));
    StyleReader reader(text);
    while (reader.FindDefinition()) {
        std::string_view name = reader.TakeName();
        if (name.empty()) {
            std::string_view read = text.substr(0, text.size() - reader.Left());
            return 1 + static_cast<int>(std::count(read.begin(), read.end(), '\n'));
        }
        auto known = std::find_if(strings_.begin(), strings_.end(),
                                  [&](const MenuStyleString& string) { return name_Same(string.name, name); });
        if (known == strings_.end()) known = strings_.insert(known, {std::string(name), ""});
        known->value = reader.TakeValue();
    }
    return 0;
}

// With both tags; all the rest when it has no end.
static size_t RawBlockLength(std::string_view text) {
    constexpr std::string_view END_TAG = "</RAW_TEXT";
    for (size_t at = text.find('<', 1); at != NONE; at = text.find('<', at + 1))
        if (name_Begins(text.substr(at), END_TAG)) return at + END_TAG.size() + 1;
    return text.size();
}

// With both percent signs; 0 when the text does not begin with one.
static size_t ReferenceLength(std::string_view text) {
    size_t end = text.starts_with('%') ? text.find_first_of(REFERENCE_ENDS, 1) : NONE;
    return end != NONE && end > 1 && text[end] == '%' ? end + 1 : 0;
}

// The byte-order mark of a UTF-8 page stays, so that its letters are still read as such. UTF-16 pages are left alone.
bool MenuStyle::Substitute(std::string* page, size_t mostBytes) const {
    if (strings_.empty() || page->starts_with('\xFE') || page->starts_with('\xFF')) return true;
    std::string result;
    result.reserve(page->size());
    for (std::string_view rest = *page; !rest.empty();) {
        size_t length = ReferenceLength(rest);
        const std::string* value = length ? Find(rest.substr(1, length - 2)) : nullptr;
        if (length == 0) length = name_Begins(rest, "<RAW_TEXT") ? RawBlockLength(rest) : rest.find_first_of("%<", 1);
        std::string_view piece = rest.substr(0, length);
        result += value ? std::string_view(*value) : piece;
        if (result.size() > mostBytes) return false;
        rest.remove_prefix(piece.size());
    }
    *page = std::move(result);
    return true;
}
