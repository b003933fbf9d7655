#include "audio/music/music.h"
#include "audio/music/blocks.h"
#include "audio/music/script/script.h"
#include "audio/music/stream.h"
#include "audio/output.h"
#include "core/text/format.h"
#include <algorithm>
#include <bit>

namespace {

constexpr int32_t FULL = 255 << 16;
constexpr int NO_FADE_OUT = 0x8000;

struct Playing {
    bool on = false;
    uint32_t segment = 0;
    int32_t volume = FULL, level = FULL, target = FULL;   // 16.16, up to 255
    int32_t level_step = 0, fade_out = 0;                 // with each block
    int32_t echo = 0;
} playing;

MusicStream stream;
MusicCallback hooks[MUSIC_HOOK_PUMP + 1];
uint32_t randomState = 0xBABEFACE;

bool CallHook(int hook, const MusicHookCall& call = {}) {
    if (hooks[hook]) hooks[hook](call);
    return hooks[hook];
}

int32_t Level(int value) { return std::clamp(value, 0, 255) << 16; }

// --- What scripts can import

int32_t Echo(const int32_t* top) {
    playing.echo = top[0];
    CallHook(MUSIC_HOOK_ECHO, {.value = top[0]});
    return 0;
}

int32_t RandomBetween(const int32_t* top) {
    randomState = std::rotl((randomState >> 21) + randomState * 2049, 2);
    int32_t low = top[-1], count = top[0] - low + 1;
    return count ? low + static_cast<int32_t>(randomState & 0xFFFF) % count : low;
}

int32_t SetLevel(const int32_t* top) {
    Music_SetFadeLevel(top[0]);
    return playing.level;
}

int32_t SetTarget(const int32_t* top) {
    Music_SetFadeTarget(top[0]);
    return playing.target;
}

int32_t FinishSegment(const int32_t*) {
    stream.bytes_left = 0;
    return 0;
}

int32_t Store(int32_t address, int32_t value) {
    Music_WriteWord(address, value);
    return value;
}

constexpr MusicOperation OPERATIONS[] = {
    {"GEcho", 1, Echo},
    {"GGRnd", 2, RandomBetween},
    {"GSV", 1, SetLevel},
    {"GSDV", 1, SetTarget},
    {"GFB", 0, FinishSegment},
    // The bits, then the word's address.
    {"FSet", 2, [](const int32_t* top) { return Store(top[0], Music_ReadWord(top[0]) | top[-1]); }},
    {"FClear", 2, [](const int32_t* top) { return Store(top[0], Music_ReadWord(top[0]) & ~top[-1]); }},
    {"FIsSet", 2, [](const int32_t* top) { return (Music_ReadWord(top[0]) & top[-1]) == top[-1] ? -1 : 0; }},
    {"FIsClear", 2, [](const int32_t* top) { return (Music_ReadWord(top[0]) & top[-1]) == 0 ? -1 : 0; }},
};

}   // namespace

void Music_Play(std::string_view bankFile, std::string_view scriptFile, std::string_view scriptName) {
    if (CallHook(MUSIC_HOOK_PLAY, {.bank_file = bankFile, .script_file = scriptFile, .script_name = scriptName}))
        return;
    if (Music_OpenBank(bankFile, scriptFile)) Music_Restart(scriptName);
}

int Music_OpenBank(std::string_view bankFile, std::string_view scriptFile) {
    Music_Stop();
    if (!aud_IsRunning() || !stream_Open(&stream, bankFile)) return 0;
    Music_SetOperations(OPERATIONS);
    if (Music_LoadScript(scriptFile)) return 1;
    stream_Close(&stream);
    return 0;
}

void Music_Restart(std::string_view scriptName) {
    if (!stream.file) return;
    music_CloseSecond();
    playing = {.on = Music_StartScript(scriptName)};
    stream.bytes_left = stream.frames_left = 0;
    mix_StopMusic();
}

void Music_Pump() {
    if (CallHook(MUSIC_HOOK_PUMP)) return;
    for (int steps = 0; steps < MUSIC_BLOCKS_WAITING; ++steps)
        if (Music_StreamStep()) return;
}

int Music_StreamStep() {
    if (!playing.on || !stream.file) return 0;
    if (stream.bytes_left <= 0) {
        Music_RunScript();
        return 0;
    }
    if (mix_QueueDepth() >= MUSIC_BLOCKS_WAITING) return 1;
    aud_SetMusicVolume(static_cast<uint32_t>((playing.volume >> 16) * (playing.level >> 16) / 256));
    stream_QueueBlock(&stream);
    playing.level = std::clamp(playing.level + playing.level_step, 0, FULL);
    playing.volume = std::max(playing.volume - playing.fade_out, 0);
    return 0;
}

void Music_SelectSegment(uint32_t number) {
    stream_Select(&stream, number);
    int64_t blocks = stream.bytes_left > 0 ? stream.segment.bytes / stream.segment.block_bytes : 0;
    playing.level_step = static_cast<int32_t>((playing.target - playing.level) / std::max<int64_t>(blocks, 1));
}

void Music_ChangeSegment(uint32_t number) {
    Music_SelectSegment(number);
    playing.segment = number;
    CallHook(MUSIC_HOOK_SEGMENT, {.value = static_cast<int32_t>(number), .segment = &stream.segment});
}

int music_JumpToEntry(uint32_t number) {
    if (music_IsSecondOpen()) return music_SelectInSecond(number);
    if (!playing.on) return 1;
    if (number >= stream.segments.size()) return 0;
    Music_ChangeSegment(number);
    return 1;
}

int Music_Halt() {
    if (CallHook(MUSIC_HOOK_STOP)) return 1;
    if (!playing.on) return 0;
    playing.on = false;
    mix_StopMusic();
    Music_FreeScript();
    return 1;
}

void Music_Stop() {
    music_CloseSecond();
    Music_Halt();
    Music_FreeScriptFile();
    stream_Close(&stream);
}

void Music_SetVolume(int volume) { playing.volume = Level(volume); }
void Music_SetFadeLevel(int level) { playing.level = playing.target = Level(level); }
void Music_SetFadeTarget(int level) { playing.target = Level(level); }
void Music_SetFadeRate(int rate) { playing.fade_out = rate & NO_FADE_OUT ? 0 : Level(rate); }

void Music_SetCallback(int hook, MusicCallback callback) {
    if (hook >= MUSIC_HOOK_SEGMENT && hook <= MUSIC_HOOK_PUMP) hooks[hook] = callback;
}

bool Music_IsSilent() { return !playing.on || playing.volume == 0; }
uint32_t Music_GetSegment() { return playing.segment; }
std::string Music_GetTitle() { return text_Printable(stream.segment.name); }
int32_t Music_GetEcho() { return playing.echo; }
