import { OfflineScene, OfflineSound } from "@canvas/offline";
import { type AssetRecord, loadPrimaryAudioTrack, mediaStartOf } from "@document/sources";
import type { EditorWorld } from "@document/world/core";
import { createTurns } from "@ground/page";
import { AudioClipDecoder } from "@picture/media/audio";
import { addSoundPiece } from "@picture/media/encode";

// Speech needs no more, and uploads stay small.
const SCENE_RATE = 24_000;
const MEDIA_RATE = 16_000;

/**
 * Encodes a sound as small as a listener needs it. `play` has what is heard up to a time scheduled, first for 0 and last for
 * the end.
 */
async function encodeSpeech(
  sound: OfflineSound,
  seconds: number,
  stepsPerSecond: number,
  play: (until: number) => Promise<void>,
): Promise<File> {
  const { AudioSampleSource, BufferTarget, OggOutputFormat, Output, Quality } = await import("mediabunny");
  const target = new BufferTarget();
  const output = new Output({ format: new OggOutputFormat(), target });
  const source = new AudioSampleSource({ codec: "opus", quality: new Quality({ bitrate: 32_000 }) });
  output.addAudioTrack(source);
  const encodeUntil = async (until: number) => {
    for (const block of sound.blocksUntil(until)) await addSoundPiece(source, block, sound.sampleRate, 1);
  };
  try {
    const letPageTurn = createTurns();
    await play(0);
    await output.start();
    for (let step = 0; step < seconds * stepsPerSecond; step++) {
      await letPageTurn();
      await play(step / stepsPerSecond);
      // What begins before the next step is only known with that.
      await encodeUntil(step / stepsPerSecond);
    }
    await play(seconds);
    await encodeUntil(Number.POSITIVE_INFINITY);
    await output.finalize();
  } catch (error) {
    await output.cancel().catch(() => {});
    throw error;
  }
  if (!target.buffer?.byteLength) throw new Error("Failed to encode audio");
  return new File([target.buffer], `${crypto.randomUUID()}.ogg`, { type: "audio/ogg" });
}

/** What is heard of a scene from one of its seconds to another. */
export async function encodeSceneSpeech(
  world: EditorWorld,
  scene: number,
  { start, end }: { start: number; end: number },
): Promise<File> {
  const sound = new OfflineSound(end - start, SCENE_RATE, 1);
  const copy = await OfflineScene.open(world, {
    entity: scene,
    mode: "offline-audio",
    audio: sound.context,
    canvas: new OffscreenCanvas(1, 1),
  });
  try {
    copy.startSoundAt(start);
    return await encodeSpeech(sound, end - start, world.frameRate, (until) => copy.step(start + until));
  } finally {
    copy.dispose();
  }
}

/** What is said in a film or a sound, each word at the second at which a clip of it plays it. */
export async function transcodeAudioForTranscription(asset: AssetRecord): Promise<File> {
  const track = await loadPrimaryAudioTrack(asset);
  if (!track) throw new Error("No audio found. The asset has no audio track to transcribe.");
  const seconds = (await track.computeDuration()) - (await mediaStartOf(asset));
  const sound = new OfflineSound(seconds, MEDIA_RATE, 1);
  const { context } = sound;
  const decoder = new AudioClipDecoder(asset);
  await decoder.init();
  const trims = { trimStart: 0, trimEnd: seconds, playbackRate: 1, relativeDelay: 0 };
  try {
    return await encodeSpeech(sound, seconds, 1, (until) =>
      decoder.playTo(
        { context, input: context.destination },
        { ...trims, relativeFrom: until, relativeTo: until + 1, currentTime: until },
      ),
    );
  } finally {
    decoder.dispose();
  }
}
