// Reports on the loaded mission, for its author.
// The game itself does not call mission_Describe.
#pragma once
#include <string>
#include <string_view>

// How many objects of each type there are, as "NAME.nfo". The client command SAVENFO passes "debug.nfo".
void mission_WriteUsageReport(std::string_view fileName);

// The header, and every object of each pool on a line of its own; then groups, routes, areas, zones and the number of
// events. The build writes it for every mission of content/world beside the archive, as content/NAME.txt.
std::string mission_Describe();
