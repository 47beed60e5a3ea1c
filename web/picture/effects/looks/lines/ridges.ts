import type { Pen, Stage } from "./pen";

/** Rows that rise with the signal; each hides what lies behind it. */
export function drawRidges({ params, field, unit, width, height }: Stage, pen: Pen): void {
  const rise = params.lAmp * unit;
  // Rows from below the layer rise into it.
  for (let row = pen.spacing; row < height + rise; row += pen.spacing) {
    const places: number[] = [];
    let sum = 0;
    for (let x = 0; x <= width + pen.step; x += pen.step) {
      const at = Math.min(x, width);
      const signal = field.between(at, Math.min(height - 1, row));
      const value = signal < params.lCut ? 0 : signal;
      places.push(at, row - value * rise);
      sum += value;
    }
    const mean = sum / (places.length / 2);
    if (params.lOcclude) pen.fill([...places, width, height + 2, 0, height + 2], params.bg);
    pen.stroke(places, pen.colorAt(width / 2, row, mean), 0.6 + mean);
  }
}
