// QZ_MULTI_PLAYER: the online service. All that it shows comes from the service's web servers and takes the place of
// the window SKYHARBOR; the handlers here find their windows by name on whatever page is up.
#include "menu/online.h"
#include "core/system.h"
#include "core/text/keyvalue.h"
#include "core/text/names.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/settings/profile.h"
#include "game/settings/settings.h"
#include "game/settings/switches.h"
#include "lobby/client.h"
#include "lobby/errors.h"
#include "lobby/gate.h"
#include "lobby/hosting.h"
#include "lobby/lobby.h"
#include "menu/cache/caches.h"
#include "menu/frontend.h"
#include "menu/ingame.h"
#include "menu/screens/multiplayer/joinlink.h"
#include "menu/screens/multiplayer/multiplayer.h"
#include "menu/web/client.h"
#include "menu/widgets/text/edit.h"
#include "net/session/joining/errors.h"
#include "net/session/joining/lan.h"
#include "net/session/manager.h"
#include "net/session/session.h"
#include "server/cycle.h"
#include <algorithm>
#include <array>
#include <utility>

// The way to the service's first page, a step a tick. Each waits for the one before.
enum OnlineStep {
    ONLINE_IDLE,
    ONLINE_ASKS_GATEWAY,
    ONLINE_WAITS_FOR_GATEWAY,
    ONLINE_CONNECTS,
    ONLINE_WAITS_FOR_LOBBY,
    ONLINE_WAITS_FOR_CHECK,   // of who the player is
    ONLINE_OPENS_START_PAGE
};

static struct {
    OnlineStep step = ONLINE_IDLE;
    int shown_kills = 0;
    std::string chosen_game;   // in the list
} online;

// ---- The page ----

// What is still on its way must not take the place of the next one.
static void ClearPage() {
    mnu_Menu->CancelPages();
    mnu_Menu->RemoveWindow(ONLINE.screen, ONLINE_PLACE);
    ONLINE.Show("BACK");   // the service's pages may hide and disable it
    ONLINE.Enable("BACK");
    hostscr_Forget();
}

// The text goes into a page of our own, where it must not become mark-up.
static std::string AsPageText(std::string_view text) {
    std::string encoded;
    for (char c : text) {
        const bool isPlain = (name_Lower(c) >= 'a' && name_Lower(c) <= 'z') || (c >= '0' && c <= '9') || c == ' ';
        encoded += isPlain ? std::string(1, c) : "&#" + std::to_string(static_cast<unsigned char>(c)) + ";";
    }
    return encoded;
}

static void ShowErrorText(std::string_view text) {
    ClearPage();
    mnu_Menu->OpenPage("qz_error.mnx", {{"@ERROR_MSG@", AsPageText(text)}});
}

void qzscr_ShowError(std::string_view key) {
    online.step = ONLINE_IDLE;
    qzscr_KeepLogin();
    ShowErrorText(mnu_LookupString("menutxt.bin", key.empty() ? "CVUNKNOWN" : key));
}

bool qzscr_ShowSentAway(int messageCode) {
    constexpr std::string_view CODE_PLACE = "[[$]]";
    if (!mnu_Menu) return false;
    // A game ends, and "Post Menu" says why.
    const bool inFrontEnd = mnu_Menu->GetActiveScreenName() && !mainmenu_IsInGameMenuUp();
    if (!inFrontEnd || mnu_Menu->LoadScreenFile("mp.mnu", ONLINE.screen) != MENU_OK) return true;
    std::string text = mnu_LookupString("menutxt.bin", "ERR_PUNTEDFROMSKYHARBOR");
    if (const size_t at = text.find(CODE_PLACE); at != text.npos)
        text.replace(at, CODE_PLACE.size(), std::to_string(messageCode));
    online.step = ONLINE_IDLE;
    ShowErrorText(text);
    if (!mnu_Menu->IsActiveScreen(ONLINE.screen)) mnu_Menu->ActivateScreen(ONLINE.screen, PUSH_HISTORY);
    return true;
}

// ---- The way to the first page ----

static void ShowWaiting() {
    ClearPage();
    mnu_Menu->OpenPage("qz_startup.mnx");
}

static void BeginVisit() {
    ShowWaiting();
    online.step = ONLINE_ASKS_GATEWAY;
}

void qzscr_OpenStartPage() {
    if (mnu_Menu->LoadScreenFile("mp.mnu", ONLINE.screen) != MENU_OK) return;
    BeginVisit();
    mnu_Menu->ActivateScreen(ONLINE.screen, PUSH_HISTORY);
}

// The lobby takes a finished game off its list.
static void WithdrawGame() {
    if (!lobby_IsActive()) return;
    QZUClientManager::StopHosting();
    QZUClientManager::StopPlaying();
}

