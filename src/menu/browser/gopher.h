// _GopherWnd (TYPE GOPHER): the categories in front of a list of games. Each level shows its categories side by side;
// an item leads to another level, or to a GLB_TABLE that then shows only the games of the way there.
//
//     <WINDOW TYPE=GOPHER NAME=CATEGORIES>
//       <TARGET>SERVERS</TARGET>                      a window that only an item brings up
//       <FILTERS>                                     what it says of look and place goes for every item
//         <CATEGORY LEVEL=LEVEL0><LABEL><STRING>Players</STRING></LABEL>
//           <ITEM TARGET=SERVERS TABLE=SERVERS FILTER="NUM 4 >= 8">Large (%PlayersFiltered/%PlayersCapacity)</ITEM>
//           <INFO TABLE=SERVERS>%PlayersFiltered people play</INFO></CATEGORY>
//       </FILTERS>
//       <GOPHER_BACK>...</GOPHER_BACK>                a button
//       <WINDOW TYPE=GLB_TABLE NAME=SERVERS SERVERLIST>
//
// The filters' clauses are those of _GLBTableWnd::ApplyFilter. The counts follow the list of games.
#pragma once
#include "menu/widgets/buttons/button.h"

class _GLBTableWnd;

class _GopherWnd : public _Window {
public:
    int ApplyAttributes(const MarkupNode& element) override;
    void Update() override;
    void OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) override;
    void OnEvent(MenuBroadcast event, const BroadcastData& data) override;

protected:
    void CreateParts() override;

private:
    struct Step {
        std::string level;   // that was left
        size_t filter_length;
    };

    bool BuildCategory(const MarkupNode& category, const MarkupNode& filters);
    _Window* FindLevel(std::string_view name);
    void LayOut(_Window* level);
    void ShowOnly(std::string_view window);
    void Navigate(const GopherEvent& to);
    void StepBack();
    void SendFilter();
    void UpdateCounts();

    std::vector<std::string> targets_;
    std::string filter_;   // clauses joined by "|"
    std::vector<Step> way_;
    _ButtonWnd back_;
    bool has_new_list_ = false;
};
