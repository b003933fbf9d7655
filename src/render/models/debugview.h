// The collision debug view: what can be hit, drawn in the colours of its surfaces. The object drawing shows it in place
// of the models while the collision view is on.
#pragma once
#include "world/models/gpm.h"

int modelgpm_DrawCollisionDebug(const GpmModel& model, const Mat4& world);   // 0, or a failure of the device
