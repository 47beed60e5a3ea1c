/*
 * Describes the controls for the screens that a mockup draws itself: story, post, dock, home
 * screen and a flat device. Each section is wrapped in a condition on the screen being drawn, and
 * nested conditions narrow it further, so that a control shows only while all of them hold.
 * Controls hold no state: they read from the template's parameters and return the parameters to
 * change. Many read through the same helpers from the chrome modules that resolve missing values,
 * instead of trusting the raw parameter. Several controls may share one key, as the three for the
 * flat device do.
 */
import { formatSeconds } from "@engine/basics";
import type { TemplateParams } from "@engine/world/templates";
import { drawAppIcon } from "../../chrome/app-icons";
import { AVATAR_KEYS } from "../../chrome/brush";
import { dockBlurOf, hasDarkDock, isLiquid } from "../../chrome/dock";
import { DOCK_ICON_IDS, DOCK_LABELS } from "../../chrome/dock-order";
import {
  FLAT_DEVICE_MODELS,
  FLAT_DEVICE_VARIANTS,
  FLAT_PHONE_CHOICES,
  flatVariantOf,
  hasFlatPhoneVariant,
  phoneBarMode,
  pickFlatVariant,
} from "../../chrome/flat-device";
import { GLASS_DEFAULTS } from "../../chrome/glass";
import {
  findHomeIcon,
  HOME_DOCK_CAPACITY,
  HOME_DOCK_IDS,
  HOME_GRID_IDS,
  HOME_ICON_LABELS,
  moveHomeScreenIcon,
  resolveHomeScreenLayout,
} from "../../chrome/home-layout";
import { POST_TEXT } from "../../chrome/post";
import { withProgressKeys } from "../../chrome/progress-keys";
import { drawnScreenOf } from "../../chrome/screens";
import { slideLengthMode, socialSlideCount } from "../../chrome/slides";
import { storyChromeFlags } from "../../chrome/story";
import {
  type ControlSection,
  type FillControl,
  formatPercent,
  formatPercentTenths,
  type ManifestParam,
  type OptionsControl,
  options,
  type PictureControl,
  type SliderControl,
  slider,
  type TemplateManifest,
  text,
  toggle,
  toggleOn,
} from "../../registry/controls";
import { mockupRigOf } from "../../scenes/rigs/rigs";

/** Settings of the screens that a mockup draws itself. */

type Condition = (params: TemplateParams) => boolean;
/**
 * Stops at the first condition that fails, so an outer condition passed first guards the ones
 * after it.
 */
const all =
  (...conditions: Condition[]): Condition =>
  (params) =>
    conditions.every((holds) => holds(params));
/** Shows controls only while all conditions hold, their own too. */
const during = (condition: Condition, controls: readonly ManifestParam[]): ManifestParam[] =>
  controls.map((control) => ({
    ...control,
    when: control.when ? all(condition, control.when) : condition,
  }));

/**
 * For settings that are on by default: a missing value counts as on, and just a stored false turns
 * it off. This fits the controls made with toggleOn.
 */
const isOn =
  (key: string): Condition =>
  (params) =>
    params[key] !== false;
const shows =
  (screen: string): Condition =>
  (params) =>
    drawnScreenOf(params) === screen;

/**
 * Asks the rig for its chrome, whereas showsStoryChrome asks which screen is drawn. The story
 * section uses the latter for the whole and this one for corners and device, which need both to
 * hold.
 */
const isStoryChromeMockup: Condition = (params) => mockupRigOf(params).chrome === "story";
const showsStoryChrome = shows("story");
const isPostChromeMockup = shows("post");
const isDockChromeMockup = shows("dock");
const showsHomeScreen = shows("home");
const isFlatScreenMockup = shows("flat");

const seconds = (value: number) => formatSeconds(value, 1);
/**
 * Returns a copy that can't be keyframed and leaves the control passed in unchanged.
 */
