#include "missions/history.h"
#include "core/bytes/bytes.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/role.h"
#include "platform/files/diskfile.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/pools.h"
#include <algorithm>
#include <charconv>
#include <cstdio>
#include <vector>

// A run of records, little-endian. Each begins with
//   0   4  tag: its letters stand backwards in the file
//   4   2  length, with these eight bytes
//   6   2  0
// and goes on, by its tag, with
//   BEGN   8 version, 2      12 mission file, 16 with its NUL
//   FBEG   8 frame: the mission's tick / 8
//   PDAT   8 id    12 -y    16 z    20 x    24 heading    28 roll    32 pitch    36 DcbFlag
//          40 2 bytes: 1 in a seat or at a gun    42 2 bytes: the AimFlag that a player's client last reported
//   PDEF   8 id    12 team   16 length of the name with its NUL   20 the name
//   PREM   8 id              a player has left
//   PBRK   8 id              they come in again
//   PSPC   8 id    12 152 bytes of state   164 2 bytes   166 2 bytes: 0
//   .END                     the last one
// Numbers without a size have 4 bytes. An id is a player's connection id, or a soldier's serial number.
enum Tag : uint32_t {
    TAG_BEGIN = 0x4245474E,
    TAG_FRAME = 0x46424547,
    TAG_POSITION = 0x50444154,
    TAG_DEFINITION = 0x50444546,
    TAG_REMOVAL = 0x5052454D,
    TAG_RESPAWN = 0x5042524B,
    TAG_SPECIAL = 0x50535043,
    TAG_END = 0x2E454E44,
};
static constexpr uint32_t VERSION = 2;
static constexpr size_t HEADER_SIZE = 8, MISSION_WIDTH = 16;
static constexpr size_t BUFFER_SIZE = 1 << 20;
static constexpr size_t DEFINED_MOST = 128;
static constexpr int TICKS_PER_FRAME = 8;
static constexpr int NUMBERS_MOST = 10;

struct SphRecorder {
    std::FILE* file = nullptr;
    ByteWriter buffer;   // what is not in the file yet
    std::vector<int32_t> defined;
};
static SphRecorder recorder;

// --- Records

static void Flush() {
    std::fwrite(recorder.buffer.Data().data(), 1, recorder.buffer.Position(), recorder.file);
    recorder.buffer.Clear();
}

static void Add(Tag tag, const ByteWriter& body = {}) {
    if (!recorder.file) return;
    size_t length = HEADER_SIZE + body.Position();
    if (recorder.buffer.Position() + length > BUFFER_SIZE) Flush();
    recorder.buffer.U32(tag);
    recorder.buffer.U16(static_cast<uint16_t>(length));
    recorder.buffer.U16(0);
    recorder.buffer.Put(body.Data());
}

static bool IsRecorded(const PersonDcb& person) {
    bool everybody = game_Role.host && !game_Role.network_game;
    return person.item_index && (everybody || (person.flags & DCB_PLAYER));
}

static int32_t IdOf(const PersonDcb* person) { return person->flags & DCB_PLAYER ? person->connection : person->ssn; }
static bool IsDefined(int32_t id) { return std::ranges::count(recorder.defined, id) > 0; }

static void AddId(Tag tag, const PersonDcb* person) {
    ByteWriter body;
    body.I32(IdOf(person));
    Add(tag, body);
}

void sph_DefinePlayer(const PersonDcb* person) {
    if (!recorder.file || !person || IsDefined(IdOf(person)) || recorder.defined.size() == DEFINED_MOST) return;
    recorder.defined.push_back(IdOf(person));
    std::string name = person->flags & DCB_PLAYER ? person->name : text_Format("#%d", person->ssn);
    ByteWriter body;
    body.I32(IdOf(person));
    body.I32(person->team);
    body.U32(static_cast<uint32_t>(name.size() + 1));
    body.TextZ(name);
    Add(TAG_DEFINITION, body);
}

