/*
 * Reads compiled string tables, finds their texts by section and label, fills in their
 * placeholders and builds such tables from sources. A table keeps its file as one block: Relocate
 * checks it and collects pointers and views into it, so freeing the table ends every text taken
 * from it. The static `tables` owns what was loaded and marks one table as the override, which
 * lookups by label try first. txt_Fill works on any text, found here or not, and txt_Build writes
 * the layout that Relocate reads.
 */
#include "core/text/textres.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/memory.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include <algorithm>
#include <memory>
#include <unordered_map>

// Header          0  4  0
//                 4  4  offset of the section directory from the file's start
//                 8  4  0
//                12  4  number of texts
// Then for each text, 16 bytes:
//                 0  4  offset of the text from the end of these records
//                 4 12  0
// Then the texts, each with its NUL.
// Directory       0  4  number of sections
//   each section  4  4  offset of its first label from directory + 4
//                 8  4  number of its labels
// Then the section names and after them the labels, section by section, each with its NUL. Label j of a section
// names the text whose index is j plus the label counts of the sections before it.
static constexpr size_t HEADER_SIZE = 16, ITEM_SIZE = 16, PAIR_SIZE = 8;

namespace {

// Section and label together, compared without regard to case.
struct LabelKey {
    std::string_view section, label;
};
struct LabelHash {
    // Folds case as LabelEqual does, since equal keys must have equal hashes. Nothing separates
    // the two parts, so "ab" with "c" and "a" with "bc" share a hash and only LabelEqual tells
    // them apart.
    size_t operator()(const LabelKey& key) const {
        size_t h = 14695981039346656037u;
        for (std::string_view part : {key.section, key.label})
            for (char c : part) h = (h ^ static_cast<uint8_t>(name_Lower(c))) * 1099511628211u;
        return h;
    }
};
struct LabelEqual {
    bool operator()(const LabelKey& a, const LabelKey& b) const {
        return name_Same(a.label, b.label) && name_Same(a.section, b.section);
    }
};

}   // namespace

struct TextResource {
    ~TextResource() { mem_Free(block); }
    void* block = nullptr;
    std::vector<const char*> texts;   // these and the keys point into the block
    std::unordered_map<LabelKey, const char*, LabelHash, LabelEqual> labels;
    std::vector<std::string_view> names;   // each text's label
};

static struct {
    std::vector<std::unique_ptr<TextResource>> loaded;
    TextResource* overriding = nullptr;   // one of them
} tables;

// The view points into the block itself; what TextZ returns serves only for its length and for
// moving the reader on.
static std::string_view NextText(ByteReader* r, const char* base) {
    const char* start = base + r->Position();
    return {start, r->TextZ().size()};
}

static bool Relocate(TextResource* table, size_t size) {
    auto* base = static_cast<const char*>(table->block);
    ByteReader r(base, size);
    r.Skip(4);
    size_t directory = r.U32();
    r.Skip(4);
    size_t count = r.U32();
    if (!r.Fits(count, ITEM_SIZE)) return false;
    size_t textsAt = HEADER_SIZE + count * ITEM_SIZE;
    for (size_t i = 0; i < count; ++i) {
        r.Seek(HEADER_SIZE + i * ITEM_SIZE);
        // The argument is read from the record the line above went to. With two texts the records
        // end at 16 + 2 * 16 = 48, so an offset of 5 leads to byte 53.
        r.Seek(textsAt + r.U32());
        table->texts.push_back(NextText(&r, base).data());
        if (r.Failed()) return false;
    }

    r.Seek(directory);
    size_t sections = r.U32();
    if (!r.Fits(sections, PAIR_SIZE)) return false;
    // Three readers work side by side: `r` walks the pairs of offset and count, `names` the
    // section names behind them, and `labels` starts anew at each section's first label.
    ByteReader names(base, size);
    names.Seek(directory + 4 + sections * PAIR_SIZE);
    size_t item = 0;
    for (size_t i = 0; i < sections && !r.Failed(); ++i) {
        std::string_view section = NextText(&names, base);
        ByteReader labels(base, size);
        labels.Seek(directory + 4 + r.U32());
        size_t labelCount = r.U32();
        // `item` runs on across the sections: after a section with two labels, label 1 of the next
        // one belongs to text 3.
        for (size_t j = 0; j < labelCount; ++j, ++item) {
            std::string_view label = NextText(&labels, base);
            // Must stand before the lines below, which use `item` as an index. It refuses a
            // directory with more labels than texts.
            if (item >= count || labels.Failed()) return false;
            table->labels.emplace(LabelKey{section, label}, table->texts[item]);   // the first of two wins
            // Added for a repeated label too, so that a position in `names` is also the position
            // of its text in `texts`.
            table->names.push_back(label);
        }
    }
    return !r.Failed() && !names.Failed();
}

