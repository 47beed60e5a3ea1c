/*
 * Samples a slab's surface function on a grid and writes the result as triangles: a top, a bottom
 * and, unless the slab's edge is "none", a rounded rim that joins them. The rows are chosen first,
 * then every grid vertex is pushed half the thickness along its normal to either side. The rim
 * comes last because it reads the finished top positions and normals. When the earlier buffers
 * have the same kind, their arrays are overwritten in place and their indices stay as they are.
 */
import type { Point } from "./sheet";
import { normalAt, type PaperSlab } from "./slabs";

/** The corners of triangles, with what the paper's material must know at each. */
export interface PaperVertices {
  position: Float32Array;
  normal: Float32Array;
  /** Of the picture. */
  uv: Float32Array;
  /** The place on the flat sheet and in its thickness, in metres. */
  paper: Float32Array;
  /** Metres to the nearest open edge. */
  edge: Float32Array;
  /**
   * Depends on the vertex counts alone, so it is written once, when the buffers are made.
   */
  index: Uint32Array;
}

export interface PaperBuffers {
  /** Meshes of the same kind have the same triangles. */
  kind: string;
  top: PaperVertices;
  bottom: PaperVertices;
  /**
   * Null for a slab whose edge is "none".
   */
  rim: PaperVertices | null;
}

/**
 * How far, in metres, meshRim steps past the border of the flat sheet to see which way it would go
 * on. A surface function must therefore answer for places slightly outside its sheet.
 */
const STEP = 0.00002;

const createVertices = (count: number, triangles: number): PaperVertices => ({
  position: new Float32Array(3 * count),
  normal: new Float32Array(3 * count),
  uv: new Float32Array(2 * count),
  paper: new Float32Array(3 * count),
  edge: new Float32Array(count),
  index: new Uint32Array(3 * triangles),
});

/** Sheets bend in every frame of a film: lists would take longer to make than to write. */
function put(
  { uv, paper }: PaperVertices,
  at: number,
  f: number,
  g: number,
  x: number,
  y: number,
  z: number,
) {
  uv[2 * at] = f;
  uv[2 * at + 1] = g;
  paper[3 * at] = x;
  paper[3 * at + 1] = y;
  paper[3 * at + 2] = z;
}

/** Where the rows of a mesh lie: closer together in its corners and its fold. */
function rowsOf({ right, left, height, corner, cornerSteps, rows, crease }: PaperSlab) {
  const edge = height / 2;
  // The cap of 0.49 of the shorter side keeps opposite corners from meeting, so a straight part is
  // left between them.
  const radius = Math.min(corner, 0.49 * Math.min(right - left, height));
  const places: number[] = [];
  // Cosine steps crowd the rows towards the border, where the outline of a round corner turns in
  // fastest. With four steps the insets are 0, 0.08, 0.29, 0.62 and 1 times the radius. Step 0 is
  // the border itself.
  for (let step = 0; step <= cornerSteps; step++) {
    const inset = radius * (1 - Math.cos(((step / cornerSteps) * Math.PI) / 2));
    places.push(inset - edge, edge - inset);
  }
  const straight = edge - radius;
  // Starts at 1 and stops before the end, since the corner steps have already placed both ends of
  // the straight part.
  for (let row = 1; row < rows; row++) places.push(-straight + (row / rows) * 2 * straight);
  if (crease) {
    for (let row = 0; row <= crease.rows; row++) {
      const place = crease.from + (row / crease.rows) * (crease.to - crease.from);
      // A crease near the border loses the rows that would fall off the sheet, which changes the
      // row count and with it the kind.
      if (Math.abs(place) < edge) places.push(place);
    }
  }
  places.sort((a, b) => a - b);
  // Rows nearer than 1e-7 m to the one before are dropped, as they would make triangles without
  // area. With a corner of 0 the corner steps all fall on the border and leave one row there.
  return { radius, places: places.filter((place, at) => !at || place - places[at - 1] >= 1e-7) };
}