const unkeyed = (control: SliderControl): SliderControl => ({ ...control, keyframe: false });

/**
 * One control for several places: story and post show it as the avatar, and ownIcon reuses its
 * keys. A picture set in one of them is therefore the same picture in the others.
 */
const avatar: FillControl = { kind: "fill", label: "Avatar", frames: true, ...AVATAR_KEYS };

/** Which slide shows, and how long each takes. */
function slideTimingParams(kind: "story" | "post", noun: string, every: string): ManifestParam[] {
  const key = kind === "post" ? "postStartAt" : "storyStartAt";
  // With a single slide there is nothing to pick and no lengths to share out, so the timing
  // controls are hidden.
  const hasMore: Condition = (params) => socialSlideCount(params, kind) > 1;
  const show: OptionsControl = {
    kind: "options",
    key,
    label: "Show",
    display: "select",
    when: hasMore,
    // Slides are numbered from 1 because 0 stands for all of them. Three slides give the values
    // "0", "1", "2" and "3". The list is built on each call, as the count can change.
    options: (params) => [
      { value: "0", label: every },
      ...Array.from({ length: socialSlideCount(params, kind) }, (_, index) => ({
        value: `${index + 1}`,
        label: `${noun} ${index + 1}`,
      })),
    ],
    // Brings a stored value into the present range: a 5 with three slides shows as "3", while
    // negative, missing or non-numeric values show as "0". The stored value itself isn't changed
    // by this.
    read: (params) => {
      const at = Math.round(Number(params[key]) || 0);
      return String(at >= 1 ? Math.min(at, socialSlideCount(params, kind)) : 0);
    },
    // Stored as a number, with 0 for anything that isn't one.
    write: (value) => ({ [key]: Number(value) || 0 }),
  };
  const length: OptionsControl = {
    ...options("slideLength", `${noun} length`, [
      ["equal", "Equal"],
      ["video", "Match video"],
    ]),
    when: hasMore,
    read: slideLengthMode,
    // Matching the video needs a hold for still pictures, so 3 seconds are stored along with the
    // choice unless a positive hold exists. Zero, a missing value and text that is no number all
    // fail the test, and a hold set earlier is kept.
    write: (value, { imageHold }) => ({
      slideLength: value,
      ...(value === "video" && !(Number(imageHold) > 0) ? { imageHold: 3 } : {}),
    }),
  };
  // Its default of 3 is the same as the hold written with the "video" choice above; change them
  // together.
  const hold = unkeyed(slider("imageHold", "Image hold", 0.5, 20, 0.5, seconds, 3));
  return [
    show,
    length,
    { ...hold, when: (params) => hasMore(params) && slideLengthMode(params) === "video" },
  ];
}

const flatDevice: OptionsControl = {
  kind: "options",
  key: "flatPhone",
  label: "Device",
  display: "select",
  options: () => [
    { value: "none", label: "None" },
    ...FLAT_PHONE_CHOICES.map(({ value, label, model }) => ({
      value,
      label: `${model === "iphone18pro" ? "iPhone 18" : "iPhone 17"} ${label}`,
    })),
  ],
  // Any value that names no known variant shows as "none", so the list has an entry for it.
  read: (params) => (hasFlatPhoneVariant(params) ? String(params.flatPhone) : "none"),
};

/**
 * The state comes from storyChromeFlags, not straight from the parameter, so a toggle that was
 * never touched shows what the story's chrome resolves to.
 */
const storyFlag = (
  key: string,
  label: string,
  flag: keyof ReturnType<typeof storyChromeFlags>,
): ManifestParam => ({
  ...toggle(key, label),
  read: (params) => storyChromeFlags(params)[flag],
});

