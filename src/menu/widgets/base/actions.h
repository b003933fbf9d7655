// ACTION commands: what a page lets a window do when it is pressed. They run in the reverse of their page order.
#pragma once
#include "menu/widgets/base/events.h"
#include <string>

struct MarkupNode;

enum WindowActionKind {
    DO_NOTHING,
    DO_SCREEN,   // loads `file` and activates the screen `text`
    DO_WINDOW,   // shows, hides, enables or disables the window `text`
    DO_URL,
    DO_FORM_POST,
    DO_GLB_LOAD,
    DO_GLB_LOADANDPING,
    DO_GLB_FILTER,   // these two are carried out by edit boxes, as their text changes
    DO_GLB_FILTER_NUM,
    DO_GLB_PING,
    DO_GLB_JOIN,
    DO_TAB,   // on the Tab key
    DO_POP_SCREEN,
    DO_APPMSG,
    DO_LAN_SEARCH,
    DO_LAN_JOIN,
    DO_MNX,      // opens the template `text`
    DO_GOPHER,   // no page can name it: `file` is a GOPHER, the three texts are its GopherEvent
};

enum WindowChange { CHANGE_NOTHING, CHANGE_HIDE, CHANGE_SHOW, CHANGE_ENABLE, CHANGE_DISABLE };

struct WindowAction {
    WindowActionKind kind = DO_NOTHING;
    std::string text;   // the element's own
    std::string file, field, third_text;
    FilterTest test = TEST_LT;
    WindowChange change = CHANGE_NOTHING;
    int target_form = 0;
    bool external_browser = false, toggle = false;
};

WindowAction mnu_ReadAction(const MarkupNode& element);
void mnu_RunAction(_Window& pressed, const WindowAction& action);
