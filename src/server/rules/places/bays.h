// Vehicle bays: players take the vehicles that a bay offers, each side only so many of a kind.
#pragma once

void server_ResetVehicleLimits();   // at mission start
