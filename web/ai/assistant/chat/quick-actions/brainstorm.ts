/** Each direction in one line, by the names of the Animations panel and the easing picker. */
const DIRECTION_RECIPES = [
  "Bold: fast, decisive, loud. Entrances 0.35–0.5 s on Snap or Expo Out; big moves (Mask ↑ by line, Slide ↑, Grow from scale 0.6); stagger 0.03–0.05 s; quick exits, 0.25 s on Expo In; hard cuts, no fades. Heavier weight, upper case or tighter tracking, bigger type; the brand's hero colour full-bleed.",
  "Playful: bouncy, varied, a little loose. Pop, Scale by character or Rotate by character on the overshoot curve cubicBezier(0.34,1.56,0.64,1), 0.5–0.7 s; stagger 0.05–0.08 s by character or word, random order allowed; a small tilt of 4–8° either way or a keyed bounce on one element. Brighter palette colours, mixed sizes.",
  "Cinematic: slow, wide, dramatic. 1.2–2 s on Glide or Smooth; Blur, Tracking in or Fade by word; a slow push on the picture or ground (scale 1 to 1.06 over the whole scene, linear or Sine In Out); long holds, one thing at a time. Dark ground, light type, wide tracking, generous margins.",
  "Elegant: calm, precise, refined. Mask ↑ by line or Fade by word on Ease or Sweep, 0.8–1.2 s; stagger 0.12–0.2 s by line; small travel of 20–40 px; long holds; exits mirror the entrances. Lighter weight or a serif, sentence case, more space, a quiet neutral ground with one accent.",
  "Soft: gentle, airy, warm. Fade, Blur by word or Rise, 0.9–1.4 s on Sine In Out or Ease Out; opacity with blur of 8–16 px, travel at most 20 px; fade, never cut. Low-contrast pastel tints of the palette, lighter weight, rounded corners.",
];

/**
 * The names are cut from the recipes, so that what the person ticks and what the agent reads can't
 * drift apart. Each recipe must therefore begin with its name and a colon: in "Bold: fast,
 * decisive, loud" the first colon is at 4, which leaves "Bold". Later colons do no harm, but
 * without one indexOf gives -1 and the whole recipe except its last character would become the
 * name. The order of the recipes is also the order of the choices. A new recipe shows up both as a
 * choice and in the task, with nothing else to change.
 */
export const DIRECTIONS = DIRECTION_RECIPES.map((recipe) => recipe.slice(0, recipe.indexOf(":")));

/** What the agent is told to do with a scene and the directions that the person picks. */
export const brainstormTask = (scene: string): string =>
  [
    `Brainstorm on the scene ${scene}.`,
    `THE JOB: one restyled copy of the scene for each direction in the person's answer. Their own words count as a direction; a note such as "slower" applies to all. This is design work on their scene, not an edit: the copies keep its words, pictures, size and length. Change how it MOVES first (entrance and exit presets, durations, easing, stagger, holds, keyed moves; for a template its speed, easing and duration settings, with update_template), and then how it LOOKS (weight, case, tracking, size, colours from the project's palette, ground). The copies must differ at a glance. The source frame stays untouched.`,
    "THE ORDER: (1) In ONE message duplicate the scene once for each direction, and read the source frame (get_frame or get_template). Rename each copy to the scene's name, \" – \" and the direction, and arrange_frames the source frame and its copies in one row with a gap of 200, so that the source frame doesn't move.",
    "(2) ONE get_taste call for motion references that all directions share. When the library can't be reached, go on without.",
    "(3) Restyle. With one or two directions do it yourself, and send the calls of each step for all copies together. With three or more start one sub-agent per copy through your task tool (sub-agent type \"velk-variant\"), all in one message; brief each with its copy's id, its direction and recipe line, the person's note, what the scene is and its key layers, and the reference id. When they report, reply without checking their copies again. Either way: colours with one recolor call per copy, type with style_text over the layer ids, animation with add_animation over the layer ids (layer_delay_step for a cascade). Each layer keeps its place and size unless the direction needs otherwise, and then stays inside its old box.",
    "(4) ONE check pass per copy: render_frames at three moments (mid-entrance, settled, just before the end) together with check_design. Fix only what is broken (off the scene, unreadable, overlapping), in one go. Then cite_reference on each copy with the references that it adapts; cite the source frame only when the library couldn't be reached.",
    "THE DIRECTIONS: names are those of the Animations panel and the easing picker; use them as written. Mask presets clip text only: a shape or picture would slide unclipped, so use Slide, Grow, Fade or keyed scale there. Other words get your own reading of the mood.",
    ...DIRECTION_RECIPES.map((recipe) => `– ${recipe}`),
    "THE REPLY: one short line for each direction, with its name and what changed, in plain words.",
  ].join("\n");
