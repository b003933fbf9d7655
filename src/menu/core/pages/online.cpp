// Pages by address: fetching them, posting forms, and what a received page sets going. And the way to the cookies.
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/names.h"
#include "menu/core/gamemenu.h"
#include "menu/web/client.h"
#include "platform/system/timer.h"
#include "vexa/text/str.h"
#include <algorithm>
#include <utility>

static bool AsksForBrowser(std::string_view address) {
    return VexaStr::MatchNoCase(address, "*external_browser=1*") ||
           VexaStr::MatchNoCase(address, "*commercial_browser=1*");
}

int _GameMenu::OpenUrl(std::string_view address, UrlTarget target, PageOrigin origin) {
    const std::string url(address.substr(0, address.find_last_not_of(" \t\r\n") + 1));
    mnu_Log("OPEN URL:" + text_Printable(url) + "\n");
    if (!CountOpening()) return MENU_FAILED;
    if (target == URL_IN_BROWSER || AsksForBrowser(url)) {
        // The system opens whatever it is given, a program too.
        if (origin == PAGE_DOWNLOADED && !name_Begins(url, "http://") && !name_Begins(url, "https://")) {
            mnu_ReportFault("a download may only hand web addresses to the browser");
            return MENU_FAILED;
        }
        SaveCookieFile(COOKIE_FILE);
        web_OpenExternalBrowser(url);
        return MENU_OK;
    }
    web_.downloading = true;
    web_.awaited_address = web_ResolveUrl(web_.address, url);
    auto received = [this](std::string_view from, const std::string* data) { OnPageReceived(from, data); };
    int result = web_Fetch(web_.address, url, received, FETCH_EXCLUSIVE);
    if (result != MENU_OK) web_.downloading = false;
    return result;
}

int _GameMenu::PostForm(std::string_view address, int form, PageOrigin origin) {
    if (!CountOpening()) return MENU_FAILED;
    const std::optional<std::string> key = GetPageCookie("EPASK");
    const std::string target = web_ResolveUrl(web_.address, address);
    const bool mayTell = web_GetCookie(target, "EPASK").has_value();
    FormData fields{form, key.value_or(""), origin == PAGE_DOWNLOADED, key && mayTell ? "?EPASK=" + *key : ""};
    if (active_)
        for (const auto& top : active_->windows) top->CollectFormData(&fields);
    fields.body.erase(0, 1);   // the first separator

    web_.downloading = true;
    web_.awaited_address = target;
    auto received = [this](std::string_view from, const std::string* data) { OnPageReceived(from, data); };
    int result = web_Post(web_.address, address, fields.body, received);
    if (result != MENU_OK) web_.downloading = false;
    return result;
}

void _GameMenu::OnPageReceived(std::string_view address, const std::string* data) {
    if (!data) {
        web_.downloading = false;
        return NotifyListeners(MENU_PAGE_FAILED, {});
    }
    PageBlocks page;
    if (web_ParsePage(*data, &page)) OnPageRead(address, page);
}

// A title can be a command to the game: "[NK=...", "[HOSTKEY=...", "[RESTARTQZ...".
static void AnnounceTitle(_GameMenu* menu, std::string_view title) {
    auto begins = [](char c) { return c == '[' || (name_Lower(c) >= 'a' && name_Lower(c) <= 'z'); };
    const std::string_view command(std::find_if(title.begin(), title.end(), begins), title.end());
    if (name_Begins(command, "[NK=") || name_Begins(command, "[HOSTKEY="))
        menu->NotifyListeners(MENU_JOIN_LINK, {{}, {}, command});
    else if (name_Begins(command, "[RESTARTQZ"))
        menu->NotifyListeners(MENU_RESTART_ONLINE, {{}, {}, command});
}

void _GameMenu::OnPageRead(std::string_view address, const PageBlocks& page) {
    constexpr int LONGEST_REFRESH_SECONDS = 24 * 60 * 60;
    const auto seconds = static_cast<uint32_t>(std::clamp(page.refresh_seconds, 0, LONGEST_REFRESH_SECONDS));
    web_.refresh_address = page.refresh_address;
    web_.refresh_due_ms = time_TickMs() + seconds * 1000;
    for (const MenuVariable& global : page.globals) SetVariable(global.name, global.value);
    web_.address = address;

    if (!page.template_file.empty()) {
        mnu_Log("WL3 DATA:" + text_Printable(page.template_file) + "\n");
        web_.template_address = page.template_file;
        web_.awaited_address = web_ResolveUrl(web_.address, page.template_file);
        auto received = [this, page](std::string_view from, const std::string* text) {
            web_.awaited_address.clear();
            if (text)
                ApplyPageBlocks(from, *text, page, PAGE_DOWNLOADED);
            else
                NotifyListeners(MENU_PAGE_FAILED, {});
        };
        if (web_Fetch(web_.address, page.template_file, received, FETCH_EXCLUSIVE | FETCH_STORE) != MENU_OK)
            received(page.template_file, nullptr);
    }
    if (web_.refresh_address.empty()) web_.downloading = false;
    // Last: who follows it cancels what is still to come of the page.
    AnnounceTitle(this, page.title);
}

// Pages come one after the other: one that nobody waits for any more would hold up the next visit.
void _GameMenu::CancelPages() {
    web_.refresh_address.clear();
    web_.downloading = false;
    if (!web_.awaited_address.empty()) web_CancelFetches({}, std::exchange(web_.awaited_address, {}));
}

void _GameMenu::SetWebDomain(std::string_view address) {
    web_SetServiceHost(SERVICE_WEB_DOMAIN, address);
    web_.pending_address = address;
}

void _GameMenu::UpdateWeb() {
    web_Update();
    const bool refreshDue = static_cast<int32_t>(time_TickMs() - web_.refresh_due_ms) >= 0;
    if (!web_.refresh_address.empty() && refreshDue)
        OpenUrl(std::exchange(web_.refresh_address, {}), URL_IN_MENU, PAGE_DOWNLOADED);
    else if (!web_.downloading && !web_.pending_address.empty())
        web_.address = std::exchange(web_.pending_address, {});
    PollPings();
}

// ---- Cookies ----

std::optional<std::string> _GameMenu::GetCookie(std::string_view name) const { return web_GetCookie({}, name); }

std::optional<std::string> _GameMenu::GetPageCookie(std::string_view name) const {
    return web_GetCookie(web_.address, name);
}

std::vector<MenuVariable> _GameMenu::GetCookies(std::string_view pattern) const { return web_GetCookies({}, pattern); }

void _GameMenu::SetCookie(std::string_view name, std::string_view value) { web_SetCookie(name, value); }

// The file: 4 bytes, 1 when the login is remembered and else 0; then what the cookie store writes.
int _GameMenu::LoadCookieFile(std::string_view path) {
    Bytes file;
    if (!file_ReadDiskAll(path, &file)) return MENU_FAILED;
    ByteReader in(file);
    in.U32();
    return in.Failed() ? MENU_FAILED : web_ReadCookies(in);
}

int _GameMenu::SaveCookieFile(std::string_view path) const {
    const char* choice = GetVariable("REMEMBER_LOGIN");
    const bool remember = !choice || !name_Same(choice, "UNCHECKED");
    ByteWriter out;
    out.U32(remember);
    bool saved = web_WriteCookies(out, remember) && file_Replace(path, out.Data(), /*ownerOnly=*/true);
    return saved ? MENU_OK : MENU_FAILED;
}
