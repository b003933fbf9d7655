// Reports on the loaded mission, for its author.
#pragma once
#include <string>
#include <string_view>

// How many objects of each type there are, as "NAME.nfo". The client command SAVENFO passes "debug.nfo".
void mission_WriteUsageReport(std::string_view fileName);

// The header, and every object of each pool on a line of its own; then routes, groups, areas, zones and events.
std::string mission_Describe();
