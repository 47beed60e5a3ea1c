import { createRequire } from "node:module";
import sharp, { type Sharp } from "sharp";
import { readPeopleNetwork } from "./people-network";
import { combine, type Plane, readAt, spread } from "./planes";

// Cuts the subject out of a picture: a small network says where people are (it also knows animals and much that people
// hold), colours decide on the rest, and the edge follows the picture's own.

const require = createRequire(import.meta.url);

/** Colours are told apart at this size: larger takes much longer and finds no more. */
const SIDE = 400;
const NETWORK_SIDE = 256;
/** In parts of the shorter side: what lies there belongs to the ground, unless the network says otherwise. */
const FRAME = 0.03;
/** With fewer sure pixels, or more unsure ones than sure ones, there is nobody in the picture. */
const LEAST_PEOPLE = 0.03;
const NEARLY_SURE = 0.1;
/** How far from what it found the edge may lie, in pixels of the small picture. */
const EDGE_SIDE = 20;

let network: Promise<import("onnxruntime-node").InferenceSession> | undefined;

async function findPeople(picture: Sharp): Promise<Buffer> {
  const { InferenceSession, Tensor } = await import("onnxruntime-node");
  const file = require.resolve("@mediapipe/selfie_segmentation/selfie_segmentation.tflite");
  network ??= InferenceSession.create(readPeopleNetwork(file), { intraOpNumThreads: 1 });
  const pixels = await picture.clone().resize(NETWORK_SIDE, NETWORK_SIDE, { fit: "fill" }).raw().toBuffer();
  const { result } = await (await network).run({
    pixels: new Tensor("uint8", pixels, [1, NETWORK_SIDE, NETWORK_SIDE, 3]),
  });
  return Buffer.from(result!.data as Uint8Array);
}

/** At those of anybody the library would end the program, and print eight megabytes of its own text over the reason. */
const FAULTS = ["uncaughtException", "unhandledRejection"];

/** The library is ready a moment after it is loaded. It has a method "then", so it must never be what a promise gives. */
async function loadVision(): Promise<{ cv: typeof import("@techstark/opencv-js") }> {
  const faults: NodeJS.EventEmitter = process;
  const known = FAULTS.flatMap((fault) => faults.listeners(fault));
  const cv = require("@techstark/opencv-js");
  for (const fault of FAULTS)
    for (const listener of faults.listeners(fault) as (() => void)[])
      if (!known.includes(listener)) faults.off(fault, listener);
  if (!cv.Mat) await new Promise<void>((resolve) => (cv.onRuntimeInitialized = () => resolve()));
  return { cv };
}

/** 1 where the subject is. */
async function separate(pixels: Buffer, people: Buffer, width: number, height: number): Promise<Plane> {
  const { cv } = await loadVision();
  const frame = Math.max(1, Math.round(Math.min(width, height) * FRAME));
  const sure = people.filter((one) => one > 230).length;
  const unsure = people.filter((one) => one > 25).length - sure;
  const hasPeople = sure > people.length * LEAST_PEOPLE && unsure < sure;
  // A network that is sure of nearly everything leaves nothing but the edge to the colours.
  const near =
    hasPeople && unsure < sure * NEARLY_SURE
      ? spread({ width, height, values: Float32Array.from(people, (one) => (one > 25 ? 1 : 0)) }, EDGE_SIDE)
          .values
      : null;
  const image = new cv.Mat(height, width, cv.CV_8UC3);
  const mask = new cv.Mat(height, width, cv.CV_8UC1);
  const models = [new cv.Mat(), new cv.Mat()] as const;
  try {
    image.data.set(pixels);
    for (let at = 0; at < width * height; at++) {
      const [x, y] = [at % width, Math.floor(at / width)];
      const inFrame = Math.min(x, y, width - 1 - x, height - 1 - y) < frame;
      const person = hasPeople ? people[at]! : 0;
      if (person > 245) mask.data[at] = cv.GC_FGD;
      else if (person > 127) mask.data[at] = cv.GC_PR_FGD;
      else if (inFrame || near?.[at] === 0) mask.data[at] = cv.GC_BGD;
      else mask.data[at] = hasPeople && person < 3 ? cv.GC_PR_BGD : cv.GC_PR_FGD;
    }
    cv.grabCut(image, mask, new cv.Rect(0, 0, 1, 1), ...models, hasPeople ? 3 : 5, cv.GC_INIT_WITH_MASK);
    const values = Float32Array.from(mask.data, (kind: number) => kind & 1);
    return { width, height, values: dropIslands(values, width) };
  } finally {
    for (const one of [image, mask, ...models]) one.delete();
  }
}

/** Turns over what is small: specks of ground within the subject, and of the subject elsewhere. */
function dropIslands(values: Float32Array, width: number): Float32Array {
  const seen = new Uint8Array(values.length);
  const islands: number[][] = [];
  for (let start = 0; start < values.length; start++) {
    if (seen[start]) continue;
    const island = [start];
    seen[start] = 1;
    for (const at of island) {
      const beside = [at - width, at + width];
      if (at % width > 0) beside.push(at - 1);
      if (at % width < width - 1) beside.push(at + 1);
      for (const next of beside) {
        if (seen[next] !== 0 || values[next] !== values[start]) continue;
        seen[next] = 1;
        island.push(next);
      }
    }
    islands.push(island);
  }
  const largest = Math.max(...islands.map((island) => (values[island[0]!] ? island.length : 0)));
  for (const island of islands) {
    const isSubject = values[island[0]!] === 1;
    if (island.length >= (isSubject ? largest * 0.05 : values.length * 0.0005)) continue;
    for (const at of island) values[at] = isSubject ? 0 : 1;
  }
  return values;
}

