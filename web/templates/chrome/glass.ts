/*
 * Paints a pane of glass on a 2D context, with WebGL where that works and with plain gradients
 * where it doesn't. `drawGlassPane` turns the pane's place and the settings into shader values,
 * and `renderGlass` hands them to one renderer that is made on first use and shared by all panes.
 * That renderer uploads the backdrop, blurs it between two targets and bends it into its own
 * canvas, which is then laid over the context. If no canvas comes back, `drawRim` and `drawSheen`
 * imitate the look in 2D.
 */
import { type Box, clamp } from "@ground/basics";
import type { Context2D } from "../draw/shadow";
import type { MockupParams } from "../families/mockup01/params";
import { clipRounded } from "./brush";
import { BLUR, GLASS, QUAD } from "./glass-shaders";

/** Pixels that a canvas already shows. */
export interface Backdrop {
  canvas: OffscreenCanvas;
  /**
   * The upper left corner in the pixels of the context that is drawn on, untouched by its
   * transform.
   */
  x: number;
  y: number;
  /**
   * Has to match the canvas's own width: `drawRim` draws the canvas unscaled, while the shader
   * stretches it to this size.
   */
  width: number;
  height: number;
}

/** How glass looks, in percent. */
export const GLASS_DEFAULTS = {
  dockRefraction: 70,
  dockDepth: 30,
  dockDispersion: 20,
  dockSplay: 20,
  dockLight: 10,
};
/**
 * A setting as a share from 0 to 1. One that is missing or not a finite number gets its default,
 * so no `dockDepth` gives 0.3, and 150 gives 1.
 */
const shareOf = (params: MockupParams, key: keyof typeof GLASS_DEFAULTS) => {
  const value = params[key];
  const percent = typeof value === "number" && Number.isFinite(value) ? value : GLASS_DEFAULTS[key];
  return clamp(percent, 0, 100) / 100;
};

/**
 * Repeated passes add up to a wider, smoother blur than one pass with its taps far apart. One
 * spreads by about 1.7 taps, six by about 1.7 × √6 ≈ 4.1.
 */
const BLUR_ROUNDS = 6;

function compile(gl: WebGLRenderingContext, fragment: string): WebGLProgram {
  const program = gl.createProgram();
  for (const [type, source] of [
    [gl.VERTEX_SHADER, QUAD],
    [gl.FRAGMENT_SHADER, fragment],
  ] as const) {
    const shader = gl.createShader(type);
    if (!shader) throw new Error("no shader");
    gl.shaderSource(shader, source);
    gl.compileShader(shader);
    // A lost context reports no success either. Throwing then would make `renderGlass` give up on
    // WebGL for good.
    if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS) && !gl.isContextLost()) {
      throw new Error(`dock glass shader: ${gl.getShaderInfoLog(shader) || "compile failed"}`);
    }
    gl.attachShader(program, shader);
  }
  // Must come before linking to take effect. Both programs then read the corners from slot 0,
  // which `prepare` sets up just once.
  gl.bindAttribLocation(program, 0, "a_pos");
  gl.linkProgram(program);
  if (!gl.getProgramParameter(program, gl.LINK_STATUS) && !gl.isContextLost()) {
    throw new Error(`dock glass program: ${gl.getProgramInfoLog(program) || "link failed"}`);
  }
  return program;
}

interface Target {
  texture: WebGLTexture;
  frame: WebGLFramebuffer;
}

/** Numbers and pairs for a shader, by their names in it. */
type Uniforms = Record<string, number | readonly [number, number]>;

interface GlassRenderRequest {
  backdrop: Backdrop;
  /** From 0 to 1. */
  blur: number;
  /** How the pane lies and what its glass is like. */
  values: Uniforms;
}

