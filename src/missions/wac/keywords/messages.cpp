// Keywords that speak to the player: texts, sounds, and the end of the mission.
#include "game/text/messages.h"
#include "audio/banks/sample.h"
#include "audio/game/sound.h"
#include "audio/mission.h"
#include "audio/voices/radio.h"
#include "core/files/files.h"
#include "game/actions/actions.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "game/ticks.h"
#include "hud/overlays/overlays.h"
#include "missions/events/orders.h"
#include "missions/wac/keywords/handlers.h"
#include "missions/wac/program.h"
#include "missions/wac/wac.h"
#include "server/rules/gameover.h"
#include "world/objects/dcb/pools.h"

// --- Texts

static std::string WithNumber(std::string_view text, int32_t number) {
    return std::string(text) + " " + std::to_string(number);
}

void wac_ShowMessage(std::string_view text) { hud_AddSystemMessage(text, /*colour=*/-1, LOG_TICKS); }

int32_t wac_ShowNumber(std::string_view text, int32_t number) {
    wac_ShowMessage(WithNumber(text, number));
    return 1;
}

// A host's mission speaks to its guests through this, too: each reads their own keys.
int32_t wac_ShowInChat(std::string_view text) {
    hud_AddChatMessage(inp_NameKeys(text), /*colour=*/-1, LOG_TICKS);
    return 1;
}
int32_t wac_ShowNumberInChat(std::string_view text, int32_t number) { return wac_ShowInChat(WithNumber(text, number)); }

// --- Sounds

int32_t wac_PlayAtTarget(int32_t sound, int32_t target) {
    MarkerDcb* marker = order_FindMarker(target);
    if (!marker) return 1;
    snd_Play3D(snd_GetSetByNumber(sound), marker->pose.position, marker);
    return 0;
}

// How long a wave lasts follows from its file, not from the device: a mission must go the same way without one.
static int32_t TicksOf(const AudioSample& sample) {
    static constexpr int64_t RATE = 44100;
    int64_t rate = RATE * sample.rate_step / FIXED_ONE;
    return static_cast<int32_t>(int64_t{sample.frames} * TICKS_PER_SECOND / std::max<int64_t>(rate, 1));
}

// Clients are told the name, too, so it must be a bare one.
static bool Speak(std::string_view fileName, DCB* speaker, DCB* listener, Fixed range) {
    if (!file_IsBareName(fileName)) return false;
    const AudioSample* sample = radio_PlayOwnFile(fileName, speaker, listener, range);
    wac_Values.wave_end = sample ? game_WorldTicks + TicksOf(*sample) : 0;
    return sample;
}

int32_t wac_PlayWave(std::string_view fileName) {
    return !player_Local || !Speak(fileName, player_Local, /*listener=*/nullptr, /*range=*/0);
}
bool wac_Speak(DCB* speaker, std::string_view fileName, Fixed range) {
    return speaker && speaker->item && Speak(fileName, speaker, speaker, range);
}
int32_t wac_SpeakTo(DCB* listener, std::string_view fileName) {
    return Speak(fileName, player_Local, listener, /*range=*/0);
}
bool wac_IsWaveOver() { return game_WorldTicks >= wac_Values.wave_end; }

// --- The end

int32_t wac_EndMission(int32_t result) {
    static constexpr int32_t TEAMS = 4;
    if (result < 0 || result > TEAMS) return 0;
    server_GameOver(result);
    return 1;
}

int32_t wac_Lose(int32_t victim) {
    if (victim != 0 && victim != 1) return 0;
    const char* key = victim == 0 ? "STRMISC_KILLEDGREEN" : "STRMISC_KILLEDBLUE";
    const char* text = text_GetGameString("Misc", key);
    overlay_PostSystemMessage(text, /*value=*/0, key);
    overlay_SetFailureText(text);
    overlay_SetDirectiveText(text, /*won=*/false);
    server_GameOver(2);
    return 1;
}