// The socket that opens here is the lobby's and the next game's.
static void AskGateway() {
    if (lobby_Gate.done && lobby_Gate.use_junction && lobby_Gate.clear_junction)
        mnu_Menu->SetCookie("JUNCTIONCODE", "");
    net_SetGameType(NET_ONLINE);
    net_SetRole(ROLE_NONE);
    int failed = net_SetSocketMode(SOCKET_HOST) != 0 ? GATE_NO_SOCKET : QZUClientManager::StartGateQuery();
    if (failed) return qzscr_ShowError(lobby_GateErrorKey(failed, /*started=*/false));
    online.step = ONLINE_WAITS_FOR_GATEWAY;
}

static void WaitForGateway() {
    QZUClientManager::ParseGateReply();
    const GateState state = lobby_GateManager.state;
    if (state == GATE_ASKING) return;
    if (state < 0) return qzscr_ShowError(lobby_GateErrorKey(state, /*started=*/true));
    online.step = ONLINE_CONNECTS;
}

static void GoOn(int result, OnlineStep next) {
    if (result < 0) return qzscr_ShowError(lobby_ConnectErrorKey(result));
    online.step = next;
}

static void OpenFirstPage() {
    online.step = ONLINE_IDLE;
    if (!main_Switches.startPage.empty()) QZUClientManager::SetStartUrlTemplate(main_Switches.startPage);
    QZUClientManager::UpdateWebUrls();
    const std::string address = lobby_Gate.start_url;
    mnu_HideInLogs(lobby_GateManager.tag);
    net_Log("HTTP Getting \"%s\"", mnu_WithoutSecret(address).c_str());
    web_SetServiceHost(SERVICE_START_PAGE, address);
    if (address.empty() || mnu_Menu->OpenUrl(address) != MENU_OK) qzscr_ShowError("ERR_CANTOPENURL");
}

void qzscr_Tick() {
    if (online.step == ONLINE_ASKS_GATEWAY) WithdrawGame();
    // After a game its end may have to be read first.
    const bool isUp = mnu_Menu && mnu_Menu->IsActiveScreen(ONLINE.screen);
    switch (isUp ? online.step : ONLINE_IDLE) {
    case ONLINE_IDLE:
        return lanscr_Tick();
    case ONLINE_ASKS_GATEWAY:
        return AskGateway();
    case ONLINE_WAITS_FOR_GATEWAY:
        return WaitForGateway();
    case ONLINE_CONNECTS:
        if (QZUClientManager::IsLookingUpNames()) return;
        return GoOn(QZUClientManager::Connect(), ONLINE_WAITS_FOR_LOBBY);
    case ONLINE_WAITS_FOR_LOBBY:
        if (QZUClientManager::WaitConnected() != 1) GoOn(QZUClientManager::FinishConnectWait(), ONLINE_WAITS_FOR_CHECK);
        return;
    case ONLINE_WAITS_FOR_CHECK:
        if (QZUClientManager::WaitValidated() != 1)
            GoOn(QZUClientManager::FinishValidateWait(), ONLINE_OPENS_START_PAGE);
        return;
    case ONLINE_OPENS_START_PAGE:
        return OpenFirstPage();
    }
}

static void qzscr_OnBack(MenuEvent, const WindowEvent&, int) {
    online.step = ONLINE_IDLE;
    if (lobby_GateManager.state == GATE_ASKING) QZUClientManager::StopGateQuery();
    ClearPage();
    net_JoinTarget = {};
}

// ---- What a page's title asks for ----

// Pages also arrive while a mission runs, or while the player is elsewhere in the menus.
static bool MayPageAct() {
    return mnu_Menu->IsActiveScreen(ONLINE.screen) && !mainmenu_IsInGameMenuUp() && mainmenu_Wish == WISH_NONE;
}

// Connects anew, with what the gateway has said.
void qzscr_Restart() {
    if (!MayPageAct()) return;
    QZUClientManager::Stop();
    ShowWaiting();
    online.step = ONLINE_WAITS_FOR_GATEWAY;
}

void qzscr_OnGameChosen(int serverId) {
    const ServerList& list = mnu_Menu->GetServerList();
    auto game = std::ranges::find(list.servers, serverId, &ServerRecord::id);
    online.chosen_game = game == list.servers.end() ? "" : game->Value(list.FindField("ServerName"));
}

// From our own box only: what a page has put in its place gets nobody into a game.
static std::string GamePassword() {
    auto* box = ONLINE.Find<_EditWnd>("GAME_PASSWORD");
    return box && !box->IsDownloaded() ? box->GetText() : "";
}

// A few friends suffice for a co-operative game.
static int PlacesToOffer() {
    constexpr int FRIENDS = 7;
    return gametype_IsCoop(game_Start.game_type) ? FRIENDS : cfg_Settings.mpmaxplayers;
}

