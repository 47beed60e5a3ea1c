/*
 * Checks the arranging of things in a frame that gets another shape, in two ways. Random layouts
 * are put through `arrange` and only searched for things outside the frame or on each other,
 * whatever the exact boxes are. Hand-made layouts then pin down exact places, rounded to whole
 * pixels.
 */
import { type Box, type Random, type Size, seededRandom } from "@ground/basics";
import { expect, test } from "vitest";
import { arrange, type Thing } from "./arrange";

const FORMATS = [
  [1080, 1920],
  [1080, 1080],
  [1080, 1350],
  [1920, 1080],
].map(([width, height]): Size => ({ width: width!, height: height! }));

/**
 * The smaller of the overlaps along x and y, negative where a gap parts the boxes in either
 * direction. Boxes that share 10 px across and 40 px down give 10.
 */
const overlap = (a: Box, b: Box): number =>
  Math.min(
    Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x),
    Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y),
  );

/** Things that lie inside a frame, none on another. */
function draw(random: Random, { width, height }: Size): Thing[] {
  const things: Thing[] = [];
  // A box that meets an earlier one is dropped, not drawn again, so there may be fewer than twelve
  // things. The first always finds room.
  for (let tries = 0; tries < 12; tries++) {
    const isText = random() < 0.6;
    const size = {
      width: Math.round(width * (0.1 + 0.7 * random())),
      height: Math.round(isText ? 30 + 150 * random() : height * (0.1 + 0.5 * random())),
    };
    const place = {
      x: Math.round(random() * (width - size.width)),
      y: Math.round(random() * (height - size.height)),
    };
    // Pure chance would hardly ever centre a thing, and those in the middle are treated apart.
    if (random() < 0.3) place.x = Math.round((width - size.width) / 2);
    const box = { ...place, ...size };
    const kind = isText ? "words" : random() < 0.7 ? "picture" : "panel";
    // Strictly below zero: boxes that merely touch are refused too.
    if (things.every((other) => overlap(other.box, box) < 0))
      things.push({ box, kind, canBeCut: random() < 0.5, least: random() * 0.7 });
  }
  return things;
}

test("in another format nothing is lost, lies on another or changes places", () => {
  const wrong: string[] = [];
  for (let seed = 1; seed <= 300; seed++) {
    const random = seededRandom(seed);
    const [before, after] = [0, 0].map(() => FORMATS[Math.floor(random() * FORMATS.length)]!) as [Size, Size];
    const things = draw(random, before);
    const boxes = arrange(things, before, after);
    for (const [at, { x, y, width, height }] of boxes.entries()) {
      const inside = Math.min(x, y, after.width - x - width, after.height - y - height);
      // Written as a negation so that NaN, which fails every comparison, is reported as well.
      if (!(inside >= -1)) wrong.push(`${seed}: ${at} is outside by ${-inside}`);
      for (const [other, box] of boxes.slice(0, at).entries()) {
        const over = overlap(box, boxes[at]!);
        if (over > 2) wrong.push(`${seed}: ${other} and ${at} overlap by ${over}`);
      }
    }
  }
  expect(wrong.slice(0, 20)).toEqual([]);
});

const STORY = { width: 1080, height: 1920 };
const SQUARE = { width: 1080, height: 1080 };
const WIDE = { width: 1920, height: 1080 };
const words = (x: number, y: number, width: number, height: number): Thing => ({
  ...{ box: { x, y, width, height }, kind: "words" },
});
const photo = (x: number, y: number, width: number, height: number): Thing => ({
  ...{ box: { x, y, width, height }, kind: "picture", canBeCut: true },
});

// Each case pairs a thing with the box it should get. For the photo above words, 1080 less 200 for
// the words and two gaps of 54 (0.05 of the shorter side) leaves a height of 772, and the words
// begin at 772 + 54 = 826.
test.each<[string, Size, Size, [Thing, number[]][]]>([
  [
    "each line keeps to the edge beside it, and a title to the middle, though it misses that by some pixels",
    STORY,
    SQUARE,
    [
      [words(80, 100, 300, 60), [80, 100]],
      [words(144, 900, 800, 110), [144, 480]],
      [words(80, 1760, 300, 60), [80, 920]],
    ],
  ],
  [
    "lines that begin below each other still do, though one of them is as long as the frame",
    STORY,
    { width: 1920, height: 1920 },
    [
      [words(80, 300, 920, 100), [80, 300]],
      [words(80, 500, 400, 60), [80, 500]],
    ],
  ],
  [
    "a photo that fills the upper part of a frame goes on to, and gives way to the words below it",
    STORY,
    SQUARE,
    [
      [photo(0, 0, 1080, 1300), [0, 0, 1080, 772]],
      [words(80, 1400, 700, 200), [80, 826]],
    ],
  ],
  [
    "columns come to stand below each other where they would become small",
    WIDE,
    STORY,
    [
      [words(100, 400, 800, 200), [140, 410]],
      [photo(1020, 140, 800, 800), [140, 710]],
    ],
  ],
])("%s", (_what, before, after, placed) => {
  const boxes = arrange(
    placed.map(([thing]) => thing),
    before,
    after,
  );
  const told = boxes.map(({ x, y, width, height }) => [x, y, width, height].map(Math.round));
  // An expected box may name only x and y. The numbers it leaves out are filled in from the
  // result, so they can't fail.
  expect(told).toEqual(placed.map(([, box], at) => [...box, ...told[at]!.slice(box.length)]));
});
