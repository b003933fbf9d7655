// The options' values: a table says which window shows which setting, and both directions follow it.
#include "game/settings/profile.h"
#include "gfx/ghw/machine/caps.h"
#include "menu/screens/options/options.h"
#include "menu/widgets/buttons/check.h"
#include "menu/widgets/lists/combo.h"
#include "menu/widgets/lists/spinlist.h"
#include <algorithm>
#include <cmath>
#include <map>

// A window and the value that it shows. A page may make it a list, a combo box, a spin list, a slider, a check box or a
// radio button; the last two stand for one value each.
template <typename Record> struct ValueRow {
    const char* window;
    // A pointer to a member, so that the same row can read one record and write another.
    int Record::*value;
    // Only for check boxes and radio buttons: a value other than the checked one shows as not
    // ticked. WDM_RATE, for example, stands for 44100 or 22050.
    int checked = 1, unchecked = 0;
};

// Each up to what the machine should be asked for.
static constexpr ValueRow<VideoOptions> DETAILS[] = {
    {"TERRAINPOLY", &VideoOptions::terrain_polydetail}, {"TERRAINTEX", &VideoOptions::terrain_texdetail},
    {"OBJECTPOLY", &VideoOptions::object_polydetail},   {"OBJECTDETAIL", &VideoOptions::object_polydetail},
    {"OBJECTTEX", &VideoOptions::object_texdetail},     {"WATERQUALITY", &VideoOptions::water_quality},
    {"SHADOWQUALITY", &VideoOptions::shadow_quality},   {"PARTICLES", &VideoOptions::particle_density},
    {"FBEFFECTS", &VideoOptions::fbeffects_level},      {"TEXFILTER", &VideoOptions::texfilter_level},
    {"SHADERUSAGE", &VideoOptions::shader_usage_level}, {"TEXCOMPRESSION", &VideoOptions::texcompression_level},
};

// Gamma is missing because it is no whole number, and the speakers because several buttons share
// one setting; both are handled by hand when showing and storing.
static constexpr ValueRow<GameSettings> SETTINGS[] = {
    {"16x9DISPLAY", &GameSettings::display_16x9},
    {"SOUNDFXVOLUME", &GameSettings::SFXLevel},
    {"DIALOGVOLUME", &GameSettings::DialogueLevel},
    {"MUSICVOLUME", &GameSettings::music_volume},
    {"WDM_RATE", &GameSettings::audio_rate, 44100, 22050},
    {"SLOT_MACHINE", &GameSettings::enable_slotmachine},
    {"XHAIR_APPEARANCE", &GameSettings::xhair_appearance},
    {"XHAIR_COLOR", &GameSettings::xhair_color},
    {"XHAIR_SPREAD", &GameSettings::xhair_spread},
    {"MAP_TURNS", &GameSettings::map_turns},
    {"MR_CLIPPY_KEYBOARD", &GameSettings::enable_keyboardtips},
    {"MR_CLIPPY_HINTS", &GameSettings::enable_gameplaytips},
};

// The last row is turned round: the window is ticked when noAutoMedic is 0.
static constexpr ValueRow<PlayerProfile> PROFILE[] = {
    {"INVERT_MOUSE", &PlayerProfile::invertMouse},
    {"MOUSE_SENSITIVITY", &PlayerProfile::mouseSensitivity},
    {"ENABLE_JOYSTICK", &PlayerProfile::joystick},
    {"INVERT_JOYSTICK", &PlayerProfile::invertJoystick},
    {"ENABLE_FORCE_FEEDBACK", &PlayerProfile::forceFeedback},
    {"OPTIONS_AUTORELOAD", &PlayerProfile::autoReload},
    {"OPTIONS_AUTOMEDIC", &PlayerProfile::noAutoMedic, 0, 1},
};

static constexpr const char* TIPS_AGAIN = "TIPS_AGAIN";   // a wish, and no setting: who comes back finds it unticked

// The first row is also what is shown for a number of channels that has no button.
static constexpr struct {
    const char* window;
    int channels;
} SPEAKERS[] = {{"WDM_AUDIO_2", 2}, {"WDM_AUDIO_4", 4}, {"WDM_AUDIO_6", 6}, {"WDM_AUDIO_7", 7}, {"WDM_AUDIO_8", 8}};

