// "PreMenu": from the menus, or from the command line, into the game of another program. One step a tick; the player
// reads what it waits for, and leaves with Escape.
#include "core/input/keyboard.h"
#include "core/log/log.h"
#include "core/system.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/role.h"
#include "game/settings/profile.h"
#include "game/text/colours.h"
#include "game/text/gametext.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/image/image.h"
#include "gfx/text/gamefonts.h"
#include "lobby/client.h"
#include "lobby/lobby.h"
#include "net/client/admission.h"
#include "net/client/client.h"
#include "net/session/joining/errors.h"
#include "net/session/joining/lan.h"
#include "net/session/manager.h"
#include "net/session/session.h"
#include "platform/system/timer.h"
#include "render/manager/manager.h"
#include "render/screen/screen.h"
#include "server/stats/reports.h"
#include "shell/loop/gameloop.h"
#include "shell/menus/menus.h"
#include "vexa/np/connection.h"
#include "vexa/text/address.h"
#include <algorithm>

static constexpr uint32_t SEARCH_MS = 30000;

enum Step { LOOK_FOR_GAME, CONNECT, VERIFY };

static struct {
    Step step = LOOK_FOR_GAME;
    uint32_t start = 0;      // milliseconds of the system
    bool searches = false;   // by itself, for net_JoinTarget alone
    bool by_link = false;    // for the game of lobby_Link
    std::string failure;     // why there is no search
    std::string text;
} join;

static const char* Text(const char* key) { return text_GetGameString("Joining", key); }

// The log has the first line only: the clock below it runs on.
static void Show(const std::string& text) {
    std::string line = text.substr(0, text.find('\n'));
    if (!line.empty() && line != join.text.substr(0, join.text.find('\n'))) log_Info("%s", line.c_str());
    join.text = text;
}

// --- The steps

// The menus' search has mostly found it already. A search for one address finds nobody else.
static const NetworkSession* FindGame() {
    std::vector<const NetworkSession*> games = net_Sessions();
    auto isWanted = [](const NetworkSession* game) {
        return VexaNet::AddrPortToText(game->address, game->port) == net_JoinTarget.address;
    };
    auto game = join.searches ? games.begin() : std::ranges::find_if(games, isWanted);
    return game == games.end() ? nullptr : *game;
}

// An online game keeps the socket that the lobby knows.
static void StartSearch() {
    join.searches = true;
    bool online = cfg_Settings.networkconnecttype == NET_ONLINE;
    join.by_link = online && net_JoinTarget.address.empty();
    net_SetGameType(cfg_Settings.networkconnecttype);
    net_SetRole(ROLE_CLIENT);
    if (net_SetSocketMode(online ? SOCKET_HOST : SOCKET_CLIENT) != 0)
        join.failure = net_GetStartErrorText();
    else if (net_JoinGame(/*lanSearch=*/!join.by_link, net_JoinTarget.address) != 0)
        join.failure = main_ExpandPlaceholders(Text("PRE_NOADDRESS"), text_Printable(net_JoinTarget.address));
}

static void premenu_Enter() {
    stats_SendPingReport();   // what the list of games has measured
    join = {.start = time_TickMs()};
    Show(Text("PRE_JOININGSESSION"));
    if (Ghw::GetDevice()) text_LoadFonts(scr_Main.width, scr_Main.height);
    GImageRecord picture;   // the same under which the mission will load
    if (ImportPCXFromPff32(&picture, "mnurelod.pcx") == 0) gfx_Manager.SetLoadingImage(picture);
    key_FlushEvents();
    game_ResetForNewGame();
    profile_ApplySessionOptions();
    if (!FindGame()) StartSearch();
}

static int Leave(int reason, const std::string& why) {
    if (!why.empty()) log_Problem("%s", why.c_str());
    net_LeaveGame(reason);
    game_ExitReason = EXIT_NONE;   // a refusal is no mission's end
    menus_TellWhy(why, "JOIN_FAILED");
    state_SetNext(&menus_MainMenu);
    return 1;
}

static int Connect(const NetworkSession* game) {
    NetJoinInfo info = net_DescribePlayer();
    info.password = net_JoinTarget.password;
    info.side = net_JoinTarget.side;
    info.spectator = net_JoinTarget.only_watches;
    info.spectator_password = net_JoinTarget.spectator_password;
    if (join.by_link) info.app_id = lobby_Link.app_id;
    if (net_StartDirectJoin(game, net_JoinTarget.password, info) == 0) {
        Show(Text("PRE_CONNECTING"));
        join.step = CONNECT;
    }
    return 0;
}