export interface CutOut {
  /** RGBA, clear around the subject. */
  data: Buffer;
  width: number;
  height: number;
  /** What part of the picture the subject fills. Next to nothing: there is none. */
  share: number;
  /** Whether it is one thing before a ground, and not a landscape, a pattern or a crowd. */
  isClear: boolean;
}

/** In pixels of the small picture: there the colours on both sides of an edge are told apart. */
const BOTH_SIDES = 3;
const OTHER_COLOR = 0.06;
const LEAST_FIRM = 0.6;

/**
 * Edges of landscapes and patterns are long for what lies within them, and much of an edge that runs through a sky or a
 * field has the same colour on both sides.
 */
function judge({ width, height, values }: Plane, pixels: Buffer): Pick<CutOut, "share" | "isClear"> {
  let [area, edge, firm] = [0, 0, 0];
  const look = (x: number, y: number, right: number, down: number) => {
    if (values[y * width + x] === values[(y - down) * width + x - right]) return;
    edge++;
    const placeAt = (by: number) => {
      const column = Math.min(width - 1, Math.max(0, x + right * by));
      return (Math.min(height - 1, Math.max(0, y + down * by)) * width + column) * 3;
    };
    const [here, there] = [placeAt(BOTH_SIDES - 1), placeAt(-BOTH_SIDES)];
    const difference = [0, 1, 2].reduce(
      (sum, color) => sum + Math.abs(pixels[here + color]! - pixels[there + color]!),
      0,
    );
    if (difference / 765 > OTHER_COLOR) firm++;
  };
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      area += values[y * width + x]!;
      if (x > 0) look(x, y, 1, 0);
      if (y > 0) look(x, y, 0, 1);
    }
  }
  if (firm < edge * LEAST_FIRM) return { share: 0, isClear: false };
  const share = area / values.length;
  return { share, isClear: share > 0.03 && share < 0.8 && edge < 10 * Math.sqrt(area) };
}

const EDGE_REACH = 4;
const EDGE_EVENNESS = 1e-4;

export async function cutOut(bytes: Buffer): Promise<CutOut> {
  const flat = sharp(
    await sharp(bytes).rotate().flatten({ background: "#fff" }).toColourspace("srgb").png().toBuffer(),
  );
  const { data: full, info } = await flat.clone().removeAlpha().raw().toBuffer({ resolveWithObject: true });
  const small = await flat
    .clone()
    // Sharper ways leave a seam of other colours around what is drawn, which would count as a part of it.
    .resize(SIDE, SIDE, { fit: "inside", withoutEnlargement: true, kernel: "linear" })
    .raw()
    .toBuffer({ resolveWithObject: true });
  const { width, height } = small.info;
  const found = await findPeople(flat);
  const people = await sharp(found, { raw: { width: NETWORK_SIDE, height: NETWORK_SIDE, channels: 1 } })
    .resize(width, height, { fit: "fill" })
    .toColourspace("b-w")
    .raw()
    .toBuffer();
  const subject = await separate(small.data, people, width, height);
  const verdict = judge(subject, small.data);
  if (verdict.share === 0) subject.values.fill(0);

  // Where the picture's light changes, so does the mask (a guided filter).
  const channel = (number: number): Plane => ({
    width,
    height,
    values: Float32Array.from({ length: width * height }, (_, at) => small.data[at * 3 + number]! / 255),
  });
  const colors = [channel(0), channel(1), channel(2)] as const;
  const light = combine(
    combine(colors[0], colors[1], (a, b) => a + b),
    colors[2],
    (a, b) => (a + b) / 3,
  );
  const times = (a: number, b: number) => a * b;
  const [meanLight, meanMask] = [spread(light, EDGE_REACH), spread(subject, EDGE_REACH)];
  const both = combine(
    spread(combine(light, subject, times), EDGE_REACH),
    combine(meanLight, meanMask, times),
    (a, b) => a - b,
  );
  const change = combine(
    spread(combine(light, light, times), EDGE_REACH),
    combine(meanLight, meanLight, times),
    (a, b) => a - b,
  );
  const slope = combine(both, change, (a, b) => a / (b + EDGE_EVENNESS));
  const rise = combine(meanMask, combine(slope, meanLight, times), (a, b) => a - b);
  const [slopes, rises] = [spread(slope, EDGE_REACH), spread(rise, EDGE_REACH)];

  // What shines through at the edge is the ground: the subject's own colour beside it takes its place.
  const weight = spread(subject, EDGE_REACH);
  const own = colors.map((color) =>
    combine(spread(combine(color, subject, times), EDGE_REACH), weight, (a, b) => (b > 0.01 ? a / b : 0)),
  );
  const data = Buffer.alloc(info.width * info.height * 4);
  for (let at = 0; at < info.width * info.height; at++) {
    const x = (((at % info.width) + 0.5) * width) / info.width - 0.5;
    const y = ((Math.floor(at / info.width) + 0.5) * height) / info.height - 0.5;
    const [red, green, blue] = [full[at * 3]!, full[at * 3 + 1]!, full[at * 3 + 2]!];
    const guess = readAt(slopes, x, y) * ((red + green + blue) / 765) + readAt(rises, x, y);
    const cover = Math.min(1, Math.max(0, (guess - 0.15) / 0.7));
    if (cover === 0) continue;
    for (let color = 0; color < 3; color++) {
      const seen = full[at * 3 + color]!;
      data[at * 4 + color] =
        cover === 1 ? seen : seen * cover + 255 * readAt(own[color]!, x, y) * (1 - cover);
    }
    data[at * 4 + 3] = Math.round(cover * 255);
  }
  return { data, width: info.width, height: info.height, ...verdict };
}
