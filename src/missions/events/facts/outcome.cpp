#include "missions/events/facts/outcome.h"
#include "audio/game/named.h"
#include "audio/game/sound.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "hud/overlays/overlays.h"
#include "server/rules/missionscore.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/mission/tables.h"

EventOutcome evt_Outcome;

void evt_GetMetConditions(uint32_t* win, uint32_t* lose) {
    *win = evt_Outcome.win_met;
    *lose = evt_Outcome.lose_met;
}
void evt_GetActiveConditions(uint32_t* win, uint32_t* lose) {
    *win = evt_Outcome.win_active;
    *lose = evt_Outcome.lose_active;
}

static bool Exists(int condition) { return condition >= 1 && condition <= 31; }
static bool HasText(int condition) { return condition <= 8; }

static std::string KeyOf(int condition, bool won) {
    const MissionHeader& header = mission_Header;
    return text_Format(won ? "STRWINMSG%03i" : "STRLOSEMSG%03i",
                       (won ? header.win_text : header.lose_text)[condition - 1]);
}

static const char* TextOf(int condition, bool won) {
    return text_GetMissionString(won ? "WinConditions" : "LoseConditions", KeyOf(condition, won));
}

// For the end screens: the text of a condition that is met is the mission's result where the mission says so.
static void KeepText(int condition, bool won) {
    const MissionHeader& header = mission_Header;
    if (!won) overlay_SetFailureText(TextOf(condition, won));
    bool isResult = (won ? header.win_result : header.lose_result) >> (condition - 1) & 1;
    if (isResult) overlay_SetDirectiveText(TextOf(condition, won), won);
}

static void Announce(int condition, bool won) {
    if (game_Session.game_over || !HasText(condition)) return;
    overlay_PostSystemMessage(TextOf(condition, won), won, KeyOf(condition, won));
    KeepText(condition, won);
}

void evt_RestoreOutcome(const EventOutcome& outcome) {
    evt_Outcome = outcome;
    for (int condition = 1; HasText(condition); ++condition) {
        if (outcome.win_met >> condition & 1) KeepText(condition, /*won=*/true);
        if (outcome.lose_met >> condition & 1) KeepText(condition, /*won=*/false);
    }
}

void evt_MeetWinCondition(int condition) {
    if (!Exists(condition) || evt_Outcome.win_met >> condition & 1) return;
    evt_Outcome.win_met |= 1u << condition;
    if (HasText(condition)) stats_AwardObjective(mission_Header.win_score[condition - 1] * 100);
    Announce(condition, /*won=*/true);
}

void evt_MeetLoseCondition(int condition) {
    if (!Exists(condition)) return;
    evt_Outcome.lose_met |= 1u << condition;
    Announce(condition, /*won=*/false);
}

static void Switch(uint32_t* mask, int condition, bool on) {
    *mask = on ? *mask | 1u << condition : *mask & ~(1u << condition);
}

void evt_ShowWinCondition(int condition, bool active, bool sound) {
    if (!Exists(condition)) return;
    Switch(&evt_Outcome.win_active, condition, active);
    overlay_AnnounceDirective(condition, /*isWin=*/true, active, sound);
    if (active && player_Local) snd_Play3D(snd_Named.new_goal, player_Local->pose.position, player_Local);
}

void evt_ShowLoseCondition(int condition, bool active, bool sound) {
    if (!Exists(condition)) return;
    Switch(&evt_Outcome.lose_active, condition, active);
    overlay_AnnounceDirective(condition, /*isWin=*/false, active, sound);
}
