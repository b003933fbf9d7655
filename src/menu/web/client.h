// The web client, as the menu manager calls it: fetches and posts, the page reader, cookies, and its log.
// Completions arrive on the main thread, from web_Update or at once.
#pragma once
#include "core/bytes/bytes.h"
#include "menu/core/pages/blocks.h"
#include <functional>
#include <optional>

using WebWaiter = std::function<void(std::string_view address, const std::string* data)>;   // null: it failed

enum WebFetchFlags : uint32_t { FETCH_EXCLUSIVE = 0x1, FETCH_STORE = 0x2 };   // stored: kept in the web cache

void mnu_OpenLog();   // "_mnulib2.txt"
void mnu_Log(std::string_view text);
void mnu_CloseLog();

void web_InitCache();
void web_Update();
void web_Shutdown();   // drops every waiter, saves the cache's index and frees the cookies

std::string web_ResolveUrl(std::string_view base, std::string_view address);
int web_Fetch(std::string_view base, std::string_view address, const WebWaiter& waiter, uint32_t flags);
int web_Post(std::string_view base, std::string_view address, std::string_view form, const WebWaiter& waiter);
bool web_ParsePage(std::string_view data, PageBlocks* page);
std::string web_FormScramble(std::string_view text, std::string_view key);
void web_OpenExternalBrowser(std::string_view address);

std::optional<std::string> web_GetCookie(std::string_view page, std::string_view name);
std::vector<MenuVariable> web_GetCookies(std::string_view page, std::string_view pattern);
void web_SetCookie(std::string_view page, std::string_view name, std::string_view value);
int web_ReadCookies(ByteReader& in);
bool web_WriteCookies(ByteWriter& out, bool rememberLogin);
