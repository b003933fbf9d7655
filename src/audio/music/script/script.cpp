// The script file, and the life of the script that runs. Words have 32 bits.
//
// File     0 "SCR0"   8 scripts   12 the table of their offsets   16 imports   20 their names   24 their slots
// Import   its length in one byte, then its name and a NUL
// Script   8 name (16)   24 bytes of globals   28 bytes of locals   32 code   36 table of cues   40 cues
//          44 default cue   48 table of constants   52 constants   56 debug record   60 arguments   64 event handler
// The offsets of a script count from its own record.
#include "audio/music/script/script.h"
#include "audio/music/script/context.h"
#include "audio/music/script/opcodes.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/memory.h"
#include "core/text/format.h"
#include <algorithm>

MusicContext Music_Context;

static constexpr uint32_t AREA_BYTES_MOST = 65536;   // instructions reach the first 256 of each
static constexpr uint32_t SAVED_WORDS = 32;

static MusicContext& context = Music_Context;
static std::span<const MusicOperation> operations;

void Music_SetOperations(std::span<const MusicOperation> table) { operations = table; }

static ByteReader FileAt(uint64_t offset) {
    ByteReader reader(context.file);
    reader.Seek(offset);
    return reader;
}

ByteReader Music_ReadAt(uint64_t position) { return FileAt(context.script->record + position); }

uint32_t Music_FindCue(uint32_t cue) {
    return cue < context.script->cue_count ? Music_ReadAt(context.script->cue_table + uint64_t{cue} * 4).U32() : 0;
}

static const char* ReadScript(uint32_t offset, MusicScript* s) {
    ByteReader record = FileAt(offset);
    s->record = offset;
    record.Skip(8);
    s->name = record.Text(16);
    for (uint32_t* word : {&s->global_bytes, &s->local_bytes, &s->code, &s->cue_table, &s->cue_count, &s->default_cue,
                           &s->constant_table, &s->constant_count, &s->debug, &s->arguments, &s->handler})
        *word = record.U32();
    if (record.Failed()) return "a script lies outside it";
    if (s->global_bytes > AREA_BYTES_MOST || s->local_bytes > AREA_BYTES_MOST) return "a script's data is too large";
    auto holds = [offset](uint32_t table, uint32_t count) {
        ByteReader words = FileAt(uint64_t{offset} + table);
        return count == 0 || (!words.Failed() && words.Fits(count, 4));
    };
    bool inside = holds(s->cue_table, s->cue_count) && holds(s->constant_table, s->constant_count);
    return inside ? nullptr : "a script's tables lie outside it";
}

static const char* ReadImports(uint32_t count, ByteReader names) {
    for (uint32_t i = 0; i < count; ++i) {
        size_t length = names.U8();
        std::string name = names.Text(std::max<size_t>(length, 1) - 1);
        if (names.Failed() || length == 0) return "its imports are cut off";
        auto found = std::ranges::find(operations, name, &MusicOperation::name);
        context.imports.push_back(found != operations.end() ? &*found : nullptr);
    }
    return nullptr;
}

static const char* ReadFile(std::string_view fileName) {
    if (!file_ReadAll(fileName, &context.file)) return "it is missing";
    ByteReader header(context.file);
    if (header.U32() != MUSIC_SCRIPT_MAGIC) return "it is no music script";
    header.Skip(4);
    uint32_t count = header.U32();
    ByteReader table = FileAt(header.U32());
    uint32_t imports = header.U32(), names = header.U32();
    if (header.Failed() || count == 0 || table.Failed() || !table.Fits(count, 4)) return "it holds no scripts";
    for (uint32_t i = 0; i < count; ++i)
        if (const char* fault = ReadScript(table.U32(), &context.scripts.emplace_back())) return fault;
    return ReadImports(imports, FileAt(names));
}

bool Music_LoadScript(std::string_view fileName) {
    Music_FreeScriptFile();
    context.file_name = text_Printable(fileName);
    const char* fault = ReadFile(fileName);
    if (!fault) return true;
    log_Problem("%s: the music cannot be played: %s", context.file_name.c_str(), fault);
    Music_FreeScriptFile();
    return false;
}

const char* Music_ScriptName(int number) {
    auto index = static_cast<size_t>(number);
    return index < context.scripts.size() ? context.scripts[index].name.c_str() : nullptr;
}

bool Music_StartScript(std::string_view name) {
    Music_FreeScript();
    if (context.scripts.empty()) return false;
    auto found = std::ranges::find(context.scripts, name, &MusicScript::name);
    const MusicScript& script = found != context.scripts.end() ? *found : context.scripts.front();
    size_t bytes = script.global_bytes + script.local_bytes;
    auto* data = static_cast<uint8_t*>(mem_Alloc(bytes, 16, 0, "Script Data Block"));
    if (!data) return false;
    std::fill_n(data, bytes, 0);
    context.script = &script;
    context.data = {data, bytes};
    context.cue = script.default_cue;
    context.position = Music_FindCue(context.cue);
    return true;
}

void Music_FreeScript() {
    mem_Free(context.data.data());
    context.data = {};
    context.script = nullptr;
    context.position = context.cue = context.event = 0;
}

void Music_FreeScriptFile() {
    Music_FreeScript();
    context = {};
}

void Music_PostEvent(int event) {
    if (!context.script) return;
    context.event = static_cast<uint8_t>(event);
    Music_RunScript();
}

int32_t* Music_VarAddress(int number) {
    bool exists = context.script && static_cast<uint32_t>(number) < context.script->global_bytes / 4;
    return exists ? reinterpret_cast<int32_t*>(context.data.data()) + number : nullptr;
}

void Music_SetVar(int number, int32_t value) {
    if (int32_t* word = Music_VarAddress(number)) *word = value;
}

int32_t Music_GetVar(int number) {
    const int32_t* word = Music_VarAddress(number);
    return word ? *word : 0;
}

// 0 its size   4 words that count   8 thirty-two global words   136 position   140 cue
void Music_SaveState(std::span<uint8_t, MUSIC_STATE_BYTES> record) {
    ByteWriter w;
    w.U32(MUSIC_STATE_BYTES);
    w.U32(context.script ? std::min(context.script->global_bytes / 4, SAVED_WORDS) : 0);
    for (int i = 0; i < int{SAVED_WORDS}; ++i) w.I32(Music_GetVar(i));
    w.U32(context.position);
    w.U32(context.cue);
    std::ranges::copy(w.Data(), record.begin());
}

bool Music_RestoreState(std::span<const uint8_t> record) {
    ByteReader r(record);
    uint32_t size = r.U32(), count = r.U32();
    ByteReader words = r.Part(SAVED_WORDS * 4);
    uint32_t position = r.U32(), cue = r.U32();
    if (r.Failed() || size != MUSIC_STATE_BYTES || !context.script) return false;
    ByteReader code = Music_ReadAt(position);
    bool inCode = position != 0 && !code.Failed() && code.Left() > 0;
    if (count > SAVED_WORDS || !inCode || cue >= context.script->cue_count) return false;

    for (int i = 0; i < static_cast<int>(count); ++i) Music_SetVar(i, words.I32());
    context.position = position;
    context.cue = cue;
    return true;
}
