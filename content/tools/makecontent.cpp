// The program that makes the content: goes through all sources, hands each to its converter, and packs the archives.
#include "core/files/pff.h"
#include "core/log/log.h"
#include "maker.h"
#include "platform/files/diskfile.h"
#include "platform/files/textcode.h"
#include <algorithm>
#include <cstdarg>
#include <cstring>
#include <fstream>
#include <iterator>
#include <set>
#include <unistd.h>
#include <utility>

namespace fs = std::filesystem;

// Files that the program reads line by line.
static const std::set<std::string> TEXT_EXTENSIONS = {".def", ".cfg", ".aip", ".adm", ".ptl", ".env",
                                                      ".trn", ".tsd", ".wac", ".mnu", ".mnx", ".mns",
                                                      ".npj", ".txt", ".ini", ".lst", ".grm"};

struct Fault {
    std::string line;
};

void make_Fail(const MakeSource& source, int line, const char* format, ...) {
    char what[1024];
    va_list args;
    va_start(args, format);
    std::vsnprintf(what, sizeof what, format, args);
    va_end(args);
    std::string place = "content/" + source.path + (line > 0 ? ":" + std::to_string(line) : "");
    throw Fault{place + ": " + what};
}

Bytes make_Read(const MakeSource& source) {
    std::ifstream file(source.file, std::ios::binary);
    if (!file) make_Fail(source, 0, "cannot be read");
    Bytes data{std::istreambuf_iterator<char>(file), {}};
    make_NoteRead(source, data);
    return data;
}

std::vector<std::string> make_ReadLines(const MakeSource& source) {
    std::vector<std::string> lines;
    Bytes data = make_Read(source);
    std::string_view rest(reinterpret_cast<const char*>(data.data()), data.size());
    while (!rest.empty()) {
        size_t end = std::min(rest.size(), rest.find('\n'));
        std::string_view line = rest.substr(0, end);
        rest.remove_prefix(std::min(rest.size(), end + 1));
        if (line.ends_with('\r')) line.remove_suffix(1);
        lines.push_back(text_Utf8ToAnsi(line));
        if (text_AnsiToUtf8(lines.back()) != line)
            make_Fail(source, static_cast<int>(lines.size()), "a character is not in the game's code page");
    }
    return lines;
}

MakeSource make_Below(const MakeSource& folder, std::string_view name) {
    return {folder.path + "/" + std::string(name), folder.file / name};
}

MakeSource make_InWorld(const MakeSource& source, const std::string& name) {
    fs::path folder = fs::absolute(source.file).parent_path();
    while (folder.has_relative_path() && !fs::exists(folder / "world/items.def")) folder = folder.parent_path();
    return {"world/" + name, folder / "world" / name};
}

Bytes make_WindowsText(const std::vector<std::string>& lines) {
    ByteWriter w;
    for (const std::string& line : lines) {
        w.Put(line.data(), line.size());
        w.Put("\r\n", 2);
    }
    return w.Release();
}

// Splits "expansion/NAME/rest". The name is empty, and the rest the whole path, for the game's own sources.
static std::pair<std::string, std::string> SplitExpansion(const std::string& path) {
    constexpr std::string_view FOLDER = "expansion/";
    if (!path.starts_with(FOLDER)) return {"", path};
    size_t end = std::min(path.find('/', FOLDER.size()), path.size());
    return {path.substr(FOLDER.size(), end - FOLDER.size()), path.substr(std::min(end + 1, path.size()))};
}

void MakeContent::Add(const MakeSource& source, std::string_view name, Bytes data) {
    if (name.size() >= PFF_NAME) make_Fail(source, 0, "\"%s\" is longer than 19 characters", std::string(name).c_str());
    std::string expansion = SplitExpansion(source.path).first;
    Files& archive = expansion.empty() ? files : expansions[expansion];
    auto [place, isNew] = archive.try_emplace(std::string(name), File{source.path, std::move(data)});
    if (!isNew)
        make_Fail(source, 0, "\"%s\" is made by %s too", std::string(name).c_str(), place->second.source.c_str());
}

void MakeContent::Take(MakeContent&& made) {
    for (auto& [name, file] : made.files) Add({file.source, {}}, name, std::move(file.data));
    for (auto& [expansion, packed] : made.expansions)
        for (auto& [name, file] : packed) Add({file.source, {}}, name, std::move(file.data));
    beside.merge(made.beside);
}

// An archive of some of the files, which goes with the maker's end.
struct Lent {
    fs::path path;
    size_t files = SIZE_MAX;   // none made yet
    ~Lent() { fs::remove(path); }
};

