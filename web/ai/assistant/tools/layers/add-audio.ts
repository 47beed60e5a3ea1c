/*
 * Adds a sound from the project's media to a frame as a layer of its own. The sound and the
 * numbers are read first; then one edit makes the layer, puts it in the frame, writes the timing
 * and volume that were given, and lets endWithMedia add to the answer.
 */
import { appendChild, type EditorWorld, setComponent } from "@document/world/core";
import { clamp } from "@ground/basics";
import { createAssetLayer } from "@picture/media/import/insert";
import { requireFrame } from "../methods/entities";
import { endWithMedia } from "../methods/time";
import { LENGTH, type Limits, optionalNumberArg, quoted, TIME } from "../protocol/arguments";
import { number, objectSchema, type Tool, text, toolTextResult } from "../protocol/tool";

/** Decibels. */
export const VOLUME: Limits = [-60, 12];

/**
 * An id that isn't known and one of another type end in the same error, since a missing asset has
 * no type either.
 */
function requireSound(world: EditorWorld, id: unknown) {
  const asset = world.assets.get(String(id));
  if (asset?.type !== "AUDIO") throw new Error(`No sound file ${quoted(id)} — list_media shows type AUDIO`);
  return asset;
}

export const addAudioTool: Tool = {
  name: "add_audio",
  kind: "edits",
  description:
    "Add a sound of the project's Media to a frame; it plays and exports with the frame. volume_db: 0 = as recorded, -6 = half as loud, -60 = silent, up to +12.",
  inputSchema: objectSchema(
    {
      frame_id: number(),
      media_id: text(),
      start: number("frame at which it begins"),
      duration: number("frames it plays; default all of it"),
      volume_db: number(),
    },
    ["frame_id", "media_id"],
  ),
  async run(world, args, call) {
    // Refuses a wrong id before the edit starts; the edit looks the sound up again for its own
    // use.
    requireSound(world, args.media_id);
    const start = optionalNumberArg(args.start, "start", TIME);
    const duration = optionalNumberArg(args.duration, "duration", LENGTH);
    const volume = optionalNumberArg(args.volume_db);
    const made = await call.edit("add audio", () => {
      const { Delay, Position, Trim, Volume } = world.components;
      const frame = requireFrame(world, args.frame_id, "frame_id");
      const layer = createAssetLayer(world, requireSound(world, args.media_id), null);
      setComponent(world, layer, Position, { x: 0, y: 0 });
      appendChild(world, layer, frame);
      if (start !== undefined) setComponent(world, layer, Delay, Math.round(start));
      // Trim counts from the start of the sound in whole frames: a duration of 89.6 ends at 90.
      if (duration !== undefined) setComponent(world, layer, Trim, { start: 0, end: Math.round(duration) });
      // Volume is read without limits and clamped here, so 20 becomes 12 and -100 becomes -60.
      if (volume !== undefined) setComponent(world, layer, Volume, clamp(volume, ...VOLUME));
      return { layer_id: layer, ...endWithMedia(world, layer, duration) };
    });
    return toolTextResult(made);
  },
};
