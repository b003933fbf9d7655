/*
 * Reads mark-up in one forward pass into a tree of elements. mnu_ParseMarkup picks the encoding by
 * the first bytes, converts to UTF-16 and calls mnu_ParseMarkupWide, which runs a MarkupReader
 * over the text. The reader's methods share one cursor, at_, and a few node pointers that say
 * where the next element, text or attribute belongs. The first failure ends the pass, and the
 * caller gets an empty tree with the fault and its line.
 */
#include "core/markup.h"
#include "core/log/log.h"
#include "platform/files/textcode.h"
#include <algorithm>
#include <cstdlib>

static constexpr size_t NONE = std::u16string_view::npos;

static bool IsBlank(char16_t c) {
    return c == ' ' || (c >= 9 && c <= 13) || c == 0x85 || c == 0xA0 || c == 0x1680 || (c >= 0x2000 && c <= 0x200A) ||
           c == 0x2028 || c == 0x2029 || c == 0x202F || c == 0x205F || c == 0x3000;
}

static char16_t Lower(char16_t c) { return c >= 'A' && c <= 'Z' ? static_cast<char16_t>(c + 32) : c; }

bool markup_SameName(std::u16string_view name, std::string_view ascii) {
    // The byte goes through uint8_t so that one above 0x7F is not sign-extended into a different
    // character. Only A to Z are folded; other letters must match exactly.
    return std::equal(name.begin(), name.end(), ascii.begin(), ascii.end(),
                      [](char16_t a, char b) { return Lower(a) == Lower(static_cast<uint8_t>(b)); });
}

const MarkupNode* markup_FindChild(const MarkupNode* node, std::string_view name) {
    const MarkupNode* child = node->firstChild;
    while (child && !markup_SameName(child->name, name)) child = child->next;
    return child;
}

// The first seven are taken in any letter case.
struct Entity {
    const char* name;
    char16_t character;
};
// Counts the leading rows of ENTITIES, so a row added among them must raise it. The later rows
// need exact case, since "&Agrave;" and "&agrave;" are different characters.
static constexpr int ANY_CASE = 7;
static constexpr Entity ENTITIES[] = {
    {"&quot;", 0x22},   {"&amp;", 0x26},    {"&lt;", 0x3C},     {"&gt;", 0x3E},     {"&copy;", 0xA9},
    {"&reg;", 0xAE},    {"&nbsp;", 0x20},   {"&Agrave;", 0xC0}, {"&Aacute;", 0xC1}, {"&Acirc;", 0xC2},
    {"&Atilde;", 0xC3}, {"&Auml;", 0xC4},   {"&Aring;", 0xC5},  {"&AElig;", 0xC6},  {"&Ccedil;", 0xC7},
    {"&Egrave;", 0xC8}, {"&Eacute;", 0xC9}, {"&Ecirc;", 0xCA},  {"&Euml;", 0xCB},   {"&ETH;", 0xD0},
    {"&Igrave;", 0xCC}, {"&Iacute;", 0xCD}, {"&Icirc;", 0xCE},  {"&Iuml;", 0xCF},   {"&Ntilde;", 0xD1},
    {"&Ograve;", 0xD2}, {"&Oacute;", 0xD3}, {"&Ocirc;", 0xD4},  {"&Otilde;", 0xD5}, {"&Ouml;", 0xD6},
    {"&Oslash;", 0xD8}, {"&Ugrave;", 0xD9}, {"&Uacute;", 0xDA}, {"&Ucirc;", 0xDB},  {"&Uuml;", 0xDC},
    {"&Yacute;", 0xDD}, {"&THORN;", 0xDE},  {"&szlig;", 0xDF},  {"&agrave;", 0xE0}, {"&aacute;", 0xE1},
    {"&acirc;", 0xE2},  {"&atilde;", 0xE3}, {"&auml;", 0xE4},   {"&aring;", 0xE5},  {"&aelig;", 0xE6},
    {"&ccedil;", 0xE7}, {"&egrave;", 0xE8}, {"&eacute;", 0xE9}, {"&ecirc;", 0xEA},  {"&euml;", 0xEB},
    {"&eth;", 0xF0},    {"&igrave;", 0xEC}, {"&iacute;", 0xED}, {"&icirc;", 0xEE},  {"&iuml;", 0xEF},
    {"&ntilde;", 0xF1}, {"&ograve;", 0xF2}, {"&oacute;", 0xF3}, {"&ocirc;", 0xF4},  {"&otilde;", 0xF5},
    {"&ouml;", 0xF6},   {"&oslash;", 0xF8}, {"&ugrave;", 0xF9}, {"&uacute;", 0xFA}, {"&ucirc;", 0xFB},
    {"&uuml;", 0xFC},   {"&yacute;", 0xFD}, {"&yuml;", 0xFF},   {"&thorn;", 0xFE},  {"&raquo;", 0xBB},
    {"&laquo;", 0xAB},
};

