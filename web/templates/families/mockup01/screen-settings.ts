/*
 * Declares the controls that edit the params of story, post, dock, home and flat device screens,
 * and joins them into SCREENS as titled groups. Each group is wrapped in during with a shows
 * condition, which ties it to the screen that the params lead to. Where the stored value is not
 * what a control should display, its read derives the choice from the params, and its write
 * returns the params to change, at times several at once. Story and post use some of the same
 * keys, such as avatar, slideLength and imageHold, so those values carry over between them.
 */
import type { TemplateParams } from "@document/world/templates";
import { formatSeconds } from "@ground/basics";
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
import { WALLPAPER_KEYS } from "../../chrome/home-screen";
import { faceKeys } from "../../chrome/post";
import { withProgressKeys } from "../../chrome/progress-keys";
import { drawnScreenOf } from "../../chrome/screens";
import { slideLengthMode, socialSlideCount } from "../../chrome/slides";
import { storyChromeFlags } from "../../chrome/story";
import { POST_TEXTS, STORY_TEXTS } from "../../chrome/texts";
import {
  again,
  type Control,
  choice,
  control,
  during,
  either,
  fill,
  type Stored,
  settings,
  slider,
  text,
  toggle,
  withoutControl,
} from "../../registry/settings";
import { percent, percentTenths } from "../../registry/units";
import type { ScreenChrome } from "../../scenes/rigs/rigs";
import { DEVICE } from "./device-settings";

type Condition = (params: TemplateParams) => boolean;
/**
 * Takes the screen first and the params later, so that shows("dock") can be handed over as a
 * condition and asked again whenever the params change.
 */
const shows =
  (screen: ScreenChrome): Condition =>
  (params) =>
    drawnScreenOf(params) === screen;

const seconds = (value: number) => formatSeconds(value, 1);
/**
 * One control used by both story and post, under the same key.
 */
const avatar = fill("Avatar", AVATAR_KEYS, { frames: true });

/**
 * True from two slides on. Controls that choose between slides or time them make no sense for a
 * single one.
 */
const hasMore =
  (kind: "story" | "post"): Condition =>
  (params) =>
    socialSlideCount(params, kind) > 1;
/** The slide that shows all the time, or all of them. */
const shownSlide = (kind: "story" | "post", noun: string, every: string) => {
  // The stored number counts from 1, and 0 stands for all slides.
  const key = kind === "post" ? "postStartAt" : "storyStartAt";
  return choice(
    "Show",
    (params) => [
      { value: "0", label: every },
      ...Array.from({ length: socialSlideCount(params, kind) }, (_, index) => ({
        value: `${index + 1}`,
        label: `${noun} ${index + 1}`,
      })),
    ],
    {
      display: "select",
      read: (params) => {
        // Anything that is not a number, a missing value included, becomes 0 and so reads as all
        // slides.
        const at = Math.round(Number(params[key]) || 0);
        // Keeps the choice within the options on offer: with three slides a stored 5 reads as "3",
        // and -2 reads as "0". Only the reading is limited; the stored number stays, so it counts
        // again once there are enough slides.
        return String(at >= 1 ? Math.min(at, socialSlideCount(params, kind)) : 0);
      },
      // Options carry strings while the param is a number, hence the conversion.
      write: (value) => ({ [key]: Number(value) || 0 }),
      when: hasMore(kind),
    },
  );
};
const slideLength = (kind: "story" | "post", noun: string) =>
  choice(
    `${noun} length`,
    { equal: "Equal", video: "Match video" },
    {
      read: slideLengthMode,
      // Switching to "video" also stores a hold of 3 seconds when there is no positive one yet.
      // The test is negated so that a missing or unreadable hold, which compares as false, is
      // replaced too. A hold that was already set is kept.
      write: (value, { imageHold }) => ({
        slideLength: value,
        ...(value === "video" && !(Number(imageHold) > 0) ? { imageHold: 3 } : {}),
      }),
      when: hasMore(kind),
    },
  );
/**
 * Its fallback of 3 is the same number that slideLength writes, so the two must be changed
 * together.
 */
