// What is kept from one build to the next. Drawing textures, models and ground takes half a minute, and when a mission
// or a text has changed, all of it comes out the same. So the results of such converters lie in OUTPUT_FOLDER/kept/, a
// file for each source, and serve again while the maker and every file that was read for them are what they were:
//
// | maker's checksum, 4 | names in the source's folder, NUL |
// | files read, 4 | each: path, NUL; checksum, 4 |
// | files made, 4 | each: kind, 1; source, NUL; name, NUL; size, 4; bytes |
#include "core/bytes/crc.h"
#include "maker.h"
#include "platform/files/diskfile.h"
#include <algorithm>
#include <fstream>
#include <iterator>
#include <mutex>
#include <set>
#include <utility>

namespace fs = std::filesystem;

enum MadeKind : uint8_t { MADE_PACKED, MADE_BESIDE };

static std::mutex lock;                          // some converters read on several threads
static std::map<std::string, uint32_t>* reads;   // of the converter that runs; null: nobody wants to know

static uint32_t Checksum(const Bytes& data) { return crc_Compute(data.data(), data.size()); }

static Bytes ReadWhole(const fs::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

void make_NoteRead(const MakeSource& source, const Bytes& data) {
    std::lock_guard guard(lock);
    if (reads) (*reads)[source.file.string()] = Checksum(data);
}

static uint32_t MakersChecksum() {
    static const uint32_t checksum = Checksum(ReadWhole("/proc/self/exe"));
    return checksum;
}

static std::string ListNames(const MakeSource& source) {
    std::set<std::string> names;
    if (source.IsFolder())
        for (const auto& entry : fs::directory_iterator(source.file)) names.insert(entry.path().filename().string());
    std::string list;
    for (const std::string& name : names) list += name + "/";
    return list;
}

static bool TakeKept(const MakeSource& source, const Bytes& kept, MakeContent* content) {
    ByteReader in(kept);
    if (in.U32() != MakersChecksum() || in.TextZ() != ListNames(source)) return false;
    for (uint32_t left = in.U32(); left > 0 && !in.Failed(); --left) {
        fs::path file = in.TextZ();
        if (in.U32() != Checksum(ReadWhole(file))) return false;
    }
    MakeContent made;
    for (uint32_t left = in.U32(); left > 0 && !in.Failed(); --left) {
        uint8_t kind = in.U8();
        MakeSource of{in.TextZ(), {}};
        std::string name = in.TextZ();
        std::span<const uint8_t> data = in.Take(in.U32());
        if (kind == MADE_BESIDE)
            made.beside[name] = {data.begin(), data.end()};
        else
            made.Add(of, name, {data.begin(), data.end()});
    }
    if (in.Failed() || in.Left()) return false;
    content->Take(std::move(made));
    return true;
}

static Bytes Describe(const MakeSource& source, const std::map<std::string, uint32_t>& read, const MakeContent& made) {
    ByteWriter out;
    out.U32(MakersChecksum());
    out.TextZ(ListNames(source));
    out.U32(static_cast<uint32_t>(read.size()));
    for (const auto& [file, checksum] : read) out.TextZ(file), out.U32(checksum);
    uint32_t count = 0;
    size_t countAt = out.Position();
    out.U32(0);
    auto put = [&](MadeKind kind, const std::string& of, const std::string& name, const Bytes& data) {
        ++count;
        out.U8(kind);
        out.TextZ(of);
        out.TextZ(name);
        out.U32(static_cast<uint32_t>(data.size()));
        out.Put(data);
    };
    for (const auto& [name, file] : made.files) put(MADE_PACKED, file.source, name, file.data);
    for (const auto& [folder, packed] : made.expansions)
        for (const auto& [name, file] : packed) put(MADE_PACKED, file.source, name, file.data);
    for (const auto& [name, data] : made.beside) put(MADE_BESIDE, "", name, data);
    out.Patch32(countAt, count);
    return out.Release();
}

void make_OrKeep(const MakeSource& source, MakeContent* content, Converter convert) {
    fs::path folder = content->folder / "kept";
    std::string name = source.path;
    std::ranges::replace(name, '/', '-');
    if (TakeKept(source, ReadWhole(folder / name), content)) return;

    MakeContent made;
    made.folder = content->folder;
    std::map<std::string, uint32_t> read;
    reads = &read;
    convert(source, &made);   // a fault ends the maker
    reads = nullptr;
    fs::create_directories(folder);
    disk_Replace((folder / name).string(), Describe(source, read, made));
    content->Take(std::move(made));
}
