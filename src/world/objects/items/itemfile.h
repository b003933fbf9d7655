// "items.def" and its add-on files: reading and writing.
// The game itself does not call itm_ParseText and itm_WriteFile.
#pragma once
#include "core/bytes/bytes.h"
#include <string_view>

struct ItemDef;

// Adds the file's items; an id that is there already is redefined in place, so that an add-on can change items.
// False: there is no such file.
bool itm_LoadFile(std::string_view fileName);
// Every "items_*.def" in the archives and beside the program, in the order of their names: the last one wins.
void itm_LoadAddOns();
void itm_ParseText(std::string_view text, std::string_view fileName);

// One of the physics keywords, converted and stored; false: it is another keyword.
bool itm_ParsePhysicsKeyword(ItemDef* item, std::string_view keyword, int value);

// Every definition as a file that reads back to the same; fields at their defaults are left out.
Bytes itm_WriteFile();
