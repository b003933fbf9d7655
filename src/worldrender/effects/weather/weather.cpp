#include "worldrender/effects/weather/weather.h"

// PENDING: the drops and their fall
void weather_Tick() {}
