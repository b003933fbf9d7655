// The web cache: callers that want the same address share one request, and what they ask to store stays in the folder
// "cache" from one run to the next. Within a run a stored address is fetched once; the first request of the next run
// is conditional. The folder is cut to 1 MB when the menus are unloaded, by the ages that its index keeps.
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "menu/core/grid.h"
#include "menu/web/client.h"
#include "menu/web/cookies.h"
#include "menu/web/http/requests.h"
#include "menu/web/http/resolver.h"
#include "menu/web/utilities.h"
#include "platform/files/diskfile.h"
#include <algorithm>
#include <charconv>
#include <ctime>
#include <map>
#include <memory>
#include <utility>

static constexpr std::string_view FOLDER = "cache\\", INDEX = "cache\\mru.txt", FILE_SCHEME = "file://";
static constexpr uint64_t MOST_BYTES_KEPT = 1 << 20;
static constexpr uint64_t MOST_BYTES_A_RUN = 32 << 20;   // a page can name ever new pictures
static constexpr int AGE_UNKNOWN = 0x7FFFFFFF;           // on disk, but not in the index: goes first

struct CacheWaiter {
    WebWaiter call;
    bool wants_progress;
};

struct WebCacheEntry {
    std::string address;
    std::string answered_by;   // the last address of its redirects: whose it is
    std::string file;          // none for posts
    int age = 1;
    bool is_stored = false;
    bool is_loaded = false;      // a request for it has ended in this run
    bool is_dropped = false;     // cancelled
    bool is_exclusive = false;   // a page or a template
    int64_t file_seconds = 0;    // since 1970: for the first request of a run
    std::vector<CacheWaiter> waiters;
};
using EntryPointer = std::shared_ptr<WebCacheEntry>;

static std::vector<EntryPointer> entries;
static uint64_t bytesStored;                  // in this run
static std::vector<EntryPointer> answering;   // their waiters are being called, who may cancel the others
static bool isLedByStranger;

static void Remove(const EntryPointer& entry) { std::erase(entries, entry); }

static void LowerAge(WebCacheEntry* entry) {
    if (entry->age > 1) --entry->age;
}

