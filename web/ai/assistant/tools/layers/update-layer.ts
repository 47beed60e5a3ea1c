/*
 * Changes any of a layer's basic properties in one edit. readEdits turns the arguments into a list
 * of functions, each waiting for a layer, and run calls them in order inside the edit. Arguments
 * are therefore parsed before anything is written, while checks that depend on the layer's kind
 * happen as its edit runs. An edit may answer with a sentence; these and a remark about animated
 * properties make up the note. The order of the list matters, as size has to come before place and
 * text before its layout.
 */
import { takesKeyframes } from "@canvas/edit/animated-value";
import { writeCornerRadius } from "@canvas/edit/appearance";
import { isScene, isTextLayer } from "@canvas/edit/kinds";
import { setShape } from "@canvas/edit/transform";
import { layerFillsOf } from "@document/paints";
import { findKeyframeTrack } from "@document/world/animation";
import {
  attachComponent,
  detachComponent,
  type EditorWorld,
  GeometryKind,
  PaintKind,
  parentOf,
  setComponent,
} from "@document/world/core";
import { clamp } from "@ground/basics";
import { layoutText } from "@picture/text";
import { applyTextStyleToMany } from "@picture/text/style";
import { requireLayerArg } from "../methods/entities";
import { resizeLayer } from "../methods/size";
import { moveInTime, setLength } from "../methods/time";
import {
  FONT_SIZE,
  LENGTH,
  type Limits,
  optionalNumberArg,
  optionalStringArg,
  PLACE,
  requireText,
  SIDE,
  TIME,
  velkParseColor,
} from "../protocol/arguments";
import { number, objectSchema, type Tool, type ToolArguments, text, toolTextResult } from "../protocol/tool";
import { writeText } from "../text/write-text";
import { VOLUME } from "./add-audio";
import { CORNER } from "./add-shape";

/**
 * A hundred full turns either way, as 36,000 / 360 = 100.
 */
const ANGLE: Limits = [-36_000, 36_000];

/** A share between 0 and 1, also where it was meant as percent. */
const shareArg = (value: unknown): number | undefined => {
  const share = optionalNumberArg(value);
  // Anything above 1 is read as percent: 50 becomes 0.5, while 1 stays full and 1.5 becomes 0.015.
  // What is still outside is clamped, so 250 ends at 1 and -3 at 0.
  return share === undefined ? undefined : clamp(share > 1 ? share / 100 : share, 0, 1);
};

function requireFill(world: EditorWorld, layer: number): number {
  // Gradients and other paints are passed over; the first solid fill is the one that colour and
  // fill_opacity change.
  const fill = layerFillsOf(world, layer).find((one) => world.components.Paint[one] === PaintKind.SOLID);
  if (fill === undefined)
    throw new Error(
      "This layer has no solid colour to change (a template's colours are its settings — get_template / update_template)",
    );
  return fill;
}

function requireTextLayer(world: EditorWorld, layer: number, name: string): void {
  // Throws while the edit runs, because it depends on the layer and not on the arguments.
  if (!isTextLayer(world, layer)) throw new Error(`${name} is for text layers`);
}

/** The channels that arguments write to. */
const CHANNELS: Readonly<Record<string, string>> = {
  ...{ x: "position.x", y: "position.y", width: "width", height: "height", rotation: "rotation" },
  ...{ opacity: "opacity", corner_radius: "vertexRadius", volume_db: "volume" },
  font_size: "textStyle.fontSize",
};

/** What of it moves by keyframes: a new value is one of them, where the playhead stands. */
export const animatedAmong = (world: EditorWorld, layer: number, args: ToolArguments): string[] =>
  Object.keys(CHANNELS).filter(
    (name) => args[name] !== undefined && findKeyframeTrack(world, layer, CHANNELS[name]!) !== null,
  );

/** Answers what there is to say of it, if anything. */
type Edit = (layer: number) => string | undefined;

