/*
 * Runs the console commands by which a host bans, sends away or throttles players.
 * server_AdminCommand splits the line into words and Run picks the handler: BAN and UNBAN have a
 * path of their own, the rest go through the HOST_COMMANDS table. Each handler gets one word and
 * returns the reason why nothing happened, an empty string meaning that it worked. Run's own
 * result says something else: whether the line was taken as a command at all.
 */
#include "server/admin/commands.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "net/messages/talk.h"
#include "net/session/peers.h"
#include "server/admin/bans.h"
#include "server/senders.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "server/stats/serverlog.h"
#include "server/talk/talk.h"
#include "vexa/text/address.h"
#include "vexa/text/str.h"
#include <algorithm>
#include <charconv>

using Words = std::vector<std::string>;

// Of the world update, in bytes.
static constexpr int BUDGET_USUAL = 600, BUDGET_LEAST = 100, BUDGET_MOST = 1600, UPDATES_PER_BANDWIDTH = 5;

// The whole word has to be a number: "12" passes, while "12a", "+12" and an empty word do not.
// After "12a" the number already holds 12, so callers must go by the result.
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
    // The order of the tests matters: the number must be known to be in range before the slot is
    // fetched, and the connection must exist before its account is looked at.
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

// Why nothing has changed; empty: something has.
static std::string ChangeBan(ServerPlayerSlot* issuer, const std::string& word, Act act) {
    // Past this line the list is there, so banlist_Add and banlist_Remove cannot fail for want of
    // one.
    if (!banlist_Get()) return "Only games of the online service have accounts to ban.";
    std::string answer, why;
    // `reader` is whoever gets the answer: the issuer, except that after a BAN it becomes the
    // banned player. With no issuer nobody is sent anything, and the reason goes back only as the
    // return value.
    ServerPlayerSlot *slot = FindPlayer(word, act, &why), *reader = issuer;
    if (slot) {
        const std::string& account = slot->connection->info.pc_id;
        std::string who = text_Format("Player #%d \"%s\"", slot->number, slot->name.c_str());
        if (act == BAN) {
            // This only puts the account on the list; the player's connection goes on. BAN_PLAYER
            // is the command that bans the address and ends the connection.
            banlist_Add(account, slot->name);
            answer = "Banned " + who + ".";
            reader = slot;
        } else if (banlist_Remove(account)) {
            answer = "Unbanned " + who + ".";
        } else {
            why = who + " with PCID of \"" + account + "\" doesn't appear in your banned list.";
        }
    }
    // An empty `why` means that the list has changed, and only then is the file written.
    if (why.empty()) banlist_Save();
    if (issuer) server_SendText(reader, CHANNEL_PRIVATE, why.empty() ? answer : why);
    return why;
}

// --- Commands of the host. Each returns why it did nothing

static std::string BanPlayer(const std::string& word) {
    int number = 0;
    // server_BanSlot itself turns down a null slot, an unused one and the host's, so all of these
    // end in the same message as a word that is no number.
    bool done = ReadNumber(word, &number) && server_BanSlot(server_GetSlot(number));
    return done ? "" : "There is no player " + word + " to ban.";
}

static std::string UnbanAddress(const std::string& word) {
    // Zero means that the word could not be read as an address.
    uint32_t address = VexaNet::ResolveHost(word, /*lookUp=*/false);
    if (!address) return word + " is no address.";
    if (!server_UnbanAddress(address)) return word + " is not banned.";
    server_LogEvent("Address " + word + " may come in again");
    return {};
}

static std::string SetBandwidth(const std::string& word) {
    int bandwidth = 0;
    if (!ReadNumber(word, &bandwidth)) return word + " is no number.";
    // 5000 gives 5000 / 5 = 1000 bytes. 300 would give 60 and is raised to 100; 10000 would give
    // 2000 and is held at 1600.
    server_State.update_budget = std::clamp(bandwidth / UPDATES_PER_BANDWIDTH, BUDGET_LEAST, BUDGET_MOST);
    return {};
}

static std::string SetDelay(const std::string& word) {
    int delay = 0;
    // The delay is handed on only if the word was a number; a word that is none and a value that
    // server_SetNetworkDelay refuses get the same answer.
    return ReadNumber(word, &delay) && server_SetNetworkDelay(delay) ? "" : "It goes from 0 to 100.";
}

static std::string SetCeaseFire(const std::string& word) {
    int on = 0;
    if (!ReadNumber(word, &on)) return "1 begins it, 0 ends it.";
    server_SetCeaseFire(on != 0);
    return {};
}

static std::string Punt(const std::string& word) {
    if (name_Same(word, "ALL")) {
        for (ServerPlayerSlot& slot : server_Slots()) server_PuntSlot(&slot, PUNT_BANNED, "", "S.C:SPA");
        return {};
    }
    int number = 0;
    // A word that is no number becomes a null slot, which the next test turns down together with
    // unused slots and the host's own.
    ServerPlayerSlot* slot = ReadNumber(word, &number) ? server_GetSlot(number) : nullptr;
    if (!slot || !slot->inUse || slot->isHostSlot) return "There is no player " + word + " to send away.";
    server_PuntSlot(slot, PUNT_BANNED, "", "S.C:SP#");
    return {};
}

// Names are found here in any letter case. A new row needs nothing else, as long as its command
// takes one word and is for the host alone.
static constexpr struct {
    const char* name;
    std::string (*run)(const std::string& word);
} HOST_COMMANDS[] = {{"BAN_PLAYER", BanPlayer},
                     {"BANDWIDTH", SetBandwidth},
                     {"CEASE_FIRE", SetCeaseFire},
                     {"NETWORK_DELAY", SetDelay},
                     {"PUNT", Punt}};

// False: it is none of these, or not for this issuer.
static bool Run(ServerPlayerSlot* issuer, const Words& words, std::string* problem) {
    // No issuer means the host's own console line, which has the host's rights.
    bool isHost = !issuer || issuer->isHostSlot;
    if (words.empty()) return false;
    if (words.size() == 1) {
        bool bandwidth = name_Same(words[0], "BANDWIDTH"), bansNobody = name_Same(words[0], "BAN_PLAYER");
        if (!isHost || !(bandwidth || bansNobody)) return false;
        // Without a number BANDWIDTH goes back to the usual 600 bytes, the same as BANDWIDTH 3000.
        if (bandwidth) server_State.update_budget = BUDGET_USUAL;
        if (bansNobody) *problem = "It needs the number of a player.";
        return true;
    }
    bool bans = name_Same(words[0], "BAN");
    if (bans || name_Same(words[0], "UNBAN")) {
        bool isAddress = !bans && words[1].find('.') != words[1].npos;
        if (isHost) *problem = isAddress ? UnbanAddress(words[1]) : ChangeBan(issuer, words[1], bans ? BAN : UNBAN);
        return true;
    }
    auto command = std::ranges::find_if(HOST_COMMANDS, [&](const auto& row) { return name_Same(words[0], row.name); });
    if (!isHost || command == std::end(HOST_COMMANDS)) return false;
    *problem = command->run(words[1]);
    return true;
}

bool server_AdminCommand(ServerPlayerSlot* issuer, std::string_view line, std::string* problem) {
    // Takes the reason when the caller wants none, so that Run can write to `problem` without
    // testing it.
    std::string unread;
    return Run(issuer, VexaStr::Tokenize(line), problem ? problem : &unread);
}
