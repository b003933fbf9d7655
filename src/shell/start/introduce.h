// The shell knows every room. Here it introduces them: what a lower room asks of a higher one goes into the lower
// room's table. Once, at start-up, before the items are loaded.
#pragma once

void main_IntroduceRooms();