// Gamma is in tenths, so its slider runs from 0.5 to 2.0.
static constexpr struct {
    const char* window;
    int least, most;
} SLIDERS[] = {{"GAMMA", 5, 20},
               {"SOUNDFXVOLUME", 0, 255},
               {"DIALOGVOLUME", 0, 255},
               {"MUSICVOLUME", 0, 255},
               {"MOUSE_SENSITIVITY", 4, 511}};

// What each window showed at first. One that still shows it leaves the setting alone: that may be a value which the
// page cannot show.
static std::map<std::string_view, std::optional<int>> shown;

// ---- Windows of any class ----

static _ListWnd* AsList(_Window* window) {
    // A combo box is treated as the list inside it. A missing window gives null, as does one of
    // another class.
    auto* combo = dynamic_cast<_ComboWnd*>(window);
    return combo ? &combo->GetList() : dynamic_cast<_ListWnd*>(window);
}

// Empty for a missing window, for one of an unknown class and for a list without a selection; such
// a window has nothing to store.
static std::optional<int> ValueOf(_Window* window, int checked = 1, int unchecked = 0) {
    if (const _ListWnd* list = AsList(window))
        return list->CountSelected() ? std::optional(list->GetSelectedValue()) : std::nullopt;
    if (auto* spin = dynamic_cast<_SpinListWnd*>(window)) return spin->GetCurrentValue();
    if (auto* slider = dynamic_cast<_ScrollWnd*>(window)) return slider->GetPos();
    if (auto* check = dynamic_cast<_CheckWnd*>(window)) return check->GetCheck() == CHECK_ON ? checked : unchecked;
    return std::nullopt;
}

// A missing window fails each of the casts, so a page may leave out any row of the tables.
static void SetValue(_Window* window, int value, int checked = 1) {
    if (_ListWnd* list = AsList(window)) list->SelectItemByValue(value);
    if (auto* spin = dynamic_cast<_SpinListWnd*>(window)) spin->SelectValue(value);
    if (auto* slider = dynamic_cast<_ScrollWnd*>(window)) slider->SetPos(value);
    if (auto* check = dynamic_cast<_CheckWnd*>(window)) check->SetCheck(value == checked ? CHECK_ON : CHECK_OFF);
}

template <typename Rows, typename Record> static void ShowRows(const Rows& rows, const Record& record) {
    for (const auto& row : rows) SetValue(options_Page.Find(row.window), record.*row.value, row.checked);
}

template <typename Rows> static void RememberRows(const Rows& rows) {
    // Remembers what the window shows after it was filled and not what the record holds, since a
    // list may have no item for the stored value.
    for (const auto& row : rows) shown[row.window] = ValueOf(options_Page.Find(row.window), row.checked, row.unchecked);
}

static std::optional<int> ChangedValue(const char* window, int checked = 1, int unchecked = 0) {
    std::optional<int> now = ValueOf(options_Page.Find(window), checked, unchecked);
    // Empty means that there is nothing to store: the window shows what it did at first, or has no
    // value now.
    return now == shown[window] ? std::nullopt : now;
}

// Only changed windows write. This matters where two rows share a field, as OBJECTPOLY and
// OBJECTDETAIL do: the untouched one does not overwrite the other's new value.
template <typename Rows, typename Record> static void StoreRows(const Rows& rows, Record* record) {
    for (const auto& row : rows)
        if (auto value = ChangedValue(row.window, row.checked, row.unchecked)) record->*row.value = *value;
}

// ---- The settings ----

static int CheckedSpeakers() {
    // Stays 0 if the page has none of these buttons or none is pressed.
    int channels = 0;
    for (const auto& row : SPEAKERS) {
        auto* radio = options_Page.Find<_RadioWnd>(row.window);
        if (radio && radio->IsChecked()) channels = row.channels;
    }
    return channels;
}

static void ShowSpeakers() {
    const char* wanted = SPEAKERS[0].window;
    for (const auto& row : SPEAKERS)
        if (row.channels == cfg_Settings.audio_channels) wanted = row.window;
    if (auto* radio = options_Page.Find<_RadioWnd>(wanted)) radio->SetChecked(true);   // which clears its group
}

// Items above the recommended value stay in the list but are disabled. This covers lists and combo
// boxes; windows of other classes are passed over.
static void LimitDetails() {
    for (const auto& row : DETAILS) {
        _ListWnd* list = AsList(options_Page.Find(row.window));
        for (int item = 0; list && item < list->GetItemCount(); ++item)
            list->EnableItem(item, list->GetItemValue(item) <= cfg_RecommendedVideo.*row.value);
    }
}

