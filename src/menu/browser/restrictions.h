// Games that let in only players with a certain record: "KILLS[100,-1]&WINS[0,5]" in the server list, -1 for no bound.
#pragma once
#include "core/text/keyvalue.h"
#include <string_view>
#include <vector>

// What the online service's cookies say of the player.
struct PlayerRecord {
    bool is_checked = false;            // CHARGLSVSSENABLE: restrictions count
    bool is_in_campaign = false;        // the first value's game is "QFX": restricted games are named after campaigns
    std::vector<KvRecord> values;       // CHARGLSVSSDATA
    bool has_named_campaigns = false;   // once a restriction has asked for "KILLS"
};
PlayerRecord glb_ReadPlayerRecord(std::string_view enabled, std::string_view data);

struct RestrictionVerdict {
    int sort_key = 500;               // games that are open to them come first
    bool is_barred = false;           // its row is disabled
    bool is_for_beginners = false;    // and they are one
    const char* campaign = nullptr;   // "Training Campaign"
};
// `category`: of the player's values, those that the server looks at; empty: all.
RestrictionVerdict glb_CheckRestrictions(std::string_view restrictions, std::string_view category,
                                         PlayerRecord* player);
