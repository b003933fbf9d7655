#include "hud/overlays/tips.h"
#include "cine/cine.h"
#include "combat/player/player.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/settings/profile.h"
#include "game/settings/settings.h"
#include "game/text/gametext.h"
#include "game/ticks.h"
#include "hud/map/map.h"
#include "hud/markers.h"
#include "input/input.h"
#include <algorithm>
#include <utility>

static constexpr int KEYBOARD_TICKS = 10 * TICKS_PER_SECOND, GAMEPLAY_TICKS = 20 * TICKS_PER_SECOND;
static constexpr int FADE_TICKS = 64;
static constexpr int FIGHT_TICKS = 5 * TICKS_PER_SECOND;   // how long a fight goes on after the last shot

static constexpr struct {
    TipId tip;
    const char* key;
} TIP_TEXTS[] = {
    {KB_GROUND, "KB_GROUND"},
    {KB_GROUNDH, "KB_GROUNDH"},
    {KB_HELO, "KB_HELO"},
    {KB_BOAT, "KB_BOAT"},
    {KB_EMPLACED, "KB_EMPLACED"},
    {KB_NVG, "KB_NVG"},
    {KB_SCOPEELEVATION, "KB_SCOPEELEVATION"},
    {KB_SPECTATORBEGIN, "KB_SPECTATORBEGIN"},
    {GP_AAS_BEGIN, "GP_AAS_BEGIN"},
    {GP_AAS_LOSTOURCAMP, "GP_AAS_LOSTOURCAMP"},
    {GP_AAS_GAINEDOURCAMP, "GP_AAS_GAINEDOURCAMP"},
    {GP_SCOPE_USEBINOC, "GP_SCOPE_USEBINOC"},
    {GP_BINOC_RANGE, "GP_BINOC_RANGE"},
    {GP_MORTAR_USEDESIGNATOR, "GP_MORTAR_USEDESIGNATOR"},
    {GP_DESIGNATOR_HELPMORTAR, "GP_DESIGNATOR_HELPMORTAR"},
    {GP_ARMORY, "GP_ARMORY"},
};

static TipsBox box;

const TipsBox& mrclippy_Get() { return box; }

void mrclippy_Reset(bool clearCounters) {
    if (clearCounters) box = {};
    box.tip = TIP_NONE;
    box.countdown = box.fight = 0;
}

// They need the picture for themselves.
static bool IsPlayerBusy() {
    return player_State.zoomed || player_State.zoom_pending || box.fight > 0 || hud_MapCoversView() ||
           game_Session.kill_list || cine_IsCameraActive();
}

static void CountAsSeen(int tip) {
    PlayerProfile* player = profile_Current();
    if (!player) return;
    bool again = player->tipsSeen >> tip & 1;
    (again ? player->tipsKnown : player->tipsSeen) |= 1 << tip;
}

void mrclippy_Tick() {
    box.fight = inp_IsActionHeld(ACTION_FIRE) || hud_IsUnderFire() ? FIGHT_TICKS : std::max(box.fight - 1, 0);
    if (box.countdown <= 0 || IsPlayerBusy()) return;
    if (!std::exchange(box.seen, true)) CountAsSeen(box.tip);
    --box.countdown;
}

bool mrclippy_IsShowing() { return box.countdown > FADE_TICKS && !IsPlayerBusy(); }
void mrclippy_Dismiss() { box.countdown = std::min(box.countdown, FADE_TICKS); }

static void Show(TipId tip) {
    bool keyboard = mrclippy_IsKeyboardTip(tip);
    if (!(keyboard ? cfg_Settings.enable_keyboardtips : cfg_Settings.enable_gameplaytips)) return;
    if (profile_Current() && profile_Current()->tipsKnown >> tip & 1) return;
    box.seen = false;
    box.tip = tip;
    box.countdown = keyboard ? KEYBOARD_TICKS : GAMEPLAY_TICKS;
}

static void ShowAtMost(TipId tip, int* shown, int limit) {
    if (*shown >= limit) return;
    Show(tip);
    ++*shown;
}

void mrclippy_OnEvent(int event) {
    switch (event) {
    case TIP_GROUND_VEHICLE:
        return Show(KB_GROUND);
    case TIP_GROUND_VEHICLE_MOUSE:
        return Show(KB_GROUNDH);
    case TIP_HELICOPTER:
        return Show(KB_HELO);
    case TIP_BOAT:
        return Show(KB_BOAT);
    case TIP_EMPLACED_GUN:
        return Show(KB_EMPLACED);
    case TIP_SPECTATOR:
        return Show(KB_SPECTATORBEGIN);
    case TIP_LATE:
        return Show(GP_ARMORY);
    case TIP_NIGHT_VISION_ON:
        return ShowAtMost(KB_NVG, &box.nvgShown, 1);
    case TIP_BINOCULARS_ON:
        return ShowAtMost(GP_BINOC_RANGE, &box.rangeShown, 1);
    case TIP_ELEVATION_ON:
        return ShowAtMost(box.scopeShown % 2 ? GP_SCOPE_USEBINOC : KB_SCOPEELEVATION, &box.scopeShown, 4);
    case TIP_DESIGNATOR_ON:
        return ShowAtMost(GP_MORTAR_USEDESIGNATOR, &box.mortarShown, 2);
    case TIP_LASER_ON:
        return ShowAtMost(GP_DESIGNATOR_HELPMORTAR, &box.designatorShown, 2);
    case TIP_ELEVATION_OFF:
    case TIP_DESIGNATOR_OFF:
    case TIP_LASER_OFF:
        if (!box.seen) return;   // it comes now
        [[fallthrough]];
    case TIP_SEAT_LEFT:
    case TIP_NIGHT_VISION_OFF:
    case TIP_BINOCULARS_OFF:
        return mrclippy_Dismiss();
    }
}

std::string mrclippy_GetText() {
    if (box.countdown < 1 || IsPlayerBusy()) return {};
    for (const auto& row : TIP_TEXTS)
        if (row.tip == box.tip) return mrclippy_ExpandText(text_GetGameStringOr("Tips", row.key, row.key));
    return {};
}

std::string mrclippy_GetBindingText(std::string_view actionName) {
    int action = inp_FindAction(actionName);
    return action < 0 ? "???" : inp_FormatBinding(action);
}

std::string mrclippy_ExpandText(std::string_view text) {
    std::string out;
    for (size_t at = 0; at < text.size(); ++at) {
        std::string_view rest = text.substr(at);
        if (rest.starts_with("\\n") || rest.starts_with("\\t")) {
            out += text[++at] == 'n' ? '\n' : '\t';
        } else if (rest.starts_with('$')) {
            std::string_view name = rest.substr(1, rest.find('$', 1) - 1);
            out += mrclippy_GetBindingText(name);
            at += name.size() + 1;
        } else {
            out += text[at];
        }
    }
    return out;
}
