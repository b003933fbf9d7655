// Debug record   0 the listing's path (256)   256 bytes a variable   268 the variables   272 their number
//                292 the line table   296 its entries
// Variable       0 offset among the globals   4 how it is shown   16 name
// Line           0 offset from the code's start   4 line of the listing
#include "audio/music/script/debugger.h"
#include "audio/music/script/context.h"
#include "core/files/files.h"
#include "core/text/format.h"
#include <algorithm>

namespace {

constexpr size_t LISTING_LINES_MOST = 1024, VARIABLES_MOST = 256;
enum ShownAs { SHOWN_INTEGER = 0, SHOWN_VECTOR = 2, SHOWN_POINT = 3, SHOWN_HEXADECIMAL = 4 };

struct DebugRecord {
    std::string path;
    uint32_t variable_bytes = 0, variables = 0, variable_count = 0, lines = 0, line_count = 0;
};

MusicDebugView view;

DebugRecord ReadRecord() {
    DebugRecord record;
    if (!Music_Context.script || !Music_Context.script->debug) return record;
    ByteReader r = Music_ReadAt(Music_Context.script->debug);
    record.path = r.Text(256);
    record.variable_bytes = r.U32();
    r.Skip(8);
    record.variables = r.U32();
    record.variable_count = r.U32();
    r.Skip(16);
    record.lines = r.U32();
    record.line_count = r.U32();
    return r.Failed() ? DebugRecord{} : record;
}

std::vector<std::string> ReadListing(const std::string& path) {
    Bytes file;
    std::string_view bare = file_BareName(path);
    if (!file_ReadDiskAll(path, &file) && !file_ReadAll(bare, &file) && !file_ReadDiskAll(bare, &file)) return {};
    std::vector<std::string> lines;
    std::string_view text(reinterpret_cast<const char*>(file.data()), file.size());
    while (!text.empty() && lines.size() < LISTING_LINES_MOST) {
        std::string_view line = text.substr(0, text.find('\n'));
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        lines.emplace_back(line.ends_with('\r') ? line.substr(0, line.size() - 1) : line);
    }
    return lines;
}

// Of the last instruction before the position.
int FindLine(const DebugRecord& record, uint32_t position) {
    ByteReader table = Music_ReadAt(record.lines);
    int found = 0;
    for (uint32_t i = 0; i < record.line_count && table.Fits(8); ++i) {
        uint32_t offset = table.U32(), line = table.U32();
        if (offset < position - Music_Context.script->code) found = static_cast<int>(std::min(line, 1u << 30));
    }
    return found;
}

std::string Shown(int word, uint32_t as) {
    auto fixed = [word](int i) { return Music_GetVar(word + i) / 65536.0; };
    if (as == SHOWN_INTEGER) return text_Format("%d", Music_GetVar(word));
    if (as == SHOWN_VECTOR || as == SHOWN_POINT)
        return text_Format("{%3.1f,%3.1f,%3.1f}", fixed(0), fixed(1), fixed(2));
    return as == SHOWN_HEXADECIMAL ? text_Format("%08x", Music_GetVar(word)) : "-";
}

std::vector<std::string> Variables(const DebugRecord& record) {
    std::vector<std::string> texts;
    for (uint64_t i = 0; i < std::min<size_t>(record.variable_count, VARIABLES_MOST); ++i) {
        ByteReader r = Music_ReadAt(record.variables + i * record.variable_bytes);
        uint32_t offset = r.U32(), as = r.U32();
        r.Skip(8);
        std::string name = r.TextZ();
        if (!r.Failed()) texts.push_back(name + " = " + Shown(static_cast<int>(offset / 4), as));
    }
    return texts;
}

}   // namespace

const MusicDebugView& Music_GetDebugView() {
    DebugRecord record = ReadRecord();
    if (record.path != view.source) view = {.source = record.path, .listing = ReadListing(record.path)};
    view.variables = Variables(record);
    view.line = record.path.empty() ? 0 : FindLine(record, Music_Context.position);
    return view;
}
