/*
 * Tests the bento family from editing to drawing, mostly on one state read from the family's
 * defaults. Edits are tried singly and in long seeded random runs, with the grid's rules checked
 * after each step. Further tests follow which picture each block shows when blocks come and go,
 * and compare timing and transitions with the layouts at rest.
 */
import { expect, test } from "vitest";
import { createMulberry32 } from "../../draw/random";
import { arrangeBento, differenceOf } from "./arrange";
import {
  addBentoBlockAt,
  addBentoLayout,
  applyBentoCellPreset,
  matchesCellPreset,
  moveBentoBlock,
  removeBentoBlocks,
  removeBentoLayout,
  replaceBentoLayout,
  resizeBentoBlock,
  resizeBentoGrid,
  resizeBentoPlace,
  setWaveOverride,
} from "./edits";
import { bento01 } from "./family";
import { BENTO_LAYOUT_PRESETS } from "./grids";
import { keepPictures } from "./pictures";
import { readBento } from "./settings";
import { type BentoParams, bentoHoles, bentoPlaceRect, bentoPlacesOverlap } from "./state";
import { bentoLayoutAt, bentoLayoutStart, bentoPhaseAt, bentoSlotTime } from "./timing";

const standard = readBento(bento01.defaults);
const [first] = standard.layouts;
const FRAME = { width: 1080, height: 1350 };
/**
 * A place may be null for a block that is not in the layout; those are left out.
 */
const placed = ({ layouts }: BentoParams, index: number) =>
  Object.entries(layouts[index].places).flatMap(([id, place]) => (place ? [{ id, ...place }] : []));

test("blocks swap, push others away, or cut them when they grow", () => {
  const swapped = moveBentoBlock(first, standard.blocks, "b2", 3, 1)!;
  expect([swapped.places.b2, swapped.places.b5]).toEqual([first.places.b5, first.places.b2]);
  // `toBe` compares identity: a move that changes nothing must return the very same layout.
  expect(moveBentoBlock(first, standard.blocks, "b2", 2, 0)).toBe(first);

  const wide = { ...first, places: { b1: { c: 0, r: 0, w: 1, h: 1 }, b2: { c: 0, r: 1, w: 4, h: 2 } } };
  const blocks = [{ id: "b1" }, { id: "b2" }];
  // b1 grows over rows 0 and 1, while b2 covers rows 1 and 2. Only row 2 is left to b2, so its
  // height drops to 1.
  const grown = resizeBentoBlock(wide, blocks, "b1", { c: 0, r: 0, w: 4, h: 2 })!;
  expect(grown.places.b2).toEqual({ c: 0, r: 2, w: 4, h: 1 });
  // A block that is covered whole goes where there is room, else out of the layout.
  const all = resizeBentoBlock(wide, blocks, "b1", { c: 0, r: 0, w: 4, h: 4 })!;
  expect(all.places.b2).toBe(null);
  // Dragging the "nw" corner leaves the right and bottom edges at 4 and 3... the left edge would
  // reach 6 but stops at 2, keeping one column, and the top goes from 1 to 0.
  expect(resizeBentoPlace({ c: 1, r: 1, w: 2, h: 2 }, "nw", 5, -1)).toEqual({ c: 2, r: 0, w: 1, h: 3 });
});

