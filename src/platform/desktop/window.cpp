#include "platform/desktop/window.h"
#include "core/log/log.h"
#include "platform/desktop/input.h"
#include "platform/files/textcode.h"
#include "platform/system/process.h"
#include <SDL.h>
#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <string>

static struct {
    bool video = false;   // we hold the connection to the display
    SDL_Window* window = nullptr;
    DisplayMode picture = {0, 0};
    WindowHandlers handlers;
    std::atomic<bool> focus = false;   // the timer's thread asks
    bool left = false;                 // it had the focus, and lost it
    bool closeAsked = false;
    bool unattended = false;
    int cursorShown = 0;   // the cursor is visible from 0 on
} desktop;

static bool IsInvisible(const char* driver) {
    return driver &&
           (!std::strcmp(driver, "offscreen") || !std::strcmp(driver, "dummy") || !std::strcmp(driver, "evdev"));
}

// The connection to the display, made at the first need.
static bool HasVideo() {
    if (desktop.video) return true;
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");   // process_CatchTerminate
    const char* hint = SDL_GetHint(SDL_HINT_VIDEODRIVER);
    bool asked = hint && *hint;
    // Wayland lives in the runtime folder; without one it only complains.
    if (!asked && !std::getenv("XDG_RUNTIME_DIR")) SDL_SetHint(SDL_HINT_VIDEODRIVER, "x11,KMSDRM");
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) return false;
    // Without any display SDL takes an invisible driver by itself. Only who asks for it may have it.
    desktop.video = asked || !IsInvisible(SDL_GetCurrentVideoDriver());
    if (!desktop.video) SDL_QuitSubSystem(SDL_INIT_VIDEO);
    return desktop.video;
}

static std::string Utf8(std::string_view text) { return text_IsUtf8(text) ? std::string(text) : text_AnsiToUtf8(text); }

static void SetFocus(bool on) {
    if (desktop.focus.exchange(on) == on) return;
    desktop.left = !on;
    if (desktop.handlers.focus) desktop.handlers.focus(on);
}

static void CountCursor(int step) {
    desktop.cursorShown += step;
    if (SDL_WasInit(SDL_INIT_VIDEO)) SDL_ShowCursor(desktop.cursorShown >= 0 ? SDL_ENABLE : SDL_DISABLE);
}

// Where the driver does not fit, Xlib ends the program inside SDL, with words that help nobody.
static bool startingGl = false;
static void TellOfDriver() {
    if (startingGl)
        log_Problem("OpenGL does not work here: its driver is missing, or was updated since the computer was started.");
}

static SDL_Window* CreateGlWindow(const char* title, int width, int height) {
    static const bool tells = std::atexit(TellOfDriver) == 0;
    startingGl = tells;
    // Held once, so that no window takes the graphics driver with it: drivers leave things behind.
    static const int loaded = SDL_GL_LoadLibrary(nullptr);
    if (loaded != 0) TellOfDriver();
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_CORE);
    SDL_Window* window = SDL_CreateWindow(title, SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height,
                                          SDL_WINDOW_OPENGL | SDL_WINDOW_ALLOW_HIGHDPI);
    startingGl = false;
    return window;
}

bool win_Create(const char* title, int width, int height, const WindowHandlers& handlers) {
    win_Destroy();
    if (!HasVideo()) {
        log_Problem("No window: there is no display here.");
        return false;
    }
    SDL_Window* window = CreateGlWindow(Utf8(title).c_str(), width, height);
    if (!window) {
        log_Problem("No window: %s", SDL_GetError());
        return false;
    }
    desktop.window = window;
    desktop.picture = {width, height};
    desktop.handlers = handlers;
    CountCursor(0);   // it may have been hidden before there was a window
    // Nobody can give or take the focus where nothing is seen.
    if (IsInvisible(SDL_GetCurrentVideoDriver())) SetFocus(true);
    return true;
}

void win_Destroy() {
    if (!desktop.window) return;
    if (desktop.handlers.destroy) desktop.handlers.destroy();
    SDL_DestroyWindow(desktop.window);
    desktop.window = nullptr;
    desktop.picture = {0, 0};
    desktop.handlers = {};
    desktop.focus = desktop.left = false;   // the connection to the display stays until the program ends
}

SDL_Window* win_Sdl() { return desktop.window; }

bool win_Pump() {
    if (process_RaiseAsked()) win_Raise();
    if (process_TerminateAsked()) desktop.closeAsked = true;
    SDL_Event event;
    while (!desktop.closeAsked && SDL_WasInit(SDL_INIT_EVENTS) && SDL_PollEvent(&event)) {
        if (event.type == SDL_QUIT)
            desktop.closeAsked = true;
        else if (event.type != SDL_WINDOWEVENT)
            input_OnEvent(event);
        else if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED)
            SetFocus(true);
        else if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST)
            SetFocus(false);
    }
    if (!desktop.closeAsked) return false;
    desktop.closeAsked = false;
    if (desktop.handlers.close) desktop.handlers.close();
    return true;
}

void win_AskClose() { desktop.closeAsked = true; }
bool win_HasFocus() { return desktop.focus; }
bool win_IsLeft() { return desktop.left; }

void win_Raise() {
    if (!desktop.window) return;
    SDL_RestoreWindow(desktop.window);
    SDL_RaiseWindow(desktop.window);
    if (!desktop.focus) SDL_FlashWindow(desktop.window, SDL_FLASH_UNTIL_FOCUSED);
}

static int Rounded(double size) { return static_cast<int>(std::lround(size)); }

