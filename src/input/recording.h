// Recorded input: the commands of a single-player mission, tick by tick, and the session values that they need.
// The switch "/RECORD" writes "fqrc000.rcf" and so on, "/PLAYBACK name" plays one in place of the player.
#pragma once
#include <cstdint>
#include <string_view>

struct ActionRecord {
    int32_t command = 0;   // with REVERSED when the other way was meant
    int32_t tick = 0;      // of the mission
    int32_t value[3] = {};
    static constexpr int32_t REVERSED = 0x10000;
};

void rec_StartRecording();   // under the first free name; none when there is no free one
void rec_StartPlayback(std::string_view name);
void rec_Close();   // both; a recording ends with the player's leaving
bool rec_IsRecording();
bool rec_IsPlaying();
bool rec_HasEnded();   // nothing is left to play

void rec_WriteAction(const ActionRecord& action);
const ActionRecord* rec_NextDue(int32_t tick);   // taken out; null: none is due yet

// The file's header: what the mission has to start with. Reading restores it into game_Start.
void rec_WriteHeader();
void rec_ReadHeader(std::string_view name);
