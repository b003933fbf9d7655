#include "core/files/pff.h"
#include "core/log/log.h"
#include "core/text/names.h"
#include "platform/files/diskfile.h"
#include <algorithm>
#include <array>

// Header                            Directory entry, 36 bytes, one after another up to the file's end
//   0  4  "TPFF"                      0  4  offset of the data from the file's start
//   4  4  number of entries           4  4  its size
//   8  4  offset of the directory     8  4  0
//  12  .. the files' data            12  4  1 when in use, 0 for an entry that was taken out
//                                    16 20  name, NUL at the end
static constexpr std::string_view MAGIC = "TPFF";
static constexpr size_t HEADER_SIZE = 12, ENTRY_SIZE = 36;

static struct {
    std::shared_ptr<PffArchive> current;
    std::array<std::shared_ptr<PffArchive>, PFF_SLOTS> slots;
} archives;

static std::string Key(std::string_view name) {
    std::string key(name);
    for (char& c : key) c = c == '\\' ? '/' : name_Lower(c);
    return key;
}

static Bytes ReadPart(std::FILE* file, uint32_t offset, size_t count) {
    Bytes data(count);
    if (std::fseek(file, static_cast<long>(offset), SEEK_SET) != 0) return {};
    data.resize(std::fread(data.data(), 1, count, file));
    return data;
}

static const char* ReadDirectory(PffArchive* archive) {
    std::FILE* file = archive->file.get();
    std::fseek(file, 0, SEEK_END);
    auto fileSize = static_cast<uint64_t>(std::max(0L, std::ftell(file)));

    Bytes header = ReadPart(file, 0, HEADER_SIZE);
    ByteReader r(header);
    if (r.Text(MAGIC.size()) != MAGIC) return "is not an archive";
    uint64_t count = r.U32(), directory = r.U32();
    if (r.Failed() || directory < HEADER_SIZE || directory + count * ENTRY_SIZE > fileSize) return "is cut off";

    Bytes entries = ReadPart(file, static_cast<uint32_t>(directory), count * ENTRY_SIZE);
    r = ByteReader(entries);
    for (uint64_t i = 0; i < count; ++i) {
        PffEntry entry;
        entry.offset = r.U32();
        entry.size = r.U32();
        r.Skip(4);
        entry.inUse = r.U32() != 0;
        entry.name = r.Text(PFF_NAME);
        if (entry.inUse && uint64_t{entry.offset} + entry.size > directory)
            return "is damaged: an entry lies outside it";
        if (entry.inUse) archive->byName.emplace(Key(entry.name), i);
        archive->entries.push_back(std::move(entry));
    }
    return r.Failed() ? "cannot be read" : nullptr;
}

static std::shared_ptr<PffArchive> Open(std::string_view path) {
    auto archive = std::make_shared<PffArchive>();
    archive->path = path;
    archive->file.reset(disk_Open(path, "rb"));
    const char* fault = archive->file ? ReadDirectory(archive.get()) : "cannot be opened";
    if (!fault) return archive;
    log_Problem("%s %s", archive->path.c_str(), fault);
    return nullptr;
}

bool pff_Open(int slot, std::string_view path) {
    if (slot < 0 || slot >= PFF_SLOTS) return false;
    auto& place = archives.slots[static_cast<size_t>(slot)];
    place = Open(path);
    return place != nullptr;
}

void pff_Close(int slot) {
    if (slot >= 0 && slot < PFF_SLOTS) archives.slots[static_cast<size_t>(slot)].reset();
}

PffArchive* pff_GetArchive(int slot) {
    return slot >= 0 && slot < PFF_SLOTS ? archives.slots[static_cast<size_t>(slot)].get() : nullptr;
}

bool pff_OpenCurrent(std::string_view path) {
    archives.current = Open(path);
    return archives.current != nullptr;
}

void pff_CloseCurrent() { archives.current.reset(); }

void pff_CloseAll() {
    pff_CloseCurrent();
    for (auto& slot : archives.slots) slot.reset();
}

bool pff_AnyOpen() {
    return archives.current ||
           std::any_of(archives.slots.begin(), archives.slots.end(), [](auto& a) { return a != nullptr; });
}

PffPlace pff_Find(std::string_view name) { return pff_FindFirst({&name, 1}); }

PffPlace pff_FindFirst(std::span<const std::string_view> names) {
    auto look = [&](const std::shared_ptr<PffArchive>& archive) {
        for (size_t i = 0; archive && i < names.size(); ++i)
            if (auto found = archive->byName.find(Key(names[i])); found != archive->byName.end())
                return PffPlace{archive, &archive->entries[found->second]};
        return PffPlace{};
    };
    PffPlace place = look(archives.current);
    for (size_t i = 0; i < archives.slots.size() && !place.entry; ++i) place = look(archives.slots[i]);
    return place;
}

size_t pff_Read(const PffPlace& place, size_t offset, void* buffer, size_t count) {
    if (!place.entry || offset >= place.entry->size) return 0;
    std::FILE* file = place.archive->file.get();
    if (std::fseek(file, static_cast<long>(place.entry->offset + offset), SEEK_SET) != 0) return 0;
    return std::fread(buffer, 1, std::min(count, place.entry->size - offset), file);
}

Bytes pff_Build(const std::vector<PffFile>& files) {
    ByteWriter w;
    size_t bytes = 0;
    for (const PffFile& file : files) bytes += file.data.size();
    w.Reserve(bytes);
    w.Put(MAGIC.data(), MAGIC.size());
    w.U32(static_cast<uint32_t>(files.size()));
    w.U32(0);
    ByteWriter directory;
    std::unordered_map<std::string, size_t> names;
    std::unordered_map<std::string_view, size_t> stored;   // files with the same data share it
    for (const PffFile& file : files) {
        bool fits = !file.name.empty() && file.name.size() < PFF_NAME;
        if (!fits || !names.emplace(Key(file.name), 0).second) {
            log_Problem("%s: %s", file.name.c_str(),
                        fits ? "this name stands twice in the archive"
                             : "an archive takes names of 1 to 19 characters");
            return {};
        }
        std::string_view data(reinterpret_cast<const char*>(file.data.data()), file.data.size());
        auto [place, isNew] = stored.emplace(data, w.Position());
        directory.U32(static_cast<uint32_t>(place->second));
        directory.U32(static_cast<uint32_t>(file.data.size()));
        directory.U32(0);
        directory.U32(1);
        directory.Text(file.name, PFF_NAME);
        if (isNew) w.Put(file.data);
    }
    w.Patch32(8, static_cast<uint32_t>(w.Position()));
    w.Put(directory.Data());
    return w.Release();
}
