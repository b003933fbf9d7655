#include "audio/mission.h"
#include "audio/banks/sample.h"
#include "audio/banks/sets.h"
#include "audio/game/listener.h"
#include "audio/game/loops.h"
#include "audio/game/profiles.h"
#include "audio/game/sound.h"
#include "audio/mixer/mixer.h"
#include "audio/music/music.h"
#include "audio/music/script/script.h"
#include "audio/sources/bodies.h"
#include "audio/sources/rain.h"
#include "audio/voices/radio.h"
#include "audio/voices/voices.h"
#include "cine/cine.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/defs/actiondef.h"
#include "combat/weapons/defs/weapondef.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/memory.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/game.h"
#include "game/role.h"
#include "game/text/messages.h"
#include "missions/events/dialogue.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include "world/sim/soldier/surroundings.h"
#include "world/sim/view/camera.h"
#include <algorithm>
#include <set>

namespace {

constexpr int MEMORY_CHECK_TICKS = 512, MEMORY_FULL_PERCENT = 92, EXPIRE_SECONDS = 45;
constexpr int WARM_UP_WAIT = 5;   // steps between two sets

SndTrigBank banks[MISSION_BANKS];
std::set<std::string, NameOrder> reportedSamples;

struct WarmUp {
    int bank = MISSION_BANKS;   // beyond the last: no pass runs
    size_t set = 0;
    int wait = 0;
} warmUp;

void Preload(const WeaponDef& weapon) {
    for (SndTrigSet* set : {weapon.head_sound, weapon.fireloop_sound, weapon.trailoff_sound})
        sndtrig_LoadSetSamples(set);
    for (const ActionDef* action : weapon.actions) {
        if (!action) continue;
        sndtrig_LoadSetSamples(action->soundset);
        sndtrig_LoadSetSamples(action->soundsetend);
    }
}

void Preload(const AmmoDef& ammo) {
    sndtrig_LoadSetSamples(ammo.launch_sound);
    sndtrig_LoadSetSamples(ammo.kz_sound);
    for (const auto& [tag, effect] : ammo.effects) sndtrig_LoadSetSamples(effect.sound);
}

void StepWarmUp() {
    if (warmUp.bank == MISSION_BANKS) return;
    if (warmUp.wait > 0) {
        --warmUp.wait;
        return;
    }
    std::span<SndTrigSet> sets = banks[warmUp.bank].sets;
    if (warmUp.set < sets.size()) {
        snd_Play2DEx(&sets[warmUp.set++], 0, DIRECTION_AHEAD);
        warmUp.wait = WARM_UP_WAIT;
    }
    if (warmUp.set >= sets.size()) warmUp = {warmUp.bank + 1, 0, warmUp.wait};
}

}   // namespace

void snd_LoadBanks() {
    const std::string& expansion = game_Start.expansion;
    if (!expansion.empty()) {
        snd_LoadBank(expansion + "L.sbk", 0);
        snd_LoadBank(expansion + ".sbk", 1);
    }
    int slot = 2;
    for (const char* name : {"gamelocl.sbk", "game.sbk", "game3.sbk", "game2.sbk"}) snd_LoadBank(name, slot++);
}

void snd_LoadBank(std::string_view fileName, int slot) {
    if (slot >= 0 && slot < MISSION_BANKS && file_ExistsAny(fileName)) sndtrig_OpenBank(fileName, &banks[slot]);
}

bool snd_HasBanks() { return std::ranges::any_of(banks, &SndTrigBank::loaded); }

SndTrigSet* snd_FindSound(std::string_view name) {
    for (SndTrigBank& bank : banks)
        if (SndTrigSet* set = sndtrig_FindSet(name, &bank)) return set;
    return nullptr;
}

// The bank from 1, and the place in it.
static constexpr int SET_BITS = 16;

int snd_GetSetNumber(const SndTrigSet* set) {
    for (int bank = 0; bank < MISSION_BANKS; ++bank)
        for (size_t i = 0; i < banks[bank].sets.size(); ++i)
            if (&banks[bank].sets[i] == set) return (bank + 1) << SET_BITS | static_cast<int>(i);
    return 0;
}

SndTrigSet* snd_GetSetByNumber(int number) {
    int bank = (number >> SET_BITS) - 1;
    size_t place = static_cast<size_t>(number & ((1 << SET_BITS) - 1));
    bool known = bank >= 0 && bank < MISSION_BANKS && place < banks[bank].sets.size();
    return known ? &banks[bank].sets[place] : nullptr;
}

void snd_BeginMission() {
    snd_SpeedOfSound = SPEED_OF_SOUND;
    snd_UnmuteEffects();
    snd_StopAllLoops();
    snd_BindNamedSounds();
    snd_ClearQueues();
    snd_ResetBodies();
    snd_ResetRain();
}

void snd_LoadMissionDialogue() {
    DiskFirst beside(game_Start.loose_file);
    std::string file =
        file_SetExtension(mission_Header.dialogue[0] ? mission_Header.dialogue : game_Start.mission_file, "dbf");
    if (!file_IsBareName(file) || !file_ExistsAny(file)) return;   // a host may have named it
    dlgmgr_Load(file);
    dlgmgr_SetTickRate(TICKS_PER_SECOND);
    dlgmgr_SetPlayCallback(snd_DialogueHook);
    dlgmgr_SetSubtitleCallback(snd_SubtitleHook);
}

