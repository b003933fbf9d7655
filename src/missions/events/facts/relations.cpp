/*
 * Fills the bit tables that record who targeted, spotted or hit whom and who reached which route
 * point. The functions that take two objects split the act into four marks, by group and by SSN on
 * either side, and the single marks each set one bit in evt_Relations. Players' waypoints are
 * found by comparing positions with the markers of their route. Marks are only added here, so
 * marking the same pair again changes nothing.
 */
#include "missions/events/facts/relations.h"
#include "world/objects/dcb/pools.h"
#include <algorithm>

EventRelations evt_Relations;

// The actor picks the row and the target the bit: group 5 targeting group 40 sets bit 8 of word 1
// in row 5, as 40 is 32 + 8.
void evt_MarkGroupTargetsGroup(int actor, int target) { evt_Relations.targeted.group_to_group.Set(actor, target); }
void evt_MarkSsnTargetsGroup(int actor, int target) { evt_Relations.targeted.ssn_to_group.Set(actor, target); }
// The arguments change places because the rows of this table are SSNs. Group 3 targeting SSN 100
// sets bit 3 of row 100; the other way round, bit 100 would lie outside the 64 groups and the mark
// would be dropped.
void evt_MarkGroupTargetsSsn(int actor, int target) { evt_Relations.targeted.group_to_ssn.Set(target, actor); }
void evt_MarkSsnTargetsSsn(int actor, int target) { evt_Relations.targeted.ssn_to_ssn.Set(actor, target); }
void evt_MarkGroupSpotsGroup(int actor, int target) { evt_Relations.spotted.group_to_group.Set(actor, target); }
void evt_MarkSsnSpotsGroup(int actor, int target) { evt_Relations.spotted.ssn_to_group.Set(actor, target); }
void evt_MarkGroupSpotsSsn(int actor, int target) { evt_Relations.spotted.group_to_ssn.Set(target, actor); }
void evt_MarkSsnSpotsSsn(int actor, int target) { evt_Relations.spotted.ssn_to_ssn.Set(actor, target); }
void evt_MarkGroupHitsGroup(int actor, int target) { evt_Relations.hit.group_to_group.Set(actor, target); }
void evt_MarkSsnHitsGroup(int actor, int target) { evt_Relations.hit.ssn_to_group.Set(actor, target); }
void evt_MarkGroupHitsSsn(int actor, int target) { evt_Relations.hit.group_to_ssn.Set(target, actor); }
void evt_MarkSsnHitsSsn(int actor, int target) { evt_Relations.hit.ssn_to_ssn.Set(actor, target); }

// Both objects are read without a test, so neither may be null.
void evt_MarkTargets(const DCB* actor, const DCB* target) {
    evt_MarkGroupTargetsGroup(actor->mission_group, target->mission_group);
    evt_MarkSsnTargetsGroup(actor->ssn, target->mission_group);
    evt_MarkGroupTargetsSsn(actor->mission_group, target->ssn);
    evt_MarkSsnTargetsSsn(actor->ssn, target->ssn);
}

void evt_MarkSpots(const DCB* actor, const DCB* target) {
    evt_MarkGroupSpotsGroup(actor->mission_group, target->mission_group);
    evt_MarkSsnSpotsGroup(actor->ssn, target->mission_group);
    evt_MarkGroupSpotsSsn(actor->mission_group, target->ssn);
    evt_MarkSsnSpotsSsn(actor->ssn, target->ssn);
}

void evt_MarkHits(const DCB* actor, const DCB* target) {
    evt_MarkGroupHitsGroup(actor->mission_group, target->mission_group);
    evt_MarkSsnHitsGroup(actor->ssn, target->mission_group);
    evt_MarkGroupHitsSsn(actor->mission_group, target->ssn);
    evt_MarkSsnHitsSsn(actor->ssn, target->ssn);
}

void evt_MarkGroupWaypoint(int group, int route, int point) {
    // The row of this plain array must be tested here, since Set can only test the route and the
    // point.
    if (group >= 0 && group < MISSION_GROUPS) evt_Relations.group_points.of[group].Set(route, point);
}
void evt_MarkSsnWaypoint(int ssn, int route, int point) {
    if (ssn >= 0 && ssn < RELATION_SSNS) evt_Relations.ssn_points.of[ssn].Set(route, point);
}

void evt_MarkPlayersWaypoints() {
    int route = mission_FindPlayersRoute();
    // Without a route the number is negative, and the loop ends before its first point.
    for (int point = 0; point < ROUTE_POINTS && route >= 0; ++point) {
        const DCB* marker = mission_GetRoutePoint(route, point);
        if (!marker) continue;
        for (const PersonDcb& person : dcb_People()) {
            if (!(person.flags & DCB_PLAYER) || person.flags & (DCB_DEAD | DCB_HIDDEN)) continue;
            FixedVec way = marker->pose.position - person.pose.position;
            // Height is left out, so a player above or below the marker counts too. A marker
            // smaller than FIXED_ONE still has that radius.
            if (math_Length2D(way.x, way.y) > std::max(marker->size, FIXED_ONE)) continue;
            // The group is derived from the team and not from the player's own mission_group. The
            // SSN mark beside it is dropped for an SSN outside its table.
            evt_MarkGroupWaypoint(person.team == 1 ? 1 : 2, route, point);
            evt_MarkSsnWaypoint(person.ssn, route, point);
        }
    }
}
