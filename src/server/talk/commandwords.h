// Command words: commands of this server that its clients do not know until it tells them. Whoever types one there
// sends the rest of their line along; this server takes it and does nothing.
#pragma once
#include "net/messages/talk.h"
#include <vector>

std::vector<CommandWordMessage> server_ListCommandWords(int level);   // those that a client of this level is told
