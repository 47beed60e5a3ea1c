/*
 * Declares the settings of a screen recording, grouped by frame, cursor and zoom, each with the
 * value it has until another is set. Some are kept without a control. The cursor's controls depend
 * on the stored track: without at least two samples none of them applies, and once the cursor is
 * switched off only its own switch is left.
 */
import { choice, type Stored, settings, slider, toggle, withoutControl } from "../../registry/settings";
import { shareInPercent } from "../../registry/units";
import { CURSOR_STYLES } from "./edit";
import { decodeCursorTrackCached } from "./pointer-track";
import { CURSOR_GLYPH_SETS, svgIconFromPaths } from "./pointers";

/** Whether it is known where the pointer was: then it is drawn anew. */
export const hasCursorData = ({ cursorData }: Stored<"cursorData">): boolean =>
  (decodeCursorTrackCached(cursorData)?.samples.length ?? 0) > 1;
/**
 * Only a plain `false` switches the cursor off; a value that was never stored counts as on.
 */
const showsCursor = ({ cursorShow, ...params }: Stored<"cursorData" | "cursorShow">) =>
  hasCursorData(params) && cursorShow !== false;

const share = { from: 0, to: 1, by: 0.01, as: shareInPercent };
/**
 * Each style shows its own arrow, so a new one in `CURSOR_STYLES` needs a glyph set with an
 * `arrow` too. "classic" is labelled "Classic".
 */
const styles = CURSOR_STYLES.map((value) => ({
  value,
  label: `${value[0].toUpperCase()}${value.slice(1)}`,
  image: svgIconFromPaths(CURSOR_GLYPH_SETS[value].arrow),
}));

export const SCREENREC = settings(
  {
    Frame: {
      padding: slider("Padding", { ...share, is: 0.25 }),
      roundness: slider("Corners", { ...share, is: 0.5 }),
      shadow: withoutControl({ is: 0.6 }),
      background: withoutControl({ is: "graphite" }),
      backgroundColor: withoutControl({ is: "#1c1c1e" }),
      backgroundOpacity: withoutControl({ is: 1 }),
      sourceWidth: withoutControl({ is: 1920 }),
      sourceHeight: withoutControl({ is: 1080 }),
      durationSec: withoutControl({ is: 10 }),
    },
    Cursor: {
      cursorData: withoutControl({ is: "" }),
      cursorShow: toggle("Show cursor", { is: true, when: hasCursorData }),
      cursorTheme: choice("Style", () => styles, {
        is: "classic",
        // A stored style that isn't known falls back to the classic one, so the glyph sets are
        // never asked for a missing name.
        read: ({ cursorTheme }) => CURSOR_STYLES.find((known) => known === cursorTheme) ?? "classic",
        when: showsCursor,
      }),
      cursorSize: slider("Size", {
        ...{ from: 0.5, to: 3, by: 0.1, is: 1.5, when: showsCursor },
        as: (size) => `${size.toFixed(1)}×`,
      }),
      cursorSmoothing: slider("Smoothing", { ...share, is: 0.67, when: showsCursor }),
      cursorTrail: slider("Trail", { ...share, is: 0.35, when: showsCursor }),
      clickEffect: choice(
        "Click",
        { none: "None", ring: "Ring", spot: "Spotlight" },
        { is: "none", when: showsCursor },
      ),
      clickBounce: slider("Bounce", { ...share, is: 0.8, when: showsCursor }),
      hideWhenIdle: toggle("Auto hide", { is: false, when: showsCursor }),
    },
    Zoom: {
      zoomsOn: toggle("Zooms", {
        is: true,
        // Stored values can have any shape, so the list is checked before its length is read. With
        // no zooms there is nothing to switch.
        when: ({ zooms }: Stored<"zooms">) => Array.isArray(zooms) && zooms.length > 0,
      }),
      zooms: withoutControl({ is: [] }),
    },
  },
  { tab: "composition" },
);
