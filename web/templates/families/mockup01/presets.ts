/*
 * Puts together the full list of mockup presets from the lists of each device, and derives some of
 * them here: stills from moving presets, one phone from another, and plain cards from tablets. At
 * the end every preset passes through the same steps. Constant tracks are collapsed, the stored
 * pose is read, the family's defaults fill what is still missing, and a preset without a frame
 * gets the common one.
 */
import type { TemplateParams } from "@document/world/templates";
import { isParamKey, sampleParamTrack } from "../../draw/tracks";
import type { TemplatePreset } from "../../registry/family";
import { readStoredPose } from "../../scenes/rigs/stored-pose";
import { mockup01 } from "./family";
import { IPHONE_DUO_PRESETS, IPHONE_DUO_STUDIO_PRESETS } from "./folding-presets";
import { PRINT_MOCKUP_PRESETS } from "./print-presets";
import {
  APP_ICON_PRESETS,
  DOCK_PRESETS,
  INSTAGRAM_POST_PRESETS,
  INSTAGRAM_STORY_PRESETS,
  IPAD_FLAT_PRESETS,
  IPHONE_17_FLAT_PRESETS,
  IPHONE_DUO_FLAT_PRESETS,
  IPHONE_FLAT_PRESETS,
} from "./screen-presets";
import {
  IPAD_PRO_PRESETS,
  IPHONE_17_PRO_PRESETS,
  MACBOOK_PRO_14_PRESETS,
  PRO_DISPLAY_XDR_PRESETS,
  UNIVERSAL_PRESETS,
} from "./studio-presets";
import { collapseConstantTracks, mapValues, type Tracks } from "./tracks";

const FRAME = { width: 1080, height: 1440 };

/**
 * Counts from one with at least two digits: index 0 gives 01, index 99 gives 100.
 */
const numbered = (index: number) => String(index + 1).padStart(2, "0");

/** Where the moving presets look best; those that fly past have no such moment. */
const STILL_FRAME_FRACTIONS = [0, 0.25, 0.25, 0.25, null, null, null, null, 0.25, 0.5, 0.25, 0.5];

const freezeTracksAt = ({ tracks, duration }: TemplateParams, share: number): Tracks =>
  mapValues(tracks as Tracks, (track) => {
    // The share is a fraction of the duration: 0.25 of 8 seconds samples the track at 2 seconds.
    // The value found becomes the only key, so the field stands still.
    const value = sampleParamTrack(track.filter(isParamKey), share * Number(duration));
    return [{ time: 0, value, easing: "" }];
  });

/** The same devices at rest, numbered on. */
const deriveStillPresets = (
  moving: readonly TemplatePreset[],
  slug: string,
  name: string,
): TemplatePreset[] =>
  moving
    .flatMap(({ params }, index) => {
      const share = STILL_FRAME_FRACTIONS[index];
      // Only null leaves a preset out. Past the end of the fractions the share would be undefined
      // and the sampled time NaN, so each moving preset needs an entry of its own.
      return share === null ? [] : { ...params, tracks: freezeTracksAt(params, share), keyedFields: [] };
    })
    .map((params, index) => {
      // The index counts the stills that are left after the nulls are dropped, so the numbers have
      // no gaps. With 12 moving presets the first still is 13 and the eighth is 20.
      const number = numbered(moving.length + index);
      return { slug: `${slug}-${number}`, name: `${name} ${number}`, thumb: "", thumbDur: 0, params };
    });

const IPHONE_17_PRO_STILL_PRESETS = deriveStillPresets(
  IPHONE_17_PRO_PRESETS,
  "iphone-17-pro",
  "iPhone 17 Pro",
);

/**
 * Same motion and same numbers as the older phone's presets; only device, colour and light are
 * replaced. A change to a source preset therefore shows up here too.
 */
const IPHONE_18_PRO_PRESETS = IPHONE_17_PRO_PRESETS.map(({ params }, index): TemplatePreset => {
  const slug = `iphone-18-pro-${numbered(index)}`;
  const own = { device: "iphone18pro", bodyColor: "#c4c4c4", exposure: 1, envIntensity: 0.35, rigHdr: 0.6 };
  return {
    slug,
    name: `iPhone 18 Pro ${numbered(index)}`,
    thumb: "",
    thumbDur: 0,
    params: { ...params, ...own },
  };
});

