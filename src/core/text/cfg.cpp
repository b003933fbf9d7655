/*
 * Reads sectioned settings into a record, from readable text or from the compiled form, and
 * answers queries on it. Loading leaves no label selected; cfg_FindLabel selects one and rewinds
 * it, and each search then starts at `next` and leaves `current` on the element it found. Searches
 * therefore continue where the last one stopped, and a caller that wants to begin again must
 * select the label again. The functions with Default in their names work on one static record, so
 * their callers share its selection and position.
 */
#include "core/text/cfg.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/names.h"
#include <algorithm>
#include <cstdio>
#include <cstdlib>

static constexpr std::string_view BLANKS = " \t";

static std::string_view Trimmed(std::string_view text) {
    // The early return for a text of blanks is needed: substr throws when it is given npos as its
    // start.
    size_t first = text.find_first_not_of(BLANKS);
    return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(BLANKS) - first + 1);
}

// Cuts a value into items: 10, "a b",c gives 10, a b and c. A run of separators counts as one, so
// 1,,2 has two items, while "" makes an empty one. A quote without its partner takes the rest of
// the value.
static std::vector<std::string> Items(std::string_view value) {
    static constexpr std::string_view SEPARATORS = " \t,";
    std::vector<std::string> items;
    for (size_t at = 0; (at = value.find_first_not_of(SEPARATORS, at)) != value.npos;) {
        bool quoted = value[at] == '"';
        at += quoted;
        size_t end = std::min(value.size(), quoted ? value.find('"', at) : value.find_first_of(SEPARATORS, at));
        items.emplace_back(value.substr(at, end - at));
        // Steps over the closing quote. After an unclosed one this is one past the end, where
        // find_first_not_of gives npos and ends the loop.
        at = end + quoted;
    }
    return items;
}

static void AddElement(CfgRecord* record, std::string_view name, std::string_view value) {
    record->labels.back().elements.push_back({std::string(name), std::string(value), Items(value)});
}

bool cfg_Parse(std::string_view text, CfgRecord* record) {
    *record = {};
    bool good = true;
    while (!text.empty()) {
        // Either character ends a line, so a CR LF pair leaves an empty line between the two,
        // which is skipped below.
        size_t end = std::min(text.size(), text.find_first_of("\r\n"));
        std::string_view line = Trimmed(text.substr(0, end));
        text.remove_prefix(std::min(text.size(), end + 1));
        if (line.empty() || line[0] == ';' || line.starts_with("//")) continue;
        if (line[0] == '[') {
            // For "[AB]" the bracket is found at 3, so two characters are taken. Without a closing
            // bracket the count is huge and substr cuts it down to the rest of the line.
            record->labels.push_back({std::string(Trimmed(line.substr(1, line.find(']') - 1))), {}});
        } else if (record->labels.empty()) {
            good = false;   // an element before the first label
        } else {
            // "speed 10, 20" becomes the name speed and the value "10, 20". A line with a name
            // alone gives an empty value and no items.
            size_t name = std::min(line.size(), line.find_first_of(BLANKS));
            AddElement(record, line.substr(0, name), Trimmed(line.substr(name)));
        }
    }
    return good;
}

// Compiled form: the mark, the number of labels; each label: its name, the number of its elements; each element: its
// name and its value. Texts end in a NUL, numbers have 32 bits.
static constexpr std::string_view COMPILED = "CFG\1";

// Items are not written, since AddElement cuts them from the value again on reading. A change to
// this layout must be made in ReadCompiled too.
Bytes cfg_Compile(const CfgRecord& record) {
    ByteWriter w;
    w.Put(COMPILED.data(), COMPILED.size());
    w.U32(static_cast<uint32_t>(record.labels.size()));
    for (const CfgLabel& label : record.labels) {
        w.TextZ(label.name);
        w.U32(static_cast<uint32_t>(label.elements.size()));
        for (const CfgElement& element : label.elements) {
            w.TextZ(element.name);
            w.TextZ(element.value);
        }
    }
    return w.Release();
}

static bool ReadCompiled(ByteReader r, CfgRecord* record) {
    *record = {};
    r.Skip(COMPILED.size());
    // Testing the reader at each step ends the loop early when a damaged count promises more than
    // the data holds.
    for (uint32_t labels = r.U32(); labels > 0 && !r.Failed(); --labels) {
        record->labels.push_back({r.TextZ(), {}});
        for (uint32_t elements = r.U32(); elements > 0 && !r.Failed(); --elements) {
            // The name is read in a statement of its own, because C++ leaves the order open in
            // which the arguments of one call are evaluated.
            std::string name = r.TextZ();
            AddElement(record, name, r.TextZ());
        }
    }
    return !r.Failed();
}

// The two forms differ in strictness: a damaged compiled file empties the record and fails, while
// a text with stray lines is reported but still loads with what could be read.
bool cfg_Load(std::string_view name, CfgRecord* record) {
    *record = {};
    Bytes data;
    if (!file_ReadAll(name, &data)) return false;
    std::string_view text(reinterpret_cast<const char*>(data.data()), data.size());
    if (text.starts_with(COMPILED)) {
        if (ReadCompiled(ByteReader(data), record)) return true;
        log_Problem("%s is damaged", std::string(name).c_str());
        cfg_Free(record);
        return false;
    }
    if (!cfg_Parse(text, record)) log_Problem("%s: a line stands before the first [LABEL]", std::string(name).c_str());
    return true;
}

