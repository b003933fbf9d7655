// What a player of a class wears: an item for each kind of terrain.
#pragma once

struct PersonDcb;

void charattr_Dress(PersonDcb* player);   // as their class does in this mission; in network games their avatar stays
void charattr_Wear(PersonDcb* player, int itemIndex);   // the same, by an item; nothing when it is no person's
