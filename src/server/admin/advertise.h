// What the server says of itself: the named texts that the online service shows in its lists, and the same as one line
// in a datagram to the announcement address, where the gateway gave one. Only in online games.
#pragma once
#include <string>

void server_PublishInfo(bool only_local = false);   // `only_local`: hosting stops, nothing is published
bool server_RepublishInfo();                        // the host's switch; its new state

std::string server_BuildAnnouncement();   // of what was published last
