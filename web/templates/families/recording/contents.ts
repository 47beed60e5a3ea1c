import type { TemplateParams } from "@document/world/templates";
import {
  type ControlsOf,
  formatFractionAsPercent,
  type ManifestParam,
  type OptionsControl,
  options,
  slider,
  toggle,
  toggleOn,
} from "../../registry/controls";
import { type FamilyContents, presetsOf } from "../../registry/family";
import { openRecording } from "./draw";
import { CURSOR_STYLES } from "./edit";
import { type SCREENREC_DEFAULTS, screenrec01 } from "./family";
import { decodeCursorTrackCached } from "./pointer-track";
import { CURSOR_GLYPH_SETS, svgIconFromPaths } from "./pointers";
import { zoomCameraAt } from "./zoom";
import { shownZooms } from "./zooms";

const SCREENREC_PRESETS = [
  {
    ...presetsOf(screenrec01)("screen-recording", 0, {}),
    name: "Screen recording",
    frame: { width: 1920, height: 1080 },
  },
];

const closeness = (params: TemplateParams, time: number) =>
  params.zoomsOn === false ? 1 : zoomCameraAt(shownZooms(params), time * 1000).scale;

/** The motion of the pointer is worked out for the whole recording at once. */
const lockedSliders = ["cursorSmoothing"];

/** Whether it is known where the pointer was: then it is drawn anew. */
export const hasCursorData = ({ cursorData }: TemplateParams) =>
  (decodeCursorTrackCached(cursorData)?.samples.length ?? 0) > 1;
const recorded = <C extends ManifestParam>(control: C): C => ({ ...control, when: hasCursorData });
const shown = <C extends ManifestParam>(control: C): C => ({
  ...control,
  when: (params: TemplateParams) => hasCursorData(params) && params.cursorShow !== false,
});

const percent = <Key extends string>(key: Key, label: string, fallback: number) =>
  slider(key, label, 0, 1, 0.01, formatFractionAsPercent, fallback);

const theme: OptionsControl<"cursorTheme"> = {
  kind: "options",
  key: "cursorTheme",
  label: "Style",
  options: () =>
    CURSOR_STYLES.map((value) => ({
      value,
      label: `${value[0].toUpperCase()}${value.slice(1)}`,
      image: svgIconFromPaths(CURSOR_GLYPH_SETS[value].arrow),
    })),
  read: ({ cursorTheme }) => CURSOR_STYLES.find((known) => known === cursorTheme) ?? "classic",
};

const SCREENREC_MANIFEST: ControlsOf<typeof SCREENREC_DEFAULTS> = [
  {
    title: "Frame",
    tab: "composition",
    controls: [percent("padding", "Padding", 0.25), percent("roundness", "Corners", 0.5)],
  },
  {
    title: "Cursor",
    tab: "composition",
    controls: [
      recorded(toggleOn("cursorShow", "Show cursor")),
      shown(theme),
      shown(slider("cursorSize", "Size", 0.5, 3, 0.1, (size) => `${size.toFixed(1)}×`, 1.5)),
      shown(percent("cursorSmoothing", "Smoothing", 0.67)),
      shown(percent("cursorTrail", "Trail", 0.35)),
      shown(
        options(
          "clickEffect",
          "Click",
          [
            ["none", "None"],
            ["ring", "Ring"],
            ["spot", "Spotlight"],
          ],
          "none",
        ),
      ),
      shown(percent("clickBounce", "Bounce", 0.8)),
      shown(toggle("hideWhenIdle", "Auto hide")),
    ],
  },
  {
    title: "Zoom",
    tab: "composition",
    controls: [
      {
        ...toggleOn("zoomsOn", "Zooms"),
        when: ({ zooms }: TemplateParams) => Array.isArray(zooms) && zooms.length > 0,
      },
    ],
  },
];

export const contents: FamilyContents = {
  positions: () => Number.POSITIVE_INFINITY,
  controls: SCREENREC_MANIFEST,
  presets: SCREENREC_PRESETS,
  open: openRecording,
  lockedSliders,
  closeness,
};
