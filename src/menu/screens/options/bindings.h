// The player's key bindings while they edit them: a copy of their profile's list, sorted as it is shown. What changes
// here changes nothing else until ctrl_WriteBack.
#pragma once
#include "game/settings/profile.h"

enum ControlDevice { DEVICE_KEYBOARD, DEVICE_MOUSE, DEVICE_JOYSTICK };

struct ControlEntry {
    ProfileBinding binding;
    size_t place = 0;   // in the profile's list
};
using ControlList = std::vector<ControlEntry>;

// By section, then by the order within it.
ControlList ctrl_BuildWorkingCopy(const std::vector<ProfileBinding>& bindings);
std::vector<ProfileBinding> ctrl_WriteBack(const ControlList& list);

// Both can be meant by one key press, and it is bound to both.
bool ctrl_Clash(const ProfileBinding& a, const ProfileBinding& b);
bool ctrl_IsClashing(const ControlList& list, size_t index);

std::string ctrl_FormatBinding(const ProfileBinding& binding, ControlDevice device);
std::string ctrl_Describe(const ProfileBinding& binding);
const char* ctrl_SectionKey(const ProfileBinding& binding);   // of its text in the menus' table; "" for unknown ones

// Takes an event of the keyboard's ring. False: that key cannot be bound.
bool ctrl_AssignKey(ProfileBinding* binding, uint32_t event);
void ctrl_Clear(ProfileBinding* binding, ControlDevice device);
