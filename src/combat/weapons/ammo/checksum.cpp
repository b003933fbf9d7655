// Checksums of ammunition: by them a host and its guests find out whether both play with the same.
#include "combat/weapons/ammo/ammodef.h"
#include "core/bytes/bytes.h"
#include "core/bytes/crc.h"

// Both ends of a game write the same fields in the same order. Effects and sounds stay out: their numbers are found
// anew in each run.
uint32_t ammo_ComputeDefCrc(int index) {
    const AmmoDef& a = *ammo_GetDef(index);
    ByteWriter out;
    auto put = [&out](const auto&... values) { (out.I32(static_cast<int32_t>(values)), ...); };
    out.Text(a.name, 32);
    put(a.flags, a.velocity, a.max_age, a.arm_age, a.drag, a.bullet_radius, a.error, a.min_stable_velocity,
        a.tumble_error, a.weight_in_grains, a.spread_count);
    out.Text(a.not_armed_ammo, 35);
    put(a.turnrate_maxpit, a.turnrate_maxyaw, a.boresight_maxang, a.climb_angle, a.climb_time, a.heat_det_range,
        a.radar_det_range);
    put(a.min_damage, a.max_damage, a.penetration_impact, a.penetration_kz, a.armor_density[0], a.armor_density[1],
        a.armor_density[2], a.kz_type, a.kz_damage, a.kz_minradius, a.kz_maxradius, a.kz_pieslice, a.kz_physics,
        a.secondary_anim, a.fragments, a.recoil[0], a.recoil[1], a.recoil[2]);
    put(a.tracer_colour_friend, a.tracer_colour_foe, a.tracer_rate, a.scorch_id, a.scar_type, a.launch_light,
        a.launch_light_colour, a.move_light_radius, a.impact_light_radius, a.move_light_colour, a.impact_light_colour,
        a.impact_light_ticks, a.whiz_range, a.doppler_div);
    return crc_Compute(out.Data().data(), out.Data().size());
}
