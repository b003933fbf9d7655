#include "game/atexit.h"
#include "platform/system/process.h"
#include <string>

static std::string atExit;

void main_OpenAddressAtExit(std::string_view address) { atExit = address; }

void main_OpenAfterExit() {
    if (!atExit.empty()) process_OpenAddress(atExit);
    atExit.clear();
}