void snd_PreloadWeaponSounds() {
    if (!snd_IsRunning()) return;
    for (int id = 0; id < 255; ++id)
        if (const WeaponDef* weapon = wpn_GetDef(id)) Preload(*weapon);
    for (int index = 0; index < ammo_GetCount(); ++index) Preload(*ammo_GetDef(index));
}

MusicFiles snd_GetMusicFiles(MusicUse use) {
    const std::string& expansion = game_Start.expansion;
    MusicFiles own =
        use == MUSIC_FOR_MENUS ? MusicFiles{"MENUMUS.SBF", "MENUMUS.BIN"} : MusicFiles{"GAMEMUS.SBF", "GAMEMUS.BIN"};
    if (expansion.empty()) return own;
    std::string name = (use == MUSIC_FOR_MENUS ? "M" : "G") + expansion;
    MusicFiles files{"expansion\\" + expansion + "\\" + name + ".sbf", name + ".bin"};
    return file_Exists(files.bank) ? files : own;
}

void snd_StartMissionMusic() {
    MusicFiles files = snd_GetMusicFiles(MUSIC_FOR_MISSIONS);
    Music_Play(files.bank, files.script, "music");
    Music_SetVolume(cfg_Settings.music_volume);
    for (int word = 1; word < MUSIC_WORDS; ++word) Music_SetVar(word, player_Surroundings.music[word]);
}

void snd_TickMemory() {
    bool nearlyFull = mem_GetUsed() * 100 > MAIN_HEAP_SIZE * MEMORY_FULL_PERCENT;
    if (game_TickCount % MEMORY_CHECK_TICKS == 0 && nearlyFull) snd_ExpireBanks(EXPIRE_SECONDS);
}

void snd_UpdateFrame() {
    mix_SetListener(player_Local);
    snd_SetListener(cine_IsPlaying() ? cine_GetCameraPose() : cam_View.pose);
    if (!snd_IsRunning()) return;
    if (game_IsPaused()) return snd_SilenceLoops();
    snd_LoopRain();
    snd_UpdateLoops(game_WorldTicks);   // which stand still in a pause, as the holds must
    Music_Pump();
}

void snd_StopAll() {
    aud_StopAll();
    snd_ForgetLoopChannels();
}

static bool IsOwnCry(const AudioChannelRequest& request) {
    if (!request.key || request.key != player_Local) return false;
    auto isOf = [&](VoiceLine line) {
        return sndtrig_HasSample(snd_FindVoiceLine(player_Local, line), request.sample);
    };
    return isOf(VOICE_DEATH) || isOf(VOICE_DEATH_K);
}

void snd_StopWorld() {
    for (int channel = 0; channel < AUDIO_CHANNELS; ++channel) {
        bool music = channel == CHANNEL_MUSIC_LEFT || channel == CHANNEL_MUSIC_RIGHT;
        if (!music && !IsOwnCry(aud_GetLiveRequest(channel))) aud_StopChannel(channel);
    }
    snd_ForgetLoopChannels();
}

void snd_Reset() {
    dlgmgr_ClearQueue();
    snd_StopAll();
    snd_StopAllLoops();
    snd_ClearQueues();
    radio_Reset();
    dlgmgr_FreeIdleSamples();
}

void snd_ClearMission() {
    snd_Reset();
    itm_ClearSoundSets();
    dlgmgr_Free();
    snd_FlushBanks();
}

void snd_UnloadBanks() {
    snd_StopAllLoops();
    snd_ClearQueues();
    snd_WarmUp(WARM_UP_END);
    for (SndTrigBank& bank : banks) sndtrig_CloseBank(&bank);
    reportedSamples.clear();
    // Both now find nothing, and so point into no bank.
    snd_BindNamedSounds();
    snd_ResolveProfileSounds();
}

void snd_FlushBanks() {
    for (SndTrigBank& bank : banks) sndtrig_FlushBank(&bank);
}

void snd_ExpireBanks(int seconds) {
    for (SndTrigBank& bank : banks) sndtrig_ExpireBank(&bank, seconds);
}

void snd_FreeIdleSamples() {
    for (SndTrigBank& bank : banks) sndtrig_FreeIdleEntrySamples(&bank);
}

AudioSample* snd_LoadSample(std::string_view fileName) {
    if (game_DebugFlags & DEBUG_PRINT_SAMPLES) hud_AddSystemMessage(fileName, -1, LOG_TICKS);
    const char* fault = nullptr;
    DiskFirst beside(game_Start.loose_file);
    bool inside = file_StaysInside(fileName);   // a bank may come from anybody
    AudioSample* sample = inside ? aud_LoadSample(fileName, &fault) : nullptr;
    if (!inside) fault = "its path leaves the game's folder";
    if (!sample && reportedSamples.emplace(fileName).second)
        log_Problem("%s: the sound cannot be played: %s", text_Printable(fileName).c_str(), fault);
    return sample;
}

void snd_WarmUp(int mode) {
    if (mode == WARM_UP_STEP)
        StepWarmUp();
    else
        warmUp = {.bank = mode == WARM_UP_START ? 0 : MISSION_BANKS};
}
