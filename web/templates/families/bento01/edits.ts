import { type BentoLayoutPreset, findBentoLayoutPreset } from "./grids";
import {
  BENTO_MAX_BLOCKS,
  BENTO_MAX_LAYOUTS,
  type BentoBlock,
  type BentoLayout,
  type BentoParams,
  type BentoPlace,
  type BentoTransition,
  bentoFirstLayoutOf,
  bentoPlacesOverlap,
  clampPlace,
  clampTracks,
  orderBentoBlocksByPlacement,
  sameBentoPlace,
} from "./state";

/** What can be done with a bento. Each answers a new one, or null where it can't be done. */

type Arranged = Pick<BentoParams, "blocks" | "layouts" | "waves">;
type Places = Record<string, BentoPlace | null>;

const nextBentoBlockId = (blocks: readonly BentoBlock[]): string => {
  let number = 1;
  while (blocks.some(({ id }) => id === `b${number}`)) number++;
  return `b${number}`;
};

/** After the last block that this layout or an earlier one shows first: pictures follow the layouts. */
function bentoInsertIndex({ blocks, layouts }: Arranged, layout: number): number {
  const isKnown = ({ id }: BentoBlock) => layouts.slice(0, layout + 1).some(({ places }) => places[id]);
  return blocks.findLastIndex(isKnown) + 1;
}

/** Adds a block that only one layout shows. */
function insertBlock<T extends Arranged>(state: T, layout: number, place: BentoPlace): T {
  const id = nextBentoBlockId(state.blocks);
  const at = bentoInsertIndex(state, layout);
  return {
    ...state,
    blocks: state.blocks.toSpliced(at, 0, { id }),
    layouts: state.layouts.map((entry, index) => ({
      ...entry,
      places: { ...entry.places, [id]: index === layout ? place : null },
    })),
  };
}

const withLayout = <T extends Arranged>(state: T, index: number, layout: BentoLayout): T => ({
  ...state,
  layouts: state.layouts.with(index, layout),
});

/** Forgets blocks that no layout shows. */
function pruneUnplacedBentoBlocks<T extends Arranged>(state: T): T {
  const blocks = state.blocks.filter(({ id }) => bentoFirstLayoutOf(state, id) >= 0);
  if (blocks.length === state.blocks.length) return state;
  const layouts = state.layouts.map((layout) => ({
    ...layout,
    places: Object.fromEntries(blocks.map(({ id }) => [id, layout.places[id]])),
  }));
  return { ...state, blocks, layouts };
}

/** Puts a layout that was arranged anew in the place of the former one. */
export const replaceBentoLayout = <T extends Arranged>(state: T, index: number, layout: BentoLayout): T =>
  pruneUnplacedBentoBlocks(withLayout(state, index, layout));

/** How many attempts an edit may take to find room for all blocks. */
const BUDGET = 4000;

interface Search {
  layout: BentoLayout;
  ids: readonly string[];
  maxPushes: number;
  /** Whether a block may leave the layout that finds no room. */
  allowDrop: boolean;
  budget: number;
}

/** Places for a block, the nearest first. */
function bentoCandidateCells({ c, r, w, h }: BentoPlace, { cols, rows }: BentoLayout): BentoPlace[] {
  const across = Array.from({ length: cols - w + 1 }, (_, at) => at);
  const down = Array.from({ length: rows - h + 1 }, (_, at) => at);
  const distance = (place: BentoPlace) => (place.c - c) ** 2 + (place.r - r) ** 2;
  return down
    .flatMap((row) => across.map((column) => ({ c: column, r: row, w, h })))
    .sort((a, b) => distance(a) - distance(b) || a.r - b.r || a.c - b.c);
}

