// Bans: who may not join. Accounts of the online service are kept in "banlist.txt", which counts only in online games;
// addresses in "banned.txt", for every network game. Both are written at each change. An address has its first dotted
// number in the lowest byte.
#pragma once
#include <cstdint>
#include <list>
#include <string>
#include <string_view>

struct ServerPlayerSlot;

struct BanEntry {
    std::string account, name;   // the player's name may be missing
};

void banlist_Reload();   // at network start: there is a list afterwards only when this program hosts an online game
void banlist_FreeAll();
const std::list<BanEntry>* banlist_Get();   // null: there is none
// The new entry, also when the account has one already; null without an account or without a list.
const BanEntry* banlist_Add(std::string_view account, std::string_view name);
bool banlist_Remove(std::string_view account);              // its first entry
const BanEntry* banlist_Find(std::string_view account);     // in any letter case; null: they may come
bool banlist_Save(std::string_view path = "banlist.txt");   // false: the old file stands

void server_LoadIpBans();   // at server start, in place of the table
void server_SaveIpBans();   // when it has changed
void server_BanAddress(uint32_t address, std::string_view name);
bool server_UnbanAddress(uint32_t address);   // and the name that was banned with it. False: it was not banned
bool server_IsAddressBanned(uint32_t address);
bool server_IsNameBanned(std::string_view name);   // their own, that of a banned address, letter for letter

// The host's ban of a player in a network game: their address is banned and their connection ends. Never the host's
// own: false.
bool server_BanSlot(ServerPlayerSlot* slot);
