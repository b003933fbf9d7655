// The fuzzer's table: one row for each reader of bytes from outside. `./check fuzz` feeds the rows with libFuzzer;
// the tests give every row its seeds, so that no row goes stale.
#pragma once
#include "core/files/pff.h"
#include <functional>
#include <span>
#include <string>
#include <vector>

class PlayedGame;

struct FuzzInput {
    const Bytes& bytes;
    const std::string& file;   // the same bytes, where the file layer finds them first
    std::string_view Text() const { return {reinterpret_cast<const char*>(bytes.data()), bytes.size()}; }
};

struct FuzzRow {
    const char* name;
    const char* files;                      // the starter content's files that it reads, "*.pcx"; they are its seeds
    bool (*read)(const FuzzInput& input);   // reads, and uses what it has read; true: it was accepted
    Bytes (*seed)() = nullptr;              // where the content has no such file
    int seconds = 30;                       // a longer run is a finding, even on a busy machine
    Bytes (*piece)(uint32_t number) = nullptr;   // of a long seed, for the fuzzer; empty: there are no more
};
std::span<const FuzzRow> fuzz_Rows();

void fuzz_SetUp();   // in an empty current folder
std::vector<PffFile> fuzz_Seeds(const FuzzRow& row);
bool fuzz_Run(const FuzzRow& row, const Bytes& bytes);
void fuzz_WriteFile(const std::string& name, const Bytes& bytes);

// For rows that play a whole game: its end closes what the other rows need, and this opens it again.
bool fuzz_WithGame(const std::function<bool()>& play);

// A running mission: `prepare` is the same for every input, `play` takes the input.
using FuzzPlay = std::function<bool(PlayedGame& game)>;
bool fuzz_InGame(const std::string& mission, const FuzzPlay& play, const FuzzPlay& prepare = {});

// For the fuzzer, which calls the first once and the second before each input.
void fuzz_KeepGames(const FuzzRow& chosen, std::span<uint8_t> coverage, void (*onBegin)());
void fuzz_ShareInput(const Bytes& bytes);

// The rows that need more than a line.
bool fuzz_Conversation(const FuzzInput& input);
bool fuzz_GatewayReply(const FuzzInput& input);
bool fuzz_LobbyStatements(const FuzzInput& input);
Bytes fuzz_LobbyStatementsSeed();
bool fuzz_MenuPage(const FuzzInput& input);
Bytes fuzz_MenuPageSeed();
bool fuzz_MenuStyle(const FuzzInput& input);
bool fuzz_OnlinePage(const FuzzInput& input);
Bytes fuzz_OnlinePageSeed();
bool fuzz_GameList(const FuzzInput& input);
Bytes fuzz_GameListSeed();
bool fuzz_Video(const FuzzInput& input);
bool fuzz_MenuTemplate(const FuzzInput& input);
Bytes fuzz_MenuTemplateSeed();
bool fuzz_WebAnswer(const FuzzInput& input);
bool fuzz_CookieFile(const FuzzInput& input);
Bytes fuzz_CookieFileSeed();
bool fuzz_CacheIndex(const FuzzInput& input);
bool fuzz_Texture(const FuzzInput& input);
bool fuzz_TextureMaps(const FuzzInput& input);
Bytes fuzz_TextureMapsSeed();
bool fuzz_Requests(const FuzzInput& input);
bool fuzz_Messages(const FuzzInput& input);
Bytes fuzz_HandlerSeed(uint32_t dice);
Bytes fuzz_HandlerPiece(uint32_t number);
bool fuzz_WorldTables(const FuzzInput& input);
Bytes fuzz_WorldTablesSeed();
bool fuzz_AdminCommands(const FuzzInput& input);
Bytes fuzz_AdminCommandsSeed();
bool fuzz_AdminFrames(const FuzzInput& input);
Bytes fuzz_AdminFramesSeed();
bool fuzz_ScriptFile(const FuzzInput& input);
bool fuzz_Scripts(const FuzzInput& input);
Bytes fuzz_ScriptsSeed(uint32_t dice);
Bytes fuzz_ScriptsPiece(uint32_t number);
bool fuzz_VehicleState(const FuzzInput& input);
bool fuzz_SavedVehicle(const FuzzInput& input);
bool fuzz_SavedGame(const FuzzInput& input);
Bytes fuzz_SavedGameSeed(uint32_t dice);
bool fuzz_PlaySpoiltMission(const FuzzInput& input);
Bytes fuzz_SpoiltMissionSeed();