const story: ControlSection = {
  title: "Story",
  tab: "composition",
  controls: during(showsStoryChrome, [
    slider("storyCount", "Stories", 1, 9, 1, undefined, 3),
    ...slideTimingParams("story", "Story", "All stories"),
    text("storyName", "Name", "your.name"),
    text("storyTimestamp", "Time", "1h"),
    avatar,
    unkeyed(slider("storyTopPad", "Padding", 0, 30, 1, formatPercent, 0)),
    { ...slider("cardCorner", "Corners", 0, 12, 0.5, formatPercentTenths), when: isStoryChromeMockup },
    { ...flatDevice, when: isStoryChromeMockup },
    storyFlag("storyStatusBar", "Status bar", "showStatusBar"),
    storyFlag("storyReplyBar", "Reply bar", "showReplyBar"),
    storyFlag("storyHomeIndicator", "Home bar", "showHomeIndicator"),
  ]),
};

/**
 * The bars round a post exist in full screen or inside a phone. A phone is enough by itself, which
 * is why the "Full screen" toggle is hidden while one is chosen.
 */
const isPostScreen: Condition = (params) => params.postScreen === true || hasFlatPhoneVariant(params);
const hasSlides: Condition = (params) => socialSlideCount(params, "post") > 1;
/**
 * Builds keys such as postFace1Mode and postFace1Asset. They are the names under which settings
 * are stored, so a different pattern would lose touch with stored faces.
 */
const faces = [1, 2, 3].map((face): FillControl => {
  const keyOf = (part: string) => `postFace${face}${part}`;
  return {
    kind: "fill",
    label: `Face ${face}`,
    frames: true,
    modeKey: keyOf("Mode"),
    colorKey: keyOf("Color"),
    color2Key: keyOf("Color2"),
    gradientKey: keyOf("Gradient"),
    assetKey: keyOf("Asset"),
  };
});

/**
 * Conditions add up from the outside in: "Likes" needs the post screen, then the actions, then the
 * counts. Turning the actions off hides the lot without changing what is stored.
 */
const post: ControlSection = {
  title: "Post",
  tab: "composition",
  controls: during(isPostChromeMockup, [
    slider("postCount", "Slides", 1, 9, 1, undefined, 3),
    ...slideTimingParams("post", "Slide", "All slides"),
    ...during(hasSlides, [toggleOn("postDots", "Dots"), toggleOn("postChip", "Counter")]),
    flatDevice,
    { ...toggle("postScreen", "Full screen"), when: (params) => !hasFlatPhoneVariant(params) },
    ...during(isPostScreen, [
      toggleOn("postScreenStatus", "Status bar"),
      toggleOn("postScreenNav", "Top bar"),
      toggleOn("postScreenTabs", "Nav bar"),
      toggleOn("postScreenHome", "Home bar"),
    ]),
    options(
      "postTheme",
      "Theme",
      [
        ["light", "Light"],
        ["dark", "Dark"],
      ],
      "light",
    ),
    text("postName", "Name", "account"),
    toggleOn("postHeader", "Header"),
    ...during(isOn("postHeader"), [avatar, toggleOn("postVerified", "Verified")]),
    toggleOn("postActions", "Actions"),
    ...during(isOn("postActions"), [
      {
        ...toggle("postLiked", "Liked"),
        // Until it is set, the liked state follows the counts: missing or shown counts read as
        // liked, and counts turned off read as not liked. Once set, just true counts as liked.
        read: ({ postLiked, postCounts }) =>
          postLiked === undefined ? postCounts !== false : postLiked === true,
      },
      toggleOn("postCounts", "Counts"),
      ...during(isOn("postCounts"), [
        text("postLikes", "Likes", "1,139"),
        text("postComments", "Comments", "58"),
        text("postReposts", "Reposts", "67"),
        text("postShares", "Shares", "128"),
      ]),
    ]),
    toggleOn("postLikedBy", "Liked by"),
    ...during(isOn("postLikedBy"), [
      text("postLikedByName", "Friend", "another account"),
      text("postLikedByCount", "Others", "25,513"),
      ...faces,
    ]),
    toggleOn("postCaption", "Caption"),
    ...during(isOn("postCaption"), [
      { ...text("postText", "Text", POST_TEXT), isLong: true },
      text("postTime", "Posted", "11 hours ago"),
    ]),
  ]),
};

