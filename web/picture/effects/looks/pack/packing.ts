import type { Random } from "@ground/basics";
import type { FieldSampler } from "../kit/field";
import { type Container, roundContainer } from "./container";

export interface PackedCircle {
  x: number;
  y: number;
  radius: number;
  /** The signal at its centre. */
  value: number;
  /** How large it is when sizes are random. */
  size: number;
  /** Its own for as long as it lives. */
  id: number;
  /** Circles within it, which count from its centre and in its radius. */
  kids: PackedCircle[];
}

interface PackSettings {
  cut: number;
  sizeBy: string;
  depth: number;
  nestRatio: number;
  attempts: number;
  maxCount: number;
  pEase: number;
  pDrift: number;
  pSpawn: number;
}

/** What one packing goes on with from frame to frame. */
export interface Packing {
  settings: PackSettings;
  field: Pick<FieldSampler, "value">;
  random: Random;
  nextId: number;
  /** Of the whole container, in square pixels. */
  area: number;
}

/** The whole layer, or the inside of one circle. All lengths but those of the frame are in units of the level. */
export interface PackLevel {
  /** Where the level's origin lies in the layer, and the pixels of a unit. */
  frame: { x: number; y: number; scale: number };
  container: Container;
  least: number;
  most: number;
  gap: number;
  maxCount: number;
  attempts: number;
  /** How many new circles are tried in each frame. */
  spawns: number;
}

const MOST_KIDS = 2000;
const MOST_CIRCLES = 40_000;
const MOST_KID_ATTEMPTS = 4000;

/** Finds the circles that can touch one at a place, if none is larger than half a cell. */
function createNeighbours(cell: number) {
  const cells = new Map<number, PackedCircle[]>();
  const keyOf = (column: number, row: number) => column * 2 ** 24 + row;
  return {
    add(circle: PackedCircle): void {
      const key = keyOf(Math.floor(circle.x / cell), Math.floor(circle.y / cell));
      const there = cells.get(key);
      if (there) there.push(circle);
      else cells.set(key, [circle]);
    },
    /** Whether a test holds for all of them; it ends with the first one that fails. */
    every(x: number, y: number, test: (circle: PackedCircle) => boolean): boolean {
      const [column, row] = [Math.floor(x / cell), Math.floor(y / cell)];
      for (let down = -1; down <= 1; down++) {
        for (let right = -1; right <= 1; right++) {
          for (const circle of cells.get(keyOf(column + right, row + down)) ?? []) {
            if (!test(circle)) return false;
          }
        }
      }
      return true;
    },
  };
}

const neighboursOf = ({ most, gap }: PackLevel, circles: readonly PackedCircle[]) => {
  const neighbours = createNeighbours(2 * most + gap + 1e-9);
  for (const circle of circles) neighbours.add(circle);
  return neighbours;
};

const signalAt = ({ field }: Packing, { frame }: PackLevel, x: number, y: number): number =>
  field.value(frame.x + x * frame.scale, frame.y + y * frame.scale);

function wantedRadius(
  { settings }: Packing,
  { least, most }: PackLevel,
  value: number,
  size: number,
): number {
  const share = settings.sizeBy === "Random" ? size : settings.sizeBy === "Signal" ? value : 1 - value;
  return least + (most - least) * share;
}

/** Puts circles wherever a random place has room for one: first as large as wanted, later as large as can be. */
function packCircles(packing: Packing, level: PackLevel): PackedCircle[] {
  const { container, least, gap } = level;
  const { random, settings } = packing;
  const circles: PackedCircle[] = [];
  const neighbours = neighboursOf(level, circles);
  for (let attempt = 0; attempt < level.attempts && circles.length < level.maxCount; attempt++) {
    const [x, y] = container.randomPointInContainer(random);
    const size = random() * random();
    const value = signalAt(packing, level, x, y);
    if (value < settings.cut) continue;
    let radius = Math.min(
      wantedRadius(packing, level, value, size),
      container.containerClearance(x, y) - gap / 2,
    );
    if (radius < least) continue;
    const hasRoom = neighbours.every(x, y, (other) => {
      radius = Math.min(radius, Math.hypot(x - other.x, y - other.y) - other.radius - gap);
      return radius >= least;
    });
    if (!hasRoom) continue;
    const circle = { x, y, radius, value, size, id: packing.nextId++, kids: [] };
    circles.push(circle);
    neighbours.add(circle);
  }
  return circles;
}

/** The inside of a circle; null when it has no room for others. */
function insideOf({ settings, area }: Packing, { frame, least, gap }: PackLevel, circle: PackedCircle) {
  const { x, y, radius } = circle;
  const scale = radius * frame.scale;
  const inner = 1 - gap / radius;
  const most = inner * settings.nestRatio;
  if (inner <= 0 || most < (1.4 * least) / radius) return null;
  const share = (Math.PI * scale ** 2) / area;
  const level: PackLevel = {
    frame: { x: frame.x + x * frame.scale, y: frame.y + y * frame.scale, scale },
    container: roundContainer(0, 0, inner),
    least: least / radius,
    most,
    gap: gap / radius,
    maxCount: MOST_KIDS,
    attempts: Math.min(MOST_KID_ATTEMPTS, Math.round(settings.attempts * share * 4 + 80)),
    spawns: Math.ceil(settings.pSpawn * share * 4) + 3,
  };
  return level;
}

