/*
 * Draws lines whose thickness or swing follows the signal, either side by side at an angle or as a
 * spiral. Both patterns walk their path step by step and hand each place to a run, which stores it
 * until the signal drops below the cutoff or the path ends, and then draws what it holds as one
 * shape. A path must be closed with `end`, or its last places would be lost or joined to the next
 * line.
 */
import type { Pen, Stage } from "./pen";

const VALUES = 6;

/** Collects places along a path and draws them as one line whose width or swing is that of the signal. */
function createRun({ params, field, unit, width, height }: Stage, pen: Pen) {
  /** For each place: x, y, the signal, how far along the path it lies, and the direction across the path. */
  let run: number[] = [];
  const half = (pen.spacing * params.lMaxW) / 2;
  const wavelength = Math.max(2, params.lFreq * unit);
  const margin = pen.spacing;

  function end(): void {
    const count = run.length / VALUES;
    if (count >= 2) {
      let sum = 0;
      for (let at = 2; at < run.length; at += VALUES) sum += run[at];
      const middle = VALUES * Math.floor(count / 2);
      const color = pen.colorAt(run[middle], run[middle + 1], sum / count);
      if (params.lMod === "Squiggle") drawSwinging(color);
      else drawSwelling(color);
    }
    run = [];
  }

  function drawSwinging(color: string): void {
    const places: number[] = [];
    for (let at = 0; at < run.length; at += VALUES) {
      const swing = Math.sin((run[at + 3] * 2 * Math.PI) / wavelength) * half * run[at + 2];
      places.push(run[at] + run[at + 4] * swing, run[at + 1] + run[at + 5] * swing);
    }
    pen.stroke(places, color, 1);
  }

  function drawSwelling(color: string): void {
    const [there, back]: number[][] = [[], []];
    for (let at = 0; at < run.length; at += VALUES) {
      const reach = Math.max(0.5 * pen.line, half * run[at + 2]);
      there.push(run[at] + run[at + 4] * reach, run[at + 1] + run[at + 5] * reach);
      // The second side is walked from the end, so that both sides form one closed outline: of
      // three places, 18 numbers long, at = 0 takes the place at 12.
      const mirrored = run.length - VALUES - at;
      const other = Math.max(0.5 * pen.line, half * run[mirrored + 2]);
      back.push(run[mirrored] - run[mirrored + 4] * other, run[mirrored + 1] - run[mirrored + 5] * other);
    }
    pen.fill([...there, ...back], color);
  }

  return {
    end,
    /** Adds a place; one outside the layer, or without signal, ends the line. */
    add(x: number, y: number, along: number, acrossX: number, acrossY: number): void {
      // The margin keeps places whose centre is just outside but whose width may reach in. The -1
      // for those further off is below any cutoff from 0 up, so they end the line.
      const isNear = x >= -margin && x <= width + margin && y >= -margin && y <= height + margin;
      const value = isNear ? field.between(x, y) : -1;
      if (value < params.lCut) end();
      else run.push(x, y, value, along, acrossX, acrossY);
    },
  };
}

/** Parallel lines, as cut into copper. */
export function drawEngraving(stage: Stage, pen: Pen): void {
  const { params, width, height } = stage;
  const run = createRun(stage, pen);
  const angle = (params.lAngle * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  // Half the diagonal and a little more, so the lines cover the corners at whatever angle they
  // lie.
  const reach = Math.hypot(width, height) / 2 + pen.spacing;
  const wave = params.lWave * pen.spacing;
  for (let offset = -reach; offset <= reach; offset += pen.spacing) {
    for (let along = -reach; along <= reach; along += pen.step) {
      const across = offset + Math.sin(along / (5 * pen.spacing)) * wave;
      run.add(
        width / 2 + along * cos - across * sin,
        height / 2 + along * sin + across * cos,
        along,
        -sin,
        cos,
      );
    }
    run.end();
  }
}

const MOST_STEPS = 400_000;

/** One line from the middle outwards. */
export function drawSpiral(stage: Stage, pen: Pen): void {
  const { width, height } = stage;
  const run = createRun(stage, pen);
  const reach = Math.hypot(width, height) / 2 + pen.spacing;
  for (let steps = 0, angle = 0, along = 0; steps < MOST_STEPS; steps++, along += pen.step) {
    const radius = (pen.spacing * angle) / (2 * Math.PI);
    if (radius > reach) break;
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
    run.add(width / 2 + radius * cos, height / 2 + radius * sin, along, cos, sin);
    // Advances by about one step of arc: at radius 100 and step 2 that is 0.02 radians. Near the
    // middle the divisor stays at two steps, which avoids dividing by zero and limits a turn to
    // half a radian.
    angle += pen.step / Math.max(radius, 2 * pen.step);
  }
  run.end();
}