void cfg_Free(CfgRecord* record) { *record = {}; }

// The first label of that name wins. When there is none, the earlier selection and position stay
// as they were.
bool cfg_FindLabel(std::string_view label, CfgRecord* record) {
    for (size_t i = 0; i < record->labels.size(); ++i) {
        if (!name_Same(record->labels[i].name, label)) continue;
        record->label = static_cast<int>(i);
        record->current = record->next = 0;
        return true;
    }
    return false;
}

static const std::vector<CfgElement>& Elements(const CfgRecord& record) {
    // Static, because a reference to it is returned. It spares the callers a test for a record
    // without a selected label.
    static const std::vector<CfgElement> none;
    return record.label < 0 ? none : record.labels[static_cast<size_t>(record.label)].elements;
}

// Leaves the position where it was when none is left.
static const CfgElement* FindNext(std::string_view key, CfgRecord* record) {
    const auto& elements = Elements(*record);
    for (size_t i = record->next; i < elements.size(); ++i) {
        if (!name_Same(elements[i].name, key)) continue;
        record->current = i;
        record->next = i + 1;
        return &elements[i];
    }
    return nullptr;
}

// Fetches item n as text, as a number or as both. The text is cut to textSize - 1 characters. An
// item that is no number still counts as found and gives 0, and CFG_TEXT leaves `out` untouched.
static bool Convert(const CfgElement* element, char* text, size_t textSize, void* out, int type, int n) {
    if (!element || n < 1 || static_cast<size_t>(n) > element->items.size()) return false;
    const std::string& item = element->items[static_cast<size_t>(n) - 1];
    if (text && textSize > 0) std::snprintf(text, textSize, "%s", item.c_str());
    if (out && type == CFG_INT) *static_cast<int*>(out) = static_cast<int>(std::strtol(item.c_str(), nullptr, 10));
    if (out && type == CFG_FLOAT) *static_cast<float*>(out) = std::strtof(item.c_str(), nullptr);
    return true;
}

// Elements of that name without item n are passed over for good: with n = 2, "a 1" followed by "a
// 5 6" gives 6, and the next search starts behind the second one.
bool cfg_GetItem(std::string_view key, char* text, size_t textSize, void* out, int type, int n, CfgRecord* record) {
    while (const CfgElement* element = FindNext(key, record))
        if (Convert(element, text, textSize, out, type, n)) return true;
    return false;
}

bool cfg_GetLabelItem(std::string_view label, std::string_view key, char* text, size_t textSize, void* out, int type,
                      int n, CfgRecord* record) {
    // The label must be selected first, as that rewinds the position and makes FindNext return the
    // first element of that name.
    return cfg_FindLabel(label, record) && Convert(FindNext(key, record), text, textSize, out, type, n);
}

bool cfg_GetNextItem(std::string_view key, char* text, size_t textSize, void* out, int type, int n, CfgRecord* record) {
    const auto& elements = Elements(*record);
    // Right after a label is selected `current` is 0, so its first element can be read here
    // without a search if the name fits. The position does not move.
    bool same = record->current < elements.size() && name_Same(elements[record->current].name, key);
    return same && Convert(&elements[record->current], text, textSize, out, type, n);
}

static CfgRecord standard;   // the default record

bool cfg_LoadDefault(std::string_view name) { return cfg_Load(name, &standard); }
bool cfg_ReloadDefault(std::string_view name) { return cfg_LoadDefault(name); }
void cfg_FreeDefault() { cfg_Free(&standard); }
bool cfg_FindLabelDefault(std::string_view label) { return cfg_FindLabel(label, &standard); }

bool cfg_GetLabelItemDefault(std::string_view label, std::string_view key, char* text, size_t textSize, void* out,
                             int type, int n) {
    return cfg_GetLabelItem(label, key, text, textSize, out, type, n, &standard);
}
bool cfg_GetItemDefault(std::string_view key, char* text, size_t textSize, void* out, int type, int n) {
    return cfg_GetItem(key, text, textSize, out, type, n, &standard);
}
bool cfg_GetNextItemDefault(std::string_view key, char* text, size_t textSize, void* out, int type, int n) {
    return cfg_GetNextItem(key, text, textSize, out, type, n, &standard);
}
bool cfg_LabelElementDefault(std::string_view label, std::string_view key, char* text, size_t textSize, int* out) {
    return cfg_GetLabelItemDefault(label, key, text, textSize, out, CFG_INT, 1);
}
bool cfg_NextElementDefault(std::string_view key, char* text, size_t textSize, int) {
    // Moves the position like any search, so repeated calls walk through all elements of that name
    // in the selected label.
    const CfgElement* element = FindNext(key, &standard);
    if (element && text && textSize > 0) std::snprintf(text, textSize, "%s", element->value.c_str());
    return element != nullptr;
}
