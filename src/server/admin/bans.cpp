/*
 * Keeps two separate ban lists, each held in memory and mirrored in a text file. The account list
 * exists only between a banlist_Reload as host of an online game and banlist_FreeAll; its
 * functions turn a missing list down, and changing it does not write it, so callers follow up with
 * banlist_Save. The address table also carries names, and banning or unbanning an address writes
 * the file at once. A failed write leaves addressesChanged set, which makes a later call try
 * again. server_BanSlot bans a present player by address and, where that hits nobody else, by
 * name.
 */
#include "server/admin/bans.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/ascii.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/role.h"
#include "game/settings/profile.h"
#include "game/text/gametext.h"
#include "game/text/messages.h"
#include "net/session/manager.h"
#include "net/session/peers.h"
#include "net/session/session.h"
#include "platform/files/diskfile.h"
#include "server/slots/slots.h"
#include "server/stats/serverlog.h"
#include "vexa/text/address.h"
#include <algorithm>
#include <cstdlib>
#include <optional>
#include <vector>

// --- Accounts: BAN "account" "name" on each line

static constexpr const char* LIST_FILE = "banlist.txt";
// Must agree with the "VERSION 1" line in LIST_HEADER: ReadList turns down a file whose number
// differs, and that would include the one banlist_Save has just written.
static constexpr int LIST_VERSION = 1;
static constexpr size_t LIST_LINE = 2048;

// Written anew at the top of the file at each save, so notes a host adds to the file by hand are
// lost. The usage examples stand behind "//" and are therefore not read as bans.
static constexpr const char* LIST_HEADER[] = {
    "//---------------------------------------------------",
    "// Quillmark Ban List File",
    "//---------------------------------------------------",
    "",
    "// This file contains a list of PCID's (Public Customer ID's)",
    "// that you, as a game server host, chose to exclude from",
    "// joining your game server.",
    "//",
    "// This file loads into memory when the game is run, and",
    "// is modified by the game server when people are BANNED or UNBANNED using",
    "// the BAN and UNBAN commands on the ~ command line in the game.",
    "//",
    "// Do not modify this file while the game is running!",
    "//",
    "",
    "",
    "VERSION 1",
    "",
    "",
    "// Usage:  BAN \"<pcid goes here>\" \"<optional player name>\"",
    "//",
    "// Example:",
    "// BAN \"0123456789\" \"Some Player\"",
    "// BAN \"0123456789\"",
    "",
};

// No value means there is no list, which is not the same as an empty list that bans nobody.
static std::optional<std::list<BanEntry>> accounts;

// False: it is of another version, or no ban list at all.
static bool ReadList(std::string_view text, std::list<BanEntry>* out) {
    int version = 0;
    std::string line;
    while (VexaStr::ReadLine(text, &text, &line, LIST_LINE) >= 0) {
        // Without a "//" find gives npos, and substr then keeps the whole line. A line that is all
        // comment yields no words and is skipped below.
        std::vector<std::string> words = VexaStr::Tokenize(line.substr(0, line.find("//")));
        if (words.size() < 2) continue;
        if (name_Same(words[0], "VERSION")) version = std::atoi(words[1].c_str());
        if (name_Same(words[0], "BAN") && !words[1].empty())
            out->push_back({words[1], words.size() > 2 ? words[2] : std::string()});
    }
    // The version is judged only at the end, so `out` may hold entries even when this is false;
    // the caller has to clear them.
    return version == LIST_VERSION;
}

// The next ban would write over it.
static void KeepDamagedList() {
    bool kept = disk_Rename(LIST_FILE, std::string(LIST_FILE) + ".damaged");
    log_Problem("%s cannot be read: nobody is on the list%s", LIST_FILE,
                kept ? ", the old file is now banlist.txt.damaged" : "");
    // Only after the rename is it right to write a fresh list. If the rename failed, the old file
    // is still in its place and this save would destroy it.
    if (kept) banlist_Save();
}

void banlist_Reload() {
    banlist_FreeAll();
    if (net_Manager.game_type != NET_ONLINE || !game_Role.host) return;
    // Has to come before banlist_Save, which does nothing without a list. On a first start that
    // save creates a file with just the header.
    accounts.emplace();
    if (disk_Find(LIST_FILE).empty()) {
        banlist_Save();
        return;
    }
    Bytes data;
    bool read = file_ReadDiskAll(LIST_FILE, &data);
    if (read && ReadList({reinterpret_cast<const char*>(data.data()), data.size()}, &*accounts)) return;
    accounts->clear();
    KeepDamagedList();
}

void banlist_FreeAll() { accounts.reset(); }
const std::list<BanEntry>* banlist_Get() { return accounts ? &*accounts : nullptr; }

// Both texts pass through text_Quotable because banlist_Save puts them between quotes. The pointer
// stays good while other entries come and go, as std::list does not move its elements, but ends
// with its own entry or with the list.
const BanEntry* banlist_Add(std::string_view account, std::string_view name) {
    if (account.empty() || !accounts) return nullptr;
    return &accounts->emplace_back(BanEntry{text_Quotable(account), text_Quotable(name)});
}

// Needs an existing list: callers test `accounts` first, or go through banlist_Find, which does.
// It stops at the first match, so an account that was added twice stays banned after one removal.
static auto FindAccount(std::string_view account) {
    return std::ranges::find_if(*accounts, [&](const BanEntry& entry) { return name_Same(entry.account, account); });
}

bool banlist_Remove(std::string_view account) {
    if (!banlist_Find(account)) return false;
    accounts->erase(FindAccount(account));
    return true;
}

