// What is played and by which rules, as the server says it before the mission loads.
#include "combat/rules/spectator.h"
#include "combat/weapons/availability.h"
#include "core/files/files.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/game.h"
#include "game/role.h"
#include "missions/load/records.h"
#include "net/client/client.h"
#include "net/client/joining/joining.h"
#include "net/client/joining/state.h"
#include "net/session/send.h"
#include "net/session/session.h"

// Whether they watch comes with each world update.
void client_OnSpectatorState(const SpectatorStateMessage& message) {
    // A message that says they do not watch changes nothing here.
    if (!message.spectator) return;
    game_Session.kill_list = true;
    spectator_CycleTarget(0);   // whom they followed may have another place now
}

// --- Names. They become file names.

static void TakeMissionFile(const std::string& name) {
    // A host has chosen its own mission and keeps it. A refused name likewise leaves the earlier
    // one standing.
    if (game_Role.host) return;
    if (name.empty() || !file_IsBareName(name)) {
        log_Problem("The server names no mission file but \"%s\"", text_Printable(name).c_str());
        return;
    }
    game_Start.mission_file = name;
    game_Start.loose_file = !file_ExistsAny(name);   // an author's: who has its texts and sounds, too, has them beside
}

void client_OnMissionNames(const MissionNamesMessage& message) {
    client_State.server_name = text_Printable(message.server);
    TakeMissionFile(message.mission_file);
}

// --- The mission's summary and the server's options; server/setup/downloads.cpp has their layouts

static void TakeField(const std::string& name, ByteReader value) {
    // The reader is a copy that covers this one field, so whatever is read or left over does not
    // move the caller's place. Texts are cut to fixed lengths, and a name that is not listed is
    // passed over.
    if (name_Same(name, "SERVERNAME"))
        client_State.server_name = text_Printable(value.Text(std::min<size_t>(value.Left(), 31)));
    else if (name_Same(name, "MISSIONNAME"))
        client_State.mission_title = text_Printable(value.Text(std::min<size_t>(value.Left(), 63)));
    else if (name_Same(name, "GAMETYPE"))
        game_Start.game_type = value.I32();
    else if (name_Same(name, "CUSTOMTEXT"))
        client_State.server_message = text_Printable(value.Text(std::min<size_t>(value.Left(), 511)));
    else if (name_Same(name, "MISSIONFILENAME"))
        TakeMissionFile(value.Text(std::min<size_t>(value.Left(), NAME_MOST)));
    else if (name_Same(name, "EXP_FANFARE")) {
        client_State.fanfare_low = value.U8();
        client_State.fanfare_high = value.U8();
    }
}

void client_OnServerInfoPiece(const ServerInfoPieceMessage& piece) {
    BlockDownload& block = client_Setup.server_info;
    // Take decides whether the piece belongs to the download. A refused one causes no request, so
    // the chain goes on only from pieces that were accepted.
    if (game_Role.host || !block.Take(piece.version, piece.total, piece.offset, piece.data)) return;
    if (!block.complete) {
        // Each accepted piece asks for the next, with the version and the size held so far.
        // client_DownloadMissionInfo sends only the first request.
        net_SendToServer(ServerInfoPieceRequest{{block.version, static_cast<uint32_t>(block.Size())}});
        return;
    }
    ByteReader fields = block.Reader();
    while (fields.Left() && !fields.Failed()) {
        // A field is a name with a closing zero, a 32-bit length and that many bytes. GAMETYPE
        // with a 4-byte number takes 9 + 4 + 4 = 17 bytes. A length beyond the end of the block
        // stops the loop, while the fields before it stay taken.
        std::string name = fields.TextZ();
        uint32_t length = fields.U32();
        if (!fields.Failed() && fields.Fits(length))
            TakeField(name, fields.Part(length));
        else
            fields.Fail();
    }
}

void client_OnSessionRecordPiece(const SessionRecordPieceMessage& piece) {
    // The rules begin at byte 44 and each text fills 32 bytes. The two numbers reach to 52, the
    // three texts to 148, two flags and two skipped bytes to 152, and the dice to 156; a shorter
    // record fails.
    static constexpr size_t RULES = 44, TEXT = 32;
    BlockDownload& block = client_Setup.session_record;
    if (game_Role.host || !block.Take(piece.version, piece.total, piece.offset, piece.data)) return;
    if (!block.complete) {
        net_SendToServer(SessionRecordPieceRequest{{block.version, static_cast<uint32_t>(block.Size())}});
        return;
    }
    ByteReader record = block.Reader();
    record.Seek(RULES);
    int32_t rules = record.I32(), unlimitedVehicles = record.I32();
    std::string server = record.Text(TEXT), mission = record.Text(TEXT);
    record.Skip(TEXT);
    // The first byte is reversed: 0 turns the icons on. The second is taken as it stands.
    bool gpsIcons = !record.U8(), enemyTags = record.U8();
    record.Skip(2);
    uint32_t wreckDice = record.U32();
    // Everything is read into locals first, so that a record that is too short changes none of the
    // rules.
    if (record.Failed()) return;
    game_Session.wreck_dice = wreckDice;
    game_Match.mpattrib = rules;
    game_Match.unlimited_vehicles = unlimitedVehicles != 0;
    game_Match.mp_gpsicons = game_Start.gps_icons = game_Options.gps_icons = gpsIcons;
    game_Match.enemy_tags = enemyTags;
    client_State.server_name = text_Printable(server);
    TakeMissionFile(mission);
}

