#include "server/rules/gameover.h"
#include "audio/game/sound.h"
#include "audio/music/script/script.h"
#include "cine/cine.h"
#include "combat/rules/score/scoring.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/mounts/explosives.h"
#include "core/input/joystick.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/settings/profile.h"
#include "game/text/gametext.h"
#include "game/text/messages.h"
#include "game/ticks.h"
#include "hud/overlays/overlays.h"
#include "input/recording.h"
#include "missions/campaign.h"
#include "net/messages/mission.h"
#include "net/messages/talk.h"
#include "net/session/peers.h"
#include "net/session/send.h"
#include "server/cycle.h"
#include "server/fire/clock.h"
#include "server/life/respawn.h"
#include "server/rules/teams.h"
#include "server/rules/winrules.h"
#include "server/server.h"
#include "server/slots/playerlist.h"
#include "server/slots/slots.h"
#include "server/stats/records.h"
#include "server/stats/serverlog.h"
#include "server/talk/report.h"
#include "world/models/animstates.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/tables.h"

static constexpr int NETWORK_END_FRAMES = 45 * TICKS_PER_SECOND;
static constexpr int PLAYERS_SIDE = 1, ENEMY_SIDE = 2;   // in a game for one player

static bool IsMine(int ammo) {
    const NamedAmmo& named = wpn_NamedAmmo;
    return ammo && (ammo == named.claymorekillzone || ammo == named.claymoreshrapnel || ammo == named.AV_Minekillzone);
}

static bool IsBlast(int ammo) {
    const AmmoDef& def = *ammo_GetDef(ammo);
    return ammo && (ammo == wpn_NamedAmmo.fragment || (def.kz_damage && def.kz_type != KZ_KNIFE));
}

// The text about what killed them; against bullets another advice at each of their deaths.
static std::string AdviceAfterDeath(const PersonDcb& player) {
    static constexpr int AGAINST_BULLETS = 4;
    int ammo = player.killing_ammo;
    bool alone = player.killer == &player;
    if (player.flags2 & DCB2_LANDS_HARD) return "FELLDOWN";
    if (player.body_state == ANIM_DEATH_DROWN) return "FELLDROWNED";
    if (!ammo && player.body_state == ANIM_DEATH_FIRE) return "FELLABOARD";
    if (!ammo && player.killer && player.killer->mounted_on) return "FELLRUNOVER";
    if (IsMine(ammo)) return "FELLMINE";
    if (IsBlast(ammo)) return alone ? "FELLOWNBLAST" : "FELLBLAST";
    return alone ? "FELLALONE" : text_Format("FELL%i", game_WorldTicks % AGAINST_BULLETS + 1);
}

// The failed screen says what happened, and what would have helped.
static void ExplainDeath() {
    if (!overlay_GetFailureText().empty()) return;
    overlay_SetFailureText(text_GetGameString("Misc", "STRMISC_" + AdviceAfterDeath(*player_Local)));
}

void server_CheckWinConditions() {
    if (game_Session.game_over) return;
    if (game_Role.network_game) {
        if (MatchOutcome outcome = server_JudgeMatch(); outcome.over) server_GameOver(outcome.winner);
        return;
    }
    bool dead = player_Local && (player_Local->flags & DCB_DEAD);
    if (!dead || mission_Header.map_flags & MAP_SP_RESPAWN) return;
    ExplainDeath();
    server_GameOver(ENEMY_SIDE);
}

using Ranking = std::vector<ServerPlayerSlot*>;

// Defenders win without a result of their own, and of four sides the first two may be equal behind the winner.
static bool IsTie(const Ranking& ranked) {
    if (game_IsTeamGame()) return !game_Session.winner && server_GetTeamResult(1) == server_GetTeamResult(2);
    if (ranked.size() == 1) return ranked[0]->result < 1;
    return ranked.empty() || ranked.front()->result == ranked.back()->result;
}

static bool HasWon(const ServerPlayerSlot* slot, const Ranking& ranked) {
    if (game_IsTeamGame()) return slot->team && slot->team == game_Session.winner;
    return slot == ranked[0] && (ranked.size() == 1 || ranked[1]->result < slot->result);
}

