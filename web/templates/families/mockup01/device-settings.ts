/*
 * Declares what is stored for a device mockup and which controls edit it, with defaults, ranges
 * and the conditions under which each control is offered. The conditions look up the rig of the
 * current settings, so the controls follow the chosen device. Some controls have no value of their
 * own or write several at once: the finish is read from the body colour, the lens also moves the
 * device in depth, and the status bar picks a ground for its signs. Defaults of the pose come from
 * the rigs' shared pose, and those of a plain card from the universal device.
 */
import type { TemplateParams } from "@document/world/templates";
import { drawnScreenOf } from "../../chrome/screens";
import { followsFilms } from "../../chrome/slides";
import type { SliderControl } from "../../registry/controls";
import {
  again,
  choice,
  color,
  during,
  either,
  type Stored,
  settings,
  slider,
  toggle,
  withoutControl,
} from "../../registry/settings";
import { degrees, hundredths, percentTenths, seconds, times } from "../../registry/units";
import { printProductOf } from "../../scenes/print/products";
import { DEVICE_POSE_DEFAULTS as POSE, resolvePose } from "../../scenes/rigs/pose";
import {
  DEVICE_RIGS,
  type DeviceRig,
  deviceByKey,
  isDeskSurface,
  MAX_STAND_HEIGHT_MM,
  mockupRigOf,
} from "../../scenes/rigs/rigs";
import { compensateFovDepth, focalLengthToFov, fovToFocalLength } from "./lens";

/**
 * Its first finish and its corners are read as defaults while this module loads, so the key has to
 * exist and have at least one finish.
 */
const UNIVERSAL = deviceByKey("universal")!;

type Device = Stored<"device">;
/**
 * Turns a question about a rig into one about stored settings. The rig is looked up at every call,
 * and a missing answer, such as `lid?.folds` on a rig without a lid, counts as no.
 */
const has =
  (is: (rig: DeviceRig) => unknown) =>
  (params: Device): boolean =>
    Boolean(is(mockupRigOf(params)));
export const isPrintMockup = ({ device }: Device): boolean => printProductOf(device) !== undefined;
/** Screens that stand for themselves have no body, place or light. */
export const isInSpace = has(({ chrome }) => !chrome);
/**
 * Prints are ruled out by name, since having no model is not enough to tell a card from them.
 */
const isCard = (params: Device) => !mockupRigOf(params).model && !isPrintMockup(params);
const folds = has(({ lid }) => lid?.folds);

/**
 * Stands in the list for a colour that is none of the finishes. It is not stored: writing it finds
 * no finish and changes nothing.
 */
const OWN_COLOUR = "own";
/**
 * Only the stored colour is put in lower case, so the finishes of a rig must list theirs that way
 * to be found. A missing colour becomes a word that matches none.
 */
const finishOf = (params: TemplateParams) =>
  mockupRigOf(params).finishes.find(({ hex }) => hex === String(params.bodyColor).toLowerCase());
/**
 * Another view of `bodyColor`: reading looks for the finish with that colour, and choosing one
 * stores its colour, not its key. If two finishes of a rig shared a colour, the first would be
 * shown as chosen.
 */
const finish = choice(
  "Finish",
  (params) => {
    const known = mockupRigOf(params).finishes.map(({ key, label, hex }) => ({
      value: key,
      label,
      swatch: hex,
    }));
    // "Custom" is offered only while it is true, so that the select has an entry for what `read`
    // returns. Once a finish is chosen, it is gone from the list.
    return finishOf(params) ? known : [{ value: OWN_COLOUR, label: "Custom" }, ...known];
  },
  {
    display: "select",
    read: (params) => finishOf(params)?.key ?? OWN_COLOUR,
    write(key, params) {
      const chosen = mockupRigOf(params).finishes.find((one) => one.key === key);
      return chosen ? { bodyColor: chosen.hex } : {};
    },
  },
);

/**
 * A name replaces the number: 0 with the name "Closed" reads "Closed", while 45 without one reads
 * "45°".
 */
const angles = (values: readonly number[], names: Record<number, string> = {}) =>
  values.map((value) => ({ label: names[value] ?? `${value}°`, value }));
/** Where lids are often left. */
const LID_ANGLES: Record<string, SliderControl["chips"]> = {
  iphoneduo: angles([0, 45, 90, 135, 180], { 0: "Closed", 180: "Open" }),
  macbook14: angles([0, 45, 90, 100, 110, 130]),
};
/**
 * Each rig with a lid gets a slider with its own limits and resting angle, shown for that rig
 * alone. They all edit the one `lidAngle`, which is why they are joined by `either` below. It
 * takes the first apart from the others, so at least one rig must have a lid.
 */
const [firstLid, ...lids] = DEVICE_RIGS.flatMap(({ key, lid }) =>
  lid
    ? slider(lid.label, {
        from: lid.minDeg,
        to: lid.maxDeg,
        missing: lid.openDeg,
        as: degrees,
        keyframe: true,
        chips: LID_ANGLES[key],
        when: has((rig) => rig.key === key),
      })
    : [],
);