/** Moves blocks out of the way of those that are settled. */
function rearrangeAround(
  search: Search,
  places: Places,
  settled: ReadonlySet<string>,
  pushes: number,
): Places | null {
  if (search.budget-- <= 0) return null;
  const { ids, layout, maxPushes, allowDrop } = search;
  const covers = (id: string, target: BentoPlace) => {
    const place = places[id];
    return place !== null && bentoPlacesOverlap(place, target);
  };
  const isTaken = (target: BentoPlace) => [...settled].some((id) => covers(id, target));
  const covered = ids.find((id) => !settled.has(id) && places[id] && isTaken(places[id]));
  if (covered === undefined) return places;

  const free = bentoCandidateCells(places[covered]!, layout).filter((target) => !isTaken(target));
  const others = ids.filter((id) => id !== covered && !settled.has(id));
  const isEmpty = (target: BentoPlace) => !others.some((id) => covers(id, target));
  const next = new Set(settled).add(covered);
  const attempt = (targets: (BentoPlace | null)[], made: number) => {
    for (const target of targets) {
      const found = rearrangeAround(search, { ...places, [covered]: target }, next, made);
      if (found || search.budget <= 0) return found;
    }
    return null;
  };
  return (
    attempt(free.filter(isEmpty), pushes) ??
    (pushes < maxPushes
      ? attempt(
          free.filter((target) => !isEmpty(target)),
          pushes + 1,
        )
      : null) ??
    (allowDrop ? attempt([null], pushes) : null)
  );
}

/** What is left of a place beside what covers it; null where that would be no rectangle, or nothing. */
function trimPlaceAgainst(place: BentoPlace, cover: BentoPlace): BentoPlace | null {
  const { c, r, w, h } = place;
  const [left, right] = [Math.max(c, cover.c), Math.min(c + w, cover.c + cover.w)];
  const [top, bottom] = [Math.max(r, cover.r), Math.min(r + h, cover.r + cover.h)];
  const spansWidth = right - left === w;
  const spansHeight = bottom - top === h;
  if (spansWidth === spansHeight) return null;
  if (spansWidth) {
    if (top === r) return { ...place, r: bottom, h: r + h - bottom };
    return bottom === r + h ? { ...place, h: top - r } : null;
  }
  if (left === c) return { ...place, c: right, w: c + w - right };
  return right === c + w ? { ...place, w: left - c } : null;
}

const ROUNDS = 32;

/** Lets blocks that were moved slide up and left as far as there is room. */
function compactMovedBlocks(places: Places, ids: readonly string[], moved: readonly string[]): Places {
  const next = { ...places };
  const isFree = (id: string, target: BentoPlace) =>
    target.c >= 0 &&
    target.r >= 0 &&
    !ids.some((other) => other !== id && next[other] && bentoPlacesOverlap(next[other], target));
  let isSettled = false;
  for (let round = 0; round < ROUNDS && !isSettled; round++) {
    isSettled = true;
    for (const id of moved) {
      for (const [dc, dr] of [
        [0, -1],
        [-1, 0],
      ]) {
        for (let place = next[id]; place; place = next[id]) {
          const target = { ...place, c: place.c + dc, r: place.r + dr };
          if (!isFree(id, target)) break;
          next[id] = target;
          isSettled = false;
        }
      }
    }
  }
  return next;
}

function placeBentoBlock(
  layout: BentoLayout,
  blocks: readonly BentoBlock[],
  id: string,
  place: BentoPlace,
  isResized: boolean,
): BentoLayout | null {
  const ids = orderBentoBlocksByPlacement(layout, blocks);
  const places: Places = { ...layout.places, [id]: place };
  const settled = new Set([id]);
  if (isResized) {
    for (const other of ids) {
      const covered = places[other];
      if (other === id || !covered || !bentoPlacesOverlap(covered, place)) continue;
      const trimmed = trimPlaceAgainst(covered, place);
      if (!trimmed) continue;
      places[other] = trimmed;
      settled.add(other);
    }
  }
  const search = { layout, ids, maxPushes: isResized ? 0 : 2, allowDrop: isResized, budget: BUDGET };
  const found = rearrangeAround(search, places, settled, 0);
  if (!found) return null;
  const moved = ids.filter((other) => {
    const [before, after] = [layout.places[other], found[other]];
    return !settled.has(other) && before && after && !sameBentoPlace(before, after);
  });
  return { ...layout, places: compactMovedBlocks(found, ids, moved) };
}

