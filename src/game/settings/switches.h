// The command line and the marker files: read once, first of all.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct Switches {
    // What the program is
    bool windowed = false;      // /w
    bool serveOnly = false;     // /SERVEONLY: a server without a player
    bool many = false;          // /MANY: beside others of its kind
    std::string hostFile;       // /HOST file: hosts at once, as the file says
    bool join = false;          // /JOIN [address]: joins the first LAN game that answers
    std::string joinAddress;    // with or without a port; empty: whoever hears a broadcast
    std::string joinPassword;   // /PASSWORD: the game's or their side's
    bool force30 = false;       // /FORCE30: every second picture of a 60 Hz screen

    // What it shows and keeps
    bool loadBarDigits = false;   // /LOADBAR
    bool noHud = false;           // /NOHUD
    bool noParticles = false;     // /NOPARTICLES
    bool record = false;          // /RECORD
    std::string playback;         // /PLAYBACK file
    std::string matchHistory;     // /PROFILE base name

    // Logs
    bool errorLog = false;     // /ERRLOG, or "_errlog.txt" is there
    bool menuLog = false;      // /MENULOG
    bool connectLog = false;   // /CONNECTLOG, /NOCONNECTLOG
    bool trafficLog = false;   // /INOUT
    bool flowLog = false;      // /NETFLOW2
    bool puntLog = false;      // /PUNTLOG, /PUNT.TXT
    bool cheatLog = false;     // /CHEATLOG

    // The online service
    std::string postAddress;   // /POSTIPADDRESS
    int postPort = -1;         // /POSTPORTNUMBER; -1 here and below: not given
    int glsvssrims = -1, glsvssagrms = -1;
    int useJunction = -1, clearJunction = -1;
    std::vector<std::string> lobbyAddresses;   // /UDPSKYHARBOR, up to six
    std::string startPage;                     // /STARTPAGE
    std::string gatewayHost;                   // from "_devzell.txt"
    int gatewayPort = -1;
    std::string gateTag;
};
extern Switches main_Switches;

// The arguments without the program's name. One that nobody knows is named in the log and left out.
void switches_Read(const std::vector<std::string>& arguments, Switches* out);
void switches_ReadMarkers(Switches* out);
