// Name tags: over the heads of friends, coloured by their health and fading with the distance. Where two would lie on
// each other, the farther one stands above the nearer.
#include "combat/player/hands/view.h"
#include "combat/rules/spectator.h"
#include "combat/weapons/classes/charattr.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/text/colours.h"
#include "hud/elements/elements.h"
#include "hud/map/batch.h"
#include "hud/markers.h"
#include "hud/overlays/blips.h"
#include "hud/subject.h"
#include "hud/toolkit/project.h"
#include "render/frame/frame.h"
#include "world/objects/dcb/pools.h"
#include "world/sim/view/camera.h"
#include "world/sim/view/frustum.h"
#include <algorithm>
#include <vector>

// Gathers the people who may have a tag, sorts them by distance from the camera and draws them
// from the nearest to the farthest. That order matters: a tag drawn earlier keeps its place, and a
// later one that would cover it is moved up. hud_DrawNameTag filters each person, projects the
// point over the head, and picks font, colour and alpha. The marks beside a tag are placed last,
// from where the tag ended up.
static constexpr int FARTHEST = 1500, FARTHEST_NAMED = 300;   // metres; the second in the mode TAGS_FAR_BRIEF
static constexpr uint32_t ENEMY_COLOUR = 0xFF00FF;

// Applies change to the three low bytes and caps each result at 255. The top byte comes out as 0,
// so the alpha has to be set afterwards, as hud_DrawNameTag does.
template <typename Change> static uint32_t EachChannel(uint32_t colour, Change change) {
    uint32_t out = 0;
    for (int shift : {0, 8, 16}) out |= std::min(change(colour >> shift & 255), 255u) << shift;
    return out;
}

static bool CanBeRevived(const PersonDcb* person, const ClientPlayerEntry* entry) {
    return (person->flags & DCB_DEAD) && entry && entry->countdown > 0;
}

static uint32_t FriendColour(const PersonDcb* person, const ClientPlayerEntry* entry) {
    // This comes before the test for the dead, since whoever can be revived is dead too and would
    // turn grey.
    if (CanBeRevived(person, entry))
        return entry->calls_medic ? hud_Pulse(COLOUR_TEAM_1, game_WorldTicks) : COLOUR_TEAM_1;
    if (person->flags & DCB_DEAD) return COLOUR_GREY;
    HealthLevel level = hud_HealthLevel(hud_HealthFraction(person));
    // Bad health overrides the squad's colour, so that a friend in need stands out in any squad.
    if (!entry || !entry->colour_index || level == HEALTH_BAD) return hud_Layout.tag_health_colours[level];
    uint32_t squad = hud_SquadColour(entry->colour_index);
    // Between good and bad the squad's colour is dimmed to 70%: a channel of 200 becomes 140.
    return level == HEALTH_GOOD ? squad : EachChannel(squad, [](uint32_t c) { return c * 7 / 10; });
}

static uint32_t TagColour(const PersonDcb* person, const ClientPlayerEntry* entry) {
    if (hud_IsSpectating())
        return person->team == 1 ? hud_Layout.tag_team_1 : person->team == 2 ? hud_Layout.tag_team_2 : COLOUR_GREEN;
    uint32_t colour = hud_IsFriend(person) ? FriendColour(person, entry) : ENEMY_COLOUR;
    if (person != hud_Subject.target) return colour;
    // The pulse runs from 128 to 191. With half of the old channel added, a channel of 0 swings
    // over that whole range, while one of 255 stays at the cap.
    uint32_t pulse = 128 + (hud_Pulse(0, game_TickCount) & 255) / 4;
    return EachChannel(colour, [pulse](uint32_t c) { return c / 2 + pulse; });
}

// Beside a tag: they have called for a ride, or are a medic.
static void DrawMarks(const PersonDcb* person, const GhwRectF& tag, int alpha) {
    float half = (tag.bottom - tag.top) / 2, middle = tag.top + half;
    // The call for a ride is shown only to those whom it concerns: a driver, or someone who waits
    // for a ride too.
    if (hud_WantsRide(person) && (hud_Subject.Drives() || hud_Subject.person->info_mode == INFO_WANTS_RIDE))
        hud_DrawMapSquare({tag.left - half - 2, middle}, half, /*turns=*/0, hud_HalfBright(COLOUR_TEAM_1),
                          BLIP_WANTS_RIDE);
    // The mark is a square centred on the tag's height. A tag 20 high gives one of 14.
    float size = 1.4f * half;
    if (charattr_HasAttribute(person->character_class, CHARATTR_MEDIC))
        hud_DrawMarkBox({tag.right + 3, middle - size / 2, tag.right + 3 + size, middle + size / 2}, MARK_OVER_ALL,
                        alpha);
}