class MarkupReader {
public:
    MarkupReader(std::u16string_view text, MarkupTree* tree) : text_(text), tree_(tree) {}

    bool Read() {
        while (at_ < text_.size()) {
            char16_t c = text_[at_];
            // Counted before the piece is read, so a fault found far into a long tag is reported
            // at the line where the tag begins.
            CountLines();
            if (c == '<') {
                if (!ReadTag()) return false;
            } else if (c == '&') {
                if (!current_) return Fail("text outside every element");
                if (char16_t character = ReadEntity()) AddText({&character, 1});
            } else if (current_) {
                size_t end = std::min(text_.find_first_of(u"<&", at_), text_.size());
                AddText(text_.substr(at_, end - at_));
                at_ = end;
            } else if (IsBlank(c)) {
                ++at_;
            } else {
                return Fail("text outside every element");
            }
        }
        return true;
    }

    const char* Fault() const { return fault_; }
    int Line() const { return line_; }   // on which the tag or text that is being read begins

private:
    bool Fail(const char* fault) {
        fault_ = fault;
        return false;
    }
    void CountLines() {
        for (; counted_ < at_; ++counted_) line_ += text_[counted_] == '\n';
    }
    bool AtEnd() const { return at_ >= text_.size(); }
    template <typename Stop> std::u16string_view TakeUntil(Stop stop) {
        size_t begin = at_;
        while (!AtEnd() && !stop(text_[at_])) ++at_;
        return text_.substr(begin, at_ - begin);
    }
    static bool EndsName(char16_t c) { return IsBlank(c) || c == '>'; }

    // A few packed bytes can hold millions of them.
    bool CountPart() {
        if (++parts_ <= MARKUP_MOST_PARTS) return true;
        log_Problem("A mark-up text has more than %zu elements and attributes", MARKUP_MOST_PARTS);
        return Fail("too many elements and attributes");
    }

    void AddText(std::u16string_view text) {
        current_->value += text;
        current_->hasValue = true;
    }

    // A deque does not move its elements when it grows at the end, so the node pointers stay good.
    // The node is hung after the last top-level element, as the root, as the first child of
    // current_, or after lastChild_. It then becomes current_ itself, with no children yet.
    void AddNode(std::u16string_view name) {
        MarkupNode* node = &tree_->nodes.emplace_back();
        node->name = name;
        node->line = line_;
        node->parent = current_;
        if (lastTop_ && !current_)
            lastTop_->next = node;
        else if (!current_)
            tree_->root = node;
        else if (!current_->firstChild)
            current_->firstChild = node;
        else
            lastChild_->next = node;
        if (!current_) lastTop_ = node;
        current_ = created_ = node;
        lastChild_ = nullptr;
    }

    // The closed element becomes lastChild_, after which AddNode hangs the next sibling. created_
    // is left alone: when b is closed inside a, an attribute written in the end tag of a still
    // goes to b.
    void CloseElement() {
        current_->hasValue = true;
        lastChild_ = current_;
        current_ = current_->parent;
    }

    bool ReadTag() {
        ++at_;
        TakeUntil([](char16_t c) { return !IsBlank(c); });
        std::u16string_view name = TakeUntil(EndsName);
        // fault_ still holds its starting text, "a tag without an end", so this return needs no
        // Fail.
        if (AtEnd()) return false;
        if (name.starts_with(u"/")) {
            if (!current_) return Fail("an end tag without an open element");
            CloseElement();
        } else if (name.starts_with(u"!--")) {
            size_t end = text_.find(u"-->", at_);
            if (end == NONE) return Fail("a comment without an end");
            // Leaves at_ on the ">" that ends the comment, for ReadAttributes to step over.
            at_ = end + 2;
        } else if (name.starts_with(u"RAW_TEXT")) {
            if (!current_) return Fail("RAW_TEXT outside every element");
            // at_ + 1 steps over the ">" of the start tag. No node is made: the text goes to the
            // current element, with any "&" in it left undecoded.
            size_t begin = at_ + 1, end = text_.find(u"</RAW_TEXT", begin);
            if (end == NONE) return Fail("RAW_TEXT without an end");
            if (end > begin) AddText(text_.substr(begin, end - begin));
            at_ = end;
            TakeUntil(EndsName);
        } else {
            if (!CountPart()) return false;
            AddNode(name);
        }
        return ReadAttributes();
    }