/** Each way to animate a screen brings its keyframes. */
const animation = (
  screen: "home" | "dock",
  choices: readonly (readonly [value: string, label: string])[],
): OptionsControl => {
  // The names are put together from the screen: "home" gives homeAnim and homeProgress, "dock"
  // gives dockAnim and dockProgress. The progress slider below relies on the same pattern.
  const key = `${screen}Anim`;
  return {
    ...options(key, "Animation", choices),
    display: "select",
    // A value that isn't among this screen's choices, or none at all, shows as "still".
    read: (params) => {
      const value = params[key];
      return choices.some(([known]) => known === value) ? String(value) : "still";
    },
    // The progress keyframes belong to the animation, so both are written in one step. They are
    // worked out from the current params and the newly chosen value, not from the animation still
    // stored.
    write: (value, params) => ({ [key]: value, ...withProgressKeys(params, `${screen}Progress`, value) }),
  };
};
const progress = (screen: "home" | "dock"): SliderControl => ({
  ...slider(`${screen}Progress`, "Progress", 0, 100, 1, formatPercent, 0),
  keyframe: true,
  // A still screen has no progress to set. A missing animation counts as still, as it does in the
  // list above.
  when: (params) => (params[`${screen}Anim`] ?? "still") !== "still",
});
/**
 * Takes its default from the table entry of the same key, so a new glass setting needs an entry
 * there first.
 */
const glass = (key: keyof typeof GLASS_DEFAULTS, label: string): SliderControl =>
  unkeyed(slider(key, label, 0, 100, 1, undefined, GLASS_DEFAULTS[key]));

/**
 * Takes over the avatar's keys but allows pictures only. The show key differs by screen, so the
 * icon can be hidden in the dock and still show on the home screen.
 */
const ownIcon = (showKey: string): FillControl => ({
  ...avatar,
  label: "Your icon",
  imageOnly: true,
  showKey,
  part: "user",
});
/**
 * Each icon has two stored keys, for example homeIcon_ and homeShow_ followed by its id. Changing
 * an id thus cuts the icon off from its stored picture and visibility.
 */
const icon = (screen: "home" | "dock", id: string, label = id): PictureControl => ({
  kind: "picture",
  key: `${screen}Icon_${id}`,
  label,
  drawStandard: (context, size, isDark) => drawAppIcon(context, id, 0, 0, size, isDark),
  // Phones keep theirs, whatever lies behind them.
  isDark: screen === "dock" ? hasDarkDock : undefined,
  showKey: `${screen}Show_${id}`,
  part: id,
});

const dock: TemplateManifest = [
  {
    title: "Dock",
    tab: "composition",
    controls: during(isDockChromeMockup, [
      animation("dock", [
        ["still", "Still"],
        ["add", "Icon added"],
        ["magnify", "Magnify"],
        ["jump", "Jump"],
      ]),
      progress("dock"),
      options(
        "dockTheme",
        "Theme",
        [
          ["light", "Light"],
          ["dark", "Dark"],
        ],
        "light",
      ),
      {
        ...options("dockMaterial", "Material", [
          ["frosted", "Frosted"],
          ["liquid", "Liquid Glass"],
        ]),
        // Uses the same test that shows the glass sliders below, so the list can't say "Frosted"
        // while those are visible.
        read: (params) => (isLiquid(params) ? "liquid" : "frosted"),
      },
      unkeyed(slider("dockBlur", "Blur", 0, 40, 1, undefined, dockBlurOf)),
      ...during(isLiquid, [
        glass("dockRefraction", "Refraction"),
        glass("dockDepth", "Depth"),
        glass("dockDispersion", "Dispersion"),
        glass("dockSplay", "Splay"),
        glass("dockLight", "Light"),
      ]),
      // It is read only where an icon is enlarged.
      ...during(({ dockAnim }) => dockAnim === "magnify", [text("dockName", "App name", "Your App")]),
    ]),
  },
  {
    title: "Icons",
    tab: "composition",
    collapsible: true,
    controls: during(isDockChromeMockup, [
      ownIcon("dockShow_user"),
      ...DOCK_ICON_IDS.filter((id) => id !== "user").map((id) => icon("dock", id, DOCK_LABELS[id])),
    ]),
  },
];

