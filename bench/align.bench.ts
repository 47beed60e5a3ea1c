/*
 * Measures how long `alignAudioClips` needs to find the shift between two recordings, against
 * merely decoding both files. Outside a page the module starts the service that hands out the
 * recordings; inside one, both sides fetch them from it through the shared `prepared` promise, so
 * that work happens once and stays outside the measured time. Our side also checks the answer and
 * throws when it is wrong.
 */
import type { AssetRecord } from "@document/sources";
import type { Comparison } from "./comparison";

const SECONDS = 600;
const LATER_BY = 7;
const SERVICE_PORT = 28_934;

/** This module, which the runner loads as well, makes the recordings for the page. */
if (typeof document === "undefined") {
  const { startTalks } = await import("./talk-service");
  startTalks(SERVICE_PORT, SECONDS, LATER_BY);
}

/**
 * Holds the promise and not its result, so whichever side comes first starts the preparation and
 * the other waits for the same one.
 */
let prepared: ReturnType<typeof prepare> | undefined;

async function prepare() {
  const { createStage, addAsset } = await import("@canvas/offline/testing");
  const { world } = await createStage();
  const files = await Promise.all(
    [0, 1].map(async (at) => {
      const bytes = await (await fetch(`http://127.0.0.1:${SERVICE_PORT}/${at}`)).blob();
      return new File([bytes], `talk-${at}.m4a`, { type: "audio/mp4" });
    }),
  );
  const assetOf = (file: File): AssetRecord =>
    world.assets.get(addAsset(world, file, { type: "AUDIO", duration: SECONDS }))!;
  return { files, assetOf };
}

async function decode(file: File): Promise<void> {
  const { ALL_FORMATS, AudioSampleSink, BlobSource, Input } = await import("mediabunny");
  const input = new Input({ formats: ALL_FORMATS, source: new BlobSource(file) });
  const track = await input.getPrimaryAudioTrack();
  // A decoded sample keeps its memory until it is closed.
  for await (const sample of new AudioSampleSink(track!).samples()) sample.close();
  input.dispose();
}

/** Lines two recordings of ten minutes up; the peer only decodes both. */
export default {
  peerName: "decoding both",
  atMost: 1.3,
  where: "page",
  rounds: 3,
  async ours() {
    const { alignAudioClips } = await import("@picture/media/analysis");
    const { files, assetOf } = await (prepared ??= prepare());
    // Each round adds the files as new assets, before the clock starts.
    const [first, second] = files.map(assetOf);
    const from = performance.now();
    const { offsetSeconds } = await alignAudioClips(first!, second!);
    const took = performance.now() - from;
    // Either sign is accepted: -7.05 is 0.05 away and passes, 6.8 is 0.2 away and throws.
    if (Math.abs(Math.abs(offsetSeconds) - LATER_BY) > 0.1) throw new Error(`Off by ${offsetSeconds} s`);
    return took;
  },
  async peer() {
    const { files } = await (prepared ??= prepare());
    const from = performance.now();
    await Promise.all(files.map(decode));
    return performance.now() - from;
  },
} satisfies Comparison;
