// Writing cinematic files: each event's block, and the file with its numbered copies.
#include "cine/events/cameras.h"
#include "cine/events/images.h"
#include "cine/events/marks.h"
#include "cine/events/texts.h"
#include "cine/file.h"
#include "cine/player.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "game/game.h"
#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdarg>
#include <cstdio>

// --- Blocks

namespace {

// A key is padded to 15 columns.
class BlockWriter {
public:
    // Writes the opening of the block at once; the destructor writes its END. The keys must be
    // written while the writer lives. The times are passed apart from the event because a cached
    // camera's own are not those of its file.
    BlockWriter(std::string* out, const char* keyword, const CineEvent& event, int start, int duration) : out_(out) {
        *out_ += text_Format("BEGIN %s\n", keyword);
        event.WriteFlags(out_);
        Key("TICKS_START", "%d", start);
        Key("TICKS_DURATION", "%d", duration);
    }
    BlockWriter(std::string* out, const char* keyword, const CineEvent& event)
        : BlockWriter(out, keyword, event, event.start, event.duration) {}
    ~BlockWriter() { *out_ += "END\n\n"; }
    // A copy would write a second END.
    BlockWriter(const BlockWriter&) = delete;
    BlockWriter& operator=(const BlockWriter&) = delete;

    // Keys must stay below 15 characters, or no space is left before the value; TICKS_DURATION has
    // 14. The format is argument 3 for the attribute, as "this" counts as the first.
    [[gnu::format(printf, 3, 4)]] void Key(const char* key, const char* format, ...) {
        // A longer value is cut at 1199 characters.
        char value[1200];
        va_list arguments;
        va_start(arguments, format);
        std::vsnprintf(value, sizeof value, format, arguments);
        va_end(arguments);
        *out_ += text_Format("\t%-15s%s\n", key, value);
    }

private:
    std::string* out_;
};

double ToMetres(Fixed v) { return v / 65536.0; }

const char* FadeWord(int type) {
    return type == CINE_FADE_IN ? "FADEIN" : type == CINE_FADE_OUT ? "FADEOUT" : "FADESTAY";
}

// The text goes between quotes on a single line, so a quote within it becomes an apostrophe and a
// line break a space: say "go" is written as say 'go'.
std::string CleanText(std::string text) {
    for (char& c : text)
        if (c == '"' || c == '\n' || c == '\r') c = c == '"' ? '\'' : ' ';
    return text;
}

// One token needs no quotes.
std::string TextId(const std::string& id) {
    // INTRO_1 is written bare, INTRO 1 in quotes. An empty id becomes a pair of quotes, so that
    // the key still has a value.
    bool plain = !id.empty() && id.find_first_of(" \t,;\"\r\n") == id.npos && id.find("//") == id.npos;
    return plain ? id : '"' + CleanText(id) + '"';
}

// Three decimals bring a position back to within 0.0005, about 33 steps of a Fixed. The order is
// the one that ToPose reads.
void WritePose(BlockWriter* w, const char* key, const FixedPose& p) {
    w->Key(key, "%3.3f %3.3f %3.3f %.3f %.3f %.3f", ToMetres(p.position.x), ToMetres(p.position.y),
           ToMetres(p.position.z), cine_ToDegrees(p.yaw), cine_ToDegrees(p.pitch), cine_ToDegrees(p.roll));
}

void WriteAttachment(BlockWriter* w, const char* key, const CineAttachment& a) {
    w->Key(key, "%d %d %3.3f %3.3f %3.3f %d %d %.3f %.3f %.3f %.3f %.3f %.3f", a.position_type, a.position_ssn,
           ToMetres(a.offset.x), ToMetres(a.offset.y), ToMetres(a.offset.z), a.angle_type, a.angle_ssn,
           cine_ToDegrees(a.angle_offset.yaw), cine_ToDegrees(a.angle_offset.pitch),
           cine_ToDegrees(a.angle_offset.roll), cine_ToDegrees(a.base.yaw), cine_ToDegrees(a.base.pitch),
           cine_ToDegrees(a.base.roll));
}

void WriteCamera(std::string* out, const CineEventCamera& event, int start, int duration) {
    const CineCameraMove& m = event.move;
    BlockWriter w(out, "MOVECAMERA", event, start, duration);
    w.Key("CINDEX", "CAMERA%.1d", m.camera);
    WritePose(&w, "CBEGIN", m.from);
    WritePose(&w, "CEND", m.to);
    WriteAttachment(&w, "CBEGIN_COM", m.from_attachment);
    WriteAttachment(&w, "CEND_COM", m.to_attachment);
    // These three must follow CEND, which sets them to defaults when read. The field of view is
    // the raw Fixed: 80 is written as 5242880.
    w.Key("FOV", "%d", m.fov);
    w.Key("CURVE_TYPE", "%d", m.curve);
    w.Key("CURVE_PARAM", "%f", static_cast<double>(m.curve_parameter));
}

}   // namespace