/**
 * It holds no colon, unlike a real place such as "grid:0", and the write below depends on that to
 * tell them apart.
 */
const HIDDEN = "hidden";
const place: OptionsControl = {
  kind: "options",
  key: "homeOrder",
  label: "Position",
  display: "select",
  // The user's icon is taken out before the places are counted. With five other icons in the grid
  // there are six places, "grid:0" to "grid:5". The dock gets one extra place too, but no more
  // than its capacity.
  options: (params) => {
    // Icons stand close together: there are places among those that show, and one behind them.
    const { grid, dock } = resolveHomeScreenLayout({ ...params, homeShow_user: false });
    // Values count from 0, as the layout does, while labels count from 1: "grid:0" reads "Grid 1".
    const places = (container: string, label: string, count: number) =>
      Array.from({ length: count }, (_, at) => ({
        value: `${container}:${at}`,
        label: `${label} ${at + 1}`,
      }));
    // "Hidden" is listed just while the icon is hidden, so that the list can show its present
    // state.
    return [
      ...(placeOf(params) === HIDDEN ? [{ value: HIDDEN, label: "Hidden" }] : []),
      ...places("grid", "Grid", grid.length + 1),
      ...places("dock", "Dock", Math.min(dock.length + 1, HOME_DOCK_CAPACITY)),
    ];
  },
  read: (params) => placeOf(params),
  // Turns "dock:2" back into a container and an index.
  write: (value, params) => {
    const [container, index] = value.split(":");
    // "hidden" has no index, so choosing it changes nothing. The first place still passes, because
    // its index is the string "0", which is truthy.
    if (!index) return {};
    const to = { container: container === "dock" ? "dock" : "grid", index: Number(index) } as const;
    // The icon is made visible before the move, so that the layout contains it, and again in the
    // result, so that this gets stored. Choosing a place therefore also brings back a hidden icon.
    return { ...moveHomeScreenIcon({ ...params, homeShow_user: true }, "user", to), homeShow_user: true };
  },
};
/**
 * Gives the place in the same "container:index" form as the options, or the list would find no
 * match for it. An icon absent from the resolved layout is hidden.
 */
function placeOf(params: TemplateParams): string {
  const found = findHomeIcon("user", resolveHomeScreenLayout(params));
  return found ? `${found.container}:${found.index}` : HIDDEN;
}

const home: TemplateManifest = [
  {
    title: "App icon",
    tab: "composition",
    controls: during(showsHomeScreen, [
      animation("home", [
        ["still", "Still"],
        ["install", "Install"],
        ["open", "Open app"],
      ]),
      progress("home"),
      options(
        "homeTheme",
        "Theme",
        [
          ["dark", "Dark"],
          ["light", "Light"],
        ],
        "dark",
      ),
      {
        kind: "fill",
        label: "Wallpaper",
        modeKey: "homeWallpaperMode",
        colorKey: "homeWallpaperColor",
        color2Key: "homeWallpaperColor2",
        gradientKey: "homeWallpaperGradient",
        assetKey: "homeWallpaper",
      },
      text("homeName", "App name", "Your App"),
    ]),
  },
  {
    title: "Icons",
    tab: "composition",
    collapsible: true,
    controls: during(showsHomeScreen, [
      ownIcon("homeShow_user"),
      place,
      ...[...HOME_GRID_IDS, ...HOME_DOCK_IDS]
        .filter((id) => id !== "user")
        .map((id) => icon("home", id, HOME_ICON_LABELS[id])),
    ]),
  },
];

