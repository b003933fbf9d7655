/*
 * Reads a cinematic from text, line by line, and turns each BEGIN ... END block into an event of
 * the player's list. cine_Load picks the file and has a Reader take its lines; KEYS leads a key of
 * the current block to a slot in one reused Block, and at END AddEvent builds the event from those
 * slots. Header lines go to cine_File and cine_Player.primary instead. After the last line
 * cine_Load keeps the first camera, adds the system events if the flags ask for them, and only
 * then prepares the whole list.
 */
#include "cine/file.h"
#include "cine/events/cameras.h"
#include "cine/events/images.h"
#include "cine/events/marks.h"
#include "cine/events/texts.h"
#include "cine/player.h"
#include "cine/sequences.h"
#include "core/bytes/scramble.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/ascii.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/game.h"
#include <algorithm>
#include <cstdlib>
#include <filesystem>

CineFile cine_File;

void cine_SetFileName(std::string_view name) { cine_File.name = name.substr(0, 255); }

// An edited file lies beside the program; the game's own are in the archives.
bool cine_FileExists(std::string_view name) {
    // It lives until the function returns. cine_Load holds one too, so the check and the load look
    // for a name in the same order.
    DiskFirst beside;
    return !name.empty() && file_ExistsAny(name);
}

// --- Reading
//
//     BACKUP_DIR "DIRECTORY"           header lines, each optional
//     EDITOR_FLAGS Show_Ticks ...
//     PRIMARYCAMERA_INDEX CAMERA1
//
//     BEGIN KEYWORD                    then blocks, each an event
//         KEY value ...
//     END
//
// Files rely on it that a key which a block leaves out has the value that the last block left in its slot: several keys
// share one. Only start, duration, flags and attachments begin anew with each block.