test("whatever is done by hand, blocks stay in their grid and never cover each other", () => {
  for (let seed = 1; seed <= 60; seed++) {
    // The seed makes a failing run repeatable, and the message of the check below names seed and
    // step.
    const random = createMulberry32(seed);
    const upTo = (count: number) => Math.floor(random() * count);
    let state = standard;
    for (let step = 0; step < 25; step++) {
      const index = upTo(state.layouts.length);
      const layout = state.layouts[index];
      // An empty layout has no block to pick, so the id becomes "" and the edits must cope with an
      // id that no block has.
      const { id, ...place } = placed(state, index)[upTo(placed(state, index).length)] ?? { id: "" };
      // Values from 0 to 7 also ask for cells beyond the grid and, used as width and height below,
      // for sizes of zero.
      const [c, r] = [upTo(8), upTo(8)];
      const arrange = (next: typeof layout | null) => next && replaceBentoLayout(state, index, next);
      // As functions, only the edit that is drawn gets run.
      const edits = [
        () => arrange(moveBentoBlock(layout, state.blocks, id, c, r)),
        () => arrange(resizeBentoBlock(layout, state.blocks, id, { ...place, c, r, w: c, h: r })),
        () => addBentoBlockAt(state, index, c, r),
        () => removeBentoBlocks(state, id ? [id] : []),
        () => resizeBentoGrid(state, index, c, r),
        () => addBentoLayout(state, index),
        () => removeBentoLayout(state, index),
        () => applyBentoCellPreset(state, index, BENTO_LAYOUT_PRESETS[upTo(BENTO_LAYOUT_PRESETS.length)]),
      ];
      // An edit that returns null was refused, and the state stays as it was.
      state = edits[upTo(edits.length)]() ?? state;
      for (const [at, { cols, rows }] of state.layouts.entries()) {
        const blocks = placed(state, at);
        const isInside = blocks.every((b) => b.c >= 0 && b.r >= 0 && b.c + b.w <= cols && b.r + b.h <= rows);
        const isCovered = blocks.some((a) => blocks.some((b) => a !== b && bentoPlacesOverlap(a, b)));
        expect([isInside, isCovered], `seed ${seed} step ${step}`).toEqual([true, false]);
      }
      const ids = state.blocks.map((block) => block.id);
      expect(new Set(ids).size).toBe(ids.length);
      // A block that is in none of the layouts must not linger in the list.
      expect(ids.every((block) => state.layouts.some(({ places }) => places[block]))).toBe(true);
      // What is stored says the same.
      expect(readBento({ ...state })).toEqual(state);
    }
  }
});

test("a layout is added with blocks of its own, and transitions keep their settings", () => {
  const pushed = setWaveOverride(standard, 1, { transition: "push" });
  let state = addBentoLayout(pushed, 0)!;
  // The new layout goes in at index 1, so the override that was at index 1 moves to 2 along with
  // its layout.
  expect(state.waves).toEqual([null, null, { transition: "push" }]);
  expect(placed(state, 1).map(({ id }) => id)).not.toContain("b1");
  // The new blocks stand right behind the first seven in the list, in the order of their places.
  expect(state.blocks.slice(7, 14).map(({ id }) => id)).toEqual(placed(state, 1).map(({ id }) => id));
  // Three layouts grow to six here; a seventh is refused with null, as is removing the last one
  // below.
  for (let layouts = 4; layouts <= 6; layouts++) state = addBentoLayout(state, 0)!;
  expect(addBentoLayout(state, 0)).toBe(null);
  expect(removeBentoLayout(removeBentoLayout(standard, 0)!, 0)).toBe(null);
});

// Each letter is a block, and the expected list holds the picture numbers in block order, with
// spare ones at the end. In the fourth case, three pictures on four blocks show as 0, 1, 2, 0.
// Without b, a keeps 0 and c keeps 2, and d, which only repeated 0, takes the freed 1.
test.each([
  ["a block that goes leaves the others their pictures", "acd", 4, [0, 2, 3, 1]],
  ["a new one gets a picture that nobody showed", "abxcd", 6, [0, 1, 4, 2, 3, 5]],
  ["without one, it shows one that is there already", "abxcd", 4, [0, 1, 0, 2, 3]],
  ["where pictures repeat, those of the first blocks stay", "acd", 3, [0, 2, 1]],
  ["nothing changes with the order of places", "abcd", 9, [0, 1, 2, 3, 4, 5, 6, 7, 8]],
])("%s", (_name, after, pictures, expected) => {
  const blocksOf = (ids: string) => ({ blocks: [...ids].map((id) => ({ id })), layouts: [] });
  expect(keepPictures(blocksOf("abcd"), blocksOf(after), pictures)).toEqual(expected);
});

