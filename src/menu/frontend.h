// The front end: the menu manager's life, its input and its music. The "MainMenu" state (shell/menus) runs it; the
// menus over a mission (ingame.h) borrow the manager while the front end is left.
#pragma once

enum FrontEndWish { WISH_NONE, WISH_PLAY, WISH_EXIT };
extern FrontEndWish mainmenu_Wish;   // what a screen asks of the state's next tick

// At the first screen, or at the one that was left. False: there is no "main.mnu" that could be read.
bool mainmenu_OpenFrontEnd();
void mainmenu_DrawFrontEnd();   // a whole frame
void mainmenu_LeaveFrontEnd();
void mainmenu_DestroyFrontEnd();   // before the graphics close

// While it has them, mouse and keys go to the manager, which draws the pointer itself.
void mainmenu_TakeInput();
void mainmenu_ReleaseInput();

void menumusic_Start();
void menumusic_Stop();

// Videos behind the menus.
enum MenuVideoSlot { VIDEO_HEADER, VIDEO_MAIN, VIDEO_FOOTER };
void bink_ShowMenuVideo(MenuVideoSlot slot);
void bink_HideMenuVideo(MenuVideoSlot slot);
