import type { LIMITS } from "../server";

export type Lane = keyof typeof LIMITS.aside;

const work = <Work extends (...given: never[]) => Promise<unknown>>(
  lane: Lane,
  load: () => Promise<Work>,
) => ({
  lane,
  load,
});

/**
 * What is done in a process of its own: whatever opens files of strangers, or keeps a processor busy. Another such work
 * is a line here, and calls `doAside`. What it is given and gives back has to be data.
 */
export const works = {
  describePicture: work("file", async () => (await import("../pictures/read")).describePicture),
  samplePicture: work("file", async () => (await import("../pictures/read")).samplePicture),
  shrinkPicture: work("file", async () => (await import("../pictures/read")).shrinkPicture),
  readFacts: work("file", async () => (await import("../orvel/uploads/facts")).readFacts),
  writePlayableCopy: work(
    "copying",
    async () => (await import("../orvel/uploads/playable")).writePlayableCopy,
  ),
  findAllKeys: work("file", async () => (await import("../projects/keys")).findAllKeys),
  findNotes: work("file", async () => (await import("../notes")).findNotes),
  drawToFill: work("file", async () => (await import("../generation/makers/draw-anew")).drawToFill),
  drawAmidst: work("file", async () => (await import("../generation/makers/draw-anew")).drawAmidst),
  speak: work("file", async () => (await import("../generation/makers/speech")).speak),
  makeHere: work("making", async () => (await import("../generation/makers/here")).makeHere),
};
export type Works = typeof works;
