// Named sounds: the sets that the program itself asks for, looked up at the start of a mission. Null when no bank has
// one, and between missions. A field is its set's name in small letters, unless a comment gives the name.
// Safe without a device.
// The game itself does not play those of the last group.
#pragma once

struct SndTrigSet;

struct NamedSounds {
    using Set = SndTrigSet*;

    // The player's hands
    Set scope_magnify;      // "GF_SCOPE"
    Set scope_zero;         // "GF_SCOPE_ZERO"
    Set night_vision_on;    // "NV_ON"
    Set night_vision_off;   // "NV_OFF"
    Set no_weapon;          // "DRY_CLAYSATCH"
    Set pup_empty, medic_kit_use;
    Set to_crouch, to_prone, to_stand;
    Set hittone, killtone, headshottone;

    // Debris, wrecks and vehicles
    Set imp_debmed_land, imp_deblrg_water, imp_vcl_drop, tire_skid;
    Set explo_ship_tiny, explo_ship_sm_second;   // "EXPLO_SHIP_SM", which two fields have
    Set explo_vehcl_lg, explo_helo_water, explo_helo_land;
    Set glass_smash;   // a blast's, not a round's

    // Weather and water
    Set thunder, lpnv_rain_l, lpnv_rain_r, surface_wtr, bodywater1;

    // A flag is dropped, picked up, saved or won, by the other team, the player's team or the player; "v": the voice
    Set flag_do_ot, flag_pu_ot, flag_sv_ot, flag_do_t, flag_pu_t, flag_sv_t, flag_do_p, flag_pu_p, flag_sv_p;
    Set flag_vxdo_ot, flag_vxpu_ot, flag_vxsv_ot, flag_vxdo_t, flag_vxpu_t, flag_vxsv_t;
    Set flag_vxdo_p, flag_vxpu_p, flag_vxsv_p;
    Set flag_win_ot, flag_win_t, flag_win_p, flag_vwin_ot, flag_vwin_t, flag_vwin_p;

    // Goals and takeover points
    Set new_goal, psp_threat_t, psp_threat_ot, psp_win, psp_lost, psp_lostvx, psp_threatvx_ot;

    // Screens and notices
    Set text_end, pu_cscreen_butn, pu_exit_confirm, pu_statmessage, mortar_req, mp_command1;

    // Not played by the game itself
    Set farp_select, medic_voice, win_whoosh, spgoal_pu, promotion, pu_cscreen_close, pu_cscreen_open;
    Set imp_debsml_water, imp_debsml_land, imp_debmed_water, imp_deblrg_land;
    Set explo_ship_sm, explo_ship_med, explo_ship_lg, explo_helo_air;
    Set vx_berzerker, vx_berzerker_neut, vx_warn_team, vx_warn_neut;
};
extern NamedSounds snd_Named;

void snd_BindNamedSounds();
