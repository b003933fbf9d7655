#include "hud/serverscreen/serverscreen.h"
#include "core/system.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/state.h"
#include "game/text/colours.h"
#include "game/text/gametext.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/system/gsys.h"
#include "hud/overlays/neticons.h"
#include "hud/overlays/panels/panels.h"
#include "input/console/prompt.h"
#include "lobby/client.h"
#include "menu/ingame.h"
#include "net/session/manager.h"
#include "net/session/peers.h"
#include "platform/system/timer.h"
#include "render/frame/screenshot.h"
#include "server/rules/teams.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "vexa/np/connection.h"
#include "world/objects/dcb/persondcb.h"
#include <algorithm>

static constexpr uint32_t REDRAW_MS = 200, REDRAW_BEHIND_MS = 10000;   // the second while another window has the focus
static constexpr int CHAT_Y = 596, TEAM_COLUMN = 800;                  // below and beside the places
static constexpr uint32_t GREY = 0xFF505050, JOINING_GREY = 0xFFA0A0A0, CAPTION = 0xFFC0C0C0;

static struct {
    uint32_t drawn = 0;   // milliseconds of the system
    int mark = 0;         // 0 to 31: shows that the program lives
    bool panel = false;
} screen;

void server_TogglePlayerPanel() {
    screen.panel = !screen.panel;
    screen.drawn = 0;
}

static std::string Caption(const char* key) { return text_GetGameString("Server", key); }
static void Write(int x, int y, const std::string& text, uint32_t colour = CAPTION, TextAlignment align = ALIGN_LEFT) {
    hud_DrawText({x, y}, text, text_Fonts.plain, colour, align);
}

static uint32_t TeamColour(int team) {
    static constexpr uint32_t COLOURS[] = {0xFF00FF00, 0xFF00AFFF, 0xFFFF0000, 0xFFFFFF00, 0xFFFF027F};
    auto index = static_cast<size_t>(team);
    return index < std::size(COLOURS) ? COLOURS[index] : 0xFFFFFFFF;
}

// --- The players' places

static uint32_t PlayerColour(const ServerPlayerSlot& slot) {
    if (!slot.IsInGame()) return JOINING_GREY;
    uint32_t colour = TeamColour(slot.Side());
    if (!slot.player || slot.player->health > 0) return colour;
    for (auto [alive, dead] : {std::pair{0xFF00AFFF, 0xFF2030FF}, {0xFFFF0000, 0xFFC01010}, {0xFF00FF00, 0xFF00A000}})
        if (colour == alive) return dead;
    return colour;
}

static char UpdateLetter(UpdateMode mode) {
    return mode == UPDATE_HOST_ONLY ? 'd' : mode == UPDATE_HOST_PLAYS ? 'r' : 'U';
}

static void DrawPlace(int x, int y, int number) {
    const ServerPlayerSlot* slot = server_GetSlot(number);
    if (!slot) return;
    if (!slot->inUse) return Write(x, y, text_Format("#%02d %s", number, Caption("STRSRV01").c_str()), GREY);
    std::string line = text_Format("#%2.2d %c:%s", number, UpdateLetter(slot->updateMode), slot->name.c_str());
    uint32_t silence = slot->connection && slot->connection->np ? slot->connection->np->Silence() / 1000 : 0;
    if (!slot->isHostSlot && silence > 1) line += text_Format(" (%u)", silence);
    Write(x, y, line, PlayerColour(*slot));
}

static bool HasTeamColumn() {
    int type = game_Start.game_type;
    return type == GAMETYPE_TDM || type == GAMETYPE_TKOTH || type == GAMETYPE_CTF;
}

static void DrawPlaces() {
    int slots = static_cast<int>(server_Slots().size());
    int columns = (slots + 29) / 30;
    if (columns < 3) columns *= 2;
    int rows = std::max((slots + columns - 1) / columns, 1);
    int first = game_Role.client ? 0 : 1;   // nobody plays in the host's slot
    int width = (HasTeamColumn() ? TEAM_COLUMN : 1010) / columns;
    for (int place = 0; place < slots - first; ++place)
        DrawPlace(7 + place / rows * width, 52 + place % rows * (540 / rows), place + first);
}

// --- The game

static std::string Clock(int seconds) { return text_Format("%i:%02i", seconds / 60, seconds % 60); }

static void DrawHeader() {
    const std::string& name = net_Manager.session.name;
    const char* caption = net_Manager.game_type == NET_ONLINE ? "STRSRV02" : "STRSRV03";
    std::string type = game_GetGameTypeName(game_Start.game_type, /*form=*/0);
    std::string line = text_Format("%s %s [%s]", Caption(caption).c_str(), name.c_str(), type.c_str());
    if (net_Manager.game_type ==
        NET_ONLINE)   // by which the online service knows the game, and the lobby that lists it
        line += text_Format(" (%i) %s", net_GetAppId(), text_Printable(lobby_Client.service_name).c_str());
    Write(512, 10, line, COLOUR_WHITE, ALIGN_CENTRED);
    if (game_Session.time_left < 0) return;
    int seconds = game_Session.time_left / TICKS_PER_SECOND;
    Write(1000, 10, text_Format("%i:%02i:%02i", seconds / 3600, seconds / 60 % 60, seconds % 60), COLOUR_WHITE,
          ALIGN_RIGHT);
}