// Without a joystick its own options mean nothing.
static void EnableJoystickOptions() {
    // An empty value does not equal 1, so a page without this window counts as having no joystick.
    bool on = ValueOf(options_Page.Find("ENABLE_JOYSTICK")) == 1;
    options_Page.Enable("INVERT_JOYSTICK", on);
    options_Page.Enable("ENABLE_FORCE_FEEDBACK", on);
}

// A press on an arrow is a twentieth of the way, and one beside the shuttle a tenth.
static void SetRange(_ScrollWnd* slider, int least, int most) {
    // Rounded up, and at least 1, so that a short range can still be moved. 0 to 255 gives a step
    // of 13 and a page of 26; 5 to 20 gives 1 and 2.
    const int step = std::max((most - least + 19) / 20, 1);
    slider->SetStep(step);
    slider->SetPage(2 * step);
    slider->SetRange(least, most);
}

void values_Show() {
    // The ranges come before the values, which are positions within them.
    for (const auto& row : SLIDERS)
        if (auto* slider = options_Page.Find<_ScrollWnd>(row.window)) SetRange(slider, row.least, row.most);
    LimitDetails();
    values_ShowDetails(cfg_Settings);
    ShowRows(SETTINGS, cfg_Settings);
    if (const PlayerProfile* profile = profile_Current()) ShowRows(PROFILE, *profile);
    SetValue(options_Page.Find(TIPS_AGAIN), 0);
    // Rounded, because a product just below a whole number would otherwise lose a step.
    SetValue(options_Page.Find("GAMMA"), static_cast<int>(std::lround(cfg_Settings.gamma * GAMMA_STEPS)));
    ShowSpeakers();
    EnableJoystickOptions();

    // Only after every window has been filled, since what they show now is the measure for any
    // later change.
    RememberRows(DETAILS);
    RememberRows(SETTINGS);
    RememberRows(PROFILE);
    shown["GAMMA"] = ValueOf(options_Page.Find("GAMMA"));
    // This key names no window but the whole group of speaker buttons.
    shown["WDM_AUDIO"] = CheckedSpeakers();
}

// Leaves the remembered values alone, so that details from a preset count as changed and are
// stored on acceptance.
void values_ShowDetails(const VideoOptions& details) {
    ShowRows(DETAILS, details);
    // Its row stands in the other table, so it is set here for the presets.
    SetValue(options_Page.Find("16x9DISPLAY"), details.display_16x9);
}

void values_ShowMouseDefaults() {
    const PlayerProfile defaults;
    // The rows whose names begin with OPTIONS_ belong to the game and not to mouse or joystick,
    // and keep what they show.
    for (const auto& row : PROFILE)
        if (!std::string_view(row.window).starts_with("OPTIONS_"))
            SetValue(options_Page.Find(row.window), defaults.*row.value, row.checked);
    // The joystick's box may just have changed without a press, and the options that depend on it
    // must follow.
    EnableJoystickOptions();
}

void values_Store() {
    StoreRows(DETAILS, static_cast<VideoOptions*>(&cfg_Settings));
    StoreRows(SETTINGS, &cfg_Settings);
    // Without a profile its windows are passed over, as they were in values_Show.
    if (PlayerProfile* profile = profile_Current()) {
        StoreRows(PROFILE, profile);
        if (ValueOf(options_Page.Find(TIPS_AGAIN)) == 1) profile->tipsSeen = profile->tipsKnown = 0;
    }
    if (auto gamma = ChangedValue("GAMMA")) cfg_Settings.gamma = static_cast<float>(*gamma) / GAMMA_STEPS;
    // With 5 channels stored, the page shows the button for 2; as long as the player does not
    // touch the group, the 5 remains.
    if (int channels = CheckedSpeakers(); channels != shown["WDM_AUDIO"]) cfg_Settings.audio_channels = channels;
}

// Asks whether there is a changed value and not what it is, so a change to 0 counts too.
bool values_WereEffectsChanged() { return ChangedValue("TEXFILTER") || ChangedValue("SHADERUSAGE"); }

void values_SetUpPage(const ScreenWindows& page) {
    page.On("ENABLE_JOYSTICK", HEAR_PRESS, [](MenuEvent, const WindowEvent&, int) { EnableJoystickOptions(); });
}
