// The figures on the player's page: how each side's soldier looks.
#include "gfx/ghw/device/device.h"
#include "gfx/system/camera.h"
#include "menu/screens/models/modelview.h"
#include "menu/screens/player/player.h"
#include "platform/system/timer.h"
#include "render/models/materials.h"
#include "render/queue/queue.h"
#include "world/models/files/bones.h"
#include "world/models/models.h"
#include "world/objects/avatars.h"
#include <cmath>
#include <memory>
#include <random>

static constexpr float FIELD_OF_VIEW = 30, FAR_VIEW = 3.7f, NEAR_VIEW = 0.75f;   // degrees, metres
static constexpr float EYE_YAW = 60 * 3.14159265f / 180;
static constexpr float MIDDLE = 0.88f, EYES_ABOVE_IT = 0.8f;   // of a standing man
static constexpr uint32_t TURN_A_TICK = 0x800000;              // binary angles: 512 ticks a turn
static constexpr int32_t FACING = 0x58000000, SWING = 1 << 28;
static constexpr const char* IDLE_VARIANTS[] = {"PI_lookL.BAD", "PI_LookR.BAD", "PI_actv.BAD"};

using AnimationOwner = std::unique_ptr<BoneAnimation>;

static struct {
    bool up = false;
    float hover = 0;   // 0 to 1: how near the camera has come
    uint32_t angle = 0;
    BonePlayer poses[2];   // by side
    AnimationOwner idle, base, variants[2];
    std::minstd_rand random;
} preview;

static void Play(int side, const BoneAnimation* animation) {
    if (animation) bone_StartAnimation(&preview.poses[side], &preview.poses[side].current, animation, PLAY_DEFAULTS, 0);
}

static void playerinfo_PickIdleAnimation(int side) {
    AnimationOwner variant(bonefile_LoadBonesFile(IDLE_VARIANTS[preview.random() % std::size(IDLE_VARIANTS)]));
    if (!variant) return;
    Play(side, variant.get());
    preview.variants[side] = std::move(variant);
}

void playerinfo_InitPreview() {
    playerinfo_ReleasePreview();
    if (!Ghw::GetDevice()) return;
    avatar_Table.ClearBindings();   // before its models go
    modelview_Open(/*farDistance=*/100);
    preview.up = true;
    preview.random.seed(time_TickMs());
    preview.angle = static_cast<uint32_t>(preview.random() % 180) * 11930464u;
    preview.idle.reset(bonefile_LoadBonesFile("PI_Idle.BAD"));
    preview.base.reset(bonefile_LoadBonesFile("Dt1rst.bad"));
    for (int side : {0, 1}) {
        preview.poses[side].skeleton = preview.base.get();
        Play(side, preview.idle.get());
    }
}

void playerinfo_ReleasePreview() {
    if (!preview.up) return;
    preview = {};
    avatar_Table.ClearBindings();
    modelview_Close();
}

// Only the first side's figure moves; the other one stands.
static void TickAnimation() {
    AnimPlay& play = preview.poses[0].current;
    play.phase += play.rate;
    if (!play.animation || play.phase < 1) return;
    play.phase = 0;
    if (play.animation != preview.idle.get())
        Play(0, preview.idle.get());
    else if (preview.random() % 100 < 50)
        playerinfo_PickIdleAnimation(0);
}

void playerinfo_TickPreview() {
    if (!preview.up) return;
    const _Window* window = PLAYER_INFO.Find("PLAYER_PREVIEW");
    const MenuPoint pixel = mnu_Windows.pointer.pixels;
    const MenuRect mouse = mnu_Menu->ScaleRectToGrid({pixel.x, pixel.y, pixel.x, pixel.y});
    bool hovers = window && window->GetScreenRect().Contains({mouse.left, mouse.top});
    preview.hover = 0.95f * preview.hover + (hovers ? 0.05f : 0.0f);
    if (hovers) {
        auto swing = static_cast<uint32_t>(static_cast<int32_t>(std::sin(time_TickMs() * 0.0008) * SWING));
        auto away = static_cast<int32_t>(preview.angle - swing + FACING);
        preview.angle += static_cast<uint32_t>(static_cast<int32_t>(-0.05 * away));
    } else {
        preview.angle += TURN_A_TICK;
    }
    TickAnimation();
}

// A pixel may be wider than high for the page's grid; then the camera stands farther off, so that the feet stay in.
static void SetCamera(MenuScale scale) {
    float away = FAR_VIEW * std::max(scale.x / scale.y, 1.0f), height = EYES_ABOVE_IT * preview.hover;
    Mat4 view = math_MulFloatMatrix(math_FloatTranslation(0, -height, 0), math_FloatRotationY(EYE_YAW));
    view = math_MulFloatMatrix(view, math_FloatTranslation(0, 0, away - (away - NEAR_VIEW) * preview.hover));
    gsys_SetCameraFov(view, FIELD_OF_VIEW);
}

static void Queue(GpmModel* model, const BonePlayer& pose, const Mat4& place) {
    if (!model || model->levels.empty() || !pose.current.animation) return;
    RModel& level = model->levels[0];
    std::vector<PosedPart> parts;
    for (const RModelSubObj& part : level.subObjects) parts.push_back({part.pivot, part.bone});
    std::vector<Mat4> posed(parts.size());
    bone_PoseSubObjects(pose, parts.data(), static_cast<int>(parts.size()), posed.data());
    render_QueueModel(&level, posed.data(), &place, SUBMIT_NO_GLOW);
    RenderQueue::Flush(QUEUE_ALL);   // before the next model changes the camouflage
}

static void DrawFigure(const ComboObj& look) {
    float turned = static_cast<float>(preview.angle) * (2 * 3.14159265f / 4294967296.0f);
    Mat4 place = math_MulFloatMatrix(math_FloatTranslation(0, -MIDDLE, 0), math_FloatRotationY(-turned));
    const BonePlayer& pose = preview.poses[playerinfo_EditedSide()];
    look.SetCamoRegistersAlt();
    Queue(look.head, pose, place);
    look.SetCamoRegisters();
    Queue(look.body, pose, place);
}

void playerinfo_DrawPreview(MenuEvent event, const WindowEvent& data, int) {
    uint16_t code = playerinfo_Combination();
    if (event != EVENT_CUSTOM_DRAW || !preview.up) return;
    if (avatar_Table.LoadComboModels(code)) modelgpm_ReloadAllMaterials(nullptr);
    const ComboObj* look = avatar_Table.FindByKey(code);
    if (!look) return;

    modelview_Begin(data.As<RectEvent>().rect, CLEAR_ZBUFFER);
    SetCamera(data.window->GetScale());
    DrawFigure(*look);
    modelview_End();
}
