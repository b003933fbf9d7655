// Handing an address to the system's browser, which the game makes room for by ending first.
#include "core/system.h"
#include "game/atexit.h"
#include "menu/web/client.h"
#include "menu/web/utilities.h"

void web_OpenExternalBrowser(std::string_view address) {
    main_OpenAddressAtExit(address);
    if (!web_FindHeaderValue(address, "parent_close=1").empty()) sys_AskClose();
}