/** What the arguments change. All of them are read before anything is different. */
function readEdits(world: EditorWorld, args: ToolArguments): Edit[] {
  const { Appearance, Chars, Color, Hidden, Name, Position, Rotation, Volume } = world.components;
  const edits: Edit[] = [];
  // Drops whatever the writer returns, so that it can't end up in the note. Edits whose answer is
  // meant for the note are pushed directly.
  const add = (edit: (layer: number) => unknown) => {
    edits.push((layer) => void edit(layer));
  };
  // The value is already parsed when this is called, and only the write is put off. Just undefined
  // is skipped: 0 and an empty string are still written.
  const change = <T>(value: T | undefined, write: (layer: number, value: T) => unknown) => {
    if (value !== undefined) add((layer) => write(layer, value));
  };
  const numberOf = (name: string, limits: Limits) => optionalNumberArg(args[name], name, limits);

  change(optionalStringArg(args.name), (layer, name) => setComponent(world, layer, Name, name));
  change(numberOf("rotation", ANGLE), (layer, degrees) => setShape(world, layer, Rotation, degrees));
  change(numberOf("corner_radius", CORNER), (layer, radius) => {
    // Other layers are refused, as the radius is for rectangles only. The geometry is known first
    // when the edit has its layer.
    if (world.components.Geometry[layer] !== GeometryKind.RECT) throw new Error(`${layer} has no corners`);
    writeCornerRadius(world, layer, radius);
  });
  // No limits are given for reading, so a volume out of range is clamped to VOLUME when it is
  // written, not refused.
  change(optionalNumberArg(args.volume_db), (layer, volume) => {
    if (!takesKeyframes(world, layer, "volume")) throw new Error(`${layer} has no sound`);
    setComponent(world, layer, Volume, clamp(volume, ...VOLUME));
  });
  change(shareArg(args.opacity), (layer, opacity) => setComponent(world, layer, Appearance, { opacity }));
  // Only a real true or false counts. Anything else, such as a text, leaves the layer's visibility
  // as it is.
  if (args.hidden === true) add((layer) => attachComponent(world, layer, Hidden));
  if (args.hidden === false) add((layer) => detachComponent(world, layer, Hidden));

  const color = args.color === undefined ? undefined : velkParseColor(args.color);
  change(color, (layer, value) => setComponent(world, requireFill(world, layer), Color, value));
  // Writes to the fill's own Appearance, whereas opacity above goes to the layer's, so the two can
  // be set side by side.
  change(shareArg(args.fill_opacity), (layer, opacity) =>
    setComponent(world, requireFill(world, layer), Appearance, { opacity }),
  );

  const chars = args.text === undefined ? undefined : requireText(args.text);
  if (chars !== undefined)
    edits.push((layer) => {
      requireTextLayer(world, layer, "text");
      // The same text again is not rewritten. Otherwise the answer of writeText goes into the
      // note, which is why this edit is pushed directly.
      return chars === Chars[layer] ? undefined : writeText(world, layer, chars);
    });
  change(numberOf("font_size", FONT_SIZE), (layer, fontSize) => {
    requireTextLayer(world, layer, "font_size");
    applyTextStyleToMany(world, [layer], { fontSize });
  });
  // Stands after both the text and the font size, so that one layout takes in the two changes, and
  // before the size and place that follow.
  if (args.text !== undefined || args.font_size !== undefined)
    add((layer) => isTextLayer(world, layer) && layoutText(world, layer));

  const [width, height] = [numberOf("width", SIDE), numberOf("height", SIDE)];
  // Both sides go in one call, with undefined for the one that was not given, so that resizeLayer
  // sees the whole wish at once.
  if (width !== undefined || height !== undefined)
    add((layer) => resizeLayer(world, layer, { width, height }));
  // After its size, as texts and turned layers that change theirs move to stay where they begin.
  const [x, y] = [numberOf("x", PLACE), numberOf("y", PLACE)];
  if (x !== undefined || y !== undefined) {
    // Holds only the coordinates that were given: x alone makes { x }, with no y that would be
    // written along.
    const place = { ...(x !== undefined && { x }), ...(y !== undefined && { y }) };
    add((layer) => setShape(world, layer, Position, place));
  }

  change(numberOf("start", TIME), (layer, start) => {
    // A frame inside another has a start like any layer. For one on the canvas a start of 0 is
    // accepted and does nothing, and any other throws.
    const hasStart = !isScene(world, layer) || parentOf(world, layer) !== null;
    if (hasStart) moveInTime(world, layer, start);
    else if (start) throw new Error(`${layer} is a frame on the canvas: only what lies in one has a start`);
  });
  const duration = numberOf("duration", LENGTH);
  // Comes after the start, so the new length counts from where the layer lies by then. The answer
  // of setLength is kept for the note.
  if (duration !== undefined)
    edits.push((layer) => setLength(world, layer, duration, { isCut: args.cut === true }));
  return edits;
}

export const updateLayerTool: Tool = {
  name: "update_layer",
  kind: "edits",
  description:
    "Change a layer or frame: its name, place, size, time, colour, text, font size, corners, volume, rotation (degrees clockwise), opacity (0–1), or whether it is hidden. `start` and `duration` are frames; a new duration moves the Out animation with the end, and in a film all later shots, while `cut` trims like the timeline and leaves the rest where it is. fill_opacity is the fill only (the Fills panel's %).",
  inputSchema: objectSchema(
    {
      layer_id: number(),
      name: text(),
      x: number(),
      y: number(),
      width: number(),
      height: number(),
      start: number(),
      duration: number(),
      cut: { type: "boolean" },
      color: text(),
      text: text(),
      font_size: number(),
      corner_radius: number(),
      volume_db: number(),
      rotation: number(),
      opacity: number(),
      hidden: { type: "boolean" },
      fill_opacity: number(),
    },
    ["layer_id"],
  ),
  async run(world, args, call) {
    // Lets a wrong id fail before the other arguments are read; the edit looks the layer up again
    // for its own use.
    requireLayerArg(world, args.layer_id, "layer_id");
    const edits = readEdits(world, args);
    if (!edits.length) throw new Error("Nothing to change");
    const notes = await call.edit("update layer", () => {
      const layer = requireLayerArg(world, args.layer_id, "layer_id");
      // Asked before the edits run, so it tells which properties had keyframes when the call came
      // in.
      const animated = animatedAmong(world, layer, args);
      // An edit without an answer gives an empty list, which flatMap drops, so only real sentences
      // remain.
      const said = edits.flatMap((edit) => edit(layer) ?? []);
      const note = `${animated.join(", ")}: animated, so this set a keyframe at the playhead — set_keyframes changes the whole motion`;
      return animated.length ? [note, ...said] : said;
    });
    return toolTextResult({ ok: true, ...(notes.length && { note: notes.join(". ") }) });
  },
};
