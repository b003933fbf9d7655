#include "input/recording.h"
#include "core/bytes/bytes.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "platform/files/diskfile.h"
#include <algorithm>

// The file, all integers little-endian. Header of 84 bytes:
//   0   40  player name, up to 31 characters and a NUL
//   40  36  mission file name, the same
//   76   4  carry-over flags
//   80   4  GPS icons
// Then records of 20 bytes: command, tick, three values.
static constexpr size_t NAME_WIDTH = 40, MISSION_WIDTH = 36, HEADER_SIZE = 84, MOST_CHARACTERS = 31;
static constexpr int MOST_RECORDINGS = 1000;

static struct {
    std::FILE* file = nullptr;   // the recording
    int32_t lastCommand = 0;

    bool playing = false, ended = false;
    Bytes data;        // the playback
    ByteReader left;   // of it
    ActionRecord next, current;
} rec;

bool rec_IsRecording() { return rec.file; }
bool rec_IsPlaying() { return rec.playing; }
bool rec_HasEnded() { return rec.playing && rec.ended; }

static void Write(const ByteWriter& bytes) {
    if (!rec.file || std::fwrite(bytes.Data().data(), 1, bytes.Position(), rec.file) == bytes.Position()) return;
    log_Problem("The recording could not be written on; it ends here");
    std::fclose(rec.file);
    rec.file = nullptr;
}

void rec_WriteHeader() {
    ByteWriter out;
    out.Text(std::string_view(game_Start.player_name).substr(0, MOST_CHARACTERS), NAME_WIDTH);
    out.Text(std::string_view(game_Start.mission_file).substr(0, MOST_CHARACTERS), MISSION_WIDTH);
    out.U32(game_Start.carry_flags);
    out.I32(game_Start.gps_icons);
    Write(out);
}

void rec_StartRecording() {
    if (rec.file) rec_Close();
    for (int i = 0; i < MOST_RECORDINGS && !rec.file; ++i) {
        std::string name = text_Format("fqrc%03i.rcf", i);
        rec.file = disk_Open(name, "wbx");   // never one that is there
        if (rec.file) log_Info("Recording to %s", name.c_str());
    }
    if (rec.file)
        rec_WriteHeader();
    else
        log_Problem("No recording: no file can be made for it");
    rec.lastCommand = 0;
}

void rec_WriteAction(const ActionRecord& action) {
    if (!rec.file) return;
    ByteWriter out;
    out.I32(action.command);
    out.I32(action.tick);
    for (int32_t value : action.value) out.I32(value);
    rec.lastCommand = action.command;
    Write(out);
}

static void ReadNext() {
    ByteReader& in = rec.left;
    rec.next = {in.I32(), in.I32(), {in.I32(), in.I32(), in.I32()}};
    rec.ended = in.Failed();
}

void rec_ReadHeader(std::string_view name) {
    rec.playing = false;
    Bytes data;
    file_ReadDiskAll(name, &data);
    ByteReader in(data);
    std::string player = in.Text(NAME_WIDTH), mission = in.Text(MISSION_WIDTH);
    uint32_t carryFlags = in.U32();
    int32_t gpsIcons = in.I32();
    if (in.Failed() || !file_IsBareName(mission)) {
        log_Problem("%s is no recording that can be played", std::string(name).c_str());
        return;
    }
    game_Start.player_name = player.substr(0, MOST_CHARACTERS);
    game_Start.mission_file = mission.substr(0, MOST_CHARACTERS);
    game_Start.carry_flags = carryFlags;
    game_Start.gps_icons = gpsIcons;
    game_Options.gps_icons = gpsIcons != 0;
    rec.data = std::move(data);
    rec.left = ByteReader(rec.data);
    rec.left.Skip(HEADER_SIZE);
    rec.playing = true;
    ReadNext();
}

void rec_StartPlayback(std::string_view name) { rec_ReadHeader(name); }

const ActionRecord* rec_NextDue(int32_t tick) {
    if (!rec.playing || rec.ended || rec.next.tick > tick) return nullptr;
    rec.current = rec.next;
    ReadNext();
    return &rec.current;
}

void rec_Close() {
    // The program was closed in the middle of the mission: played back, it ends with the same tick.
    if (rec.file && rec.lastCommand != ACTION_LEAVE)
        rec_WriteAction({ACTION_LEAVE, std::max(game_TickCount - 1, 0), {}});
    if (rec.file && std::fclose(rec.file) != 0) log_Problem("The recording could not be written whole");
    rec.file = nullptr;
    rec.playing = false;
    rec.data = {};
}
