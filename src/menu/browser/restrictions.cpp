#include "menu/browser/restrictions.h"
#include "core/text/names.h"
#include "menu/core/elements.h"
#include <algorithm>
#include <array>
#include <optional>

static constexpr int MOST_VALUES = 32, MOST_RESTRICTIONS = 32, NO_BOUND = -1;
static constexpr std::string_view BLANKS = " \t\n\f\r";

PlayerRecord glb_ReadPlayerRecord(std::string_view enabled, std::string_view data) {
    std::array<KvRecord, MOST_VALUES> records;
    KvList list{0, MOST_VALUES, records.data()};
    kv_Parse(data, &list);
    PlayerRecord player;
    player.values.assign(records.begin(), records.begin() + list.count);
    player.is_checked = mnu_ParseNumber(enabled) != 0;
    player.is_in_campaign = list.count > 0 && name_Same(records[0].game, "QFX");
    return player;
}

struct Restriction {
    std::string_view name;
    int least, most;
};

static void Skip(std::string_view* text, std::string_view characters) {
    text->remove_prefix(std::min(text->find_first_not_of(characters), text->size()));
}

// Takes a number and the character behind it.
static std::optional<int> TakeNumber(std::string_view* text, char end) {
    const size_t length = text->find(end);
    if (length == text->npos) return std::nullopt;
    const int number = mnu_ParseNumber(text->substr(0, length));
    text->remove_prefix(length + 1);
    return number;
}

static std::optional<Restriction> TakeRestriction(std::string_view* text) {
    Skip(text, BLANKS);
    const std::string_view name = text->substr(0, text->find_first_of(" \t\n\f\r&,[]"));
    text->remove_prefix(name.size());
    Skip(text, BLANKS);
    if (name.empty() || !text->starts_with('[')) return std::nullopt;
    text->remove_prefix(1);
    const auto least = TakeNumber(text, ',');
    const auto most = least ? TakeNumber(text, ']') : std::nullopt;
    if (!most) return std::nullopt;
    return Restriction{name, *least, *most};
}

RestrictionVerdict glb_CheckRestrictions(std::string_view text, std::string_view category, PlayerRecord* player) {
    RestrictionVerdict verdict;
    for (int i = 0; i < MOST_RESTRICTIONS; ++i) {
        const std::optional<Restriction> asked = TakeRestriction(&text);
        if (!asked) break;
        auto record = std::ranges::find_if(player->values, [&](const KvRecord& each) {
            return name_Same(each.name, asked->name) && (category.empty() || name_Same(each.category, category));
        });
        if (record != player->values.end()) {
            if (player->is_in_campaign && name_Same(asked->name, "KILLS")) player->has_named_campaigns = true;
            const bool tooMuch = asked->most != NO_BOUND && record->value > asked->most;
            const bool tooLittle = asked->least != NO_BOUND && record->value < asked->least;
            const bool isTraining = asked->least == NO_BOUND && asked->most != NO_BOUND;
            if (tooMuch || tooLittle) {
                verdict.sort_key = 999;
                verdict.is_barred = true;
            } else if (isTraining) {
                verdict.sort_key = 100;
                verdict.is_for_beginners = true;
            }
            if (player->has_named_campaigns)
                verdict.campaign = isTraining                 ? "Training Campaign"
                                   : asked->least == NO_BOUND ? "Unlimited Campaign"
                                                              : "Advanced Campaign";
        }
        Skip(&text, BLANKS);
        if (!text.starts_with('&')) break;
        text.remove_prefix(1);
    }
    return verdict;
}