TextResource* txt_RelocateResource(void* block, size_t size) {
    auto table = std::make_unique<TextResource>();
    table->block = block;
    // The block already belongs to the table here, so a failure frees it as well and the caller
    // must not do so again.
    if (!Relocate(table.get(), size)) return nullptr;
    // Held by pointer, so that tables already handed out keep their address when the vector grows.
    tables.loaded.push_back(std::move(table));
    return tables.loaded.back().get();
}

TextResource* txt_LoadResourceId(std::string_view name, int group) {
    int size = 0;
    void* block = file_Load(name, &size);
    if (!block) return nullptr;
    mem_SetBlockId(block, group);
    mem_SetTag(block, "TEXTMGR Resource");
    TextResource* table = txt_RelocateResource(block, static_cast<size_t>(size));
    if (!table) log_Problem("%s is damaged: not a string table", std::string(name).c_str());
    return table;
}

TextResource* txt_LoadResource(std::string_view name) { return txt_LoadResourceId(name, -1); }

void txt_FreeResource(TextResource* table) {
    // Cleared before the table goes, or later lookups would read freed memory. A null table
    // matches nothing in the list, which lets txt_LoadOverride call this without an override.
    if (table == tables.overriding) tables.overriding = nullptr;
    std::erase_if(tables.loaded, [table](auto& own) { return own.get() == table; });
}

TextResource* txt_LoadOverride(const char* name) {
    // The old override goes first, so if the new one fails to load there is none at all.
    txt_FreeResource(tables.overriding);
    return tables.overriding = name ? txt_LoadResource(name) : nullptr;
}

static const char* Find(const TextResource* table, const LabelKey& key) {
    if (!table) return nullptr;
    auto found = table->labels.find(key);
    return found == table->labels.end() ? nullptr : found->second;
}

const char* txt_FindLabel(const TextResource* table, std::string_view section, std::string_view label) {
    const char* text = Find(tables.overriding, {section, label});
    return text ? text : Find(table, {section, label});
}

// Goes through the labels in file order, without the hash map, whose keys need a section. A null
// table is passed over by the loop's condition.
const char* txt_FindLabelOnly(const TextResource* table, std::string_view label) {
    for (const TextResource* place : {static_cast<const TextResource*>(tables.overriding), table})
        for (size_t i = 0; place && i < place->names.size(); ++i)
            if (name_Same(place->names[i], label)) return place->texts[i];
    return nullptr;
}

// After the override the tables are asked in the order they were loaded, so the earliest one with
// the label wins.
const char* txt_FindLabelAll(std::string_view section, std::string_view label) {
    const char* text = Find(tables.overriding, {section, label});
    for (size_t i = 0; i < tables.loaded.size() && !text; ++i) text = Find(tables.loaded[i].get(), {section, label});
    return text;
}

// Reads the given table only; the override has no say in lookups by index.
const char* txt_GetEntry(const TextResource* table, int index) {
    return table && index >= 0 && index < txt_GetCount(table) ? table->texts[static_cast<size_t>(index)] : nullptr;
}

int txt_GetCount(const TextResource* table) { return table ? static_cast<int>(table->texts.size()) : 0; }

namespace {
struct Placeholder {
    size_t length = 0;   // 0: none stands here
    char kind = '\0';
    std::string form;   // for an int or a text, without the length marks
};
}   // namespace

