// Draws the ropes that hang from a helicopter.
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/material/material.h"
#include "gfx/system/c4fx.h"
#include "gfx/system/camera.h"
#include "gfx/system/gsys.h"
#include "render/objects/transforms.h"
#include "render/objects/vehicles.h"
#include "vehicles/ai/record.h"
#include "vehicles/ai/rope.h"
#include "world/env/environment.h"
#include "world/models/models.h"
#include "worldrender/effects/stages.h"
#include <algorithm>

static constexpr float HALF_WIDTH = 0.05f;
static constexpr uint32_t HEMP = 0xFF6E6250;

static bool SelectMaterial() {
    GMaterial* material = Ghw::GetDefaultMaterial(MATERIAL_OPAQUE);
    if (!material || !Ghw::GetDevice()) return false;
    Ghw::SetFogMode(FOG_TO_SCENE);
    Ghw::SelectMaterial(material, MODE_NO_CULL | MODE_NO_LIGHTING | MODE_FOG);
    gsys_SetWorldMatrix(math_FloatIdentity());
    return true;
}

// As dark as the day is. 128 is plain daylight.
static uint32_t Lit(uint32_t colour, uint32_t light) {
    uint32_t lit = colour & 0xFF000000;
    for (int shift : {0, 8, 16}) lit |= std::min((colour >> shift & 255) * (light >> shift & 255) >> 7, 255u) << shift;
    return lit;
}

void ai_DrawRope(const DCB* helicopter) {
    const AiVehicleRecord* record = helicopter->vehicle_ai;
    const GpmUserpoint* point = modelgpm_FindUserpointByName(helicopter->model, "attach");
    if (!record || !point || record->rope.extension[0] <= 0 || !SelectMaterial()) return;
    Vec3 attach = math_TransformFloat(render_GetPlace(helicopter), math_FixedToFloatVec(point->position));
    FixedVec points[ROPE_POINTS];
    ai_GetRopePoints(*record, math_FloatToFixedVec(attach), points);

    C4fxVertex vertices[(ROPE_POINTS - 1) * 2];
    uint32_t colour = Lit(HEMP, envState.OutDoor);
    for (int i = 0; i + 1 < ROPE_POINTS; ++i) {
        Vec3 at = math_FixedToFloatVec(points[i]), next = math_FixedToFloatVec(points[i + 1]);
        Vec3 side = math_Cross(math_Normalize(at - gsys_CameraPosition()), math_Normalize(next - at)) * HALF_WIDTH;
        vertices[2 * i] = {at.x + side.x, at.y + side.y, at.z + side.z, colour};
        vertices[2 * i + 1] = {at.x - side.x, at.y - side.y, at.z - side.z, colour};
    }
    c4fx_DrawPrimitive(PT_TRIANGLESTRIP, vertices, (ROPE_POINTS - 1) * 2);
}
