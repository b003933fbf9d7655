// PENDING: the web client. Every fetch and post fails, there are no cookies.
#include "menu/core/grid.h"
#include "menu/web/client.h"

void web_InitCache() {}
void web_Update() {}
void web_Shutdown() {}

std::string web_CacheFileName(std::string_view, std::string_view) { return {}; }
void web_CancelFetches(std::string_view, std::string_view) {}

// Weak: the menus' tests stand in for the server.
[[gnu::weak]] int web_Fetch(std::string_view, std::string_view, const WebWaiter&, uint32_t) { return MENU_FAILED; }
[[gnu::weak]] int web_Post(std::string_view, std::string_view, std::string_view, const WebWaiter&) {
    return MENU_FAILED;
}

std::optional<std::string> web_GetCookie(std::string_view, std::string_view) { return std::nullopt; }
std::vector<MenuVariable> web_GetCookies(std::string_view, std::string_view) { return {}; }
void web_SetServiceHost(ServiceHost, std::string_view) {}
void web_SetCookie(std::string_view, std::string_view) {}
int web_ReadCookies(ByteReader&) { return MENU_FAILED; }
bool web_WriteCookies(ByteWriter&, bool) { return false; }
