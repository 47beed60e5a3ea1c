import type { Comparison } from "./comparison";

const SECONDS = 60;
const BITRATE = 6_000_000;
const SERVICE_PORT = 28_932;
const service = `http://127.0.0.1:${SERVICE_PORT}`;

/** The peer is a program: this module, which the runner loads as well, starts it for the page. */
if (typeof document === "undefined") {
  const { startFootage } = await import("./footage-service");
  startFootage(SERVICE_PORT, SECONDS, BITRATE);
}

let prepared: ReturnType<typeof prepare> | undefined;

async function prepare() {
  const { footageScene } = await import("./film-scene");
  const file = new File([await (await fetch(service)).blob()], "footage.mp4", { type: "video/mp4" });
  return footageScene(file, SECONDS);
}

/** Exports a scene that shows 720p footage as H.264; the peer decodes and encodes it on all cores. */
export default {
  peerName: "ffmpeg with x264 veryfast",
  atMost: 1.5,
  where: "page",
  rounds: 3,
  async ours() {
    const { exportFilm } = await import("./film-scene");
    const { world, scene } = await (prepared ??= prepare());
    const video = { resolution: 720, bitrate: BITRATE, exactBitrate: true };
    const from = performance.now();
    await exportFilm(world, { scene, video, audio: { enabled: false } });
    return performance.now() - from;
  },
  async peer() {
    await (prepared ??= prepare());
    return Number(await (await fetch(`${service}/transcode`)).text());
  },
} satisfies Comparison;
