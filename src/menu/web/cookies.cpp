// A cookie goes only where the service is: to its start page's host, the lobby's web domain, and the hosts below a
// domain that one of these has named. Whoever else serves a page neither sets nor gets any.
#include "menu/web/cookies.h"
#include "core/bytes/scramble.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "menu/core/grid.h"
#include "menu/web/client.h"
#include "menu/web/http/address.h"
#include "menu/web/utilities.h"
#include "platform/system/machine.h"
#include <algorithm>
#include <array>

static constexpr size_t MOST_BYTES = 64 * 1024;   // of the whole store: all of it goes with every request

static struct {
    std::vector<WebCookie> cookies;
    std::array<std::string, 2> hosts;   // by ServiceHost
} store;

void web_FreeCookies() { store = {}; }

void web_SetServiceHost(ServiceHost which, std::string_view address) {
    // Cookies of the former host stay in the store. IsFor judges them by the hosts of the moment,
    // so they merely stop being given out.
    store.hosts[which] = web_SplitUrl(address).host;
}

// ---- Hosts ----

// The domain begins with a point. An address is never below another one.
static bool LiesIn(std::string_view host, std::string_view domain) {
    if (host.empty() || name_Same(host, domain.substr(1))) return !host.empty();
    const bool isAddress = host.back() >= '0' && host.back() <= '9';
    return !isAddress && host.size() > domain.size() && name_Same(host.substr(host.size() - domain.size()), domain);
}

static bool IsServiceDomain(std::string_view domain) {
    return domain.starts_with('.') &&
           std::ranges::any_of(store.hosts, [&](auto& host) { return LiesIn(host, domain); });
}

static bool IsServiceHost(std::string_view host) {
    if (host.empty()) return false;
    return std::ranges::any_of(store.hosts, [&](auto& known) { return name_Same(known, host); }) ||
           std::ranges::any_of(store.cookies, [&](const WebCookie& cookie) {
               return IsServiceDomain(cookie.domain) && LiesIn(host, cookie.domain);
           });
}

bool web_IsOfService(std::string_view address) { return IsServiceHost(web_SplitUrl(address).host); }

// No host: the program itself asks.
static bool IsFor(const WebCookie& cookie, std::string_view host) {
    // An empty domain marks a cookie that the program has set. This test also has to come first
    // because the next line reads the domain's first character.
    if (cookie.domain.empty()) return host.empty() || IsServiceHost(host);
    if (cookie.domain[0] == '.') return IsServiceDomain(cookie.domain) && (host.empty() || LiesIn(host, cookie.domain));
    return IsServiceHost(cookie.domain) && (host.empty() || name_Same(host, cookie.domain));
}

// ---- Reading "name=value; Expires=...; Path=...; Domain=...; Secure" ----

static std::string_view TakeTo(std::string_view* rest, std::string_view ends) {
    // The character that ended the text stays in the rest, so that TakeName can tell "=" from ";".
    // Without such a character everything is taken.
    const std::string_view taken = rest->substr(0, rest->find_first_of(ends));
    rest->remove_prefix(taken.size());
    return taken;
}

// Also takes the "=" behind the name. False: there is none.
static bool TakeName(std::string_view* rest, std::string_view* name) {
    rest->remove_prefix(std::min(rest->find_first_not_of("; \t"), rest->size()));
    *name = TakeTo(rest, "=;");
    if (!rest->starts_with('=')) return false;
    rest->remove_prefix(1);
    return true;
}

// "id=7; Path=/; Secure" gives the name "id", the value "7", the path "/" and the secure flag.
// Unknown attributes are passed over.
std::optional<WebCookie> web_ParseCookieAttributes(std::string_view text) {
    constexpr size_t LONGEST_EXPIRES = 29;
    text = text.substr(0, text.find_first_of("\r\n"));
    WebCookie cookie;
    std::string_view name;
    if (!TakeName(&text, &name) || name.empty()) return std::nullopt;
    cookie.name = name;
    cookie.value = TakeTo(&text, ";");
    // Each round takes at least one character, be it a separator, a name or a "=", so the loop
    // ends on malformed text too.
    while (!text.empty()) {
        const bool hasValue = TakeName(&text, &name);
        const std::string_view value = hasValue ? TakeTo(&text, ";") : "";
        std::string* field = name_Same(name, "EXPIRES")  ? &cookie.expires
                             : name_Same(name, "PATH")   ? &cookie.path
                             : name_Same(name, "DOMAIN") ? &cookie.domain
                                                         : nullptr;
        // An expiry, path or domain without a "=" rejects the whole cookie.
        if (field && !hasValue) return std::nullopt;
        if (field) *field = value;
        if (name_Same(name, "SECURE")) cookie.secure = true;
    }
    cookie.expires.resize(std::min(cookie.expires.size(), LONGEST_EXPIRES));
    return cookie;
}

