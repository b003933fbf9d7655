#include "world/objects/avatars.h"
#include "core/bytes/scramble.h"
#include "core/log/log.h"
#include "core/text/ascii.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "world/models/models.h"
#include "world/objects/classes/ctrlreg.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include <cstdlib>

// The grammar of "Avatars.def". Rows, entries and combinations are numbered in the order in which they stand, and the
// numbers make the codes that profiles store: add new ones at the end.
//
//     nation "AV_GREEN" 0              ; a row: name (a key of the "Avatars" texts) and side
//     division "AV_INFANTRY"           ; an entry of it
//     combo "AV_MILLER" "AV_WOODLAND" soldier.3di head1.3di     ; two names, body, head
//     voice 1 2                        ; its voice group and the default voice in it
//     camo 0 1 0                       ; texture frames of the body; headcamo likewise
//     female
//     disabled                         ; players cannot choose the row or entry that it follows

AvatarTable avatar_Table;

void ComboObj::SetCamoRegisters() const {
    static const int first = ctrlreg_FindByName("TEX_CAMO1");
    for (int i = 0; i < 3; ++i) ctrlreg_Set(first + i, camo[i]);
}
void ComboObj::SetCamoRegistersAlt() const {
    static const int first = ctrlreg_FindByName("TEX_CAMO1");
    for (int i = 0; i < 3; ++i) ctrlreg_Set(first + i, camo_alt[i]);
}

void ComboObj::SetRegistersOf(const PersonDcb& person) {
    static const ComboObj NONE;
    (person.combo ? *person.combo : NONE).SetCamoRegisters();
}

struct AvatarReader {
    AvatarRow* rows;
    std::string_view fileName;
    int row = -1, entry = -1;

    int ParseLine(const AsciiLine* line, int number) {
        if (!line) return 0;
        auto is = [&](const char* keyword) { return name_Same(line->token[0], keyword); };
        auto integer = [&](size_t i) { return std::atoi(line->token[i]); };
        AvatarEntry* in = entry >= 0 ? &rows[row].entries[entry] : nullptr;
        ComboObj* combo = in && !in->combos.empty() ? &in->combos.back() : nullptr;

        if (is("nation") && row + 1 < AVATAR_ROWS) {
            rows[++row] = {line->token[1], integer(2), true, {}};
            entry = -1;
        } else if (is("division") && row >= 0 && entry + 1 < AVATAR_ENTRIES) {
            rows[row].entries[++entry] = {line->token[1], true, {}};
        } else if (is("combo") && in && in->combos.size() < AVATAR_COMBOS) {
            in->combos.push_back({line->token[1], line->token[2], line->token[3], line->token[4]});
        } else if (is("disabled") && row >= 0) {
            (in ? in->enabled : rows[row].enabled) = false;
        } else if (is("voice") && combo) {
            combo->key = static_cast<uint8_t>(integer(1));
            combo->voice = static_cast<uint8_t>(integer(2));
        } else if (is("female") && combo) {
            combo->female = true;
        } else if ((is("camo") || is("headcamo")) && combo) {
            int32_t* frames = is("camo") ? combo->camo : combo->camo_alt;
            for (size_t i = 0; i < 3; ++i) frames[i] = integer(i + 1);
        } else {
            log_Problem("%.*s:%i: \"%s\" does not belong here, or is one too many", static_cast<int>(fileName.size()),
                        fileName.data(), number, text_Printable(line->token[0]).c_str());
        }
        return 0;
    }
};

void AvatarTable::Clear() {
    for (AvatarRow& row : rows_) row = {};
}

void AvatarTable::Parse(std::string_view text, std::string_view fileName) {
    Clear();
    AvatarReader reader{rows_, fileName};
    ascii_ParseText(text, [&](const AsciiLine* line, int number) { return reader.ParseLine(line, number); });
}

bool AvatarTable::Load(std::string_view fileName) {
    bool first = true;
    AvatarReader reader{rows_, fileName};
    return ParseASCIIFile(
               fileName,
               [&](const AsciiLine* line, int number) {
                   if (first) Clear();
                   first = false;
                   return reader.ParseLine(line, number);
               },
               KEY_DEFINITIONS) == 0;
}

Bytes AvatarTable::Write() const {
    std::string out;
    for (const AvatarRow& row : rows_) {
        if (row.name.empty()) continue;
        out += text_Format("nation \"%s\" %i\r\n%s", row.name.c_str(), row.side, row.enabled ? "" : "disabled\r\n");
        for (const AvatarEntry& entry : row.entries) {
            if (entry.name.empty()) continue;
            out += text_Format("division \"%s\"\r\n%s", entry.name.c_str(), entry.enabled ? "" : "disabled\r\n");
            for (const ComboObj& c : entry.combos) {
                out += text_Format("combo \"%s\" \"%s\" \"%s\" \"%s\"\r\n", c.name1.c_str(), c.name2.c_str(),
                                   c.body_name.c_str(), c.head_name.c_str());
                out += text_Format("voice %i %i\r\ncamo %i %i %i\r\nheadcamo %i %i %i\r\n%s", c.key, c.voice, c.camo[0],
                                   c.camo[1], c.camo[2], c.camo_alt[0], c.camo_alt[1], c.camo_alt[2],
                                   c.female ? "female\r\n" : "");
            }
        }
    }
    return {out.begin(), out.end()};
}

