// A dialogue file:                          a dialogue:                     each of its lines:
//
//   0  4  tag "DLG0", backwards               0   4                           0   4
//   4  8                                      4  24  name                     4  24  name of the sample
//  12  4  number of id definitions           28   4  number of lines         28  24  label of the subtitle
//  16  4  where they are, 32 bytes each      32  20                          52   1
//  20  4  number of dialogues                then the lines                  53   1  pause before it, in tenths
//  24  4  where they are                                                     54  14    of a second
//
// What has no name here is reserved, and nothing reads the id definitions.
#include "missions/events/dialogue.h"
#include "audio/banks/bank.h"
#include "audio/banks/sample.h"
#include "audio/mixer/channels.h"
#include "cine/cine.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "game/text/messages.h"
#include "server/senders.h"
#include <algorithm>
#include <charconv>
#include <functional>
#include <string>
#include <vector>

namespace {

constexpr uint32_t DIALOGUE_TAG = 0x30474C44;
constexpr size_t HEAD_BYTES = 52, LINE_BYTES = 68, ID_BYTES = 32, NAME_BYTES = 24;
constexpr size_t HISTORY_MOST = 256;
constexpr int MISSING_SAMPLE_TICKS = 12;

struct Line {
    std::string sample;
    std::string subtitle;   // its label; the number after the last "_" is the text's index
    int pause = 0;          // before it, in tenths of a second
};

struct Dialogue {
    std::string name;
    std::vector<Line> lines;
};

struct Waiting {
    const Dialogue* dialogue = nullptr;
    size_t next = 0;       // line
    int countdown = 0;     // ticks until the next step
    bool paused = false;   // the next line's pause has been counted already
    bool ready = false;    // a frame has shown the last line
};

struct Manager {
    std::vector<Dialogue> dialogues;
    SndTrigBank bank;
    std::vector<Waiting> queue;
    std::vector<std::string> history;   // of what was queued
    std::vector<AudioHandle> spoken;    // lines that still sound
    int line_ticks = 0;                 // how long the last line still takes, be it heard or not
    int volume = 0;                     // of that line
} manager;

int ticksPerSecond;
int (*playCallback)(DialoguePlay* play);
void (*subtitleCallback)(std::string_view text);

Dialogue ReadDialogue(ByteReader* file) {
    Dialogue dialogue;
    file->Skip(4);
    dialogue.name = file->Text(NAME_BYTES);
    uint32_t lines = file->U32();
    file->Skip(20);
    if (!file->Fits(lines, LINE_BYTES)) {
        file->Fail();
        return dialogue;
    }
    for (uint32_t i = 0; i < lines; ++i) {
        ByteReader record = file->Part(LINE_BYTES);
        record.Skip(4);
        Line line{record.Text(NAME_BYTES), record.Text(NAME_BYTES)};
        record.Skip(1);
        line.pause = record.U8();
        dialogue.lines.push_back(std::move(line));
    }
    return dialogue;
}

bool Read(ByteReader file, std::vector<Dialogue>* dialogues) {
    if (file.U32() != DIALOGUE_TAG) return false;
    file.Skip(8);
    uint32_t ids = file.U32(), idsAt = file.U32(), count = file.U32(), at = file.U32();
    file.Seek(idsAt);
    if (!file.Fits(ids, ID_BYTES)) return false;
    file.Seek(at);
    if (!file.Fits(count, HEAD_BYTES)) return false;
    for (uint32_t i = 0; i < count && !file.Failed(); ++i) dialogues->push_back(ReadDialogue(&file));
    return !file.Failed();
}

const Dialogue* Find(std::string_view name) {
    auto found = std::ranges::find(manager.dialogues, name, &Dialogue::name);
    return found == manager.dialogues.end() ? nullptr : &*found;
}

const char* Subtitle(const Line& line) {
    const char* text = text_GetMissionString("Mission Dialog", line.sample);
    size_t number = line.subtitle.rfind('_') + 1;
    int index = 0;
    if (*text || number == 0) return text;
    const char* end = line.subtitle.data() + line.subtitle.size();
    bool isNumber = std::from_chars(line.subtitle.data() + number, end, index).ec == std::errc{};
    return isNumber ? text_GetMissionEntry(index) : text;
}

// How long the line takes. The same on every machine, whether it is heard there or not.
int TicksOf(const AudioSample* sample) {
    auto hertz = sample ? static_cast<uint64_t>((sample->rate_step * 44100ull + 0x8000) >> 16) : 0;
    if (hertz == 0) return 0;
    return static_cast<int>((sample->frames * static_cast<uint64_t>(ticksPerSecond) + hertz) / hertz);
}

int Say(const Line& line, std::string_view recording) {
    const AudioSample* sample = sndtrig_GetEntrySample(recording, &manager.bank);
    if (!sample) hud_AddChatMessage(text_Format("EX Cannot load audio: %s", line.sample.c_str()), -1, LOG_TICKS);
    manager.line_ticks = TicksOf(sample);
    DialoguePlay play{.volume = std::max(sndtrig_GetEntryVolume(recording, &manager.bank), 0)};
    if (playCallback(&play)) {
        manager.volume = play.volume;
        if (sample && !cine_IsFastForward()) {
            AudioHandle handle = aud_PlayOnChannel(CHANNEL_DIALOGUE, sample, play.direction, play.volume, /*spread=*/0,
                                                   play.pitch, /*key=*/nullptr);
            if (handle) manager.spoken.push_back(handle);
        }
        if (subtitleCallback) subtitleCallback(Subtitle(line));
    }
    return manager.line_ticks ? 2 * manager.line_ticks : MISSING_SAMPLE_TICKS;
}

// True: the dialogue is over.
bool Step(Waiting* waiting, bool frameDrawn) {
    if (waiting->countdown) {
        if (waiting->ready)
            --waiting->countdown;
        else
            waiting->ready = frameDrawn;
        return false;
    }
    if (manager.line_ticks && !waiting->paused) return false;   // somebody speaks
    if (waiting->next == waiting->dialogue->lines.size()) return true;
    const Line& line = waiting->dialogue->lines[waiting->next];
    if (waiting->ready && !waiting->paused) {
        waiting->countdown = line.pause * ticksPerSecond / 10;
        waiting->paused = true;
        if (waiting->countdown) return false;
    }
    int ticks = Say(line, line.sample);
    if (game_Role.host) server_SendMissionDialog(waiting->dialogue->name, static_cast<int>(waiting->next));
    *waiting = {waiting->dialogue, waiting->next + 1, ticks};
    return false;
}

void FreeSilentSamples() {
    if (std::erase_if(manager.spoken, std::not_fn(aud_IsHandleValid))) dlgmgr_FreeIdleSamples();
}

}   // namespace