void CineEventImageFade::WriteBlock(std::string* out) const {
    BlockWriter w(out, "IMAGEFADE", *this);
    w.Key("PAUSETICKS", "%d", pause_ticks);
    w.Key("FADETYPE", "%s", FadeWord(fade_type));
    w.Key("FADESOURCE", "%s", source == CINE_SOURCE_RGB ? "RGB" : "IMAGE");
    w.Key("FILENAME", "\"%s\"", CleanText(file_name).c_str());
    // The top byte is not written; ReadColour fills it in again.
    w.Key("RGB", "%d, %d, %d", colour >> 16 & 255, colour >> 8 & 255, colour & 255);
}

void CineEventSubImageFade::WriteBlock(std::string* out) const {
    // The writer ends the block only when the function returns, so the PAUSETICKS line appended
    // straight to "out" still stands before END.
    BlockWriter w(out, "SUBIMAGEFADE", *this);
    w.Key("FILENAME", "\"%s\"", CleanText(file_name).c_str());
    w.Key("IMAGE_RECT", "%.3d %.3d %.3d %.3d", left, top, right, bottom);
    w.Key("FADEIN_TICKS", "%d", fade_in_ticks);
    w.Key("FADEOUT_TICKS", "%d", fade_out_ticks);
    *out += text_Format("\tPAUSETICKS  %d\n", pause_ticks);
}

void CineEventLetterbox::WriteBlock(std::string* out) const {
    // The unnamed writer lives to the end of the statement, so END comes after the key. Any type
    // but a fade-in is written as FADEOUT.
    BlockWriter(out, "LETTERBOX", *this).Key("FADETYPE", "%s", fade_type == CINE_FADE_IN ? "FADEIN" : "FADEOUT");
}

void CineEventMoveCamera::WriteBlock(std::string* out) const { WriteCamera(out, *this, start, duration); }

void CineEventCacheCamera::WriteBlock(std::string* out) const {
    // The file's times are written, not the event's: its start has the lead taken off, and each
    // save and load would move the camera earlier by that much.
    if (from_file) WriteCamera(out, *this, FileStart(), FileDuration());
}

void CineEventEditFade::WriteBlock(std::string* out) const {
    BlockWriter w(out, "EDITFADE", *this);
    w.Key("CINDEX_BEGIN", "CAMERA%.1d", first);
    w.Key("CINDEX_END", "CAMERA%.1d", second);
}

void CineEventTeletype::WriteBlock(std::string* out) const {
    BlockWriter w(out, "TELETYPE", *this);
    w.Key("TTID", "%s", TextId(text_id).c_str());
    // Fractions are dropped here, and the reader takes whole numbers only.
    w.Key("TEXT_POINT", "%.3d %.3d", static_cast<int>(x), static_cast<int>(y));
    w.Key("FONTINDEX", "%d", font);
}

void CineEventTextFade::WriteBlock(std::string* out) const {
    BlockWriter w(out, "TEXTFADE", *this);
    w.Key("TTID", "%s", TextId(text_id).c_str());
    w.Key("TEXT_POINT", "%.3d %.3d", static_cast<int>(box.x), static_cast<int>(box.y));
    w.Key("TEXT_DIMENSION", "%.3d %.3d", static_cast<int>(box.width), static_cast<int>(box.height));
    w.Key("FONTINDEX", "%d", box.font);
    w.Key("FADEIN_TICKS", "%d", box.fade_in_ticks);
    w.Key("FADEOUT_TICKS", "%d", box.fade_out_ticks);
}

// Without keys of its own, the block is complete as soon as the unnamed writer is made and
// destroyed.
void CineEventChapterMarker::WriteBlock(std::string* out) const { BlockWriter(out, "CHAPTERMARKER", *this); }
void CineEventSoundMarker::WriteBlock(std::string* out) const { BlockWriter(out, "SOUNDMARKER", *this); }

// Whole degrees, the nearest: what is read and written again stays as it is.
static int WholeDegrees(Angle angle) { return static_cast<int>(std::lround(cine_ToDegrees(angle))) % 360; }

void CineEventMoveObject::WriteBlock(std::string* out) const {
    BlockWriter w(out, "MOVEOBJECT", *this);
    w.Key("OBJECT_SSN", "%.3d", ssn);
    auto pose = [&w](const char* key, const FixedPose& p) {
        w.Key(key, "%3.3f %3.3f %3.3f %.3d %.3d %.3d", ToMetres(p.position.x), ToMetres(p.position.y),
              ToMetres(p.position.z), WholeDegrees(p.yaw), WholeDegrees(p.pitch), WholeDegrees(p.roll));
    };
    pose("OBJECT_BEGIN", from);
    pose("OBJECT_END", to);
}

