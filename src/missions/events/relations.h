// Relations: who has targeted or spotted whom, and who has reached which point of a route, by mission group and by
// SSN. The host marks them as they happen; the conditions of events ask for them.
#pragma once

struct DCB;

void evt_MarkGroupTargetsGroup(int actorGroup, int targetGroup);
void evt_MarkSsnTargetsGroup(int actorSsn, int targetGroup);
void evt_MarkGroupTargetsSsn(int actorGroup, int targetSsn);
void evt_MarkSsnTargetsSsn(int actorSsn, int targetSsn);
void evt_MarkGroupSpotsGroup(int actorGroup, int targetGroup);
void evt_MarkSsnSpotsGroup(int actorSsn, int targetGroup);
void evt_MarkGroupSpotsSsn(int actorGroup, int targetSsn);
void evt_MarkSsnSpotsSsn(int actorSsn, int targetSsn);
void evt_MarkGroupKillsGroup(int actorGroup, int targetGroup);   // these four at every hit of a round
void evt_MarkSsnKillsGroup(int actorSsn, int targetGroup);
void evt_MarkGroupKillsSsn(int actorGroup, int targetSsn);
void evt_MarkSsnKillsSsn(int actorSsn, int targetSsn);

// All four directions of a kind.
void evt_MarkTargets(const DCB* actor, const DCB* target);
void evt_MarkKills(const DCB* actor, const DCB* target);
void evt_MarkSpots(const DCB* actor, const DCB* target);

void evt_MarkGroupWaypoint(int group, int route, int point);
void evt_MarkSsnWaypoint(int ssn, int route, int point);