// "http===play.online-games.com=8080_files_page.mnx". The site stands in it unmistakably: what "play.online" has as
// "/games.com/..." must not pass for a file of "play.online_games.com", nor one port's for another's. Older versions
// wrote "http___..."; those files are never asked for again, and go as the folder is cut.
std::string web_CacheFileName(std::string_view base, std::string_view address) {
    std::string name = web_ResolveUrl(base, address);
    name.resize(std::min(name.find('?'), name.size()));
    const size_t site = web_SiteOf(name).size();
    for (size_t i = 0; i < name.size(); ++i) {
        const char c = name_Lower(name[i]);
        const bool isKept = (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '.' || c == '-';
        if (!isKept) name[i] = i < site ? '=' : '_';
    }
    return std::string(FOLDER) + name;
}

// ---- Answers ----

static bool ReadStored(const WebCacheEntry& entry, std::string* data) {
    Bytes file;
    if (entry.file.empty() || !file_ReadDiskAll(entry.file, &file)) return false;
    data->assign(file.begin(), file.end());
    return true;
}

// What another site has answered gets no time: the next run asks for it anew, as the first one could say that its own
// page has not changed.
static void Store(const WebCacheEntry& entry, const WebResponseInfo& info) {
    const bool wasFull = bytesStored > MOST_BYTES_A_RUN;
    bytesStored += info.body->size();
    if (bytesStored > MOST_BYTES_A_RUN) {
        if (!wasFull) log_Problem("the web cache takes no more in this run: it has stored 32 MB");
        disk_Delete(entry.file);   // else an older answer would be taken for this one
        return;
    }
    const bool isOwn = web_SiteOf(entry.address) == web_SiteOf(entry.answered_by);
    const int64_t milliseconds = isOwn ? (info.modified ? info.modified : std::time(nullptr)) * 1000 : 0;
    if (file_Replace(entry.file, *info.body))
        disk_SetTimes(entry.file, milliseconds, milliseconds);
    else
        log_Problem("%s cannot be written", entry.file.c_str());
}

// A waiter may fetch the same address again, or cancel it.
static void web_OnFetchDone(const EntryPointer& entry, std::string_view address, const WebResponseInfo& info) {
    if (!info.done) {
        const std::vector<CacheWaiter> waiters = entry->waiters;
        for (const CacheWaiter& waiter : waiters)
            if (waiter.wants_progress && !entry->is_dropped) waiter.call(address, info.body);
        return;
    }
    entry->answered_by = address;
    std::string stored;
    const std::string* data = info.body;
    const bool isWhole = info.status <= 101 || (info.status >= 200 && info.status <= 206);
    if (data && !data->empty() && isWhole && entry->is_stored) Store(*entry, info);
    if (info.status == 304 && ReadStored(*entry, &stored)) {
        data = &stored;
        LowerAge(entry.get());
    }
    LowerAge(entry.get());
    entry->is_loaded = true;
    if (!entry->is_stored) Remove(entry);
    answering.push_back(entry);
    const std::vector<CacheWaiter> waiters = std::exchange(entry->waiters, {});
    for (const CacheWaiter& waiter : waiters) {
        isLedByStranger = info.by_stranger;
        if (!entry->is_dropped) waiter.call(address, data);
    }
    isLedByStranger = false;
    std::erase(answering, entry);
}

static WebCallback Completion(const EntryPointer& entry) {
    return [entry](std::string_view address, const WebResponseInfo& info) { web_OnFetchDone(entry, address, info); };
}

// ---- Fetching ----

// A page may name any file, so only the game's own are read: no folder, no path.
static int FetchFile(const std::string& address, const WebWaiter& waiter) {
    const std::string name = address.substr(FILE_SCHEME.size());
    const std::string shown = text_Printable(address.substr(0, 300));
    std::string data;
    if (!file_IsBareName(name)) {
        log_Problem("an address may not name the path %s", shown.c_str());
        return MENU_FAILED;
    }
    if (!web_ReadLocalFile(name, &data)) {
        log_Problem("%s: there is no such file", shown.c_str());
        return MENU_FAILED;
    }
    waiter(address, &data);
    return MENU_OK;
}

// What is stored is shared by its file's name, which is the same for all queries. A page is never taken from there.
static EntryPointer Find(const std::string& address, std::string_view file, bool isStored) {
    for (const EntryPointer& entry : entries) {
        const bool isSame = isStored ? name_Same(entry->file, file) : entry->address == address;
        if (!entry->file.empty() && entry->is_stored == isStored && isSame) return entry;
    }
    return nullptr;
}

// False: its file has gone, and so has the entry.
static bool ServeLoaded(const EntryPointer& entry, const WebWaiter& waiter) {
    std::string data;
    if (!ReadStored(*entry, &data)) {
        Remove(entry);
        return false;
    }
    LowerAge(entry.get());
    waiter(std::string(entry->answered_by), &data);
    return true;
}

int web_Fetch(std::string_view base, std::string_view address, const WebWaiter& waiter, uint32_t flags) {
    const std::string resolved = web_ResolveUrl(base, address);
    if (name_Begins(resolved, FILE_SCHEME)) return FetchFile(resolved, waiter);
    const std::string file = web_CacheFileName({}, resolved);
    EntryPointer entry = Find(resolved, file, flags & FETCH_STORE);
    if (entry && entry->is_loaded) {
        if (ServeLoaded(entry, waiter)) return MENU_OK;
        entry = nullptr;
    }
    if (!entry) entry = entries.emplace_back(std::make_shared<WebCacheEntry>());
    const bool isUnderWay = !entry->waiters.empty();
    if (!isUnderWay) entry->address = resolved;
    entry->file = file;
    entry->is_stored = (flags & FETCH_STORE) != 0;
    entry->is_exclusive |= (flags & FETCH_EXCLUSIVE) != 0;
    entry->waiters.push_back({waiter, (flags & FETCH_PROGRESS) != 0});
    if (isUnderWay || web_QueueGet(resolved, entry->file_seconds, Completion(entry), flags) == MENU_OK) return MENU_OK;
    Remove(entry);
    return MENU_FAILED;
}

int web_Post(std::string_view base, std::string_view address, std::string_view form, const WebWaiter& waiter) {
    auto entry = std::make_shared<WebCacheEntry>();
    entry->address = web_ResolveUrl(base, address);
    entry->is_exclusive = true;
    entry->waiters.push_back({waiter, /*wants_progress=*/false});
    if (web_QueuePost(entry->address, form, Completion(entry)) != MENU_OK) return MENU_FAILED;
    entries.push_back(entry);
    return MENU_OK;
}

void web_CancelFetches(std::string_view base, std::string_view address) {
    const std::string resolved = web_ResolveUrl(base, address);
    auto drop = [&](const EntryPointer& entry) {
        entry->is_dropped |= name_Same(entry->address, resolved);
        return entry->is_dropped;
    };
    std::erase_if(entries, drop);
    std::ranges::for_each(answering, drop);
    web_CancelRequests(resolved);
}

void web_CancelPages() {
    for (const EntryPointer& entry : answering) entry->is_dropped |= entry->is_exclusive;
    std::vector<std::string> underWay;
    for (const EntryPointer& entry : entries)
        if (entry->is_exclusive && !entry->waiters.empty()) underWay.push_back(entry->address);
    for (const std::string& address : underWay) web_CancelFetches({}, address);
}

int web_CountPages() {
    size_t waiters = 0;
    for (const EntryPointer& entry : entries) waiters += entry->is_exclusive ? entry->waiters.size() : 0;
    return static_cast<int>(waiters);
}

bool web_IsLedByStranger() { return isLedByStranger; }

void web_Update() { web_StepRequests(); }

// ---- From one run to the next: the index has a line "cache\NAME AGE" for each file ----

static void ReadIndex() {
    Bytes file;
    if (!file_ReadDiskAll(INDEX, &file)) {
        for (const EntryPointer& entry : entries) entry->age = 1;
        return;
    }
    std::map<std::string_view, WebCacheEntry*, NameOrder> byFile;
    for (const EntryPointer& entry : entries) byFile.emplace(entry->file, entry.get());
    std::string_view text(reinterpret_cast<const char*>(file.data()), file.size());
    while (!text.empty()) {
        const std::string_view line = text.substr(0, text.find('\n'));
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        const size_t blank = std::min(line.find(' '), line.size());
        const auto found = byFile.find(line.substr(0, blank));
        int age = 0;
        const char* digits = line.data() + std::min(blank + 1, line.size());
        if (std::from_chars(digits, line.data() + line.size(), age).ec != std::errc() || found == byFile.end())
            continue;
        found->second->age = age >= AGE_UNKNOWN ? AGE_UNKNOWN : std::max(age, 0) + 1;
    }
}

void web_InitCache() {
    web_FreeDnsCache();
    entries.clear();
    bytesStored = 0;
    disk_MakeFolder("cache");
    for (const DiskEntry& found : disk_List(std::string(FOLDER) + "*")) {
        const std::string name = std::string(FOLDER) + found.name;
        if (found.folder || found.size == 0 || name_Same(name, INDEX)) continue;
        WebCacheEntry entry{.file = name, .age = AGE_UNKNOWN, .is_stored = true, .file_seconds = found.written / 1000};
        entries.push_back(std::make_shared<WebCacheEntry>(std::move(entry)));
    }
    ReadIndex();
}

static void SaveCacheIndex() {
    uint64_t total = 0;
    for (const DiskEntry& found : disk_List(std::string(FOLDER) + "*")) total += found.folder ? 0 : found.size;
    std::ranges::stable_sort(entries, std::greater(), [](const EntryPointer& entry) { return entry->age; });
    std::string index;
    for (const EntryPointer& entry : entries) {
        DiskEntry file;
        if (!entry->is_stored || !disk_Stat(entry->file, &file)) continue;
        if (total > MOST_BYTES_KEPT && disk_Delete(entry->file))
            total -= std::min(total, file.size);
        else
            index += entry->file + text_Format(" %d\n", entry->age);
    }
    if (!file_Replace(INDEX, index)) log_Problem("the web cache's index cannot be written");
}

void web_Shutdown() {
    web_ClearRequests();
    for (const EntryPointer& entry : answering) entry->is_dropped = true;
    SaveCacheIndex();
    entries.clear();
    web_FreeDnsCache();
    web_FreeCookies();
}
