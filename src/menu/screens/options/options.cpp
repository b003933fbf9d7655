/*
 * Fills the options' windows from the stored settings, lets volume and gamma be heard and seen
 * while they are moved, and stores the rest on acceptance. A page is set up once with its handlers
 * and refreshed whenever it opens; the refresh sets options_Page, through which the shared
 * functions find their windows. Accepting stores the values, then the expansion, then saves, and
 * either leaves or starts the trial of a display mode, which leaves later by itself. The state
 * options_Mode is shared by the capture of a key and that trial, and one tick function serves
 * both.
 */
#include "menu/screens/options/options.h"
#include "audio/music/music.h"
#include "audio/output.h"
#include "core/text/names.h"
#include "game/settings/expansions.h"
#include "game/settings/profile.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/machine/adapter.h"
#include "gfx/ghw/machine/caps.h"
#include "menu/frontend.h"
#include "menu/widgets/buttons/radio.h"
#include "menu/widgets/lists/list.h"
#include "menu/widgets/text/multiedit.h"
#include "render/manager/manager.h"

// One variable for the capture and the trial, so the two cannot go on at the same time.
OptionsMode options_Mode = OPTIONS_IDLE;
ScreenWindows options_Page{"OPTIONS"};

// This one is fixed, for what only the front end's screen has; options_Page may stand for the page
// in the game.
static constexpr ScreenWindows OPTIONS{"OPTIONS"};

// ---- For both screens ----

static void SetGamma(float gamma) {
    GhwCaps caps;
    // The capabilities are read only if the device exists and the query succeeded; otherwise the
    // gamma is left alone.
    if (Ghw::GetDevice() && Ghw::GetCaps(&caps) == 0 && caps.gamma) Ghw::SetGamma(gamma);
}

static void OnGamma(MenuEvent, const WindowEvent& data, int) {
    // The slider counts tenths: position 12 is a gamma of 1.2.
    SetGamma(static_cast<float>(data.As<ScrollEvent>().position) / GAMMA_STEPS);
}

static void OnMusicVolume(MenuEvent, const WindowEvent& data, int) { Music_SetVolume(data.As<ScrollEvent>().position); }

static void OnEffectsVolume(MenuEvent, const WindowEvent& data, int) {
    mnu_Menu->SetSoundVolume(data.As<ScrollEvent>().position);
}

void options_SetUpPage(const ScreenWindows& page) {
    page.On("GAMMA", HEAR_SCROLL, OnGamma);
    page.On("MUSICVOLUME", HEAR_SCROLL, OnMusicVolume);
    page.On("SOUNDFXVOLUME", HEAR_SCROLL, OnEffectsVolume);
    values_SetUpPage(page);
    mode_SetUpPage(page);
    ctrl_SetUpPage(page);
}

void options_RefreshPage(const ScreenWindows& page) {
    // Has to come first, while options_Page and options_Mode still describe the page on which the
    // capture began.
    ctrl_EndCapture();
    // Everything below looks its windows up through this, so it must be set before the lists and
    // values are filled.
    options_Page = page;
    options_Mode = OPTIONS_IDLE;
    page.Hide("QUERY_WINDOW");
    page.Hide("ERROR_WINDOW");
    mode_List();
    values_Show();
    ctrl_FillTable();
    // Pressed in any case: the other page may have left another device.
    if (auto* keyboard = page.Find<_RadioWnd>("KEYBOARD")) {
        // Cleared first, so that the second call is a change even if the button was already down.
        keyboard->SetChecked(false);
        keyboard->SetChecked(true);
    }
}

// Undoes what the sliders did at once, by applying the stored values again. On the way out through
// ACCEPT it runs after the storing, and so applies the new ones.
void options_Restore() {
    SetGamma(cfg_Settings.gamma);
    Music_SetVolume(cfg_Settings.music_volume);
    mnu_Menu->SetSoundVolume(cfg_Settings.SFXLevel);
}

// What takes long says so first.
static void ReloadEffects() {
    mnu_Menu->SetOverrideCursor("hourglas.tga");
    // Draws one frame with the hourglass, which the player sees during the loading below.
    mainmenu_DrawFrontEnd();
    mnu_Menu->ClearOverrideCursor();
    gfx_Manager.ApplyShaderLevel();
    gfx_Manager.ReloadEffects();
}

void options_Store() {
    // Copied before values_Store overwrites them, to tell below whether the sound output must be
    // restarted.
    const AudioSettings before{cfg_Settings.audio_channels, cfg_Settings.audio_rate};
    bool effectsChanged = values_WereEffectsChanged();
    values_Store();
    ctrl_Store();
    options_Restore();   // the same values, where the page has no slider for them
    const AudioSettings after{cfg_Settings.audio_channels, cfg_Settings.audio_rate};
    if (Ghw::GetDevice() && (before.speaker_mode != after.speaker_mode || before.rate != after.rate))
        aud_Restart(after);
    if (effectsChanged && Ghw::GetDevice()) ReloadEffects();
}

