// The strength of ordered points. It grows with the players of the holding side who stand inside and falls with those
// of a side that may take it; only a point at full strength lets anybody spawn. The server tick runs this once a
// second.
#pragma once

struct DCB;

int server_UpdateCaptureProgress(DCB* point);   // returns the change that the players inside make
void server_CaptureTick();
void server_SyncZoneTeams();   // what else stands in a zone goes to whoever holds all of it

void server_ListZoneObjects();   // at mission start, after server_Zones is rebuilt
