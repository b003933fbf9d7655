// A party member's menus, used with the mouse and the keys as a player does. They need a window: see PartyStart.
#pragma once
#include "menu/core/grid.h"
#include "support/party/party.h"

// In the middle of a window, or so far from its upper left corner. Places are grid units. Two ticks run afterwards.
void party_Click(Party& party, PartyMember& member, const std::string& window);
void party_Click(Party& party, PartyMember& member, const std::string& window, MenuPoint from);
void party_Type(Party& party, PartyMember& member, const std::string& line);   // and Return