// To be called regularly: the countdown of a trial and the wait for a key both advance only here.
void options_QueryResolution() {
    if (options_Mode == OPTIONS_CAPTURING)
        ctrl_TickCapture();
    else
        mode_Tick();
}

// ---- OPTIONS ----

static constexpr int NO_EXPANSION = -1;
// An item's value in AVAIL_LIST is an index into this, so both are filled together.
static std::vector<Expansion> expansions;

static void DescribeExpansion(int index) {
    bool known = index >= 0 && index < std::ssize(expansions);
    OPTIONS.SetText("MOD_DESC", known ? expansions[static_cast<size_t>(index)].description : "");
}

static void ListExpansions() {
    expansions = exp_List();
    OPTIONS.Enable("RADIO_TAB_MODS", !expansions.empty());
    auto* list = OPTIONS.Find<_ListWnd>("AVAIL_LIST");
    if (!list) return;
    list->DeleteItem(LIST_ALL);
    list->InsertItemValue(list->LookUpText("NONE"), NO_EXPANSION);
    // Stays at NONE if the stored expansion is no longer among those found.
    int active = NO_EXPANSION;
    for (int i = 0; i < std::ssize(expansions); ++i) {
        const Expansion& expansion = expansions[static_cast<size_t>(i)];
        list->InsertItemValue(expansion.name, i);
        if (name_Same(expansion.folder, cfg_Settings.expansion)) active = i;
    }
    list->SelectItemByValue(active);
    DescribeExpansion(active);
}

// NONE stands for an empty folder name. If the choice is the one already in use, nothing is saved
// or switched.
static void StoreExpansion() {
    const auto* list = OPTIONS.Find<_ListWnd>("AVAIL_LIST");
    if (!list || !list->CountSelected()) return;
    int index = list->GetSelectedValue();
    bool known = index >= 0 && index < std::ssize(expansions);
    std::string chosen = known ? expansions[static_cast<size_t>(index)].folder : "";
    if (name_Same(chosen, cfg_Settings.expansion)) return;
    // Must come before the switch, for afterwards another expansion is the chosen one.
    profile_Save();   // with the loadouts of the one that is left
    exp_Choose(chosen);
    mainmenu_ExpansionChanged = true;
}

static void OnExpansion(MenuEvent, const WindowEvent& data, int) { DescribeExpansion(data.As<ListItemEvent>().value); }

static void OnPreset(MenuEvent, const WindowEvent&, int preset) {
    // Starts from the stored details, so whatever the preset does not set keeps its value. The
    // result goes to the windows only, and BACK still discards it.
    VideoOptions details = cfg_Settings;
    gfx_Manager.GetPresetOptions(&details, preset);
    values_ShowDetails(details);
    mode_ChooseAntialiasing(details.antialias_mode);
}

static void OnBack(MenuEvent, const WindowEvent&, int) { options_Restore(); }

static void OnAccept(MenuEvent, const WindowEvent&, int) {
    options_Store();
    StoreExpansion();
    options_SaveAndLeave();
}

// Saves before the trial, while the settings still hold the old display mode. If the program ends
// during the trial, it starts in the old one next time.
void options_SaveAndLeave() {
    profile_Save();
    cfg_SaveGameCfg();
    if (mode_IsNew())
        mode_BeginTrial();
    else
        options_Leave();
}

void options_Leave() {
    if (name_Same(options_Page.screen, OPTIONS.screen))
        mnu_Menu->PopScreen();
    else
        ingame_LeaveOptions();
}

void options_Setup() {
    options_SetUpPage(OPTIONS);
    OPTIONS.On("BACK", HEAR_PRESS, OnBack);
    OPTIONS.On("ACCEPT", HEAR_PRESS, OnAccept);
    // The last argument reaches the handler as its number, so one handler serves the three
    // presets.
    OPTIONS.On("VIDEODEFAULT", HEAR_PRESS, OnPreset, PRESET_DEFAULT);
    OPTIONS.On("VIDEOQUALITY", HEAR_PRESS, OnPreset, PRESET_QUALITY);
    OPTIONS.On("VIDEOPERFORMANCE", HEAR_PRESS, OnPreset, PRESET_PERFORMANCE);
    OPTIONS.On("AVAIL_LIST", HEAR_ITEMS, OnExpansion);
    OPTIONS.On("UPDATE", HEAR_PRESS, options_RunUpdate);
}

void options_Refresh() {
    // First, because it makes OPTIONS the current page and brings its windows to a known state.
    options_RefreshPage(OPTIONS);
    OPTIONS.Show("PRESET_NOTE", Ghw::IsSoftware());
    ListExpansions();
    bink_ShowMenuVideo(VIDEO_HEADER);
    bink_ShowMenuVideo(VIDEO_FOOTER);
    bink_HideMenuVideo(VIDEO_MAIN);
}
