// Relations: who has targeted, spotted or hit whom, and who has reached which point of a route, by mission group and by
// SSN. The host marks them as they happen, and only the mission's end clears them; the conditions of events ask for
// them, and saves keep them whole. SSNs from 128 on, groups from 64 on and what else lies outside a table take no part.
#pragma once
#include "world/objects/mission/tables.h"

inline constexpr int RELATION_SSNS = 128;

template <int ROWS, int BITS> struct BitTable {
    uint32_t words[ROWS][BITS / 32] = {};
    static constexpr bool Holds(int row, int bit) { return row >= 0 && row < ROWS && bit >= 0 && bit < BITS; }
    void Set(int row, int bit) {
        if (Holds(row, bit)) words[row][bit / 32] |= 1u << bit % 32;
    }
    bool Has(int row, int bit) const { return Holds(row, bit) && words[row][bit / 32] >> bit % 32 & 1; }
};

// One row for each actor, but in group_to_ssn: there the rows are the SSNs, and the bits the groups that did it.
struct EventRelation {
    BitTable<MISSION_GROUPS, MISSION_GROUPS> group_to_group;
    BitTable<RELATION_SSNS, MISSION_GROUPS> ssn_to_group, group_to_ssn;
    BitTable<RELATION_SSNS, RELATION_SSNS> ssn_to_ssn;
};

// Who has reached which points: a word of 32 points for each route.
template <int ROWS> struct RoutePointTable { BitTable<MISSION_ROUTES, ROUTE_POINTS> of[ROWS]; };

struct EventRelations {
    EventRelation targeted, spotted, hit;
    RoutePointTable<MISSION_GROUPS> group_points;
    RoutePointTable<RELATION_SSNS> ssn_points;
};
extern EventRelations evt_Relations;

void evt_MarkGroupTargetsGroup(int actorGroup, int targetGroup);
void evt_MarkSsnTargetsGroup(int actorSsn, int targetGroup);
void evt_MarkGroupTargetsSsn(int actorGroup, int targetSsn);
void evt_MarkSsnTargetsSsn(int actorSsn, int targetSsn);
void evt_MarkGroupSpotsGroup(int actorGroup, int targetGroup);
void evt_MarkSsnSpotsGroup(int actorSsn, int targetGroup);
void evt_MarkGroupSpotsSsn(int actorGroup, int targetSsn);
void evt_MarkSsnSpotsSsn(int actorSsn, int targetSsn);
void evt_MarkGroupHitsGroup(int actorGroup, int targetGroup);
void evt_MarkSsnHitsGroup(int actorSsn, int targetGroup);
void evt_MarkGroupHitsSsn(int actorGroup, int targetSsn);
void evt_MarkSsnHitsSsn(int actorSsn, int targetSsn);

// All four directions of a kind. For the host.
void evt_MarkTargets(const DCB* actor, const DCB* target);
void evt_MarkSpots(const DCB* actor, const DCB* target);
void evt_MarkHits(const DCB* actor, const DCB* target);

void evt_MarkGroupWaypoint(int group, int route, int point);
void evt_MarkSsnWaypoint(int ssn, int route, int point);
void evt_MarkPlayersWaypoints();   // those of their route that players stand at; as group 1 or, on other teams, 2
