#include "net/client/fireteams.h"
#include "audio/game/sound.h"
#include "audio/voices/radio.h"
#include "audio/voices/voices.h"
#include "combat/player/aim/goals.h"
#include "combat/player/player.h"
#include "core/text/format.h"
#include "game/actions/actions.h"
#include "game/role.h"
#include "game/text/colours.h"
#include "game/text/gametext.h"
#include "game/text/messages.h"
#include "game/ticks.h"
#include "hud/messageline.h"
#include "hud/overlays/tips.h"
#include "menu/ingame.h"
#include "net/client/client.h"
#include "net/client/players.h"
#include "net/messages/players.h"
#include "net/session/send.h"
#include "world/objects/dcb/pools.h"

static void SoundFireTeam() { snd_Play2D(snd_Named.mp_command1); }

// Once in four seconds, as on the radio: the world makes way for voices, and whoever asks without end would silence it.
static void Speak(const ClientPlayerEntry& player, VoiceLine line) {
    static constexpr uint32_t KEY = 0x46540000;
    if (!player.object || (player.mute & MUTE_VOICE)) return;
    if (snd_StartCooldown(KEY + static_cast<uint32_t>(player.slot), 4 * TICKS_PER_SECOND))
        radio_PlaySet(snd_FindVoiceLine(player.object, line), player.object);
}

// "$action$" becomes its keys.
static void Tell(const char* key, std::string_view name) {
    hud_AddSystemMessage(txt_Fill(mrclippy_ExpandText(text_GetGameString("HUD", key)), {text_Literal(name)}),
                         static_cast<int>(COLOUR_YELLOW), LOG_TICKS);
}

// --- Requests

void client_SendJoinFireTeam(int leader) {
    net_SendToServer(FireTeamRequest{leader});
    if (leader != client_State.slot && player_Local)
        radio_PlaySet(snd_FindVoiceLine(player_Local, VOICE_RECRUIT_ACCEPT), player_Local);
}

void client_SendRecruit(int slot) {
    net_SendToServer(RecruitRequest{client_State.slot, slot});
    SoundFireTeam();
}

void client_SendFireTeamAssign(int fireTeam, std::span<const uint8_t> slots) {
    net_SendToServer(AssignRequest{fireTeam, {slots.begin(), slots.end()}});
}

void client_SendOrder(int line, std::span<const uint8_t> slots, std::string_view text) {
    net_SendToServer(OrdersRequest{line, std::string(text), {slots.begin(), slots.end()}});
}

void client_SendGoCode(int code) { net_SendToServer(GoCodeRequest{{client_State.slot, code}}); }
void client_SendTeamChange() { net_SendToServer(SwitchSidesRequest{}); }
void client_SendVote(int slot) { net_SendToServer(VoteRequest{slot}); }

void client_SendWaypoint(int target, const MarkerDcb* marker) {
    FixedVec position = marker->pose.position;
    position.z = (position.z & ~UINT8_MAX) | dcb_GetIndex(POOL_WAYPOINTS, marker);
    net_SendToServer(WaypointRequest{target, marker->name, position});
}

void client_SendWaypointDelete(MarkerDcb* marker) {
    net_SendToServer(DeleteWaypointRequest{{dcb_HandleOf(marker)}});
    player_DeleteObject(marker);
}

// --- Who follows whom

static void ResendWaypoints(int slot) {
    for (const MarkerDcb& marker : dcb_Waypoints())
        if (marker.item && player_Local && marker.sender == player_Local) client_SendWaypoint(slot, &marker);
}

// Their last leader's waypoints lead them no more, and nobody would take them away later.
static void DeleteForeignWaypoints() {
    for (MarkerDcb& marker : dcb_Waypoints())
        if (marker.item && marker.sender != player_Local) player_DeleteObject(&marker);
}

void client_OnFireTeam(const FireTeamMessage& message) {
    ClientPlayerEntry* member = client_GetPlayer(message.member);
    if (!member) return;
    if (member->slot == client_State.slot && member->leader != message.leader) DeleteForeignWaypoints();
    member->leader = message.leader;
    member->fire_team = 0;
    if (message.leader != client_State.slot || message.leader == NOBODY) return;
    if (!(member->mute & MUTE_CHAT)) Tell("HUD_CMAP_JOIN", member->DisplayName());
    Speak(*member, VOICE_RECRUIT_ACCEPT);
    ResendWaypoints(member->slot);
}

void client_OnRecruit(const RecruitMessage& message) {
    const ClientPlayerEntry* recruiter = client_GetPlayer(message.recruiter);
    if (!recruiter) return;
    Speak(*recruiter, VOICE_RECRUIT);
    bool hasKey = !inp_FormatBinding(ACTION_COMMAND_MAP).empty();
    if (!(recruiter->mute & MUTE_CHAT))
        Tell(hasKey ? "HUD_CMAP_RECRUIT_HOW" : "HUD_CMAP_RECRUIT", recruiter->DisplayName());
}

void client_OnAssign(const AssignMessage& message) {
    static constexpr const char* NAMES[] = {"STR_CMAP_NOFIRETEAM", "STR_CMAP_FIRETEAMA", "STR_CMAP_FIRETEAMB",
                                            "STR_CMAP_FIRETEAMC"};
    ClientPlayerEntry* member = client_GetPlayer(message.slot);
    if (!member) return;
    member->fire_team = message.fire_team < std::ssize(NAMES) ? message.fire_team : 0;
    const ClientPlayerEntry* leader = client_GetPlayer(member->leader);
    if (message.slot != client_State.slot || !leader || (leader->mute & MUTE_CHAT)) return;
    if (!(leader->mute & MUTE_VOICE)) SoundFireTeam();
    Tell("HUD_CMAP_SETFIRETEAM", text_GetGameString("Menu", NAMES[member->fire_team]));
}

// --- What the leader says

void client_OnOrders(const OrdersMessage& message) {
    if (!message.text.empty()) SoundFireTeam();
    hud_SetOrdersLine(message.line, text_Printable(message.text));
}

void client_OnGoCode(const GoCodeMessage& message) {
    const ClientPlayerEntry* leader = client_GetPlayer(message.leader);
    if (leader) mainmenu_AnnounceGoCode(message.leader, message.code, leader->mute);
}

static int& SenderIndex(const MarkerDcb* marker) {
    static int indexes[WAYPOINTS_MOST];
    return indexes[dcb_GetIndex(POOL_WAYPOINTS, marker)];
}

// The height's last byte is the marker's index at its sender: remembered, for the day when they delete it.
void client_OnWaypoint(const WaypointMessage& message) {
    DCB* sender = dcb_GetObjectChecked(POOL_PEOPLE, message.sender);
    if (!sender || !sender->item) return;
    const MarkerDcb* marker =
        player_ReceiveWaypoint(message.position.x, message.position.y, text_Printable(message.name), sender);
    if (marker) SenderIndex(marker) = message.position.z & UINT8_MAX;
}

void client_OnDeleteWaypoint(const DeleteWaypointMessage& message) {
    const ClientPlayerEntry* self = client_GetPlayer(client_State.slot);
    const ClientPlayerEntry* leader = self ? client_GetPlayer(self->leader) : nullptr;
    if (!leader || !leader->object || message.object >> 12 != POOL_WAYPOINTS) return;
    for (MarkerDcb& marker : dcb_Waypoints())
        if (marker.item && marker.sender == leader->object && SenderIndex(&marker) == (message.object & UINT8_MAX))
            return player_DeleteObject(&marker);
}
