// Style strings: the names of "menu_style.mns", which pages use as %NAME% for colours, fonts and whole runs of mark-up.
//
//   NAME value to the end of the line   // a comment
//   LONG the value goes on \            (a single backslash at its end)
//        in the next line
//   #if 0 ... #else ... #endif
#pragma once
#include <string>
#include <string_view>
#include <vector>

struct MenuStyleString {
    std::string name, value;
};

class MenuStyle {
public:
    // Adds the text's definitions. 0, or the line of a malformed name; what stands before that is kept.
    int Parse(std::string_view text);
    const std::string* Find(std::string_view name) const;   // any letter case

    // Replaces the references outside RAW_TEXT blocks. False, and the page as it was, when it would pass the size.
    bool Substitute(std::string* page, size_t mostBytes) const;

private:
    std::vector<MenuStyleString> strings_;
};