/** Moves a block to a cell. One of its size there takes its place; others make room. */
export function moveBentoBlock(
  layout: BentoLayout,
  blocks: readonly BentoBlock[],
  id: string,
  c: number,
  r: number,
): BentoLayout | null {
  const place = layout.places[id];
  if (!place) return null;
  const target = clampPlace({ ...place, c, r }, layout);
  if (sameBentoPlace(target, place)) return layout;
  const other = blocks.find((block) => {
    const taken = layout.places[block.id];
    return taken && sameBentoPlace(taken, target);
  });
  if (other) return { ...layout, places: { ...layout.places, [id]: target, [other.id]: place } };
  return placeBentoBlock(layout, blocks, id, target, false);
}

/** Gives a block another place. Those that it covers then are cut, moved, or leave the layout. */
export function resizeBentoBlock(
  layout: BentoLayout,
  blocks: readonly BentoBlock[],
  id: string,
  to: BentoPlace,
): BentoLayout | null {
  const place = layout.places[id];
  if (!place) return null;
  const target = clampPlace(to, layout);
  return sameBentoPlace(target, place) ? layout : placeBentoBlock(layout, blocks, id, target, true);
}

export type Corner = "nw" | "ne" | "se" | "sw";

/** A place after one of its corners was dragged by whole cells. It never turns inside out. */
export function resizeBentoPlace(place: BentoPlace, corner: Corner, dc: number, dr: number): BentoPlace {
  const [right, bottom] = [place.c + place.w, place.r + place.h];
  const next = { ...place };
  if (corner.endsWith("e")) next.w = Math.max(1, place.w + dc);
  else {
    next.c = Math.min(right - 1, place.c + dc);
    next.w = right - next.c;
  }
  if (corner.startsWith("s")) next.h = Math.max(1, place.h + dr);
  else {
    next.r = Math.min(bottom - 1, place.r + dr);
    next.h = bottom - next.r;
  }
  return next;
}

const blockAtCell = (
  { places }: BentoLayout,
  blocks: readonly BentoBlock[],
  c: number,
  r: number,
): BentoBlock | undefined =>
  blocks.find(({ id }) => {
    const place = places[id];
    return place && bentoPlacesOverlap(place, { c, r, w: 1, h: 1 });
  });

/** Adds a block of one cell. */
export function addBentoBlockAt<T extends Arranged>(state: T, index: number, c: number, r: number): T | null {
  const layout = state.layouts[index];
  if (!layout || state.blocks.length >= BENTO_MAX_BLOCKS) return null;
  if (c < 0 || r < 0 || c >= layout.cols || r >= layout.rows) return null;
  return blockAtCell(layout, state.blocks, c, r) ? null : insertBlock(state, index, { c, r, w: 1, h: 1 });
}

/** Takes blocks out of all layouts. */
export function removeBentoBlocks<T extends Arranged>(state: T, ids: readonly string[]): T {
  const layouts = state.layouts.map((layout) => ({
    ...layout,
    places: { ...layout.places, ...Object.fromEntries(ids.map((id) => [id, null])) },
  }));
  return pruneUnplacedBentoBlocks({ ...state, layouts });
}

/** Gives a layout other columns and rows. Blocks outside of them go, others are cut. */
export function resizeBentoGrid<T extends Arranged>(state: T, index: number, cols: number, rows: number): T {
  const layout = state.layouts[index];
  const tracks = { cols: clampTracks(cols), rows: clampTracks(rows) };
  if (!layout || (tracks.cols === layout.cols && tracks.rows === layout.rows)) return state;
  const places = Object.entries(layout.places).map(([id, place]) => {
    const isOutside = !place || place.c >= tracks.cols || place.r >= tracks.rows;
    return [id, isOutside ? null : clipPlace(place, tracks)] as const;
  });
  const resized = { ...tracks, places: Object.fromEntries(places) };
  return replaceBentoLayout(state, index, resized);
}

const clipPlace = (place: BentoPlace, { cols, rows }: Pick<BentoLayout, "cols" | "rows">): BentoPlace => ({
  ...place,
  w: Math.min(place.w, cols - place.c),
  h: Math.min(place.h, rows - place.r),
});

