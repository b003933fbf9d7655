// Templates and the pages that fill them. A page from the online service holds no mark-up, only data: it names a
// template and what its placeholders stand for. A template is a row of blocks, each with headers and a body:
//
//   { ACTION: REPLACE  TYPE: WINDOW  SCREEN: QZ_MULTI_PLAYER  NAME: BODY  PARENT: MAIN  ACTIVATE: LOGIN
//     <WINDOW ...> @PLACEHOLDER@ </WINDOW> }
#pragma once
#include <string>
#include <string_view>
#include <vector>

inline constexpr size_t TEMPLATE_MOST_BYTES = 1 << 20;   // of all bodies, once they are filled
inline constexpr size_t TEMPLATE_MOST_HEADERS = 1000;    // each may cost a pass over every window

struct MenuSubstitution {
    std::string placeholder, text;
};

struct MenuVariable {
    std::string name, value;
};

struct PageForm {
    int index = 0;
    std::vector<MenuVariable> inputs;
};

// What the web client reads out of a page.
struct PageBlocks {
    std::string title;
    std::string refresh_address;
    int refresh_seconds = 0;
    std::string template_file;
    std::vector<MenuSubstitution> substitutions;
    std::vector<PageForm> forms;
    std::vector<MenuVariable> globals;
};

struct MenuPageBlock {
    std::vector<MenuVariable> headers;   // the last one written comes first
    std::string body;
    int line = 1;   // where the body begins

    const std::string* FindHeader(std::string_view name) const;
};

// Both report what they refuse with mnu_ReportFault.
bool mnu_ParseBlocks(std::string_view text, std::vector<MenuPageBlock>* blocks);
bool mnu_FillBlocks(const PageBlocks& page, std::vector<MenuPageBlock>* blocks);   // with its forms and substitutions