const imageHold = (kind: "story" | "post") =>
  slider("Image hold", {
    ...{ from: 0.5, to: 20, by: 0.5, missing: 3, as: seconds, keyframe: false },
    // Needs both more than one slide and the "video" length; with equal lengths the hold is not
    // offered.
    when: (params: TemplateParams) => hasMore(kind)(params) && slideLengthMode(params) === "video",
  });

/**
 * Built once at load, with "none" in front for a story or post without a device. All models but
 * iphone18pro get the iPhone 17 prefix, so a further model needs a prefix of its own here.
 */
const flatDevices = [
  { value: "none", label: "None" },
  ...FLAT_PHONE_CHOICES.map(({ value, label, model }) => ({
    value,
    label: `${model === "iphone18pro" ? "iPhone 18" : "iPhone 17"} ${label}`,
  })),
];
/** The phone around a story or post that stands alone. */
const flatDevice = choice("Device", () => flatDevices, {
  display: "select",
  // The flat device screen stores its choice in the same param. A value that hasFlatPhoneVariant
  // turns down reads as "none", so the list always has a matching entry.
  read: (params) => (hasFlatPhoneVariant(params) ? String(params.flatPhone) : "none"),
});

/**
 * Reads the flag as storyChromeFlags works it out from all params, not the bare param, so the
 * toggle shows the state in effect even where nothing is stored.
 */
const storyFlag = (label: string, flag: keyof ReturnType<typeof storyChromeFlags>) =>
  toggle(label, { read: (params) => storyChromeFlags(params)[flag] });

/**
 * Corners and device are nested under device "story" because they concern a story that stands
 * alone, not one shown on another device's screen.
 */
const story = during(shows("story"), {
  storyCount: slider("Stories", { from: 1, to: 9, missing: 3 }),
  storyStartAt: shownSlide("story", "Story", "All stories"),
  slideLength: slideLength("story", "Story"),
  imageHold: imageHold("story"),
  storyName: text("Name", "your.name"),
  storyTimestamp: text("Time", STORY_TEXTS.storyTimestamp),
  avatar,
  storyTopPad: slider("Padding", { from: 0, to: 30, missing: 0, as: percent, keyframe: false }),
  ...during(
    { device: "story" },
    {
      cardCorner: slider("Corners", { from: 0, to: 12, by: 0.5, as: percentTenths }),
      flatPhone: flatDevice,
    },
  ),
  storyStatusBar: storyFlag("Status bar", "showStatusBar"),
  storyReplyBar: storyFlag("Reply bar", "showReplyBar"),
  storyHomeIndicator: storyFlag("Home bar", "showHomeIndicator"),
});

/**
 * For toggles that count as on until switched off: a missing param reads as true.
 */
const isOn = { missing: true };
const face = (number: number) => fill(`Face ${number}`, faceKeys(number), { frames: true });

/**
 * Nested groups follow their switches: the fields for counts appear only while both postActions
 * and postCounts are on. The four screen bars depend on either the full screen switch or a flat
 * phone, and with a flat phone the full screen switch itself is withdrawn.
 */
const post = during(shows("post"), {
  postCount: slider("Slides", { from: 1, to: 9, missing: 3 }),
  postStartAt: shownSlide("post", "Slide", "All slides"),
  slideLength: slideLength("post", "Slide"),
  imageHold: imageHold("post"),
  postDots: toggle("Dots", { ...isOn, when: hasMore("post") }),
  postChip: toggle("Counter", { ...isOn, when: hasMore("post") }),
  flatPhone: flatDevice,
  postScreen: toggle("Full screen", { unless: hasFlatPhoneVariant }),
  ...during((params: TemplateParams) => params.postScreen === true || hasFlatPhoneVariant(params), {
    postScreenStatus: toggle("Status bar", isOn),
    postScreenNav: toggle("Top bar", isOn),
    postScreenTabs: toggle("Nav bar", isOn),
    postScreenHome: toggle("Home bar", isOn),
  }),
  postAspect: withoutControl({ missing: 0 }),
  postEmptyAspect: withoutControl({ missing: 0 }),
  postTheme: choice("Theme", { light: "Light", dark: "Dark" }, { missing: "light" }),
  postName: text("Name", POST_TEXTS.postName),
  postHeader: toggle("Header", isOn),
  ...during({ postHeader: true }, { avatar, postVerified: toggle("Verified", isOn) }),
  postActions: toggle("Actions", isOn),
  ...during(
    { postActions: true },
    {
      postLiked: toggle("Liked", {
        // Until it is set, liked follows the counts: no params at all read as liked, and
        // postCounts false reads as not liked. A stored value wins over both.
        read: ({ postLiked, postCounts }) =>
          postLiked === undefined ? postCounts !== false : postLiked === true,
      }),
      postCounts: toggle("Counts", isOn),
      ...during(
        { postCounts: true },
        {
          postLikes: text("Likes", POST_TEXTS.postLikes),
          postComments: text("Comments", POST_TEXTS.postComments),
          postReposts: text("Reposts", POST_TEXTS.postReposts),
          postShares: text("Shares", POST_TEXTS.postShares),
        },
      ),
    },
  ),
  postLikedBy: toggle("Liked by", isOn),
  ...during(
    { postLikedBy: true },
    {
      postLikedByName: text("Friend", POST_TEXTS.postLikedByName),
      postLikedByCount: text("Others", POST_TEXTS.postLikedByCount),
      face1: face(1),
      face2: face(2),
      face3: face(3),
    },
  ),
  postCaption: toggle("Caption", isOn),
  ...during(
    { postCaption: true },
    {
      postText: text("Text", POST_TEXTS.postText, { isLong: true }),
      postTime: text("Posted", POST_TEXTS.postTime),
    },
  ),
});

