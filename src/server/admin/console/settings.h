// "GET" and "SET" of the administration console. A change holds in the running match and in those after it, and stands
// in "game.cfg" from then on.
#pragma once
#include <string_view>

bool admin_IsPublicSetting(std::string_view name);   // one that "SET" knows, and no password
