// Pictures of what a party's members see.
#pragma once
#include "support/party/party.h"
#include "support/shots.h"

// As the member sees it now, with its top left corner there. They need a window of that size: see PartyStart.
void party_DrawInto(Picture* sheet, int left, int top, PartyMember& member, int width, int height);
