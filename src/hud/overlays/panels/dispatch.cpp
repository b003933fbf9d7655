// Decides which panels lie over the picture, in two passes, and draws the small ones itself: the frame rate, the
// question whether to leave, hints at supplies and rearming pads.
#include "cine/editor/editor.h"
#include "combat/player/input/commands.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/state.h"
#include "game/text/colours.h"
#include "game/text/gametext.h"
#include "hud/debug/panel.h"
#include "hud/elements/elements.h"
#include "hud/overlays/overlays.h"
#include "hud/overlays/panels/panels.h"
#include "hud/subject.h"
#include "input/console/prompt.h"
#include "input/input.h"
#include "menu/ingame.h"
#include "menu/screens/screens.h"
#include "net/client/client.h"
#include "world/objects/items/itemdef.h"

// --- Small panels

void overlay_DrawFrameRate() {
    const FrameStatistics& f = state_FrameStatistics();
    hud_DrawText({10, 80}, text_Format("FR %2i  MN %2i MX %2i CPU %d", f.rate, f.least, f.most, f.load),
                 text_Fonts.bold, game_TextColour());
}

void overlay_DrawQuitConfirm() {
    const char* key = !game_Role.network_game ? "STROVER5"
                      : game_Role.host        ? "STROVER_QUITSERVER"
                                              : "STROVER_QUITCLIENT";
    text_DrawStdBox({280, 340, 744, 428});
    hud_DrawText({512, 364}, hud_Text(key), text_Fonts.banner, game_TextColour(), ALIGN_CENTRED);
}

void overlay_DrawDisconnected() {
    text_DrawStdBox({310, 100, 714, 200});
    hud_DrawText({512, 140}, hud_Text("STROVER6"), text_Fonts.title, COLOUR_TEAM_2, ALIGN_CENTRED);
}

// --- Hints where a player is served

static void DrawHint(const std::string& text) {
    hud_DrawText({512, 280}, text, text_Fonts.title, game_TextColour(), ALIGN_CENTRED);
}

static void DrawSupplyHint(const PersonDcb& player) {
    const DCB* bay = player.support;
    bool inBay = (player.flags & DCB_IN_VEHICLE_BAY) && (!bay || bay->team == 0 || bay->team == player.team);
    if (hud_IsSpectating()) return;
    if (player_MayChooseWeapons() && !mainmenu_IsInGameMenuUp()) {
        std::string wait = hud_ArmoryWaitText();
        DrawHint(wait.empty() ? txt_Fill(hud_Text("STROVER_ARMORY_INFO"), {inp_FormatBinding(ACTION_USE)}) : wait);
    } else if (inBay) {
        DrawHint(txt_Fill(hud_Text("STROVER_VEHICLEBAY_INFO", "!Press '%s' to activate vehicle bay menu"),
                          {inp_FormatBinding(ACTION_USE)}));
    }
}

// The rearming pad that they have driven onto, when it serves them.
static bool IsOnRearmingPad(const PersonDcb& player) {
    const DCB* vehicle = player.mounted_on;
    if (!vehicle || (player.mount_kind != MOUNT_DRIVER && player.mount_kind != MOUNT_DRIVER_ONLY)) return false;
    const DCB* pad = vehicle->parent ? vehicle->parent : vehicle->support;
    if (!pad || !pad->item || !(pad->item->attrib2 & ITEM2_FARP)) return false;
    if (pad->zone && !(client_State.zone_mask >> hud_ZoneNumber(pad) & 1)) return false;
    return !game_IsTeamGame() || gametype_HasZones(game_Start.game_type) || pad->team == player.team;
}

static void DrawRearmingHint(const PersonDcb& player) {
    if (!IsOnRearmingPad(player)) return;
    if (int wait = client_State.waits.seat)
        DrawHint(txt_Fill(hud_Text("STROVER_FARP_WAIT"), {wait}));
    else if (!client_State.waits.seat_rearmed)
        DrawHint(hud_Text("STROVER_FARP_RELOADING"));
}

// Who saves or loads chooses by what the places hold.
static bool IsAskingForSlot() {
    return prompt_IsOpen() && (prompt_Get().kind == PROMPT_LOAD || prompt_Get().kind == PROMPT_SAVE);
}

// After a death and after a match there is time to talk.
static void DrawTalk() {
    constexpr int IN_PANELS = 88, BELOW_RESULTS = 684;
    if (mainmenu_IsInGameMenu("STAT") || deathscr_CoversView()) {
        hud_DrawTalkOver({IN_PANELS, hud_Layout.system_log.y});
    } else if (game_Session.game_over) {
        hud_DrawNoticesOver();
        hud_DrawTalkOver({hud_Layout.chat.x, BELOW_RESULTS});
    }
}

// --- The two passes

void overlay_DrawInfo() {
    if (!hud_GetDisplayFlags()) return;
    const GameSession& session = game_Session;
    bool cluttered = game_Options.hud_detail != DECLUTTER_ALL;
    if (cluttered) {
        if (session.display_flags & DISPLAY_FRAME_RATE) overlay_DrawFrameRate();
        if (!session.game_over) hud_DrawBreathMeter();
        hud_DrawConnectStatus();
        hud_DrawStartTimer();
        if (player_Local) DrawSupplyHint(*player_Local);
    }
    if (player_Local) DrawRearmingHint(*player_Local);
    if (session.kill_list && !session.game_over) overlay_DrawKillList();
    client_DrawOverlays();
    dbginfo_DrawPanel();
    if (session.info_pages && game_Role.network_game) overlay_DrawServerInfo();
    if (session.objectives) overlay_DrawObjectives(15, scr_ViewBand.virtual_top + 240);
    if (session.briefing || (session.info_pages && !game_Role.network_game)) overlay_DrawBriefing();
    if (session.key_help_page) overlay_DrawKeyHelp();
    if (!cluttered) return;
    if (session.quit_confirm) overlay_DrawQuitConfirm();
    if ((session.quit_confirm || IsAskingForSlot()) && !game_Role.network_game && overlay_CountSaves() > 0)
        overlay_DrawSaveSlots();
}

void overlay_DrawGame() {
    const GameSession& session = game_Session;
    const Prompt& prompt = prompt_Get();
    if (session.game_over && game_Role.network_game) {
        overlay_DrawEndOfGame();
    } else if (session.game_over) {
        mainmenu_RequestCloseInGameMenu();
        if (mainmenu_IsInGameMenuUp()) mainmenu_TickInGameMenu();
    }
    if (game_Role.network_game) DrawTalk();
    if (session.score_panel) overlay_DrawScorePanel();
    if (session.history_panel)
        overlay_DrawHistoryPanel();
    else if (prompt.mode == PROMPT_MODE_CONSOLE && prompt.console && game_Options.hud_detail != DECLUTTER_ALL)
        overlay_DrawConsolePanel();
    if (session.emote_menu && !hud_IsSpectating()) overlay_DrawEmoteMenu();
    if (session.radio_menu && !hud_IsSpectating()) overlay_DrawRadioMenu();
    bool saysSo = mainmenu_IsInGameMenu("INGAME") || cineed_IsOpen();
    if (game_IsPaused() && !saysSo) hud_DrawPausedLabel();
    if (prompt.mode == PROMPT_MODE_ROW)
        overlay_DrawConsolePrompt(prompt.row);
    else if (prompt_IsOpen())
        overlay_DrawPrompt(50, scr_ViewBand.prompt_line);
    if (session.disconnected) overlay_DrawDisconnected();
    if (player_Local) hud_DrawCentreNotice();
}
