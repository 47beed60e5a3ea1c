import { loadTranscriptWords, spokenSpan } from "@document/clips";
import type { AssetRecord } from "@document/sources";
import { clipRate } from "@document/world/animation";
import { ancestorsOf, type EditorWorld, hasComponent } from "@document/world/core";
import { sha256Hex } from "@ground/basics";
import { importMediaAsset } from "@picture/media/import";
import { heardClips } from "@picture/media/shown";
import { requireTranscription } from "@service/studio";
import { encodeSceneSpeech } from "./speech-file";
import { readSpeech } from "./transcript";

export type CaptionStatus = "encoding" | "uploading" | "transcribing";

/** What of a scene decides which words are heard in it, and when. With a seed, a scene has several such keys. */
export async function sceneAudioKey(world: EditorWorld, scene: number, seed?: string): Promise<string> {
  const { Computed, Volume } = world.components;
  const timeOf = (layer: number) =>
    [
      Computed.start[layer],
      Computed.end[layer],
      Computed.delay[layer] ?? 0,
      clipRate(world, layer),
      hasComponent(world, layer, Volume) ? (Volume[layer] ?? 0) : 0,
    ].join(":");
  const clips = Array.from(heardClips(world, scene), ({ layer, asset, parts }) => {
    // A group cuts off, and turns down, what lies in it.
    const above = ancestorsOf(world, layer);
    const inScene = above.slice(0, above.indexOf(scene) + 1);
    return [asset.hash, ...[layer, ...inScene].map(timeOf), ...(parts ? [JSON.stringify(parts)] : [])].join(
      ":",
    );
  });
  const text = clips.sort().join("|") + (seed === undefined ? "" : `#seed=${seed}`);
  return `v1:${await sha256Hex(text)}`;
}

const isTaken = (world: EditorWorld, name: string) =>
  [...world.assets.values()].some((asset) => asset.name === name);

function freeTranscriptName(world: EditorWorld): string {
  let name = "Captions";
  for (let count = 2; isTaken(world, name); count++) name = `Captions ${count}`;
  return name;
}

/** The captions that were made for this very sound, unless their file is gone or empty. */
async function findCaptions(world: EditorWorld, key: string) {
  for (const asset of world.assets.values()) {
    if (asset.type !== "TRANSCRIPT" || asset.generationKey !== key) continue;
    const span = spokenSpan(await loadTranscriptWords(asset).catch(() => []));
    if (span) return { asset, span };
  }
  return null;
}

export interface SceneCaptions {
  asset: AssetRecord;
  /** From the first word to the last, in seconds of the scene. */
  span: { start: number; end: number };
}

/** Has what is said in a scene written down, once for the same sound, and keeps it among the project's media. */
export async function generateSceneCaptions(
  world: EditorWorld,
  scene: number,
  onStatus?: (status: CaptionStatus) => void,
  seed?: string,
): Promise<SceneCaptions> {
  const { Computed, Scene } = world.components;
  if (!hasComponent(world, scene, Scene)) throw new Error(`Node ${scene} is not a scene.`);
  if (heardClips(world, scene).next().done)
    throw new Error("No audio found. Add an audio or video clip to the scene to generate captions.");
  const key = await sceneAudioKey(world, scene, seed);
  const before = await findCaptions(world, key);
  if (before) return before;
  await requireTranscription();

  onStatus?.("encoding");
  // Words are counted from where the scene would begin if nothing were cut off.
  const [start, end] = [Computed.start, Computed.end].map(
    (column) => ((column[scene] ?? 0) - (Computed.delay[scene] ?? 0)) / world.frameRate,
  ) as [number, number];
  const speech = await encodeSceneSpeech(world, scene, { start, end });
  const segments = await readSpeech(speech, onStatus);
  const transcript = segments.map(({ words }) => ({
    words: words.map((word) => ({ ...word, start: word.start + start, end: word.end + start })),
  }));
  const name = freeTranscriptName(world);
  const file = new File([JSON.stringify(transcript)], `${name}.json`, { type: "application/json" });
  const asset = await importMediaAsset(world, file, { name, generationKey: key });
  return { asset, span: spokenSpan(transcript.map(({ words }) => ({ text: "", words })))! };
}