DisplayMode win_PointsFor(DisplayMode picture, double pixelsPerPoint) {
    constexpr double WIDTH = 1280, HEIGHT = 720;   // points, that a picture may be enlarged to
    double enlarged = std::min({1.0, WIDTH / picture.width, HEIGHT / picture.height});
    double scale = std::max(1 / pixelsPerPoint, enlarged);
    return {Rounded(picture.width * scale), Rounded(picture.height * scale)};
}

bool win_SetMode(int width, int height, bool fullScreen) {
    SDL_Window* window = desktop.window;
    if (!window || width < 1 || height < 1) return false;
    // Where no window manager runs, nobody else makes the window as large as the screen.
    SDL_Rect screen;
    if (fullScreen && SDL_GetDisplayBounds(std::max(0, SDL_GetWindowDisplayIndex(window)), &screen) == 0) {
        SDL_SetWindowPosition(window, screen.x, screen.y);
        SDL_SetWindowSize(window, screen.w, screen.h);
    }
    bool wasFullScreen = SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN;
    if (SDL_SetWindowFullscreen(window, fullScreen ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0) != 0) return false;
    if (!fullScreen) {
        DisplayMode points = win_PointsFor({width, height}, win_PixelsPerPoint());
        SDL_SetWindowSize(window, points.width, points.height);
        if (wasFullScreen) win_Centre();
    }
    SDL_SetWindowMouseGrab(window, fullScreen ? SDL_TRUE : SDL_FALSE);   // a second monitor does not catch it
    desktop.picture = {width, height};
    return true;
}

void win_Centre() {
    if (desktop.window) SDL_SetWindowPosition(desktop.window, SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED);
}

bool win_IsMinimised() { return desktop.window && SDL_GetWindowFlags(desktop.window) & SDL_WINDOW_MINIMIZED; }

void win_GetSize(int* width, int* height) {
    *width = desktop.picture.width;
    *height = desktop.picture.height;
}

WindowArea win_PictureArea() {
    WindowArea area;
    if (!desktop.window) return area;
    int width, height;
    SDL_GL_GetDrawableSize(desktop.window, &width, &height);
    const DisplayMode& picture = desktop.picture;
    area.width = std::min(width, height * picture.width / picture.height);
    area.height = std::min(height, width * picture.height / picture.width);
    area.x = (width - area.width) / 2;
    area.y = (height - area.height) / 2;
    return area;
}

double win_PixelsPerPoint() {
    if (!desktop.window) return 1;
    int pixels, points, height;
    SDL_GL_GetDrawableSize(desktop.window, &pixels, &height);
    SDL_GetWindowSize(desktop.window, &points, &height);
    return pixels > 0 && points > 0 ? static_cast<double>(pixels) / points : 1;
}

DisplayMode win_DesktopMode() {
    SDL_DisplayMode mode;
    if (!HasVideo() || SDL_GetDesktopDisplayMode(0, &mode) != 0) return {0, 0};
    double scale = win_PixelsPerPoint();
    return {Rounded(mode.w * scale), Rounded(mode.h * scale)};
}

std::vector<DisplayMode> win_DisplayModes() {
    std::vector<DisplayMode> modes;
    int count = HasVideo() ? SDL_GetNumDisplayModes(0) : 0;
    for (int i = 0; i < count; ++i) {
        SDL_DisplayMode mode;
        if (SDL_GetDisplayMode(0, i, &mode) == 0) modes.push_back({mode.w, mode.h});
    }
    auto key = [](const DisplayMode& m) { return std::pair(m.width, m.height); };
    std::sort(modes.begin(), modes.end(), [&](auto& a, auto& b) { return key(a) < key(b); });
    modes.erase(std::unique(modes.begin(), modes.end(), [&](auto& a, auto& b) { return key(a) == key(b); }),
                modes.end());
    return modes;
}

bool win_HasDesktop() {
    return std::ranges::any_of(std::initializer_list<const char*>{"DISPLAY", "WAYLAND_DISPLAY", "SDL_VIDEODRIVER"},
                               [](const char* name) {
                                   const char* value = std::getenv(name);
                                   return value && *value;
                               });
}

void win_SetUnattended() { desktop.unattended = true; }

// The number of the button that was pressed, 0 the first; -1 when nobody can have seen the box.
static int ShowBox(std::string_view caption, std::string_view text, uint32_t icon, int buttons) {
    log_Problem("%s: %s", std::string(caption).c_str(), std::string(text).c_str());
    if (desktop.unattended || !HasVideo() || IsInvisible(SDL_GetCurrentVideoDriver())) return -1;
    static const SDL_MessageBoxButtonData BUTTONS[2] = {{SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT, 0, "OK"},
                                                        {SDL_MESSAGEBOX_BUTTON_ESCAPEKEY_DEFAULT, 1, "Cancel"}};
    std::string shownCaption = Utf8(caption), shownText = Utf8(text);
    SDL_MessageBoxData box{};
    box.flags = icon;
    box.window = desktop.window;
    box.title = shownCaption.c_str();
    box.message = shownText.c_str();
    box.numbuttons = buttons;
    box.buttons = BUTTONS;
    int pressed = -1;
    process_GuardFromCopies();   // SDL shows the box in one, and Xlib calls exit() there when the display ends
    if (SDL_ShowMessageBox(&box, &pressed) != 0) return -1;
    return pressed < 0 ? buttons - 1 : pressed;   // closed by its frame
}

void win_ShowMessage(std::string_view caption, std::string_view text) {
    ShowBox(caption, text, SDL_MESSAGEBOX_ERROR, 1);
}

bool win_AskOkCancel(std::string_view caption, std::string_view text) {
    return ShowBox(caption, text, SDL_MESSAGEBOX_WARNING, 2) <= 0;
}

void win_ShowCursor() { CountCursor(1); }
void win_HideCursor() { CountCursor(-1); }