    // Up to and over the tag's ">". They belong to the element that was made last, whatever tag they stand in.
    bool ReadAttributes() {
        // The "=" must touch both name and value: "x = 1" is read as three attributes, x, a
        // nameless one with an empty value, and 1.
        for (;;) {
            TakeUntil([](char16_t c) { return !IsBlank(c); });
            if (AtEnd()) return false;
            if (text_[at_] == '>') return ++at_, true;
            if (!CountPart()) return false;
            MarkupAttr attribute;
            attribute.name = TakeUntil([](char16_t c) { return EndsName(c) || c == '='; });
            if (AtEnd()) return false;
            if (text_[at_] == '=') {
                ++at_;
                if (!ReadValue(&attribute)) return false;
            }
            if (created_) created_->attributes.push_front(std::move(attribute));
        }
    }

    // A quoted value may hold blanks and ">", and the first quote of either kind ends it. Entities
    // are not decoded here, unlike in text. Whatever follows up to the next blank or ">" is
    // dropped: "12"34 gives 12 and its closing quote.
    bool ReadValue(MarkupAttr* attribute) {
        auto isQuote = [](char16_t c) { return c == '"' || c == '\''; };
        attribute->hasValue = true;
        if (!AtEnd() && isQuote(text_[at_])) {
            ++at_;
            attribute->value = TakeUntil(isQuote);
            if (AtEnd()) return Fail("a quoted value without an end");
            attribute->value += text_[at_++];
        } else {
            attribute->value = TakeUntil([](char16_t c) { return EndsName(c) || c == '"'; });
        }
        TakeUntil(EndsName);
        return !AtEnd();
    }

    // The numeric form is decimal and cut to 16 bits: "&#65;" gives 65, and "&#65601;" gives 65
    // too. The ";" or blank that ends the digits is consumed. A "&" that starts no known entity
    // stands for itself, and then only that one character is consumed.
    char16_t ReadEntity() {
        std::u16string_view rest = text_.substr(at_);
        if (rest.starts_with(u"&#")) {
            at_ += 2;
            std::u16string_view digits = TakeUntil([](char16_t c) { return c == ';' || IsBlank(c); });
            if (!AtEnd()) ++at_;
            return static_cast<char16_t>(std::strtol(text_Utf16ToAnsi(digits.substr(0, 20)).c_str(), nullptr, 10));
        }
        for (const Entity& entity : ENTITIES) {
            std::string_view name = entity.name;
            std::u16string_view here = rest.substr(0, name.size());
            bool same = &entity < ENTITIES + ANY_CASE ? markup_SameName(here, name)
                                                      : std::equal(here.begin(), here.end(), name.begin(), name.end());
            if (!same) continue;
            at_ += name.size();
            return entity.character;
        }
        ++at_;
        return '&';
    }

    std::u16string_view text_;
    MarkupTree* tree_;
    size_t at_ = 0;
    size_t parts_ = 0;
    size_t counted_ = 0;   // the line ends before this are in line_
    int line_ = 1;
    const char* fault_ = "a tag without an end";   // unless something else is found
    MarkupNode* current_ = nullptr;                // the innermost open element
    MarkupNode* created_ = nullptr;                // the element that was made last
    MarkupNode* lastTop_ = nullptr;
    MarkupNode* lastChild_ = nullptr;   // of the current element
};

int mnu_ParseMarkupWide(std::u16string_view text, MarkupTree* tree) {
    *tree = {};
    // Stops at the first NUL; without one, find gives npos and substr takes the whole text.
    MarkupReader reader(text.substr(0, text.find(u'\0')), tree);
    if (reader.Read()) return 0;
    *tree = {};
    // Each fault is a string literal, so the pointer outlives the reader.
    tree->fault = reader.Fault();
    tree->faultLine = reader.Line();
    return MARKUP_FAILED;
}

int mnu_ParseMarkup(std::span<const uint8_t> text, MarkupTree* tree, int* encoding) {
    std::string_view bytes(reinterpret_cast<const char*>(text.data()), text.size());
    int found = MARKUP_ANSI;
    std::u16string wide;
    if (!text.empty() && text[0] >= 0xFE) {
        found = text[0] == 0xFE ? MARKUP_UTF16_BIG : MARKUP_UTF16;
        // The place of the low byte in each pair: for the bytes FE FF 00 41, text[3] | text[2] <<
        // 8 gives 0x41. An odd last byte is left out.
        size_t low = found == MARKUP_UTF16 ? 0 : 1;
        for (size_t i = 2; i + 1 < text.size(); i += 2)
            wide += static_cast<char16_t>(text[i + low] | text[i + 1 - low] << 8);
    } else if (bytes.starts_with("\xEF\xBB\xBF")) {
        found = MARKUP_UTF8;
        wide = text_Utf8ToUtf16(bytes.substr(3));
    } else {
        wide = text_AnsiToUtf16(bytes);
    }
    // Set before the parse, so the caller learns the encoding of a malformed text too.
    if (encoding) *encoding = found;
    return mnu_ParseMarkupWide(wide, tree);
}
