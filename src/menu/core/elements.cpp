#include "menu/core/elements.h"
#include "core/text/names.h"
#include "platform/files/textcode.h"
#include <algorithm>
#include <climits>
#include <cstdlib>

static constexpr int MOST_UNITS = 1000000;

int mnu_ParseNumber(std::string_view text) {
    long long number = std::strtoll(std::string(text).c_str(), nullptr, 10);
    return static_cast<int>(std::clamp<long long>(number, INT_MIN, INT_MAX));
}

int mnu_LimitUnits(int units) { return std::clamp(units, -MOST_UNITS, MOST_UNITS); }

std::string mnu_Text(const MarkupNode& element) { return text_Utf16ToAnsi(element.value); }
int mnu_Number(const MarkupNode& element) { return mnu_ParseNumber(mnu_Text(element)); }
int mnu_Units(const MarkupNode& element) { return mnu_LimitUnits(mnu_Number(element)); }

uint32_t mnu_Color(const MarkupNode& element) {
    return static_cast<uint32_t>(std::strtoull(mnu_Text(element).c_str(), nullptr, 16));
}

std::string mnu_Unquoted(std::u16string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(u'"'), text.size()));
    return text_Utf16ToAnsi(text.substr(0, text.find(u'"')));
}

std::string mnu_Value(const MarkupAttr& attribute) { return mnu_Unquoted(attribute.value); }

static const MarkupAttr* FindAttribute(const MarkupNode& element, std::string_view name) {
    auto found = std::find_if(element.attributes.rbegin(), element.attributes.rend(),
                              [&](const MarkupAttr& attribute) { return markup_SameName(attribute.name, name); });
    return found == element.attributes.rend() ? nullptr : &*found;
}

bool mnu_HasAttribute(const MarkupNode& element, std::string_view name) { return FindAttribute(element, name); }

std::optional<std::string> mnu_Attribute(const MarkupNode& element, std::string_view name) {
    const MarkupAttr* attribute = FindAttribute(element, name);
    return attribute ? std::optional(mnu_Value(*attribute)) : std::nullopt;
}

bool mnu_AttributeIs(const MarkupNode& element, std::string_view name, std::string_view keyword) {
    std::optional<std::string> value = mnu_Attribute(element, name);
    return value && name_Same(*value, keyword);
}

int mnu_AttributeNumber(const MarkupNode& element, std::string_view name, int absent) {
    std::optional<std::string> value = mnu_Attribute(element, name);
    return value ? mnu_ParseNumber(*value) : absent;
}

int mnu_AttributeChoice(const MarkupNode& element, std::string_view name,
                        std::initializer_list<std::string_view> keywords) {
    std::optional<std::string> value = mnu_Attribute(element, name);
    if (!value) return NO_CHOICE;
    auto found = std::find_if(keywords.begin(), keywords.end(),
                              [&](std::string_view keyword) { return name_Same(*value, keyword); });
    return found == keywords.end() ? NO_CHOICE : static_cast<int>(found - keywords.begin());
}

void mnu_ReadAlignment(const MarkupNode& element, MenuAlignment* alignment) {
    if (int choice = mnu_AttributeChoice(element, "JUSTIFY", {"LEFT", "CENTER", "RIGHT"}); choice != NO_CHOICE)
        alignment->horizontal = static_cast<MenuJustify>(choice);
    else
        alignment->offset.x = mnu_LimitUnits(mnu_AttributeNumber(element, "JUSTIFY", alignment->offset.x));

    if (int choice = mnu_AttributeChoice(element, "VJUSTIFY", {"TOP", "CENTER", "BOTTOM"}); choice != NO_CHOICE)
        alignment->vertical = static_cast<MenuVJustify>(choice);
    else
        alignment->offset.y = mnu_LimitUnits(mnu_AttributeNumber(element, "VJUSTIFY", alignment->offset.y));
}