/** Packs a level, and the circles themselves down to the depth that is set. */
export function packNested(packing: Packing, level: PackLevel): PackedCircle[] {
  const circles = packCircles(packing, level);
  let total = circles.length;
  const fill = (parents: PackedCircle[], around: PackLevel, depth: number) => {
    if (depth >= packing.settings.depth) return;
    for (const parent of parents) {
      if (total > MOST_CIRCLES) return;
      const inside = insideOf(packing, around, parent);
      if (!inside) continue;
      parent.kids = packCircles(packing, inside);
      total += parent.kids.length;
      fill(parent.kids, inside, depth + 1);
    }
  };
  fill(circles, level, 0);
  return circles;
}

/** Leads a packing on to the next picture: circles grow and shrink, make room for each other, go and come. */
export function updatePackedCircles(
  packing: Packing,
  before: readonly PackedCircle[],
  level: PackLevel,
  depth = 0,
): PackedCircle[] {
  const { settings } = packing;
  for (const circle of before) {
    circle.value = signalAt(packing, level, circle.x, circle.y);
    const wanted = circle.value < settings.cut ? 0 : wantedRadius(packing, level, circle.value, circle.size);
    circle.radius = Math.max(0, circle.radius + (wanted - circle.radius) * settings.pEase);
  }
  if (settings.pDrift > 0) for (let pass = 0; pass < 2; pass++) pushApart(packing, before, level);
  fitIn(before, level);
  const circles = before.filter(({ radius }) => radius > 0.15 * level.least);
  spawn(packing, circles, level);
  for (const circle of circles) {
    const inside = depth < settings.depth ? insideOf(packing, level, circle) : null;
    circle.kids = inside ? updatePackedCircles(packing, circle.kids, inside, depth + 1) : [];
  }
  return circles;
}

function pushApart({ random, settings }: Packing, circles: readonly PackedCircle[], level: PackLevel): void {
  const { gap, container } = level;
  const neighbours = neighboursOf(level, circles);
  const order = new Map(circles.map((circle, index) => [circle, index]));
  for (const [index, circle] of circles.entries()) {
    neighbours.every(circle.x, circle.y, (other) => {
      if (order.get(other)! <= index) return true;
      let [awayX, awayY] = [circle.x - other.x, circle.y - other.y];
      let distance = Math.hypot(awayX, awayY);
      const overlap = circle.radius + other.radius + gap - distance;
      if (overlap <= 0) return true;
      if (distance < 1e-6) {
        [awayX, awayY] = [random() - 0.5, random() - 0.5];
        distance = Math.hypot(awayX, awayY) || 1;
      }
      const push = (overlap * 0.5 * settings.pDrift) / distance;
      circle.x += awayX * push;
      circle.y += awayY * push;
      other.x -= awayX * push;
      other.y -= awayY * push;
      return true;
    });
  }
  for (const circle of circles) container.keep(circle, gap / 2);
}

/** Shrinks what still overlaps. */
function fitIn(circles: readonly PackedCircle[], level: PackLevel): void {
  const neighbours = neighboursOf(level, circles);
  for (const circle of circles) {
    const { x, y } = circle;
    let radius = Math.min(circle.radius, level.container.containerClearance(x, y) - level.gap / 2);
    neighbours.every(x, y, (other) => {
      if (other === circle) return true;
      radius = Math.min(radius, Math.hypot(x - other.x, y - other.y) - other.radius - level.gap);
      return true;
    });
    circle.radius = Math.max(0, radius);
  }
}

/** Adds small circles where there is room. They grow in the frames that follow. */
function spawn(packing: Packing, circles: PackedCircle[], level: PackLevel): void {
  const { random, settings } = packing;
  const { container, least, gap, maxCount } = level;
  const neighbours = neighboursOf(level, circles);
  for (let trial = 0; trial < level.spawns && circles.length < maxCount; trial++) {
    const [x, y] = container.randomPointInContainer(random);
    const size = random() * random();
    const value = signalAt(packing, level, x, y);
    if (value < settings.cut || container.containerClearance(x, y) - gap / 2 < least) continue;
    const hasRoom = neighbours.every(
      x,
      y,
      (other) => Math.hypot(x - other.x, y - other.y) - other.radius - gap >= least,
    );
    if (!hasRoom) continue;
    const circle = { x, y, radius: 0.4 * least, value, size, id: packing.nextId++, kids: [] };
    circles.push(circle);
    neighbours.add(circle);
  }
}

/** All circles in pixels of the layer, each followed by those within it. */
export function* flattenPackedCircles(
  circles: readonly PackedCircle[],
  { x, y, scale }: PackLevel["frame"] = { x: 0, y: 0, scale: 1 },
): Generator<PackedCircle> {
  for (const circle of circles) {
    const placed = {
      ...circle,
      x: x + circle.x * scale,
      y: y + circle.y * scale,
      radius: circle.radius * scale,
    };
    yield placed;
    yield* flattenPackedCircles(circle.kids, { x: placed.x, y: placed.y, scale: placed.radius });
  }
}