namespace {

// The length of a chapter marker, whatever its TICKS_DURATION says; a sound marker keeps its own.
constexpr int MARKER_TICKS = 31;

// The slots mean different things by type. "first" is a camera, a fade type or a font; "second" a
// fade source, a field of view, a camera or fade-in ticks; "third" pause ticks, a curve or
// fade-out ticks. So a TEXTFADE without FADEOUT_TICKS that follows an IMAGEFADE with PAUSETICKS 30
// fades out in 30 ticks.
struct Block {
    int type = 0;
    int start = 0, duration = 0;
    uint32_t flags = 0;
    std::string text;
    float x = 0, y = 0, width = 0, height = 0;
    int first = 0, second = 0, third = 0, pause = 0, ssn = 0;
    int rect[4] = {};
    uint32_t colour = 0;
    FixedPose from, to;
    float curve_parameter = 0;
    CineAttachment from_attachment, to_attachment;
};

// Stops at the first character that is no digit: "255," gives 255, "1.9" gives 1, a word gives 0.
// Base 10 is named because the writer pads with zeros, and "010" must stay ten.
int64_t ToWhole(const char* token) { return std::strtoll(token, nullptr, 10); }
int ToInt(const char* token) { return static_cast<int>(ToWhole(token)); }
float ToPlace(const char* token) { return static_cast<float>(std::clamp<int64_t>(ToWhole(token), -9999, 9999)); }
// Fractions of a degree are dropped: "45.750" is read as 45.
Angle ToAngle(const char* token) { return cine_FromDegrees(static_cast<double>(ToWhole(token))); }
// Beyond the range of a Fixed the result is 0, not the nearest limit. "nan" fails both comparisons
// and gives 0 as well.
Fixed ToFixed(const char* token) {
    double value = std::strtod(token, nullptr);
    return value > -32768 && value < 32768 ? math_ToFixed(value) : 0;
}

FixedVec ToPlace(const AsciiLine& l, size_t at) {
    return {ToFixed(l.token[at]), ToFixed(l.token[at + 1]), ToFixed(l.token[at + 2])};
}
CineAngles ToAngles(const AsciiLine& l, size_t at) {
    return {ToAngle(l.token[at]), ToAngle(l.token[at + 1]), ToAngle(l.token[at + 2])};
}
FixedPose ToPose(const AsciiLine& l) {
    CineAngles a = ToAngles(l, 4);
    return {ToPlace(l, 1), a.yaw, a.pitch, a.roll};
}
// Tokens 1 and 2 are the position's type and SSN, 3 to 5 its offset, 6 and 7 the angle's type and
// SSN, 8 to 10 the angle offset, 11 to 13 the base. WriteAttachment writes the same order; change
// both together.
CineAttachment ToAttachment(const AsciiLine& l) {
    return {ToInt(l.token[1]), ToInt(l.token[2]), ToPlace(l, 3),  ToInt(l.token[6]),
            ToInt(l.token[7]), ToAngles(l, 8),    ToAngles(l, 11)};
}

// A word that is none of them changes nothing.
void ReadWord(std::string_view word, std::initializer_list<std::pair<const char*, int>> words, int* out) {
    for (auto& [name, value] : words)
        if (name_Same(word, name)) *out = value;
}
// A name such as CAMERA4 leaves the slot alone, so what is stored here is within 0 to 3.
void ReadCamera(const AsciiLine& l, int* out) {
    ReadWord(l.token[1], {{"CAMERA0", 0}, {"CAMERA1", 1}, {"CAMERA2", 2}, {"CAMERA3", 3}}, out);
}
void ReadFade(const AsciiLine& l, int* out) {
    ReadWord(l.token[1], {{"FADEIN", CINE_FADE_IN}, {"FADEOUT", CINE_FADE_OUT}, {"FADESTAY", CINE_FADE_STAY}}, out);
}

using L = const AsciiLine&;
using ReadKey = void (*)(Block& b, L l);
void ReadFirst(Block& b, L l) { b.first = ToInt(l.token[1]); }
void ReadSecond(Block& b, L l) { b.second = ToInt(l.token[1]); }
void ReadThird(Block& b, L l) { b.third = ToInt(l.token[1]); }
void ReadFirstCamera(Block& b, L l) { ReadCamera(l, &b.first); }
void ReadFirstFade(Block& b, L l) { ReadFade(l, &b.first); }
void ReadText(Block& b, L l) { b.text = l.token[1]; }
void ReadPoint(Block& b, L l) { b.x = ToPlace(l.token[1]), b.y = ToPlace(l.token[2]); }
// CEND also puts the lens and the curve back to their defaults, so that they do not come from the
// last block. FOV, CURVE_TYPE and CURVE_PARAM therefore count only after CEND, which is where
// WriteCamera puts them.
void ReadEnd(Block& b, L l) {
    b.to = ToPose(l);
    b.second = CINE_FOV;
    b.third = CINE_LINEAR;
    b.curve_parameter = 0;
}
// Each part keeps its low 8 bits and the top byte is always full: 255, 128, 0 becomes 0xFFFF8000.
void ReadColour(Block& b, L l) {
    auto part = [&](size_t n) { return static_cast<uint32_t>(ToWhole(l.token[n]) & 255); };
    b.colour = 0xFF000000 | part(1) << 16 | part(2) << 8 | part(3);
}

// A row counts only within its own block type, so one key can go to different slots: PAUSETICKS is
// "third" in an IMAGEFADE but "pause" in a SUBIMAGEFADE, where "third" holds the fade-out. A slot
// chosen here must be the one that AddEvent passes on for that type.
constexpr struct {
    int type;
    const char* key;
    ReadKey read;
} KEYS[] = {
    {CINE_IMAGE_FADE, "PAUSETICKS", ReadThird},
    {CINE_IMAGE_FADE, "FADETYPE", ReadFirstFade},
    {CINE_IMAGE_FADE, "FADESOURCE",
     [](Block& b, L l) {
         ReadWord(l.token[1], {{"IMAGE", CINE_SOURCE_IMAGE}, {"RGB", CINE_SOURCE_RGB}}, &b.second);
     }},
    {CINE_IMAGE_FADE, "FILENAME", ReadText},
    {CINE_IMAGE_FADE, "RGB", ReadColour},
    {CINE_LETTERBOX, "FADETYPE", ReadFirstFade},
    {CINE_MOVE_CAMERA, "CINDEX", ReadFirstCamera},
    {CINE_MOVE_CAMERA, "CINDEX_BEGIN", ReadFirstCamera},
    {CINE_MOVE_CAMERA, "CBEGIN", [](Block& b, L l) { b.from = ToPose(l); }},
    {CINE_MOVE_CAMERA, "CEND", ReadEnd},
    {CINE_MOVE_CAMERA, "CBEGIN_COM", [](Block& b, L l) { b.from_attachment = ToAttachment(l); }},
    {CINE_MOVE_CAMERA, "CEND_COM", [](Block& b, L l) { b.to_attachment = ToAttachment(l); }},
    {CINE_MOVE_CAMERA, "FOV", ReadSecond},
    {CINE_MOVE_CAMERA, "CURVE_TYPE", ReadThird},
    {CINE_MOVE_CAMERA, "CURVE_PARAM", [](Block& b, L l) { b.curve_parameter = std::strtof(l.token[1], nullptr); }},
    {CINE_EDIT_FADE, "CINDEX_BEGIN", ReadFirstCamera},
    {CINE_EDIT_FADE, "CINDEX", ReadFirstCamera},
    {CINE_EDIT_FADE, "CINDEX_END", [](Block& b, L l) { ReadCamera(l, &b.second); }},
    {CINE_TELETYPE, "TTID", ReadText},
    {CINE_TELETYPE, "TEXT_POINT", ReadPoint},
    {CINE_TELETYPE, "FONTINDEX", ReadFirst},
    {CINE_TEXT_FADE, "TTID", ReadText},
    {CINE_TEXT_FADE, "TEXT_POINT", ReadPoint},
    {CINE_TEXT_FADE, "TEXT_DIMENSION",
     [](Block& b, L l) { b.width = ToPlace(l.token[1]), b.height = ToPlace(l.token[2]); }},
    {CINE_TEXT_FADE, "FONTINDEX", ReadFirst},
    {CINE_TEXT_FADE, "FADEIN_TICKS", ReadSecond},
    {CINE_TEXT_FADE, "FADEOUT_TICKS", ReadThird},
    {CINE_MOVE_OBJECT, "OBJECT_SSN", [](Block& b, L l) { b.ssn = ToInt(l.token[1]); }},
    {CINE_MOVE_OBJECT, "OBJECT_BEGIN", [](Block& b, L l) { b.from = ToPose(l); }},
    {CINE_MOVE_OBJECT, "OBJECT_END", [](Block& b, L l) { b.to = ToPose(l); }},
    {CINE_SUB_IMAGE_FADE, "FILENAME", ReadText},
    {CINE_SUB_IMAGE_FADE, "IMAGE_RECT",
     [](Block& b, L l) {
         for (size_t i = 0; i < 4; ++i) b.rect[i] = ToInt(l.token[i + 1]);
     }},
    {CINE_SUB_IMAGE_FADE, "FADEIN_TICKS", ReadSecond},
    {CINE_SUB_IMAGE_FADE, "FADEOUT_TICKS", ReadThird},
    {CINE_SUB_IMAGE_FADE, "PAUSETICKS", [](Block& b, L l) { b.pause = ToInt(l.token[1]); }},
};

// The event starts CINE_CAMERA_LEAD ticks before the start that the file names. from_file marks it
// as one to be written again; the writer skips cached cameras without it.
void AddCamera(const Block& b) {
    CineCameraMove move{b.first,           b.from,         b.to, b.second, b.third, b.curve_parameter,
                        b.from_attachment, b.to_attachment};
    auto* camera = new CineEventCacheCamera(b.start - CINE_CAMERA_LEAD, b.duration, move, b.flags);
    camera->from_file = true;
}

// The pointers are not kept here: the player's list holds the events, and cine_DeleteEvent removes
// them. False means that the type is none of these, as with the 0 that stands between blocks.
bool AddEvent(const Block& b) {
    switch (b.type) {
    case CINE_IMAGE_FADE:
        // "third", the pause, goes before "second", the source. All are ints, so the compiler
        // would not notice a swap.
        new CineEventImageFade(b.start, b.duration, b.text, b.first, b.third, b.second, b.colour, b.flags);
        return true;
    case CINE_LETTERBOX:
        new CineEventLetterbox(b.start, b.duration, b.first, b.flags);
        return true;
    case CINE_MOVE_CAMERA:
        AddCamera(b);
        return true;
    case CINE_EDIT_FADE:
        // A block that names no camera may find another type's number in the slot, such as a font.
        // The mask brings it into range: 6 & 3 is camera 2. It works because CINE_CAMERAS is a
        // power of two.
        new CineEventEditFade(b.start, b.duration, b.first & (CINE_CAMERAS - 1), b.second & (CINE_CAMERAS - 1),
                              b.flags);
        return true;
    case CINE_TELETYPE:
        new CineEventTeletype(b.start, b.duration, b.text, b.x, b.y, b.first, b.flags);
        return true;
    case CINE_TEXT_FADE:
        new CineEventTextFade(b.start, b.duration, CINE_TEXT_SECTION, b.text,
                              {b.x, b.y, b.first, b.second, b.third, b.width, b.height}, b.flags);
        return true;
    case CINE_CHAPTER_MARKER:
        new CineEventChapterMarker(b.start, MARKER_TICKS, b.flags);
        return true;
    case CINE_SOUND_MARKER:
        new CineEventSoundMarker(b.start, b.duration, b.flags);
        return true;
    case CINE_MOVE_OBJECT:
        new CineEventMoveObject(b.start, b.duration, b.ssn, b.from, b.to, b.flags);
        return true;
    case CINE_SUB_IMAGE_FADE:
        new CineEventSubImageFade(b.start, b.duration, b.text, b.rect[0], b.rect[1], b.rect[2], b.rect[3], b.second,
                                  b.third, b.pause, b.flags);
        return true;
    default:
        return false;
    }
}

// Where a file may have its copies written without being asked: in the program's folder, wherever it says.
bool IsInProgramFolder(const std::string& folder) {
    namespace fs = std::filesystem;
    // A backslash is no separator on every platform, so both kinds are made one before the path is
    // taken apart.
    std::string slashes = folder;
    for (char& c : slashes)
        if (c == '\\') c = '/';
    std::error_code error;
    // Home is the current folder. The place need not exist yet, which is why it is only weakly
    // canonical; links and ".." are resolved first because the comparison after it looks at names
    // alone.
    fs::path home = fs::canonical(".", error), place = fs::weakly_canonical(home / slashes, error);
    auto rest = place.lexically_relative(home);
    // "copies" gives "copies" and passes, home itself gives "." and passes. A neighbour such as
    // "../program2" begins with ".." and fails, which a comparison of leading characters would
    // miss. Another drive gives an empty path and fails too.
    return !error && !rest.empty() && *rest.begin() != "..";
}

class Reader {
public:
    explicit Reader(std::string_view fileName) : file_(fileName) {}
    int Read(const AsciiLine* line, int number);
    bool Failed() const { return failed_; }

private:
    // Only the first problem is logged, but failed_ stays set for good, and cine_Load returns
    // false because of it.
    int Fail(int line, const std::string& what) {
        if (!failed_) log_Problem("%s:%d: %s", text_Printable(file_).c_str(), line, what.c_str());
        failed_ = true;
        return 1;
    }
    int EndBlock(int number);
    void ReadHeader(const AsciiLine& l);

