import { createRecordingEdit } from "@templates/families/recording/edit";
import type { Comparison } from "./comparison";

const SECONDS = 8;
const SERVICE_PORT = 28_935;
const service = `http://127.0.0.1:${SERVICE_PORT}`;

/** Both need a recording: this module, which the runner loads as well, makes one for the page. */
if (typeof document === "undefined") {
  const { startFootage } = await import("./footage-service");
  startFootage(SERVICE_PORT, SECONDS, 8_000_000);
}

let prepared: ReturnType<typeof prepare> | undefined;

/** A recording before its background, and the same one in a project. */
async function prepare() {
  const { createStage, addAsset } = await import("@canvas/offline/testing");
  const { mountTemplatePreset } = await import("@templates/programs");
  const { screenrec01 } = await import("@templates/families/recording/family");
  const { studioLook } = await import("@recorder/delivery/studio");
  const file = new File([await (await fetch(service)).blob()], "take.mp4", { type: "video/mp4" });
  const size = { width: 1280, height: 720 };
  const durationMs = SECONDS * 1000;
  const edit = createRecordingEdit({
    ...size,
    id: "recording",
    name: "Recording",
    durationMs,
    hasAudio: false,
    mimeType: "video/mp4",
    recordedAt: 0,
    cursor: null,
  });
  const { world } = await createStage();
  const film = addAsset(world, file, { type: "VIDEO", ...size, frameRate: 30, duration: SECONDS });
  const look = studioLook(edit, { ...size, durationMs });
  const preset = {
    slug: "screen-recording",
    name: "Recording",
    params: { ...screenrec01.defaults, ...look.params },
  };
  const scene = await mountTemplatePreset(world, screenrec01, preset, { images: [film], size: look.frame });
  return { file, edit, world, scene };
}

/** Renders a recording with its frame; the peer exports the scene that shows it. */
export default {
  peerName: "the export of its scene",
  atMost: 1.3,
  where: "page",
  rounds: 3,
  async ours() {
    const { renderTake } = await import("@recorder/render");
    const { file, edit } = await (prepared ??= prepare());
    // The development server hands the worker its modules one by one, which the built application doesn't.
    let from = 0;
    const onProgress = () => {
      from ||= performance.now();
    };
    const film = await renderTake(edit, file, { signal: new AbortController().signal, onProgress });
    const took = performance.now() - from;
    await film.dispose();
    return took;
  },
  async peer() {
    const { exportFilm } = await import("./film-scene");
    const { world, scene } = await (prepared ??= prepare());
    const { takeRenderBitrate } = await import("@recorder/render/timeline");
    const bitrate = takeRenderBitrate(1280, 720, 30);
    const from = performance.now();
    const video = { resolution: 720, bitrate, exactBitrate: true };
    await exportFilm(world, { scene, video, audio: { enabled: false } });
    return performance.now() - from;
  },
} satisfies Comparison;
