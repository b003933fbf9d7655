// Service points: a vehicle that rests on one is rearmed and, after two minutes, repaired. It is not served again for
// "farp_reuse_time" once it has left.
#pragma once

struct DCB;

void server_ResetService();   // at mission start
void server_FarpTick();       // once a second

int server_GetServiceWait(const DCB* vehicle);   // seconds; 0: it would be served
bool server_IsRearmed(const DCB* vehicle);       // it is being served, and all its guns are full