/** Bends, splits and lights the picture behind a pane. */
function createGlassRenderer() {
  const canvas = new OffscreenCanvas(1, 1);
  // The shader returns colours that aren't multiplied by their alpha and smooths the pane's edge
  // itself.
  const options = { alpha: true, premultipliedAlpha: false, antialias: false, preserveDrawingBuffer: true };
  const context = canvas.getContext("webgl", options);
  if (!context) throw new Error("no WebGL");
  const gl: WebGLRenderingContext = context;
  let [width, height] = [0, 0];
  let made: ReturnType<typeof prepare> | null = null;
  canvas.addEventListener("webglcontextlost", (event) => {
    // Without this the browser would never restore the context. The old programs and textures are
    // gone with it, so the next call after that prepares new ones.
    event.preventDefault();
    made = null;
  });

  // Leaves the texture bound, which `createTarget` relies on. WebGL 1 samples pictures of
  // arbitrary size only with clamped edges and without mipmaps, so these parameters aren't
  // optional.
  function createTexture(): WebGLTexture {
    const texture = gl.createTexture();
    gl.bindTexture(gl.TEXTURE_2D, texture);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
    return texture;
  }
  // Takes the current `width` and `height`, so those must be set before.
  function createTarget(): Target {
    const texture = createTexture();
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, width, height, 0, gl.RGBA, gl.UNSIGNED_BYTE, null);
    const frame = gl.createFramebuffer();
    gl.bindFramebuffer(gl.FRAMEBUFFER, frame);
    gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture, 0);
    return { texture, frame };
  }
  function prepare() {
    gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer());
    gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([-1, -1, 1, -1, -1, 1, 1, 1]), gl.STATIC_DRAW);
    gl.enableVertexAttribArray(0);
    gl.vertexAttribPointer(0, 2, gl.FLOAT, false, 0, 0);
    // A canvas starts at its top row, a texture at its bottom one. Flipped on upload, the picture
    // stands upright in `vUv`.
    gl.pixelStorei(gl.UNPACK_FLIP_Y_WEBGL, true);
    return {
      blur: compile(gl, BLUR),
      glass: compile(gl, GLASS),
      sharp: createTexture(),
      targets: [] as Target[],
    };
  }

  // Fills a target, or the canvas for null, with one program. The target's own texture must not be
  // among `textures`, as WebGL forbids reading what is being written. A name that the shader
  // doesn't have is ignored without an error.
  function draw(
    program: WebGLProgram,
    target: Target | null,
    textures: Record<string, WebGLTexture>,
    values: Uniforms,
  ): void {
    gl.useProgram(program);
    gl.bindFramebuffer(gl.FRAMEBUFFER, target?.frame ?? null);
    for (const [unit, [name, texture]] of Object.entries(textures).entries()) {
      gl.activeTexture(gl.TEXTURE0 + unit);
      gl.bindTexture(gl.TEXTURE_2D, texture);
      gl.uniform1i(gl.getUniformLocation(program, name), unit);
    }
    for (const [name, value] of Object.entries(values)) {
      const place = gl.getUniformLocation(program, name);
      if (typeof value === "number") gl.uniform1f(place, value);
      else gl.uniform2f(place, ...value);
    }
    gl.viewport(0, 0, width, height);
    gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4);
  }

  return ({ backdrop, blur, values }: GlassRenderRequest): OffscreenCanvas | null => {
    // Only this pane falls back to 2D; the renderer stays and works again once the context is
    // restored.
    if (gl.isContextLost()) return null;
    made ??= prepare();
    // Targets are kept while the size stays the same. The check for none covers the first call and
    // a restored context, where the size alone may not differ.
    if (backdrop.width !== width || backdrop.height !== height || !made.targets.length) {
      for (const { texture, frame } of made.targets) {
        gl.deleteTexture(texture);
        gl.deleteFramebuffer(frame);
      }
      canvas.width = width = backdrop.width;
      canvas.height = height = backdrop.height;
      made.targets = [createTarget(), createTarget()];
    }
    const { sharp, targets } = made;
    gl.activeTexture(gl.TEXTURE0);
    gl.bindTexture(gl.TEXTURE_2D, sharp);
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, backdrop.canvas);
    // With a blur of 0 the loop doesn't run, and the glass shader gets the sharp picture twice.
    let soft = sharp;
    const step = blur * 2.5;
    // Across into the first target, then down into the second, which the next round reads. So no
    // pass reads the texture that it writes.
    for (let round = 0; round < BLUR_ROUNDS && blur > 0; round++) {
      draw(made.blur, targets[0], { uMap: soft }, { uStep: [step / width, 0] });
      draw(made.blur, targets[1], { uMap: targets[0].texture }, { uStep: [0, step / height] });
      soft = targets[1].texture;
    }
    gl.bindFramebuffer(gl.FRAMEBUFFER, null);
    gl.clearColor(0, 0, 0, 0);
    gl.clear(gl.COLOR_BUFFER_BIT);
    draw(made.glass, null, { uSharp: sharp, uSoft: soft }, { uSize: [width, height], ...values });
    // The same canvas each time: it must be drawn before the next pane is rendered.
    return canvas;
  };
}

