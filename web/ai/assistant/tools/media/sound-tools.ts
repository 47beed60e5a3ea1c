/*
 * Lets the assistant see, line up and read the sound of project media, and put captions into a
 * frame. The reading tools check that an id names a sound or a video, then pass the asset to the
 * analysis or speech module and answer with rounded numbers or JSON. Adding captions is the one
 * tool here that changes the document: it waits for permission to write, has the captions made,
 * and only then inserts them in a single edit.
 */
import { generateSceneCaptions, transcribeAsset } from "@canvas/speech";
import type { EditorWorld } from "@document/world/core";
import { alignAudioClips, renderWaveformImage } from "@picture/media/analysis";
import { addAssetLayer, createAssetLayer } from "@picture/media/import/insert";
import { requireFrame } from "../methods/entities";
import { quoted } from "../protocol/arguments";
import { number, objectSchema, type Tool, text, toolTextResult } from "../protocol/tool";
import { imageContent, scaleArg, WINDOW, windowArg } from "./film-tools";

function requireHeard(world: EditorWorld, id: unknown) {
  const asset = world.assets.get(String(id));
  // A video is accepted for its sound. An unknown id has neither type, so it fails here as well.
  if (asset?.type !== "AUDIO" && asset?.type !== "VIDEO")
    throw new Error(`No sound or video ${quoted(id)} — list_media shows type AUDIO or VIDEO`);
  return asset;
}

/**
 * Keeps three decimals, so 0.50049 becomes 0.5. The confidence of an alignment goes through it
 * too, though that is no time.
 */
const round = (seconds: number) => Math.round(seconds * 1000) / 1000;

export const getWaveformTool: Tool = {
  name: "get_waveform",
  kind: "reads",
  description:
    "See the sound of a file of the project's Media: a picture of its loudness in rows, with times, and a list of its silent stretches in seconds. Use it to find pauses, beats and where somebody begins to talk.",
  inputSchema: objectSchema({ media_id: text(), ...WINDOW, scale: number("0.25–4, default 1") }, [
    "media_id",
  ]),
  async run(world, args) {
    const sound = requireHeard(world, args.media_id);
    const { dataUrl, silences } = await renderWaveformImage(sound, windowArg(args), scaleArg(args));
    const told = silences.map(({ start, end }) => ({ start: round(start), end: round(end) }));
    // Only the content of the text result is taken, so that the picture can follow the list of
    // silences in one answer.
    const { content } = toolTextResult(JSON.stringify({ silences: told }));
    return { content: [...content, imageContent(dataUrl)] };
  },
};

export const getSoundOffsetTool: Tool = {
  name: "get_sound_offset",
  kind: "reads",
  description:
    "Line up two recordings of the same moment, such as a camera and a microphone, by their sound. offset_frames is how much later the first one has to begin than the second, in frames of the project.",
  inputSchema: objectSchema({ media_id: text(), other_media_id: text() }, ["media_id", "other_media_id"]),
  async run(world, args) {
    const first = requireHeard(world, args.media_id);
    const second = requireHeard(world, args.other_media_id);
    const { offsetSeconds, confidence } = await alignAudioClips(first, second);
    // The frames are counted from the unrounded offset, so the rounding to milliseconds can't add
    // to theirs: 1.5 s at 30 frames a second gives 45.
    return toolTextResult({
      offset_seconds: round(offsetSeconds),
      offset_frames: Math.round(offsetSeconds * world.frameRate),
      confidence: round(confidence),
    });
  },
};

export const getTranscriptTool: Tool = {
  name: "get_transcript",
  kind: "reads",
  description:
    "Read what is said in a sound or video of the project's Media: each word with its start and end in seconds.",
  inputSchema: objectSchema({ media_id: text() }, ["media_id"]),
  async run(world, args) {
    const segments = await transcribeAsset(requireHeard(world, args.media_id));
    return toolTextResult(JSON.stringify({ segments }));
  },
};

export const addCaptionsTool: Tool = {
  name: "add_captions",
  kind: "edits",
  description:
    "Add captions to a frame that show what is said in it, word by word. Needs sound or video with speech in the frame.",
  inputSchema: objectSchema({ frame_id: number() }, ["frame_id"]),
  async run(world, args, call) {
    await call.whenWritable();
    // Making the captions takes time, so it happens before the edit, which then holds nothing but
    // the insertion. A wrong frame id fails here, before that work begins.
    const { asset, span } = await generateSceneCaptions(
      world,
      requireFrame(world, args.frame_id, "frame_id"),
    );
    const layer = await call.edit("add captions", () => {
      // The frame is looked up again because it may have been deleted or moved into another while
      // the captions were made. It then throws before a layer is created.
      const frame = requireFrame(world, args.frame_id, "frame_id");
      const captions = createAssetLayer(world, asset, span);
      addAssetLayer(world, captions, frame);
      return captions;
    });
    return toolTextResult({ layer_id: layer, media_id: asset.id });
  },
};
