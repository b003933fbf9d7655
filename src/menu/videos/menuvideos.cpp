// The front end's videos: the bands behind the menus, and the intro before them.
//
// A page has its still backdrop, and over it a window for each band, VIDEO_HEADER, VIDEO_MAIN and VIDEO_FOOTER, which
// the style strings of the backdrops bring along. Without its video a window stays empty.
#include "core/files/files.h"
#include "core/input/keyboard.h"
#include "core/input/mouse.h"
#include "core/log/log.h"
#include "core/system.h"
#include "game/game.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "menu/core/gamemenu.h"
#include "menu/frontend.h"
#include "menu/videos/videoplayer.h"
#include "platform/system/timer.h"
#include "render/screen/screen.h"

// The rows must stand in the order of MenuVideoSlot, whose values index `bands`, while
// mainmenu_OpenVideos counts through the rows.
static constexpr struct {
    const char *window, *file;
} SLOTS[] = {{"VIDEO_HEADER", "header.ivf"}, {"VIDEO_MAIN", "main.ivf"}, {"VIDEO_FOOTER", "footer.ivf"}};

static struct {
    VideoPlayer player;
    bool shown = false;
} bands[std::size(SLOTS)];

static std::string FileOf(const char* name) {
    std::string own = "expansion/" + game_Start.expansion + "/" + name;
    // With an expansion set, its own file is preferred if it exists. Otherwise the plain name is
    // returned without a check, and opening it may fail.
    return !game_Start.expansion.empty() && file_Exists(own) ? own : name;
}

// Only sets a flag that OnDrawBand reads at the next drawing, so it may be called before the
// videos are opened.
void bink_ShowMenuVideo(MenuVideoSlot slot) { bands[slot].shown = true; }
void bink_HideMenuVideo(MenuVideoSlot slot) { bands[slot].shown = false; }

static void OnDrawBand(MenuEvent event, const WindowEvent& data, int slot) {
    VideoPlayer& player = bands[slot].player;
    // A hidden band is not advanced. When Advance yields nothing, nothing is drawn and the still
    // backdrop remains in sight.
    if (event != EVENT_CUSTOM_DRAW || !bands[slot].shown || !player.Advance(time_TickMs())) return;
    player.Draw(data.As<RectEvent>().rect);
}

void mainmenu_OpenVideos() {
    // Without a device no handler is registered either, so the bands stay empty.
    if (!Ghw::GetDevice()) return;
    for (size_t slot = 0; slot < std::size(SLOTS); ++slot) {
        bands[slot].player.SetLooping(true);
        bands[slot].player.Open(FileOf(SLOTS[slot].file));
        // No screen is named, only the window, because the bands recur from page to page. The slot
        // comes back to OnDrawBand as its key.
        mnu_Menu->AddHandler({}, SLOTS[slot].window, HEAR_DRAW, OnDrawBand, static_cast<int>(slot));
    }
}

void mainmenu_ReleaseVideos() {
    for (auto& band : bands) band.player.ReleaseTexture();
}

void mainmenu_CloseVideos() {
    for (auto& band : bands) band.player.Close();
}

// ---- The intro ----

static struct {
    VideoPlayer player;
    bool plays = false;
} intro;

static void OnIntroMouse(const MouseEvent& event) {
    constexpr uint32_t CLICKS = MOUSE_LEFT_PRESS | MOUSE_RIGHT_PRESS | MOUSE_MIDDLE_PRESS | MOUSE_LEFT_DOUBLE |
                                MOUSE_RIGHT_DOUBLE | MOUSE_MIDDLE_DOUBLE;
    // Moving the mouse does not end the intro. A click only clears the flag, and the clearing up
    // is left to intro_End.
    if (event.what & CLICKS) intro.plays = false;
}

static void OnIntroKey(KeyMessage message, uint32_t, uint32_t) {
    if (message == KeyMessage::Down) intro.plays = false;
}

bool intro_Begin() {
    // The file is opened only if there is a device. Callbacks and cursor are touched only after
    // that succeeds, so a false result leaves neither to be restored.
    intro.plays = Ghw::GetDevice() && intro.player.Open(FileOf("intro.ivf"));
    if (!intro.plays) return false;
    err_Log("Menu: playing the intro");   // tests/play/menus.sh waits for it
    Mouse_SetCallback(OnIntroMouse);
    key_SetCallback(OnIntroKey);
    sys_HideCursor();
    return true;
}

bool intro_IsPlaying() { return intro.plays; }

void intro_End() {
    intro.plays = false;
    intro.player.Close();
    // The callbacks are emptied and not set back to earlier ones, so whoever needs the mouse or
    // the keys next must register after this.
    Mouse_SetCallback(nullptr);
    key_SetCallback(nullptr);
    sys_ShowCursor();
}

void intro_Draw() {
    // Comes before the test for a lost device, so the video is advanced by the clock even while
    // nothing can be drawn.
    if (!intro.player.Advance(time_TickMs())) intro.plays = false;
    if (!intro.plays || Ghw::CheckDeviceLost() != 0) return;
    Ghw::BeginScene();
    Ghw::SetClearColor(0);
    Ghw::Clear(/*rect=*/nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
    intro.player.Draw({0, 0, scr_Main.width, scr_Main.height});
    Ghw::EndScene();
    Ghw::Present();
}
