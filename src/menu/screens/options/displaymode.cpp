// The options' lists of resolutions and antialiasing, and the trial of a new mode, which ends by itself.
#include "core/text/format.h"
#include "game/settings/settings.h"
#include "game/text/gametext.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/machine/caps.h"
#include "hud/toolkit/textures.h"
#include "menu/ingame.h"
#include "menu/screens/options/options.h"
#include "menu/widgets/lists/combo.h"
#include "platform/desktop/window.h"
#include "platform/system/timer.h"
#include "render/manager/manager.h"
#include <algorithm>

// Milliseconds, counted from the moment the change to the new mode has returned.
static constexpr uint32_t ANSWER_MS = 10000;
static constexpr int MOST_MODES = 128;

struct DisplayChoice {
    int width = 0, height = 0, antialiasing = 0;
    bool operator==(const DisplayChoice&) const = default;
};

// The number of an entry in the sorted list is also the value of its item in RESOLUTION, so
// whoever changes the list has to fill the combo box anew.
static struct {
    std::vector<GhwDisplayMode> listed;
    // What the windows have chosen, and what GoBack returns to.
    DisplayChoice asked, before;
    bool worked = false;
    uint32_t deadline = 0;
} display;

static DisplayChoice Present() { return {gfx_Manager.width, gfx_Manager.height, gfx_Manager.aaMode}; }

// ---- The lists ----

static void AddMode(int width, int height) {
    // A size that is already listed is dropped, so the modes added later cannot double one of the
    // driver's. From a ratio of 1.5 on, a mode counts as wide: 1280x720 gives 12800 against 10800
    // and gets 3, 1024x768 gives 10240 against 11520 and gets 1.
    auto same = [&](const GhwDisplayMode& mode) { return mode.width == width && mode.height == height; };
    if (width <= 0 || height <= 0 || std::ranges::any_of(display.listed, same)) return;
    display.listed.push_back({width, height, width * 10 >= height * 15 ? 3 : 1});
}

// The driver knows only the desktop's own mode when it scales the picture itself, so the common ones that fit come too.
static void FindModes() {
    GhwDisplayMode modes[MOST_MODES];
    display.listed.assign(modes, modes + Ghw::EnumDisplayModes(modes, MOST_MODES));
    for (size_t i = 0; i < std::size(MODE_KEYS); ++i) {
        int width, height;
        // Both numbers must have been read before the width is looked at; for any other key the
        // two variables are still unset.
        bool known = std::sscanf(MODE_KEYS[i], "hw3d_res%dx%d", &width, &height) == 2 && width >= MENU_GRID_WIDTH;
        // Bit i of the setting belongs to key i.
        if (known && cfg_Settings.hw3d_modes >> i & 1) AddMode(width, height);
    }
    // The desktop's size and the present one are added even if neither the driver nor the setting
    // names them, so that SelectMode finds the present mode in the list.
    AddMode(gfx_Manager.desktopWidth, gfx_Manager.desktopHeight);
    AddMode(gfx_Manager.width, gfx_Manager.height);
    std::ranges::sort(display.listed, {},
                      [](const GhwDisplayMode& mode) { return std::pair(mode.width, mode.height); });
}

// Antialiasing plays no part in the comparison. If no entry has this size, the combo box keeps the
// selection that it has.
static void SelectMode(const DisplayChoice& choice) {
    auto* combo = options_Page.Find<_ComboWnd>("RESOLUTION");
    for (size_t i = 0; combo && i < display.listed.size(); ++i)
        if (display.listed[i].width == choice.width && display.listed[i].height == choice.height)
            combo->GetList().SelectItemByValue(static_cast<int>(i));
}

static void ListModes() {
    FindModes();
    auto* combo = options_Page.Find<_ComboWnd>("RESOLUTION");
    if (!combo) return;
    combo->GetList().DeleteItem(LIST_ALL);
    for (size_t i = 0; i < display.listed.size(); ++i) {
        const GhwDisplayMode& mode = display.listed[i];
        const char* wide = mode.aspect >= 3 ? " (wide)" : "";
        combo->GetList().InsertItemValue(text_Format("%ix%i%s", mode.width, mode.height, wide), static_cast<int>(i));
    }
}

