// Blip kinds: which icon and colour an object gets on the players' maps.
#pragma once
#include "net/messages/mission.h"
#include <optional>

struct DCB;

std::optional<BlipsMessage::Blip> server_GetBlip(const DCB& object);   // it has an item; none: the map leaves it out
