// The program's window, for tests that play.
#pragma once

// Opens it unless it is there. From then on a signal ends the test program at once: the game would take it for the
// player's wish to leave and stand still, and a test that waits for its ticks would do so for ever.
void test_OpenWindow();
// For tests that load missions again and again: with a window each load would make all pictures.
void test_CloseWindow();
// As when the player goes to another window, and comes back. The next tick takes notice.
void test_GiveFocus(bool on);
