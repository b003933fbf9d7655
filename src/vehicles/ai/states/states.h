// States of AI vehicles: what a vehicle does now (follow its route, fight, evade, park, die, be dead). A state writes
// the set-points of the vehicle's record; the moves follow them.
// The host runs them, clients only those of vehicles that are over. A vehicle thinks when its countdown runs out (the
// event functions of its class), and gets messages from the pump. Either switches to the state that was requested.
#pragma once
#include "vehicles/ai/messages.h"
#include "vehicles/ai/record.h"
#include <string_view>

// --- Names, as profiles and the debug page have them
int ai_StateFromName(std::string_view name);                   // 0: unknown
const char* ai_StateName(int state);                           // "?" for one without a name
bool ai_IsStateOf(const AiVehicleRecord& record, int state);   // one that a vehicle of its kind can be in

// --- The machine
// For the moves, which turn a parked vehicle into a driven one and back: the state changes as if by itself, without its
// enter, and a switch that was requested stays requested.
void ai_AssumeState(AiVehicleRecord* record, int state);
// Event functions of the vehicles' classes: see ObjectEvent.
void ai_ThinkHelo(DCB* object, int code, int argument);
void ai_ThinkPlane(DCB* object, int code, int argument);
void ai_ThinkGround(DCB* object, int code, int argument);
void ai_ThinkBoat(DCB* object, int code, int argument);
void ai_ThinkTrain(DCB* object, int code, int argument);

void ai_DeliverMessage(VehicleDcb* vehicle, const AiMessage& message);   // by the pump
void ai_ApplyOrder(AiVehicleRecord* record, int order);                  // an AiOrder

// --- Helpers that states and moves share

// Works out where the goal lies. -1: there is nothing to steer to.
int ai_UpdateSteerTarget(AiSteerTarget* steer, const DCB* vehicle);
void ai_TakeRoute(VehicleDcb* vehicle);   // from its MissionAiRecord, after that was changed
// How high the vehicle's position is when it stands on what lies below. With a spread the ground so many metres to each
// side counts too.
Fixed ai_GroundHeightBelow(VehicleDcb* vehicle, Fixed spread);
inline constexpr Fixed FLIGHT_SPREAD = 32 * FIXED_ONE;   // of what flies
void ai_AlertNearby(const VehicleDcb* vehicle);          // its side's vehicles within 100 m
void ai_ForgetObject(const DCB* object);   // it is a wreck or removed: nobody's target or attacker any longer
void ai_ForgetDead(const DCB* person);     // the same of vehicles alone: soldiers notice by themselves
void ai_AssignTargetBySsn(AiVehicleRecord* record, int ssn);

// Motions of wrecks that have come to rest: gravity and water, down to the ground. The first also runs once per think.
void ai_SettleWreck(DCB* wreck);
void ai_FallDebris(DCB* wreck);   // of helicopters

// For the debug page: profile, state and route point. The number of lines, 0 without a record.
inline constexpr int AI_DEBUG_LINES = 5, AI_DEBUG_LINE = 80;
int ai_DebugText(const DCB* vehicle, char (&lines)[AI_DEBUG_LINES][AI_DEBUG_LINE]);
