/*
 * Converts IPv4 addresses and ports between numbers and text, and chooses one address where a host
 * has several. Reading tries the dotted form first and asks the platform's host lookup only for
 * what is not wholly dotted. Everything here relies on the first dotted number lying in the lowest
 * byte; HostOrder alone turns that around. Port ranges go through NormalizePortRange before they
 * are counted.
 */
#include "vexa/text/address.h"
#include "core/text/format.h"
#include "platform/socket.h"
#include <algorithm>

static int Octet(uint32_t address, int index) { return static_cast<int>(address >> (8 * index) & 255); }

std::string VexaNet::AddrToText(uint32_t a) {
    return text_Format("%d.%d.%d.%d", Octet(a, 0), Octet(a, 1), Octet(a, 2), Octet(a, 3));
}
std::string VexaNet::AddrPortToText(uint32_t a, int port) { return text_Format("%s:%d", AddrToText(a).c_str(), port); }

std::string VexaNet::AddrToPaddedText(uint32_t a) {
    return text_Format("%3.3d.%3.3d.%3.3d.%3.3d", Octet(a, 0), Octet(a, 1), Octet(a, 2), Octet(a, 3));
}

std::string VexaNet::AddrPortToPaddedText(uint32_t a, int port) {
    // The cap keeps large ports at five digits; all above 65535 are written as 65536.
    return text_Format("%s:%5.5d", AddrToPaddedText(a).c_str(), std::min(port, 65536));
}

bool VexaNet::ParseDottedQuad(VexaText text, uint32_t* address, size_t* length) {
    size_t at = 0;
    uint32_t result = 0;
    for (int part = 0; part < 4; ++part) {
        if (part > 0 && (at >= text.size() || text[at++] != '.')) return false;
        uint32_t number = 0;
        size_t start = at;
        for (; at < text.size() && text[at] >= '0' && text[at] <= '9'; ++at) {
            number = number * 10 + static_cast<uint32_t>(text[at] - '0');
            if (number > 255) return false;   // its low bits alone would be somebody else's address
        }
        // Each part needs a digit, so "1..2.3" fails.
        if (at == start) return false;
        result |= number << (8 * part);
    }
    *address = result;
    if (length) *length = at;
    return true;
}

uint32_t VexaNet::ResolveHost(VexaText text, bool lookUp) {
    uint32_t address = 0;
    size_t length = 0;
    if (ParseDottedQuad(text, &address, &length) && length == text.size()) return address;
    return lookUp ? PickHostAddress(host_Addresses(std::string(text))) : 0;
}

uint32_t VexaNet::ResolveFirstAddress(VexaText text) {
    if (uint32_t dotted = ResolveHost(text, /*lookUp=*/false)) return dotted;
    std::vector<uint32_t> addresses = host_Addresses(std::string(text));
    return addresses.empty() ? 0 : addresses[0];
}

uint32_t VexaNet::PickHostAddress(const std::vector<uint32_t>& addresses) {
    auto found = std::find_if(addresses.begin(), addresses.end(), [](uint32_t a) { return Octet(a, 0) != 192; });
    return found != addresses.end() ? *found : addresses.empty() ? 0 : addresses[0];
}

std::vector<uint32_t> VexaNet::LocalAddresses() { return host_OwnAddresses(); }
uint32_t VexaNet::LocalAddress() { return PickHostAddress(LocalAddresses()); }

// The result tells only about the length: an unresolved host still returns 0, with the address 0.
int VexaNet::ParseHostPort(VexaText text, bool lookUp, uint32_t* address, int* port) {
    if (text.size() > 511) return -1;
    size_t colon = std::min(text.find(':'), text.size());
    *port = 0;
    // A port that is no number leaves the 0 set above, since ParseNumber writes only on success.
    if (colon < text.size()) VexaText::ParseNumber(text.substr(colon + 1), port);
    *address = ResolveHost(text.substr(0, colon), lookUp);
    return 0;
}

void VexaNet::HostToDomain(std::string* host) {
    uint32_t address;
    size_t length;
    if (ParseDottedQuad(*host, &address, &length) && length == host->size()) return;
    size_t dot = host->rfind('.');
    // A dot at the very front must stop here, because dot - 1 would wrap around and search the
    // whole text again.
    if (dot == host->npos || dot == 0) return;
    dot = host->rfind('.', dot - 1);
    if (dot != host->npos) host->erase(0, dot + 1);
}

uint32_t VexaNet::HostOrder(uint32_t a) { return a >> 24 | (a >> 8 & 0xFF00) | (a & 0xFF00) << 8 | a << 24; }

void VexaNet::NormalizePortRange(int* first, int* last, int* step, int count) {
    *first = std::clamp(*first, 0, 65535);
    // Must come before the division below.
    if (*step < 1) *step = 1;
    *last = std::clamp(*last, *first, 65535);
    // From 1000 to 2000 by 10 with a count of 5, the last port becomes 1040.
    if (count > 0 && count < (*last - *first) / *step) *last = *first + *step * (count - 1);
}

int VexaNet::CountPorts(int first, int last, int step) { return std::max((last - first + 1) / step, 1); }
