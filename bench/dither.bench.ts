import type { Comparison } from "./comparison";

const SIDE = 1080;
const PICTURES = 5;
const ROUNDS = 20;
const COLORS = ["#0e0e10", "#ece7da"];
const SERVICE_PORT = 28_933;
const service = `http://127.0.0.1:${SERVICE_PORT}`;

/** The peer is a program: this module, which the runner loads as well, starts it for the page. */
if (typeof document === "undefined") {
  const { startPaletteuse } = await import("./palette-service");
  startPaletteuse(SERVICE_PORT, SIDE, COLORS, ROUNDS);
}

type Picture = OffscreenCanvasRenderingContext2D;

let pictures: Promise<Picture[]> | undefined;

/** Soft lights on a gradient that wander from picture to picture. The peer is given the same ones. */
async function paintPictures(): Promise<Picture[]> {
  const painted = Array.from({ length: PICTURES }, (_, index) => {
    const ctx = new OffscreenCanvas(SIDE, SIDE).getContext("2d", { willReadFrequently: true })!;
    for (let light = 0; light < 12; light++) {
      const [x, y] = [(light * 397 + index * 31) % SIDE, (light * 211 + index * 17) % SIDE];
      const glow = ctx.createRadialGradient(x, y, 0, x, y, SIDE / 2);
      glow.addColorStop(0, `hsl(${light * 47} 70% 60%)`);
      glow.addColorStop(1, "transparent");
      ctx.fillStyle = glow;
      ctx.fillRect(0, 0, SIDE, SIDE);
    }
    return ctx;
  });
  const pixels = painted.map((ctx) => ctx.getImageData(0, 0, SIDE, SIDE).data);
  await fetch(service, { method: "POST", body: new Blob(pixels) });
  return painted;
}

/** Dithers a hundred pictures into two colours by a method, each on a canvas. */
async function ditherAll(method: string): Promise<number> {
  const { ditherPicture } = await import("./effect-steps");
  const given = await (pictures ??= paintPictures());
  const dither = await ditherPicture({ algo: method, pixel: 1, bg: COLORS[0], fg: COLORS[1] });
  const from = performance.now();
  for (let frame = 0; frame < ROUNDS * PICTURES; frame++) dither(given[frame % PICTURES], frame / 30);
  return performance.now() - from;
}

const peerTime = async (method: string) => Number(await (await fetch(`${service}/${method}`)).text());

/** Floyd-Steinberg and Bayer at 1080 × 1080, with the same two colours. */
export default {
  peerName: "ffmpeg's paletteuse",
  atMost: 3,
  where: "page",
  rounds: 3,
  ours: async () => (await ditherAll("Floyd–Steinberg")) + (await ditherAll("Bayer 8")),
  async peer() {
    await (pictures ??= paintPictures());
    return (await peerTime("floyd_steinberg")) + (await peerTime("bayer"));
  },
} satisfies Comparison;
