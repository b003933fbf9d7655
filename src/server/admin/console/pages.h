// Lists that the administration console shows in several places.
#pragma once
#include <string>
#include <string_view>

std::string admin_StatusPage();   // also for those who are not logged in
std::string admin_PlayerList();   // a heading, then a line for each slot in use

// The mission cycle, a line for each entry. `noMark` and `noTurn` stand where an entry has no such mark.
std::string admin_MissionList(std::string_view noMark, std::string_view noTurn);
