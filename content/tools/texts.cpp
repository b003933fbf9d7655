// String tables and scrambled texts.
#include "core/bytes/scramble.h"
#include "core/text/cfg.h"
#include "core/text/textres.h"
#include "maker.h"
#include <algorithm>
#include <set>

// A word up to the next blank, or a quoted one; `rest` is moved past it and the blanks behind it.
static std::string TakeWord(std::string_view* rest) {
    bool quoted = rest->starts_with('"');
    size_t end = quoted ? rest->find('"', 1) : rest->find_first_of(" \t");
    std::string word(rest->substr(quoted ? 1 : 0, quoted && end != rest->npos ? end - 1 : end));
    rest->remove_prefix(end == rest->npos ? rest->size() : end + (quoted ? 1 : 0));
    rest->remove_prefix(std::min(rest->size(), rest->find_first_not_of(" \t")));
    return word;
}

static std::string Unescape(std::string_view text) {
    if (text.size() >= 2 && text.front() == '"' && text.back() == '"') text = text.substr(1, text.size() - 2);
    std::string out;
    for (size_t i = 0; i < text.size(); ++i) {
        char c = text[i];
        if (c == '\\' && ++i < text.size()) c = text[i] == 'n' ? '\n' : text[i] == 't' ? '\t' : text[i];
        out += c;
    }
    return out;
}

// text/gametext.txt becomes gametext.bin. "[Section]" lines, each followed by lines of a label and its text:
//     LABEL      The rest of the line, with \n for a new line
//     "My Label" "  Quotes keep blanks at a text's ends, and in a label."
// Lines that begin with ";" are comments. What stands below "[Section @NAME OTHER]" is only for these tables.
void make_StringTable(const MakeSource& source, MakeContent* content) {
    make_StringTable(source, content, source.Stem());
}

void make_StringTable(const MakeSource& source, MakeContent* content, const std::string& name) {
    std::vector<TextSource> texts;
    std::set<std::string> seen;
    std::string section;
    bool skips = false;
    int number = 0;
    for (const std::string& line : make_ReadLines(source)) {
        ++number;
        std::string_view rest = line;
        rest.remove_prefix(std::min(rest.size(), rest.find_first_not_of(" \t")));
        rest = rest.substr(0, rest.find_last_not_of(" \t") + 1);
        if (rest.empty() || rest[0] == ';') continue;
        if (rest[0] == '[') {
            section = rest.substr(1, rest.find(']') - 1);
            if (rest.back() != ']' || section.empty()) make_Fail(source, number, "a section is written [Name]");
            size_t at = section.find(" @");
            skips = at != section.npos && (" " + section.substr(at + 2) + " ").find(" " + name + " ") == section.npos;
            section.resize(std::min(at, section.size()));
            if (!skips && !seen.insert("[" + section).second)
                make_Fail(source, number, "section %s stands twice", section.c_str());
            continue;
        }
        if (section.empty()) make_Fail(source, number, "a text stands before the first [Section]");
        if (skips) continue;
        std::string label = TakeWord(&rest);
        if (!seen.insert(section + "]" + label).second) make_Fail(source, number, "%s stands twice", label.c_str());
        texts.push_back({section, label, Unescape(rest)});
    }
    content->Add(source, name + ".bin", txt_Build(texts));
}

// Effects are only accepted scrambled.
void make_Effect(const MakeSource& source, MakeContent* content) {
    Bytes text = make_WindowsText(make_ReadLines(source));
    asc_Scramble(text.data(), text.size(), KEY_EFFECTS);
    text.insert(text.begin(), SCRAMBLED_MARK.begin(), SCRAMBLED_MARK.end());
    content->Add(source, source.file.filename().string(), std::move(text));
}

// Compiled, so that a line that the game could not read is found here.
void make_Config(const MakeSource& source, MakeContent* content) {
    Bytes text = make_Read(source);
    CfgRecord record;
    if (!cfg_Parse({reinterpret_cast<const char*>(text.data()), text.size()}, &record))
        make_Fail(source, 0, "a line stands before the first [LABEL]");
    content->Add(source, source.file.filename().string(), cfg_Compile(record));
}
