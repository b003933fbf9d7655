#include "server/admin/commands.h"
#include "core/log/log.h"
#include "core/text/names.h"
#include "net/messages/talk.h"
#include "net/session/peers.h"
#include "server/admin/bans.h"
#include "server/senders.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "vexa/text/str.h"
#include <algorithm>
#include <charconv>

using Words = std::vector<std::string>;

// Of the world update, in bytes.
static constexpr int BUDGET_USUAL = 600, BUDGET_LEAST = 100, BUDGET_MOST = 1600, UPDATES_PER_BANDWIDTH = 5;

static bool ReadNumber(const std::string& word, int* number) {
    auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), *number);
    return error == std::errc() && end == word.data() + word.size();
}

// --- BAN and UNBAN: the account of a player who is here

enum Act { BAN, UNBAN };

// A player whose account can be looked at; null, with the reason for the issuer.
static ServerPlayerSlot* FindPlayer(const std::string& word, Act act, std::string* why) {
    const char* verb = act == BAN ? "BAN" : "UNBAN";
    int number = 0, slots = static_cast<int>(server_Slots().size());
    if (!ReadNumber(word, &number)) {
        *why = text_Format("%s needs the number of a player.", verb);
    } else if (number < 0 || number > slots) {
        *why = text_Format(act == BAN ? "Player number %d out of range." : "Player #%d out of range.", number);
    } else if (number == slots) {
        *why = text_Format("Player #%d doesn't exist.", number);
    } else {
        ServerPlayerSlot* slot = server_GetSlot(number);
        if (!slot->inUse)
            *why = text_Format("Player #%d not used.", number);
        else if (slot->isHostSlot)
            *why = text_Format("Cannot %s the host player.", verb);
        else if (!slot->connection)
            *why = text_Format("Player #%d \"%s\" not connected to a network.", number, slot->name.c_str());
        else if (slot->connection->info.pc_id.empty())
            *why = text_Format("Player #%d \"%s\" doesn't have a PCID.", number, slot->name.c_str());
        else
            return slot;
    }
    return nullptr;
}

static void ChangeBan(ServerPlayerSlot* issuer, const std::string& word, Act act) {
    if (!banlist_Get()) return;
    auto answer = [issuer](ServerPlayerSlot* to, const std::string& text) {
        if (issuer) server_SendText(to, CHANNEL_PRIVATE, text);
    };
    std::string why;
    ServerPlayerSlot* slot = FindPlayer(word, act, &why);
    if (!slot) return answer(issuer, why);
    const std::string& account = slot->connection->info.pc_id;
    if (act == BAN) {
        banlist_Add(account, slot->name);
        banlist_Save();
        answer(slot, text_Format("Banned Player #%d \"%s\".", slot->number, slot->name.c_str()));
    } else if (banlist_Remove(account)) {
        banlist_Save();
        answer(issuer, text_Format("Unbanned Player #%d \"%s\".", slot->number, slot->name.c_str()));
    } else {
        answer(issuer, text_Format("Player #%d \"%s\" with PCID of \"%s\" doesn't appear in your banned list.",
                                   slot->number, slot->name.c_str(), account.c_str()));
    }
}

// --- BANDWIDTH and PUNT

static void SetBandwidth(const std::string& word) {
    int bandwidth = 0;
    if (!ReadNumber(word, &bandwidth)) return;
    server_State.update_budget = std::clamp(bandwidth / UPDATES_PER_BANDWIDTH, BUDGET_LEAST, BUDGET_MOST);
}

static void Punt(const std::string& word) {
    int number = 0;
    if (name_Same(word, "ALL"))
        for (ServerPlayerSlot& slot : server_Slots()) server_PuntSlot(&slot, PUNT_BANNED, "", "S.C:SPA");
    else if (ReadNumber(word, &number))
        server_PuntSlot(server_GetSlot(number), PUNT_BANNED, "", "S.C:SP#");
}

bool server_AdminCommand(ServerPlayerSlot* issuer, std::string_view line) {
    Words words = VexaStr::Tokenize(line);
    if (words.empty()) return false;
    bool isHost = !issuer || issuer->isHostSlot;
    auto isCommand = [&](std::string_view name, size_t count) {
        return words.size() >= count && name_Same(words[0], name);
    };
    for (auto [name, act] : {std::pair{"BAN", BAN}, {"UNBAN", UNBAN}}) {
        if (!isCommand(name, 2)) continue;
        if (isHost) ChangeBan(issuer, words[1], act);
        return true;
    }
    if (!isHost) return false;
    if (isCommand("BANDWIDTH", 1)) {
        if (words.size() == 1)
            server_State.update_budget = BUDGET_USUAL;
        else
            SetBandwidth(words[1]);
        return true;
    }
    if (!isCommand("PUNT", 2)) return false;
    Punt(words[1]);
    return true;
}