const BanEntry* banlist_Find(std::string_view account) {
    if (!accounts || account.empty()) return nullptr;
    auto found = FindAccount(account);
    return found == accounts->end() ? nullptr : &*found;
}

bool banlist_Save(std::string_view path) {
    if (!accounts) return false;
    std::string text;
    for (const char* line : LIST_HEADER) text.append(line).append("\r\n");
    for (const BanEntry& entry : *accounts) {
        text += "BAN \"" + entry.account + "\"";
        if (!entry.name.empty()) text += " \"" + entry.name + "\"";
        text += "\r\n";
    }
    bool saved = file_Replace(path, text);
    if (!saved) log_Problem("%s could not be written", text_Printable(path).c_str());
    return saved;
}

// --- Addresses: a dotted address and a name in quotes on each line

static constexpr const char* ADDRESS_FILE = "banned.txt";
static constexpr const char* NO_NAME = "?";
static constexpr size_t ADDRESSES = 512, NAME_MOST = 31, NAME_READ_MOST = 15;

struct BannedAddress {
    uint32_t address;
    std::string name;
};
static std::vector<BannedAddress> addresses;
// True while the table holds changes that the file does not have.
static bool addressesChanged = false;

static void Append(uint32_t address, std::string_view name) {
    // A full table gives up its oldest ban for the new one: the 513th pushes out the first.
    if (addresses.size() == ADDRESSES) addresses.erase(addresses.begin());
    addresses.push_back({address, text_Quotable(name.substr(0, NAME_MOST))});
}

// Returns 0 for a faulty line too, so one bad line is logged and the others are still read.
static int TakeAddressLine(const AsciiLine* line, int number) {
    if (!line) return 0;
    uint32_t address = 0;
    std::string_view dotted = line->token[0], name = line->token[1];
    size_t used = 0;
    if (VexaNet::ParseDottedQuad(dotted, &address, &used) && used == dotted.size() && address)
        Append(address, name.empty() || name.size() > NAME_READ_MOST ? NO_NAME : name);
    else
        log_Problem("%s, line %d: no address stands there", ADDRESS_FILE, number);
    return 0;
}

void server_LoadIpBans() {
    // Changes still waiting are written first, because the table is about to be emptied and filled
    // from the file.
    server_SaveIpBans();
    if (addressesChanged) return;   // they could not be written: what is here is newer than the file
    addresses.clear();
    if (file_Exists(ADDRESS_FILE)) ascii_ParseDiskFile(ADDRESS_FILE, TakeAddressLine);
}

void server_SaveIpBans() {
    if (!addressesChanged) return;
    std::string text;
    for (const BannedAddress& ban : addresses)
        text += text_Format("%20s   \"%s\"\n", VexaNet::AddrToText(ban.address).c_str(), ban.name.c_str());
    // Staying true after a failed write lets the next ban, unban or load try again.
    addressesChanged = !file_Replace(ADDRESS_FILE, text);
    if (addressesChanged) log_Problem("%s could not be written", ADDRESS_FILE);
}

void server_BanAddress(uint32_t address, std::string_view name) {
    if (!address) return;   // this program's own player
    Append(address, name);
    addressesChanged = true;
    server_SaveIpBans();
}

bool server_UnbanAddress(uint32_t address) {
    // Drops every row with this address, as one that was banned twice has two. The names in those
    // rows are free again too.
    if (!std::erase_if(addresses, [address](const BannedAddress& ban) { return ban.address == address; })) return false;
    addressesChanged = true;
    server_SaveIpBans();
    return true;
}

bool server_IsAddressBanned(uint32_t address) {
    return address && std::ranges::find(addresses, address, &BannedAddress::address) != addresses.end();
}

// Whoever has not given a name shares theirs with every other newcomer: only their address is banned.
static bool IsOwnName(std::string_view name) {
    return name != NO_NAME && name != NET_NO_NAME && name != profile_DefaultName();
}

bool server_IsNameBanned(std::string_view name) {
    // IsOwnName has already ruled out "?", so rows without a usable name match nobody.
    return IsOwnName(name) && std::ranges::find(addresses, name, &BannedAddress::name) != addresses.end();
}

// What they call themselves, and will again: here a number may stand behind it.
static const std::string& OwnName(const ServerPlayerSlot& slot) {
    return slot.connection ? slot.connection->info.player_name : slot.name;
}

// Another player who is called so must be able to come back.
static bool HasNamesake(const ServerPlayerSlot& slot) {
    return std::ranges::any_of(server_Slots(), [&slot](const ServerPlayerSlot& other) {
        // The slot itself has its own address and so does not count, nor does a second player
        // behind the same address, whom the ban hits anyway.
        return other.inUse && OwnName(other) == OwnName(slot) && server_AddressOf(other) != server_AddressOf(slot);
    });
}

bool server_BanSlot(ServerPlayerSlot* slot) {
    if (!slot || !slot->inUse || slot->isHostSlot || !game_Role.network_game) return false;
    // If two players from different addresses both call themselves "Ace", the row gets "?" and the
    // other "Ace" can still join. Everything that is read from the slot or its connection for the
    // ban is read before Disconnect.
    server_BanAddress(server_AddressOf(*slot), HasNamesake(*slot) ? NO_NAME : OwnName(*slot));
    server_LogPlayer(*slot, "is banned");
    std::string line = text_GetGameString("Server", "STRSRV18") + (" " + slot->name);
    slot->Disconnect(line, PUNT_BANNED, "BANNED");
    hud_AddChatMessage(line, -1, LOG_TICKS);
    return true;
}
