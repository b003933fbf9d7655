// Pages by address: fetching them, posting forms, and what a received page sets going. And the way to the cookies.
// Every window of a download knows whose page it belongs to (PageOrigin): the last page received may be somebody
// else's.
#include "core/files/files.h"
#include "core/text/format.h"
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

// Relative addresses count from the last page received. A form that is still there when somebody else's page has come
// must not be sent to them.
std::string _GameMenu::Resolve(std::string_view address, const PageOrigin& origin) const {
    const PageOrigin last{.is_download = true, .site = web_SiteOf(web_.address)};
    const bool isOwn = origin.site.empty() || origin.Shares(last);
    return web_ResolveUrl(isOwn ? web_.address : origin.site, address);
}

// A stranger's page, or their redirect, must not have the service's pages command the program, unless the player has
// clicked.
static WebWaiter PageWaiter(_GameMenu* menu, const PageOrigin& origin) {
    const bool byPlayer = mnu_Windows.acted_on, byStranger = origin.IsStranger();
    return [=](std::string_view from, const std::string* data) {
        menu->OnPageReceived(from, data, /*mayCommand=*/byPlayer || (!byStranger && !web_IsLedByStranger()));
    };
}

static bool MayOpen(std::string_view url, const PageOrigin& origin) {
    if (!origin.is_download || !name_Begins(url, "file://")) return true;
    mnu_ReportFault("a download may not open the page " + std::string(url));
    return false;
}

// The system opens whatever it is given, a program too, and the game may end for it.
static bool MayOpenInBrowser(std::string_view url, const PageOrigin& origin) {
    if (origin.is_download && !name_Begins(url, "http://") && !name_Begins(url, "https://"))
        mnu_ReportFault("a download may only hand web addresses to the browser");
    else if (origin.IsStranger() && !mnu_Windows.acted_on)
        mnu_ReportFault("a stranger's page may not open the browser by itself");
    else
        return true;
    return false;
}

// Each page may bring a template that opens as many again, which nothing would stop.
static bool HasRoomForPage(bool byTemplate) {
    constexpr int MOST = 32, MOST_BY_TEMPLATES = 4;   // on their way
    if (web_CountPages() < (byTemplate ? MOST_BY_TEMPLATES : MOST)) return true;
    mnu_Log("TOO MANY PAGES\n");
    return false;
}

int _GameMenu::OpenUrl(std::string_view address, UrlTarget target, const PageOrigin& origin) {
    const std::string url(address.substr(0, address.find_last_not_of(" \t\r\n") + 1));
    mnu_Log("OPEN URL:" + text_Printable(url) + "\n");
    if (!CountOpening()) return MENU_FAILED;
    if (target == URL_IN_BROWSER || AsksForBrowser(url)) {
        if (!MayOpenInBrowser(url, origin)) return MENU_FAILED;
        SaveCookieFile(COOKIE_FILE);
        web_OpenExternalBrowser(url);
        return MENU_OK;
    }
    const std::string resolved = Resolve(url, origin);
    if (!MayOpen(resolved, origin) || !HasRoomForPage(/*byTemplate=*/openings_.depth > 0)) return MENU_FAILED;
    web_.downloading = true;
    int result = web_Fetch({}, resolved, PageWaiter(this, origin), FETCH_EXCLUSIVE);
    if (result != MENU_OK) web_.downloading = false;
    return result;
}

int _GameMenu::PostForm(std::string_view address, int form, const PageOrigin& origin) {
    if (!CountOpening() || !HasRoomForPage(/*byTemplate=*/openings_.depth > 0)) return MENU_FAILED;
    const std::optional<std::string> key = GetCookie("EPASK", origin);
    const std::string target = Resolve(address, origin);
    const bool mayTell = web_GetCookie(target, "EPASK").has_value();
    FormData fields{form, key.value_or(""), origin, key && mayTell ? "?EPASK=" + *key : ""};
    if (active_)
        for (const auto& top : active_->windows) top->CollectFormData(&fields);
    fields.body.erase(0, 1);   // the first separator

    web_.downloading = true;
    int result = web_Post({}, target, fields.body, PageWaiter(this, origin));
    if (result != MENU_OK) web_.downloading = false;
    return result;
}

// A title can be a command to the game: "[NK=...", "[HOSTKEY=...", "[RESTARTQZ...".
// False: it is none.
static bool FollowTitle(_GameMenu* menu, std::string_view title) {
    auto begins = [](char c) { return c == '[' || (name_Lower(c) >= 'a' && name_Lower(c) <= 'z'); };
    const std::string_view command(std::find_if(title.begin(), title.end(), begins), title.end());
    const bool isLink = name_Begins(command, "[NK=") || name_Begins(command, "[HOSTKEY=");
    if (!isLink && !name_Begins(command, "[RESTARTQZ")) return false;
    menu->NotifyListeners(isLink ? MENU_JOIN_LINK : MENU_RESTART_ONLINE, {{}, {}, command});
    return true;
}