// Named by its samples; a mode of the driver's own kind by its quality, or by its place among the others.
static std::string AntialiasingKey(int mode) {
    // The row is chosen by how many modes there are, the column by the mode: the second of three
    // is AA_MEDIUM, the second of two AA_HIGH.
    static constexpr const char* LEVELS[][4] = {{"AA_LOW"},
                                                {"AA_LOW", "AA_HIGH"},
                                                {"AA_LOW", "AA_MEDIUM", "AA_HIGH"},
                                                {"AA_LOW", "AA_MEDIUM", "AA_HIGH", "AA_HIGHEST"}};
    constexpr int VENDOR_WITH_OWN_NAMES = 0x10DE, OWN_NAMES = 3;
    const GhwDevice& device = Ghw::device;
    // Modes count from 1, since 0 stands for off; a caller must not pass 0 here.
    const uint32_t quality = device.aaQuality[mode - 1];
    // The first entry decides for all of them: if it has samples, each mode is named by its own,
    // so 4 samples give AA_Mode04.
    if (device.aaSamples[0]) return text_Format("AA_Mode%02u", device.aaSamples[mode - 1]);
    GhwAdapterInfo adapter;
    Ghw::GetAdapterInfo(&adapter);
    if (adapter.vendorId == VENDOR_WITH_OWN_NAMES) return quality < OWN_NAMES ? text_Format("AA_NV_NM%u", quality) : "";
    // With six modes the first four get names, and the other two an empty key, which keeps them
    // out of the list.
    const int named = std::min(device.aaModes, 4);
    return mode <= named ? LEVELS[named - 1][mode - 1] : "";
}

static void ListAntialiasing() {
    auto* combo = options_Page.Find<_ComboWnd>("ANTIALIAS");
    if (!combo) return;
    _ListWnd& list = combo->GetList();
    list.DeleteItem(LIST_ALL);
    list.InsertItemValue(combo->LookUpText("TT_OFF"), 0);
    // The value is the mode's number and not its place, so a mode that is left out does not shift
    // those behind it.
    for (int mode = 1; mode <= Ghw::device.aaModes; ++mode)
        if (std::string key = AntialiasingKey(mode); !key.empty()) list.InsertItemValue(combo->LookUpText(key), mode);
    combo->Enable(Ghw::device.aaModes > 1);
}

// The wish is noted even where the page has no such window, or the list no such mode.
void mode_ChooseAntialiasing(int mode) {
    display.asked.antialiasing = mode;
    if (auto* combo = options_Page.Find<_ComboWnd>("ANTIALIAS")) combo->GetList().SelectItemByValue(mode);
}

// The wish is set to the present mode after both lists are filled, and the selections follow it.
// Right after this call mode_IsNew therefore says no.
void mode_List() {
    ListModes();
    ListAntialiasing();
    display.asked = Present();
    SelectMode(display.asked);
    mode_ChooseAntialiasing(display.asked.antialiasing);
}

static void OnResolution(MenuEvent event, const WindowEvent& data, int) {
    // A negative value becomes a huge number here and fails the test against the list's size.
    auto index = static_cast<size_t>(data.As<ListItemEvent>().value);
    if (event != EVENT_ITEM_SELECTED || index >= display.listed.size()) return;
    display.asked.width = display.listed[index].width;
    display.asked.height = display.listed[index].height;
}

static void OnAntialiasing(MenuEvent event, const WindowEvent& data, int) {
    if (event == EVENT_ITEM_SELECTED) display.asked.antialiasing = data.As<ListItemEvent>().value;
}

// ---- The trial ----

bool mode_IsNew() { return Ghw::GetDevice() && display.asked != Present(); }

// Only notes the way back and sets the state; the change itself waits for the next mode_Tick.
void mode_BeginTrial() {
    display.before = Present();
    options_Mode = OPTIONS_MODE_CHOSEN;
}

