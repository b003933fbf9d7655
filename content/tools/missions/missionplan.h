// A mission's plan, for what mark-up cannot say: NAME.plan beside NAME.npj, in the language of script.h. It gives names
// to the numbers of the .npj, and its events use those names; so does NAME.wac, where "@" stands before them.
//
//     include NAME                       what NAME.plan beside it declares; it has no events
//     scenery island [2000]              with the houses, plants, sounds and paths of world/island.npj, their numbers
//                                        2000 higher
//     scenery harbour                    a second one may follow: world/harbour.scenery, which is no mission
//     saves 3                            that the player has
//     minutes 8                          within which an end is rewarded
//     sun 190 [30]                       its compass bearing at the mission's beginning, and perhaps its height, in
//                                        degrees. Later it follows the clock
//     moon 160                           the same of the moon, which gives the light from 18:45 to 6:00
//
//     object NAME SSN                    somebody or something of the .npj
//     route NAME NUMBER                  one of its routes
//     marker NAME SSN [EFFECT]           one of its effect markers: a place for actions, and perhaps an effect
//     variable NAME NUMBER               of the script's V0 to V255
//     group NAME OBJECT ...              a mission group
//     armed SHIP GUN ...                 objects: guns that ride at the points "agun" of a vehicle's model
//     area NAME X Y X2 Y2                two corners in metres, x east and y north
//     boundary NAME X Y X2 Y2            an area that the player should not leave
//     zone KIND X Y X2 Y2 VALUE          health, mana, reverb, location or music; or "next" and a mission's name
//     goal NAME SSN TEXT [with_next]     the next of the player's waypoints, and the number of its text in "WPNames"
//     win NAME SCORE [result]            a condition; its number, counted from 1, is also that of its texts
//     lose NAME [result]                 "result": its message is the mission's result, too
//
//     event NAME [again SECONDS] [after SECONDS] [start | end]
//         when player is in village      and, or, xor: taken from the top down; "when not", "and not" ...
//         reach GOAL                     it completes the waypoint: one event at most
//         do met village                 phrases.cpp has all conditions and actions
//     end
#pragma once
#include "missions/load/markup.h"
#include "script.h"
#include <map>

// What a phrase says: a type, a subtype and up to five values.
struct PlannedAct {
    int32_t type = 0, subtype = 0;
    int32_t values[5] = {};
    bool operator==(const PlannedAct&) const = default;
};

class PlanNames {
public:
    void Add(const Words& line, const std::string& kind, const std::string& name, int32_t number);
    int32_t Find(const Words& line, const std::string& kind, const std::string& name) const;
    bool Has(const std::string& kind, const std::string& name) const;
    std::string NameOf(const std::string& kind, int32_t number) const;   // or the number
    std::string InScript(const std::string& name) const;   // its number, or "V102" of a variable; empty: there is none

private:
    struct Named {
        std::string kind;
        int32_t number;
    };
    std::map<std::string, Named> names_;
};

// phrases.cpp. What is not understood fails the build.
PlannedAct plan_ReadCondition(Words& line, const PlanNames& names);
PlannedAct plan_ReadAction(Words& line, const PlanNames& names);
std::string plan_SayCondition(const PlannedAct& act, const PlanNames& names);
std::string plan_SayAction(const PlannedAct& act, const PlanNames& names);

class MissionPlan {
public:
    // Reads it, and completes the objects, routes and header of the mission by it.
    MissionPlan(const MakeSource& source, MarkupMission* mission);
    bool HasScenery() const { return hasScenery_; }
    void AddTo(MissionFile* file) const;   // areas, zones and events
    std::string Describe() const;          // the events in words
    // A script with the numbers in place of "@names".
    std::vector<std::string> Resolve(const MakeSource& script) const;

private:
    void Declare(const std::string& what, Words& line);
    void AddEvent(Script* script, Words& line);
    void AddEventLine(const std::string& what, Words& line);
    void AddScenery(Words& line);
    void SetSky(Words& line, bool moon);
    void AddGroup(Words& line);
    void AddGuns(Words& line);
    void AddArea(Words& line, bool boundary);
    void AddZone(Words& line);
    void AddGoal(Words& line);
    void AddResult(Words& line, bool win);
    MissionObjectRecord& Record(Words& line, int ssn);

    const MakeSource source_;
    MarkupMission* mission_;
    PlanNames names_;
    std::vector<std::string> eventNames_;
    std::vector<MissionArea> areas_;
    std::vector<MissionZone> zones_;
    EventBlock events_;
    bool hasScenery_ = false;
    int groups_ = 0, sets_ = 0, markers_ = 0, wins_ = 0, losses_ = 0;
};