/** Settings of transitions, one for each layout. */
const wavesOf = ({ waves, layouts }: Arranged) => layouts.map((_layout, index) => waves[index] ?? null);

/** Adds a layout after another one: the same arrangement with blocks, and so pictures, of its own. */
export function addBentoLayout<T extends Arranged>(state: T, after: number): T | null {
  if (state.layouts.length >= BENTO_MAX_LAYOUTS) return null;
  const source = state.layouts[after] ?? state.layouts.at(-1)!;
  const at = state.layouts.includes(source) ? state.layouts.indexOf(source) + 1 : state.layouts.length;
  const none = Object.fromEntries(state.blocks.map(({ id }) => [id, null]));
  const empty = { cols: source.cols, rows: source.rows, places: none };
  let next: T = {
    ...state,
    layouts: state.layouts.toSpliced(at, 0, empty),
    waves: wavesOf(state).toSpliced(at, 0, null),
  };
  for (const id of orderBentoBlocksByPlacement(source, state.blocks)) {
    if (next.blocks.length < BENTO_MAX_BLOCKS) next = insertBlock(next, at, source.places[id]!);
  }
  return next;
}

export function removeBentoLayout<T extends Arranged>(state: T, index: number): T | null {
  if (state.layouts.length < 2 || !state.layouts[index]) return null;
  return pruneUnplacedBentoBlocks({
    ...state,
    layouts: state.layouts.toSpliced(index, 1),
    waves: wavesOf(state).toSpliced(index, 1),
  });
}

/** Lays the blocks of a layout out as a ready grid does. Blocks are added or go where their number differs. */
export function applyBentoCellPreset<T extends Arranged>(
  state: T,
  index: number,
  grid: BentoLayoutPreset,
): T {
  const layout = state.layouts[index];
  if (!layout) return state;
  const ids = orderBentoBlocksByPlacement(layout, state.blocks);
  const places = ids.map((id, at) => [id, grid.cells[at] ?? null] as const);
  let next = withLayout(state, index, {
    cols: grid.cols,
    rows: grid.rows,
    places: { ...layout.places, ...Object.fromEntries(places) },
  });
  for (const cell of grid.cells.slice(ids.length)) {
    if (next.blocks.length < BENTO_MAX_BLOCKS) next = insertBlock(next, index, cell);
  }
  return pruneUnplacedBentoBlocks(next);
}

/** Whether a layout is a ready grid. */
export function matchesCellPreset(layout: BentoLayout, { cols, rows, cells }: BentoLayoutPreset): boolean {
  const placed = Object.values(layout.places).filter((place) => place !== null);
  return (
    layout.cols === cols &&
    layout.rows === rows &&
    placed.length === cells.length &&
    placed.every((place) => cells.some((cell) => sameBentoPlace(cell, place)))
  );
}

/** A sequence of ready grids, each with blocks of its own. */
export function buildBentoFromPresets(ids: readonly string[]): Pick<BentoParams, "blocks" | "layouts"> & {
  count: number;
} {
  let state: Arranged = { blocks: [], layouts: [], waves: [] };
  for (const [index, id] of ids.entries()) {
    const grid = findBentoLayoutPreset(id);
    const places = Object.fromEntries(state.blocks.map((block) => [block.id, null]));
    const layouts = [...state.layouts, { cols: grid.cols, rows: grid.rows, places }];
    state = applyBentoCellPreset({ ...state, layouts }, index, grid);
  }
  const { blocks, layouts } = state;
  return { blocks, layouts, count: blocks.length };
}

/** Has all transitions be alike again. */
export const clearWaveOverrides = <T extends Arranged>(state: T): T =>
  state.waves.some((wave) => wave) ? { ...state, waves: [] } : state;

/** Sets what one transition does differently; an undefined choice is that of all others again. */
export function setWaveOverride<T extends Arranged>(
  state: T,
  index: number,
  patch: Partial<BentoTransition>,
): T {
  if (!state.layouts[index]) return state;
  const waves = wavesOf(state);
  const entries = Object.entries({ ...waves[index], ...patch }).filter(([, choice]) => choice !== undefined);
  return { ...state, waves: waves.with(index, entries.length ? Object.fromEntries(entries) : null) };
}
