#include "vexa/files/registry.h"
#include "platform/files/keystore.h"

std::unique_ptr<VexaReg> VexaReg::Open(VexaText key, int flags) {
    if (flags & DELETE_FIRST) DeleteKey(key);
    if (flags & CREATE ? CreateKey(key) != 0 : !KeyExists(key)) return nullptr;
    return std::unique_ptr<VexaReg>(new VexaReg(key));
}

int VexaReg::ReadString(VexaText name, std::string* text) const { return ReadValue(key_, name, text); }
int VexaReg::WriteString(VexaText name, VexaText text) { return WriteValue(key_, name, text); }

bool VexaReg::KeyExists(VexaText key) { return store_HasKey(key); }
int VexaReg::CreateKey(VexaText key) { return store_MakeKey(key) ? 0 : -1; }
int VexaReg::DeleteKey(VexaText key) { return store_IsKeyPath(key) ? store_DeleteKey(key) : -1; }
int VexaReg::ReadValue(VexaText key, VexaText name, std::string* text) { return store_Read(key, name, text) ? 0 : -1; }
int VexaReg::WriteValue(VexaText key, VexaText name, VexaText text) { return store_Write(key, name, text) ? 0 : -1; }
