/*
 * Hands the lobby client the menus' cookies as plain strings and passes its writes and its domain
 * on; a cookie that is missing and one that is empty both read as "".
 */
#include "menu/online.h"
#include "menu/core/gamemenu.h"
#include "menu/web/client.h"

std::vector<std::pair<std::string, std::string>> mnu_GetOnlineCookies(std::string_view pattern) {
    std::vector<std::pair<std::string, std::string>> cookies;
    for (MenuVariable& cookie : web_ListCookies({}, pattern))
        cookies.emplace_back(std::move(cookie.name), std::move(cookie.value));
    return cookies;
}

std::string mnu_GetOnlineCookie(std::string_view name) { return web_GetCookie({}, name).value_or(""); }
void mnu_SetOnlineCookie(std::string_view name, std::string_view value) { web_SetCookie(name, value); }

void mnu_SetOnlineDomain(std::string_view address) {
    if (mnu_Menu) mnu_Menu->SetWebDomain(address);
}
