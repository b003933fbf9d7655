// LAN_MULTI_PLAYER: who plays, which games there are on the LAN, and the way into one of them.
#include "net/session/joining/lan.h"
#include "combat/weapons/availability.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/settings/profile.h"
#include "menu/cache/caches.h"
#include "menu/frontend.h"
#include "menu/screens/multiplayer/multiplayer.h"
#include "menu/widgets/buttons/check.h"
#include "menu/widgets/lists/list.h"
#include "menu/widgets/lists/spinlist.h"
#include "menu/widgets/text/edit.h"
#include "missions/missiontable.h"
#include "net/session/joining/errors.h"
#include "net/session/manager.h"
#include "net/session/session.h"
#include "platform/system/timer.h"
#include "vexa/text/address.h"
#include <algorithm>
#include <map>
#include <utility>

static constexpr ScreenWindows LAN{"LAN_MULTI_PLAYER"};
static constexpr size_t GAMES_MOST = 32;   // in the list
static constexpr size_t LINE_MOST = 255;

struct FoundGame {
    std::string address, text;
    uint32_t flags;   // ServerFlags
    bool operator==(const FoundGame&) const = default;
};

static struct {
    bool runs = false;
    uint32_t start = 0;   // milliseconds of the system
    std::vector<FoundGame> found;
    std::string chosen;   // its address; whoever comes back from a refusal finds it chosen
} search;

static _ListWnd* Games() { return LAN.Find<_ListWnd>("LAN_GAME_LIST"); }

// Watching is offered only where the chosen game allows it. A tick that nobody sees is gone: it would hold for whatever
// game is joined next.
static void OfferWatching(uint32_t flags) {
    LAN.Show("JOIN_WATCH", flags & SERVER_SPECTATORS);
    if (auto* check = LAN.Find<_CheckWnd>("JOIN_WATCH"); check && !check->IsVisible()) check->SetCheck(CHECK_OFF);
    for (const char* window : {"STATIC_WATCH_PASSWORD", "WATCH_PASSWORD"})
        LAN.Show(window, flags & SERVER_SPECTATOR_PASSWORD);
}

static const FoundGame* ChosenGame() {
    if (!Games() || Games()->CountSelected() == 0) return nullptr;
    auto game = static_cast<size_t>(Games()->GetSelectedValue());
    return game < search.found.size() ? &search.found[game] : nullptr;
}

static void OfferJoining() {
    const FoundGame* game = ChosenGame();
    LAN.Enable("LAN_JOINGAME", game != nullptr);
    OfferWatching(game ? game->flags : 0);
}

// ---- The search ----

// Most games answer within a moment, all that there are to the second question.
static void ShowProgress() {
    static constexpr uint32_t PATIENCE = 4000;   // milliseconds
    bool waits = search.runs && time_TickMs() - search.start < PATIENCE;
    LAN.SetTextByKey("LAN_SEARCH", waits ? "MP_STATUS_SEARCHING" : "MP_SEARCH");
    LAN.SetTextByKey("LAN_HINT", waits ? "LAN_LOOKING" : "LAN_NO_GAMES");
    LAN.Show("LAN_HINT", Games() && !Games()->GetItemCount());
}

static void ListGames(std::vector<FoundGame> games) {
    if (const FoundGame* game = ChosenGame()) search.chosen = game->address;
    search.found = std::move(games);
    mnu_Menu->ClearLanGames();
    for (const FoundGame& game : search.found) mnu_Menu->AddLanGame({game.text, game.address});
    if (!Games()) return;
    const int firstRow = Games()->GetFirstRow();
    Games()->DeleteItem(LIST_ALL);
    for (const FoundGame& game : search.found) {
        int item = Games()->InsertItemValue(game.text, Games()->GetItemCount());
        if (game.address == search.chosen) Games()->SelectItem(item);
    }
    Games()->ScrollTo(std::min(firstRow, Games()->GetItemCount() - 1));
    OfferJoining();
}

static bool BeginSearch() {
    ListGames({});
    bool online = cfg_Settings.networkconnecttype == NET_ONLINE;   // then the lobby knows the socket, which stays open
    net_SetGameType(cfg_Settings.networkconnecttype);
    net_SetRole(ROLE_CLIENT);
    search.runs = net_SetSocketMode(online ? SOCKET_HOST : SOCKET_CLIENT) == 0 && net_JoinGame(/*lanSearch=*/true) == 0;
    search.start = time_TickMs();
    ShowProgress();
    return search.runs;
}

