#include "server/life/death.h"
#include "audio/voices/voices.h"
#include "combat/rules/score/scoring.h"
#include "combat/weapons/slots/slots.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "net/messages/combat.h"
#include "net/session/send.h"
#include "platform/system/machine.h"
#include "server/fire/clock.h"
#include "server/life/notices.h"
#include "server/life/respawn.h"
#include "server/rules/spawn/spawnqueues.h"
#include "server/rules/teamkills.h"
#include "server/senders.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "server/stats/records.h"
#include "world/env/environment.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/airecord.h"
#include "world/objects/seats/places.h"
#include "world/objects/seats/seats.h"
#include "world/objects/sides.h"
#include <utility>

static constexpr int RESPAWN_WAIT_LEAST = 3, MEDIC_WINDOW = 120;   // seconds
static constexpr int MEDIC_CLASS = FIRST_CLASS;
static constexpr uint32_t BEYOND_HELP = DCB2_KNIFED | DCB2_HEAD_SHOT;

static int DrowningLimit() { return 4 * server_State.breath_limit; }

// --- Death

bool server_CanBeRevived(const DCB* player) {
    return player->health < 1 && (player->flags & DCB_DEAD) && !(player->flags2 & BEYOND_HELP);
}

void server_ScoreKill(DCB* victim) {
    DCB* killer = victim->killer;
    if (!killer) return;
    score_AddEvent(game_Start.game_type, killer, SCORE_KILL, victim);
    const WeaponDef* weapon = wpn_InHand(killer);
    if (weapon && dcb_AsPerson(victim))
        score_AddEvent(game_Start.game_type, killer, SCORE_WEAPON_KILL, /*other=*/nullptr, weapon->statid);
}

// What they have thrown flies on, and what they have placed stays theirs.
static void LetGo(PersonDcb* player) {
    dcb_ServerDismount(player);
    for (PersonDcb& person : dcb_People())
        if (person.carrier == player && &person != player->carried) person.carrier = nullptr;
}

static void StartWaits(ServerPlayerSlot* slot) {
    const DCB* player = slot->player;
    bool justSpawned = server_State.frame - slot->fireClock.spawn_frame < SPAWN_PROTECTION_FRAMES;
    SlotWaits& waits = slot->waits;
    waits.respawn = justSpawned ? RESPAWN_WAIT_LEAST : std::max(game_Match.respawn_time, RESPAWN_WAIT_LEAST);
    waits.spawn_point = dcb_HasInsertionPoints() ? std::max(waits.spawn_point, waits.respawn) : 0;
    // Where all are enemies nobody would come.
    bool byAnother = player->killer && player->killer != player && game_IsTeamGame();
    waits.medic = byAnother && !slot->givesUp && !(player->flags2 & BEYOND_HELP) ? MEDIC_WINDOW : 0;
}

// Not from the world's dice: a server that tells nobody would play another game.
static int OneOfThree(CannedCode first) { return first + static_cast<int>(machine_Random32() % 3); }

static int CodeOfKill(const DCB* victim) {
    if (victim->carried && victim->carried->item && gametype_IsFlagItem(victim->carried->item->id))
        return CANNED_CARRIER_KILLED;
    if (victim->flags2 & DCB2_MULTIPLE_KILL) return OneOfThree(CANNED_MULTIPLE_KILL);
    if (victim->flags2 & DCB2_HEAD_SHOT) return OneOfThree(CANNED_HEAD_SHOT);
    if (victim->flags2 & DCB2_KNIFED) return OneOfThree(CANNED_KNIFE);
    bool byMortar = wpn_HasFlag(victim->killer->weapon, WF_USE_DESIGNATOR);
    return byMortar ? int{CANNED_SPECIAL_KILL} : OneOfThree(CANNED_KILL);
}

static int CodeOfAccident(const ServerPlayerSlot& slot) {
    if (slot.breathCounter > DrowningLimit()) return CANNED_DROWNED;
    return slot.player->flags2 & DCB2_LANDS_HARD ? CANNED_FELL : CANNED_DIED;
}

static CannedMessage DescribeDeath(const ServerPlayerSlot& slot) {
    const DCB *victim = slot.player, *killer = victim->killer;
    if (!killer) return server_MakeNotice(CodeOfAccident(slot), victim);
    if (!(killer->flags & DCB_PLAYER)) return server_MakeNotice(CANNED_DIED, victim);
    if (killer == victim) return server_MakeNotice(OneOfThree(CANNED_SUICIDE), victim);
    if (AreComrades(killer, victim)) return server_MakeNotice(OneOfThree(CANNED_TEAM_KILL), killer, victim);
    return server_MakeNotice(CodeOfKill(victim), killer, victim, killer->carrier);
}

// And themselves.
static void TellMedics(const ServerPlayerSlot& slot, int seconds) {
    WoundedMessage message{dcb_HandleOf(slot.player), seconds};
    net_Send(ToMedics(slot.team), message);
    net_Send(ToSlot(&slot), message);
}

