// Fails the build for a house of the mission that was built last when the ground reaches into one of its rooms.
#pragma once
#include "maker.h"

void rooms_KeepOffGround(const MakeSource& source, const MakeContent& content);