/** Each way to animate a screen brings its keyframes. */
const animation = (screen: "home" | "dock", ways: Readonly<Record<string, string>>) => {
  // Params are named by screen, so "dock" gives dockAnim here and dockProgress in the write below.
  const key = `${screen}Anim`;
  return choice("Animation", ways, {
    missing: "still",
    display: "select",
    // A stored name that is not among the ways reads as "still". Object.hasOwn looks at own keys
    // only, so an inherited name such as "toString" does not pass for an animation.
    read: (params) => (Object.hasOwn(ways, String(params[key])) ? String(params[key]) : "still"),
    // Stores the name together with what withProgressKeys returns for it, so that the name and its
    // keyframes change in one step. Setting the name alone would leave the keys of the previous
    // animation in place.
    write: (value, params) => ({ [key]: value, ...withProgressKeys(params, `${screen}Progress`, value) }),
  });
};
/**
 * Shared by the dock and home sliders. Unlike the other sliders with a keyframe setting here, this
 * one allows keyframes, since its movement over time is the animation.
 */
const progress = { from: 0, to: 100, missing: 0, as: percent, keyframe: true };
/**
 * Offered only while the dock material is liquid; the values have no control for a frosted dock.
 */
const glass = (label: string, missing: number) =>
  slider(label, { from: 0, to: 100, missing, keyframe: false, when: isLiquid });

/**
 * The own icon has its own control, which is why icons leaves out "user". The show key is passed
 * in because dock and home keep separate flags.
 */
const ownIcon = (showKey: string) =>
  fill("Your icon", AVATAR_KEYS, { frames: true, imageOnly: true, showKey, part: "user" });
/** The other icons of a screen, each of which can have a picture of its own. */
const icons = (
  screen: "home" | "dock",
  ids: readonly string[],
  labels: Readonly<Record<string, string | undefined>>,
): Record<string, Control> =>
  Object.fromEntries(
    ids
      .filter((id) => id !== "user")
      .map((id) => [
        id,
        control({
          kind: "picture",
          key: `${screen}Icon_${id}`,
          label: labels[id] ?? id,
          // Supplies the built-in drawing of this icon, placed at the origin and scaled to the
          // size asked for.
          drawStandard: (context, size, isDark) => drawAppIcon(context, id, 0, 0, size, isDark),
          // Phones keep theirs, whatever lies behind them.
          isDark: screen === "dock" ? hasDarkDock : undefined,
          showKey: `${screen}Show_${id}`,
          part: id,
        }),
      ]),
  );

/**
 * Progress is withdrawn while the animation is "still". The material is read through isLiquid, the
 * same test that decides whether the glass sliders appear, so the choice and the sliders agree.
 * Blur has no fixed default: dockBlurOf is asked for one.
 */
