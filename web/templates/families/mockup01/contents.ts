import type { TemplateParams } from "@document/world/templates";
import { mockupHeightForWidth } from "../../chrome/screen-height";
import { drawnScreenOf, hostsHomeScreen, isScreenHeard, screenAssets } from "../../chrome/screens";
import { shownSlides, socialSlideCount, socialSlotTime } from "../../chrome/slides";
import { applyFamilyParamTracks } from "../../draw/tracks";
import type { OptionsControl, TemplateManifest } from "../../registry/controls";
import type { FamilyContents } from "../../registry/family";
import { servesStaff } from "../../registry/offers";
import { printProductOf } from "../../scenes/print/products";
import { closenessOf, resolvePose } from "../../scenes/rigs/pose";
import { DEVICE_RIGS, mockupRigOf } from "../../scenes/rigs/rigs";
import { readSlotTrims, visibleImageSlotIndices } from "../../slots/edits";
import { playsOf } from "../../slots/screen-times";
import { DEVICE, isInSpace, isPrintMockup } from "./device-settings";
import { open } from "./open";
import type { MockupParams } from "./params";
import { MOCKUP_PRESETS } from "./presets";
import { PRINTS } from "./print-settings";
import { SCREENS } from "./screen-settings";
import { switchMockupDevice } from "./switch-device";

const SCREENS_TO_SCROLL = 3;

/** Stories and posts have numbered slides, and so has what scrolls; no other screen is shown with a number. */
const placeholders = (params: MockupParams): number => {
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

/** Whether a setting is one of a device; what no slider shows belongs to all of them. */
const isParamReadByRig = (field: string, params: TemplateParams): boolean => {
  const sliders = MOCKUP_MANIFEST.flatMap(({ controls }) => controls).filter(
    (control) => control.kind === "slider" && control.key === field,
  );
  return !sliders.length || sliders.some((control) => control.when?.(params) ?? true);
};

const device: OptionsControl = {
  kind: "options",
  key: "device",
  label: "Model",
  display: "select",
  options: mockupDeviceOptions,
  write: (key, params) => switchMockupDevice(params, key, isParamReadByRig),
};

/** An icon on a screen that stands for itself can move to a phone. */
const MOCKUP_MANIFEST: TemplateManifest = [
  {
    title: "Model",
    tab: "composition",
    controls: [{ ...device, when: (params) => mockupRigOf(params).chrome === "home" }],
  },
  ...SCREENS.controls,
  ...DEVICE.controls.flatMap((section) =>
    section.title === "Device"
      ? [{ ...section, controls: [{ ...device, when: isInSpace }, ...section.controls] }, ...PRINTS.controls]
      : section,
  ),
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
