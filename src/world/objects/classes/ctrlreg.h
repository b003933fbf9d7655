// Control registers: 256 named values that animate models. Whoever draws an object writes its values first; models,
// materials and weapon actions read them by number.
#pragma once
#include <cstdint>
#include <string_view>

struct DCB;

inline constexpr int CONTROL_REGISTERS = 256;

struct ControlRegister {
    int32_t value = 0;
    int32_t kind = 0;   // 0 a fraction in 16.16, 1 an integer count
};
extern ControlRegister ctrlreg_Values[CONTROL_REGISTERS];

const char* ctrlreg_GetName(int number);         // empty beyond the last
int ctrlreg_FindByName(std::string_view name);   // 0: unknown

inline void ctrlreg_Set(int number, int32_t value) {
    if (number > 0 && number < CONTROL_REGISTERS) ctrlreg_Values[number].value = value;
}

void ctrlreg_SetVehicleRegisters(DCB* object);   // "FLICKER" and "SWING", which differ from object to object
void ctrlreg_SetHudHealth();                     // the local player's, smoothed
void ctrlreg_SmoothPlayerHealth();               // once per world tick
int ctrlreg_GetSmoothHealth();
int ctrlreg_GetSmoothMana();
