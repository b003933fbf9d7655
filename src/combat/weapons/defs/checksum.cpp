// Checksums of weapons: by them a host and its guests find out whether both play with the same.
#include "combat/weapons/defs/weapontable.h"
#include "core/bytes/bytes.h"
#include "core/bytes/crc.h"
#include <cmath>

// Both ends of a game write the same fields in the same order. What a run finds out by itself (models, sounds, texts,
// numbers of objects) stays out: it differs although the weapons are the same.
static void PutWeapon(ByteWriter* out, const WeaponDef& w) {
    auto put = [out](const auto&... values) { (out->I32(static_cast<int32_t>(values)), ...); };
    auto putAll = [&](const auto& values) {
        for (auto value : values) put(value);
    };
    out->Text(w.name, 33);
    out->Text(w.sameas, 33);
    put(w.category, w.rank, w.flags1, w.flags2, w.weapon_class, w.statid, w.charfilter, w.teamfilter, w.switchcategory);
    put(w.round_type, w.ammoclass, w.ammo_per_shot, w.ammobucket, w.clipsize, w.startrounds, w.maxclips);
    putAll(w.classrounds);
    put(w.clipweight, w.weaponweight, w.splash);
    putAll(w.error);
    put(w.error_hipTheta, w.error_upTheta);
    putAll(w.stability);
    put(w.heat_per_shot, w.heat_cool, w.heat_threshold);
    out->Text(w.heat_effect, 17);
    put(w.zero_count, w.zero_step, w.zero_default, w.zero_extra, w.parallax, w.mag_max, w.mag_default, w.mag_min);
    putAll(w.zero_table);
    put(w.designation_time, w.emplacedstance, w.targetpitchmax, w.targetpitchmin, w.targetyawrange);
    putAll(w.farpinfo);
    put(std::ceil(std::trunc(w.renderfov) / 2), w.special_hold, w.attack_anim, w.run_anim, w.fire_cycle);
    for (const std::string* text : {&w.launchuserpoint, &w.soundfireloop, &w.soundtrailoff, &w.soundhead,
                                    &w.soundlockedtone, &w.vmacrotoken, &w.loadout_menu_icon})
        out->Text(*text, 33);
    putAll(w.clip_values);
    putAll(w.round_values);
    put(w.loadout_selectable, w.loadout_subclasses);
}

// Where the gun is held and what the scope shows: each player's own affair as far as the table's checksum goes.
static void PutView(ByteWriter* out, const WeaponDef& w) {
    for (const GunPose* pose : {&w.pos, &w.pos_copy, &w.tpos}) {
        for (float value : pose->position) out->F32(value);
        for (Angle angle : pose->angles) out->I32(angle);
    }
    out->I32(w.range);
    for (const SightElement& s : w.sights)
        for (int value : {s.x, s.y, s.w, s.h, s.slide, int{s.scales}, int{s.slides}}) out->I32(value);
    out->I32(w.sights_count);
}

uint32_t wpn_ComputeTableCrc() {
    ByteWriter out;
    for (int id = 0; const WeaponDef* weapon = wpn_GetDef(id); ++id) PutWeapon(&out, *weapon);
    return out.Data().empty() ? 0 : crc_Compute(out.Data().data(), out.Data().size());
}

uint32_t wpn_ComputeDefCrc(int id) {
    const WeaponDef* weapon = wpn_GetDef(id);
    if (!weapon) return 0;
    ByteWriter out;
    PutWeapon(&out, *weapon);
    PutView(&out, *weapon);
    return crc_Compute(out.Data().data(), out.Data().size());
}