// Nothing in this code adds to the list directly; hud_MakeRoom gets it by pointer. It has to be
// cleared before a frame's first tag, or tags would make way for those of the frame before.
static std::vector<ScreenRect> drawnTags;   // in this frame

void hud_DrawNameTag(const PersonDcb* person, const ClientPlayerEntry* entry) {
    if (!person || person == hud_Subject.person || (person->flags & DCB_HIDDEN) || !person->item) return;
    if (!hud_IsNamed(person)) return;
    // A quarter of a metre above the eyes, from the pose that is drawn, so that the tag moves with
    // the visible body.
    FixedVec head = sim_GetDrawPose(person).position + person->eye_offset + FixedVec{0, 0, FIXED_ONE / 4};
    Fixed distance = math_Length(head - render_Camera.view.pose.position);
    int metres = distance / FIXED_ONE, mode = game_Options.friendly_tags;
    // Nearer than half a metre there is no tag. The far limit of 1500 metres doubles while the
    // player looks through a scope.
    if (distance < FIXED_ONE / 2 || metres >= (player_GetScopedZoom() ? 2 * FARTHEST : FARTHEST)) return;
    HudProjection at = hud_ProjectToScreen(head);
    if (at.edges || (mode == TAGS_FAR_BRIEF && metres >= FARTHEST_NAMED)) return;

    const FontHandle& font = hud_IsSpectating() && person == spectator_State.target ? hud_Font : text_Fonts.plain;
    // Opaque up to 40 metres, 159 at 170 metres, and from 300 metres on a constant 63, so that a
    // far tag is faint but still there.
    int alpha = 255 - std::clamp((metres - 40) * 192 / 260, 0, 192);
    uint32_t colour = hud_WithAlpha(TagColour(person, entry), alpha);
    std::string count = CanBeRevived(person, entry) ? std::to_string(entry->countdown) : "";
    auto [x, bottom] = at.pixel;
    int height = font_CharHeight('A', font), top = bottom - height, half = 0;
    // The brief tag is an upright line as high as a letter. Here half stays 0, so the marks stand
    // close beside the line.
    if (mode == TAGS_BRIEF) {
        scr_DrawLineAlpha(scr_Main, x, bottom, x, top, colour, alpha);
        if (!count.empty()) font_DrawTextCentredAlpha(font, x, top - height, count.c_str(), colour);
    } else {
        std::string text = entry ? hud_GetPlayerNameText(*entry) : hud_GetOwnNameText(person);
        if (!count.empty()) text += ": " + count;
        half = font_TextWidth(text.c_str(), font) / 2;
        ScreenRect tag = {x - half, top, x + half, bottom};
        hud_MakeRoom(&tag, LABEL_MOVES_UP, &drawnTags);
        // hud_MakeRoom may have moved the tag, so both edges are read back; the text and the marks
        // must follow.
        top = tag.top;
        bottom = tag.bottom;
        font_DrawTextCentredAlpha(font, x, top, text.c_str(), colour);
    }
    GhwRectF tag{static_cast<float>(x - half), static_cast<float>(top), static_cast<float>(x + half),
                 static_cast<float>(bottom)};
    DrawMarks(person, tag, alpha);
}

void hud_DrawNameTags() {
    if (game_Match.mpattrib & RULE_NO_FRIENDLY_TAGS) return;
    struct Named {
        const PersonDcb* person;
        const ClientPlayerEntry* entry;
        Fixed distance;
    };
    std::vector<Named> people;
    auto add = [&people](const PersonDcb* person, const ClientPlayerEntry* entry) {
        if (person)
            people.push_back({person, entry, math_Length(person->pose.position - render_Camera.view.pose.position)});
    };
    // Players are left out here because the next loop brings them with their entries; otherwise
    // they would be listed twice.
    for (const PersonDcb& person : dcb_People())
        if (!(person.flags & DCB_PLAYER) && game_Start.game_type != GAMETYPE_DM) add(&person, nullptr);
    for (const ClientPlayerEntry& entry : client_Players.entries)
        if (entry.in_use) add(entry.object, &entry);
    // People at equal distances keep the order in which they were gathered.
    std::ranges::stable_sort(people, {}, &Named::distance);
    drawnTags.clear();
    for (const Named& named : people) hud_DrawNameTag(named.person, named.entry);
}
