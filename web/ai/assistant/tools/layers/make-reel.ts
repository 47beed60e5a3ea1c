/*
 * Builds a film from copies of frames, laid one after another in a new reel or at the end of an
 * existing one. It takes two edits with a wait between them: the first finds or makes the reel and
 * copies the frames, the second nests the copies as shots and sets the reel's length. Between the
 * two the copied templates are settled. Sizes that don't match the reel lead to warnings and do
 * not stop the work.
 */
import { createScene } from "@canvas/tools";
import { isRecord } from "@contracts/values";
import { copyEntities, createCopier } from "@document/clips/copies";
import { afterTemplateClones, getEntityPixelSize } from "@document/commands";
import { type EditorWorld, setComponent, stackingOrderOf } from "@document/world/core";
import { requireFrame } from "../methods/entities";
import { freeCorner } from "../methods/place";
import { nestShot } from "../methods/shots";
import {
  LENGTH,
  optionalNumberArg,
  optionalStringArg,
  PLACE,
  requireNumberArg,
  SIDE,
  TIME,
  velkParseColor,
} from "../protocol/arguments";
import { number, objectSchema, type Tool, type ToolArguments, text, toolTextResult } from "../protocol/tool";

/**
 * Limits one call and not the reel, since further calls can add more with into_id.
 */
const MOST_SHOTS = 200;
/** Pixels between a new reel and the frames that it is made of. */
const GAP = 400;

/**
 * One shot after its arguments were read: the frame to copy, and its times in whole frames.
 */
interface Shot {
  source: number;
  length: number;
  from: number;
}

function readShots(world: EditorWorld, shots: unknown): Shot[] {
  // The check that every entry is a record has to come before the map below, which takes each one
  // apart.
  if (!Array.isArray(shots) || !shots.length || !shots.every(isRecord))
    throw new Error("Give shots: [{frame_id, duration, from?}]");
  if (shots.length > MOST_SHOTS) throw new Error(`Give at most ${MOST_SHOTS} shots at a time`);
  return shots.map(({ frame_id, duration, from }) => ({
    source: requireFrame(world, frame_id, "frame_id"),
    length: Math.round(requireNumberArg(duration, "duration", LENGTH)),
    from: Math.round(optionalNumberArg(from, "from", TIME) ?? 0),
  }));
}

function createReel(world: EditorWorld, first: number, args: ToolArguments): number {
  const { Cache, Color, Position } = world.components;
  const own = getEntityPixelSize(world, first);
  // Each side falls back on its own: with a first shot of 1920×1080, a width of 1080 alone gives a
  // reel of 1080×1080.
  const size = {
    width: optionalNumberArg(args.width, "width", SIDE) ?? own.width,
    height: optionalNumberArg(args.height, "height", SIDE) ?? own.height,
  };
  const x = optionalNumberArg(args.x, "x", PLACE);
  const y = optionalNumberArg(args.y, "y", PLACE);
  // Without x and y the reel is meant to stand under the first frame, at its left edge: a frame at
  // y 0 with height 1080 gives 0 + 1080 + 400 = 1480.
  const below = { x: x ?? Position.x[first] ?? 0, y: y ?? (Position.y[first] ?? 0) + own.height + GAP };
  // freeCorner may look for another place only when neither coordinate was given. A single given
  // one is kept, and the other comes from the first frame.
  const corner = x === undefined && y === undefined ? freeCorner(world, { ...below, ...size }) : below;
  const reel = createScene(world, { ...corner, ...size, name: optionalStringArg(args.name) ?? "Reel" });
  const [fill] = Cache.fills[reel] ?? [];
  if (fill !== undefined) setComponent(world, fill, Color, velkParseColor(args.background ?? "#000000"));
  return reel;
}

/** The frame at which the next shot of a reel begins: where it ends now. */
function endOf(world: EditorWorld, reel: number): number {
  const { Computed } = world.components;
  // A reel without layers starts at 0, whatever Computed holds for it. Otherwise its own delay is
  // taken off, so an end of 250 with a delay of 100 gives 150.
  return stackingOrderOf(world, reel).length ? (Computed.end[reel] ?? 0) - (Computed.delay[reel] ?? 0) : 0;
}

