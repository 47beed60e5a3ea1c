import { type EditorWorld, notePictureChange } from "@engine/world/core";
import { type Accessor, createSignal, untrack } from "solid-js";

/** How finely the realtime canvas draws. Both values follow the zoom, but only once it has settled. */

const SETTLE_INTERVAL_MS = 100;
const SETTLED_AFTER_MS = 150;
const LARGEST_SUPERSAMPLING = 3;

interface MeasureCamera {
  camera: { a: number; b: number };
  resolution: number;
}

interface Cell {
  world: WeakRef<EditorWorld>;
  measure: (world: EditorWorld) => number;
  current: Accessor<number>;
  setCurrent: (value: number) => void;
  pending: number;
  pendingSince: number;
}

const measureCameras = new WeakMap<EditorWorld, MeasureCamera>();
const factorCells = new WeakMap<EditorWorld, Cell>();
const scaleCells = new WeakMap<EditorWorld, Cell>();
let cells: Cell[] = [];
let timer: ReturnType<typeof setInterval> | undefined;

const cameraScale = (world: EditorWorld) => Math.hypot(world.camera.a, world.camera.b) || 1;
const resolutionOf = (world: EditorWorld) => world.resolution || 1;

export function measureSupersampleFactor(world: EditorWorld): number {
  const scale = cameraScale(world);
  if (scale <= 1.02) return 1;
  return Math.max(1, Math.ceil(Math.min(scale * resolutionOf(world), LARGEST_SUPERSAMPLING) - 1e-6));
}

export function measureRenderScale(world: EditorWorld): number {
  const eighths = Math.ceil(8 * cameraScale(world) * resolutionOf(world) - 1e-6);
  return Math.min(1, Math.max(0.25, eighths / 8));
}

function settleCells(): void {
  const now = performance.now();
  cells = cells.filter((cell) => {
    const world = cell.world.deref();
    if (!world) return false;
    const measured = cell.measure(world);
    if (measured !== cell.pending) {
      cell.pending = measured;
      cell.pendingSince = now;
    } else if (now - cell.pendingSince >= SETTLED_AFTER_MS && measured !== untrack(cell.current)) {
      cell.setCurrent(measured);
      notePictureChange();
    }
    return true;
  });
  if (cells.length === 0) {
    clearInterval(timer);
    timer = undefined;
  }
}

function settledValue(
  world: EditorWorld,
  known: WeakMap<EditorWorld, Cell>,
  measure: Cell["measure"],
  initial: number,
): number {
  let cell = known.get(world);
  if (!cell) {
    const [current, setCurrent] = createSignal(initial);
    cell = {
      world: new WeakRef(world),
      measure,
      current,
      setCurrent,
      pending: initial,
      pendingSince: performance.now(),
    };
    known.set(world, cell);
    cells.push(cell);
    if (timer === undefined) {
      timer = setInterval(settleCells, SETTLE_INTERVAL_MS);
      // In a page this is a plain number; elsewhere an idle timer must not hold the process.
      if (typeof timer === "object") timer.unref?.();
    }
  }
  return cell.current();
}

const isDrawnForScreen = (world: EditorWorld) => world.mode === "realtime" && typeof document !== "undefined";

/** Pixels drawn per canvas pixel and axis (1 to 3) by sources that can be drawn finer. */
export const supersampleFactor = (world: EditorWorld): number =>
  isDrawnForScreen(world) ? settledValue(world, factorCells, measureSupersampleFactor, 1) : 1;

/** The part of its full resolution (0.25 to 1, in eighths) that a source needs at this zoom. */
export const renderScale = (world: EditorWorld): number =>
  isDrawnForScreen(world)
    ? settledValue(world, scaleCells, measureRenderScale, measureRenderScale(world))
    : 1;

/** Device pixels per world unit, now; offline passes may stand another camera in. */
export function measuredZoom(world: EditorWorld): number {
  const override = measureCameras.get(world);
  const camera = override?.camera ?? world.camera;
  return Math.hypot(camera.a, camera.b) * (override?.resolution || resolutionOf(world));
}

export function overrideMeasureCamera(
  world: EditorWorld,
  camera: MeasureCamera["camera"],
  resolution: number,
): () => void {
  const override = { camera, resolution };
  measureCameras.set(world, override);
  return () => {
    if (measureCameras.get(world) === override) measureCameras.delete(world);
  };
}
