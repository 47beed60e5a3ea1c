/*
 * Two reading tools show the assistant pictures of a video in the project's media, as one
 * filmstrip or as separate sheets with timecodes. Each first resolves the id to a video, then
 * turns the loose arguments into a window of seconds and leaves the drawing to the analysis
 * module. The readers for window and scale and the picture wrapper are exported, because the
 * waveform tool builds its answer with them too.
 */
import type { AssetRecord } from "@document/sources";
import type { EditorWorld } from "@document/world/core";
import { clamp } from "@ground/basics";
import { type MediaWindow, renderFrameSheets, renderVideoFilmstrip } from "@picture/media/analysis";
import { type Limits, optionalNumberArg, quoted, requireNumberArg } from "../protocol/arguments";
import {
  type ArgumentSchema,
  number,
  objectSchema,
  type Tool,
  type ToolArguments,
  type ToolContent,
  text,
} from "../protocol/tool";

/** Seconds of a file. */
const SECONDS: Limits = [0, 1_000_000];
/**
 * Used with `clamp`, so a scale of 10 is drawn at 4 and one of 0.1 at 0.25.
 */
const SCALE: Limits = [0.25, 4];
const MOST_FRAMES = 30;

export const WINDOW: Record<string, ArgumentSchema> = {
  start: number("seconds; default the beginning"),
  end: number("seconds; default the end"),
};

/**
 * A bound that isn't given stays undefined, which leaves the beginning or end of the file to the
 * renderer.
 */
export const windowArg = (args: ToolArguments): MediaWindow => ({
  start: optionalNumberArg(args.start, "start", SECONDS),
  end: optionalNumberArg(args.end, "end", SECONDS),
});

export const scaleArg = (args: ToolArguments): number => clamp(optionalNumberArg(args.scale) ?? 1, ...SCALE);

/** A picture as it stands in a data address. */
export const imageContent = (dataUrl: string): ToolContent => ({
  type: "image",
  data: dataUrl.slice(dataUrl.indexOf(",") + 1),
  mimeType: "image/png",
});

/**
 * An unknown id and an audio file fail alike, since the type of a missing asset is undefined and
 * so not VIDEO either.
 */
function requireFilm(world: EditorWorld, id: unknown): AssetRecord {
  const asset = world.assets.get(String(id));
  if (asset?.type !== "VIDEO") throw new Error(`No video ${quoted(id)} — list_media shows type VIDEO`);
  return asset;
}

export const getFilmstripTool: Tool = {
  name: "get_filmstrip",
  kind: "reads",
  description:
    "See what happens in a video of the project's Media: one picture of many of its frames in rows, with their times. A smaller scale shows more and smaller frames.",
  inputSchema: objectSchema({ media_id: text(), ...WINDOW, scale: number("0.25–4, default 1") }, [
    "media_id",
  ]),
  async run(world, args) {
    const film = requireFilm(world, args.media_id);
    const { dataUrl } = await renderVideoFilmstrip(film, windowArg(args), scaleArg(args));
    return { content: [{ type: "text", text: "Times are HH:MM:SS:FF." }, imageContent(dataUrl)] };
  },
};

export const getMediaFramesTool: Tool = {
  name: "get_media_frames",
  kind: "reads",
  description:
    "Look at frames of a video of the project's Media more closely, on sheets with their times: at chosen seconds, evenly over a part of it, or (auto) those that show something new.",
  inputSchema: objectSchema(
    {
      media_id: text(),
      times: { type: "array", items: number(), description: `seconds, at most ${MOST_FRAMES}` },
      count: number(`how many, at most ${MOST_FRAMES}; default 12`),
      auto: { type: "boolean", description: "pick the telling frames" },
      ...WINDOW,
    },
    ["media_id"],
  ),
  async run(world, args) {
    const film = requireFilm(world, args.media_id);
    // The list is cut before it is checked: entries after the 30th are dropped without a word,
    // while a bad one among the first 30 fails the call. Anything but an array counts as no times.
    const times = Array.isArray(args.times)
      ? args.times.slice(0, MOST_FRAMES).map((time) => requireNumberArg(time, "times", SECONDS))
      : undefined;
    const count = Math.round(optionalNumberArg(args.count, "count", [1, MOST_FRAMES]) ?? 12);
    // Only a real `true` turns `auto` on. Times, count and auto are passed on together, so the
    // renderer settles which one wins.
    const choice = { times, count, auto: args.auto === true, ...windowArg(args) };
    const sheets = await renderFrameSheets(film, choice);
    // Each timecode stands directly before its own picture, which is how the assistant can tell
    // the sheets apart.
    const content = sheets.flatMap(({ timecode, base64 }): ToolContent[] => [
      { type: "text", text: timecode },
      { type: "image", data: base64, mimeType: "image/png" },
    ]);
    return { content };
  },
};
