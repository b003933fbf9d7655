// The commands that a logged-in operator may give. Each gets the words behind its name and answers with texts, each of
// which travels as a frame of its own; some answer nothing. They act as the same commands in the game do.
#pragma once
#include "server/admin/console/accounts.h"
#include <span>

using AdminWords = std::span<const std::string>;
using AdminReplies = std::vector<std::string>;

std::vector<std::string> admin_Split(std::string_view line);     // at white space, into 25 words at most
AdminReplies admin_Execute(AdminWords words, uint32_t rights);   // a whole line, but for "QUIT"

// "User command" lines go into a log: this is the line with stars in place of a password.
std::string admin_HidePasswords(std::string_view line, AdminWords words);

// --- One function for each command

AdminReplies admin_Get(AdminWords words);
AdminReplies admin_Set(AdminWords words);
AdminReplies admin_Mission(AdminWords words);
AdminReplies admin_Player(AdminWords words);
AdminReplies admin_Weapon(AdminWords words);
AdminReplies admin_Prank(AdminWords words);

// --- For several of them

struct PersonDcb;
void admin_KillPlayer(PersonDcb* player);   // nobody has done it

bool admin_InGame();   // a mission runs
bool admin_InMenus();
bool admin_ReadNumber(std::string_view word, int* out);   // false: it is no number
std::string admin_Join(AdminWords words, size_t most);    // each followed by a blank, then cut
