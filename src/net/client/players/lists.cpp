// What the server says about squads, and numbers of the players that only few servers send.
#include "core/text/format.h"
#include "core/text/keyvalue.h"
#include "game/role.h"
#include "lobby/lobby.h"
#include "menu/online.h"
#include "net/client/admission.h"
#include "net/client/client.h"
#include "net/client/handlers/handlers.h"
#include "net/client/players.h"
#include "net/session/send.h"
#include "world/objects/avatars.h"
#include "world/objects/dcb/pools.h"
#include <array>
#include <span>
#include <utility>

static constexpr size_t SQUADS = 256, EXPERIENCE_KEYS = 256;

// --- Squads

void client_OnSquad(const SquadMessage& message) {
    LabelPool& squads = client_Players.squads;
    if (message.kind == SquadMessage::LEFT) {
        squads.nodes.erase(message.id);
    } else if (message.kind == SquadMessage::JOINED || message.kind == SquadMessage::LISTED) {
        if (lpool_FindByKey(&squads, message.id) || squads.nodes.size() < SQUADS)
            lpool_SetEntry(&squads, message.id, text_Printable(message.name), text_Printable(message.tag));
    }
    for (ClientPlayerEntry& entry : client_Players.entries)
        if (entry.in_use) client_RefreshSquadTag(&entry);
    if (message.kind == SquadMessage::LISTED) net_SendToServer(NextSquadRequest{message.id});
}

// --- Players

void client_OnStatistics(const StatisticsMessage& message) {
    if (message.name.empty())
        client_Players.statistics.reset();   // the page is closed by an empty body
    else
        client_Players.statistics = message;
}

void client_OnPlayerValues(const PlayerValuesMessage& message) {
    for (const PlayerValuesMessage::Value& value : message.values)
        if (ClientPlayerEntry* entry = client_GetPlayer(value.slot)) entry->value = value.value;
}

void client_OnPersonTeam(const PersonTeamMessage& message) {
    static constexpr uint32_t STATUS_BITS = 0x7F;
    PersonDcb* person = dcb_AsPerson(dcb_GetObjectChecked(POOL_PEOPLE, message.person));
    if (game_Role.host || !person || !person->item || message.team > 4) return;
    person->team = static_cast<int8_t>(message.team);
    person->flags2 = (person->flags2 & ~STATUS_BITS) | (message.status & STATUS_BITS);
    avatar_Table.BindObject(person, message.avatar);
}

// --- Experience

void client_OnExperienceKey(const ExperienceKeyMessage& message) { client_Players.experience.key = message.key; }

void client_OnExperience(const ExperienceMessage& message) {
    ClientExperience& e = client_Players.experience;
    auto total = std::ranges::find(e.totals, e.key, &ClientExperience::Total::key);
    if (total != e.totals.end())
        total->last = message.total;
    else if (e.totals.size() < EXPERIENCE_KEYS)
        e.totals.push_back({e.key, message.total, message.total});
}

// The lobby's record of the player's character is kept by the menus. The server says which of its parts this game
// counts.
void client_OnPlayerRecord(const PlayerRecordMessage& message) {
    static constexpr char RECORD[] = "CHARGLSVSSDATA";
    static constexpr int VALUES_MOST = 32;
    const ClientAdmission& own = client_Admission;
    if (lobby_Gate.character_request.empty() || own.record_game.empty()) return;
    std::array<KvRecord, VALUES_MOST> values{};
    KvList list{0, VALUES_MOST, values.data()};
    if (kv_Parse(mnu_GetOnlineCookie(RECORD), &list) != 0) return;
    bool changed = false;
    for (KvRecord& known : std::span(values).first(static_cast<size_t>(list.count))) {
        if (own.record_game != known.game || own.record_category != known.category) continue;
        for (const PlayerRecordMessage::Value& sent : message.values)
            if (sent.name == known.name) changed |= std::exchange(known.value, sent.value) != sent.value;
    }
    if (!changed) return;
    mnu_SetOnlineCookie(RECORD, kv_Write(list));
    qzscr_ShowActiveCharacter();
}
