import { formatSeconds } from "@engine/basics";
import type { TemplateParams } from "@engine/world/templates";
import { mockupHeightForWidth } from "../../chrome/screen-height";
import { drawnScreenOf, hostsHomeScreen, isScreenHeard, screenAssets } from "../../chrome/screens";
import { followsFilms, shownSlides, socialSlideCount, socialSlotTime } from "../../chrome/slides";
import { applyFamilyParamTracks } from "../../draw/tracks";
import {
  type ControlSection,
  formatDegrees,
  formatFixed2,
  formatMultiplier,
  formatPercentTenths,
  type ManifestParam,
  type OptionsControl,
  options,
  type SliderControl,
  slider,
  type TemplateManifest,
  toggle,
} from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import { servesStaff } from "../../registry/offers";
import { printProductOf } from "../../scenes/print/products";
import { closenessOf, resolvePose } from "../../scenes/rigs/pose";
import {
  DEFAULT_STAND_HEIGHT_MM,
  DEVICE_RIGS,
  isDeskSurface,
  MAX_STAND_HEIGHT_MM,
  mockupRigOf,
} from "../../scenes/rigs/rigs";
import { readSlotTrims, visibleImageSlotIndices } from "../../slots/edits";
import { playsOf } from "../../slots/screen-times";
import { compensateFovDepth, focalLengthToFov, fovToFocalLength } from "./lens";
import { open } from "./open";
import { MOCKUP_PRESETS } from "./presets";
import { isPrintMockup, printControls } from "./print-controls";
import { screenControls } from "./screen-controls";
import { switchMockupDevice } from "./switch-device";

const SCREENS_TO_SCROLL = 3;

/** Stories and posts have numbered slides, and so has what scrolls; no other screen is shown with a number. */
const placeholders = (params: TemplateParams): number => {
  const screen = drawnScreenOf(params);
  if (screen === "story" || screen === "post") return socialSlideCount(params, screen);
  return screen === "flat" && params.phoneScroll === true ? SCREENS_TO_SCROLL : 1;
};

/** Prints are silent. */
function heardFilm(params: TemplateParams, film: { seconds: number; total: number }) {
  if (!isScreenHeard(params) || isPrintMockup(params)) return [];
  const [slot] = visibleImageSlotIndices(params, 1);
  const trim = readSlotTrims(params, slot! + 1)[slot!] ?? null;
  return playsOf({ trim, ...film });
}

/** Films and photos of a phone that stands close to the camera are larger than the frame. */
const closeness = (params: TemplateParams, time: number): number => {
  const rig = mockupRigOf(params);
  return rig.chrome
    ? 1
    : closenessOf(rig, resolvePose(applyFamilyParamTracks(params, time, MOCKUP_MANIFEST)));
};

type Condition = (params: TemplateParams) => boolean;
const when = <C extends ManifestParam>(condition: Condition, control: C): C => ({
  ...control,
  when: condition,
});

const isFlatChromeMockup: Condition = (params) => mockupRigOf(params).chrome !== undefined;
const isHomeChromeMockup: Condition = (params) => mockupRigOf(params).chrome === "home";
const isCard: Condition = (params) => !mockupRigOf(params).model && !isPrintMockup(params);
const isAluminium: Condition = (params) => isCard(params) && params.cardMaterial !== "flat";
const isModel: Condition = (params) => mockupRigOf(params).model !== undefined;
const isFloating: Condition = (params) => !isDeskSurface(params);
const hasFreeBodyColour: Condition = (params) => !mockupRigOf(params).hasFixedFinishes;
const isFoldingLidMockup: Condition = (params) => mockupRigOf(params).lid?.folds === true;

/**
 * Only phones have a home screen, which can also stand alone: there its icons are moved by hand. Other drawn screens have
 * presets of their own, and prints are for administrators.
 */
const mockupDeviceOptions = (params: TemplateParams) =>
  DEVICE_RIGS.filter((rig) => {
    const isOffered =
      drawnScreenOf(params) === "home"
        ? hostsHomeScreen(rig.key) || rig.chrome === "home"
        : !rig.chrome && (servesStaff() || !printProductOf(rig.key));
    return isOffered || rig === mockupRigOf(params);
  }).map(({ key, label }) => ({ value: key, label }));

const device: OptionsControl = {
  kind: "options",
  key: "device",
  label: "Model",
  display: "select",
  options: mockupDeviceOptions,
  write: (key, params) => switchMockupDevice(params, key, isParamReadByRig),
};

/** Whether a setting is one of a device; what no slider shows belongs to all of them. */
const isParamReadByRig = (field: string, params: TemplateParams): boolean => {
  const sliders = MOCKUP_MANIFEST.flatMap(({ controls }) => controls).filter(
    (control) => control.kind === "slider" && control.key === field,
  );
  return !sliders.length || sliders.some((control) => control.when?.(params) ?? true);
};

