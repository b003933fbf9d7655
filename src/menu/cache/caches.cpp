#include "menu/cache/caches.h"
#include "audio/banks/sets.h"
#include "core/text/names.h"
#include "core/text/textres.h"
#include "menu/cache/fonts.h"
#include "menu/cache/images.h"
#include "menu/core/factory.h"
#include <deque>
#include <set>

struct StringTable {
    std::string file;
    TextResource* texts;
};

struct SoundBank {
    std::string file;
    SndTrigBank bank;
};

static struct {
    std::vector<StringTable> tables;
    std::deque<SoundBank> banks;
    std::set<std::string, NameOrder> missing;   // reported already
} caches;

// With its kind: a picture that a page has named as a sound bank is still a picture.
static std::string Described(const char* kind, std::string_view name) { return kind + (" " + std::string(name)); }

void mnu_ReportMissing(const char* kind, std::string_view name) {
    if (caches.missing.insert(Described(kind, name)).second)
        mnu_ReportFault("the " + Described(kind, name) + " cannot be loaded");
}

bool mnu_IsMissing(const char* kind, std::string_view name) { return caches.missing.contains(Described(kind, name)); }

// ---- Texts ----

static const TextResource* FindTable(std::string_view file) {
    for (const StringTable& table : caches.tables)
        if (name_Same(table.file, file)) return table.texts;
    if (file.empty() || mnu_IsMissing("string table", file)) return nullptr;
    TextResource* texts = txt_LoadResource(file);
    if (texts)
        caches.tables.push_back({std::string(file), texts});
    else
        mnu_ReportMissing("string table", file);
    return texts;
}

const char* StringCache_Lookup(std::string_view file, std::string_view key) {
    const TextResource* table = FindTable(file);
    return table ? txt_FindLabel(table, "menu", key) : nullptr;
}

std::string mnu_LookupString(std::string_view file, std::string_view key) {
    const char* text = StringCache_Lookup(file, key);
    return std::string(text ? text : key);
}

// ---- Sounds ----

int SndCache_Open(std::string_view bankFile) {
    for (size_t i = 0; i < caches.banks.size(); ++i)
        if (name_Same(caches.banks[i].file, bankFile)) return static_cast<int>(i) + 1;
    if (mnu_IsMissing("sound bank", bankFile)) return 0;
    SoundBank& added = caches.banks.emplace_back(SoundBank{std::string(bankFile), SndTrigBank{}});
    if (sndtrig_OpenBank(bankFile, &added.bank)) return static_cast<int>(caches.banks.size());
    caches.banks.pop_back();
    mnu_ReportMissing("sound bank", bankFile);
    return 0;
}

void SndCache_Play(std::string_view sound, int volume, int handle) {
    if (handle < 1 || handle > static_cast<int>(caches.banks.size())) return;
    SoundBank& entry = caches.banks[static_cast<size_t>(handle - 1)];
    if (sndtrig_OpenBank(entry.file, &entry.bank)) sndtrig_PlayByName(sound, {.volume = volume}, &entry.bank);
}

void SndCache_Flush() {
    for (SoundBank& entry : caches.banks) sndtrig_FreeIdleEntrySamples(&entry.bank);   // a last click rings on
}

// ---- All four ----

void mnu_ResetCaches() {
    mnu_DestroyCaches();
    ImageCache_Reset();
}

void mnu_FlushCaches() {
    ImageCache_Flush();
    FontCache_Flush();
    SndCache_Flush();
}

void mnu_DestroyCaches() {
    ImageCache_Destroy();
    FontCache_Destroy();
    for (SoundBank& entry : caches.banks) sndtrig_CloseBank(&entry.bank);
    for (const StringTable& table : caches.tables) txt_FreeResource(table.texts);
    caches = {};
}

bool mnu_HasExtension(std::string_view name, std::string_view extension) {
    size_t point = name.rfind('.');
    return name_Same(point == name.npos ? name : name.substr(point), extension);
}

std::string mnu_ReplaceExtension(std::string_view name, std::string_view extension) {
    return std::string(name.substr(0, name.find('.'))).append(".").append(extension);
}