const AvatarRow* AvatarTable::GetDivision(int row) const {
    return row >= 0 && row < AVATAR_ROWS && !rows_[row].name.empty() ? &rows_[row] : nullptr;
}
const char* AvatarTable::GetDivisionName(int row) const {
    const AvatarRow* r = GetDivision(row);
    return r ? r->name.c_str() : nullptr;
}
bool AvatarTable::IsDivisionEnabled(int row) const {
    const AvatarRow* r = GetDivision(row);
    return r && r->enabled;
}

static const AvatarEntry* GetEntry(const AvatarRow* row, int entry) {
    return row && entry >= 0 && entry < AVATAR_ENTRIES && !row->entries[entry].name.empty() ? &row->entries[entry]
                                                                                            : nullptr;
}
const char* AvatarTable::GetEntryName(int row, int entry) const {
    const AvatarEntry* e = GetEntry(GetDivision(row), entry);
    return e ? e->name.c_str() : nullptr;
}
bool AvatarTable::IsEntryEnabled(int row, int entry) const {
    const AvatarEntry* e = GetEntry(GetDivision(row), entry);
    return e && e->enabled;
}

static uint16_t MakeCode(int row, int entry, size_t place) {
    return static_cast<uint16_t>(1 + (row * AVATAR_ENTRIES + entry) * AVATAR_COMBOS + static_cast<int>(place));
}

std::vector<uint16_t> AvatarTable::ListCombos(int row, int entry) const {
    std::vector<uint16_t> codes;
    if (const AvatarEntry* e = GetEntry(GetDivision(row), entry))
        for (size_t i = 0; i < e->combos.size(); ++i) codes.push_back(MakeCode(row, entry, i));
    return codes;
}

ComboObj* AvatarTable::FindByKey(uint16_t code) {
    int place = (code - 1) % AVATAR_COMBOS, entry = (code - 1) / AVATAR_COMBOS;
    if (code == 0 || entry >= AVATAR_ROWS * AVATAR_ENTRIES) return nullptr;
    auto& combos = rows_[entry / AVATAR_ENTRIES].entries[entry % AVATAR_ENTRIES].combos;
    return static_cast<size_t>(place) < combos.size() ? &combos[static_cast<size_t>(place)] : nullptr;
}

static const ComboObj* Find(const AvatarTable* table, uint16_t code) {
    return const_cast<AvatarTable*>(table)->FindByKey(code);
}
bool AvatarTable::IsValidCode(uint16_t code) const { return Find(this, code) != nullptr; }

uint16_t AvatarTable::GetDefault(int team) const {
    for (int row = 0; row < AVATAR_ROWS; ++row) {
        if (!GetDivision(row) || (rows_[row].side == 0) != (team == 1)) continue;
        for (int entry = 0; entry < AVATAR_ENTRIES; ++entry)
            if (!rows_[row].entries[entry].combos.empty()) return MakeCode(row, entry, 0);
    }
    return 0;
}

const char* AvatarTable::GetComboName1(uint16_t code) const {
    const ComboObj* combo = Find(this, code);
    return combo ? combo->name1.c_str() : "";
}
const char* AvatarTable::GetComboName2(uint16_t code) const {
    const ComboObj* combo = Find(this, code);
    return combo ? combo->name2.c_str() : "";
}
int AvatarTable::GetComboKey(uint16_t code) const {
    const ComboObj* combo = Find(this, code);
    return combo ? combo->key : 0;
}
int AvatarTable::GetComboFlags(uint16_t code) const {
    const ComboObj* combo = Find(this, code);
    return combo ? combo->voice : 1;
}

bool AvatarTable::LoadComboModels(uint16_t code) {
    ComboObj* combo = FindByKey(code);
    if (!combo) return false;
    bool loaded = false;
    auto load = [&](GpmModel** model, const std::string& name) {
        if (*model || name.empty()) return;
        *model = modelgpm_GetModel(name);
        loaded = loaded || *model;
    };
    load(&combo->body, combo->body_name);
    load(&combo->head, combo->head_name);
    return loaded;
}

void AvatarTable::BindObject(PersonDcb* person, uint16_t code) {
    if (!IsValidCode(code)) code = GetDefault(person->team);
    LoadComboModels(code);
    person->avatar = code;
    person->combo = FindByKey(code);
    if (person->combo && person->combo->body) person->model = person->combo->body;
    dcb_TakeFace(person);
}

void AvatarTable::ClearBindings() {
    for (AvatarRow& row : rows_)
        for (AvatarEntry& entry : row.entries)
            for (ComboObj& combo : entry.combos) combo.body = combo.head = nullptr;
}
