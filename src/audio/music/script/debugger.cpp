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

MusicDebugView view;

struct Debugger {
    MusicDebugWindow* window = nullptr;   // null: closed
    int mode = 0;
    void (*callback)(int line) = nullptr;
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

std::vector<std::string> ReadListing(const std::string& path) {
    Bytes file;
    std::string_view bare = file_BareName(path);
    bool atItsPath = file_StaysInside(path) && file_ReadDiskAll(path, &file);
    if (!atItsPath && !file_ReadAll(bare, &file) && !file_ReadDiskAll(bare, &file)) return {};
    std::vector<std::string> lines;
    std::string_view text(reinterpret_cast<const char*>(file.data()), file.size());
    while (!text.empty() && lines.size() < LISTING_LINES_MOST) {
        std::string_view line = text.substr(0, text.find('\n'));
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        lines.emplace_back(line.ends_with('\r') ? line.substr(0, line.size() - 1) : line);
    }
    return lines;
}

// Of the last instruction that begins there or before. The offset counts from the code's start.
int FindLine(const DebugRecord& record, int64_t codeOffset) {
    ByteReader table = Music_ReadAt(record.lines);
    int found = 0;
    for (uint32_t i = 0; i < record.line_count && table.Fits(8); ++i) {
        uint32_t offset = table.U32(), line = table.U32();
        if (offset <= codeOffset) found = static_cast<int>(std::min(line, 1u << 30));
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

void LookAt(int64_t position) {
    DebugRecord record = ReadRecord();
    if (record.path != view.source) view = {.source = record.path, .listing = ReadListing(record.path)};
    view.variables = Variables(record);
    view.line = record.path.empty() ? 0 : FindLine(record, position - Music_Context.script->code);
}

void ShowInList() {
    MusicDebugWindow& window = *debugger.window;
    window.list = view.listing;
    window.selected = std::max(view.line - 1, 0);
    window.top = std::max(window.selected - LIST_LINES_ABOVE, 0);
    window.variables.clear();
    for (size_t i = 0; i < view.variables.size(); ++i)
        window.variables += text_Format("%-20s%s", view.variables[i].c_str(), i % 4 == 3 ? "\r\n" : "\t");
}

// Cut or padded to the width.
void Print(int row, int column, int width, std::string_view text, uint8_t colours = DEBUG_PLAIN) {
    for (size_t i = 0; i < static_cast<size_t>(width) && row < DEBUG_ROWS; ++i)
        debugger.window->cells[row][column++] = {static_cast<uint8_t>(i < text.size() ? text[i] : ' '), colours};
}

void ShowListingLine(int row, int line) {
    bool current = line == view.line;
    std::string margin(MARGIN, MARGIN_SHADE);
    if (current) margin[0] = MARGIN_ARROW;
    if (std::ranges::count(debugger.window->marked_lines, line)) margin.replace(1, 2, "B>");
    Print(row, 0, MARGIN, margin);
    auto index = static_cast<size_t>(line - 1);
    Print(row, MARGIN, DEBUG_COLUMNS - MARGIN, index < view.listing.size() ? view.listing[index] : "",
          current ? DEBUG_INVERSE : DEBUG_PLAIN);
}

void ShowOnScreen() {
    int count = 0;
    for (const std::string& text : view.variables) {
        Print(count / VARIABLE_COLUMNS, count % VARIABLE_COLUMNS * VARIABLE_WIDTH, VARIABLE_WIDTH, text);
        ++count;
    }
    int row = (count + VARIABLE_COLUMNS - 1) / VARIABLE_COLUMNS;
    if (view.listing.empty()) {   // another script runs by now
        Print(row, 0, DEBUG_COLUMNS, "Listing not available");
        Print(row + 1, 0, DEBUG_COLUMNS, view.source + " not found");
        return;
    }
    for (int line = std::max(view.line - SCREEN_LINES_ABOVE, 1); row <= LAST_LISTING_ROW; ++row, ++line)
        ShowListingLine(row, line);
}

bool Refuse(const std::string& why) {
    if (debugger.mode == MUSIC_DEBUG_SCREEN) Print(0, 0, DEBUG_COLUMNS, why);
    Music_CloseDebugger();
    return false;
}

}   // namespace

const MusicDebugView& Music_GetDebugView() {
    LookAt(int64_t{Music_Context.position} - 1);   // what runs next begins at the position itself
    return view;
}

bool Music_OpenDebugger(void (*callback)(int line), int mode, MusicDebugWindow* window) {
    debugger = {window, mode, callback};
    if (mode == MUSIC_DEBUG_SCREEN)
        for (int row = 0; row < DEBUG_ROWS; ++row) Print(row, 0, DEBUG_COLUMNS, "");
    view = {};   // the listing may be another one since
    LookAt(Music_Context.position);
    if (view.source.empty()) return Refuse("SBF not loaded");
    if (view.listing.empty()) return Refuse("Cannot load " + view.source);
    if (mode == MUSIC_DEBUG_LIST) window->list = view.listing;
    return true;
}

void Music_CloseDebugger() { debugger = {}; }

void Music_DebugStep(uint32_t position) {
    if (!debugger.window) return;
    LookAt(position);
    if (debugger.mode == MUSIC_DEBUG_LIST) ShowInList();
    if (debugger.mode == MUSIC_DEBUG_SCREEN) ShowOnScreen();
    if (debugger.callback) debugger.callback(view.line);
}
