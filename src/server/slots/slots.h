// Player slots: what the server keeps for each player. Slot 0 is the hosting program's own, in every game.
// The table is made by server_Start and lives until the session stops; a slot never moves, so pointers to it and to
// its weapons stay good that long. Who comes and goes: slots/admit.h.
#pragma once
#include "combat/rules/score/stats.h"
#include "combat/weapons/slots/rounds.h"
#include "combat/weapons/slots/slots.h"
#include "core/bytes/bytes.h"
#include "server/checks/pace.h"
#include "server/fire/shots.h"
#include "server/stats/records.h"
#include "world/objects/dcb/dcb.h"
#include <array>
#include <map>
#include <optional>
#include <span>
#include <string_view>

struct NetworkConnection;
struct PersonDcb;

inline constexpr int PLAYERS_MOST = 64;
inline constexpr int SLOTS_MOST = PLAYERS_MOST + 1;   // on a dedicated server nobody plays in slot 0
inline constexpr uint8_t NO_SLOT = 255;               // as a leader, a vote or a sender; 0 is the host

enum SlotState : int32_t {
    SLOT_FREE,      // or in use and idle
    SLOT_WAITING,   // for the next mission
    SLOT_SETUP,
    SLOT_SETUP_SENT,
    SLOT_WORLD,   // the objects are on their way
    SLOT_WORLD_SENT,
    SLOT_IN_GAME,
    SLOT_AFTER_GAME,
};

enum EntryFlag : uint8_t {
    ENTRY_OWES_MAP = 0x1,       // the map update has not been through the static objects yet
    ENTRY_FREE_LOADOUT = 0x2,   // one change costs nothing
    ENTRY_OWES_ZONE_NOTICE = 0x4,
    ENTRY_HURT_A_PLAYER = 0x8,
    ENTRY_CHOOSING = 0x10,   // an insertion point
};

// In use, and as chosen for each side.
enum SkinPlace { SKIN_IN_USE, SKIN_SIDE_A, SKIN_SIDE_B, SKINS };

// Seconds that they have stood in zones: on the hill they decide the match. And those since they last came into one; 0:
// they are in none.
enum ZoneCounter { ZONE_SECONDS, ZONE_STAY_SECONDS, ZONE_COUNTERS };

enum SlotFlag : uint8_t { SLOT_WANTS_STATISTICS = 0x1 };   // has typed "stat"

enum UpdateMode : int32_t { UPDATE_HOST_ONLY = 1, UPDATE_HOST_PLAYS = 2, UPDATE_REMOTE = 4 };

// Seconds; the server tick counts each down to 0.
struct SlotWaits {
    int32_t armory = 0, respawn = 0, spawn_point = 0;
    int32_t medic = 0;   // the window in which they can be revived
    int32_t voice = 0, radio = 0;
};

// Times of the client's own tick counter, which the server starts at a value that nobody can guess.
struct FireClock {
    bool timed = false;   // on
    uint32_t start = 0, last = 0;
    uint32_t next_allowed = 0;                // a shot's time must lie above it
    int32_t spawn_frame = 0, off_frame = 0;   // server frames
    Pace pace;                                // of their shots
    std::vector<HeldUpShot> held_up;          // the first one flies next
};

// Requests of the consistency checks that they have not answered since they entered.
enum EntryCounter { UNANSWERED_ATTRIBUTES, UNANSWERED_COUNTERS, ENTRY_COUNTERS };

struct WatchedObject {
    DcbHandle handle = DCB_NONE;
    int32_t priority = 0;
};

// The last place that was believed: what they go from there takes time.
struct SlotWay {
    FixedVec place;
    uint8_t place_count = 0;   // the player's, then
    Pace pace;
    FixedVec astray;                      // how far vehicles were elsewhere for them ...
    int32_t tick = 0;                     // ... then
    std::optional<int32_t> unseen_tick;   // when others last had them elsewhere than they said
};

// Where they were, and on which vehicle.
struct CarriedPlace {
    FixedVec at;
    DcbHandle vehicle = DCB_NONE;
    Fixed speed = 0;   // metres a tick; 0: it stood
};
inline constexpr size_t CARRIED_TICKS = 75;

// What the consistency checks remember of a player since they entered: server/checks/.
struct SlotChecks {
    int32_t request_timer = 0, frames_in_game = 0;   // frames
    int next_model = 0;                              // the first of the checksums that they are asked for next
    int32_t models_answered = 0;                     // world tick
    SlotWay way;
    std::array<std::optional<CarriedPlace>, CARRIED_TICKS> carried;   // by the tick; none: not here yet, or dead
};