const OWN_COLOUR = "own";
const finish: OptionsControl = {
  kind: "options",
  key: "bodyColor",
  label: "Finish",
  display: "select",
  options: (params) => {
    const { finishes } = mockupRigOf(params);
    const known = finishes.map(({ key, label, hex }) => ({ value: key, label, swatch: hex }));
    return finishOf(params) ? known : [{ value: OWN_COLOUR, label: "Custom" }, ...known];
  },
  read: (params) => finishOf(params)?.key ?? OWN_COLOUR,
  write: (key, params) => {
    const chosen = mockupRigOf(params).finishes.find((one) => one.key === key);
    return chosen ? { bodyColor: chosen.hex } : {};
  },
};
const finishOf = (params: TemplateParams) =>
  mockupRigOf(params).finishes.find(({ hex }) => hex === String(params.bodyColor).toLowerCase());

/** Settings of the pose: keyframes move the device and the camera. */
const pose = (
  key: string,
  label: string,
  min: number,
  max: number,
  step: number,
  format: SliderControl["format"],
): SliderControl => ({ ...slider(key, label, min, max, step, format), keyframe: true });

const millimetres = (value: number) => `${Math.round(value * 2) / 2} mm`;

/** Stored as the angle of view, set as photographers know it. */
const lens: SliderControl = {
  ...pose("fov", "Lens", focalLengthToFov(400), focalLengthToFov(24), 0.01, (fov) => `${Math.round(fov)}°`),
  ui: {
    ...{ min: 24, max: 400, step: 1, format: (shown) => `${Math.round(shown)} mm` },
    ...{ toUi: fovToFocalLength, fromUi: focalLengthToFov },
  },
  write: (fov, params) => ({ fov, posZ: compensateFovDepth(resolvePose(params), fov) }),
};

const angles = (values: readonly number[], names: Record<number, string> = {}) =>
  values.map((value) => ({ label: names[value] ?? `${value}°`, value }));
/** Where lids are often left. */
const LID_ANGLES: Record<string, SliderControl["chips"]> = {
  iphoneduo: angles([0, 45, 90, 135, 180], { 0: "Closed", 180: "Open" }),
  macbook14: angles([0, 45, 90, 100, 110, 130]),
};

const lid = (maxDeg: number, minDeg: number, label: string): SliderControl =>
  pose("lidAngle", label, minDeg, maxDeg, 1, formatDegrees);
const lids = DEVICE_RIGS.flatMap(({ key, lid: spec }) =>
  spec
    ? when((params) => mockupRigOf(params).key === key, {
        ...lid(spec.maxDeg, spec.minDeg, spec.label),
        fallback: spec.openDeg,
        chips: LID_ANGLES[key],
      })
    : [],
);

const hasBar: Condition = (params) =>
  mockupRigOf(params).hasStatusBar === true && drawnScreenOf(params) === undefined;
const isSolid: Condition = ({ statusBarBg = "solid" }) => statusBarBg === "solid";
/** The ground that fits the signs, unless the person chose a colour of their own. */
const groundFor = (style: unknown, { statusBarBgColor: own }: TemplateParams): TemplateParams => {
  const isOwn = own !== undefined && own !== "#000000" && own !== "#ffffff";
  return isOwn ? {} : { statusBarBgColor: style === "dark" ? "#ffffff" : "#000000" };
};

const statusBar: OptionsControl = {
  ...options("statusBar", "Status bar", [
    ["off", "Off"],
    ["light", "Light"],
    ["dark", "Dark"],
  ]),
  when: hasBar,
  read: ({ statusBar: mode, statusBarStyle: style }) =>
    mode !== "auto" ? "off" : style === "dark" ? "dark" : "light",
  write: (choice, params) =>
    choice === "off"
      ? { statusBar: "off" }
      : { statusBar: "auto", statusBarStyle: choice, ...(isSolid(params) ? groundFor(choice, params) : {}) },
};

const backdrop: OptionsControl = {
  ...options("statusBarBg", "Backdrop", [
    ["solid", "Solid"],
    ["transparent", "Transparent"],
  ]),
  read: (params) => (isSolid(params) ? "solid" : "transparent"),
  write: (choice, params) => ({
    statusBarBg: choice,
    ...(choice === "solid" ? groundFor(params.statusBarStyle, params) : {}),
  }),
};