const dock = during(shows("dock"), {
  dockAnim: animation("dock", {
    still: "Still",
    add: "Icon added",
    magnify: "Magnify",
    jump: "Jump",
  }),
  dockProgress: slider("Progress", { ...progress, unless: { dockAnim: "still" } }),
  dockTheme: choice("Theme", { light: "Light", dark: "Dark" }, { missing: "light" }),
  dockMaterial: choice(
    "Material",
    { frosted: "Frosted", liquid: "Liquid Glass" },
    { read: (params) => (isLiquid(params) ? "liquid" : "frosted") },
  ),
  dockBlur: slider("Blur", { from: 0, to: 40, fallback: dockBlurOf, keyframe: false }),
  dockRefraction: glass("Refraction", GLASS_DEFAULTS.dockRefraction),
  dockDepth: glass("Depth", GLASS_DEFAULTS.dockDepth),
  dockDispersion: glass("Dispersion", GLASS_DEFAULTS.dockDispersion),
  dockSplay: glass("Splay", GLASS_DEFAULTS.dockSplay),
  dockLight: glass("Light", GLASS_DEFAULTS.dockLight),
  // It is read only where an icon is enlarged.
  dockName: text("App name", "Your App", { when: { dockAnim: "magnify" } }),
});

/**
 * Has no colon, unlike a real place, and the write of the Position control uses that to tell them
 * apart.
 */
const HIDDEN = "hidden";
/**
 * Names the own icon's place as container and zero-based index, such as "grid:3". These strings
 * must have the same form as the option values below, or the list would show no current choice.
 */
function placeOf(params: TemplateParams): string {
  const found = findHomeIcon("user", resolveHomeScreenLayout(params));
  return found ? `${found.container}:${found.index}` : HIDDEN;
}
/**
 * Offers the places where the own icon can go and moves it there. Options, reading and writing all
 * start from a resolved layout, not from the bare order lists, so hidden icons do not take up a
 * number.
 */
const place = choice(
  "Position",
  (params) => {
    // Icons stand close together: there are places among those that show, and one behind them.
    const { grid, dock } = resolveHomeScreenLayout({ ...params, homeShow_user: false });
    // Values count from 0 and labels from 1: "dock:0" is shown as "Dock 1".
    const places = (container: string, label: string, count: number) =>
      Array.from({ length: count }, (_, at) => ({
        value: `${container}:${at}`,
        label: `${label} ${at + 1}`,
      }));
    // "Hidden" is listed only while the icon is hidden, so it describes the state but cannot be
    // picked to hide a visible icon. With one other icon in the grid the places are Grid 1 and
    // Grid 2. The dock gains a place behind its last icon only up to its capacity.
    return [
      ...(placeOf(params) === HIDDEN ? [{ value: HIDDEN, label: "Hidden" }] : []),
      ...places("grid", "Grid", grid.length + 1),
      ...places("dock", "Dock", Math.min(dock.length + 1, HOME_DOCK_CAPACITY)),
    ];
  },
  {
    display: "select",
    read: placeOf,
    write: (value, params) => {
      // "dock:2" splits into "dock" and "2", while "hidden" leaves index undefined.
      const [container, index] = value.split(":");
      // Choosing "hidden" changes nothing. The index is still a string here, so "0" is truthy and
      // the first place gets through.
      if (!index) return {};
      // Any container but "dock" is taken as the grid, which narrows the string to the two names
      // that a move accepts.
      const to = { container: container === "dock" ? "dock" : "grid", index: Number(index) } as const;
      // The flag is set twice for two reasons: in the params for the move, so that the icon counts
      // as part of the layout, and in the result, so that a hidden icon shows up where it was put.
      return { ...moveHomeScreenIcon({ ...params, homeShow_user: true }, "user", to), homeShow_user: true };
    },
  },
);

/**
 * Icon pictures, the own icon and its position are in a group of their own, "Home icons", under
 * the same condition.
 */
const home = during(shows("home"), {
  homeAnim: animation("home", { still: "Still", install: "Install", open: "Open app" }),
  homeProgress: slider("Progress", { ...progress, unless: { homeAnim: "still" } }),
  homeTheme: choice("Theme", { dark: "Dark", light: "Light" }, { missing: "dark" }),
  wallpaper: fill("Wallpaper", WALLPAPER_KEYS),
  homeName: text("App name", "Your App"),
});

/**
 * Resolves the stored value to a full variant with model, finish and orientation. The flat
 * controls all read through it, so they describe one and the same device.
 */