inline constexpr int REPLICATED_OBJECTS = 1456;   // the people, then the moving things

// What the client was last told of each object.
struct SlotReplication {
    std::array<uint8_t, REPLICATED_OBJECTS> age = {}, sentHeading = {}, sentMotion = {};
    std::array<bool, REPLICATED_OBJECTS> visible = {};   // to them, when it was last tested
};

// So many a second, or in another period, of what a client has us do for others. More would fill the queues of those
// whose line is slow, and so end their connections; or fill the disk, where it is logged.
class Ration {
public:
    bool Take(int most, uint32_t period = 1000);   // milliseconds; false: this period's are used up

private:
    uint32_t since_ = 0;   // milliseconds
    int taken_ = 0;
};

struct ServerPlayerSlot {
    // --- who
    PersonDcb* player = nullptr;   // null between missions
    bool inUse = false;
    bool isHostSlot = false;   // never punted, disconnected or published
    uint8_t clientLevel = 0;
    int32_t number = 0;   // its index; kept when the slot is cleared
    int32_t connectionId = 0;
    NetworkConnection* connection = nullptr;
    SlotState state = SLOT_FREE;
    std::string name, password;
    uint8_t team = 0;                // of who only watches: the one that they asked for; see Side
    uint8_t askedTeam = 0;           // when they came; neither 1 nor 2: any
    std::string_view sideReason;     // why it is not what they expect: a text's name, until they have entered
    uint16_t skin[SKINS] = {};       // SkinPlace; avatar codes
    uint8_t skinBytes[SKINS] = {};   // likewise; the voices
    uint32_t playerClass = 8;
    int32_t squadId = 0;
    uint32_t addTick = 0, enterTick = 0;   // milliseconds of the system
    uint32_t sessionNumber = 0;            // drawn once
    int32_t request3Value = 0;             // not 0: medics learn of them only when they call

    bool isSpectator = false;
    bool spectatorView = false;   // they watch, and cannot be seen
    uint8_t rememberedTeam = 0;   // for which a spectator plays the next mission; 0: they go on watching
    bool noPunt = false;          // never sent away, and hears both sides. Nothing sets it
    bool checksExempt = false;    // for tests, whose frames go by much faster than a client can answer

    // --- in the player list
    uint8_t fireTeamLeader = NO_SLOT, fireTeamRole = 0;
    uint8_t vote = NO_SLOT;
    uint8_t listStatus = 0;   // quality of the connection, 0 to 4
    bool listChanged = false;
    uint8_t flags2 = 0;                  // SlotFlag
    uint32_t lastRequestTick = 0;        // up to which they have used their lines: server_MayTalk; 0: none yet
    uint32_t voteTime = 0;               // of the last vote that others read; 0: none
    uint32_t lastSideSwitch = 0;         // likewise; milliseconds
    Ration reports, doors;               // keys that others are told of, doors that they moved
    Ration loggedShots, refusals;        // of those that are refused; of what nobody can do
    Ration joinings, orders, markings;   // of fire teams

    // --- what their client says of itself, for the debug page; no rule reads it
    std::array<int32_t, 4> qualityReport = {};   // QualityReportRequest
    int32_t enterValue = 0;                      // its build

    // --- score
    PlayerStats stats;
    int32_t lastStat28 = 0;   // the points that the client was last told
    int32_t result = 0;       // server_GetSlotResult
    int32_t scoreTick = 0;    // seconds alive since the last bonus
    uint8_t zoneBits = 0;     // bit 0 in a zone, bit t in one of team t; rebuilt once a second
    int32_t zoneCounters[ZONE_COUNTERS] = {};
    int32_t carrySeconds = 0;
    uint32_t hurtStamp = 0;     // milliseconds of the system
    uint8_t hurtBy = NO_SLOT;   // the player who did it last
    uint32_t hurtByTime = 0;    // likewise
    bool hurtInThisLife = false;
    std::map<uint32_t, int> comradesKilled;   // by their address: server_CountComradeKilled
    int excusedKills = 0;                     // of them, those that do not count
    StatsTimes slotStats[2];                  // SlotRecord; for the reports

    // --- life
    SlotWaits waits;
    int32_t framesFree = 0, framesAlive = 0;
    int32_t deadSeconds = 0;
    int32_t breathCounter = 0;   // steps of 32 frames under water
    bool medicRequested = false;
    bool changesSide = false;      // dies of it, which is no news
    bool givesUp = false;          // dies by their own wish: no medic comes
    bool respawnInPlace = false;   // revived: they come back at revivePoint
    FixedVec revivePoint;
    uint8_t entryFlags = 0;   // EntryFlag
    FireClock fireClock;
    uint8_t lastAim = 0;       // AimFlag of the last shot that they reported
    bool hasDropped = false;   // their weapon, since they died