// --- The file

static int FirstCamera() {
    // The head of the list will not do: cached cameras stand there by their earlier starts. The
    // pairs compare start first, then duration, so (0, 60) comes before (0, 90) and that before
    // (10, 5). Of equal ones the first in the list stays.
    const CineEventCamera* first = nullptr;
    std::pair<int, int> time;   // as the file has it
    for (const CineEvent* e = cine_Player.head; e; e = e->next) {
        auto* cached = dynamic_cast<const CineEventCacheCamera*>(e);
        auto* camera = dynamic_cast<const CineEventCamera*>(e);
        // Cameras that are not written do not count.
        if (!camera || (cached && !cached->from_file)) continue;
        std::pair<int, int> own = cached ? std::pair(cached->FileStart(), cached->FileDuration())
                                         : std::pair(camera->start, camera->duration);
        if (!first || own < time) first = camera, time = own;
    }
    return first ? first->move.camera : 0;
}

static std::string WriteList() {
    std::string out;
    if (!cine_File.backup_folder.empty())
        out += text_Format("BACKUP_DIR\t\"%s\"\n", CleanText(cine_File.backup_folder).c_str());
    if (cine_File.editor_flags)
        out += text_Format("EDITOR_FLAGS\t%s%s\n", cine_File.editor_flags & CINE_SHOW_TICKS ? "Show_Ticks " : "",
                           cine_File.editor_flags & CINE_USE_SYSTEM_EVENTS ? "Use_System_Events " : "");
    // Taken from the events, not from cine_Player.primary, which may have changed during play.
    // Without a camera it is 0.
    out += text_Format("PRIMARYCAMERA_INDEX CAMERA%.1d\n\n", FirstCamera());
    for (const CineEvent* e = cine_Player.head; e; e = e->next) e->WriteBlock(&out);
    return out;
}

// The copies move on by one number, and the file that was saved last becomes number 00.
static bool KeepCopies(const std::string& folderAndBase, const std::string& extension) {
    constexpr int LAST = 99;
    // The first letter of the extension tells the kinds apart: NAME.c00 for "cin", NAME.e00 for
    // "end". The extension must not be empty.
    auto numbered = [&](int n) { return text_Format("%s.%c%.2d", folderAndBase.c_str(), extension[0], n); };
    std::string saved = folderAndBase + "." + extension;
    if (!file_Exists(saved)) return true;
    bool all = true;
    // From the highest down, so that no copy is overwritten before it has moved on: 98 replaces
    // 99, and at last 00 goes to 01. The copying stands left of && so that one failure does not
    // stop the others.
    for (int n = LAST - 1; n >= 0; --n)
        if (file_Exists(numbered(n))) all = main_CopyFile(numbered(n), numbered(n + 1)) && all;
    return main_CopyFile(saved, numbered(0)) && all;
}

bool cine_Save(std::string_view fileName, bool withBackup) {
    std::string file(fileName), extension = "cin", base;
    if (file.empty()) {
        file = cine_File.name;
        // The name is split at its first point, and the extension keeps three characters at most.
        // "intro.end" stays as it is, "intro." becomes "intro.cin", and a mission's file gets
        // "cin" in place of its own extension.
        size_t point = file.find('.');
        if (file.empty())
            file = game_Start.mission_file;
        else if (point != file.npos && point + 1 < file.size())
            extension = file.substr(point + 1, 3);
        base = file.substr(0, file.find('.'));
        file = base + "." + extension;
    } else {
        withBackup = false;
    }
    std::string copy = cine_File.backup_folder + base + "." + extension;
    // Must come before the file is replaced. Without a folder the file itself is what goes to
    // number 00, and that has to be the old text.
    bool copied = !withBackup || KeepCopies(cine_File.backup_folder + base, extension);

    bool system = cine_File.editor_flags & CINE_USE_SYSTEM_EVENTS;
    // Taken out while the list is written, so that they do not reach the file, and added again
    // whether or not the writing succeeds.
    if (system) cine_RemoveSystemEvents();
    bool written = file_Replace(file, WriteList());
    if (system) cine_AddSystemEvents();
    cine_RefreshCameraFov();

    // Without a folder the copy would be the file itself, so there is nothing to do.
    if (written && withBackup && !cine_File.backup_folder.empty()) copied = main_CopyFile(file, copy) && copied;
    if (!written) log_Problem("%s: the cinematic could not be written", text_Printable(file).c_str());
    if (written && !copied) log_Problem("%s: its copies could not be kept", text_Printable(file).c_str());
    // False can also mean that the file was written and only its copies failed; the log tells
    // which.
    return written && copied;
}
