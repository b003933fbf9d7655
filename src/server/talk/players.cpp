#include "server/talk/players.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/settings/loadout.h"
#include "game/text/gametext.h"
#include "net/messages/talk.h"
#include "net/session/peers.h"
#include "net/session/send.h"
#include "platform/system/timer.h"
#include "server/rules/missionscore.h"
#include "server/rules/teams.h"
#include "server/senders.h"
#include "server/server.h"
#include "server/setup/setup.h"
#include "server/slots/loadout.h"
#include "server/slots/slots.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/persondcb.h"
#include <algorithm>
#include <array>
#include <utility>
#include <vector>

static constexpr int QUALITY_MOST = 4;

// --- Themselves

// Their death is like any other, so that what they carry is dropped; then they wait as long as the change costs.
static void Die(ServerPlayerSlot* slot, DCB* killer, int wait) {
    PersonDcb* player = slot->player;
    player->killer = killer;
    player->last_attacker = nullptr;
    player->health = 0;
    slot->givesUp = true;
    if (player->on_event) player->on_event(player, EVENT_THINK, 0);
    slot->givesUp = false;
    slot->waits.respawn = slot->waits.spawn_point = wait;
}

void server_OnSuicide(ServerPlayerSlot* slot, const SuicideRequest&) {
    static constexpr int WAIT_LEAST = 1;   // everybody hears of each death: they must not die without end
    if (!(slot->player->flags & DCB_DEAD)) Die(slot, /*killer=*/nullptr, std::max(game_Match.respawn_time, WAIT_LEAST));
}

void server_LeaveFight(ServerPlayerSlot* slot) {
    if (!(slot->player->flags & DCB_DEAD)) Die(slot, server_FindRecentAttacker(*slot), game_Match.changeteamdelay);
}

static void LoseLife(ServerPlayerSlot* slot) {
    slot->changesSide = true;
    server_LeaveFight(slot);
    slot->changesSide = false;
    slot->waits.respawn = slot->waits.spawn_point = game_Match.changeteamdelay;
}

// It costs a life and, on the new side, the points of "changeteampenalty". Who has yet to come in pays nothing: it may
// be their only life.
static void ChangeSides(ServerPlayerSlot* slot, int team) {
    bool pays = (slot->player->flags & DCB_DEAD) || !(slot->entryFlags & ENTRY_CHOOSING);
    if (pays) LoseLife(slot);
    server_SetPlayerTeam(slot->player, team);   // their points begin anew
    if (pays) stats_AddEvent(&slot->stats, STAT_POINTS, -game_Match.changeteampenalty, CREDIT_OWN);
}

static bool IsBalanceKept(int from, int to) {
    return !game_Match.autobalance || server_CountTeamPlayers(to - 1) < server_CountTeamPlayers(from - 1);
}

static void Refuse(ServerPlayerSlot* slot, const char* why, int number = 0) {
    server_SendText(slot, CHANNEL_NOTICE, txt_Fill(text_GetGameString("Server", why), {number}));
}

void server_OnSwitchSides(ServerPlayerSlot* slot, const SwitchSidesRequest&) {
    uint32_t now = std::max(time_TickMs(), 1u);
    uint32_t period =
        static_cast<uint32_t>(std::max(game_Match.changeteaminterval, 1)) * 1000;   // everybody hears of it
    uint32_t since = now - slot->lastSideSwitch;
    bool hasSides = gametype_HasSides(game_Start.game_type);
    bool allowed = hasSides && (game_Match.mpattrib & RULE_MAY_CHANGE_TEAM);
    if (!allowed) return Refuse(slot, "SIDE_DEALT");
    if (slot->lastSideSwitch && since < period)
        return Refuse(slot, "SIDE_TOO_SOON", static_cast<int>((period - since) / 1000) + 1);
    int from = slot->team, to = from == 2 ? 1 : 2;
    if (from != 1 && from != 2) {
        slot->lastSideSwitch = now;
        return;
    }
    if (!server_MayPlayFor(*slot, to)) return Refuse(slot, "SIDE_GUARDED");
    if (!IsBalanceKept(from, to)) return Refuse(slot, "SIDE_FULL");
    slot->lastSideSwitch = now;
    ChangeSides(slot, to);
    server_BroadcastText(server_DescribeNewSide(slot->name, to));
}

void server_OnClass(ServerPlayerSlot* slot, const ClassRequest& request) {
    bool mayChange = (slot->player->flags & DCB_AT_ARMORY) || server_State.start_countdown;
    int asked = request.character_class;
    if (!mayChange || asked < FIRST_CLASS || asked > LAST_CLASS || !(server_AllowedClasses() >> asked & 1)) return;
    server_SetClass(slot, asked);
}

// --- Votes

void server_ForgetVotes(int against) {
    for (ServerPlayerSlot& slot : server_Slots())
        if (slot.vote == against) slot.vote = NO_SLOT;
}

// Who has come into the game, also who is out of it for good: else two of the last three could throw out the third. And
// who has just joined: else the first two to come in could throw out all who still load. Programs that never come in
// weigh nothing soon.
static bool HasVote(const ServerPlayerSlot& slot) {
    static constexpr uint32_t TO_LOAD = 60000;   // milliseconds
    bool comesIn = slot.isHostSlot || slot.enterTick || time_TickMs() - slot.addTick < TO_LOAD;
    return server_IsPlayerSlot(slot) && slot.HasPlayed() && comesIn;
}