/** The outline of a sheet's edge from its top to its bottom: how far out, how far up, and where it looks. */
function rimProfile({ thickness, corner, edgeRows }: PaperSlab) {
  // The rounding stays below half the thickness, so the straight side never turns negative. A leaf
  // 0.08 mm thick with a corner of 0.4 mm gets 0.48 * 0.08 = 0.0384 mm; thicker stock stops at
  // 0.065 mm.
  const radius = Math.max(1e-7, Math.min(0.48 * thickness, 0.000065, 0.4 * Math.max(corner, 1e-6)));
  const side = thickness / 2 - radius;
  // One step means no points between the two bends, 14 in all; 24 steps add 23 and make 37.
  const steps = edgeRows ?? (thickness > 0.0005 ? 24 : 1);
  const round = (step: number) => ((step / 6) * Math.PI) / 2;
  const profile: { out: number; up: number; looksOut: number; looksUp: number }[] = [];
  // The first point has no reach outwards and lies half the thickness up, exactly on the top's
  // border vertex, so no gap opens between the two. The last point meets the bottom likewise.
  for (let step = 0; step <= 6; step++) {
    const [sin, cos] = [Math.sin(round(step)), Math.cos(round(step))];
    profile.push({ out: radius * sin, up: side + radius * cos, looksOut: sin, looksUp: cos });
  }
  for (let step = 1; step < steps; step++) {
    profile.push({ out: radius, up: side * (1 - (2 * step) / steps), looksOut: 1, looksUp: 0 });
  }
  for (let step = 0; step <= 6; step++) {
    const [sin, cos] = [Math.sin(round(step)), Math.cos(round(step))];
    profile.push({ out: radius * cos, up: -side - radius * sin, looksOut: cos, looksUp: -sin });
  }
  return profile;
}

/** Builds the solid of a sheet; buffers of the same kind are written anew instead of made. */
export function meshPaperSlab(slab: PaperSlab, before: PaperBuffers | null): PaperBuffers {
  const { left, right, height, thickness, columns, surface, isBound } = slab;
  const { radius, places } = rowsOf(slab);
  const profile = slab.edge === "none" ? null : rimProfile(slab);
  const across = columns + 1;
  const count = across * places.length;
  // Must equal the length of what outlineOf returns: 2 columns and 3 rows give 2 * (2 + 2) = 8.
  const around = 2 * (columns + places.length - 1);
  // Holds the three counts that the array lengths and indices follow from. Anything new that
  // changes a length must go in here too, or old buffers would be reused at the wrong size.
  const kind = [columns, places.length, profile?.length ?? 0].join("|");
  const isKnown = before?.kind === kind;
  const made: PaperBuffers = isKnown
    ? before
    : {
        kind,
        top: createVertices(count, 2 * columns * (places.length - 1)),
        bottom: createVertices(count, 2 * columns * (places.length - 1)),
        rim: profile ? createVertices(around * profile.length, 2 * around * (profile.length - 1)) : null,
      };
  const { top, bottom, rim } = made;
  const [width, half] = [right - left, height / 2];
  // The u of a vertex can't be told from its column alone, since round corners shorten their rows;
  // meshRim looks it up here.
  const us = new Float64Array(count);

  for (const [row, v] of places.entries()) {
    const into = Math.abs(v) - (half - radius);
    // How far a round corner pulls the row in. With a radius of 5 and a row 4 into the corner it
    // is 5 - sqrt(25 - 16) = 2. The inner maximum keeps a rounding error at the border from giving
    // NaN.
    const inset = into > 0 ? radius - Math.sqrt(Math.max(0, radius * radius - into * into)) : 0;
    // A bound sheet stays straight on its left, where it meets the spine, and is rounded on the
    // right alone.
    const from = left + (isBound ? 0 : inset);
    for (let column = 0; column < across; column++) {
      const at = row * across + column;
      const u = from + (column / columns) * (right - inset - from);
      us[at] = u;
      const point = surface(u, v);
      const normal = normalAt(surface, u, v, point);
      const [f, g] = [(u - left) / width, (v + half) / height];
      // The bound side is no open edge: 1 metre stands in for its distance, so that the other
      // sides decide.
      const open = Math.min(isBound ? 1 : u - left, right - u, half - v, v + half);
      for (const [side, vertices] of [
        [1, top],
        [-1, bottom],
      ] as const) {
        const up = (side * thickness) / 2;
        for (let axis = 0; axis < 3; axis++) {
          vertices.position[3 * at + axis] = point[axis] + normal[axis] * up;
          vertices.normal[3 * at + axis] = side * normal[axis];
        }
        // The bottom is seen from behind, so its picture runs the other way across.
        put(vertices, at, side > 0 ? f : 1 - f, g, u - left, v + half, up);
        vertices.edge[at] = Math.max(0, open);
      }
    }
  }
  if (!isKnown) indexFaces(made, columns, places.length);
  // Has to follow the loop above, which fills the top that the rim starts from.
  if (rim && profile) {
    meshRim(slab, { rim, top, us, places, outline: outlineOf(columns, places.length), profile });
    if (!isKnown) indexRim(rim, around, profile.length);
  }
  return made;
}

