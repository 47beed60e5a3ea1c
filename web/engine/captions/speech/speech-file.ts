import { addSoundPiece } from "@engine/media/encode";
import { type AssetRecord, openMediaInput, readAssetFile } from "@engine/media/source";
import { createTurns } from "@engine/page";
import { OfflineScene, OfflineSound } from "@engine/render/offline";
import type { EditorWorld } from "@engine/world/core";

// Speech needs no more, and uploads stay small.
const SCENE_RATE = 24_000;
const MEDIA_RATE = 16_000;

const speechFile = (bytes: ArrayBuffer) =>
  new File([bytes], `${crypto.randomUUID()}.ogg`, { type: "audio/ogg" });

/** What is heard of a scene from one of its seconds to another. */
export async function encodeSceneSpeech(
  world: EditorWorld,
  scene: number,
  { start, end }: { start: number; end: number },
): Promise<File> {
  const { AudioSampleSource, BufferTarget, OggOutputFormat, Output, Quality } = await import("mediabunny");
  const sound = new OfflineSound(end - start, SCENE_RATE, 1);
  const copy = await OfflineScene.open(world, {
    entity: scene,
    mode: "offline-audio",
    audio: sound.context,
    canvas: new OffscreenCanvas(1, 1),
  });
  const target = new BufferTarget();
  const output = new Output({ format: new OggOutputFormat(), target });
  const source = new AudioSampleSource({ codec: "opus", quality: new Quality({ bitrate: 32_000 }) });
  output.addAudioTrack(source);
  try {
    const letPageTurn = createTurns();
    copy.startSoundAt(start);
    // A first look opens the media, whose sound could only begin a frame late otherwise.
    await copy.step(start);
    await output.start();
    const frames = Math.ceil((end - start) * world.frameRate);
    for (let frame = 0; frame < frames; frame++) {
      await letPageTurn();
      await copy.step(start + frame / world.frameRate);
      // What begins before the next frame is only known with that.
      for (const block of sound.blocksUntil(frame / world.frameRate))
        await addSoundPiece(source, block, SCENE_RATE, 1);
    }
    await copy.step(end);
    for (const block of sound.blocksUntil(Number.POSITIVE_INFINITY))
      await addSoundPiece(source, block, SCENE_RATE, 1);
    await output.finalize();
  } catch (error) {
    await output.cancel().catch(() => {});
    throw error;
  } finally {
    copy.dispose();
  }
  if (!target.buffer?.byteLength) throw new Error("Failed to encode audio");
  return speechFile(target.buffer);
}

/** What is said in a film or a sound, as small as a listener needs it. */
export async function transcodeAudioForTranscription(asset: AssetRecord): Promise<File> {
  const { BufferTarget, Conversion, OggOutputFormat, Output } = await import("mediabunny");
  const input = await openMediaInput(await readAssetFile(asset));
  try {
    const target = new BufferTarget();
    const conversion = await Conversion.init({
      input,
      output: new Output({ format: new OggOutputFormat(), target }),
      video: { discard: true },
      audio: { codec: "opus", numberOfChannels: 1, sampleRate: MEDIA_RATE, forceTranscode: true },
      showWarnings: false,
    });
    if (!conversion.isValid || conversion.utilizedTracks.length === 0)
      throw new Error("No audio found. The asset has no audio track to transcribe.");
    await conversion.execute();
    if (!target.buffer?.byteLength) throw new Error("Transcoding produced no output.");
    return speechFile(target.buffer);
  } finally {
    input.dispose();
  }
}
