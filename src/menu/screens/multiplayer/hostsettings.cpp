// The host screen's windows for single settings. A value that a window does not offer is added to it, so that it stays
// until the player chooses another.
#include "core/text/names.h"
#include "core/text/textres.h"
#include "game/settings/settings.h"
#include "menu/screens/multiplayer/multiplayer.h"
#include "menu/widgets/lists/spinlist.h"
#include "menu/widgets/text/edit.h"

// Each row ties an edit field to its setting through a pointer to member, so that filling and
// reading walk the same rows and cannot drift apart.
static constexpr struct {
    const char* window;
    std::string GameSettings::*setting;
    size_t most;   // as "game.cfg" keeps of it: a longer password would be another one after the next start
} TEXTS[] = {
    {"GAME_NAME", &GameSettings::game_name, 31},        {"SERVER_PASSWORD", &GameSettings::mphostgamepassword, 16},
    {"SERVER_MESSAGE", &GameSettings::servermsg, 127},  {"BLUE_PW", &GameSettings::mphostsidepassworda, 16},
    {"RED_PW", &GameSettings::mphostsidepasswordb, 16}, {"SPECTATOR_PW", &GameSettings::mphostspectatorpassword, 63},
};

static constexpr struct {
    const char* window;
    int GameSettings::*setting;
} NUMBERS[] = {
    {"SERVERTYPE", &GameSettings::dedicated},
    {"SERVER_LANONLY", &GameSettings::mpskyharborhostlanonly},
    {"CONNECTIONSPEED", &GameSettings::qzisptype},
    {"REPLAY", &GameSettings::replay},
    {"DELAY", &GameSettings::startdelay},
    {"RESPAWN", &GameSettings::respawn_time},
    {"TIME", &GameSettings::time_limit},
    {"KILL_LIMIT", &GameSettings::max_kills},
    {"MAX_SCORE", &GameSettings::max_score},
    {"MAX_KOTH", &GameSettings::kothlimit},
    {"MAX_PLAYERS", &GameSettings::mpmaxplayers},
    {"MAX_FF_KILLS", &GameSettings::maxfriendlykills},
    {"TEAM_CHOOSE", &GameSettings::changeteam},
    {"PUNT_VOTES", &GameSettings::puntvote},
    {"TAKEOVER_TIME", &GameSettings::teamchange_time},
    {"LFP_TAKEOVER", &GameSettings::mp_lfp_takeoverspeed},
    {"ALLOW_AI", &GameSettings::enable_ai},
    {"TOD_CONTINUITY", &GameSettings::mptodcontinuity},
};

// The choices are 0 and 1, and choiceThatSets is the one that goes with a set bit. With
// RULE_NO_TRACERS set, TRACERS shows 0; with RULE_TEAM_TRIGGERS_CLAYMORES set, CLAYMORE_PREF shows
// 1. A clear bit shows the other choice.
static constexpr struct {
    const char* window;
    MatchRuleBits bit;
    int choiceThatSets;
} RULES[] = {
    {"TEAM_FF", RULE_NO_FRIENDLY_FIRE, 0},
    {"FRIENDLY_TAG", RULE_NO_FRIENDLY_TAGS, 0},
    {"FF_WARNING", RULE_NO_FRIENDLY_FIRE_WARNING, 0},
    {"TRACERS", RULE_NO_TRACERS, 0},
    {"CLAYMORE_PREF", RULE_TEAM_TRIGGERS_CLAYMORES, 1},
};

static _SpinListWnd* Spin(const char* window) { return HostWindows::Find<_SpinListWnd>(window); }

// A result of SelectValue below the item count means that the value was found. Otherwise a line is
// added: a stored 45 that the list lacks gets the text "45" and the value 45, which
// hostscr_ReadSettings then takes back unchanged.
static void ShowValue(const char* window, int value) {
    _SpinListWnd* spin = Spin(window);
    if (!spin || spin->SelectValue(value) < spin->GetItemCount()) return;
    spin->SetCurrent(spin->InsertItem(std::to_string(value), value));
}