/**
 * The bottom takes the same corners in the opposite order, so that its triangles face away from
 * the top. With 2 columns the first square has a, b, c, d = 0, 1, 4, 3.
 */
function indexFaces({ top, bottom }: PaperBuffers, columns: number, rows: number): void {
  let to = 0;
  for (let row = 0; row < rows - 1; row++) {
    for (let column = 0; column < columns; column++, to += 6) {
      const a = row * (columns + 1) + column;
      const [b, c, d] = [a + 1, a + columns + 2, a + columns + 1];
      top.index.set([a, b, c, a, c, d], to);
      bottom.index.set([a, c, b, a, d, c], to);
    }
  }
}

/** The vertices of a grid's border, once around. */
function outlineOf(columns: number, rows: number): number[] {
  // Every loop stops short of the corner that the next one begins with, so no vertex comes twice.
  // For 2 columns and 3 rows the walk is 0, 1, 2, 5, 8, 7, 6, 3. This direction matters: meshRim
  // finds the outside on its right.
  const across = columns + 1;
  const outline: number[] = [];
  for (let column = 0; column < columns; column++) outline.push(column);
  for (let row = 0; row < rows - 1; row++) outline.push(row * across + columns);
  for (let column = columns; column > 0; column--) outline.push((rows - 1) * across + column);
  for (let row = rows - 1; row > 0; row--) outline.push(row * across);
  return outline;
}

/**
 * The top must be filled before this is handed to meshRim.
 */
interface Rim {
  rim: PaperVertices;
  top: PaperVertices;
  /** Across the flat sheet, by vertex. */
  us: Float64Array;
  places: readonly number[];
  outline: readonly number[];
  profile: ReturnType<typeof rimProfile>;
}

function meshRim(slab: PaperSlab, { rim, top, us, places, outline, profile }: Rim): void {
  const { left, height, right, thickness, surface, columns, isBound } = slab;
  const flat = (at: number) => [us[at], places[Math.floor(at / (columns + 1))]] as const;
  let walked = 0;
  for (const [step, at] of outline.entries()) {
    const [u, v] = flat(at);
    const before = flat(outline[(step + outline.length - 1) % outline.length]);
    const after = flat(outline[(step + 1) % outline.length]);
    // The direction of the border, taken from both neighbours so that corners get a mean of their
    // two sides.
    const [du, dv] = [after[0] - before[0], after[1] - before[1]];
    const pace = Math.hypot(du, dv) || 1;
    const normal = [0, 1, 2].map((axis) => top.normal[3 * at + axis]);
    // Undoes the half thickness that meshPaperSlab added, which gives the middle of the sheet
    // again.
    const point = [0, 1, 2].map((axis) => top.position[3 * at + axis] - (normal[axis] * thickness) / 2);
    // Turns the direction a quarter to the right: along the first row du is positive, so the step
    // goes to a smaller v, off the sheet. Asking the surface there makes the rim follow a bent
    // sheet.
    const ahead: Point = surface(u + (STEP * dv) / pace, v - (STEP * du) / pace);
    const out = [0, 1, 2].map((axis) => ahead[axis] - point[axis]);
    const reach = Math.hypot(...out) || 1;
    const isAtBinding = isBound && u - left < 1e-9;
    for (let index = 0; index < profile.length; index++) {
      const { out: away, up, looksOut, looksUp } = profile[index];
      const to = step * profile.length + index;
      for (let axis = 0; axis < 3; axis++) {
        const outward = out[axis] / reach;
        rim.position[3 * to + axis] = point[axis] + outward * away + normal[axis] * up;
        rim.normal[3 * to + axis] = outward * looksOut + normal[axis] * looksUp;
      }
      const around = walked / (2 * (right - left + height));
      put(rim, to, around, index / (profile.length - 1), u - left, v + height / 2, up);
      // At the binding 1 metre again stands for "no open edge"; elsewhere the rim is the edge
      // itself.
      rim.edge[to] = isAtBinding ? 1 : 0;
    }
    walked += Math.hypot(after[0] - u, after[1] - v);
  }
}

function indexRim(rim: PaperVertices, around: number, across: number): void {
  let to = 0;
  for (let step = 0; step < around; step++) {
    // The last step joins the first again and closes the ring.
    const next = (step + 1) % around;
    for (let index = 0; index < across - 1; index++, to += 6) {
      const [a, b] = [step * across + index, next * across + index];
      rim.index.set([a, a + 1, b, b, a + 1, b + 1], to);
    }
  }
}
