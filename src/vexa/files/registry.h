// Text values under nested keys, "HKEY_CURRENT_USER\Software\...", kept for each user (platform/files/keystore.h).
// The game itself calls none of this.
#pragma once
#include "vexa/text/str.h"
#include <memory>

class VexaReg {
public:
    enum Flags { CREATE = 1, DELETE_FIRST = 2 };
    static std::unique_ptr<VexaReg> Open(VexaText key, int flags);   // null: not there, or no key below a root
    int ReadString(VexaText name, std::string* text) const;          // 0 or -1
    int WriteString(VexaText name, VexaText text);

    // One call each.
    static bool KeyExists(VexaText key);
    static int CreateKey(VexaText key);
    static int DeleteKey(VexaText key);   // 1; 0: there was none; -1: no key below a root
    static int ReadValue(VexaText key, VexaText name, std::string* text);
    static int WriteValue(VexaText key, VexaText name, VexaText text);   // makes the key

private:
    explicit VexaReg(VexaText key) : key_(key) {}
    std::string key_;
};
