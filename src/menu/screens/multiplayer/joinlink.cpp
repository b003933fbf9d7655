/*
 * Turns a bracketed page title into a LobbyLink. The text up to the first closing bracket is
 * either a host key or a row of name=value parts, which ReadPart hands to ReadNumber or ReadPlace
 * by name. Everything gathers in a local link, and the caller's is written only once the whole
 * title has passed.
 */
#include "menu/screens/multiplayer/joinlink.h"
#include "core/text/names.h"
#include "lobby/lobby.h"
#include "vexa/text/address.h"
#include <algorithm>
#include <charconv>

static constexpr size_t HOST_KEY_MOST = 63;

// The whole text must be a number in range: "12x", an empty text and an overflow all fail, and
// number is then left alone.
static bool ReadNumber(std::string_view text, int least, int most, int* number) {
    int read = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), read);
    if (error != std::errc() || end != text.data() + text.size() || read < least || read > most) return false;
    *number = read;
    return true;
}

static bool ReadPlace(std::string_view text, uint32_t* address, int* port) {
    const size_t colon = std::min(text.find(':'), text.size());
    const std::string_view dotted = text.substr(0, colon);
    uint32_t read = 0;
    // The way back finds numbers above 255: they would lead to another machine.
    const bool isAddress = VexaNet::ParseDottedQuad(dotted, &read) && read != 0 && VexaNet::AddrToText(read) == dotted;
    if (!isAddress || colon == text.size() || !ReadNumber(text.substr(colon + 1), 1, 65535, port)) return false;
    *address = read;
    return true;
}

static bool ReadPart(std::string_view name, std::string_view value, LobbyLink* link) {
    if (name_Same(name, "NK")) return ReadPlace(value, &link->address, &link->port);
    if (name_Same(name, "APPID")) return ReadNumber(value, 0, INT32_MAX, &link->app_id);
    if (name_Same(name, "LAN")) return ReadNumber(value, 0, INT32_MAX, &link->lan);
    if (name_Same(name, "LANADDR")) return ReadPlace(value, &link->lan_address, &link->lan_port);
    if (name_Same(name, "JUNCTION")) return ReadPlace(value, &link->junction_address, &link->junction_port);
    if (name_Same(name, "JCODE")) return ReadNumber(value, 0, INT32_MAX, &link->junction_code);
    return true;
}

JoinLinkKind mainmenu_ParseJoinLink(std::string_view title, LobbyLink* link) {
    static constexpr std::string_view HOST = "[HOSTKEY=";
    const size_t end = title.find(']');
    if (end == title.npos || !title.starts_with('[')) return LINK_FAULTY;
    LobbyLink read;
    if (name_Begins(title, HOST)) {
        // HOST holds no closing bracket, so end cannot lie before its length. "[HOSTKEY=abc]" has
        // end 12, and 12 - 9 leaves 3 letters. A longer key is cut, not refused.
        read.host_key = title.substr(HOST.size(), std::min(end - HOST.size(), HOST_KEY_MOST));
        *link = read;
        return LINK_HOSTS;
    }
    for (std::string_view rest = title.substr(1, end - 1); !rest.empty();) {
        const std::string_view part = rest.substr(0, rest.find('&'));
        // Takes the '&' along, except after the last part, where there is none.
        rest.remove_prefix(std::min(part.size() + 1, rest.size()));
        const size_t equals = part.find('=');
        if (equals == part.npos || !ReadPart(part.substr(0, equals), part.substr(equals + 1), &read))
            return LINK_FAULTY;
    }
    // ReadPlace refuses a zero address, so zero here means that no NK part came.
    if (!read.address) return LINK_FAULTY;
    *link = read;
    return LINK_JOINS;
}
