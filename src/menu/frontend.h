// The front end: the menu manager's life, its input and its music. The "MainMenu" state (shell/menus) runs it; the
// menus over a mission (ingame.h) borrow the manager while the front end is left.
#pragma once

struct MouseEvent;

enum FrontEndWish {
    WISH_NONE,
    WISH_PLAY,   // the session runs
    WISH_JOIN,   // net_JoinTarget
    WISH_EXIT
};
extern FrontEndWish mainmenu_Wish;   // what a screen asks of the state's next tick

// At the first screen, or at the one that was left. False: there is no "main.mnu" that could be read.
bool mainmenu_OpenFrontEnd();
void mainmenu_DrawFrontEnd();   // a whole frame
void mainmenu_LeaveFrontEnd();
void mainmenu_DestroyFrontEnd();   // before the graphics close

// The options have chosen another expansion: the "MainMenu" state rebuilds the front end at its next tick.
extern bool mainmenu_ExpansionChanged;

// While it has them, mouse and keys go to the manager, which draws the pointer itself.
void mainmenu_TakeInput();
void mainmenu_ReleaseInput();
// Asked before the menus; true: they do not get the event. Null ends it.
void mainmenu_DivertMouse(bool (*taker)(const MouseEvent& event));

void menumusic_Start();
void menumusic_Stop();

// Videos behind the menus: videos/menuvideos.cpp.
enum MenuVideoSlot { VIDEO_HEADER, VIDEO_MAIN, VIDEO_FOOTER };
void bink_ShowMenuVideo(MenuVideoSlot slot);
void bink_HideMenuVideo(MenuVideoSlot slot);
void mainmenu_OpenVideos();      // once there is a menu manager
void mainmenu_ReleaseVideos();   // what the device holds of them; it comes back by itself
void mainmenu_CloseVideos();

// The video before the first menu. It ends by itself, at any key or at any click.
bool intro_Begin();   // false: there is none to play
bool intro_IsPlaying();
void intro_Draw();
void intro_End();