void lanscr_StartSearch() {
    if (!BeginSearch()) postscr_Show(net_GetStartErrorText(), "JOIN_FAILED");
}

static bool NeedsPassword(uint32_t flags) {
    constexpr uint32_t SIDES = SERVER_SIDE_A_PASSWORD | SERVER_SIDE_B_PASSWORD;
    return (flags & SERVER_PASSWORD) || (flags & SIDES) == SIDES;
}

// "Owls (2/8)  Capture the Flag, with a password"
static std::string Describe(const NetworkSession& session) {
    const VexaNPSessionInfo& game = session.info;
    const std::string& expansion = game.texts[1];
    std::string name = expansion.empty() ? game.name : game.name + " - " + expansion;
    name += text_Format(" (%d/%d)", game.players, game.maxPlayers);
    std::string kind = game_GetGameTypeName(net_GameTypeOf(session), /*form=*/0);
    if (NeedsPassword(net_FlagsOf(session)))
        kind += (kind.empty() ? "" : ", ") + mnu_LookupString("menutxt.bin", "LAN_PASSWORD");
    return FontCache_Plain(name.substr(0, LINE_MOST)) + (kind.empty() ? "" : "   <c4E565E>" + kind);
}

// The first game of each machine comes before any's second: so one that pretends to have forty hides nobody's.
static std::vector<const NetworkSession*> ChooseGames() {
    std::vector<const NetworkSession*> games = net_Sessions();
    std::map<uint32_t, int> counts;   // by address
    std::map<const NetworkSession*, int> turns;
    for (const NetworkSession* game : games) turns[game] = counts[game->address]++;
    std::ranges::stable_sort(games, {}, [&turns](const NetworkSession* game) { return turns[game]; });
    games.resize(std::min(games.size(), GAMES_MOST));
    return games;
}

static void EndSearch() {
    if (std::exchange(search.runs, false)) net_StopLanSearch();
}

// It goes on for as long as the screen is shown. Another page with a LAN_LIST has to ask again.
void lanscr_Tick() {
    static constexpr uint32_t SEARCH_MS = 30000;
    if (!search.runs) return;
    if (!mnu_Menu->IsActiveScreen(LAN.screen) && time_TickMs() - search.start > SEARCH_MS) return EndSearch();
    net_RefreshLanSearch();
    std::vector<FoundGame> games;
    for (const NetworkSession* session : ChooseGames())
        games.push_back(
            {VexaNet::AddrPortToText(session->address, session->port), Describe(*session), net_FlagsOf(*session)});
    if (games != search.found) ListGames(std::move(games));
    ShowProgress();
}

// ---- Joining ----

// A password in a hidden field was typed for another game, whose host alone should get it.
static std::string TextOf(const char* window) {
    auto* found = LAN.Find<_StaticWnd>(window);
    return found && found->IsVisible() ? found->GetText() : "";
}

static bool WantsToWatch() {
    auto* check = LAN.Find<_CheckWnd>("JOIN_WATCH");
    return check && check->IsVisible() && check->GetCheck() == CHECK_ON;
}

void lanscr_Join(std::string_view address) {
    if (mainmenu_Wish != WISH_NONE || address.empty()) return;
    game_ApplyWeaponAvailability(game_WeaponAvailability.data(), /*list=*/nullptr, {});
    auto* side = LAN.Find<_SpinListWnd>("JOIN_SIDE");   // 0: either
    net_JoinTarget = {.address = std::string(address),
                      .password = TextOf("JOIN_PASSWORD"),
                      .side = static_cast<int8_t>(side ? side->GetCurrentValue() - 1 : -1),
                      .only_watches = WantsToWatch(),
                      .spectator_password = TextOf("WATCH_PASSWORD")};
    mainmenu_Wish = WISH_JOIN;
}

static void lanscr_JoinSelected() {
    if (const FoundGame* game = ChosenGame()) lanscr_Join(game->address);
}

// ---- The screen ----

static void lanscr_OnSearch(MenuEvent, const WindowEvent&, int) { lanscr_StartSearch(); }
static void lanscr_OnJoinGame(MenuEvent, const WindowEvent&, int) { lanscr_JoinSelected(); }
static void lanscr_OnBack(MenuEvent, const WindowEvent&, int) { hostscr_Forget(); }

static void lanscr_OnGameListEvent(MenuEvent event, const WindowEvent&, int) {
    if (event == EVENT_ITEM_SELECTED) OfferJoining();
    if (event == EVENT_ITEM_ACTIVATED) lanscr_JoinSelected();
}

