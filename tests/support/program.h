// The whole program from its main menu on, moved by hand and used as a player uses it: with the mouse and the keys.
// The states are the program's own; only the runner's clock is left out.
#pragma once
#include "core/input/mouse.h"
#include "menu/core/gamemenu.h"
#include "support/shots.h"

struct ProgramState;

class MenuProgram {
public:
    explicit MenuProgram(int width = 0, int height = 0, const std::string& expansion = "");   // width 0: no window
    ~MenuProgram();

    void Tick(int ticks = 1);        // with a frame after the last, where there is a window
    bool draws_every_tick = false;   // and a mission's first frames black: all that players see
    Picture Draw();
    std::string State() const;    // "" when the program has ended
    std::string Screen() const;   // "" when no menu is up

    template <typename Class = _Window> Class* Find(std::string_view name) const {
        return mnu_Menu->Find<Class>({}, name);
    }
    MenuPoint Middle(std::string_view window) const;
    MenuPoint InRow(std::string_view list, int row) const;

    // Places are grid units. Those that press or type run two ticks afterwards.
    void MoveTo(MenuPoint at);
    void Button(MouseAction action, int button = 1, int clicks = 1);
    void Click(MenuPoint at);   // press and release with no tick between
    void Click(std::string_view window) { Click(Middle(window)); }
    void DoubleClick(MenuPoint at);
    void ClickItem(std::string_view list, std::string_view text);   // that begins so
    void Choose(std::string_view combo, std::string_view text);
    std::string Chosen(std::string_view combo) const;   // "" for none
    void Drag(MenuPoint from, MenuPoint to, int button = 1);
    void Wheel(int notches);
    void Key(int code);
    void Type(std::string_view text);

    // What it hosts and searches; with a port, it finds only the game there.
    void StayOnThisMachine(int port = 0);

    void ChooseMission(std::string_view title = "Tarn Island");   // from the first screen, to where it has been loaded
    void ComeIn(int row = 0);                                     // at that line of the spawn points
    bool WalkToArmory();   // the last metres on foot; false: it does not serve them

private:
    void TickOnce();

    ProgramState* state_;
    MenuPoint pixel_;
};

// The starter content's own expansion.
void test_InstallDawn();
// The expansion "gallery", whose "main.mnu" is tests/menu/screens/gallery.mnu with 2000 rows in its table.
void test_InstallGallery();
