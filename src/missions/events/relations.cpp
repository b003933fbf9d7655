/*
 * Splits one act between two objects into four calls: group to group, SSN to group, group to SSN
 * and SSN to SSN. The group comes from mission_group and the single object from ssn, and the actor
 * is passed before the target in each call. The functions for two objects read both records
 * without a test, so neither may be null.
 */
#include "missions/events/relations.h"
#include "world/objects/dcb/dcb.h"

// PENDING: the bit sets that keep these marks
void evt_MarkGroupTargetsGroup(int, int) {}
void evt_MarkSsnTargetsGroup(int, int) {}
void evt_MarkGroupTargetsSsn(int, int) {}
void evt_MarkSsnTargetsSsn(int, int) {}
void evt_MarkGroupSpotsGroup(int, int) {}
void evt_MarkSsnSpotsGroup(int, int) {}
void evt_MarkGroupSpotsSsn(int, int) {}
void evt_MarkSsnSpotsSsn(int, int) {}
void evt_MarkGroupKillsGroup(int, int) {}
void evt_MarkSsnKillsGroup(int, int) {}
void evt_MarkGroupKillsSsn(int, int) {}
void evt_MarkSsnKillsSsn(int, int) {}
void evt_MarkGroupWaypoint(int, int, int) {}
void evt_MarkSsnWaypoint(int, int, int) {}

// For an actor with SSN 12 in group 3 and a target with SSN 40 in group 5, the calls get 3 and 5,
// 12 and 5, 3 and 40, then 12 and 40.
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

void evt_MarkKills(const DCB* actor, const DCB* target) {
    evt_MarkGroupKillsGroup(actor->mission_group, target->mission_group);
    evt_MarkSsnKillsGroup(actor->ssn, target->mission_group);
    evt_MarkGroupKillsSsn(actor->mission_group, target->ssn);
    evt_MarkSsnKillsSsn(actor->ssn, target->ssn);
}