static void StartLinkGame(bool hosts) {
    online.step = ONLINE_ASKS_GATEWAY;   // when the player comes back
    if (hosts && !(server_PlayFirstMission() && net_StartOnlineHost(PlacesToOffer())))
        return postscr_Show(net_GetStartErrorText(), "HOST_FAILED");
    mainmenu_Wish = hosts ? WISH_PLAY : WISH_JOIN;
}

// The lobby is asked while the menus stand still, so the keys are taken from them: Escape ends the waiting.
void qzscr_FollowLink(std::string_view title) {
    if (!MayPageAct()) return;
    const JoinLinkKind kind = mainmenu_ParseJoinLink(title, &lobby_Link);
    if (kind == LINK_FAULTY) return qzscr_ShowError("ERR_BADLINK");
    const bool hosts = kind == LINK_HOSTS;
    if (!hostscr_PrepareLinkGame(hosts)) return qzscr_ShowError("ERR_NOMISSION");
    lobby_Link.server_name = std::exchange(online.chosen_game, {});
    net_JoinTarget = {.password = GamePassword()};   // and no game on the LAN
    mnu_Menu->SaveCookieFile(COOKIE_FILE);
    ShowWaiting();
    ONLINE.Hide("BACK");   // nobody would hear it
    if (!hosts) ONLINE.SetTextByKey("WAITING_HELP", "JOINING_HELP");
    mainmenu_DrawFrontEnd();
    mainmenu_ReleaseInput();
    std::string errorKey;
    const int result = QZUClientManager::StartHostingOrPlaying(hosts, &errorKey);
    mainmenu_TakeInput();
    ONLINE.Show("BACK");
    if (sys_CloseAsked()) return;
    result == 0 ? StartLinkGame(hosts) : qzscr_ShowError(errorKey);
}

// ---- The player's character there ----

static void qzscr_OnNewCharacterName(MenuEvent, const WindowEvent&, int) {
    if (auto* name = ON_SCREEN.Find<_EditWnd>("NEWCHARACTERNAME")) name->Respell(profile_SpellInName);
}

// Only on pages whose host gets the cookie.
static void ShowFromCookie(const char* window, const char* cookie, const std::string& text) {
    const _Window* found = ON_SCREEN.Find(window);
    if (found && mnu_Menu->GetCookie(cookie, found->GetOrigin())) ON_SCREEN.SetText(window, text);
}

void qzscr_ShowActiveCharacter() {
    if (!mnu_Menu) return;
    ShowFromCookie("MAIN_ACTIVE_NAME", "CHAR", FontCache_Plain(mnu_GetOnlineCookie("CHAR")));
    std::array<KvRecord, 100> records;
    KvList list{0, static_cast<int>(records.size()), records.data()};
    kv_Parse(mnu_GetOnlineCookie("CHARGLSVSSDATA"), &list);
    for (int i = 0; i < list.count; ++i) {
        const KvRecord& record = records[static_cast<size_t>(i)];
        if (!name_Same(record.game, "FQ") || !name_Same(record.name, "KILLS")) continue;
        ShowFromCookie("MAIN_ACTIVE_KILLS", "CHARGLSVSSDATA", std::to_string(record.value));
        // The games' restrictions look at them.
        if (std::exchange(online.shown_kills, record.value) != record.value) mnu_Menu->RefreshServerList();
    }
}

static void qzscr_OnGamesTab(MenuEvent, const WindowEvent&, int) { qzscr_ShowActiveCharacter(); }

// ---- The screen ----

void qzscr_Setup() {
    qzscr_SetupLogin();
    ONLINE.On("BACK", HEAR_PRESS, qzscr_OnBack);
    ONLINE.On("RADIO_TAB_GAMES", HEAR_PRESS, qzscr_OnGamesTab);
    ONLINE.On("NEWCHARACTERNAME", HEAR_KEYS, qzscr_OnNewCharacterName);
}

void qzscr_Refresh() {
    cfg_Settings.networkconnecttype = NET_ONLINE;
    for (const char* window : {"STATIC_GAME_LOCATION", "GAME_LOCATION", "STATIC_SERVER_LANONLY", "SERVER_LANONLY"})
        HostWindows::PAGE.Show(window);
    bink_ShowMenuVideo(VIDEO_HEADER);
    bink_ShowMenuVideo(VIDEO_FOOTER);
    bink_HideMenuVideo(VIDEO_MAIN);
    mnu_Menu->RefreshServerList();   // more of it can have come while another screen was up
    // They were sent away on another screen, and come back.
    if (online.step == ONLINE_IDLE && !ONLINE.Find(ONLINE_PLACE)) BeginVisit();
}

void qzscr_Deactivate() { mnu_Menu->SaveCookieFile(COOKIE_FILE); }
