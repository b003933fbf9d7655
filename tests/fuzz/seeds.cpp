/*
 * Makes small inputs that the readers should accept, to start the fuzzer from. Where the game has
 * a writer for a format, the seed comes from that writer, so it follows the format when that
 * changes; other seeds are spelled out by hand or read from the content. Writers that know only
 * files leave theirs in the working directory, from where it is read back and deleted. Some seeds
 * load scripts, tiles or settings into the game's global state on the way.
 */
#include "fuzz/seeds.h"
#include "audio/music/script/script.h"
#include "combat/rules/score/scoretable.h"
#include "core/files/files.h"
#include "core/files/pff.h"
#include "core/text/cfg.h"
#include "core/text/keyvalue.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "gfx/image/image.h"
#include "input/recording.h"
#include "platform/gpu/gpu_pixels.h"
#include "support/places.h"
#include "vehicles/ai/netstate.h"
#include "vexa/service/statement.h"
#include "world/env/environment.h"
#include "world/terrain/data/tiledata.h"
#include <filesystem>
#include <zlib.h>

// Deletes the file after reading, so that no later reader or seed comes across it.
static Bytes TakeFile(const char* path) {
    Bytes bytes;
    file_ReadDiskAll(path, &bytes);
    std::filesystem::remove(path);
    return bytes;
}

Bytes seed_Content(const char* name) {
    Bytes bytes;
    file_ReadAll(name, &bytes);
    return bytes;
}

Bytes seed_Archive() { return pff_Build({{"a.txt", seed_Text("one")}, {"b.txt", seed_Text("two")}}); }

Bytes seed_CompiledSections() {
    CfgRecord record;
    cfg_Parse("[ONE]\nname 1, \"two words\"\n[TWO]\nother 2.5\n", &record);
    return cfg_Compile(record);
}

Bytes seed_CommandLine() {
    ByteWriter line;
    for (const char* word : {"/w", "/HOST", "a.txt", "/POSTPORTNUMBER", "80", "/UDPSKYHARBOR", "a:1"}) line.TextZ(word);
    return line.Release();
}

Bytes seed_KeyValues() {
    KvRecord record{"game", "category", "name", 7};
    return seed_Text(kv_Write({1, 1, &record}));
}

Bytes seed_KeyList() { return seed_Text("walk_forward W CTRL-ARROWUP\r\n"); }

Bytes seed_Recording() {
    game_Start.mission_file = "island.bms";
    rec_StartRecording();
    rec_WriteAction({.command = ACTION_FORWARD, .tick = 3});
    // Closed before it is read back, or the last of the recording might not be on disk yet.
    rec_Close();
    return TakeFile("fqrc000.rcf");
}

Bytes seed_Scores() {
    score_Create();   // writes the defaults
    score_Free();
    return TakeFile("score.ini");
}

Bytes seed_Picture(int fileKind) { return gpu_WritePicture(gpu_NewPixels(FMT_A8R8G8B8, 8, 4), fileKind); }

Bytes seed_PalettePicture() {
    GImageRecord8 image;
    AllocImage8(&image, 8, 4);
    ExportPCX8(image, "seed.pcx");
    return TakeFile("seed.pcx");
}

Bytes seed_SavedEnvironment() {
    ByteWriter save;
    env_CaptureState(&save);
    return save.Release();
}

Bytes seed_SavedMusic() {
    std::array<uint8_t, MUSIC_STATE_BYTES> record;
    Music_LoadScript("GAMEMUS.BIN");
    // The state is that of a running script, so it is saved between the start and the two calls
    // that free the script and then its file.
    Music_StartScript("music");
    Music_SaveState(record);
    Music_FreeScript();
    Music_FreeScriptFile();
    return {record.begin(), record.end()};
}

Bytes seed_Reverb() { return seed_Text("title\r\n; why\r\n200, 0C8H\r\n180\r\n16, -24\r\n128\r\n32, 32\r\n<\r\n"); }

Bytes seed_PackedMission(std::string_view text) {
    // compressBound gives the most that zlib can need for this text. compress then sets the length
    // to what it really used, and only that much goes into the file, behind a head of 12 bytes:
    // the tag, the size of the unpacked text and the flags.
    Bytes packed(compressBound(text.size()));
    uLongf length = packed.size();
    compress(packed.data(), &length, reinterpret_cast<const Bytef*>(text.data()), text.size());
    ByteWriter file;
    file.Put("0ZPN", 4);
    file.U32(static_cast<uint32_t>(text.size()));
    file.U32(0);   // map flags
    file.Put(packed.data(), length);
    return file.Release();
}

// The table and the first blocks of the game's music, which lies beside the archive.
Bytes seed_MusicBank() {
    Bytes bank;
    file_ReadDiskAll(test_BuildPath("content/GAMEMUS.SBF"), &bank);
    // Cuts only: a shorter bank keeps its size instead of growing zeros.
    bank.resize(std::min<size_t>(bank.size(), 20000));
    return bank;
}

Bytes seed_Statement() {
    VexaStatement document;
    // An object within an object, and the parameter in the inner one, so that the seed has nesting
    // for the reader to follow. The bytes are copied out because the buffer ends with the
    // function.
    VexaStatementObject* object = VexaStatementObject::Create(&document, nullptr, "A");
    VexaStatementParam::Create(&document, VexaStatementObject::Create(&document, object, "B"), "key", "value");
    VexaBuf buffer;
    document.Encode(&buffer);
    return {buffer.Used().begin(), buffer.Used().end()};
}

Bytes seed_TilePiece() {
    polytrn_LoadTileData("tarn.til");
    ByteWriter piece;
    // A cursor of 0 asks for the piece from the start of the tile data, which must be loaded
    // before.
    int cursor = 0;
    polytrn_WriteTileDataPiece(&piece, 400, &cursor);
    return piece.Release();
}

Bytes seed_SavedVehicle() {
    Bytes block(AI_SAVE_SIZE);
    block[28] = 16;   // ticks between two thoughts
    return block;
}
