// A menu manager without the game around it, worked with the mouse and keys as the platform reports them.
#pragma once
#include "core/files/files.h"
#include "menu/core/gamemenu.h"
#include "support/support.h"

class TestMenu {
public:
    // Writes its pictures into the current folder: "test_cells.png" is a stencil of SIZE 8, "test_brush.png" its brush.
    explicit TestMenu(int width = 800, int height = 600);
    ~TestMenu();
    _GameMenu* operator->() const { return mnu_Menu; }

    // One screen with these top windows, in a text; the second also activates it.
    int Load(std::string_view screen, std::string_view windows);
    int Open(std::string_view screen, std::string_view windows);
    template <typename Class = _Window> Class* Get(std::string_view window) const {
        return mnu_Menu->Find<Class>({}, window);
    }

    // In screen pixels. None of these runs an update but Click, which runs one after the release.
    void Move(int x, int y);
    void Press(int x, int y, int clicks = 1);
    void Release(int x, int y);
    void Click(int x, int y);
    void Key(int code);   // with an update
    void Type(std::string_view text);

    ProblemLog problems;

private:
    DiskFirst diskFirst_;
};

// Mark-up: a window of that TYPE ("BUTTON", or "BUTTON HIDDEN" with attributes) with its place and further elements.
std::string test_Window(std::string_view type, std::string_view name, MenuRect rect, std::string_view inside = "");
std::string test_Screen(std::string_view name, std::string_view windows);
std::string test_EveryWindow(int tableRows);   // two top windows that hold one of each class

void test_WritePng(std::string_view name, int width, int height, uint32_t (*color)(int x, int y));
