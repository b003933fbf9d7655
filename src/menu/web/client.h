// The web client, as the menus call it: fetches and posts, the web cache, cookies and the menu library's log.
// web_Update, once a tick, advances every transfer a little and never waits. Waiters are called on the main thread:
// from web_Update, or at once for a game file ("file://name") and for what this run has fetched into the cache.
// A waiter may fetch, post and cancel. Whatever fails gives one line in the log with its address and the reason.
#pragma once
#include "core/bytes/bytes.h"
#include "menu/core/pages/blocks.h"
#include "menu/web/log.h"
#include <functional>
#include <optional>

// The address is the last one of a chain of redirects. No data: it failed. Empty data is an empty answer.
using WebWaiter = std::function<void(std::string_view address, const std::string* data)>;

enum WebFetchFlags : uint32_t {
    FETCH_EXCLUSIVE = 0x1,   // one after the other: pages, templates
    FETCH_STORE = 0x2,       // kept in the folder "cache", under web_CacheFileName
    FETCH_PROGRESS = 0x4,    // the waiter also gets what has arrived so far, whenever that grows
};

void web_InitCache();
void web_Update();
void web_Shutdown();   // drops every waiter, saves the cache's index and frees the cookies

// Relative addresses count from the site's root. MENU_OK, or MENU_FAILED: then the waiter is never called.
std::string web_ResolveUrl(std::string_view base, std::string_view address);
std::string web_SiteOf(std::string_view address);   // "http://host:port"; empty: no web server
std::string web_CacheFileName(std::string_view base, std::string_view address);
int web_Fetch(std::string_view base, std::string_view address, const WebWaiter& waiter, uint32_t flags);
int web_Post(std::string_view base, std::string_view address, std::string_view form, const WebWaiter& waiter);
void web_CancelFetches(std::string_view base, std::string_view address);   // none of its waiters is called any more
void web_CancelPages();                                                    // likewise for all that is exclusive
int web_CountPages();         // for how many waiters something exclusive is on its way
bool web_IsLedByStranger();   // for a waiter: on the way to what has come, a stranger's server has redirected

bool web_ParsePage(std::string_view data, PageBlocks* page);
std::string web_FormScramble(std::string_view text, std::string_view key);
void web_OpenExternalBrowser(std::string_view address);   // once the program has ended

// ---- Cookies ----

// Only the service's hosts set and get cookies: these two, and whatever lies in a DOMAIN that they name.
enum ServiceHost { SERVICE_START_PAGE, SERVICE_WEB_DOMAIN };
void web_SetServiceHost(ServiceHost which, std::string_view address);   // any address on that host; empty: none
bool web_IsOfService(std::string_view address);

// What a page's host would be sent. Without an address the program itself asks, for all that the service's hosts get.
std::optional<std::string> web_GetCookie(std::string_view page, std::string_view name);
std::vector<MenuVariable> web_ListCookies(std::string_view page, std::string_view pattern);
void web_SetCookie(std::string_view name, std::string_view value);   // by the program, for all of the service's hosts
int web_LoadPersistentCookies(ByteReader& in);
bool web_SavePersistentCookies(ByteWriter& out, bool rememberLogin);