static bool ChangeTo(const DisplayChoice& choice) {
    // Anything but 0 is a failure. Then the manager's antialiasing and the menu's size are left as
    // they were.
    if (Ghw::ChangeMode(choice.width, choice.height, gfx_Manager.windowed, CLASS_C32_D32, choice.antialiasing,
                        cfg_Settings.force_vsync != 0) != 0)
        return false;
    gfx_Manager.aaMode = choice.antialiasing;
    gfx_Manager.PublishSize();
    if (gfx_Manager.windowed) win_Centre();
    mnu_Menu->SetScreenSize(gfx_Manager.width, gfx_Manager.height);
    return true;
}

// The one way back for a failed change, a No, an answer that came too late and an ended trial. It
// resets the wish and both lists as well, so that accepting once more does not start the same
// trial again.
static void GoBack() {
    ChangeTo(display.before);
    display.asked = display.before;
    SelectMode(display.before);
    mode_ChooseAntialiasing(display.before.antialiasing);
    options_Page.Hide("QUERY_WINDOW");
    options_Mode = OPTIONS_IDLE;
}

static void Try() {
    options_Mode = OPTIONS_MODE_ON_TRIAL;
    display.worked = ChangeTo(display.asked);
    // Taken after the change, so the time which that needs does not shorten the time to answer.
    display.deadline = time_TickMs() + ANSWER_MS;
    if (!display.worked) {
        // This makes the state idle again, and so mode_Tick does not go on to ask.
        GoBack();
        options_Page.Show("ERROR_WINDOW");
    }
}

static void Ask() {
    bool canAnswer = mnu_Menu->IsActiveScreen(options_Page.screen);
    // The difference is taken unsigned and then read as signed, so it stays right when the tick
    // counter wraps, and falls to 0 or below once the time is up.
    int left = static_cast<int>(display.deadline - time_TickMs());
    auto* question = options_Page.Find<_StaticWnd>("STATIC_QUESTION");
    if (canAnswer && left > 0) {
        // Rounded up to whole seconds: 10000 ms show 10, 9001 still 10, and the last millisecond
        // shows 1.
        if (question)
            question->SetText(
                main_ExpandPlaceholders(question->LookUpText("KEEP_REZ_TIMER"), std::to_string((left + 999) / 1000)));
        if (!options_Page.IsVisible("QUERY_WINDOW")) options_Page.Show("QUERY_WINDOW");
        return;
    }
    // Reached when the time is up or another screen is in front. The error window is shown only in
    // the first case, where the player can see it.
    GoBack();
    if (canAnswer) options_Page.Show("ERROR_WINDOW");
}

// In MODE_CHOSEN nothing has been changed yet, but the state and the windows must go back there
// too.
void mode_EndTrial() {
    if (options_Mode == OPTIONS_MODE_CHOSEN || options_Mode == OPTIONS_MODE_ON_TRIAL) GoBack();
}

void mode_Tick() {
    if (options_Mode == OPTIONS_MODE_CHOSEN) Try();
    if (options_Mode == OPTIONS_MODE_ON_TRIAL) Ask();   // at once: the new mode's first frame shows the question
}

static void OnNo(MenuEvent, const WindowEvent&, int) {
    if (options_Mode == OPTIONS_MODE_ON_TRIAL) GoBack();
}

// Only now does the program start in that mode, too.
static void OnYes(MenuEvent, const WindowEvent&, int) {
    // A press counts only while the question stands; after a timeout the old mode is already back.
    if (options_Mode != OPTIONS_MODE_ON_TRIAL) return;
    // Idle before leaving: a mode_EndTrial on the way out then finds no trial to undo.
    options_Mode = OPTIONS_IDLE;
    options_Page.Hide("QUERY_WINDOW");
    cfg_Settings.video_width = display.asked.width;
    cfg_Settings.video_height = display.asked.height;
    cfg_Settings.antialias_mode = gfx_Manager.requestedAaMode = display.asked.antialiasing;
    // The settings were already saved when the player accepted, but still with the old mode, so
    // they are written a second time.
    cfg_SaveGameCfg();
    options_Leave();
}

void mode_SetUpPage(const ScreenWindows& page) {
    page.On("RESOLUTION", HEAR_ITEMS, OnResolution);
    page.On("ANTIALIAS", HEAR_ITEMS, OnAntialiasing);
    page.On("QUERY_YES", HEAR_PRESS, OnYes);
    page.On("QUERY_NO", HEAR_PRESS, OnNo);
}
