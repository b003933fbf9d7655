// The program's one window, over SDL2. Created at start-up, pumped at the start of every tick, main thread only.
// It works on a display, under a virtual one, and with SDL_VIDEODRIVER=offscreen; a server may run without any.
// Most modules want core/system.h instead; platform/gpu makes its context for win_Sdl().
//
// The picture has the size that the game chose, whatever the window's real size is: full screen covers the desktop
// as it is, and the picture is scaled into it. Mouse positions are in the picture.
// All sizes are in pixels. Desktops with a scale measure windows and the mouse in points of several pixels, which stay
// within this folder.
#pragma once
#include <string_view>
#include <vector>

struct SDL_Window;

// Where the picture goes in the window: as large as fits with its shape kept, in pixels from the upper left.
struct WindowArea {
    int x = 0, y = 0, width = 0, height = 0;
};

// They run inside win_Pump and win_Destroy.
struct WindowHandlers {
    void (*focus)(bool active) = nullptr;
    void (*close)() = nullptr;     // the close button, SIGTERM, win_AskClose; the window stays until win_Destroy
    void (*destroy)() = nullptr;   // right before the window goes
};

struct DisplayMode {
    int width, height;
};

// How large a window for a picture is, in points: pixel for pixel, but on a desktop with a scale not smaller than its
// other windows. There 1280 x 720 is enlarged, and a finer picture shows more in the same place.
DisplayMode win_PointsFor(DisplayMode picture, double pixelsPerPoint);

// Centred on the desktop, ready for an OpenGL 3.3 core context. False, and one line in the log, when there is no
// display.
bool win_Create(const char* title, int width, int height, const WindowHandlers& handlers);
void win_Destroy();
SDL_Window* win_Sdl();   // null without a window

bool win_Pump();       // true: the program is asked to end (once for each time that it was asked)
void win_AskClose();   // as if the user had pressed the close button
bool win_HasFocus();   // any thread may ask
bool win_IsLeft();     // it had the focus and lost it; where no window manager gives any, it never is
void win_Raise();      // to the front; where the desktop refuses, it asks for attention

bool win_SetMode(int width, int height, bool fullScreen);   // a window keeps its place
void win_Centre();
bool win_IsMinimised();
void win_GetSize(int* width, int* height);   // of the picture; 0 x 0 without a window
WindowArea win_PictureArea();
double win_PixelsPerPoint();                   // 1 on a desktop without a scale, and without a window
DisplayMode win_DesktopMode();                 // 0 x 0 without a display
std::vector<DisplayMode> win_DisplayModes();   // each size once, smallest first

bool win_HasDesktop();      // somebody could see a window; asks nobody
void win_SetUnattended();   // a server: from here on no box waits for a click

// Also before a window exists. Without a display they log the text and go on; the question is then answered with OK.
void win_ShowMessage(std::string_view caption, std::string_view text);
bool win_AskOkCancel(std::string_view caption, std::string_view text);

// Counted: hidden while more calls asked for hiding than for showing.
void win_ShowCursor();
void win_HideCursor();