namespace {

struct Voter {
    uint32_t address;
    uint8_t vote;
};

// One player may run several programs to have more votes: so all at one address have one together. Only where the
// guests share a single address, as in one house, each has their own. The accused always weighs, also who has yet to
// come in: else such a player would be alone on a quiet server, and let nobody else in.
struct Voters {
    std::vector<Voter> list;   // by address; 0 is the host's player
    int addresses = 0;
    bool share_address = true;

    explicit Voters(const ServerPlayerSlot& accused) {
        for (const ServerPlayerSlot& slot : server_Slots())
            if (HasVote(slot) || &slot == &accused) list.push_back({server_AddressOf(slot), slot.vote});
        std::ranges::sort(list, {}, &Voter::address);
        for (size_t i = 0; i < list.size(); ++i) addresses += i == 0 || list[i].address != list[i - 1].address;
        share_address = addresses - (!list.empty() && !list.front().address) <= 1;
    }
    int Players() const { return static_cast<int>(list.size()); }
    int Count() const { return share_address ? Players() : addresses; }
};

struct Tally {
    int votes, needed;
    int Lacking() const { return needed - votes; }
};

}   // namespace

static Tally TallyOf(int votes, int of) {
    return {votes, std::max(static_cast<int>(game_Match.votepercent * static_cast<float>(of) + 0.5f), 1)};
}

// Of the addresses and of the players, whichever lacks more: neither can one player with several programs send anybody
// away, nor a few strangers a house of friends. But programs that only stand there protect nobody: of those at one
// address a few weigh.
static Tally CountVotes(const ServerPlayerSlot& accused, const Voters& voters) {
    static constexpr int SILENT_MOST = 6;   // the accused among them
    int players = 0, addresses = 0, silent = 0, weightless = 0;
    int64_t last = -1, lastFor = -1;   // addresses
    for (const Voter& voter : voters.list) {
        if (std::exchange(last, voter.address) != voter.address) silent = 0;
        if (voter.vote != accused.number) {
            weightless += ++silent > SILENT_MOST;
            continue;
        }
        ++players;
        addresses += std::exchange(lastFor, voter.address) != voter.address;
    }
    if (voters.share_address) return TallyOf(players, voters.Players());
    Tally ofPlayers = TallyOf(players, voters.Players() - weightless);
    Tally ofAddresses = TallyOf(addresses, voters.addresses);
    return ofPlayers.Lacking() > ofAddresses.Lacking() ? ofPlayers : ofAddresses;
}

void server_EvaluateVotes() {
    std::array<bool, NO_SLOT + 1> isAccused{};   // listing voters for all costs too much: somebody may vote without end
    for (const ServerPlayerSlot& slot : server_Slots()) isAccused[slot.vote] = true;
    for (ServerPlayerSlot& accused : server_Slots()) {
        if (!isAccused[static_cast<size_t>(accused.number)]) continue;
        if (!accused.inUse || accused.isHostSlot || accused.noPunt) continue;
        const Voters voters(accused);
        if (voters.Count() < game_Match.votenumplayersreq || CountVotes(accused, voters).Lacking() > 0) continue;
        server_ForgetVotes(accused.number);
        server_PuntSlot(&accused, PUNT_VOTED_OFF, "", "VOTEDOFF");
        server_BroadcastText(txt_Fill(text_GetGameString("Server", "VOTED_OUT"), {text_Literal(accused.name)}));
    }
}

// Everybody reads it. Who goes on changing their mind is counted in silence.
static void AnnounceVote(ServerPlayerSlot* slot, const ServerPlayerSlot& against) {
    static constexpr uint32_t PERIOD = 10000;   // milliseconds
    uint32_t now = std::max(time_TickMs(), 1u);
    const Voters voters(against);
    if (int needed = game_Match.votenumplayersreq; voters.Count() < needed)
        return Refuse(slot, voters.Players() >= needed ? "VOTE_ADDRESSES" : "VOTE_TOO_FEW", needed);
    if (slot->voteTime && now - slot->voteTime < PERIOD) return;
    slot->voteTime = now;
    Tally tally = CountVotes(against, voters);
    server_BroadcastText(txt_Fill(text_GetGameString("Server", "VOTE"),
                                  {text_Literal(slot->name), text_Literal(against.name), tally.votes, tally.needed}));
}

void server_OnVote(ServerPlayerSlot* slot, const VoteRequest& vote) {
    if (vote.slot == NOBODY) slot->vote = NO_SLOT;   // they have thought better of it
    const ServerPlayerSlot* against = server_GetSlot(vote.slot);
    if (!against || !against->inUse || against == slot || slot->vote == vote.slot) return;
    if (!game_Match.puntvote) return Refuse(slot, "VOTE_OFF");
    if (against->isHostSlot) return Refuse(slot, "VOTE_HOST");
    slot->vote = static_cast<uint8_t>(vote.slot);
    AnnounceVote(slot, *against);
    server_EvaluateVotes();
}

// --- Lists

void server_OnNextSquad(ServerPlayerSlot* slot, const NextSquadRequest& request) {
    const auto& squads = server_State.squads.nodes;
    auto next = squads.upper_bound(request.id);
    if (next == squads.end()) return;
    const auto& [id, squad] = *next;
    net_Send(ToSlot(slot), SquadMessage{SquadMessage::LISTED, id, squad.name, squad.text});
}

void server_OnListQuality(ServerPlayerSlot* slot, const QualityRequest& report) {
    auto level = static_cast<uint8_t>(std::min<int>(report.level, QUALITY_MOST));
    slot->listChanged |= slot->listStatus != level;
    slot->listStatus = level;
}

void server_OnQualityReport(ServerPlayerSlot* slot, const QualityReportRequest& report) {
    slot->qualityReport = report.values;
}