/** Copies a frame onto itself; `settle` brings its templates to life after the step. */
function copyFrame(world: EditorWorld, source: number): { copy: number; settle(): void } {
  const copier = createCopier(world);
  // The result is asked by the source's id, which yields the copy of the frame itself.
  const copy = copier.insert([copyEntities(world, source)], () => null).get(source);
  if (copy === undefined) throw new Error(`Could not copy ${source}`);
  return { copy, settle: copier.settle };
}

function sizeWarnings(world: EditorWorld, shots: readonly Shot[], reel: number): string[] {
  const wanted = getEntityPixelSize(world, reel);
  // The Set makes a frame that is used for several shots give one warning.
  return [...new Set(shots.map(({ source }) => source))].flatMap((source) => {
    const { width, height } = getEntityPixelSize(world, source);
    if (width === wanted.width && height === wanted.height) return [];
    // An empty name falls back to the id as well, which is why this is not a ??.
    const name = world.components.Name[source] || source;
    return `"${name}" is ${width}×${height}, the reel is ${wanted.width}×${wanted.height} — use a version in the reel's format`;
  });
}

export const makeReelTool: Tool = {
  name: "make_reel",
  kind: "edits",
  description:
    "Build an edit END TO END in ONE call: copies of the frames, one after another (the originals stay). The reel is as large as the first shot unless told otherwise; into_id adds to a reel that is there. Shots should be in the reel's format.",
  inputSchema: objectSchema(
    {
      shots: {
        type: "array",
        items: objectSchema({ frame_id: number(), duration: number("frames"), from: number("default 0") }, [
          "frame_id",
          "duration",
        ]),
      },
      into_id: number(),
      name: text(),
      width: number(),
      height: number(),
      background: text(),
      x: number(),
      y: number(),
    },
    ["shots"],
  ),
  async run(world, args, call) {
    // The result is dropped: bad shots should throw before an edit begins. The edit reads them
    // again, against the world as it is then.
    readShots(world, args.shots);
    const made = await call.edit("new reel", () => {
      const shots = readShots(world, args.shots);
      const isNew = args.into_id === undefined || args.into_id === null;
      const reel = isNew
        ? createReel(world, shots[0]!.source, args)
        : requireFrame(world, args.into_id, "into_id");
      // Makes one copy for each shot, even where a source repeats, because every shot needs a
      // frame of its own to move into the reel.
      return { reel, shots, copies: shots.map(({ source }) => copyFrame(world, source)) };
    });
    const { reel, shots, copies } = made;
    for (const { settle } of copies) settle();
    // Copied templates have to be there before they can move into the reel.
    await new Promise<void>(afterTemplateClones);
    const placed = await call.edit("reel shots", () => {
      // The reel is checked again, since it could have been deleted during the wait. New shots
      // then begin where it ends now.
      let start = endOf(world, requireFrame(world, reel, "into_id"));
      const list = shots.map(({ source, length, from }, at) => {
        // Copies were made from this same list, so the index pairs each shot with its own copy.
        const copy = requireFrame(world, copies[at]!.copy, "frame_id");
        const shot_id = nestShot(world, copy, reel, { start, length, from });
        // Moved on before the answer is built, hence the subtraction there. Lengths 30 and 45 in
        // an empty reel give 0 to 30 and 30 to 75.
        start += length;
        return { shot_id, source, start: start - length, end: start };
      });
      // After the loop, start is the end of the last shot. In an existing reel it counted on from
      // the old end, so the earlier shots stay within the length.
      setComponent(world, reel, world.components.Trim, { start: 0, end: start });
      return { list, length: start };
    });
    const warnings = sizeWarnings(world, shots, reel);
    // Seconds are rounded to two decimals: 100 frames at 30 a second give 3.33.
    return toolTextResult({
      reel_id: reel,
      length_frames: placed.length,
      seconds: Math.round((placed.length / world.frameRate) * 100) / 100,
      shots: placed.list,
      ...(warnings.length && { warnings }),
    });
  },
};