void make_WithArchive(const MakeContent& content, std::string_view sources, const std::function<void()>& use) {
    static std::map<std::string, Lent, std::less<>> all;   // each mission wants the same ground again
    Lent& lent = all[std::string(sources)];
    auto isWanted = [&](const auto& entry) { return entry.second.source.starts_with(sources); };
    size_t count = static_cast<size_t>(std::ranges::count_if(content.files, isWanted));
    if (lent.path.empty())
        lent.path = fs::temp_directory_path() /
                    ("content-" + std::to_string(getpid()) + "-" + std::to_string(all.size()) + ".pff");
    if (std::exchange(lent.files, count) != count) {
        std::vector<PffFile> made;
        for (const auto& entry : content.files)
            if (isWanted(entry)) made.push_back({entry.first, entry.second.data});
        Bytes archive = pff_Build(made);
        std::ofstream(lent.path, std::ios::binary)
            .write(reinterpret_cast<const char*>(archive.data()), static_cast<std::streamsize>(archive.size()));
    }
    pff_Open(/*slot=*/0, lent.path.string());
    use();
    pff_Close(0);
}

static Bytes PackArchive(MakeContent::Files* files) {
    std::vector<PffFile> packed;
    for (auto& [name, file] : *files) packed.push_back({name, std::move(file.data)});
    return pff_Build(packed);
}

static void Pack(const MakeSource& source, MakeContent* content) {
    bool isText = TEXT_EXTENSIONS.count(source.file.extension().string()) > 0;
    content->Add(source, source.file.filename().string(),
                 isText ? make_WindowsText(make_ReadLines(source)) : make_Read(source));
}

static bool Fits(std::string_view pattern, std::string_view text) {
    if (pattern.empty()) return text.empty();
    if (pattern[0] != '*') return !text.empty() && text[0] == pattern[0] && Fits(pattern.substr(1), text.substr(1));
    for (size_t i = 0; i <= text.size(); ++i) {
        if (Fits(pattern.substr(1), text.substr(i))) return true;
        if (i < text.size() && text[i] == '/') break;   // a star stays within its folder
    }
    return false;
}

static Converter FindConverter(const MakeSource& source) {
    std::string path = SplitExpansion(source.path).second + (source.IsFolder() ? "/" : "");
    for (const ConverterRow& row : CONVERTERS) {
        bool anyFolder = !std::strchr(row.pattern, '/');
        if (Fits(row.pattern, anyFolder ? source.file.filename().string() : path)) return row.convert;
    }
    return source.IsFolder() ? nullptr : Pack;
}

static void Make(const MakeSource& source, MakeContent* content) {
    std::string name = source.file.filename().string();
    if (source.path == "tools" || source.path == "expansion" || name.starts_with(".") || name.ends_with(".md")) return;
    if (Converter convert = source.path.empty() ? nullptr : FindConverter(source)) return convert(source, content);
    std::vector<fs::path> inside;
    for (const auto& entry : fs::directory_iterator(source.file)) inside.push_back(entry.path());
    std::sort(inside.begin(), inside.end());   // the same archive on every machine
    for (const fs::path& file : inside) {
        std::string below = file.filename().string();
        Make({source.path.empty() ? below : source.path + "/" + below, file}, content);
    }
}

// Last, as their missions stand on the game's own ground.
static void MakeExpansions(const fs::path& folder, MakeContent* content) {
    if (!fs::exists(folder)) return;
    for (const auto& entry : fs::directory_iterator(folder)) {
        std::string name = entry.path().filename().string();
        Make({"expansion/" + name, entry.path()}, content);
        MakeContent::Files& files = content->expansions[name];
        if (auto info = files.extract("info.txt"))
            content->beside["expansion/" + name + "/info.txt"] = info.mapped().data;
        content->beside["expansion/" + name + "/" + name + ".pff"] = PackArchive(&files);
        fs::create_directories(content->folder / "expansion" / name);
    }
}

// A mission beside the program takes its texts from there, too: "run/morning.txt" becomes "run/morning.bin".
static int MakeTexts(const fs::path& file, const fs::path& folder) {
    MakeContent content;
    make_StringTable({file.filename().string(), file}, &content);
    for (const auto& [name, made] : content.files)
        if (!disk_Replace((folder / name).string(), made.data)) return 1;
    return 0;
}

int main(int argc, char** argv) {
    if (argc != 3) {
        log_Info("usage: makecontent SOURCE_FOLDER OUTPUT_FOLDER\n"
                 "       makecontent TEXTS.txt OUTPUT_FOLDER");
        return 2;
    }
    try {
        if (fs::is_regular_file(argv[1])) return MakeTexts(argv[1], argv[2]);
        MakeContent content;
        content.folder = argv[2];
        Make({"", argv[1]}, &content);
        MakeExpansions(fs::path(argv[1]) / "expansion", &content);
        make_CheckWeapons(&content);
        make_CheckScripts(content);
        Bytes archive = PackArchive(&content.files);
        fs::create_directories(argv[2]);
        // Not in its place: a game that runs reads on from the file that it has opened.
        if (archive.empty() || !disk_Replace((content.folder / "tarnwatch.pff").string(), archive)) return 1;
        for (const auto& [name, data] : content.beside)
            if (!disk_Replace((content.folder / name).string(), data)) return 1;
        for (const auto& [name, text] : content.reports) std::ofstream(fs::path(argv[2]) / name) << text;
        return 0;
    } catch (const Fault& fault) {
        log_Info("%s", fault.line.c_str());
    } catch (const std::exception& fault) {
        log_Info("makecontent: %s", fault.what());
    }
    return 1;
}