/**
 * The flat controls below read the device through this rather than from flatPhone itself, so they
 * agree on one variant, whatever is stored.
 */
const shown = (params: TemplateParams) => flatVariantOf(params.flatPhone);
const ownVariants = (params: TemplateParams) =>
  FLAT_DEVICE_VARIANTS.filter(({ model }) => model === shown(params).model);
/**
 * The bar controls show just for models whose table entry has a home bar above 0. The status bar
 * control depends on this as well.
 */
const flatModelShowsBars: Condition = (params) =>
  FLAT_DEVICE_MODELS.some(({ key, homeBar }) => key === shown(params).model && homeBar > 0);
/**
 * The stored value goes through phoneBarMode before it is shown, so the control reads the same
 * mode as other users of that helper.
 */
const bar = (key: string, label: string): OptionsControl => ({
  ...options(key, label, [
    ["off", "Off"],
    ["dark", "Dark"],
    ["light", "Light"],
  ]),
  when: flatModelShowsBars,
  read: (params) => phoneBarMode(params[key]),
});
const scrolls: Condition = ({ phoneScroll }) => phoneScroll === true;

/**
 * Model, orientation and finish are three controls over one key, flatPhone, whose value names a
 * complete variant. Each write therefore has to carry over the two properties it doesn't change.
 */
const flat: ControlSection = {
  title: "Device",
  tab: "composition",
  controls: during(isFlatScreenMockup, [
    {
      kind: "options",
      key: "flatPhone",
      label: "Model",
      display: "select",
      options: () => FLAT_DEVICE_MODELS.map(({ key, label }) => ({ value: key, label })),
      read: (params) => shown(params).model,
      // Passes on the current finish and orientation as wishes for the new model; pickFlatVariant
      // decides which variant that comes to.
      write: (model, params) => ({
        flatPhone: pickFlatVariant(model, shown(params).finish, shown(params).orientation),
      }),
    },
    {
      ...options("flatPhone", "Orientation", [
        ["portrait", "Portrait"],
        ["landscape", "Landscape"],
      ]),
      // Counts the distinct orientations among the model's variants. Two finishes in both
      // orientations are four variants but two orientations, so the control shows; with portrait
      // alone the set has one entry and it is hidden.
      when: (params) => new Set(ownVariants(params).map(({ orientation }) => orientation)).size > 1,
      read: (params) => shown(params).orientation,
      write: (orientation: string, params: TemplateParams) => ({
        flatPhone: pickFlatVariant(shown(params).model, shown(params).finish, orientation),
      }),
    },
    {
      kind: "options",
      key: "flatPhone",
      label: "Finish",
      display: "select",
      // Lists the finishes in the current orientation alone, so that picking one, which stores the
      // variant's value directly, doesn't turn the device.
      options: (params) =>
        ownVariants(params)
          .filter(({ orientation }) => orientation === shown(params).orientation)
          .map(({ value, label }) => ({ value, label })),
      // Those of other models stand for these.
      alsoTakes: FLAT_DEVICE_VARIANTS.map(({ value }) => value),
      // Reads the resolved variant's value, not the stored one, so that an entry of the list is
      // selected even when flatPhone is missing.
      read: (params) => shown(params).value,
    },
    bar("phoneStatus", "Status bar"),
    bar("phoneHome", "Home bar"),
    toggle("phoneScroll", "Scroll"),
    ...during(scrolls, [
      unkeyed(slider("phoneScrollHold", "Hold", 0, 5, 0.1, seconds, 1)),
      toggleOn("phoneScrollLoop", "Loop"),
    ]),
  ]),
};

/**
 * All sections are listed at once. Each tests for a different drawn screen, so the controls of one
 * screen show at a time, at most.
 */
export const screenControls: TemplateManifest = [story, post, ...dock, ...home, flat];
