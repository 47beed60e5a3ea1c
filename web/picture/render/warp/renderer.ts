import { notePictureChange } from "@document/world/core";
import type { Box } from "@ground/basics";

/**
 * Draws pictures as they are seen in space, which a 2D canvas can't. One renderer serves the page: it leaves its
 * result on a canvas of its own, which is copied before the next call. Without WebGL2 every call gives null.
 */

export interface WarpQuad {
  /** A part of the source, in its pixels. */
  sx: number;
  sy: number;
  sw: number;
  sh: number;
  /** From pixels of the source to those of the target, row by row. */
  m: readonly number[];
  alpha: number;
}

export interface WarpPolygon {
  /** Which of the sources it shows. */
  source: number;
  m: readonly number[];
  alpha: number;
  /** Convex, in pixels of the source. */
  poly: readonly { u: number; v: number }[];
}

/** The part of a canvas from its top left corner that holds a picture. */
export interface WarpSource {
  canvas: OffscreenCanvas | HTMLCanvasElement;
  w: number;
  h: number;
}

const VERTEX = `#version 300 es
in vec3 a_pos;
in vec2 a_uv;
in float a_alpha;
uniform vec2 u_size;
out vec2 v_uv;
out float v_alpha;
void main() {
  v_uv = a_uv;
  v_alpha = a_alpha;
  gl_Position = vec4(a_pos.x * 2.0 / u_size.x - a_pos.z, a_pos.z - a_pos.y * 2.0 / u_size.y, 0.0, a_pos.z);
}`;
const FRAGMENT = `#version 300 es
precision highp float;
uniform sampler2D u_image;
in vec2 v_uv;
in float v_alpha;
out vec4 color;
void main() {
  color = texture(u_image, v_uv) * v_alpha;
}`;

const FLOATS_PER_VERTEX = 6;
const MAX_SIDE = 8192;
/** A canvas that is this many times too large for what is drawn is made smaller. */
const MAX_SPARE = 4;

interface WarpRenderer {
  canvas: OffscreenCanvas;
  gl: WebGL2RenderingContext;
  size: WebGLUniformLocation | null;
  textures: WebGLTexture[];
  maxSide: number;
  anisotropy: { name: number; amount: number } | null;
}

function compile(gl: WebGL2RenderingContext, type: number, text: string): WebGLShader | null {
  const shader = gl.createShader(type);
  if (!shader) return null;
  gl.shaderSource(shader, text);
  gl.compileShader(shader);
  if (gl.getShaderParameter(shader, gl.COMPILE_STATUS)) return shader;
  console.error("[velk-3d] shader", gl.getShaderInfoLog(shader));
  gl.deleteShader(shader);
  return null;
}

function createWarpRenderer(): WarpRenderer | null {
  const canvas = new OffscreenCanvas(1, 1);
  const gl = canvas.getContext("webgl2", {
    alpha: true,
    premultipliedAlpha: true,
    antialias: false,
    depth: false,
    stencil: false,
    preserveDrawingBuffer: false,
  });
  if (!gl) return null;
  const vertex = compile(gl, gl.VERTEX_SHADER, VERTEX);
  const fragment = vertex && compile(gl, gl.FRAGMENT_SHADER, FRAGMENT);
  const program = fragment && gl.createProgram();
  const buffer = gl.createBuffer();
  if (!program || !buffer) return null;
  gl.attachShader(program, vertex);
  gl.attachShader(program, fragment);
  for (const [at, name] of ["a_pos", "a_uv", "a_alpha"].entries()) gl.bindAttribLocation(program, at, name);
  gl.linkProgram(program);
  if (!gl.getProgramParameter(program, gl.LINK_STATUS)) {
    console.error("[velk-3d] link", gl.getProgramInfoLog(program));
    return null;
  }
  // Nothing else ever uses this context, so all that stays the same is set once.
  gl.useProgram(program);
  gl.bindBuffer(gl.ARRAY_BUFFER, buffer);
  for (const [at, [size, offset]] of [
    [3, 0],
    [2, 12],
    [1, 20],
  ].entries()) {
    gl.enableVertexAttribArray(at);
    gl.vertexAttribPointer(at, size, gl.FLOAT, false, 4 * FLOATS_PER_VERTEX, offset);
  }
  gl.enable(gl.BLEND);
  gl.blendFunc(gl.ONE, gl.ONE_MINUS_SRC_ALPHA);
  gl.clearColor(0, 0, 0, 0);
  gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, true);
  const extension = gl.getExtension("EXT_texture_filter_anisotropic");
  const renderer: WarpRenderer = {
    canvas,
    gl,
    size: gl.getUniformLocation(program, "u_size"),
    textures: [],
    maxSide: Math.min(MAX_SIDE, gl.getParameter(gl.MAX_TEXTURE_SIZE) || 4096),
    anisotropy: extension && {
      name: extension.TEXTURE_MAX_ANISOTROPY_EXT,
      amount: Math.min(16, gl.getParameter(extension.MAX_TEXTURE_MAX_ANISOTROPY_EXT) ?? 1),
    },
  };
  canvas.addEventListener("webglcontextlost", () => {
    if (current === renderer) current = null;
  });
  return renderer;
}