    // --- weapons
    std::array<WeaponSlot, WEAPON_SLOTS> weapons;
    AmmoPools ammo;
    std::array<uint8_t, 256> armourGrades = {};   // by ammunition index: 0, 1 or 2
    LoadoutList loadoutNames = {};
    std::string loadoutBlock;   // see game/settings/loadout.h

    // --- what is sent to them
    int16_t setupStep = 0, worldStep = 0, worldCursor = 0;
    std::vector<DcbHandle> missedObjects;   // new ones since they began to get the world
    std::vector<Bytes> missedActions;       // of scripts on objects since then: bodies of ScriptMessage
    UpdateMode updateMode = UPDATE_REMOTE;
    uint8_t updateCounter = 0;
    bool halveBudget = false;
    int32_t lastRoundStamp = 0;                    // server frame of the last round that they were given; 0: none
    int32_t pingTimer = 0;                         // frames
    std::array<int32_t, 11> latencySamples = {};   // milliseconds
    int nextSample = 0, sampleCount = 0;
    int minPingCount = 0, maxPingCount = 0;   // pings in a row that were too quick, or too slow
    int32_t lineProblems = 0;                 // packets that failed, since the quality meter looked
    int32_t mapTimer = 0, mapCursor = 0, mapOffset = 0;
    WatchedObject watched[4];
    SlotReplication replication;

    // --- checks
    uint32_t weaponCheckKey = 0, ammoCheckKey = 0;
    SlotChecks checks;
    int32_t entryCounters[ENTRY_COUNTERS] = {};             // EntryCounter
    uint32_t counter = 0;                                   // periods, see server_SendSlotCounter
    uint32_t counterFirstTime = 0, counterPeriodTime = 0;   // milliseconds of the system

    uint8_t Side() const { return isSpectator ? uint8_t{0} : team; }   // 0: they play for none
    // Not who has watched from the beginning; who is out of the game and watches the rest of it has a result.
    bool HasPlayed() const { return !isSpectator || rememberedTeam; }
    bool IsInGame() const { return inUse && state == SLOT_IN_GAME; }
    bool IsPresent() const;   // in the game, alive and to be seen
    // Tells the peer why, and closes. Never the host's own slot or one with noPunt.
    int Disconnect(std::string_view text, int code, std::string_view reason);
};

// --- The table

int server_InitSlotTable(int count);   // 0, or -1 for a count outside 1 to SLOTS_MOST
void server_ResetSlotTable();          // no slots are left
void server_ClearSlot(ServerPlayerSlot* slot);

std::span<ServerPlayerSlot> server_Slots();   // free ones among them
ServerPlayerSlot* server_GetHostSlot();       // null: no server runs

int server_SetSlotName(ServerPlayerSlot* slot, std::string_view name);   // -1: cut at 30 characters
void server_ChangeSlotState(ServerPlayerSlot* slot, SlotState state);
void server_SetSlotState(ServerPlayerSlot* slot, SlotState state);   // and its connection is being set up

// --- Look-ups; null: none. All but the first and the last find only slots in use.

ServerPlayerSlot* server_GetSlot(int index);
ServerPlayerSlot* server_FindSlotByDcb(const DCB* player);
ServerPlayerSlot* server_FindSlotByAddress(uint32_t address, int port);
ServerPlayerSlot* server_FindSlotByNameOrNumber(std::string_view text);   // "*07", or a name that only one has
ServerPlayerSlot* server_FindSlotByAccount(std::string_view account);
ServerPlayerSlot* server_FindFreeSlot();   // the one that has been free longest

uint32_t server_AddressOf(const ServerPlayerSlot& slot);   // 0: they play on the host
int server_CountConnectedSlots();
int server_CountTeamPlayers(int side);   // 0 or 1: teams 1 and 2, without those who only watch
int server_CountSquadMembers(int squadId);
bool server_IsPlayerSlot(const ServerPlayerSlot& slot);   // in use, and not that of a host who does not play
bool server_TakesPart(const ServerPlayerSlot& slot);      // one of these, who does not only watch

// --- Weapons. Null when the object is no player with a slot here.

WeaponSlot* server_GetSlotWeapons(const DCB* player);
AmmoPools* server_GetSlotAmmo(const DCB* player);   // the rounds that they carry
