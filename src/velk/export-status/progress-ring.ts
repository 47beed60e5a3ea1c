export const RING_PX = 36;
/** The ring is drawn anew at each of these steps. */
export const RING_STEPS = 48;

const CENTER = RING_PX / 2;
const OUTER = 14.5;
const INNER = 10.5;
const TRACK_ALPHA = 0.3;
const SAMPLES = 4;

/** A ring that is solid clockwise from the top up to `fraction`: black pixels with alpha, 4 bytes each. */
export function ringBitmap(fraction: number): Uint8Array {
  const filled = Number.isFinite(fraction) ? Math.min(Math.max(fraction, 0), 1) : 0;
  const bitmap = new Uint8Array(RING_PX * RING_PX * 4);
  for (let y = 0; y < RING_PX; y++) {
    for (let x = 0; x < RING_PX; x++) {
      let sum = 0;
      for (let sample = 0; sample < SAMPLES * SAMPLES; sample++) {
        const dx = x + ((sample % SAMPLES) + 0.5) / SAMPLES - CENTER;
        const dy = y + (Math.floor(sample / SAMPLES) + 0.5) / SAMPLES - CENTER;
        const distance = Math.hypot(dx, dy);
        if (distance < INNER || distance > OUTER) continue;
        const turn = (Math.atan2(dx, -dy) / (2 * Math.PI) + 1) % 1;
        sum += turn <= filled ? 1 : TRACK_ALPHA;
      }
      bitmap[(y * RING_PX + x) * 4 + 3] = Math.round((sum / SAMPLES ** 2) * 255);
    }
  }
  return bitmap;
}