void _GameMenu::OnPageReceived(std::string_view address, const std::string* data, bool mayCommand) {
    PageBlocks page;
    if (!data || !web_ParsePage(*data, &page)) {
        web_.downloading = false;
        return NotifyListeners(MENU_PAGE_FAILED, {});
    }
    if (!mayCommand) page.title.clear();
    OnPageRead(address, page);
    if (!mayCommand) web_.refresh_origin = PAGE_DOWNLOADED;   // nor may the next one
}

// A provider's own page, or any other that is none of a service, shows nothing here: the player would wait for ever.
void _GameMenu::CheckArrival() {
    const _Window* place = FindWindow(ONLINE_SCREEN, ONLINE_PLACE);
    const bool waits = place && !place->IsDownloaded() && web_.refresh_address.empty() && !web_.downloading;
    if (waits && IsActiveScreen(ONLINE_SCREEN)) NotifyListeners(MENU_PAGE_FAILED, {});
}

// Who fills a template can bend it as well as who has written it: the stranger of the two owns its windows.
static PageOrigin OwnerOf(std::string_view templateAddress, const PageOrigin& page) {
    const PageOrigin writer{.is_download = true, .site = web_SiteOf(templateAddress)};
    return page.IsStranger() || writer.site.empty() ? page : writer;
}

void _GameMenu::OnPageRead(std::string_view address, const PageBlocks& page) {
    const PageOrigin origin{.is_download = true, .site = web_SiteOf(address)};
    constexpr int LONGEST_REFRESH_SECONDS = 24 * 60 * 60;
    const auto seconds = static_cast<uint32_t>(std::clamp(page.refresh_seconds, 0, LONGEST_REFRESH_SECONDS));
    web_.refresh_address = page.refresh_address;
    web_.refresh_origin = origin;
    web_.refresh_due_ms = time_TickMs() + seconds * 1000;
    for (const MenuVariable& global : page.globals) SetVariable(global.name, global.value, origin);
    web_.address = address;

    if (!page.template_file.empty()) {
        mnu_Log("WL3 DATA:" + text_Printable(page.template_file) + "\n");
        web_.template_address = page.template_file;
        auto received = [this, page, origin](std::string_view from, const std::string* text) {
            if (!text) return NotifyListeners(MENU_PAGE_FAILED, {});
            ApplyPageBlocks(from, *text, page, OwnerOf(from, origin));
            CheckArrival();
        };
        if (web_Fetch(web_.address, page.template_file, received, FETCH_EXCLUSIVE | FETCH_STORE) != MENU_OK)
            received(page.template_file, nullptr);
    }
    if (web_.refresh_address.empty()) web_.downloading = false;
    // Last: who follows it cancels what is still to come of the page.
    const bool isFollowed = !origin.IsStranger() && FollowTitle(this, page.title);
    if (!isFollowed && page.template_file.empty()) CheckArrival();
}

// Pages come one after the other: one that nobody waits for any more would hold up the next visit.
void _GameMenu::CancelPages() {
    web_.refresh_address.clear();
    web_.downloading = false;
    web_CancelPages();
}

// While the lobby is gone, the pages of its domain are still the service's.
void _GameMenu::SetWebDomain(std::string_view address) {
    if (!address.empty()) web_SetServiceHost(SERVICE_WEB_DOMAIN, address);
    web_.pending_address = address;
}

void _GameMenu::UpdateWeb() {
    web_Update();
    const bool refreshDue = static_cast<int32_t>(time_TickMs() - web_.refresh_due_ms) >= 0;
    if (!web_.refresh_address.empty() && refreshDue)
        OpenUrl(std::exchange(web_.refresh_address, {}), URL_IN_MENU, PageOrigin(web_.refresh_origin));
    else if (!web_.downloading && !web_.pending_address.empty())
        web_.address = std::exchange(web_.pending_address, {});
    PollPings();
}

// ---- Cookies ----

std::optional<std::string> _GameMenu::GetCookie(std::string_view name, const PageOrigin& reader) const {
    if (reader.is_download && reader.site.empty()) return std::nullopt;
    return web_GetCookie(reader.site, name);
}

std::vector<MenuVariable> _GameMenu::GetCookies(std::string_view pattern) const { return web_ListCookies({}, pattern); }

void _GameMenu::SetCookie(std::string_view name, std::string_view value) { web_SetCookie(name, value); }

// The file: 4 bytes, 1 when the login is remembered and else 0; then what the cookie store writes.
int _GameMenu::LoadCookieFile(std::string_view path) {
    Bytes file;
    if (!file_ReadDiskAll(path, &file)) return MENU_FAILED;
    ByteReader in(file);
    in.U32();
    return in.Failed() ? MENU_FAILED : web_LoadPersistentCookies(in);
}

int _GameMenu::SaveCookieFile(std::string_view path) const {
    const char* choice = GetVariable("REMEMBER_LOGIN");
    const bool remember = !choice || !name_Same(choice, "UNCHECKED");
    ByteWriter out;
    out.U32(remember);
    bool saved = web_SavePersistentCookies(out, remember) && file_Replace(path, out.Data(), /*ownerOnly=*/true);
    return saved ? MENU_OK : MENU_FAILED;
}
