// The table of weapons as a text, for whoever balances them.
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/defs/weapontable.h"
#include "core/text/format.h"
#include "game/ticks.h"

static std::string Seconds(int ticks) { return text_Format("%.2f s", ticks / TICKS_PER_REAL_SECOND); }

// Builds one phrase piece by piece, such as "fires RIFLE_556, 30 in a clip, starts with 90 of 556
// (300 at most)". A negative round type has to leave first, as it is no index for ammo_GetDef.
static std::string Rounds(const WeaponDef& w) {
    if (w.round_type < 0) return "fires nothing";
    std::string text = "fires " + ammo_GetDef(w.round_type)->name;
    text += w.clipsize == -1 ? ", no clip" : text_Format(", %d in a clip", w.clipsize);
    if (w.startrounds != -1) text += text_Format(", starts with %d", w.startrounds);
    size_t carried = static_cast<size_t>(w.ammoclass);
    if (carried)
        text += text_Format(" of %s (%d at most)", wpn_Table.classes[carried].c_str(), ammoclass_max_carry[carried]);
    return text;
}

static std::string Aim(const WeaponDef& w) {
    if (!(w.flags1 & (WF_SCOPED | WF_SIGHTED))) return "from the hip";
    std::string text = w.flags1 & WF_SCOPED ? "scope" : "sights";
    // The lower end is capped by the upper one: mag_min is 2 by default, so a scope with a mag_max
    // of 1 reads "x1 to x1" and not "x2 to x1".
    if (w.mag_max) text += text_Format(" x%d to x%d", std::min(w.mag_min, w.mag_max), w.mag_max);
    if (w.zero_count) text += text_Format(", zeroed up to %d m", w.zero_count * w.zero_step);
    return text;
}

std::string wpn_DescribeTable() {
    std::string out;
    for (int id = 1; id < WEAPONS_MOST; ++id) {
        const WeaponDef* w = wpn_GetDef(id);
        if (!w) continue;
        out += text_Format("%3d %s, category %d rank %d\n", id, w->name.c_str(), w->category, w->rank);
        out += "    " + Rounds(*w) + "\n    " + Aim(*w) + "\n";
        // fire_cycle holds the delay of "fire" and both delays of "recoil", but not the delaystart
        // of "fire", which is added here. The 2 stands for entering those two states. With a
        // delaystart of 1 and a cycle of 5, a shot takes 1 + 5 + 2 = 8 ticks.
        int shot = w->actions[WS_FIRE]->delaystart + w->fire_cycle + 2;   // entering a state takes a tick
        out += text_Format("    one shot in %s, reload %s\n", Seconds(shot).c_str(),
                           Seconds(w->actions[WS_RELOAD]->delaystart + w->actions[WS_RELOAD]->delay).c_str());
        for (int state = 0; state < WEAPON_STATES; ++state) {
            const ActionDef* a = w->actions[static_cast<size_t>(state)];
            // States without any time and without an animation number above 0 are left out of the
            // list.
            if (a && (a->delaystart || a->delay || a->anim > 0))
                out += text_Format("        %-11s %4d + %d ticks%s%s\n", wpn_StateNames[state], a->delaystart, a->delay,
                                   a->anim_name.empty() ? "" : "  ", a->anim_name.c_str());
        }
    }
    return out;
}
