// Objects as the server describes them: what the tables of a mission's start, and later single messages, are made of.
#pragma once
#include "world/objects/dcb/dcb.h"

// An empty record with the item's handlers, health and doors, and its pool's count raised over it. Null: there is no
// such place or item, or the item belongs into another pool. What was there before is the caller's to remove.
DCB* client_PrepareObject(DcbHandle place, int itemId);

void client_JoinGroup(DCB* object, uint8_t group, uint8_t member);   // a vehicle and its guns
void client_FindAttachment(DCB* object);   // which of its parent's attachments it is, once parent and member are known
void client_LinkObjects();                 // after the last table: who rides on and belongs to whom