    // The word after BEGIN, known or not, until END: the log can name an unknown block by it.
    std::string file_, keyword_;
    Block block_;
    bool failed_ = false;
};

void Reader::ReadHeader(const AsciiLine& l) {
    std::string_view key = l.token[0];
    if (name_Same(key, "BACKUP_DIR")) {
        std::string folder = std::string(l.token[1]).substr(0, 255);
        // A folder outside is passed over without a word in the log, and the one set before stays.
        if (!folder.empty() && IsInProgramFolder(folder)) cine_File.backup_folder = folder;
    } else if (name_Same(key, "EDITOR_FLAGS")) {
        for (int i = 1; i < l.count; ++i) {
            // Starts at 0 for each word, so an unknown word adds no flag, not the previous one
            // again.
            int flag = 0;
            ReadWord(l.token[static_cast<size_t>(i)],
                     {{"Show_Ticks", CINE_SHOW_TICKS}, {"Use_System_Events", CINE_USE_SYSTEM_EVENTS}}, &flag);
            cine_File.editor_flags |= static_cast<uint32_t>(flag);
        }
    } else if (name_Same(key, "PRIMARYCAMERA_INDEX")) {
        ReadCamera(l, &cine_Player.primary);
    }
}

// The reset comes whether or not an event was made, so a bad block leaves no type or times to the
// next. The other slots stay on purpose. With type 0 no row of KEYS matches between blocks.
int Reader::EndBlock(int number) {
    bool added = AddEvent(block_);
    block_.type = block_.start = block_.duration = 0;
    block_.flags = 0;
    if (added) return 0;
    return Fail(number, keyword_.empty() ? "END without BEGIN" : "unknown block " + text_Printable(keyword_));
}

int Reader::Read(const AsciiLine* line, int number) {
    // A null line is the end of the file. The keyword is tested too, since an unknown block has no
    // type.
    if (!line) return block_.type || !keyword_.empty() ? Fail(number, "the file ends within a block") : 0;
    const AsciiLine& l = *line;
    std::string_view key = l.token[0];
    if (name_Same(key, "BEGIN")) {
        // An unknown word leaves the type as it was, 0 after an END. The keys of such a block then
        // match no row, and its END reports it.
        ReadWord(l.token[1],
                 {{"IMAGEFADE", CINE_IMAGE_FADE},
                  {"LETTERBOX", CINE_LETTERBOX},
                  {"MOVECAMERA", CINE_MOVE_CAMERA},
                  {"EDITFADE", CINE_EDIT_FADE},
                  {"TELETYPE", CINE_TELETYPE},
                  {"CHAPTERMARKER", CINE_CHAPTER_MARKER},
                  {"TEXTFADE", CINE_TEXT_FADE},
                  {"SUBIMAGEFADE", CINE_SUB_IMAGE_FADE},
                  {"SOUNDMARKER", CINE_SOUND_MARKER},
                  {"MOVEOBJECT", CINE_MOVE_OBJECT}},
                 &block_.type);
        keyword_ = l.token[1];
        if (name_Same(keyword_, "MOVECAMERA")) block_.from_attachment = block_.to_attachment = {};
    } else if (name_Same(key, "END")) {
        // The keyword is cleared only afterwards, as EndBlock needs it for its message.
        int result = EndBlock(number);
        keyword_.clear();
        return result;
    } else if (name_Same(key, "TICKS_START")) {
        block_.start = ToInt(l.token[1]);
    } else if (name_Same(key, "TICKS_DURATION")) {
        block_.duration = ToInt(l.token[1]);
    } else if (name_Same(key, "FLAGS")) {
        for (int i = 1; i < l.count; ++i)
            if (name_Same(l.token[static_cast<size_t>(i)], "RENDER_LAST")) block_.flags |= CINE_RENDER_LAST;
    } else {
        // Header keys are thus taken anywhere, even within a block. A key that neither this nor
        // KEYS knows is ignored without an error.
        ReadHeader(l);
        for (auto& row : KEYS)
            if (row.type == block_.type && name_Same(key, row.key)) row.read(block_, l);
    }
    return 0;
}

}   // namespace

