// What the drawing of shadows shares. For the files of this folder.
#pragma once
#include "gfx/ghw/resource/target.h"
#include "worldrender/effects/shadows/casters.h"

GTexture* shadow_GetPicture(const ShadowCaster& caster);   // null: it has none now
void shadow_LayGrid(ShadowCaster* caster);                 // on the ground where the shadow falls, if that has changed