/** Null once it failed: glass is painted without it from then on. */
type LiquidGlassRenderer = ReturnType<typeof createGlassRenderer>;
/**
 * Undefined until the first pane asks for it.
 */
let renderer: LiquidGlassRenderer | null | undefined;

function renderGlass(request: GlassRenderRequest): OffscreenCanvas | null {
  if (renderer === null) return null;
  try {
    renderer ??= createGlassRenderer();
    return renderer(request);
  } catch (error) {
    console.warn("[velk] dock Liquid Glass falls back to the 2D drawing —", (error as Error).message);
    renderer = null;
    return null;
  }
}

/** Draws a slab of glass over what a context already shows. */
export function drawGlassPane(
  context: Context2D,
  pane: Box,
  radius: number,
  backdrop: Backdrop | null,
  params: MockupParams,
  blur: number,
  isDark: boolean,
): void {
  const space = context.getTransform();
  // Length of the transformed x axis. Only `a` and `b` are looked at, so the context may be moved,
  // turned and evenly scaled, but not skewed. A quarter turn at double size has a = 0 and b = 2,
  // which gives a scale of 2 and a turn of [0, 1].
  const scale = Math.hypot(space.a, space.b);
  const refraction = shareOf(params, "dockRefraction");
  const centre = space.transformPoint({ x: pane.x + pane.width / 2, y: pane.y + pane.height / 2 });
  const light = shareOf(params, "dockLight");
  // The shader works in the backdrop's pixels, so lengths are multiplied by the scale. At the
  // default depth of 30 the bevel is as wide as the corner: 20 × 2 × 0.3 / 0.3 = 40 for a radius
  // of 20 at scale 2. The lower limits keep the shader from dividing by nothing.
  const glass =
    backdrop &&
    renderGlass({
      backdrop,
      blur: clamp(blur / 60, 0, 1),
      values: {
        uCentre: [centre.x - backdrop.x, centre.y - backdrop.y],
        uTurn: [space.a / scale, space.b / scale],
        uPane: [pane.width * scale, pane.height * scale],
        uRadius: radius * scale,
        uPx: Math.max(0.01, scale),
        uRefraction: refraction,
        uChroma: shareOf(params, "dockDispersion") * 0.25,
        uEdge: 0.05 + light * 0.1,
        uSpecular: light,
        uBevel: Math.max(1, (radius * scale * shareOf(params, "dockDepth")) / 0.3),
        uSplay: Math.max(0.02, (0.35 * shareOf(params, "dockSplay")) / 0.2),
      },
    });
  context.save();
  context.lineWidth = 1;
  context.strokeStyle = "rgba(0, 0, 0, 0.25)";
  context.beginPath();
  context.roundRect(pane.x, pane.y, pane.width, pane.height, radius);
  // Stroked before the clip, which would cut off the outer half of the line.
  context.stroke();
  clipRounded(context, pane, radius);
  if (glass && backdrop) {
    context.save();
    // The pane already lies placed and turned in the glass canvas, so the transform must not apply
    // twice. The clip stays in force.
    context.resetTransform();
    context.drawImage(glass, backdrop.x, backdrop.y);
    context.restore();
  }
  for (const tint of isDark
    ? ["rgba(255, 255, 255, 0.06)", "rgba(77, 77, 77, 0.10)"]
    : ["rgba(255, 255, 255, 0.16)", "rgba(77, 77, 77, 0.08)"]) {
    context.fillStyle = tint;
    context.fillRect(pane.x, pane.y, pane.width, pane.height);
  }
  if (!glass) {
    if (backdrop && refraction > 0) drawRim(context, pane, radius, backdrop, scale, refraction);
    drawSheen(context, pane, scale);
  }
  context.restore();
}