// --- The set-up steps

static void TakeClock(const uint8_t (&bytes)[6]) {
    // Two bytes make a number, the low one first: 0x2C and 0x01 give 300. The fifth byte is not
    // read, and the time of day is held to 4 at most.
    client_Setup.clock = static_cast<int16_t>(bytes[0] | bytes[1] << 8);
    client_Setup.day_length = static_cast<int16_t>(bytes[2] | bytes[3] << 8);
    game_Session.time_of_day = std::min<int>(bytes[5], 4);
}

void client_OnGameSettings(const GameSettingsMessage& settings) {
    if (game_Role.host) return;
    MatchRules& rules = game_Match;
    rules.time_limit = std::clamp(settings.time_limit, 0, 10000);
    // The message has a value of its own for no limit; in the rules that is 0.
    rules.kothlimit = settings.hill_limit == GameSettingsMessage::NO_HILL_LIMIT ? 0 : settings.hill_limit;
    rules.replay = settings.replay;
    // There are four sides or two: a 3 or a 0 also becomes 2.
    rules.mp_numteams = settings.sides == 4 ? 4 : 2;
    rules.max_kills = settings.kill_limit;
    rules.startdelay = settings.start_delay;
    rules.destroybuild = settings.buildings_break;
    rules.deathmessages = settings.death_messages;
    rules.mp_permanent_death = (settings.server_flags & SERVER_PERMANENT_DEATH) != 0;
    rules.mp_allowsniperscopezoom = (settings.server_flags & SERVER_FREE_SNIPER_ZOOM) != 0;
    game_Options.free_sniper_zoom = rules.mp_allowsniperscopezoom;
    game_Start.game_type = settings.game_type;
    game_Start.difficulty = std::min<int>(settings.difficulty, 2);
    if (!client_State.entered) game_Session.time_left = game_GetTimeLimit();   // later the world update has it
    client_State.server_flags = settings.server_flags;
    TakeClock(settings.environment);
}

// Every name in it is opened as a file.
static bool HasBareNames(const MissionHeader& header) {
    // An empty name is allowed and stands for no file. One bad name is enough to refuse the whole
    // header.
    for (const char* name : {header.terrain, header.environment, header.dialogue, header.tileset})
        if (*name && !file_IsBareName(name)) {
            log_Problem("The server's mission names the file \"%s\"", text_Printable(name).c_str());
            return false;
        }
    return true;
}

void client_OnMissionHeader(const MissionHeaderMessage& message) {
    ByteReader data(message.header);
    MissionHeader header;
    // Read into a local, so that a refused header leaves client_Setup as it was. has_header then
    // stays false and client_BeginWorld gives up.
    if (game_Role.host || !mission_ReadHeader(&data, &header) || !HasBareNames(header)) return;
    header.area_count = header.weapon_length = header.available_length = 0;   // none of these comes with it
    // The server's clock replaces the header's only if the game settings came before the header.
    // Otherwise the header's own values stay.
    if (client_Setup.clock) header.time_of_day = *client_Setup.clock;
    if (client_Setup.day_length) header.day_length = *client_Setup.day_length;
    client_Setup.header = header;
    client_Setup.has_header = true;
}

void client_OnWeaponAvailability(const WeaponAvailabilityMessage& message) {
    if (game_Role.host) return;
    // The message lists exceptions: all weapons go back to 1, then 0 or 2 is entered where it is
    // named. An entry with another state, or with a weapon beyond the table, leaves the 1.
    game_WeaponAvailability.fill(1);
    for (const WeaponAvailabilityMessage::Entry& entry : message.entries)
        if (entry.weapon < game_WeaponAvailability.size() && (entry.state == 0 || entry.state == 2))
            game_WeaponAvailability[entry.weapon] = entry.state;
}

void client_OnClassAvailability(const ClassAvailabilityMessage& message) { client_State.classes = message.classes; }
// Ends the wait in client_SendBackToSetup. Whether a usable header came by then is asked later, by
// client_BeginWorld.
void client_OnSetupEnds(const SetupEndsMessage&) { client_Setup.setup_done = true; }