static void ChooseProfile(int index) {
    cfg_Settings.player_index = index;
    profile_Select(index);
}

static void lanscr_OnPlayerChoice(MenuEvent, const WindowEvent& data, int) {
    ChooseProfile(data.As<SpinEvent>().value);
}

// The chosen profile is offered even while nobody has a name.
static void ListProfiles(_SpinListWnd* choice) {
    choice->DeleteItem(SPIN_ALL);
    for (int i = 0; i < PROFILES; ++i) {
        const PlayerProfile& profile = profile_Store.profiles[static_cast<size_t>(i)];
        if (!profile.noName) choice->InsertItem(FontCache_Plain(profile.name), i);
    }
    if (!choice->GetItemCount()) choice->InsertItem(mlist_GetText("Menu", "CS_NONAME"), cfg_Settings.player_index);
    choice->SelectValue(cfg_Settings.player_index);
    ChooseProfile(choice->GetCurrentValue());
}

// ---- The name, which whoever comes here first is asked for ----

static _EditWnd* OwnName() { return LAN.Find<_EditWnd>("OWN_NAME"); }

static void (*afterName)() = nullptr;   // what waits for the answer

static void GoOn() {
    auto* then = std::exchange(afterName, nullptr);
    if (!then) return;
    EndSearch();   // the network is needed for another game
    then();
}

void lanscr_AskName(void (*then)()) {
    static constexpr char PAGE[] = "mp.mnu";
    afterName = then;
    bool asks = mnu_Menu->LoadScreenFile(PAGE, LAN.screen) == MENU_OK &&
                mnu_Menu->ActivateScreen(LAN.screen, PUSH_HISTORY) == MENU_OK && LAN.IsVisible("NAME_WINDOW");
    if (!asks) GoOn();
}

static void AskForName() {
    bool nameless = profile_Current() && profile_Current()->noName;
    LAN.Show("NAME_WINDOW", nameless);
    if (nameless && OwnName()) OwnName()->SetFocus();
}

static void OnName(MenuEvent event, const WindowEvent&, int) {
    if (event == EVENT_TEXT_CHANGED) OwnName()->Respell(profile_SpellInName);
}

static void OnNameAccepted(MenuEvent, const WindowEvent&, int) {
    std::string_view name = OwnName()->GetText();
    while (name.starts_with(' ')) name.remove_prefix(1);
    while (name.ends_with(' ')) name.remove_suffix(1);
    if (!profile_Current() || !profile_SetName(profile_Current(), name)) return OwnName()->SetFocus();
    profile_Save();
    LAN.Hide("NAME_WINDOW");
    if (auto* choice = LAN.Find<_SpinListWnd>("PLAYERCHOICE")) ListProfiles(choice);
    GoOn();
}

static void OnNamePutOff(MenuEvent, const WindowEvent&, int) { GoOn(); }

void lanscr_Setup() {
    LAN.On("PLAYERCHOICE", HEAR_SPIN, lanscr_OnPlayerChoice);
    LAN.On("LAN_SEARCH", HEAR_PRESS, lanscr_OnSearch);
    LAN.On("LAN_GAME_LIST", HEAR_ITEMS, lanscr_OnGameListEvent);
    LAN.On("LAN_JOINGAME", HEAR_PRESS, lanscr_OnJoinGame);
    LAN.On("BACK", HEAR_PRESS, lanscr_OnBack);
    LAN.On("OWN_NAME", HEAR_EDIT, OnName);
    LAN.On("NAME_ACCEPT", HEAR_PRESS, OnNameAccepted);
    LAN.On("NAME_LATER", HEAR_PRESS, OnNamePutOff);
}

void lanscr_Refresh() {
    if (auto* choice = LAN.Find<_SpinListWnd>("PLAYERCHOICE")) ListProfiles(choice);
    net_PurgeSessionList();
    cfg_Settings.networkconnecttype = NET_LAN;
    for (const char* online : {"STATIC_GAME_LOCATION", "GAME_LOCATION", "STATIC_SERVER_LANONLY", "SERVER_LANONLY"})
        HostWindows::PAGE.Hide(online);
    bink_ShowMenuVideo(VIDEO_HEADER);
    bink_ShowMenuVideo(VIDEO_FOOTER);
    bink_HideMenuVideo(VIDEO_MAIN);
    AskForName();
    BeginSearch();   // without a message: the player comes back here from it. SEARCH tells what is wrong
}

void lanscr_Deactivate() { EndSearch(); }