/** Without a graphics card: the picture behind, a little larger, along the edge only. */
function drawRim(
  context: Context2D,
  pane: Box,
  radius: number,
  backdrop: Backdrop,
  scale: number,
  refraction: number,
): void {
  const inset = 8;
  // An inset on both sides takes 16, which would leave next to nothing to cut out.
  if (Math.min(pane.width, pane.height) <= 18) return;
  const band = new OffscreenCanvas(backdrop.width, backdrop.height);
  const ink = band.getContext("2d");
  if (!ink) return;
  const space = context.getTransform();
  const centre = space.transformPoint({ x: pane.x + pane.width / 2, y: pane.y + pane.height / 2 });
  const [cx, cy] = [centre.x - backdrop.x, centre.y - backdrop.y];
  const larger = 1 + 0.08 * refraction;
  // Enlarges around the pane's centre, which stays put: with 1.08 and a centre at 100, 108 - 8 =
  // 100.
  ink.setTransform(larger, 0, 0, larger, cx * (1 - larger), cy * (1 - larger));
  // Filters ignore the transform, so their radius has to be scaled by hand.
  ink.filter = `blur(${1.5 * scale}px)`;
  ink.drawImage(backdrop.canvas, 0, 0);
  ink.setTransform(space.a, space.b, space.c, space.d, space.e - backdrop.x, space.f - backdrop.y);
  ink.filter = `blur(${0.6 * inset * scale}px)`;
  // Erases the middle with a soft edge, so that only the band along the rim is left.
  ink.globalCompositeOperation = "destination-out";
  ink.beginPath();
  ink.roundRect(
    pane.x + inset,
    pane.y + inset,
    pane.width - 2 * inset,
    pane.height - 2 * inset,
    Math.max(0, radius - inset),
  );
  ink.fill();
  context.save();
  context.globalAlpha *= 0.45;
  context.resetTransform();
  context.drawImage(band, backdrop.x, backdrop.y);
  context.restore();
}

/**
 * Fills plain rectangles and leaves the round corners to the clip that `drawGlassPane` has set.
 */
function drawSheen(context: Context2D, { x, y, width, height }: Box, scale: number): void {
  // A gradient may run upwards, with `from` below `to`; the rectangle is put in order for that.
  const shade = (from: number, to: number, ...stops: readonly (readonly [number, string])[]) => {
    const fill = context.createLinearGradient(0, from, 0, to);
    for (const [at, colour] of stops) fill.addColorStop(at, colour);
    context.fillStyle = fill;
    context.fillRect(x, Math.min(from, to), width, Math.abs(to - from));
  };
  const bottom = y + height;
  const line = 2.5 / Math.max(0.001, scale);
  shade(
    y,
    bottom,
    [0, "rgba(255, 255, 255, 0.08)"],
    [0.4, "rgba(255, 255, 255, 0.02)"],
    [1, "rgba(255, 255, 255, 0)"],
  );
  const dark = [
    [0, "rgba(22, 22, 22, 0.08)"],
    [1, "rgba(22, 22, 22, 0)"],
  ] as const;
  shade(y, y + 10, ...dark);
  shade(bottom, bottom - 10, ...dark);
  shade(y, y + line, [0, "rgba(255, 255, 255, 0.55)"], [1, "rgba(255, 255, 255, 0)"]);
  shade(bottom, bottom - line, [0, "rgba(255, 255, 255, 0.22)"], [1, "rgba(255, 255, 255, 0)"]);
}