/** A plain card is smaller than a tablet: what holds for that one's place holds for its own, scaled. */
const CARD_SIZE = 0.585;
const CARD_TO_TABLET = 0.585 / 0.635;
const rounded = (value: number) => Math.round(value * 10_000) / 10_000;
const SCALED: Record<string, ((value: number) => number) | undefined> = {
  posX: (x) => rounded(x * CARD_SIZE),
  posY: (y) => rounded(y * CARD_SIZE),
  // Scales the distance from 5, not the coordinate itself, so z = 5 stays where it is. For z =
  // -1.4 the distance 6.4 shrinks to about 5.8961, which gives -0.8961.
  posZ: (z) => rounded(5 - CARD_TO_TABLET * (5 - z)),
};

const UNIVERSAL_STUDIO_BASE = { device: "universal", bodyColor: "#c6c7c8", shadow: 0.5, statusBar: "off" };
/** The keyframes of a tablet for a plain card, without its light. */
function universalTracksFromIpad(tracks: Tracks): Tracks {
  const { envRotation: _environment, envTilt: _tilt, screenBright: _light, ...kept } = tracks;
  return mapValues(kept, (track, field) => {
    const scale = SCALED[field];
    // Tracks of fields without a scale, such as the tilts, are passed on as they are.
    return scale ? track.map((key) => ({ ...key, value: scale(key.value!) })) : track;
  });
}

/**
 * Starts at the fifth tablet preset and numbers from 05, so a card carries the number of its
 * source's place in the tablet list.
 */
const UNIVERSAL_STUDIO_PRESETS = IPAD_PRO_PRESETS.slice(4).map(({ params }, index): TemplatePreset => {
  const { tracks, orientation: _upright, envRotation: _turn, ...shared } = params;
  const number = numbered(index + 4);
  return {
    slug: `universal-${number}`,
    name: `Universal ${number}`,
    thumb: "",
    thumbDur: 0,
    params: { ...shared, ...UNIVERSAL_STUDIO_BASE, tracks: universalTracksFromIpad(tracks as Tracks) },
  };
});

/**
 * Without tracks the key is left out altogether.
 */
const withoutIdleKeys = ({ tracks, ...params }: TemplateParams): TemplateParams =>
  tracks ? { ...params, tracks: collapseConstantTracks(tracks as Tracks) } : params;

/** All presets, in the order of their list. */
export const MOCKUP_PRESETS: readonly TemplatePreset[] = [
  ...IPHONE_17_PRO_PRESETS,
  ...IPHONE_17_PRO_STILL_PRESETS,
  ...IPHONE_17_FLAT_PRESETS,
  ...IPHONE_18_PRO_PRESETS,
  ...deriveStillPresets(IPHONE_18_PRO_PRESETS, "iphone-18-pro", "iPhone 18 Pro"),
  ...IPHONE_FLAT_PRESETS,
  ...IPHONE_DUO_PRESETS,
  ...IPHONE_DUO_STUDIO_PRESETS,
  ...IPHONE_DUO_FLAT_PRESETS,
  ...MACBOOK_PRO_14_PRESETS,
  ...IPAD_PRO_PRESETS,
  ...IPAD_FLAT_PRESETS,
  ...PRO_DISPLAY_XDR_PRESETS,
  ...PRINT_MOCKUP_PRESETS,
  ...INSTAGRAM_STORY_PRESETS,
  ...INSTAGRAM_POST_PRESETS,
  ...DOCK_PRESETS,
  ...APP_ICON_PRESETS,
  ...UNIVERSAL_PRESETS,
  ...UNIVERSAL_STUDIO_PRESETS,
].map((preset) => ({
  ...preset,
  frame: preset.frame ?? FRAME,
  params: { ...mockup01.defaults, ...readStoredPose(withoutIdleKeys(preset.params)) },
}));