const spaceControls: TemplateManifest = [
  {
    title: "Device",
    tab: "composition",
    controls: [
      device,
      finish,
      when(
        isModel,
        options(
          "surface",
          "Surface",
          [
            ["float", "Floating"],
            ["desk", "Desk"],
          ],
          "float",
        ),
      ),
      when(hasFreeBodyColour, {
        kind: "color",
        key: "bodyColor",
        label: "Color",
      }),
      when(
        (params) => mockupRigOf(params).supportsPortrait === true,
        options(
          "orientation",
          "Orientation",
          [
            ["landscape", "Landscape"],
            ["portrait", "Portrait"],
          ],
          "landscape",
        ),
      ),
      when(
        isCard,
        options("cardMaterial", "Material", [
          ["aluminium", "Aluminium"],
          ["flat", "Flat"],
        ]),
      ),
      when(isCard, slider("cardCorner", "Corners", 0, 12, 0.5, formatPercentTenths)),
      when(isAluminium, slider("cardThickness", "Thickness", 0.4, 10, 0.1, formatPercentTenths)),
      slider("exposure", "Exposure", 0.1, 2, 0.05, formatMultiplier),
    ],
  },
  {
    title: "Transform",
    tab: "composition",
    controls: [
      when(isFloating, pose("tiltX", "X Rotation", -720, 720, 1, formatDegrees)),
      pose("tiltY", "Y Rotation", -720, 720, 1, formatDegrees),
      when(isFloating, pose("tiltZ", "Z Rotation", -180, 180, 1, formatDegrees)),
      pose("posX", "X Position", -5, 5, 0.01, formatFixed2),
      pose("posY", "Y Position", -5, 5, 0.01, formatFixed2),
      pose("posZ", "Z Position", -150, 10, 0.001, (value) => value.toFixed(3)),
      lens,
      ...lids,
      when((params) => mockupRigOf(params).hasStand === true, {
        ...pose("standHeight", "Height", 0, MAX_STAND_HEIGHT_MM, 0.5, millimetres),
        fallback: DEFAULT_STAND_HEIGHT_MM,
      }),
      when(isFoldingLidMockup, {
        ...options(
          "foldOpening",
          "Opening",
          [
            ["centred", "Centered"],
            ["symmetric", "Both halves"],
            ["single", "One half"],
          ],
          "centred",
        ),
        write: (way: string) => ({ foldOpening: way === "centred" ? undefined : way }),
      }),
      when(isFoldingLidMockup, {
        ...toggle("foldBlur", "Fold blur"),
        read: ({ foldBlur }) => foldBlur !== false,
      }),
    ],
  },
  {
    title: "Light",
    tab: "composition",
    controls: [
      slider("studioTemp", "Temp", 3000, 10_000, 100, (kelvin) => `${Math.round(kelvin)} K`, 6500),
      when(
        (params) => mockupRigOf(params).key === "macbook14",
        slider("studioKeyLight", "Key light", 0, 1, 0.01, (share) => `${Math.round(share * 100)}%`, 0),
      ),
    ],
  },
  {
    title: "Screen",
    tab: "composition",
    controls: [
      when((params) => !isPrintMockup(params), {
        ...pose("screenBright", "Brightness", 0, 1.6, 0.05, formatFixed2),
        fallback: 1,
      }),
      when(isFoldingLidMockup, {
        ...pose("coverBright", "Cover brightness", 0, 1.6, 0.05, formatFixed2),
        fallback: (params) => resolvePose(params).coverBright,
      }),
      statusBar,
      when((params) => hasBar(params) && params.statusBar === "auto", backdrop),
      when((params) => hasBar(params) && params.statusBar === "auto" && isSolid(params), {
        kind: "color",
        key: "statusBarBgColor",
        label: "Bar color",
      }),
    ],
  },
];

const timing: ControlSection[] = [
  {
    title: "Timing",
    tab: "animation",
    controls: [
      when(
        (params) => !followsFilms(params),
        slider("duration", "Duration", 0.5, 20, 0.5, (seconds) => formatSeconds(seconds, 1)),
      ),
    ],
  },
];

/** Screens that stand for themselves have no body, place or light; an icon on one can move to a phone. */
const MOCKUP_MANIFEST: TemplateManifest = [
  { title: "Model", tab: "composition", controls: [when(isHomeChromeMockup, device)] },
  ...screenControls,
  ...spaceControls.flatMap((section) => {
    const inSpace = {
      ...section,
      controls: section.controls.map((control) => ({
        ...control,
        when: (params: TemplateParams) => !isFlatChromeMockup(params) && (control.when?.(params) ?? true),
      })),
    };
    return section.title === "Device" ? [inSpace, ...printControls] : [inSpace];
  }),
  ...timing,
];

/** They decide how long each slide shows. */
const lockedSliders = ["storyCount", "postCount"];

export const contents: FamilyContents = {
  positions: shownSlides,
  lockedSliders,
  controls: MOCKUP_MANIFEST,
  presets: MOCKUP_PRESETS,
  open,
  ownHeight: mockupHeightForWidth,
  assets: screenAssets,
  closeness,
  heardFilm,
  slotTime: socialSlotTime,
  placeholders,
};
