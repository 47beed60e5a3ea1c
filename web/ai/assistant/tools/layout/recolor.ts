/*
 * Swaps colours throughout a frame or layer, both in its paints and in the settings of the
 * templates inside it. One recolor function is built from the arguments and shared by all steps.
 * Before the edit, the templates are described to find frames they show from elsewhere, and those
 * are tried without being changed. The edit then writes the paints and template settings, and the
 * answer names the outside frames that still hold old colours.
 */
import { createRecolorFunction } from "@document/clips";
import { findKeyframeTrack, propertyOf } from "@document/world/animation";
import {
  type EditorWorld,
  entitySubtree,
  hasComponent,
  isLive,
  PaintKind,
  parentOf,
  setComponent,
} from "@document/world/core";
import { templates } from "@document/world/templates";
import { editTemplate } from "@templates/programs";
import { requireLayerArg } from "../methods/entities";
import { describeTemplate, framesShownIn } from "../methods/template";
import { colorToHex } from "../protocol/arguments";
import { number, objectSchema, type Tool, toolTextResult } from "../protocol/tool";

/**
 * Takes a colour as a number and answers the new one, or null where the colour is to stay.
 */
type Recolor = ReturnType<typeof createRecolorFunction>;

const membersOf = (world: EditorWorld, root: number) =>
  entitySubtree(world, root).filter((eid) => isLive(world, eid));

/** The same settings with the colours in them changed, however deep they stand. */
function recolored(value: unknown, recolor: Recolor): unknown {
  // Just strings of # and six hex digits count as colours: "#ff8000" is handed on as 16744448,
  // while "#fff" or a colour with alpha digits passes through unchanged.
  if (typeof value === "string" && /^#[\da-f]{6}$/i.test(value)) {
    const color = recolor(Number.parseInt(value.slice(1), 16));
    return color === null ? value : colorToHex(color);
  }
  if (Array.isArray(value)) return value.map((item) => recolored(item, recolor));
  if (typeof value !== "object" || value === null) return value;
  // Arrays and objects are rebuilt rather than written to, so the settings passed in stay as they
  // were. Keys are kept, even one that looks like a colour.
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, recolored(item, recolor)]));
}

/** Answers how many paints have another colour now, or would have. */
function recolorPaints(
  world: EditorWorld,
  members: readonly number[],
  recolor: Recolor,
  { isTried = false } = {},
): number {
  const { Color, ColorStop, Keyframe, KeyframeTrack, Paint, Shadow, Stroke } = world.components;
  // A keyframe does not know what it animates; its parent track does. Without this check, a number
  // keyed for a position or size would be taken for a colour.
  const isColorKeyframe = (eid: number): boolean => {
    const track = hasComponent(world, eid, Keyframe) ? parentOf(world, eid) : null;
    return track !== null && propertyOf(KeyframeTrack.property[track])?.kind === "color";
  };
  let changed = 0;
  /** Answers the new colour where there is one. */
  const replace = (before = 0): number | null => {
    // A paint without a stored colour is treated as 0, which is black.
    const color = recolor(before);
    if (color === null || color === before) return null;
    changed++;
    // A trial still counts the change but answers null, so the callers below write nothing.
    return isTried ? null : color;
  };
  for (const eid of members) {
    // Where keyframes say the colour, a written one would become another keyframe at the playhead.
    if (["color", "stop.color"].some((channel) => findKeyframeTrack(world, eid, channel) !== null)) continue;
    const isSolid =
      (hasComponent(world, eid, Paint) && Paint[eid] === PaintKind.SOLID) ||
      hasComponent(world, eid, Stroke) ||
      hasComponent(world, eid, Shadow);
    // Each kind stores its colour elsewhere: a stop in a field of its own, solid paints, strokes
    // and shadows in Color, a keyframe in its value. Animated paints skipped above get their new
    // colours through their keyframes, each of which adds one to the count.
    if (hasComponent(world, eid, ColorStop)) {
      const color = replace(ColorStop.color[eid]);
      if (color !== null) setComponent(world, eid, ColorStop, { color });
    } else if (isSolid) {
      const color = replace(Color[eid]);
      if (color !== null) setComponent(world, eid, Color, color);
    } else if (isColorKeyframe(eid)) {
      const value = replace(Keyframe.value[eid]);
      if (value !== null) setComponent(world, eid, Keyframe, { value });
    }
  }
  return changed;
}

export const recolorTool: Tool = {
  name: "recolor",
  kind: "edits",
  description:
    'Colour variants of a whole frame or layer: `map` swaps colours ({"#from": "#to"}, with `tolerance` 0–255 for near matches), `invert` turns each into its opposite. Reaches fills, outlines, shadows, text colours (styled words, too), gradients and the colour settings of templates inside; pictures and videos stay.',
  inputSchema: objectSchema(
    {
      frame_id: number(),
      map: { type: "object" },
      invert: { type: "boolean" },
      tolerance: number("0–255"),
    },
    ["frame_id"],
  ),
  async run(world, args, call) {
    const recolor = createRecolorFunction({
      invert: args.invert === true,
      map: args.map,
      tolerance: args.tolerance,
    });
    const root = requireLayerArg(world, args.frame_id, "frame_id");
    const isTemplate = (eid: number) => templates.hostKind(world, eid) !== null;
    // What their programs say may have to be read first.
    const inside = membersOf(world, root);
    // A template that cannot be described becomes null and is left out of the search for shown
    // frames, without stopping the recolouring.
    const described = await Promise.all(
      inside.filter(isTemplate).map((host) => describeTemplate(world, host).catch(() => null)),
    );
    const screens = described.flatMap((template) => (template ? framesShownIn(world, template.images) : []));
    // A frame shown twice is named once. Frames inside the root are left out because the edit
    // reaches them anyway, and a count of 0 drops those with nothing to change.
    const others = [...new Set(screens)].filter(
      (frame) =>
        !inside.includes(frame) && recolorPaints(world, membersOf(world, frame), recolor, { isTried: true }),
    );
    const changes = await call.edit("recolor", () => {
      // Looked up afresh, since the layers may have changed while the templates were being
      // described.
      const members = membersOf(world, requireLayerArg(world, root, "frame_id"));
      const colours_changed = recolorPaints(world, members, recolor);
      // The filter does the editing as well as the counting: editTemplate runs for each template,
      // and those it answers truthy for are counted. Settings whose key starts with two
      // underscores are copied untouched.
      const changed = members.filter(
        (eid) =>
          isTemplate(eid) &&
          editTemplate(world, eid, "recolor template", ({ params }) => ({
            params: Object.fromEntries(
              Object.entries(params).map(([key, value]) => [
                key,
                key.startsWith("__") ? value : recolored(value, recolor),
              ]),
            ),
          })),
      );
      return { colours_changed, templates_changed: changed.length };
    });
    const note = `${others.join(" and ")}, seen live in it, still ${others.length > 1 ? "have" : "has"} the old colours: recolor that, too`;
    return toolTextResult({ ...changes, ...(others.length && { note }) });
  },
};