void sph_RemovePlayer(const PersonDcb* person) {
    if (person && IsRecorded(*person)) AddId(TAG_REMOVAL, person);
}

void sph_Respawn(const PersonDcb* person) {
    if (person && IsDefined(IdOf(person))) AddId(TAG_RESPAWN, person);
}

void sph_BeginFrame(int frame) {
    ByteWriter body;
    body.I32(frame);
    Add(TAG_FRAME, body);
}

void sph_WritePosition(const PersonDcb* person) {
    if (!recorder.file || !person) return;
    const FixedPose& pose = person->pose;
    const ServerPlayerSlot* slot = person->flags & DCB_PLAYER ? server_FindSlotByDcb(person) : nullptr;
    ByteWriter body;
    body.I32(IdOf(person));
    for (Fixed length : {-pose.position.y, pose.position.z, pose.position.x}) body.I32(length);
    for (Angle angle : {pose.yaw, pose.roll, pose.pitch}) body.I32(angle);
    body.U32(person->flags);
    body.U16(person->mounted_on != nullptr);
    body.U16(slot ? slot->lastAim : 0);
    Add(TAG_POSITION, body);
}

void sph_WriteSpecial(const PersonDcb* person, const SphSpecialState& state) {
    if (!person) return;
    ByteWriter body;
    body.I32(IdOf(person));
    body.Put(state.block);
    body.U16(state.value);
    body.U16(0);
    Add(TAG_SPECIAL, body);
}

void sph_EndFrame() {}

// --- The mission's people

static void ForEachRecorded(void (*act)(const PersonDcb* person)) {
    for (const PersonDcb& person : dcb_People())
        if (IsRecorded(person)) act(&person);
}

void sph_DefinePeople() {
    if (recorder.file) ForEachRecorded(sph_DefinePlayer);
}

void sph_Tick(int tick) {
    if (!recorder.file || tick % TICKS_PER_FRAME != TICKS_PER_FRAME - 1) return;
    sph_BeginFrame(tick / TICKS_PER_FRAME);
    ForEachRecorded(sph_WritePosition);
    sph_EndFrame();
}

// --- The file

// "run.sph", then the number at the name's end counts on: "run1.sph" to "run10.sph". After that "run1.sph" goes.
static std::string PickName(std::string_view baseName) {
    std::string name = file_SetExtension(baseName, "sph");
    while (file_Exists(name)) {
        std::string stem = name.substr(0, name.rfind('.'));
        size_t digits = stem.find_last_not_of("0123456789") + 1;   // 0 when it has nothing else
        int number = 0;
        auto read = std::from_chars(stem.data() + digits, stem.data() + stem.size(), number);
        bool wraps = read.ec == std::errc::result_out_of_range || number >= NUMBERS_MOST;
        name = stem.substr(0, digits) + std::to_string(wraps ? 1 : number + 1) + ".sph";
        if (!wraps) continue;
        disk_Delete(name);
        break;
    }
    return name;
}

int sph_Open(std::string_view baseName) {
    sph_Close();
    std::string name = file_IsBareName(baseName) ? PickName(baseName) : "";
    if (!name.empty()) recorder.file = disk_Open(name, "wb");
    if (!recorder.file) {
        log_Problem("No match history: %s cannot be made", text_Printable(name.empty() ? baseName : name).c_str());
        return SPH_FAILED;
    }
    ByteWriter body;
    body.U32(VERSION);
    body.Text(file_BareName(game_Start.mission_file), MISSION_WIDTH);
    Add(TAG_BEGIN, body);
    return 0;
}

void sph_Close() {
    if (!recorder.file) return;
    Add(TAG_END);
    Flush();
    bool isWhole = !std::ferror(recorder.file);
    if (std::fclose(recorder.file) != 0 || !isWhole) log_Problem("The match history could not be written whole");
    recorder = {};
}