int dlgmgr_Load(std::string_view fileName) {
    dlgmgr_Free();
    Bytes file;
    if (!file_ReadAll(fileName, &file)) return 0;
    if (!Read(ByteReader(file), &manager.dialogues)) {
        log_Problem("%s: not a dialogue file, or a damaged one", text_Printable(fileName).c_str());
        manager.dialogues.clear();
        return 0;
    }
    std::string stem(fileName.substr(0, fileName.find('.')));
    sndtrig_OpenBank(stem + (file_ExistsAny(stem + ".lwf") ? ".lwf" : ".pwf"), &manager.bank);
    return 1;
}

void dlgmgr_SetTickRate(int rate) { ticksPerSecond = rate; }
void dlgmgr_SetPlayCallback(int (*callback)(DialoguePlay*)) { playCallback = callback; }
void dlgmgr_SetSubtitleCallback(void (*callback)(std::string_view)) { subtitleCallback = callback; }

int dlgmgr_QueueByName(std::string_view name) {
    const Dialogue* dialogue = Find(name);
    if (!dialogue) return 0;
    if (manager.history.size() == HISTORY_MOST) manager.history.pop_back();
    manager.history.emplace_back(name);
    if (manager.queue.size() == DIALOGUES_WAITING_MOST) return 0;
    manager.queue.push_back({dialogue});
    return 1;
}

void dlgmgr_Tick(bool frameDrawn) {
    if (!playCallback) return;
    if (cine_IsFastForward()) {
        dlgmgr_StopCurrent(/*fade=*/true);
        frameDrawn = true;
    }
    if (manager.line_ticks) --manager.line_ticks;
    // Two that were queued together do not talk across each other: the next one begins after the last line.
    for (size_t i = 0; i < manager.queue.size();) {
        Waiting& waiting = manager.queue[i];
        if (Step(&waiting, frameDrawn))
            manager.queue.erase(manager.queue.begin() + static_cast<ptrdiff_t>(i));
        else if (waiting.next < waiting.dialogue->lines.size())
            break;
        else
            ++i;
    }
    FreeSilentSamples();
}

bool dlgmgr_IsQueued(int number) {
    std::string name = text_Format("dlg%.3d", number);
    return std::ranges::any_of(manager.queue, [&](const Waiting& waiting) { return waiting.dialogue->name == name; });
}

bool dlgmgr_HasFinished(int number) {
    return std::ranges::count(manager.history, text_Format("dlg%.3d", number)) && !dlgmgr_IsQueued(number);
}

void dlgmgr_PlayLineFor(int voice, std::string_view name, int index) {
    const Dialogue* dialogue = Find(name);
    if (game_Role.host || !playCallback || !dialogue) return;
    if (index < 0 || static_cast<size_t>(index) >= dialogue->lines.size()) return;
    const Line& line = dialogue->lines[static_cast<size_t>(index)];
    std::string own = std::to_string(voice) + line.sample;
    Say(line, sndtrig_FindEntry(own, &manager.bank) ? own : line.sample);
}

void dlgmgr_StopCurrent(bool fade) {
    if (manager.spoken.empty()) return;
    AudioHandle handle = manager.spoken.back();
    if (fade && manager.volume > 0) {
        aud_SetHandleParams(handle, DIRECTION_AHEAD, manager.volume--, /*spread=*/0, PITCH_UNCHANGED);
    } else {
        aud_StopHandle(handle);
        manager.line_ticks = 0;
    }
}

const std::vector<std::string>& dlgmgr_GetHistory() { return manager.history; }

std::vector<DialogueRest> dlgmgr_GetRest() {
    std::vector<DialogueRest> rest;
    for (const Waiting& waiting : manager.queue) rest.push_back({waiting.dialogue->name, waiting.next});
    return rest;
}

void dlgmgr_Restore(std::vector<std::string> history, const std::vector<DialogueRest>& rest) {
    dlgmgr_StopCurrent(/*fade=*/false);
    dlgmgr_ClearQueue();
    manager.history = std::move(history);
    for (const DialogueRest& left : rest)
        if (const Dialogue* dialogue = Find(left.name); dialogue && left.line < dialogue->lines.size())
            manager.queue.push_back({dialogue, left.line});
}

void dlgmgr_ClearQueue() {
    manager.queue.clear();
    manager.history.clear();
    manager.line_ticks = 0;
}

void dlgmgr_FreeIdleSamples() { sndtrig_FreeIdleEntrySamples(&manager.bank); }

void dlgmgr_Free() {
    sndtrig_CloseBank(&manager.bank);
    manager = {};
}
