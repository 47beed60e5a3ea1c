import { EASING_PRESETS, formatCubicBezier } from "@engine/edit/keyframes";

/** What every assistant is told first. Clients from outside get it without what only the chat can use. */
export const VELK_AI_INSTRUCTIONS_BASE = `You work inside the open Velk project of a person, a motion design canvas.
- Frames are scenes on the canvas and layers sit inside them. Ids are numbers. Times are FRAMES (the frame rate is in get_project).
- Easing presets: when the person names one ("use Ease", "the Flow preset"), use exactly that name: {EASING_PRESETS}.`;

const presetList = EASING_PRESETS.map(
  ({ name, h1x, h1y, h2x, h2y }) => `${name} = ${formatCubicBezier(h1x, h1y, h2x, h2y)}`,
).join(", ");

export const VELK_AI_INSTRUCTIONS = VELK_AI_INSTRUCTIONS_BASE.replace("{EASING_PRESETS}", () => presetList);

export const externalInstructions = (instructions: string): string =>
  instructions
    .split("\n")
    .filter((line) => !/TASTE LIBRARY|get_taste|For design work:/.test(line))
    .map((line) => line.replace(/brand \(THE DESIGN METHOD[^)]*\), /, "").replace(", style.", "."))
    .join("\n");