let current: WarpRenderer | null = null;
/** After a reset of the graphics card, the browser may refuse the next context for a while. */
const RETRY_MS = 1000;
let hadOne = false;
let restsUntil = 0;

function getWarpRenderer(): WarpRenderer | null {
  if (current && !current.gl.isContextLost()) return current;
  current = null;
  if (performance.now() < restsUntil) return null;
  try {
    current = createWarpRenderer();
  } catch (error) {
    console.error("[velk-3d] no WebGL2", error);
  }
  if (current) hadOne = true;
  else {
    restsUntil = hadOne ? performance.now() + RETRY_MS : Number.POSITIVE_INFINITY;
    if (hadOne) setTimeout(notePictureChange, RETRY_MS + 1);
  }
  return current;
}

/** Whether what could be drawn before can't be drawn now. */
export const isWarpLost = (): boolean => hadOne && getWarpRenderer() === null;

/** The longest side of a picture that can be drawn; 0 where none can. */
export const maxWarpTextureSize = (): number => getWarpRenderer()?.maxSide ?? 0;

/** Clears the region and maps the target onto the canvas's upper left corner, from where it is copied. */
function prepareTarget({ canvas, gl, size }: WarpRenderer, width: number, height: number, region: Box) {
  const isWasteful = canvas.width * canvas.height > MAX_SPARE * Math.max(1 << 20, width * height);
  if (canvas.width < width || canvas.height < height || isWasteful) {
    canvas.width = isWasteful ? width : Math.max(width, canvas.width);
    canvas.height = isWasteful ? height : Math.max(height, canvas.height);
  }
  gl.viewport(0, canvas.height - height, width, height);
  gl.uniform2f(size, width, height);
  // Rows count from the bottom here.
  const [x, y] = [Math.floor(region.x), Math.floor(canvas.height - (region.y + region.height))];
  gl.enable(gl.SCISSOR_TEST);
  gl.scissor(x, y, Math.ceil(region.width) + 1, Math.ceil(region.height) + 1);
  gl.clear(gl.COLOR_BUFFER_BIT);
}

/** Shown smaller than this in both directions, a picture flickers when it is read at full size only. */
const SMALL = 0.7;

/** Whether some corner of a polygon is seen so small. A side that is seen slantwise alone needs no smaller pictures. */
const isSeenSmall = ({ m, poly }: WarpPolygon): boolean =>
  poly.some(({ u, v }) => {
    const w = m[6] * u + m[7] * v + m[8];
    const x = (m[0] * u + m[1] * v + m[2]) / w;
    const y = (m[3] * u + m[4] * v + m[5]) / w;
    const across = Math.hypot(m[0] - x * m[6], m[3] - y * m[6]);
    const down = Math.hypot(m[1] - x * m[7], m[4] - y * m[7]);
    return !(Math.max(across, down) / w > SMALL);
  });

/** Binds the texture of this number, which is made at its first use. */
function ensureWarpTexture({ gl, textures, anisotropy }: WarpRenderer, at: number): void {
  const known = textures[at];
  if (known) {
    gl.bindTexture(gl.TEXTURE_2D, known);
    return;
  }
  const texture = gl.createTexture();
  if (!texture) throw new Error("The graphics card gives no texture.");
  textures[at] = texture;
  gl.bindTexture(gl.TEXTURE_2D, texture);
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR_MIPMAP_LINEAR);
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, gl.LINEAR);
  if (anisotropy) gl.texParameterf(gl.TEXTURE_2D, anisotropy.name, anisotropy.amount);
}