void server_OnPlayerDeath(DCB* object) {
    PersonDcb* player = dcb_AsPerson(object);
    if (!game_Role.host || !player) return;
    LetGo(player);
    ServerPlayerSlot* slot = server_FindSlotByDcb(player);
    if (slot && !slot->isSpectator) {
        net_Send(TO_REMOTE_PLAYERS, ObjectDiedMessage{{dcb_HandleOf(player), player->body_state}});
        if (!slot->isHostSlot) net_Send(ToSlot(slot), PlayerNoticeMessage{{dcb_HandleOf(player)}});
        StartWaits(slot);
        server_SetFireClock(slot, /*on=*/false);
        stats_CountDeath(*slot);
        ServerPlayerSlot* killer = player->killer == player ? nullptr : server_FindSlotByDcb(player->killer);
        bool byComrade = killer && AreComrades(player->killer, player);
        if (killer && !byComrade) stats_CountKill(*killer);
        bool sendsAway = game_Match.maxfriendlykills >= 0;   // after too many of these
        if (byComrade && sendsAway && !killer->isHostSlot) net_Send(ToSlot(killer), CannedMessage{CANNED_TEAM_KILLS});
        score_AddEvent(game_Start.game_type, player, SCORE_KILL);
        server_ScoreKill(player);
        if (byComrade) server_CountComradeKilled(killer, *slot);
        net_Send(ToSlot(slot), DeathViewMessage{(player->killer ? player->killer : player)->pose.position});
        bool isNews = !slot->changesSide && (game_Match.deathmessages || !game_Role.network_game);
        if (isNews) net_Send(TO_PLAYERS, DescribeDeath(*slot));
        if (!player->killer) player->killer = player;
        if (slot->waits.medic) TellMedics(*slot, slot->request3Value ? 0 : slot->waits.medic);
    }
    dcb_DropCarried(player);
}

void server_AnnounceLoss(const ServerPlayerSlot& slot) {
    if (game_Match.deathmessages) net_Send(ToOthers(&slot), server_MakeNotice(CANNED_OUT_OF_GAME, slot.player));
}

// --- Medics

static bool IsMedic(const DCB* object) {
    const PersonDcb* person = dcb_AsPerson(object);
    return game_Role.host && person && (person->flags & DCB_PLAYER) && person->character_class == MEDIC_CLASS;
}

static bool IsWatching(const DCB* medic) {
    const ServerPlayerSlot* slot = server_FindSlotByDcb(medic);
    return slot && slot->isSpectator;
}

void server_RevivePlayer(DCB* wounded, DCB* medic) {
    ServerPlayerSlot* slot = server_FindSlotByDcb(wounded);
    if (!slot || !IsMedic(medic) || wounded->killer == medic) return;
    if (!slot->waits.medic || (slot->request3Value && !slot->medicRequested)) return;
    slot->respawnInPlace = true;
    slot->waits.medic = slot->waits.respawn = slot->waits.spawn_point = 0;
    slot->revivePoint = wounded->pose.position + FixedVec{0, 0, FIXED_ONE / 4};
    spawn_RemoveFromQueues(slot);
    TellMedics(*slot, 0);
    score_AddEvent(game_Start.game_type, medic, SCORE_MEDIC_SAVE);
    server_RespawnSlot(slot, SPAWN_ANY);   // at once: they have been waiting for nothing else
    net_Send(ToPlayer(slot), RevivedMessage{});
    if (!IsWatching(medic)) net_Send(TO_PLAYERS, server_MakeNotice(CANNED_REVIVED, wounded, medic));
}

void server_MedicHeal(DCB* patient, DCB* medic) {
    if (!IsMedic(medic) || !patient || patient == medic || (patient->flags & DCB_DEAD)) return;
    dcb_TopUpHealth(patient);
    if (IsWatching(medic)) return;
    score_AddEvent(game_Start.game_type, medic, SCORE_MEDIC_HEAL);
    net_Send(TO_PLAYERS, server_MakeNotice(CANNED_HEALED, patient, medic));
}

// --- Breath

static void Say(const DCB* player, VoiceLine line) {
    server_SendSoundEvent(snd_FindVoiceLine(player, line), player->pose.position);
}

static void Surface(ServerPlayerSlot* slot) {
    static constexpr int WORTH_A_BREATH = 5, GASP_PERCENT = 160;
    int steps = std::exchange(slot->breathCounter, 0);
    if (steps < WORTH_A_BREATH) return;
    Say(slot->player,
        steps * 100 > server_State.breath_limit * GASP_PERCENT ? VOICE_SURFACE_GASP : VOICE_SURFACE_BREATH);
}

static void HoldBreath(ServerPlayerSlot* slot) {
    static constexpr int GAG_STEPS = 12, GAGS = 3;   // before the end
    PersonDcb* player = slot->player;
    int left = DrowningLimit() - ++slot->breathCounter;
    if (left > 0 && left <= GAGS * GAG_STEPS && left % GAG_STEPS == 0) Say(player, VOICE_WATER_GAG);
    if (left >= 0) return;
    player->killer = player->last_attacker = nullptr;
    player->hit_animation = dcb_PickAnimation(player, HIT_DROWNED, 0, 0);
    player->health = -1;
    if (player->on_event) player->on_event(player, EVENT_THINK, 0);
}

void server_BreathTick() {
    for (ServerPlayerSlot& slot : server_Slots()) {
        const PersonDcb* player = slot.player;
        if (!slot.IsInGame() || slot.isSpectator || !player) continue;
        bool underWater = envState.waterLevel && player->pose.position.z + player->eye_offset.z < envState.waterLevel;
        if (player->flags & DCB_DEAD)
            slot.breathCounter = 0;
        else if (underWater)
            HoldBreath(&slot);
        else
            Surface(&slot);
    }
}