static void Tell(ServerPlayerSlot* slot, const Ranking& ranked) {
    auto found = std::ranges::find(ranked, slot);
    auto row = static_cast<uint8_t>(found == ranked.end() ? NOBODY : found - ranked.begin());
    server_SetFireClock(slot, /*on=*/false);
    // Their own clock is a little off, and whether it has run out says how the match was won.
    if (!slot->isHostSlot)
        net_Send(ToSlot(slot), ClientCommandMessage{{text_Format("TIMELEFT %d", game_Session.time_left)}});
    if (!game_Role.network_game || game_IsTeamGame()) {
        net_Send(ToSlot(slot),
                 SidesGameOverMessage{
                     game_Session.winner, {server_GetTeamResult(1), server_GetTeamResult(2)}, IsTie(ranked), row});
    } else {
        PlayersGameOverMessage message{.tie = IsTie(ranked), .own_row = row};
        for (size_t i = 0; i < std::min(ranked.size(), std::size(message.names)); ++i) {
            message.names[i] = ranked[i]->name;
            message.results[i] = ranked[i]->result;
        }
        net_Send(ToSlot(slot), std::move(message));
    }
    net_SetPeerState(slot->connection, JOIN_AFTER_GAME);
    server_ChangeSlotState(slot, SLOT_AFTER_GAME);
}

void server_TellGameOver(ServerPlayerSlot* slot) { Tell(slot, server_RankPlayers()); }

// The fight goes on behind the ending's pictures, but who has won no longer dies in it.
static void ProtectWinners() {
    for (PersonDcb& person : dcb_People())
        if (person.team == PLAYERS_SIDE) person.invulnerable = PROTECTED_FOR_GOOD;
}

static void EndMission(bool won) {
    if (won) ProtectWinners();
    if (won && !rec_IsPlaying()) campaign_KeepWin(profile_Store.current, game_Start.mission_file);
    err_Log(text_Format("Mission %s in tick %i", won ? "won" : "lost", game_TickCount));
    Music_PostEvent(won ? MUSIC_EVENT_WON : MUSIC_EVENT_LOST);
    ffb_Reset();
    snd_MuteEffects();
    won ? cine_PlayEndSequence() : cine_ShowMissionFailed();
}

static std::string NameWinner(const Ranking& ranked) {
    if (game_IsTeamGame()) return game_Session.winner ? server_GetTeamRecord(game_Session.winner)->name : "none";
    return !IsTie(ranked) && HasWon(ranked[0], ranked) ? ranked[0]->name : "none";
}

// For who runs the server. Wins are those of the winner's side in this session, where they count.
static void LogResult(const Ranking& ranked, int wins) {
    std::string line = text_Format("Game %d ends (players: %d). Winner: %s", server_State.games_ended,
                                   server_State.player_count, NameWinner(ranked).c_str());
    server_LogEvent(wins ? line + text_Format(" (%d so far)", wins) : line);
}

void server_GameOver(int winner) {
    server_State.join_steps = false;
    if (!game_Role.host || game_Session.game_over) return;
    ++server_State.games_ended;
    game_Session.winner = game_Session.result = winner;
    stats_SetServerState(STATS_GAME_OVER);
    Ranking ranked = server_RankPlayers();
    for (ServerPlayerSlot* slot : ranked)
        if (HasWon(slot, ranked))
            score_AddEvent(game_Start.game_type, slot->player, SCORE_RESULT, /*other=*/nullptr, RESULT_WON);
    server_BuildReport();
    for (ServerPlayerSlot& slot : server_Slots())
        if (slot.IsInGame()) Tell(&slot, ranked);

    int type = game_Start.game_type;
    bool countsWins = type == GAMETYPE_TDM || type == GAMETYPE_TKOTH || type == GAMETYPE_CTF;
    int wins = countsWins && winner >= 1 && winner <= 4 ? ++server_State.team_wins[winner] : 0;
    LogResult(ranked, wins);
    game_Session.game_over = true;
    if (game_Role.network_game)
        server_State.end_countdown = NETWORK_END_FRAMES;
    else
        EndMission(winner == PLAYERS_SIDE);
}

void server_EndGameCommand() {
    server_GameOver(0);
    std::ranges::fill(server_State.team_wins, 0);
}

// Again and again, as the host may choose another mission meanwhile, and somebody may still come in.
static void TellNextGame() {
    int seconds = server_State.end_countdown / TICKS_PER_SECOND;
    std::string line = text_Format("NEXTGAME %d %s", seconds, server_GetNextTitle().c_str());
    net_Send(Recipients{TARGET_WITH_SLOT}, ClientCommandMessage{{std::move(line)}});
}

void server_TickEndCountdown() {
    static constexpr int NEWS_FRAMES = 5 * TICKS_PER_SECOND;
    if (game_Role.network_game && game_Session.game_over && server_State.end_countdown % NEWS_FRAMES == 0)
        TellNextGame();
    if (!game_Session.game_over || !server_State.end_countdown || --server_State.end_countdown) return;
    if (game_Role.network_game) stats_EndMission();
    // "Post Menu" asks a cycle for the next mission.
    bool hasCycle = !server_MissionCycle().entries.empty();
    bool again = game_Role.network_game && !hasCycle && game_Match.replay && !server_State.last_game;
    game_ExitReason = again ? EXIT_RESTART : EXIT_GAME_OVER;
}