type Bar = Stored<"device" | "storyFrame" | "homeFrame" | "statusBar" | "statusBarBg">;
/**
 * A drawn screen takes the place of the picture, so the bar is offered only without one, even on a
 * rig that has a bar.
 */
const hasBar = (params: Bar) =>
  mockupRigOf(params).hasStatusBar === true && drawnScreenOf(params) === undefined;
/**
 * Only "auto" means on. A missing value counts as off, as the control shows it.
 */
const showsBar = (params: Bar) => hasBar(params) && params.statusBar === "auto";
/**
 * A missing backdrop counts as solid here as well as in the control, so old and new settings
 * agree.
 */
const isSolid = ({ statusBarBg = "solid" }: Bar) => statusBarBg === "solid";
/** The ground that fits the signs, unless the person chose a colour of their own. */
const groundFor = (style: unknown, { statusBarBgColor: own }: TemplateParams): TemplateParams => {
  // Black and white are what this function writes itself, so they don't count as chosen and may be
  // swapped. With dark signs "#000000" becomes "#ffffff", while "#ff0000" stays.
  const isOwn = own !== undefined && own !== "#000000" && own !== "#ffffff";
  return isOwn ? {} : { statusBarBgColor: style === "dark" ? "#ffffff" : "#000000" };
};

/**
 * Rounds to the half millimetres that the slider moves by: 12.3 reads "12.5 mm".
 */
const millimetres = (value: number) => `${Math.round(value * 2) / 2} mm`;
/**
 * Two full turns either way. A slider spreads this first and then sets what differs, as the Z
 * rotation does with its half turn.
 */
const turn = { from: -720, to: 720, as: degrees, keyframe: true };
const place = { from: -5, to: 5, by: 0.01, as: hundredths, keyframe: true };
const brightness = { from: 0, to: 1.6, by: 0.05, as: hundredths, keyframe: true };