// Expects "%" as the first character. What does not end in one of the listed kinds gives a length
// of 0 and stays text, such as "50% done", where a blank follows the sign.
static Placeholder ReadPlaceholder(std::string_view text) {
    size_t at = 1;
    // Takes a run of characters from the set, but no more than `most`. What is left over meets the
    // next step, so "%123d" takes 12, finds 3 where the kind should be and is no placeholder.
    auto take = [&](std::string_view set, size_t most) {
        size_t start = at;
        while (at < text.size() && at - start < most && set.find(text[at]) != set.npos) ++at;
        return text.substr(start, at - start);
    };
    Placeholder found;
    found.form = "%";
    found.form.append(take("-+0#", 4));
    found.form.append(take("0123456789", 2));   // a table must not ask for a text of any length
    // Dropped from the form because the argument is an int: "%ld" has to reach printf as "%d".
    take("lh", 2);
    if (at == text.size() || std::string_view("diuxXsc%").find(text[at]) == text.npos) return {};
    found.kind = text[at];
    found.form += found.kind;
    found.length = at + 1;
    return found;
}

// Keeps kind and argument in step, as printf requires. A number for "%s" is written in decimal
// first; a text for a number's placeholder goes in as it is, without the width, so "%03d" with ab
// gives ab.
static std::string Filled(const Placeholder& place, const TextArg& value) {
    if (place.kind != 's' && value.isNumber) return text_Format(place.form.c_str(), value.number);
    std::string text = value.isNumber ? std::to_string(value.number) : value.text;
    return place.kind == 's' ? text_Format(place.form.c_str(), text.c_str()) : text;
}

// Goes through the format once and never looks at inserted values again, so a "%" or "$A" within
// an argument stays plain text. Only "%" placeholders move `next`: "$B %s" with x and y gives "y
// x".
std::string txt_Fill(std::string_view format, const std::vector<TextArg>& args) {
    std::string out;
    size_t next = 0;
    for (size_t i = 0; i < format.size();) {
        Placeholder place;
        // Means no argument; if it stays so, the character is copied as text.
        size_t arg = args.size();
        if (format[i] == '%') {
            place = ReadPlaceholder(format.substr(i));
            if (place.kind == '%') {
                out += '%';
                i += place.length;
                continue;
            }
            if (place.length > 0) arg = next++;
        } else if (format[i] == '$' && i + 1 < format.size() && format[i + 1] >= 'A' && format[i + 1] <= 'Z') {
            arg = static_cast<size_t>(format[i + 1] - 'A');
            place = {2, 's', "%s"};
        }
        if (arg < args.size()) {
            out += Filled(place, args[arg]);
            i += place.length;
        } else {
            out += format[i++];
        }
    }
    return out;
}

Bytes txt_Build(const std::vector<TextSource>& texts) {
    ByteWriter file, body;
    file.Zeros(12);
    file.U32(static_cast<uint32_t>(texts.size()));
    for (const TextSource& text : texts) {
        // Taken before the text is written, so it is the offset of the text's first character.
        file.U32(static_cast<uint32_t>(body.Position()));
        file.Zeros(12);
        body.TextZ(text.text);
    }
    file.Put(body.Data());
    // The directory starts where the file ends now, which was not known when the header was
    // written.
    file.Patch32(4, static_cast<uint32_t>(file.Position()));

    ByteWriter names, labels;
    std::vector<std::pair<size_t, uint32_t>> sections;   // where the first label stands, how many there are
    for (size_t i = 0; i < texts.size(); ++i) {
        // Only neighbours are compared, and by exact case: a section that returns later gets a
        // second entry in the directory.
        if (i == 0 || texts[i].section != texts[i - 1].section) {
            names.TextZ(texts[i].section);
            sections.emplace_back(labels.Position(), 0);
        }
        labels.TextZ(texts[i].label);
        ++sections.back().second;
    }
    file.U32(static_cast<uint32_t>(sections.size()));
    // Offsets count from directory + 4, so the pairs and the names come before the labels.
    // Sections A and BC give 2 * 8 + 2 + 3 = 21 for the first label.
    size_t labelsAt = sections.size() * PAIR_SIZE + names.Position();
    for (auto& [first, count] : sections) {
        file.U32(static_cast<uint32_t>(labelsAt + first));
        file.U32(count);
    }
    file.Put(names.Data());
    file.Put(labels.Data());
    return file.Release();
}