const shown = (params: Stored<"flatPhone">) => flatVariantOf(params.flatPhone);
/**
 * Variants of the current model only, in every orientation and finish it comes in.
 */
const variantsOf = (params: Stored<"flatPhone">) =>
  FLAT_DEVICE_VARIANTS.filter(({ model }) => model === shown(params).model);
/**
 * Makes the control for one of the two bars, with its state read through phoneBarMode from the
 * param named by key.
 */
const bar = (key: string, label: string) =>
  choice(
    label,
    { off: "Off", dark: "Dark", light: "Light" },
    {
      read: (params) => phoneBarMode(params[key]),
      // Both bars, the status bar too, are offered only for a model whose homeBar is above 0.
      when: (params: Stored<"flatPhone">) =>
        FLAT_DEVICE_MODELS.some(({ key: model, homeBar }) => model === shown(params).model && homeBar > 0),
    },
  );

/**
 * Three controls share the single param flatPhone, which holds one variant. Each changes one side
 * of it and passes the other sides on, so picking a model does not by itself discard the finish or
 * orientation asked for.
 */
const flat = during(shows("flat"), {
  flatPhone: either(
    choice("Model", () => FLAT_DEVICE_MODELS.map(({ key, label }) => ({ value: key, label })), {
      display: "select",
      read: (params) => shown(params).model,
      // The present finish and orientation go along as wishes; pickFlatVariant settles which
      // variant of the new model is stored.
      write: (model, params) => ({
        flatPhone: pickFlatVariant(model, shown(params).finish, shown(params).orientation),
      }),
    }),
    choice(
      "Orientation",
      { portrait: "Portrait", landscape: "Landscape" },
      {
        read: (params) => shown(params).orientation,
        // Model and finish are handed on unchanged, with only the orientation replaced.
        write: (orientation, params) => ({
          flatPhone: pickFlatVariant(shown(params).model, shown(params).finish, orientation),
        }),
        // The set leaves one entry for each distinct orientation, so the control appears only if
        // the model has more than one. A model with several finishes, all portrait, gives a size
        // of 1.
        when: (params) => new Set(variantsOf(params).map(({ orientation }) => orientation)).size > 1,
      },
    ),
    choice(
      "Finish",
      (params) =>
        variantsOf(params)
          .filter(({ orientation }) => orientation === shown(params).orientation)
          .map(({ value, label }) => ({ value, label })),
      {
        display: "select",
        // Those of other models stand for these.
        alsoTakes: FLAT_DEVICE_VARIANTS.map(({ value }) => value),
        // Reads the resolved variant, not the stored string, so the value belongs to the same
        // model and orientation by which the options above are filtered.
        read: (params) => shown(params).value,
      },
    ),
  ),
  phoneStatus: bar("phoneStatus", "Status bar"),
  phoneHome: bar("phoneHome", "Home bar"),
  phoneScroll: toggle("Scroll"),
  phoneScrollHold: slider("Hold", {
    ...{ from: 0, to: 5, by: 0.1, missing: 1, as: seconds, keyframe: false },
    when: { phoneScroll: true },
  }),
  phoneScrollLoop: toggle("Loop", { ...isOn, when: { phoneScroll: true } }),
});

/** Settings of the screens that a mockup draws itself. */
export const SCREENS = settings(
  {
    Story: story,
    Post: post,
    Dock: dock,
    "Dock icons": during(shows("dock"), {
      own: ownIcon("dockShow_user"),
      dockOrder: withoutControl({ missing: [] }),
      ...icons("dock", DOCK_ICON_IDS, DOCK_LABELS),
    }),
    "App icon": home,
    "Home icons": during(shows("home"), {
      own: ownIcon("homeShow_user"),
      place: again("homeOrder", place),
      homeOrder: withoutControl({ missing: [] }),
      ...icons("home", [...HOME_GRID_IDS, ...HOME_DOCK_IDS], HOME_ICON_LABELS),
    }),
    "Flat device": flat,
  },
  {
    tab: "composition",
    beside: DEVICE,
    "Dock icons": { title: "Icons", collapsible: true },
    "Home icons": { title: "Icons", collapsible: true },
    "Flat device": { title: "Device" },
  },
);
