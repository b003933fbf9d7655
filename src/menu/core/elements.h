// Reading the elements of a menu page: what every window class needs in its ApplyAttributes.
// Names are compared in any letter case; texts come out in the game's 8-bit code page.
#pragma once
#include "core/markup.h"
#include "menu/core/grid.h"
#include <optional>

// for (const MarkupNode& child : mnu_Children(element))
struct MarkupSiblings {
    const MarkupNode* node;

    MarkupSiblings begin() const { return *this; }
    MarkupSiblings end() const { return {nullptr}; }
    const MarkupNode& operator*() const { return *node; }
    void operator++() { node = node->next; }
    bool operator==(const MarkupSiblings&) const = default;
};
inline MarkupSiblings mnu_Children(const MarkupNode& element) { return {element.firstChild}; }

inline bool mnu_Is(const MarkupNode& element, std::string_view name) { return markup_SameName(element.name, name); }
std::string mnu_Text(const MarkupNode& element);
int mnu_Number(const MarkupNode& element);       // decimal; 0 when its text is no number
int mnu_Units(const MarkupNode& element);        // a place or a length, limited so that sums of them cannot overflow
uint32_t mnu_Color(const MarkupNode& element);   // hexadecimal ARGB

// Values come without their quotes. Of two attributes with one name, the one written first counts.
std::string mnu_Value(const MarkupAttr& attribute);
bool mnu_HasAttribute(const MarkupNode& element, std::string_view name);
std::optional<std::string> mnu_Attribute(const MarkupNode& element, std::string_view name);
bool mnu_AttributeIs(const MarkupNode& element, std::string_view name, std::string_view keyword);
int mnu_AttributeNumber(const MarkupNode& element, std::string_view name, int absent = 0);
// Which of the keywords the value is, counted from 0.
inline constexpr int NO_CHOICE = -1;
int mnu_AttributeChoice(const MarkupNode& element, std::string_view name,
                        std::initializer_list<std::string_view> keywords);
// JUSTIFY and VJUSTIFY: a keyword sets the alignment, a number the offset. What they do not name stays.
void mnu_ReadAlignment(const MarkupNode& element, MenuAlignment* alignment);

int mnu_ParseNumber(std::string_view text);   // blanks, a sign, digits; too large a number gives the nearest int
int mnu_LimitUnits(int units);
std::string mnu_Unquoted(std::u16string_view text);