test("a new bento shows what nobody showed, then the pictures of the one that it copies; others keep theirs", () => {
  // Three pictures more than blocks leave exactly three that nobody shows yet.
  const pictures = standard.blocks.length + 3;
  const after = addBentoLayout(standard, 0)!;
  const order = keepPictures(standard, after, pictures);
  // Gives positions in the block list. For the standard state these are also picture numbers, as
  // its blocks show the pictures in order.
  const shownIn = (state: BentoParams, layout: number) =>
    state.blocks.flatMap(({ id }, at) => (state.layouts[layout].places[id] ? [at] : []));
  const picturesIn = (layout: number) => shownIn(after, layout).map((at) => order[at]);
  // Old layout 1 is at index 2 now, behind the added one.
  expect([picturesIn(0), picturesIn(2)]).toEqual([shownIn(standard, 0), shownIn(standard, 1)]);
  const copied = picturesIn(1).slice(3);
  expect(picturesIn(1).slice(0, 3)).toEqual([pictures - 3, pictures - 2, pictures - 1]);
  expect(shownIn(standard, 0)).toEqual(expect.arrayContaining(copied));
});

test("every ready grid covers its cells exactly once", () => {
  for (const grid of BENTO_LAYOUT_PRESETS) {
    const state = applyBentoCellPreset(standard, 0, grid);
    expect(matchesCellPreset(state.layouts[0], grid), grid.id).toBe(true);
    expect(bentoHoles(state.layouts[0]), grid.id).toEqual([]);
  }
});

test("a bento rests, moves on, and lies where its grid says", () => {
  expect(bento01.loopSec({})).toBe(7);
  expect(bento01.loopSec({ ...removeBentoLayout(standard, 1)!, delay: 12 })).toBe(12);
  expect(bentoPhaseAt(standard, 2.02)).toEqual({ kind: "pause", layout: 0 });
  expect(bentoPhaseAt(standard, 2.1)).toMatchObject({ kind: "transition", from: 0 });
  // The current layout changes partway through the transition, between 2.7 and 2.8, not at its
  // start. By 6.4 the last transition is already past that point, back to layout 0.
  expect([2.7, 2.8, 6.4].map((time) => bentoLayoutAt(standard, time))).toEqual([0, 1, 0]);
  expect(bentoLayoutAt(standard, bentoLayoutStart(standard, 1))).toBe(1);
  // The numbers fit a margin of 40 and a gap of 12: half the inner width is (1000 - 12) / 2 = 494,
  // and the second half starts at 40 + 494 + 12 = 546.
  expect(bentoPlaceRect({ c: 2, r: 2, w: 2, h: 2 }, first, FRAME, standard)).toEqual({
    x: 546,
    y: 681,
    width: 494,
    height: 629,
  });
  const looped = { ...standard, videoLoop: true };
  // The slot's clock starts at 5.5, when its layout begins to come in, and runs on across the
  // loop's end: time 1 is 8 in the next round, and 8 - 5.5 = 2.5.
  expect([5.5, 6, 1].map((time) => bentoSlotTime(looped, 0, time))).toEqual([0, 0.5, 2.5]);
});

test.each(["fade", "push", "morph", "zigzag"] as const)("a %s begins and ends at rest", (transition) => {
  for (const pushAxis of ["left", "down", "mixed"] as const) {
    const state = { ...standard, transition, pushAxis };
    // Keeps what can be seen. A push draws a block of both layouts twice, and the bounds, 45 in
    // from each edge, drop the copy that is out of view. Sorting by id makes up for differing draw
    // orders.
    const seenAt = (time: number) =>
      arrangeBento(state, time, FRAME)
        .blocks.filter(({ alpha, rect }) => alpha > 0.01 && rect.x < 1035 && rect.x + rect.width > 45)
        .filter(({ rect }) => rect.y < 1305 && rect.y + rect.height > 45)
        .sort((a, b) => a.id.localeCompare(b.id));
    // Just after a transition starts, the picture must match layout 0 at rest; just before it
    // ends, the rest that follows at 3.6.
    for (const [moving, resting] of [
      [2.0334, 0],
      [3.4999, 3.6],
    ]) {
      const [before, after] = [seenAt(moving), seenAt(resting)];
      expect(before.map(({ id }) => id)).toEqual(after.map(({ id }) => id));
      // The blocks have moved a little by then, so the four differences of a rectangle may add up
      // to just under 4.
      for (const [at, { rect }] of before.entries())
        expect(differenceOf(rect, after[at].rect)).toBeLessThan(4);
    }
  }
});
