#include "audio/game/named.h"
#include "audio/game/sound.h"
#include <iterator>

NamedSounds snd_Named;

static constexpr struct {
    const char* name;
    SndTrigSet* NamedSounds::*set;
} NAMED_SOUNDS[] = {
    {"GF_SCOPE", &NamedSounds::scope_magnify},
    {"GF_SCOPE_ZERO", &NamedSounds::scope_zero},
    {"NV_ON", &NamedSounds::night_vision_on},
    {"NV_OFF", &NamedSounds::night_vision_off},
    {"DRY_CLAYSATCH", &NamedSounds::no_weapon},
    {"IMP_DEBMED_LAND", &NamedSounds::imp_debmed_land},
    {"IMP_DEBLRG_WATER", &NamedSounds::imp_deblrg_water},
    {"IMP_VCL_DROP", &NamedSounds::imp_vcl_drop},
    {"EXPLO_SHIP_TINY", &NamedSounds::explo_ship_tiny},
    {"EXPLO_SHIP_SM", &NamedSounds::explo_ship_sm},
    {"EXPLO_VEHCL_LG", &NamedSounds::explo_vehcl_lg},
    {"EXPLO_HELO_WATER", &NamedSounds::explo_helo_water},
    {"EXPLO_HELO_LAND", &NamedSounds::explo_helo_land},
    {"TIRE_SKID", &NamedSounds::tire_skid},
    {"TEXT_END", &NamedSounds::text_end},
    {"THUNDER", &NamedSounds::thunder},
    {"PUP_EMPTY", &NamedSounds::pup_empty},
    {"GLASS_SMASH", &NamedSounds::glass_smash},
    {"MEDIC_KIT_USE", &NamedSounds::medic_kit_use},
    {"SURFACE_WTR", &NamedSounds::surface_wtr},
    {"BODYWATER1", &NamedSounds::bodywater1},
    {"FLAG_PU_OT", &NamedSounds::flag_pu_ot},
    {"FLAG_SV_OT", &NamedSounds::flag_sv_ot},
    {"FLAG_PU_T", &NamedSounds::flag_pu_t},
    {"FLAG_SV_T", &NamedSounds::flag_sv_t},
    {"FLAG_PU_P", &NamedSounds::flag_pu_p},
    {"FLAG_SV_P", &NamedSounds::flag_sv_p},
    {"FLAG_VXPU_OT", &NamedSounds::flag_vxpu_ot},
    {"FLAG_VXSV_OT", &NamedSounds::flag_vxsv_ot},
    {"FLAG_VXPU_T", &NamedSounds::flag_vxpu_t},
    {"FLAG_VXSV_T", &NamedSounds::flag_vxsv_t},
    {"FLAG_VXPU_P", &NamedSounds::flag_vxpu_p},
    {"FLAG_VXSV_P", &NamedSounds::flag_vxsv_p},
    {"FLAG_WIN_OT", &NamedSounds::flag_win_ot},
    {"FLAG_WIN_T", &NamedSounds::flag_win_t},
    {"FLAG_WIN_P", &NamedSounds::flag_win_p},
    {"FLAG_VWIN_OT", &NamedSounds::flag_vwin_ot},
    {"FLAG_VWIN_T", &NamedSounds::flag_vwin_t},
    {"FLAG_VWIN_P", &NamedSounds::flag_vwin_p},
    {"NEW_GOAL", &NamedSounds::new_goal},
    {"PSP_THREAT_T", &NamedSounds::psp_threat_t},
    {"PSP_THREAT_OT", &NamedSounds::psp_threat_ot},
    {"PSP_WIN", &NamedSounds::psp_win},
    {"PSP_LOST", &NamedSounds::psp_lost},
    {"PSP_LOSTVX", &NamedSounds::psp_lostvx},
    {"PSP_THREATVX_OT", &NamedSounds::psp_threatvx_ot},
    {"PU_CSCREEN_BUTN", &NamedSounds::pu_cscreen_butn},
    {"PU_EXIT_CONFIRM", &NamedSounds::pu_exit_confirm},
    {"PU_STATMESSAGE", &NamedSounds::pu_statmessage},
    {"TO_CROUCH", &NamedSounds::to_crouch},
    {"TO_PRONE", &NamedSounds::to_prone},
    {"TO_STAND", &NamedSounds::to_stand},
    {"MORTAR_REQ", &NamedSounds::mortar_req},
    {"MP_COMMAND1", &NamedSounds::mp_command1},
    {"HITTONE", &NamedSounds::hittone},
    {"KILLTONE", &NamedSounds::killtone},
    {"HEADSHOTTONE", &NamedSounds::headshottone},
};
static_assert(std::size(NAMED_SOUNDS) * sizeof(SndTrigSet*) == sizeof(NamedSounds), "a field has no row");

void snd_BindNamedSounds() {
    for (const auto& row : NAMED_SOUNDS) snd_Named.*row.set = snd_FindSound(row.name);
}