// ---- The country: the first letters of its line ----

static constexpr size_t COUNTRY_LENGTH = 3;

static void ShowCountry() {
    _SpinListWnd* spin = Spin("GAME_LOCATION");
    if (!spin) return;
    const std::string& country = cfg_Settings.country;
    int index = 0;
    // Compares the first three letters of each line with the stored country. If no line matches,
    // index ends at the item count, and the country itself is added as a line and chosen.
    while (index < spin->GetItemCount() && !name_Same(spin->GetItemText(index).substr(0, COUNTRY_LENGTH), country))
        ++index;
    spin->SetCurrent(index < spin->GetItemCount() ? index : spin->InsertItem(country, index));
}

// ---- How many players a connection carries ----

static int hostscr_RecommendedPlayers(int speed) {
    // Indexed by the value of the connection choice, 0 to 18: speed 4 gives 3 players, speed 18
    // gives 64. A speed outside the table gives 0. A further choice in the window needs an entry
    // here.
    static constexpr int PLAYERS[] = {1, 2, 2, 2, 3, 3, 4, 5, 6, 8, 9, 11, 14, 16, 21, 23, 26, 32, 64};
    return speed >= 0 && speed < std::ssize(PLAYERS) ? PLAYERS[speed] : 0;
}

static void ShowRecommendation(int speed) {
    auto* label = HostWindows::Find<_StaticWnd>("STATIC_MAXPLAYERS_RECOMMENDATION");
    if (label) label->SetText(txt_Fill(label->LookUpText("MAX_PLAYERS"), {hostscr_RecommendedPlayers(speed)}));
}

// Takes the speed from the event, since the setting keeps its old value until hostscr_ReadSettings
// runs.
static void hostscr_OnConnectionSpeed(MenuEvent, const WindowEvent& data, int) {
    ShowRecommendation(data.As<SpinEvent>().value);
}

void hostscr_RegisterSettings() { HostWindows::PAGE.On("CONNECTIONSPEED", HEAR_SPIN, hostscr_OnConnectionSpeed); }

// ---- All of them ----

void hostscr_FillSettings() {
    for (const auto& row : TEXTS)
        if (auto* edit = HostWindows::Find<_EditWnd>(row.window)) edit->SetText(cfg_Settings.*row.setting);
    for (const auto& row : NUMBERS) ShowValue(row.window, cfg_Settings.*row.setting);
    for (const auto& row : RULES) {
        bool isSet = cfg_Settings.mpattrib & row.bit;
        ShowValue(row.window, isSet ? row.choiceThatSets : 1 - row.choiceThatSets);
    }
    // The list shows only whether there is a limit: 8 and -1 both appear as 1.
    ShowValue("ALLOW_SPECTATORS", cfg_Settings.mpnumspectatorsmax != 0);
    ShowCountry();
    ShowRecommendation(cfg_Settings.qzisptype);
}

// The way back from the windows to the settings. Where a window is missing, its setting stays as
// it was.
void hostscr_ReadSettings() {
    for (const auto& row : TEXTS)
        if (auto* edit = HostWindows::Find<_EditWnd>(row.window))
            cfg_Settings.*row.setting = edit->GetText().substr(0, row.most);
    for (const auto& row : NUMBERS)
        if (auto* spin = Spin(row.window)) cfg_Settings.*row.setting = spin->GetCurrentValue();
    for (const auto& row : RULES)
        if (auto* spin = Spin(row.window)) cfg_SetRuleBit(row.bit, spin->GetCurrentValue() == row.choiceThatSets);
    if (auto* spin = Spin("ALLOW_SPECTATORS")) {
        int& most = cfg_Settings.mpnumspectatorsmax;
        // Choice 0 stores 0. Any other choice keeps a limit that is already there, say 8, because
        // the list never showed the number, and turns 0 into -1.
        most = !spin->GetCurrentValue() ? 0 : most ? most : -1;
    }
    if (auto* spin = Spin("GAME_LOCATION"))
        cfg_Settings.country = std::string(spin->GetCurrentText().substr(0, COUNTRY_LENGTH));
}
