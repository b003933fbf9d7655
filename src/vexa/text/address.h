// IPv4 addresses and ports as texts and back. An address has its first dotted number in the lowest byte; a port is
// a plain number. Looking up a name waits for the answer: call it from a worker or while a screen may stand still.
// The game itself does not call AddrToPaddedText, AddrPortToPaddedText, LocalAddress, LocalAddresses and HostToDomain.
#pragma once
#include "vexa/text/str.h"

namespace VexaNet {

std::string AddrToText(uint32_t address);                       // "10.0.0.1"
std::string AddrPortToText(uint32_t address, int port);         // "10.0.0.1:32768"
std::string AddrToPaddedText(uint32_t address);                 // "010.000.000.001"
std::string AddrPortToPaddedText(uint32_t address, int port);   // "010.000.000.001:32768"

// A dotted address (255.255.255.255 is the broadcast) or, when asked to look it up, a host's name. 0: neither.
uint32_t ResolveHost(VexaText text, bool lookUp);
uint32_t ResolveFirstAddress(VexaText text);   // of a name the first one, where ResolveHost picks as below
uint32_t PickHostAddress(const std::vector<uint32_t>& addresses);   // one that does not begin with 192, if there is any
uint32_t LocalAddress();
std::vector<uint32_t> LocalAddresses();
bool ParseDottedQuad(VexaText text, uint32_t* address, size_t* length = nullptr);
int ParseHostPort(VexaText text, bool lookUp, uint32_t* address, int* port);   // -1: longer than 511 characters
void HostToDomain(std::string* host);   // "www.example.org" becomes "example.org"; an address stays

uint32_t HostOrder(uint32_t address);   // so that addresses compare; the way back is the same

// Puts the range in order. A count above 0 limits how many ports it holds.
void NormalizePortRange(int* first, int* last, int* step, int count);
int CountPorts(int first, int last, int step);   // that a host tries and a search asks, of a range in order

}   // namespace VexaNet
