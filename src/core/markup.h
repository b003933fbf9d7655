// Mark-up: text in the manner of HTML, read into a tree of elements. Menu pages and mark-up missions are such texts;
// what their elements mean is their readers' business.
//
// Peculiar to it: an end tag closes the innermost element whatever its name; an element that is never closed holds all
// that follows; <RAW_TEXT> takes everything up to </RAW_TEXT> as it stands; there is no "<empty/>" form.
#pragma once
#include "core/bytes/bytes.h"
#include <deque>
#include <list>
#include <string>
#include <string_view>

struct MarkupAttr {
    std::u16string name;
    std::u16string value;    // a quoted one keeps its closing quote; readers cut there
    bool hasValue = false;   // there was a "="
};

struct MarkupNode {
    std::u16string name;                // as written
    std::u16string value;               // all the text directly inside, entities decoded
    bool hasValue = false;              // it was closed, or has text
    std::list<MarkupAttr> attributes;   // the last one written comes first
    int line = 0;                       // of its start tag, from 1
    MarkupNode* parent = nullptr;
    MarkupNode* firstChild = nullptr;
    MarkupNode* next = nullptr;   // at the same level
};

// Owns the nodes.
struct MarkupTree {
    std::deque<MarkupNode> nodes;
    MarkupNode* root = nullptr;   // the first top-level element, null in an empty text
    const char* fault = "";       // of a malformed text: what is wrong, and where that begins
    int faultLine = 0;
};

enum MarkupEncoding { MARKUP_UTF16_BIG = 1, MARKUP_UTF16 = 2, MARKUP_UTF8 = 3, MARKUP_ANSI = 4 };

inline constexpr int MARKUP_FAILED = static_cast<int>(0x80004005);
// Elements and attributes of one text together. A mission with all pools full can have 58 for each object.
inline constexpr size_t MARKUP_MOST_PARTS = 200000;

// 0, or MARKUP_FAILED for malformed text; the tree is then empty. The encoding comes from the byte-order mark.
int mnu_ParseMarkup(std::span<const uint8_t> text, MarkupTree* tree, int* encoding = nullptr);
int mnu_ParseMarkupWide(std::u16string_view text, MarkupTree* tree);

bool markup_SameName(std::u16string_view name, std::string_view ascii);              // in any letter case
const MarkupNode* markup_FindChild(const MarkupNode* node, std::string_view name);   // null: none
