#include "net/client/talk/calls.h"
#include "audio/game/sound.h"
#include "audio/voices/radio.h"
#include "combat/player/player.h"
#include "game/role.h"
#include "game/ticks.h"
#include "hud/markers.h"
#include "hud/overlays/radio.h"
#include "net/client/client.h"
#include "net/client/handlers/handlers.h"
#include "net/client/players.h"
#include "net/session/send.h"
#include "platform/system/timer.h"
#include "render/faces/faces.h"
#include "world/models/animmap.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/tables.h"

static constexpr int MEDIC_PERIOD = 5 * TICKS_PER_SECOND;
static constexpr int RIDE_CODE = 6, RIDE_SECONDS = 30;
static constexpr int FIRST_GESTURE = 115;   // the animation state of emote 1

// --- Sending

// The server drops what comes faster.
void client_SayNext() {
    std::vector<ClientLine>& unsaid = client_State.unsaid;
    uint32_t now = std::max(time_TickMs(), 1u);
    if (unsaid.empty() || (client_State.said_at && now - client_State.said_at < LINE_PERIOD)) return;
    client_State.said_at = now;
    net_SendToServer(TextRequest{unsaid.front().channel, unsaid.front().text});
    unsaid.erase(unsaid.begin());
}

void client_Say(int channel, std::string_view text) {
    client_State.unsaid.push_back({channel, std::string(text.substr(0, LINE_MOST))});
    client_SayNext();
}

void client_SendRadio(int code) { net_SendToServer(RadioRequest{{code}}); }
void client_SendEmote(int code) { net_SendToServer(EmoteRequest{{code}}); }

void client_CallMedic() {
    int& next = client_State.next_medic_call;
    if (!player_Local || !(player_Local->flags & DCB_DEAD) || game_TickCount < next) return;
    next = game_TickCount + MEDIC_PERIOD;
    net_SendToServer(MedicRequest{dcb_HandleOf(player_Local)});
}

// --- Hearing

static PersonDcb* FindPerson(int index) {
    PersonDcb* person = dcb_AsPerson(dcb_GetObjectChecked(POOL_PEOPLE, index));
    return person && person->item ? person : nullptr;
}

static bool IsMuted(const ClientPlayerEntry* entry, MuteBit what) { return entry && (entry->mute & what); }

static void ShowCall(const RadioCallMessage& call, const ClientPlayerEntry& caller) {
    std::string name = overlay_GetMessageSoundName(call.code, NAME_RADIO | NAME_FOR_MENU, caller.object);
    const char* words = overlay_GetMacroText(name, name.c_str());
    bool placed = call.location >= 0 && call.location < mission_LocationCount;
    std::string place = placed ? ":[" + std::string(mission_LocationNames[call.location]) + ']' : "";
    client_ShowChannelMessage(caller.slot, CHANNEL_TEAM, caller.DisplayName() + place + ": " + words);
}

void client_OnRadioCall(const RadioCallMessage& call) {
    PersonDcb* caller = FindPerson(call.person);
    if (!caller || call.code < 1 || call.code > MESSAGE_NUMBERS) return;
    const ClientPlayerEntry* entry = client_FindPlayer(caller);
    if (entry && !IsMuted(entry, MUTE_CHAT)) ShowCall(call, *entry);
    if (IsMuted(entry, MUTE_VOICE)) return;
    radio_PlaySet(snd_FindSound(overlay_GetMessageSoundName(call.code, NAME_WITH_VOICE | NAME_RADIO, caller)), caller);
    caller->info_mode = 0;
    if (call.code != RIDE_CODE) return;
    caller->info_mode = INFO_WANTS_RIDE;
    caller->info_time = RIDE_SECONDS;
    hud_SetTargetInfo(caller);
}

void client_AgeRideCalls() {
    for (PersonDcb& person : dcb_People())
        if (person.info_time && !--person.info_time) person.info_mode = 0;
}

void client_OnEmote(const EmoteMessage& message) {
    // Thanks, praise, regret, a laugh, a wave, a cheer, a curse, and three that their trade is proud of.
    static constexpr FaceExpression FACES[MESSAGE_NUMBERS] = {FACE_HAPPY, FACE_HAPPY, FACE_SAD,   FACE_HAPPY,
                                                              FACE_HAPPY, FACE_HAPPY, FACE_ANGRY, FACE_SMIRK,
                                                              FACE_SMIRK, FACE_SMIRK};
    PersonDcb* person = FindPerson(message.person);
    if (!person || message.code < 1 || message.code > MESSAGE_NUMBERS) return;
    face_Force(person->face, FACES[message.code - 1], /*changes=*/15);
    int gesture = FIRST_GESTURE + message.code - 1;
    if (person->upper_channel && animmap_HasState(person->upper_channel, gesture)) {
        person->attack_animation = gesture;
        person->attack_frame = 0;
    }
    if (IsMuted(client_FindPlayer(person), MUTE_VOICE)) return;
    std::string name = overlay_GetMessageSoundName(message.code, NAME_WITH_VOICE | NAME_EMOTE_NUMBERS, person);
    snd_Play3D(snd_FindSound(name), person->pose.position, person);
    hud_SetTargetInfo(person);
}
