// Host names for the web client and the lobby's. A look-up blocks, so a thread of its own does it and is asked again
// every tick.
// Safe without a device.
#pragma once
#include <cstdint>
#include <string>

enum WebStep : int { WEB_DONE, WEB_WAITING, WEB_FAILED };

WebStep web_Resolve(const std::string& host, uint32_t* address);
void web_FreeDnsCache();
