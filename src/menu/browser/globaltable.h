// _GLBTableWnd (TYPE GLB_TABLE): the global server list as a table of servers or, with PLAYERLIST, of their players.
// Columns show fields of the list by name, or PING, PLAYERNAME, PLAYERTOTAL, SERVERFLAGS, MISSIONNAME, and what comes
// of the games' restrictions. A button switches to the selected server's players and details. A double click joins.
//
//     <WINDOW TYPE=GLB_TABLE NAME=SERVERS SERVERLIST>
//       <TARGET>/join?id=@RID@</TARGET>
//       <GLB_TABLE>  <COLUMN COUNT=2><HEADER COLUMN=0 FIELD=ServerName>Name</HEADER> ...   all that a TABLE takes
//       <GLB_INFO_BUTTON>  <GLB_QZ_INFO>  <GLB_INFO_PLAYER_DETAILS>                         button, line, players
//       <GLB_INFO_SERVER_DETAILS>
//         <FIELDS count=1><FORMAT>Mission: %s\n</FORMAT><FIELD which=0>MissionName</FIELD></FIELDS>
#pragma once
#include "menu/browser/restrictions.h"
#include "menu/browser/serverlist.h"
#include "menu/widgets/buttons/button.h"
#include "menu/widgets/table/table.h"
#include "menu/widgets/text/multiedit.h"

class _GLBTableWnd : public _Window {
public:
    int ApplyAttributes(const MarkupNode& element) override;
    void Update() override;
    void OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) override;
    void OnEvent(MenuBroadcast event, const BroadcastData& data) override;

    // "PlayersFiltered": who plays on the servers that are shown; "PlayersCapacity": how many could.
    int CountPlayers(std::string_view what) const;
    void ApplyFilter(std::string_view clauses);   // "NUM column operator number", joined by "|"; in place of all others

protected:
    void CreateParts() override;

private:
    // What a column shows: from 0 on a field of the list, else one of these.
    enum Binding {
        SHOW_PING = -1,
        SHOW_PLAYER_NAME = -2,
        SHOW_PLAYER_TOTAL = -3,
        SHOW_SERVER_FLAGS = -4,
        SHOW_RESTRICTIONS = -6,
        SHOW_MISSION = -7,
        SHOW_SORT_KEY = -8,
    };
    struct BoundField {
        std::string name;
        int binding = 0;
    };
    using BoundFields = std::vector<BoundField>;

    static void ReadColumnFields(const MarkupNode& table, int columns, BoundFields* fields);
    void ReadDetails(const MarkupNode& element);
    static void Bind(const ServerList& list, int leastBinding, BoundFields* fields);
    void BindAll(const ServerList& list);

    void Fill();
    void FillAnew();
    void AddRow(const ServerRecord& server, int index, std::string_view player);
    void MarkRestrictions(int row, const ServerRecord& server);
    void MarkOtherVersions(int row, const ServerRecord& server);
    std::string CellText(const ServerRecord& server, int binding, std::string_view player) const;
    void ShowPings();

    const ServerRecord* FindServer(int row) const;   // of the server table; null: none
    std::string FormatDetails(int row) const;
    void FillPlayers(const ServerRecord& server);
    void ToggleDetails();
    void Join(std::string_view target);

    _TableWnd servers_, players_;
    _ButtonWnd info_button_;
    _MEditWnd details_;
    _StaticWnd totals_;

    BoundFields server_columns_, player_columns_, details_fields_;
    std::string details_format_, target_;
    bool lists_players_ = false, shows_details_ = false;
    size_t servers_done_ = 0;   // of the list, in rows
    bool has_new_rows_ = false, has_new_pings_ = false;

    // Of the fill that is under way, and the list's fields that the window itself looks at.
    PlayerRecord player_;
    uint32_t expansions_ = 0;   // that the player has
    struct {
        int players, capacity, version, expansions, flags, restrictions, mission;
    } at_{};
};
