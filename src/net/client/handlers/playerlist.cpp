// What the server says about the players: their entries, the roster and the scores.
#include "audio/game/sound.h"
#include "combat/player/player.h"
#include "combat/weapons/classes/camouflage.h"
#include "combat/weapons/classes/charattr.h"
#include "core/lists/namedlist.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "hud/feed.h"
#include "net/client/client.h"
#include "net/client/handlers/handlers.h"
#include "net/client/players.h"
#include "net/session/send.h"
#include "world/objects/dcb/pools.h"
#include <algorithm>
#include <cstdio>
#include <utility>

static constexpr int QUALITY_MOST = 4;

// In use from now on; null beyond the list.
static ClientPlayerEntry* ClaimEntry(int slot) {
    ClientPlayerEntry* entry = client_GetPlayer(slot);
    if (!entry) entry = nlist_AddEntry(&client_Players.entries, slot);
    if (entry) entry->slot = slot;
    return entry;
}

void client_OnPlayerEntered(const PlayerEnteredMessage& message) {
    if (ClientPlayerEntry* entry = client_GetPlayer(message.slot)) entry->countdown = 0;
    if (message.slot != client_State.slot) {
        net_SendToServer(PlayerInfoRequest{message.slot, INFO_ALL});
        net_SendToServer(RosterRequest{});
    } else if (client_State.spectator) {
        client_WelcomeSpectator();
    }
}

// The host's objects are the server's own, which has named them already.
static void RemoveEntry(int slot) {
    ClientPlayerEntry* entry = client_GetPlayer(slot);
    if (!entry) return;
    if (entry->object && !game_Role.host) entry->object->name[0] = entry->object->team = 0;
    std::erase(client_Players.roster, entry);
    nlist_RemoveEntry(entry);
}

static void UpdateEntry(ClientPlayerEntry* entry, const PlayerInfoMessage& info) {
    PersonDcb* person = info.person == NOBODY ? nullptr : dcb_AsPerson(dcb_GetObjectChecked(POOL_PEOPLE, info.person));
    entry->object = person;
    entry->person_index = person ? info.person : NOBODY;
    if (info.parts & INFO_NAME) nlist_SetName(entry, text_Printable(info.name));
    if (info.parts & INFO_TAG) nlist_SetTag(entry, text_Printable(info.tag));
    if (info.parts & INFO_CONNECTION) nlist_SetExtraText(entry, text_Printable(info.connection));
    if (info.parts & INFO_TEAM) entry->team = info.team;
    if (info.parts & INFO_WOUNDED)
        nlist_SetEntryValues(entry, info.wounded & ~PlayerInfoMessage::CALLS_MEDIC,
                             info.wounded & PlayerInfoMessage::CALLS_MEDIC);
    if (info.parts & INFO_SPECTATOR) entry->spectator = info.spectator;
    if (info.parts & INFO_LEADER) entry->leader = info.leader;
    if (info.parts & INFO_FIRE_TEAM) entry->fire_team = info.fire_team;
    if (info.parts & INFO_QUALITY) entry->quality = std::min<int>(info.quality, QUALITY_MOST);
    if (info.parts & INFO_SQUAD) {
        entry->squad_id = info.squad;
        client_RefreshSquadTag(entry);
    }
    if (!person || game_Role.host) return;
    if (info.parts & INFO_NAME) std::snprintf(person->name, sizeof person->name, "%s", entry->name.c_str());
    if (info.parts & INFO_TEAM) person->team = static_cast<int8_t>(std::min<int>(info.team, 4));
    bool isClass = info.character_class >= FIRST_CLASS && info.character_class <= LAST_CLASS;
    if (!(info.parts & INFO_CLASS) || !isClass || person == player_Local) return;   // theirs comes with their loadout
    person->character_class = info.character_class;
    charattr_Dress(person);
}

void client_OnRoster(const RosterMessage& message) {
    client_Players.roster.clear();
    for (const RosterMessage::Member& member : message.members)
        if (ClientPlayerEntry* entry = ClaimEntry(member.slot)) client_Players.roster.push_back(entry);
}

// --- Scores

// The side whose targets are counted defends them.
static void ChooseRole() {
    const std::vector<ClientTeamScore>& teams = client_Players.scoreboard.teams;
    auto team = static_cast<size_t>(player_Local ? player_Local->team : 0);
    bool hasSide = game_Start.game_type == GAMETYPE_AD && team && team < teams.size();
    hud_Feed.role = !hasSide ? NO_ROLE : teams[team].objectives ? ROLE_DEFENDS : ROLE_ATTACKS;
}

static void ShowScoreboard(ScoreboardMessage message) {
    ClientScoreboard board{.shows_time = (message.flags & ScoreboardMessage::SHOWS_TIME) != 0,
                           .players = message.players,
                           .spectators = message.spectators};
    for (const ScoreboardMessage::Row& row : message.rows) {
        const ClientPlayerEntry* entry = client_GetPlayer(row.slot);
        if (!entry) continue;
        bool spectator = row.spectator & 1;
        board.rows.push_back({entry->DisplayName(), entry->squad_tag.substr(0, 7), row.result, row.points, row.object,
                              row.slot, spectator, static_cast<uint8_t>(row.spectator >> 1)});
        const DCB* object = dcb_FromHandle(row.object);
        board.living += game_Match.mp_permanent_death && !spectator && object && !(object->flags & DCB_DEAD);
    }
    for (const ScoreboardMessage::Team& team : message.teams)
        board.teams.push_back({team.result, team.hill, team.objectives});
    board.message = std::move(message);
    client_Players.scoreboard = std::move(board);
    ChooseRole();
}

void client_OnScoreboard(const ScoreboardMessage& message) {
    for (const ScoreboardMessage::Row& row : message.rows)
        if (!client_GetPlayer(row.slot)) net_SendToServer(PlayerInfoRequest{row.slot, INFO_ALL});
    ShowScoreboard(message);
}

// Who comes in gets the scores before the names, and the next scores only after five seconds.
static void AddMissingRow(int slot) {
    const ClientScoreboard& board = client_Players.scoreboard;
    bool isListed = std::ranges::count(board.message.rows, slot, &ScoreboardMessage::Row::slot) > 0;
    auto hasName = [slot](const ClientScoreRow& row) { return row.slot == slot && !row.name.empty(); };
    bool isShown = std::ranges::any_of(board.rows, hasName);
    if (isListed && !isShown) ShowScoreboard(board.message);
}

void client_OnPlayerInfo(const PlayerInfoMessage& info) {
    if (info.parts & INFO_NOBODY) {
        RemoveEntry(info.slot);
    } else if (ClientPlayerEntry* entry = ClaimEntry(info.slot)) {
        UpdateEntry(entry, info);
        AddMissingRow(info.slot);
    }
    if ((info.parts & INFO_WALK) && info.slot + 1 < client_State.slot_count)
        net_SendToServer(PlayerInfoRequest{info.slot + 1, INFO_ALL | INFO_WALK});
}

void client_OnScoreCounter(const ScoreCounterMessage& message) {
    int64_t gain = int64_t{message.points} - std::exchange(client_State.score, message.points);
    int low = client_State.fanfare_low, high = client_State.fanfare_high;
    if (gain <= 0 || low <= 0 || low >= high || !cfg_Settings.enable_slotmachine) return;
    snd_Play2D(gain < low ? snd_Named.hittone : gain < high ? snd_Named.killtone : snd_Named.headshottone);
}
