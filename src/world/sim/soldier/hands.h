// Hands: what a person's upper body shows of his weapon, and how steadily he holds it. Once per world tick for every
// living person, on every machine, before his animations advance.
#pragma once

struct PersonDcb;

void person_TickHands(PersonDcb* person);