static void DrawTeams() {
    if (!HasTeamColumn()) return;
    int type = game_Start.game_type;
    int players[3] = {};
    for (const ServerPlayerSlot& slot : server_Slots())
        if (server_IsPlayerSlot(slot)) ++players[slot.Side() == 1 ? 0 : slot.Side() == 2 ? 1 : 2];
    static constexpr const char* SIDES[] = {"STRSRV05", "STRSRV06", "STRSRV07"};
    Write(TEAM_COLUMN, 100, Caption("STRSRV04"));
    for (int side = 0; side < 3; ++side)
        Write(TEAM_COLUMN, 130 + 30 * side, text_Format("  %2i %s", players[side], Caption(SIDES[side]).c_str()),
              TeamColour(side == 2 ? 0 : side + 1));
    Write(TEAM_COLUMN, 230, Caption("STRSRV08"));
    for (int team : {1, 2}) {
        const ServerTeamRecord& record = *server_GetTeamRecord(team);
        std::string value =
            type == GAMETYPE_TKOTH
                ? text_Format("%2i:%02i", record.hold_seconds / 60, record.hold_seconds % 60)
                : text_Format(
                      "%2i", stats_GetCounter(&record.stats, type == GAMETYPE_CTF ? STAT_FLAGS_CAPTURED : STAT_POINTS));
        Write(TEAM_COLUMN, 230 + 30 * team, "  " + value + " " + Caption(SIDES[team - 1]), TeamColour(team));
    }
}

static void DrawStatus() {
    constexpr int Y = 704, FULL_RATE = 61;
    auto write = [](int x, const char* caption, const std::string& value) {
        Write(x, Y, Caption(caption) + " " + value);
    };
    const FrameStatistics& frames = state_FrameStatistics();
    int timer = game_Session.game_over ? server_State.end_countdown / TICKS_PER_SECOND : server_State.start_countdown;
    auto others = std::ranges::count_if(server_Slots(), [](const auto& s) { return s.inUse && !s.isHostSlot; });
    write(16, "STRSRV10", frames.rate < FULL_RATE ? std::to_string(frames.rate) : "63+");
    write(200, "STRSRV17", std::to_string(frames.load) + "%");
    write(320, "STRSRV24", Clock(timer));
    write(512, "STRSRV11", std::to_string(net_Manager.peers_connected));
    write(700, "STRSRV25", std::to_string(others));
    int k = screen.mark;
    screen.mark = (k + 1) % 32;
    Write(k < 16 ? 700 + 5 * k : (172 - k) * 5, 736, ".");
}

// --- The panel

static void DrawPlayerPanel() {
    static constexpr ScreenRect PANEL = {100, 100, 924, 668};
    ScreenRect below = hud_ToPixels(PANEL);   // the box alone lets the places show through
    hud_FillRect({static_cast<float>(below.left), static_cast<float>(below.top), static_cast<float>(below.right),
                  static_cast<float>(below.bottom)},
                 COLOUR_BLACK);
    text_DrawStdBox(PANEL, Caption("STRSRV23"));
    int type = game_Start.game_type;
    for (const ServerPlayerSlot& slot : server_Slots()) {
        int place = slot.number - !game_Role.client;   // of 64, also where nobody plays in the host's slot
        if (slot.isHostSlot || place >= PLAYERS_MOST) continue;
        int x = place / 16 * 200 + 130, y = place % 16 * 30 + 180;
        std::string line = "--";
        if (slot.inUse && slot.isSpectator)
            line = text_Format("%2i --- %s", slot.number, slot.name.c_str());
        else if (slot.inUse && gametype_HasHill(type))
            line = text_Format("%2i %2i:%02i %s", slot.number, slot.zoneCounters[ZONE_SECONDS] / 60,
                               slot.zoneCounters[ZONE_SECONDS] % 60, slot.name.c_str());
        else if (slot.inUse && (type == GAMETYPE_FM || type == GAMETYPE_CTF))
            line = text_Format("%2i %2i %s", slot.number, stats_GetCounter(&slot.stats, STAT_FLAGS_CAPTURED),
                               slot.name.c_str());
        else if (slot.inUse)
            line =
                text_Format("%2i %3i %s", slot.number, stats_GetCounter(&slot.stats, STAT_POINTS), slot.name.c_str());
        Write(x, y, line, slot.inUse && game_IsTeamGame() ? TeamColour(slot.Side()) : COLOUR_WHITE);
    }
}

void server_DrawScreen() {
    if (Ghw::CheckDeviceLost() != 0 || !Ghw::GetDevice()) return;
    uint32_t now = time_TickMs();
    bool rests = screen.drawn && now - screen.drawn < (sys_IsActive() ? REDRAW_MS : REDRAW_BEHIND_MS);
    if (rests && !mainmenu_IsInGameMenuUp()) return;
    screen.drawn = now;

    hud_LoadFonts(scr_Main.width, scr_Main.height);
    Ghw::ResetStateCache();
    if (Ghw::BeginScene() != 0) return;
    gsys_ResetFog();
    gsys_DisableLighting();
    scr_ResetClip(&scr_Main);
    Ghw::SetClearColor(0);
    Ghw::Clear(/*rect=*/nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
    DrawPlaces();
    DrawHeader();
    DrawTeams();
    DrawStatus();
    overlay_DrawServerChat(10, CHAT_Y);
    if (game_Session.history_panel)
        overlay_DrawHistoryPanel();
    else if (prompt_Get().console)
        overlay_DrawConsolePanel();
    if (prompt_IsOpen()) overlay_DrawPrompt(50, scr_ViewBand.prompt_line);
    if (screen.panel) DrawPlayerPanel();
    if (game_Session.game_over && !gametype_IsCoop(game_Start.game_type)) overlay_DrawResults();
    net_DrawNetIcon(ICONS_IN_CORNER);
    if (game_Session.quit_confirm) overlay_DrawQuitConfirm();
    if (mainmenu_IsInGameMenuUp()) mainmenu_DrawInGameMenu();
    Ghw::EndScene();
    main_WriteScreenshot();
    Ghw::Present();
}
