// Pictures of what a party's members see.
#pragma once
#include "support/party/party.h"
#include "support/shots.h"

// As he sees it now, with its top left corner there. He needs a window of that size: see PartyStart.
void party_DrawInto(Picture* sheet, int left, int top, PartyMember& member, int width, int height);