// ---- Setting ----

static size_t SizeOf(const WebCookie& cookie) {
    return cookie.name.size() + cookie.value.size() + cookie.path.size() + cookie.domain.size();
}

static bool HasSpaceFor(std::string_view name, size_t bytes) {
    // The argument holds what is to be added, and the sum of the store comes on top. Exactly 64 KB
    // still fits.
    for (const WebCookie& cookie : store.cookies) bytes += SizeOf(cookie);
    if (bytes <= MOST_BYTES) return true;
    log_Problem("the cookie %s is left out: there are too many", text_Printable(name.substr(0, 64)).c_str());
    return false;
}

static void Replace(WebCookie* known, std::string_view value) {
    // Taking the larger size first keeps the unsigned difference from wrapping: from 10 characters
    // to 4 it is 0, from 4 to 10 it is 6. If there is no space, the old value stays.
    const size_t grown = std::max(value.size(), known->value.size()) - known->value.size();
    if (!HasSpaceFor(known->name, grown)) return;
    // The log gets a "*" in place of the value, which may be a login.
    mnu_Log("SET-COOKIE:" + text_Printable(known->name) + "=*\n", WITH_STAMP);
    known->value = value;
}

static void Add(WebCookie cookie) {
    if (HasSpaceFor(cookie.name, SizeOf(cookie))) store.cookies.push_back(std::move(cookie));
}

static bool IsSamePath(std::string_view a, std::string_view b) {
    return name_Same(a == "/" ? "" : a, b == "/" ? "" : b);
}

// A domain has to be the setter's own or one above it, and more than "org".
static bool TakeDomain(std::string_view host, std::string* domain) {
    // Without a domain the cookie belongs to the host that set it, and to no host below.
    if (domain->empty()) {
        *domain = host;
        return true;
    }
    if ((*domain)[0] != '.') domain->insert(0, ".");
    // ".org" has no second point and is too broad, unless the host itself has that one-word name,
    // as "localhost" does.
    const bool isBroad = domain->find('.', 1) == domain->npos;
    return isBroad ? name_Same(host, domain->substr(1)) : LiesIn(host, *domain);
}

void web_ParseSetCookie(std::string_view host, WebCookie cookie) {
    // TakeDomain also puts the domain into its stored form, so it has to run before the cookie is
    // added.
    if (!IsServiceHost(host) || !TakeDomain(host, &cookie.domain)) return;
    // A cookie counts as known if this host may see it, even when its domain is written
    // differently. So a server's answer updates a cookie that the program has set instead of
    // adding a second one. Only the value changes.
    for (WebCookie& known : store.cookies)
        if (name_Same(known.name, cookie.name) && IsSamePath(known.path, cookie.path) && IsFor(known, host))
            return Replace(&known, cookie.value);
    Add(std::move(cookie));
}

void web_SetCookie(std::string_view name, std::string_view value) {
    bool isKnown = false;
    // Goes through the whole store, as several hosts or paths may have a cookie of this name; all
    // that are in use get the new value.
    for (WebCookie& cookie : store.cookies) {
        if (!name_Same(cookie.name, name) || !IsFor(cookie, {})) continue;
        Replace(&cookie, value);
        isKnown = true;
    }
    if (!isKnown) Add({.name = std::string(name), .value = std::string(value)});
}

// ---- Getting ----

std::string web_CookieHeaderForUrl(std::string_view host) {
    std::string lines;
    // An empty host has to be refused here, since IsFor would take it for the program and let it
    // have the cookies. A line break in a name or value would end the line early and begin another
    // header, hence the last test.
    for (const WebCookie& cookie : store.cookies)
        if (!host.empty() && IsFor(cookie, host) && !web_HasControlCharacters(cookie.name + cookie.value))
            lines += "Cookie: " + cookie.name + "=" + cookie.value + ";\r\n";
    return lines;
}

