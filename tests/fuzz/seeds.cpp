#include "fuzz/seeds.h"
#include "combat/rules/score/scoretable.h"
#include "core/files/files.h"
#include "core/files/pff.h"
#include "core/text/keyvalue.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/input/recording.h"
#include "platform/gpu/gpu_pixels.h"
#include "support/places.h"
#include "vexa/service/statement.h"
#include "world/terrain/data/tiledata.h"
#include <filesystem>
#include <zlib.h>

static Bytes TakeFile(const char* path) {
    Bytes bytes;
    file_ReadDiskAll(path, &bytes);
    std::filesystem::remove(path);
    return bytes;
}

Bytes seed_Archive() { return pff_Build({{"a.txt", seed_Text("one")}, {"b.txt", seed_Text("two")}}); }

Bytes seed_KeyValues() {
    KvRecord record{"game", "category", "name", 7};
    return seed_Text(kv_Write({1, 1, &record}));
}

Bytes seed_KeyList() { return seed_Text("walk_forward W CTRL-ARROWUP\r\n"); }

Bytes seed_Recording() {
    game_Start.missionFile = "island.bms";
    rec_StartRecording();
    rec_WriteAction({.command = ACTION_FORWARD, .tick = 3});
    rec_Close();
    return TakeFile("fqrc000.rcf");
}

Bytes seed_Scores() {
    score_Create();   // writes the defaults
    score_Free();
    return TakeFile("score.ini");
}

Bytes seed_Picture(int fileKind) { return gpu_WritePicture(gpu_NewPixels(FMT_A8R8G8B8, 8, 4), fileKind); }

Bytes seed_PackedMission(std::string_view text) {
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
    bank.resize(std::min<size_t>(bank.size(), 20000));
    return bank;
}

Bytes seed_Statement() {
    VexaStatement document;
    VexaStatementObject* object = VexaStatementObject::Create(&document, nullptr, "A");
    VexaStatementParam::Create(&document, VexaStatementObject::Create(&document, object, "B"), "key", "value");
    VexaBuf buffer;
    document.Encode(&buffer);
    return {buffer.Used().begin(), buffer.Used().end()};
}

Bytes seed_TilePiece() {
    polytrn_LoadTileData("tarn.til");
    ByteWriter piece;
    int cursor = 0;
    polytrn_WriteTileDataPiece(&piece, 400, &cursor);
    return piece.Release();
}
