// What the files of this folder share: the loaded script file and the script that runs.
// A position is an offset from the script's record.
#pragma once
#include "audio/music/script/script.h"
#include "core/bytes/bytes.h"

struct MusicScript {
    std::string name;
    uint32_t record = 0;   // from the start of the file
    uint32_t global_bytes = 0, local_bytes = 0;
    uint32_t arguments = 0;   // within the locals
    uint32_t code = 0;
    uint32_t handler = 0, debug = 0;   // 0: none
    uint32_t cue_table = 0, cue_count = 0, default_cue = 0;
    uint32_t constant_table = 0, constant_count = 0;
};

struct MusicContext {
    std::string file_name;
    Bytes file;
    std::vector<MusicScript> scripts;
    std::vector<const MusicOperation*> imports;   // null: there is none of that name

    const MusicScript* script = nullptr;   // null: none runs
    std::span<uint8_t> data;               // its globals, then its locals
    uint32_t position = 0, cue = 0;
    uint8_t event = 0;   // waits for the next step
};
extern MusicContext Music_Context;

// The running script's file from a position on; a failed reader when that lies outside.
ByteReader Music_ReadAt(uint64_t position);
uint32_t Music_FindCue(uint32_t cue);   // its position; 0: there is none

void Music_DebugStep(uint32_t position);   // before every instruction; does nothing while the debugger is closed
