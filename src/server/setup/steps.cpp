// The set-up steps: what is played, by which rules, and the mission's header.
#include "combat/weapons/availability.h"
#include "game/game.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "missions/load/records.h"
#include "net/messages/mission.h"
#include "net/session/manager.h"
#include "net/session/peers.h"
#include "net/session/send.h"
#include "net/session/session.h"
#include "server/rules/spawn/spawnqueues.h"
#include "server/server.h"
#include "server/setup/setup.h"
#include "server/slots/slots.h"
#include "server/talk/commandwords.h"
#include "vexa/np/protocol.h"
#include "world/env/daytime.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/mission/tables.h"
#include "world/objects/seats/seats.h"

// --- What they ask first

void server_OnMissionStart(ServerPlayerSlot* slot, const MissionStartRequest&) {
    net_Send(ToSlot(slot), SpectatorStateMessage{slot->isSpectator, slot->team});
}

void server_BeginStep(ServerPlayerSlot* slot, SlotState state) {
    if (PersonDcb* player = slot->player) {
        spawn_RemoveFromQueues(slot);
        dcb_ServerDismount(player);
        player->flags |= DCB_HIDDEN;
    }
    server_SetSlotState(slot, state);
    slot->setupStep = slot->worldStep = slot->worldCursor = 0;
    slot->missedObjects.clear();
    slot->missedActions.clear();
}

// Not in the middle of a game: whoever enters is protected for some seconds, and would be so for ever.
void server_OnSetup(ServerPlayerSlot* slot, const SetupRequest&) {
    if (!slot->isHostSlot && !slot->IsInGame()) server_BeginStep(slot, SLOT_SETUP);
}

// --- The steps

static constexpr int STEP_NAMES = 8, STEP_SETTINGS = 9, STEP_FIRST_WORD = 10, STEP_MISSION = 16;

static GameSettingsMessage DescribeSettings() {
    static constexpr int NO_KILL_LIMIT = 65000, UNUSUAL_KILLS = 500;
    const MatchRules& rules = game_Match;
    GameSettingsMessage settings{
        .time_limit = rules.time_limit,
        .hill_limit = rules.kothlimit < 1 ? GameSettingsMessage::NO_HILL_LIMIT : rules.kothlimit,
        .replay = rules.replay,
        .game_type = game_Start.game_type,
        .sides = rules.mp_numteams,
        .kill_limit = rules.max_kills == UNUSUAL_KILLS ? NO_KILL_LIMIT : rules.max_kills,
        .timeout = game_Role.network_game ? net_Manager.protocol->hostParams[NP_SILENCE_LIMIT] / 1000 : 0,
        .start_delay = rules.startdelay,
        .buildings_break = rules.destroybuild,
        .death_messages = rules.deathmessages,
        .difficulty = static_cast<uint8_t>(game_Start.difficulty),
        .server_flags = net_ComputeServerFlags()};
    // The clock as it stands now and the day's length, 2 bytes each; overcast; time of day.
    auto clock = static_cast<uint16_t>(env_GetTimeOfDay() >> 16);
    auto length = static_cast<uint16_t>(mission_Header.day_length);
    uint8_t bytes[] = {static_cast<uint8_t>(clock),
                       static_cast<uint8_t>(clock >> 8),
                       static_cast<uint8_t>(length),
                       static_cast<uint8_t>(length >> 8),
                       static_cast<uint8_t>(std::clamp(envState.Overcast.current >> 8, 0, 255)),
                       static_cast<uint8_t>(game_Session.time_of_day)};
    std::ranges::copy(bytes, settings.environment);
    return settings;
}

void server_SendRules() {
    if (!server_State.join_steps) return;   // the next mission brings them
    net_Send(TO_REMOTE_SLOTS, DescribeSettings());
    server_SendOptions();
    server_SendGameInfo(TO_REMOTE_SLOTS);
}

void server_SendWeaponAvailability(const Recipients& to) {
    WeaponAvailabilityMessage message;
    for (size_t weapon = 0; weapon < game_WeaponAvailability.size(); ++weapon)
        if (uint8_t state = game_WeaponAvailability[weapon]; state == 0 || state == 2)
            message.entries.push_back({static_cast<uint8_t>(weapon), state});
    net_Send(to, std::move(message));
}

static void SendMission(ServerPlayerSlot* slot) {
    net_Send(ToSlot(slot), SetupBeginsMessage{});
    ByteWriter header;
    mission_WriteHeader(&header, mission_Header);
    net_Send(ToSlot(slot), MissionHeaderMessage{header.Release()});
    server_SendWeaponAvailability(ToSlot(slot));
    net_Send(ToSlot(slot), ClassAvailabilityMessage{server_AllowedClasses()});
    net_Send(ToSlot(slot), SetupEndsMessage{});
    server_SetSlotState(slot, SLOT_SETUP_SENT);
}

static void SendCommandWord(const ServerPlayerSlot* slot, size_t index) {
    std::vector<CommandWordMessage> words = server_ListCommandWords(slot->clientLevel);
    if (index < words.size()) net_Send(ToSlot(slot), words[index]);
}

void server_SetupStep(ServerPlayerSlot* slot) {
    slot->setupStep = std::max<int16_t>(slot->setupStep, STEP_NAMES);
    int step = slot->setupStep++;
    if (step == STEP_NAMES) {
        net_Send(ToSlot(slot), MissionNamesMessage{net_Manager.session.name, game_Start.mission_file});
    } else if (step == STEP_SETTINGS) {
        net_Send(ToSlot(slot), DescribeSettings());
    } else if (step < STEP_MISSION) {
        SendCommandWord(slot, static_cast<size_t>(step - STEP_FIRST_WORD));
    } else {
        slot->setupStep = 0;
        SendMission(slot);
    }
}

void server_SendBriefing(const ServerPlayerSlot* slot) {
    BriefingMessage briefing{text_GetMissionString("info", "briefing3"), text_GetMissionString("info", "briefing2")};
    if (briefing.first.empty()) briefing.first = text_GetMissionString("info", "briefing");
    if (!briefing.first.empty() || !briefing.second.empty()) net_Send(ToSlot(slot), std::move(briefing));
}