// An address without a host, such as a file's, is no service's.
static bool MayKnow(std::string_view page, const WebCookie& cookie) {
    const std::string host = web_SplitUrl(page).host;
    // A page that has an address but no host must not reach IsFor, where an empty host stands for
    // the program itself.
    return (page.empty() || !host.empty()) && IsFor(cookie, host);
}

std::optional<std::string> web_GetCookie(std::string_view page, std::string_view name) {
    for (const WebCookie& cookie : store.cookies)
        if (name_Same(cookie.name, name) && MayKnow(page, cookie)) return cookie.value;
    return std::nullopt;
}

std::vector<MenuVariable> web_ListCookies(std::string_view page, std::string_view pattern) {
    std::vector<MenuVariable> found;
    for (const WebCookie& cookie : store.cookies)
        if (web_WildcardMatch(cookie.name, pattern) && MayKnow(page, cookie))
            found.push_back({cookie.name, cookie.value});
    return found;
}

// ---- The file, behind the word that the menu manager writes ----
//
//   4     "2OOC"
//   then for each cookie whose name begins with "PERSISTENT":
//   4     0
//   4, n  length and scrambled text: name, then value, expiry, path and domain
//   4     1: secure

static constexpr std::string_view FILE_MARK = "2OOC", PERSISTENT = "PERSISTENT";

// The file is readable only on the machine that wrote it.
static std::string BuildMachineMask() {
    std::string mask;
    // Two hashes of the machine's id, from different starting values, give eight bytes each,
    // lowest first: a mask of 16 bytes. Loading builds it anew, so a change here makes files
    // written before unreadable.
    for (uint64_t hash : {0xCBF29CE484222325u, 0x84222325CBF29CE4u}) {
        for (char c : machine_Id()) hash = (hash ^ static_cast<unsigned char>(c)) * 0x100000001B3u;
        for (int shift = 0; shift < 64; shift += 8) mask += static_cast<char>(hash >> shift);
    }
    return mask;
}

int web_LoadPersistentCookies(ByteReader& in) {
    // Without the mark there is nothing to load, which is no failure.
    if (in.Left() < FILE_MARK.size() || in.Text(FILE_MARK.size()) != FILE_MARK) return MENU_OK;
    const std::string mask = BuildMachineMask();
    while (in.Left() > 0) {
        WebCookie cookie;
        in.U32();
        // The order of the fields has to match the one in web_SavePersistentCookies, as nothing in
        // the file names them.
        for (std::string* text : {&cookie.name, &cookie.value, &cookie.expires, &cookie.path, &cookie.domain}) {
            const std::span<const uint8_t> bytes = in.Take(in.U32());
            text->assign(bytes.begin(), bytes.end());
            txtscr_Descramble(text->data(), static_cast<int>(text->size()), mask);
        }
        cookie.secure = in.U32() != 0;
        if (in.Failed()) break;                                             // cut short: the cookies before stay
        // Add does not look for a cookie of the same name, so loading expects a store that has
        // none of these yet.
        if (name_Begins(cookie.name, PERSISTENT)) Add(std::move(cookie));   // else it is another machine's
    }
    return MENU_OK;
}

bool web_SavePersistentCookies(ByteWriter& out, bool rememberLogin) {
    const std::string mask = BuildMachineMask();
    out.Put(FILE_MARK.data(), FILE_MARK.size());
    for (const WebCookie& cookie : store.cookies) {
        // Without rememberLogin these two are left out of the file, but stay in the store for the
        // rest of the run.
        const bool isLogin = name_Same(cookie.name, "PERSISTENTEXPRESSLOGINDATA") ||
                             name_Same(cookie.name, "PERSISTENTREMEMBERLOGINDATA");
        if (!name_Begins(cookie.name, PERSISTENT) || (isLogin && !rememberLogin)) continue;
        out.U32(0);
        // Scrambling works in place, so it is done on copies; the store keeps the plain text.
        for (std::string text : {cookie.name, cookie.value, cookie.expires, cookie.path, cookie.domain}) {
            txtscr_Scramble(text.data(), static_cast<int>(text.size()), mask);
            out.U32(static_cast<uint32_t>(text.size()));
            out.Put(text.data(), text.size());
        }
        out.U32(cookie.secure);
    }
    return true;
}
