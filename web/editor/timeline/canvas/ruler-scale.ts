/** Pixels between labels, as near as the intervals allow. */
export const LABEL_SPACING = 160;

/** Of the figures in times, in pixels. */
export const DIGIT_WIDTH = 6;

/** Labels every `frames` frames, cut into `parts` by ticks. */
interface RulerInterval {
  frames: number;
  parts: number;
}

const SECONDS: [seconds: number, parts: number][] = [
  [1, 5],
  [2, 4],
  [5, 5],
  [10, 10],
  [15, 3],
  [30, 6],
  [60, 6],
  [120, 4],
  [300, 5],
  [600, 10],
  [900, 3],
  [1800, 6],
  [3600, 6],
];

/** The interval whose labels stand nearest to their best distance. */
export function rulerInterval(frameRate: number, resolution: number): RulerInterval {
  const below = [1, 2, 5, 10, 15].filter((frames) => frames * 2 <= frameRate);
  const intervals: RulerInterval[] = [
    ...below.map((frames) => ({ frames, parts: frames })),
    ...SECONDS.map(([seconds, parts]) => ({ frames: Math.round(seconds * frameRate), parts })),
  ];
  const distance = ({ frames }: RulerInterval) => Math.abs(frames * resolution - LABEL_SPACING);
  return intervals.reduce((best, next) => (distance(next) < distance(best) ? next : best));
}

/** 45f within a second, else minutes and seconds. */
export function formatRulerLabel(frame: number, frameRate: number): string {
  if (frame === 0) return "0";
  if (frame % frameRate) return `${frame}f`;
  const seconds = Math.round(frame / frameRate);
  return [Math.floor(seconds / 60), seconds % 60].map((part) => String(part).padStart(2, "0")).join(":");
}
