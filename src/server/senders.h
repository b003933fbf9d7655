// Server senders: what the host tells its clients about the world.
#pragma once

struct DCB;

void server_SendObjectStateIndex(DCB* object, int part);   // a door has come to rest; parts count from 1
