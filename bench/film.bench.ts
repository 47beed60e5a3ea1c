import type { Comparison } from "./comparison";

const FRAMES = 90;
const BITRATE = 4_000_000;
const SERVICE_PORT = 28_931;
const service = `http://127.0.0.1:${SERVICE_PORT}`;

/** The peer is a program: this module, which the runner loads as well, starts it for the page. */
if (typeof document === "undefined") {
  const { startX264 } = await import("./x264-service");
  startX264(SERVICE_PORT, BITRATE);
}

let prepared: ReturnType<typeof prepare> | undefined;

/** Makes the scene once, and gives the peer the same frames. */
async function prepare() {
  const { exportFilm, movingShapes } = await import("./film-scene");
  const made = await movingShapes(300, FRAMES);
  const video = { resolution: 720, bitrate: 40_000_000 };
  const film = await exportFilm(made.world, { scene: made.scene, video, audio: { enabled: false } });
  // Without a type, which the browser would ask leave for.
  await fetch(service, { method: "POST", body: await film.arrayBuffer() });
  return made;
}

/** Draws and encodes a film of 300 moving shapes as H.264; the peer, on one thread, encodes the drawn frames. */
export default {
  peerName: "x264 veryfast",
  atMost: 1.3,
  where: "page",
  rounds: 5,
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
    return Number(await (await fetch(service)).text());
  },
} satisfies Comparison;