static int LookForGame() {
    if (const NetworkSession* game = FindGame()) return Connect(game);
    net_RefreshLanSearch();
    if (!net_Manager.client) return Leave(EXIT_JOIN_FAILED, net_GetLastErrorText());
    if (time_TickMs() - join.start <= SEARCH_MS) return 0;
    net_Manager.client->failure = NP_NO_ANSWER;
    return Leave(EXIT_JOIN_FAILED, net_GetLastErrorText());
}

// "2 people are before you", and for how long they have waited.
static std::string DescribeQueue() {
    const ClientAdmission& a = client_Admission;
    if (!a.queued || a.place < 1 || a.place > a.queue_length) return Text("WAITTOJOIN");
    const char* people = a.place >= 3   ? "WAITXXXPEOPLEINFRONT1"
                         : a.place == 2 ? "WAITXXXPEOPLEINFRONT2"
                                        : "WAITXXXPEOPLEINFRONT3";
    auto seconds = static_cast<int>((time_TickMs() - a.queued_since) / 1000);
    return main_ExpandPlaceholders(Text(people), std::to_string(a.place - 1)) + "\n" +
           main_ExpandPlaceholders(Text("WAITTIMEDISPLAY"),
                                   text_Format("%d:%02d:%02d", seconds / 3600, seconds / 60 % 60, seconds % 60));
}

static int Verify() {
    if (client_TakeAcceptance()) {
        client_SendReady();
        Show(Text("PRE_VERIFYING"));
    }
    if (client_PollAdmission() != 1) return 0;
    if (!client_Admission.has_slot) {
        net_PollConnectResult();
        Show(DescribeQueue());
        return 0;
    }
    client_SendClientSetting();
    Show(Text("PRE_CONNECTED"));
    state_SetNext(&loop_State);
    return 1;
}

static bool IsCancelled() {
    while (uint32_t event = key_GetEvent())
        if (key_Code(event) == KEY_ESCAPE) return true;
    return false;
}

static int premenu_Tick() {
    sys_PumpMessages();
    if (state_IsNextQueued() || sys_CloseAsked()) return 1;
    QZUClientManager::Pump();
    if (IsCancelled()) return Leave(EXIT_JOIN_CANCELLED, "");
    if (!join.failure.empty()) return Leave(EXIT_JOIN_FAILED, join.failure);
    if (join.step == LOOK_FOR_GAME) return LookForGame();

    int result = net_PollConnectResult();
    if (result < 0) return Leave(EXIT_JOIN_FAILED, net_GetLastErrorText());
    if (result > 0) return 0;
    if (join.step == VERIFY) return Verify();
    client_SendHello();
    join.step = VERIFY;
    return 0;
}

// What they are joining, as soon as the server has said it.
static std::string DescribeGame() {
    const std::string &server = client_State.server_name, &mission = client_State.mission_title;
    return mission.empty() || mission == server ? server : server + ": " + mission;
}

static void DrawLine(int y, const std::string& text) {
    scr_DrawText(scr_Main, 512, y, text.c_str(), text_Fonts.title, COLOUR_WHITE, ALIGN_CENTRED);
}

static void premenu_Draw() {
    if (!Ghw::GetDevice() || Ghw::CheckDeviceLost() != 0) return;
    Ghw::BeginScene();
    Ghw::Clear(/*rect=*/nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
    scr_ResetClip(&scr_Main);
    gfx_Manager.DrawLoadingImage();
    DrawLine(596, DescribeGame());
    DrawLine(740, Text("PRE_ESCAPE"));
    int y = 640;
    for (size_t from = 0; from < join.text.size(); y += 24) {
        size_t end = std::min(join.text.find('\n', from), join.text.size());
        DrawLine(y, join.text.substr(from, end - from));
        from = end + 1;
    }
    Ghw::EndScene();
    Ghw::Present();
}

static void premenu_Leave() {
    gfx_Manager.FreeLoadingImage();
    if (Ghw::GetDevice()) text_FreeFonts();
}

ProgramState menus_PreMenu = {"PreMenu", premenu_Enter, premenu_Tick, premenu_Draw, premenu_Leave};
