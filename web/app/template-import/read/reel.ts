/** When the shots of a reel show, and where their films begin. */

/** No shot is shorter, and shots that lie no further apart follow each other. */
export const TINY_SEC = 0.001;

interface Placed {
  startSec: number;
  durationSec: number;
}

const lengthOf = ({ durationSec }: Pick<Placed, "durationSec">) => Math.max(TINY_SEC, durationSec);
export const endOfShot = (shot: Placed) => shot.startSec + lengthOf(shot);

/** The shots by their beginnings. One that has none begins when the one listed before it ends. */
export function placeShots<Shot extends { startSec: number | null; durationSec: number }>(
  shots: readonly Shot[],
): (Shot & Placed)[] {
  const placed: (Shot & Placed)[] = [];
  for (const shot of shots) {
    const before = placed.at(-1);
    const startSec = Math.max(0, shot.startSec ?? (before ? endOfShot(before) : 0));
    placed.push({ ...shot, startSec });
  }
  return placed.sort((a, b) => a.startSec - b.startSec);
}

/** How long a reel is: as its composition says, and at least until its last shot has ended. */
export const mockupReelLength = (shots: readonly Placed[], compSec: number): number =>
  Math.max(compSec, ...shots.map(endOfShot));

/**
 * How far into its film each shot's screen begins: a film plays on through shots that show it one after another on the
 * same device.
 */
export function reelScreenOffsets(
  shots: readonly (Placed & { device?: string; screenKey: string | null; screenFromStart: boolean })[],
): number[] {
  const offsets: number[] = [];
  for (const [index, shot] of shots.entries()) {
    const before = shots[index - 1];
    const goesOn =
      before !== undefined &&
      !shot.screenFromStart &&
      shot.screenKey !== null &&
      shot.screenKey === before.screenKey &&
      (shot.device ?? "") === (before.device ?? "") &&
      Math.abs(endOfShot(before) - shot.startSec) <= TINY_SEC;
    offsets.push(goesOn ? offsets[index - 1]! + lengthOf(before) : 0);
  }
  return offsets;
}

/** In frames. */
export interface ReelWindow {
  startFrames: number;
  /** How long the device shows. */
  shownFrames: number;
  /** How long what lies behind it shows: until the next shot. */
  holdFrames: number;
}

export function reelShotWindows(
  shots: readonly Placed[],
  compSec: number,
  fps: number,
): { frames: number; windows: ReelWindow[] } {
  const frames = Math.max(1, Math.round(mockupReelLength(shots, compSec) * fps));
  const starts = shots.map(({ startSec }) => Math.round(startSec * fps));
  const windows = shots.map((shot, index): ReelWindow => {
    const start = starts[index]!;
    const end = Math.round(endOfShot(shot) * fps);
    // Where no shot follows at once, its last picture stays a frame longer.
    const isLast = end < frames && !starts.some((other, at) => at !== index && other === end);
    const next = Math.min(frames, ...starts.filter((other) => other > start));
    return {
      startFrames: start,
      shownFrames: Math.max(1, end - start + (isLast ? 1 : 0)),
      holdFrames: Math.max(1, next - start),
    };
  });
  return { frames, windows };
}
