// What the program opens for its user once everything of its own is closed. The last one given wins.
#pragma once
#include <string_view>

void main_OpenAddressAtExit(std::string_view address);   // in the browser; only http and https
void main_OpenAfterExit();                               // at the program's very end
