#include "hud/overlays/overlays.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "game/text/messages.h"
#include "hud/map/icons.h"
#include "input/input.h"
#include "server/senders.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include <algorithm>
#include <cmath>
#include <cstring>

OverlayPages overlay_Pages;
OverlayEndOfGame overlay_EndOfGame;

static constexpr size_t TEXT_LENGTH = 1023;

static struct {
    std::string failure, directive;
    bool directive_won = false;
} texts;

void overlay_ResetForMission() {
    overlay_EndOfGame = {};
    overlay_Pages.index = 0;
    game_Options.map_view = 0;
    texts = {};
    inp_ClearControls();
}

// --- Messages

static bool IsReadHere() { return game_Role.client || !game_Role.network_game; }
static bool IsNetworkServer() { return game_Role.network_game && game_Role.host; }
static void Show(std::string_view text) { hud_AddSystemMessage(text, /*colour=*/-1, LOG_TICKS); }

void overlay_PostSystemMessage(std::string_view text, int value, std::string_view key) {
    if (IsReadHere()) Show(text);
    if (IsNetworkServer()) server_SendDirective(key, value);
}

void overlay_AnnounceDirective(int index, bool isWin, bool active, int flag) {
    std::span<const uint8_t> ids = isWin ? mission_Header.win_text : mission_Header.lose_text;
    if (!active || index < 1 || index > std::ssize(ids)) return;
    std::string key =
        text_Format(isWin ? "STRWINDIRECTIVE%03i" : "STRLOSEDIRECTIVE%03i", ids[static_cast<size_t>(index - 1)]);
    const char* text = text_GetMissionString(isWin ? "WinConditions" : "LoseConditions", key);
    if (IsReadHere()) {
        Show(text_GetGameString("Misc", "STRMISC_NEWOBJECTIVE"));
        if (std::strlen(text) >= 2) Show(text);
    }
    if (IsNetworkServer()) server_SendDirective(index, isWin, active, flag != 0);
}

void overlay_SetFailureText(std::string_view text) { texts.failure = text.substr(0, TEXT_LENGTH); }
const std::string& overlay_GetFailureText() { return texts.failure; }

void overlay_SetDirectiveText(std::string_view text, bool won) {
    texts.directive = text.substr(0, TEXT_LENGTH);
    texts.directive_won = won;
}
std::string overlay_GetWinText() { return texts.directive_won ? texts.directive : ""; }

// --- Pages and places

void overlay_PageStep(int step) {
    OverlayPages& pages = overlay_Pages;
    int count = game_Role.network_game && game_Session.info_pages ? overlay_CountServerPages() : 0;
    if (step == 0)
        pages = {};
    else if (count)
        pages.index = (pages.index + (step > 0 ? 1 : count - 1)) % count;
    else if (step < 0)
        pages.index = std::max(pages.index - 1, 0);
    else if (pages.index + 1 < OverlayPages::MOST && pages.scroll[pages.index + 1] != 0)
        ++pages.index;
}

void overlay_GetHudBox(int, int* x, int* y) { *x = *y = 0; }

int overlay_GetZoneDepth(const DCB* object) {
    int deepest = 0;
    for (const MarkerDcb& zone : dcb_Markers()) {
        if (!zone.item || zone.item->id != ITEM_ID_ZONE || zone.zone_radius <= 0 || zone.team != 0) continue;
        FixedVec way = object->pose.position - zone.pose.position;
        int64_t radius = int64_t{zone.zone_radius} * FIXED_ONE, distance = std::llround(std::hypot(way.x, way.y));
        deepest = std::max(deepest, static_cast<int>(100 * (radius - distance) / radius));
    }
    return deepest;
}