void cine_RemoveSystemEvents() {
    // The next event is fetched first, because e is gone after its deletion. Cached cameras stay
    // even when the system made them.
    for (CineEvent *e = cine_Player.head, *next; e; e = next) {
        next = e->next;
        if (e->system_made && e->GetTypeId() != CINE_CACHE_CAMERA) cine_DeleteEvent(e);
    }
}

void cine_AddSystemEvents() {
    cine_LoadingScreen();
    cine_LocaleTeletype();
}

bool cine_Load(std::string_view fileName) {
    std::string name(fileName);
    if (name.empty()) name = file_SetExtension(game_Start.mission_file, "cin");
    Reader reader(name);
    DiskFirst beside;
    bool found = file_ExistsAny(name);
    if (found)
        ParseASCIIFile(
            name, [&](const AsciiLine* line, int number) { return reader.Read(line, number); }, KEY_DEFINITIONS);
    else
        log_Problem("%s: there is no such cinematic", text_Printable(name).c_str());
    // cine_Reset returns to this camera. Without a PRIMARYCAMERA_INDEX it is the one that was set
    // before the load.
    cine_Player.saved_primary = cine_Player.primary;
    if (cine_File.editor_flags & CINE_USE_SYSTEM_EVENTS) {
        // Removed first, so that a load into a list that has them already does not double them.
        cine_RemoveSystemEvents();
        cine_AddSystemEvents();
    }
    cine_RefreshCameraFov();
    // Comes after the system events, so that they are prepared with the rest.
    cine_PrepareAll();
    return found && !reader.Failed();
}