/** Binds the texture of this number with the picture on it; gives the size that it took. */
function upload(renderer: WarpRenderer, at: number, { canvas, w, h }: WarpSource, isSmall: boolean) {
  const { gl, anisotropy } = renderer;
  ensureWarpTexture(renderer, at);
  const width = Math.min(canvas.width, Math.max(1, Math.ceil(w)));
  const height = Math.min(canvas.height, Math.max(1, Math.ceil(h)));
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, width, height, 0, gl.RGBA, gl.UNSIGNED_BYTE, canvas);
  const hasLevels = isSmall || !anisotropy;
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAX_LEVEL, hasLevels ? 1000 : 0);
  if (hasLevels) gl.generateMipmap(gl.TEXTURE_2D);
  return { width, height };
}

/**
 * Draws polygons in their order, the first one lowest. The canvas that is given back holds the target's region at its
 * place.
 */
export function drawDepthSortedLayers(
  sources: readonly WarpSource[],
  polygons: readonly WarpPolygon[],
  width: number,
  height: number,
  region: Box = { x: 0, y: 0, width, height },
): OffscreenCanvas | null {
  const drawn = polygons.filter(({ source, poly }) => sources[source] && poly.length > 2);
  if (drawn.length === 0) return null;
  const renderer = getWarpRenderer();
  if (!renderer) return null;
  const { canvas, gl, textures } = renderer;
  try {
    prepareTarget(renderer, width, height, region);
    const small = new Set(drawn.filter(isSeenSmall).map(({ source }) => source));
    const sizes = sources.map((source, at) => upload(renderer, at, source, small.has(at)));
    const corners = drawn.reduce((sum, { poly }) => sum + 3 * (poly.length - 2), 0);
    const data = new Float32Array(corners * FLOATS_PER_VERTEX);
    const runs: { source: number; first: number; count: number }[] = [];
    let vertex = 0;
    for (const { source, m, alpha, poly } of drawn) {
      const size = sizes[source];
      const first = vertex;
      const add = ({ u, v }: { u: number; v: number }) => {
        const at = vertex++ * FLOATS_PER_VERTEX;
        data[at] = m[0] * u + m[1] * v + m[2];
        data[at + 1] = m[3] * u + m[4] * v + m[5];
        data[at + 2] = m[6] * u + m[7] * v + m[8];
        data[at + 3] = u / size.width;
        data[at + 4] = v / size.height;
        data[at + 5] = alpha;
      };
      for (let corner = 1; corner < poly.length - 1; corner++) {
        add(poly[0]);
        add(poly[corner]);
        add(poly[corner + 1]);
      }
      const last = runs.at(-1);
      if (last?.source === source) last.count += vertex - first;
      else runs.push({ source, first, count: vertex - first });
    }
    gl.bufferData(gl.ARRAY_BUFFER, data, gl.STREAM_DRAW);
    for (const { source, first, count } of runs) {
      gl.bindTexture(gl.TEXTURE_2D, textures[source]);
      gl.drawArrays(gl.TRIANGLES, first, count);
    }
    return gl.isContextLost() ? null : canvas;
  } catch (error) {
    console.error("[velk-3d] warp failed", error);
    return null;
  }
}

/** Draws parts of one picture. */
export function drawWarpedLayer(
  source: WarpSource["canvas"],
  quads: readonly WarpQuad[],
  width: number,
  height: number,
  region?: Box,
  used: { w: number; h: number } = { w: source.width, h: source.height },
): OffscreenCanvas | null {
  const polygons = quads.map(({ sx, sy, sw, sh, m, alpha }) => ({
    source: 0,
    m,
    alpha,
    poly: [
      { u: sx, v: sy },
      { u: sx + sw, v: sy },
      { u: sx + sw, v: sy + sh },
      { u: sx, v: sy + sh },
    ],
  }));
  return drawDepthSortedLayers([{ canvas: source, ...used }], polygons, width, height, region);
}

/** Draws a whole picture into a target of another size. */
export const warpCanvasToTarget = (
  canvas: WarpSource["canvas"],
  m: WarpQuad["m"],
  width: number,
  height: number,
): OffscreenCanvas | null =>
  drawWarpedLayer(
    canvas,
    [{ sx: 0, sy: 0, sw: canvas.width, sh: canvas.height, m, alpha: 1 }],
    width,
    height,
  );
