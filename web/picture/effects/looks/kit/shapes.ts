/**
 * Builds figures around the origin at a radius of about 1, so that a caller can place, turn and
 * size them with a transform alone. Each outline is a function that runs when its figure is first
 * asked for; the path then stays in a map shared by all callers, so nobody may add to a path they
 * were given.
 */
type Point = readonly [x: number, y: number];

/**
 * Straight up, as y grows downward on a canvas.
 */
const TOP = -Math.PI / 2;

/** Corners around the origin, whose distances repeat. */
function corners(count: number, start: number, ...radii: number[]): Point[] {
  return Array.from({ length: count }, (_, corner) => {
    const angle = start + (corner / count) * 2 * Math.PI;
    // The radii take turns: ten corners at 1 and 0.45 make a star with five points. The count
    // should be a multiple of the number of radii, or the turns break where the figure closes.
    const radius = radii[corner % radii.length];
    return [radius * Math.cos(angle), radius * Math.sin(angle)];
  });
}

function polygon(points: readonly Point[]): Path2D {
  const path = new Path2D();
  // On an empty path the first `lineTo` only sets the starting point.
  for (const [x, y] of points) path.lineTo(x, y);
  path.closePath();
  return path;
}

function circles(...radii: number[]): Path2D {
  const path = new Path2D();
  for (const radius of radii) {
    // Without this move a line would join each circle to the one before.
    path.moveTo(radius, 0);
    path.arc(0, 0, radius, 0, 2 * Math.PI);
  }
  return path;
}

function rounded(half: number, corner: number): Path2D {
  const path = new Path2D();
  path.roundRect(-half, -half, 2 * half, 2 * half, corner);
  return path;
}

const ARM = 0.3;
/**
 * The outer corners of an arm lie 1.044 from the middle; scaled they lie at 0.97, inside the
 * circle of radius 1.
 */
const PLUS_SCALE = 0.93;
/**
 * Three corners of the upper arm. The fourth is the first corner of the next quarter turn, so
 * twelve points close the figure.
 */
const QUARTER: readonly Point[] = [
  [ARM, -ARM],
  [ARM, -1],
  [-ARM, -1],
];

/** Four arms, turned by an angle. */
function plus(turned: number): Path2D {
  const points = [0, 1, 2, 3].flatMap((quarter) => {
    const angle = turned - (quarter * Math.PI) / 2;
    const [cos, sin] = [Math.cos(angle) * PLUS_SCALE, Math.sin(angle) * PLUS_SCALE];
    return QUARTER.map(([x, y]): Point => [x * cos - y * sin, x * sin + y * cos]);
  });
  return polygon(points);
}

/** Figures of radius 1 around the origin, in the order in which they are offered. */
const OUTLINES: Readonly<Record<string, () => Path2D>> = {
  Circle: () => circles(1),
  Ring: () => circles(1, 0.56),
  Square: () => polygon(corners(4, Math.PI / 4, 1)),
  "Rounded square": () => rounded(0.74, 0.27),
  Diamond: () => polygon(corners(4, TOP, 1)),
  Triangle: () => polygon(corners(3, TOP, 1)),
  Hexagon: () => polygon(corners(6, 0, 1)),
  Star: () => polygon(corners(10, TOP, 1, 0.45)),
  Plus: () => plus(0),
  Cross: () => plus(Math.PI / 4),
  Bar: () => new Path2D("M-1 -0.2H1V0.2H-1Z"),
  Leaf: () => new Path2D("M-1 0Q0 -1.1 1 0Q0 1.1 -1 0Z"),
  "Half disc": () => new Path2D("M-1 0.25A1 1 0 0 1 1 0.25Z"),
  Spark: () => polygon(corners(8, TOP, 1, 0.22)),
};

/** Not a figure but a character that is darker or lighter. */
export const GLYPH_RAMP = "Glyph ramp";
export const MARK_SHAPES = [...Object.keys(OUTLINES), GLYPH_RAMP];

const paths = new Map<string, Path2D>();

/** The path of a figure, made once. */
export function shapePath(shape: string): Path2D {
  // Only names in `OUTLINES` work here; the glyph ramp has no outline, and asking for it throws.
  let path = paths.get(shape);
  if (!path) paths.set(shape, (path = OUTLINES[shape]()));
  return path;
}
