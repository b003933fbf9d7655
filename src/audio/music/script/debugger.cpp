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
constexpr int LIST_LINES_ABOVE = 10, SCREEN_LINES_ABOVE = 5, LAST_LISTING_ROW = 20;
constexpr int MARGIN = 4, VARIABLE_COLUMNS = 3, VARIABLE_WIDTH = 25;
constexpr char MARGIN_SHADE = '\xB0', MARGIN_ARROW = 16;
enum ShownAs { SHOWN_INTEGER = 0, SHOWN_VECTOR = 2, SHOWN_POINT = 3, SHOWN_HEXADECIMAL = 4 };

struct DebugRecord {
    std::string path;
    uint32_t variable_bytes = 0, variables = 0, variable_count = 0, lines = 0, line_count = 0;
};

struct Debugger {
    MusicDebugWindow* window = nullptr;   // null: closed
    int mode = 0;
    void (*callback)(int line) = nullptr;
    std::string path;   // of the listing
    std::vector<std::string> listing;
} debugger;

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

bool ReadListing(const std::string& path) {
    Bytes file;
    std::string_view bare = file_BareName(path);
    if (!file_ReadDiskAll(path, &file) && !file_ReadAll(bare, &file) && !file_ReadDiskAll(bare, &file)) return false;
    std::string_view text(reinterpret_cast<const char*>(file.data()), file.size());
    while (!text.empty() && debugger.listing.size() < LISTING_LINES_MOST) {
        std::string_view line = text.substr(0, text.find('\n'));
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        debugger.listing.emplace_back(line.ends_with('\r') ? line.substr(0, line.size() - 1) : line);
    }
    return true;
}

int FindLine(const DebugRecord& record, uint32_t position) {
    ByteReader table = Music_ReadAt(record.lines);
    int found = 0;
    for (uint32_t i = 0; i < record.line_count && table.Fits(8); ++i) {
        uint32_t offset = table.U32(), line = table.U32();
        if (offset <= position - Music_Context.script->code) found = static_cast<int>(std::min(line, 1u << 30));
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

void ShowInList(int line, const std::vector<std::string>& variables) {
    MusicDebugWindow& window = *debugger.window;
    window.selected = std::max(line - 1, 0);
    window.top = std::max(window.selected - LIST_LINES_ABOVE, 0);
    window.variables.clear();
    for (size_t i = 0; i < variables.size(); ++i)
        window.variables += text_Format("%-20s%s", variables[i].c_str(), i % 4 == 3 ? "\r\n" : "\t");
}

// Cut or padded to the width.
void Print(int row, int column, int width, std::string_view text, uint8_t colours = DEBUG_PLAIN) {
    for (size_t i = 0; i < static_cast<size_t>(width) && row < DEBUG_ROWS; ++i)
        debugger.window->cells[row][column++] = {static_cast<uint8_t>(i < text.size() ? text[i] : ' '), colours};
}

void ShowListingLine(int row, int line, bool current) {
    std::string margin(MARGIN, MARGIN_SHADE);
    if (current) margin[0] = MARGIN_ARROW;
    if (std::ranges::count(debugger.window->marked_lines, line)) margin.replace(1, 2, "B>");
    Print(row, 0, MARGIN, margin);
    auto index = static_cast<size_t>(line - 1);
    Print(row, MARGIN, DEBUG_COLUMNS - MARGIN, index < debugger.listing.size() ? debugger.listing[index] : "",
          current ? DEBUG_INVERSE : DEBUG_PLAIN);
}

void ShowOnScreen(const DebugRecord& record, int line, const std::vector<std::string>& variables) {
    int count = 0;
    for (const std::string& text : variables) {
        Print(count / VARIABLE_COLUMNS, count % VARIABLE_COLUMNS * VARIABLE_WIDTH, VARIABLE_WIDTH, text);
        ++count;
    }
    int row = (count + VARIABLE_COLUMNS - 1) / VARIABLE_COLUMNS;
    if (record.path != debugger.path) {   // another script runs by now
        Print(row, 0, DEBUG_COLUMNS, "Listing not available");
        Print(row + 1, 0, DEBUG_COLUMNS, record.path + " not found");
        return;
    }
    for (int shown = std::max(line - SCREEN_LINES_ABOVE, 1); row <= LAST_LISTING_ROW; ++row, ++shown)
        ShowListingLine(row, shown, shown == line);
}

bool Refuse(const std::string& why) {
    if (debugger.mode == MUSIC_DEBUG_SCREEN) Print(0, 0, DEBUG_COLUMNS, why);
    Music_CloseDebugger();
    return false;
}

}   // namespace

bool Music_OpenDebugger(void (*callback)(int line), int mode, MusicDebugWindow* window) {
    DebugRecord record = ReadRecord();
    debugger = {window, mode, callback, record.path};
    if (mode == MUSIC_DEBUG_SCREEN)
        for (int row = 0; row < DEBUG_ROWS; ++row) Print(row, 0, DEBUG_COLUMNS, "");
    if (record.path.empty()) return Refuse("SBF not loaded");
    if (!ReadListing(record.path)) return Refuse("Cannot load " + record.path);
    if (mode == MUSIC_DEBUG_LIST) window->list = debugger.listing;
    return true;
}

void Music_CloseDebugger() { debugger = {}; }

void Music_DebugStep(uint32_t position) {
    if (!debugger.window) return;
    DebugRecord record = ReadRecord();
    int line = FindLine(record, position);
    if (debugger.mode == MUSIC_DEBUG_LIST) ShowInList(line, Variables(record));
    if (debugger.mode == MUSIC_DEBUG_SCREEN) ShowOnScreen(record, line, Variables(record));
    if (debugger.callback) debugger.callback(line);
}
