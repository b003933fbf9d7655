// The airlift: a helicopter and its escorts that mission events call to fetch somebody.
#pragma once

void airlift_Tick();   // once per world tick