/** What a device is, how it stands before the camera and in the light. `device` has its control in the contents. */
export const DEVICE = settings(
  {
    Device: during(isInSpace, {
      device: withoutControl({ is: "universal" }),
      finish: again("bodyColor", finish),
      surface: choice(
        "Surface",
        { float: "Floating", desk: "Desk" },
        { missing: "float", when: has(({ model }) => model) },
      ),
      bodyColor: color("Color", {
        is: UNIVERSAL.finishes[0].hex,
        unless: has(({ hasFixedFinishes }) => hasFixedFinishes),
      }),
      orientation: choice(
        "Orientation",
        { landscape: "Landscape", portrait: "Portrait" },
        { missing: "landscape", when: has(({ supportsPortrait }) => supportsPortrait) },
      ),
      cardMaterial: choice(
        "Material",
        { aluminium: "Aluminium", flat: "Flat" },
        { is: "aluminium", when: isCard },
      ),
      cardCorner: slider("Corners", {
        from: 0,
        to: 12,
        by: 0.5,
        is: UNIVERSAL.screenCornerFrac * 100,
        as: percentTenths,
        when: isCard,
      }),
      cardThickness: slider("Thickness", {
        from: 0.4,
        to: 10,
        by: 0.1,
        is: 3.5,
        as: percentTenths,
        // The material is asked as well as the rig, so the type has to name both settings.
        when: (params: Stored<"device" | "cardMaterial">) => isCard(params) && params.cardMaterial !== "flat",
      }),
      exposure: slider("Exposure", { from: 0.1, to: 2, by: 0.05, is: 0.75, as: times }),
    }),
    Transform: during(isInSpace, {
      tiltX: slider("X rotation", { ...turn, is: POSE.tiltX, unless: isDeskSurface }),
      tiltY: slider("Y rotation", { ...turn, is: POSE.tiltY }),
      tiltZ: slider("Z rotation", { ...turn, from: -180, to: 180, is: POSE.tiltZ, unless: isDeskSurface }),
      posX: slider("X position", { ...place, is: POSE.posX }),
      posY: slider("Y position", { ...place, is: POSE.posY }),
      posZ: slider("Z position", {
        from: -150,
        to: 10,
        by: 0.001,
        is: POSE.posZ,
        // Three decimals, because a step is 0.001 and would not show in hundredths.
        as: (value) => value.toFixed(3),
        keyframe: true,
      }),
      // Stored as the angle of view, set as photographers know it.
      fov: slider("Lens", {
        from: focalLengthToFov(400),
        to: focalLengthToFov(24),
        by: 0.01,
        is: POSE.fov,
        // This formats the stored angle, while `ui` shows millimetres on the slider. The two run
        // against each other: 400 mm is the narrowest angle, so it gives the lower limit here and
        // the upper one there.
        as: (fov) => `${Math.round(fov)}°`,
        keyframe: true,
        ui: {
          ...{ min: 24, max: 400, step: 1, format: (shown) => `${Math.round(shown)} mm` },
          ...{ toUi: fovToFocalLength, fromUi: focalLengthToFov },
        },
        // The depth is worked out from the pose before the change, which still has the former
        // angle, and from the new angle. Both are written together, so that neither is stored
        // without the other.
        write: (fov, params) => ({ fov, posZ: compensateFovDepth(resolvePose(params), fov) }),
      }),
      lidAngle: either(firstLid, ...lids),
      standHeight: slider("Height", {
        from: 0,
        to: MAX_STAND_HEIGHT_MM,
        by: 0.5,
        is: POSE.standHeight,
        as: millimetres,
        keyframe: true,
        when: has(({ hasStand }) => hasStand),
      }),
      foldOpening: choice(
        "Opening",
        { centred: "Centered", symmetric: "Both halves", single: "One half" },
        {
          missing: "centred",
          // The default is stored as no value at all, which reads as "centred" again.
          write: (way) => ({ foldOpening: way === "centred" ? undefined : way }),
          when: folds,
        },
      ),
      foldBlur: toggle("Fold blur", { missing: true, when: folds }),
      camDistance: withoutControl({ is: POSE.camDistance }),
      camOrbit: withoutControl({ is: POSE.camOrbit }),
      camRoll: withoutControl({ is: POSE.camRoll }),
      camElevation: withoutControl({ is: POSE.camElevation }),
    }),
    Light: during(isInSpace, {
      studioTemp: slider("Temp", {
        from: 3000,
        to: 10_000,
        by: 100,
        missing: 6500,
        as: (kelvin) => `${Math.round(kelvin)} K`,
      }),
      studioKeyLight: slider("Key light", {
        from: 0,
        to: 1,
        by: 0.01,
        missing: 0,
        as: (share) => `${Math.round(share * 100)}%`,
        when: { device: "macbook14" },
      }),
      render: withoutControl({ missing: "" }),
      envMode: withoutControl({ is: "studiorig" }),
      rigHdr: withoutControl({ is: 0.22 }),
      envIntensity: withoutControl({ is: 0.3 }),
      ao: withoutControl({ is: true }),
      aoIntensity: withoutControl({ is: 1.3 }),
      bgColor: withoutControl({ is: "#000000" }),
      fadeBg: withoutControl({ missing: "" }),
    }),
    Screen: during(isInSpace, {
      screenBright: slider("Brightness", { ...brightness, is: POSE.screenBright, unless: isPrintMockup }),
      coverBright: slider("Cover brightness", {
        ...brightness,
        // Without a stored value the resolved pose decides, so there is no fixed default to keep
        // in step with it.
        fallback: (params) => resolvePose(params).coverBright,
        when: folds,
      }),
      statusBar: choice(
        "Status bar",
        { off: "Off", light: "Light", dark: "Dark" },
        {
          missing: "off",
          // One choice stands for two settings, whether there is a bar and the style of its signs.
          // Any style but "dark" reads as light, the default "auto" included.
          read: ({ statusBar: mode, statusBarStyle: style }) =>
            mode !== "auto" ? "off" : style === "dark" ? "dark" : "light",
          // Switching off leaves style and ground as they are. Switching on sets the style, and
          // under a solid backdrop the ground too: "dark" with no colour chosen stores "#ffffff".
          // A transparent backdrop adds nothing.
          write: (chosen, params) =>
            chosen === "off"
              ? { statusBar: "off" }
              : {
                  statusBar: "auto",
                  statusBarStyle: chosen,
                  ...(isSolid(params) && groundFor(chosen, params)),
                },
          when: hasBar,
        },
      ),
      statusBarStyle: withoutControl({ missing: "auto" }),
      statusBarBg: choice(
        "Backdrop",
        { solid: "Solid", transparent: "Transparent" },
        {
          missing: "solid",
          read: (params) => (isSolid(params) ? "solid" : "transparent"),
          // The style may have changed while the backdrop was transparent, when no ground was
          // written. Going back to solid therefore fits the ground to the present style.
          write: (chosen, params) => ({
            statusBarBg: chosen,
            ...(chosen === "solid" && groundFor(params.statusBarStyle, params)),
          }),
          when: showsBar,
        },
      ),
      statusBarBgColor: color("Bar color", {
        is: "#000000",
        when: (params: Bar) => showsBar(params) && isSolid(params),
      }),
      /** Which drawn screen a phone shows instead of a picture. */
      storyFrame: withoutControl({ missing: "" }),
      homeFrame: withoutControl({ missing: "" }),
    }),
    Time: {
      duration: slider("Duration", {
        from: 0.5,
        to: 20,
        by: 0.5,
        is: 6,
        as: (length) => seconds(length, 1),
        // It asks the screens, too.
        unless: (params: TemplateParams) => followsFilms(params),
      }),
      easing: withoutControl({ is: { h1x: 0.86, h1y: 0.14, h2x: 0.14, h2y: 0.86 } }),
    },
  },
  { tab: "composition", Time: { tab: "animation" } },
);
