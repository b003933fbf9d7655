// "score.ini": the score table as text that hosts edit.
//
//   VERSION 36                  the last such line counts; with another number the file is not read
//   EXP_FANFARE low high        both 1 to 255, the first below the second
//   GAMETYPE "TDM"              what follows is about this one
//   FIELD "NUMDEATHS" 1         a column; the first after GAMETYPE takes the place of all that the type had
//   VAR "ENEMYKILL" 5           a point value
//
// A line with a slash as its first or second character is a comment. Words are compared in any case, and what is not
// understood is passed over.
#include "combat/rules/score/scoretable.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include <cctype>
#include <cstdlib>

static constexpr int VERSION = 36;
static constexpr size_t LINE_MOST = 2047;   // characters

// Writing

static std::string DescribeRecord(const GameTypeRules& record) {
    std::string text = "\r\n\r\nGAMETYPE \"" + std::string(record.name) + "\"\r\n\r\n";
    for (ScoreColumn column : record.fields)
        text += text_Format("FIELD \"%s\" %d\r\n", score_GetFieldName(column.id), column.shown);
    text += "\r\n";
    for (int id = 0; id < VAR_UNNAMED; ++id)
        text += text_Format("VAR \"%s\" %d\r\n", score_GetVarName(id), record.vars[static_cast<size_t>(id)]);
    return text;
}

int score_Write(const ScoreTable* table, std::string_view fileName) {
    std::string text = "//---------------------------------------------------\r\n"
                       "// Quillmark Score INI file\r\n"
                       "//---------------------------------------------------\r\n\r\n";
    text +=
        text_Format("VERSION %d\r\n\r\nEXP_FANFARE %d %d\r\n\r\n", VERSION, table->fanfare_low, table->fanfare_high);
    for (int id = FIELD_SUICIDES; id < SCORE_FIELDS; ++id)
        text += text_Format("// FIELD \"%s\"\r\n", score_GetFieldName(id));
    text += "\r\n";
    for (int index = 0; index < SCORE_RECORDS; ++index) text += DescribeRecord(*score_GetRecord(table, index));
    return !fileName.empty() && file_Replace(fileName, text) ? 0 : -1;
}

// Reading

using Words = std::vector<std::string>;

static Words SplitLine(std::string_view line) {
    Words words;
    if (line.substr(0, 2).find('/') != std::string_view::npos) return words;
    bool quoted = false, inWord = false;
    for (char c : line) {
        bool parts = !quoted && std::isspace(static_cast<unsigned char>(c));
        if (!parts && !inWord) words.emplace_back();
        inWord = !parts;
        if (c == '"')
            quoted = !quoted;
        else if (inWord)
            words.back() += c;
    }
    return words;
}

static std::vector<Words> SplitLines(std::string_view text) {
    std::vector<Words> lines;
    while (!text.empty()) {
        size_t end = std::min(text.find_first_of("\r\n"), text.size());
        Words words = SplitLine(text.substr(0, std::min(end, LINE_MOST)));
        if (words.size() >= 2) lines.push_back(std::move(words));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return lines;
}

static int Number(const std::string& word) { return static_cast<int>(std::strtoll(word.c_str(), nullptr, 10)); }

// -1: no such name.
static int FindName(const std::string& name, const char* (*nameOf)(int), int count) {
    for (int id = 0; id < count && !name.empty(); ++id)
        if (name_Same(nameOf(id), name)) return id;
    return -1;
}

static void ReadFanfare(ScoreTable* table, const Words& words) {
    auto low = static_cast<uint8_t>(Number(words[1])), high = static_cast<uint8_t>(Number(words[2]));
    if (low && low < high) score_SetFanfare(table, low, high);
}

static void ReadLines(ScoreTable* table, const std::vector<Words>& lines) {
    GameTypeRules* record = nullptr;
    bool firstField = false;
    for (const Words& words : lines) {
        if (name_Same(words[0], "GAMETYPE")) {
            record = score_FindGameType(table, words[1]);
            firstField = true;
        }
        if (words.size() < 3) continue;
        if (name_Same(words[0], "EXP_FANFARE")) ReadFanfare(table, words);
        if (!record) continue;
        if (name_Same(words[0], "FIELD")) {
            int id = FindName(words[1], score_GetFieldName, SCORE_FIELDS);
            if (id < 0) continue;
            if (firstField) record->fields.clear();
            firstField = false;
            score_AddField(record, id, Number(words[2]));
        } else if (name_Same(words[0], "VAR")) {
            int id = FindName(words[1], score_GetVarName, SCORE_VARS);
            if (id >= 0) record->vars[static_cast<size_t>(id)] = Number(words[2]);
        }
    }
}

// The old file is replaced only once its copy is safe.
static void SetAside(const ScoreTable* table, const std::string& fileName, const Bytes& data, int version) {
    std::string kept = fileName + ".damaged";
    bool saved = file_Replace(kept, data);
    if (saved) score_Write(table, fileName);
    log_Problem("%s has version %d, not %d: the defaults hold%s%s", fileName.c_str(), version, VERSION,
                saved ? ", the old file is now " : "", saved ? kept.c_str() : "");
}

void score_Read(ScoreTable* table, std::string_view fileName) {
    Bytes data;
    if (!file_ReadDiskAll(fileName, &data)) return;
    std::vector<Words> lines = SplitLines({reinterpret_cast<const char*>(data.data()), data.size()});
    int version = 0;
    for (const Words& words : lines)
        if (name_Same(words[0], "VERSION")) version = Number(words[1]);
    if (version == VERSION)
        ReadLines(table, lines);
    else
        SetAside(table, std::string(fileName), data, version);
}
