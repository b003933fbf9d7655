// A page of all that 2D drawing can do, in two sizes.
#include "render/views/screen_page.h"

SHOT(screen_1024) { return ScreenPage(1024, 768).Show(); }
SHOT(screen_640) { return ScreenPage(640, 480).Show(); }
