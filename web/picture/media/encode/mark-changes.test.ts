/*
 * Checks which values of the light plane the change marker alters, and by how much. The modules
 * are loaded anew with or without wide registers, then several pictures are painted, converted and
 * marked in one room. Their order matters, as the marker compares each with what came before.
 */
import { seededRandom } from "@ground/basics";
import { expect, test, vi } from "vitest";

/**
 * Two and a half blocks by one and a half, so there are cut-off blocks at the edges.
 */
const [WIDTH, HEIGHT] = [40, 24];

/** How the light of each picture differs from what it would be unmarked. */
async function markedBy(registers: string, ...pictures: ((pixels: Uint8Array) => void)[]) {
  vi.resetModules();
  if (registers === "without") vi.spyOn(WebAssembly, "validate").mockReturnValue(false);
  const { makePictureRoom } = await import("./tv-range-planes");
  const { createChangeMarker } = await import("./mark-changes");
  const room = makePictureRoom(WIDTH, HEIGHT);
  const mark = createChangeMarker(room, WIDTH, HEIGHT);
  const [{ offset, stride }] = room.layout as [PlaneLayout];
  const light = new Uint8Array(room.memory, offset, stride * HEIGHT);
  const marks = pictures.map((paint) => {
    paint(room.pixels);
    room.convert();
    // A copy, since marking changes the same memory in place.
    const before = [...light];
    mark();
    return before.flatMap((value, at) =>
      light[at] === value ? [] : { x: at % stride, y: Math.floor(at / stride), by: light[at]! - value },
    );
  });
  vi.restoreAllMocks();
  return marks;
}

test.each(["with", "without"])(
  "only what the encoder would overlook is marked, %s wide registers",
  async (registers) => {
    const random = seededRandom(1);
    const noise = Uint8Array.from({ length: 4 * WIDTH * HEIGHT }, () => 100 + 60 * random());
    const still = (pixels: Uint8Array) => pixels.set(noise);
    /** Bluer and less red in the first block, as light as before. */
    const tinted = (pixels: Uint8Array) => {
      for (let y = 0; y < 16; y++)
        for (let at = 4 * WIDTH * y; at < 4 * (WIDTH * y + 16); at += 4) {
          // 59 × 4,064 is 239,776 and 20 × 11,966 is 239,320, so the weighted light hardly moves.
          pixels[at]! += 59;
          pixels[at + 2]! -= 20;
        }
    };
    const darker = (pixels: Uint8Array) => pixels.fill(0, 0, 4 * 8);
    const [first, same, colour, after, dark] = await markedBy(
      registers,
      still,
      still,
      tinted,
      () => {},
      darker,
    );
    // In the picture after the tint, the marks vanish: two quarters move by 65 in opposite ways,
    // 130 apart and above 128, which needs no new mark.
    expect([first, same, after, dark]).toEqual([[], [], [], []]);
    // Two quarters of 64 pixels. The first pixel of each moves by 2, which makes 65 and −65.
    expect(colour).toHaveLength(128);
    expect(colour!.every(({ x, y }) => x < 16 && y < 16)).toBe(true);
    expect(colour!.reduce((sum, { by }) => sum + by, 0)).toBe(0);
  },
);
