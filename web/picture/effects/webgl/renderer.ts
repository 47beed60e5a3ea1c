import { velkPerfCount } from "@document/loop";
import { notePictureChange } from "@document/world/core";
import { hasGraphicsCard, notices } from "@ground/page";
import { loadShaderLibrary } from "../library/load-programs";
import type { EffectImage, Inset } from "../registry/cpu-renderer";
import type { EffectDefinition, GpuUniforms } from "../registry/definition";
import { type EffectProgram, EffectPrograms } from "./programs";
import { isLiveSource, mediaSourceSize, type PictureSource, type RenderSize, renderSizeFor } from "./sizes";
import type { EffectTextureSlot } from "./texture-slot";

export interface RenderRequest {
  def: EffectDefinition;
  uniforms: GpuUniforms;
  timeSeconds: number;
  /** The box in units of its own. */
  width: number;
  height: number;
  /** Pixels to a unit. */
  deviceScale: number;
  image: { slot: EffectTextureSlot; source: PictureSource } | null;
}

/** One of the effects that a layer's picture goes through. */
export interface EffectStep {
  definition: EffectDefinition;
  uniforms: GpuUniforms;
  /** The room around the layer. */
  inset: Inset;
  /** The layer is a rectangle without gaps along its edges. */
  fills: boolean;
  /** It is one shape. */
  solid: boolean;
  /** Where the result may show: anywhere, within what the picture covers, or in the layer's whole box too. */
  cut: Cut;
  seconds: number;
}

export const Cut = { NONE: 0, COVERED: 1, BOX: 2 } as const;
export type Cut = (typeof Cut)[keyof typeof Cut];

interface Texture {
  handle: WebGLTexture;
  width: number;
  height: number;
}

interface Drawing extends RenderSize {
  uniforms: GpuUniforms;
  seconds: number;
  inset: Inset;
  fills: boolean;
  solid: boolean;
  cut: Cut;
  image: Texture | null;
  /** What the layer looked like before, and where the result goes: to a texture, or to the canvas. */
  below: Texture | null;
  target: Texture | null;
}

/** What belongs to one life of the context, and is lost with it. */
interface Life {
  gl: WebGL2RenderingContext;
  programs: EffectPrograms;
  framebuffer: WebGLFramebuffer;
  empty: Texture;
  /** Two for each size of late, the last used one last: an effect reads one and draws into the other. */
  pairs: [Texture, Texture][];
  noise: { texture: Texture | null; ready: Promise<void> } | null;
}

/** Film frames in 4K: what the textures of several sizes may take together. */
const MOST_KEPT_PIXELS = 4 * 3840 * 2160;
/** A film fails in the end when the graphics card doesn't come back. */
const LONGEST_WAIT_MS = 10_000;
const CORNERS = new Float32Array([-1, -1, 1, -1, -1, 1, -1, 1, 1, -1, 1, 1]);
const NO_MARGIN = [0, 0, 0, 0] as const;
const IMAGE_UNIT = 0;
const NOISE_UNIT = 1;
const BELOW_UNIT = 2;

/** Draws all effects and shader paints of the page on one canvas, one at a time. */
export class WebGlEffectRenderer {
  readonly canvas: OffscreenCanvas;
  /** A processor that imitates a graphics card hands out pixels several times faster than its canvas. */
  private readonly copy = hasGraphicsCard()
    ? null
    : new OffscreenCanvas(1, 1).getContext("2d", { willReadFrequently: true });
  private pixels = new Uint8ClampedArray(0);
  private life: Life | null = null;
  /** Who waits for a lost context. */
  private waiting: (() => void)[] = [];

  constructor() {
    this.canvas = new OffscreenCanvas(1, 1);
    this.init();
    if (!this.life) throw new Error("The browser offers no WebGL2");
    this.canvas.addEventListener("webglcontextlost", (event) => {
      event.preventDefault();
      this.life?.programs.drop();
      this.life = null;
    });
    this.canvas.addEventListener("webglcontextrestored", () => {
      this.init();
      for (const goOn of this.waiting.splice(0)) goOn();
      notePictureChange();
    });
  }

  private init(): void {
    const gl = this.canvas.getContext("webgl2", {
      alpha: true,
      antialias: false,
      depth: false,
      stencil: false,
      premultipliedAlpha: true,
      preserveDrawingBuffer: false,
    });
    if (!gl || gl.isContextLost()) return;
    gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer());
    gl.bufferData(gl.ARRAY_BUFFER, CORNERS, gl.STATIC_DRAW);
    gl.enableVertexAttribArray(0);
    gl.vertexAttribPointer(0, 2, gl.FLOAT, false, 0, 0);
    gl.disable(gl.DEPTH_TEST);
    gl.disable(gl.BLEND);
    gl.clearColor(0, 0, 0, 0);
    const empty = createTexture(gl);
    allocate(gl, empty, 1, 1);
    this.life = {
      gl,
      programs: new EffectPrograms(gl),
      framebuffer: gl.createFramebuffer()!,
      empty,
      pairs: [],
      noise: null,
    };
  }

  /** False while the context is lost. It comes back by itself. */
  get available(): boolean {
    return this.life !== null && !this.life.gl.isContextLost();
  }

  /** Fulfils once it is known whether the effect can be drawn. */
  async prepare(def: EffectDefinition): Promise<void> {
    if (!def.fragment) return;
    if (!this.available) {
      await new Promise<void>((resolve) => {
        this.waiting.push(resolve);
        setTimeout(resolve, LONGEST_WAIT_MS);
      });
    }
    if (!this.life || !this.available) return;
    await Promise.all([this.life.programs.prepare(def), def.noise && loadNoise(this.life)]);
  }

  isReady(def: EffectDefinition): boolean {
    if (!this.available || !this.life?.programs.get(def)) return false;
    return !def.noise || this.life.noise?.texture != null;
  }

  /** Its program could not be made. */
  isBroken = (def: EffectDefinition): boolean => this.life?.programs.isBroken(def) ?? false;

  /** Whether the effect moves on its own. */
  readsTime(def: EffectDefinition): boolean {
    const program = this.life?.programs.get(def);
    return !program || locate(this.life!.gl, program, "u_time") !== null;
  }

  /** Draws one effect. The result holds only until the next one is drawn: copy it at once. */
  render({
    def,
    uniforms,
    timeSeconds,
    width,
    height,
    deviceScale,
    image,
  }: RenderRequest): EffectImage | null {
    const { life } = this;
    if (!life || !this.isReady(def)) return null;
    const size = renderSizeFor(width, height, deviceScale);
    const readsImage = def.image !== null || def.isImageUniform;
    const texture = readsImage && image ? uploadToSlot(life.gl, def, image.slot, image.source) : null;
    this.draw(life, def, {
      ...size,
      uniforms,
      seconds: timeSeconds,
      inset: NO_MARGIN,
      fills: false,
      solid: false,
      cut: Cut.NONE,
      image: texture,
      below: null,
      target: null,
    });
    return this.result(life, size);
  }

  /**
   * Sends a picture through several effects, each of which reads what the one before it has made, without leaving
   * the graphics card. The result holds only until the next drawing.
   */
  renderSteps(source: PictureSource, size: RenderSize, steps: readonly EffectStep[]): EffectImage | null {
    const { life } = this;
    if (!life || !steps.length || !steps.every(({ definition }) => this.isReady(definition))) return null;
    let [from, to] = pairFor(life, size);
    upload(life.gl, from, source, steps[0].definition.premultiplied === true);
    for (const [index, { definition, ...step }] of steps.entries()) {
      readyForReading(life.gl, definition, from);
      const target = index < steps.length - 1 ? to : null;
      this.draw(life, definition, { ...size, ...step, image: from, below: from, target });
      [from, to] = [to, from];
    }
    return this.result(life, size);
  }

  private result({ gl }: Life, size: RenderSize): EffectImage {
    const { w, h } = size;
    if (!this.copy) return { canvas: this.canvas, sx: 0, sy: this.canvas.height - h, sw: w, sh: h };
    const length = 4 * w * h;
    if (this.pixels.length < length) this.pixels = new Uint8ClampedArray(length);
    gl.readPixels(0, 0, w, h, gl.RGBA, gl.UNSIGNED_BYTE, this.pixels);
    return this.showPixels(this.pixels.subarray(0, length), size);
  }

  /** The pixels of the last result. Only where there is no graphics card. */
  keepPixels = ({ w, h }: RenderSize): Uint8ClampedArray<ArrayBuffer> => this.pixels.slice(0, 4 * w * h);

  /** A result whose pixels were kept, as if it had just been drawn. */
  showPixels(pixels: Uint8ClampedArray<ArrayBuffer>, { w, h }: RenderSize): EffectImage {
    const copy = this.copy!;
    const { canvas } = copy;
    if (canvas.width < w) canvas.width = w;
    if (canvas.height < h) canvas.height = h;
    copy.putImageData(new ImageData(pixels, w, h), 0, 0);
    copy.clearRect(w, 0, 1, h + 1);
    copy.clearRect(0, h, w, 1);
    return { canvas, sx: 0, sy: 0, sw: w, sh: h };
  }

  private draw(
    { gl, programs, framebuffer, empty, noise }: Life,
    def: EffectDefinition,
    drawing: Drawing,
  ): void {
    const { w, h, renderScale, uniforms, seconds, inset, fills, solid, cut, image, below, target } = drawing;
    velkPerfCount("fx");
    const { canvas } = this;
    if (!target && canvas.width < w) canvas.width = w;
    if (!target && canvas.height < h) canvas.height = h;
    gl.bindFramebuffer(gl.FRAMEBUFFER, target && framebuffer);
    if (target) {
      gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, target.handle, 0);
    }
    const program = programs.get(def)!;
    gl.useProgram(program.handle);
    const set = (name: string, value: GpuUniforms[string]) => setUniform(gl, program, name, value);
    const bind = (unit: number, name: string, texture: Texture) => {
      const location = locate(gl, program, name);
      if (!location) return;
      gl.activeTexture(gl.TEXTURE0 + unit);
      gl.bindTexture(gl.TEXTURE_2D, texture.handle);
      gl.uniform1i(location, unit);
    };
    bind(IMAGE_UNIT, "u_image", image ?? empty);
    bind(NOISE_UNIT, "u_noiseTexture", noise?.texture ?? empty);
    bind(BELOW_UNIT, "u_velkBelow", below ?? empty);
    set("u_isImage", image !== null);
    set("u_imageAspectRatio", image ? image.width / image.height : 1);
    set("u_time", seconds);
    set("u_resolution", [w, h]);
    set("u_pixelRatio", renderScale);
    set("u_velkInset", inset);
    set("u_velkFills", fills);
    set("u_velkSolid", solid);
    const isRead = !target && this.copy !== null;
    set("u_velkTurn", target || isRead ? -1 : 1);
    set("u_velkPlain", isRead);
    set("u_velkSize", [w, h]);
    const [left, top, right, bottom] = inset;
    set("u_velkMargin", [left * w, top * h, right * w, bottom * h]);
    gl.uniform1i(locate(gl, program, "u_velkCut"), cut);
    for (const name in uniforms) set(name, uniforms[name]);
    gl.viewport(0, 0, w, h);
    if (!target) {
      // And what lies next to it: drawn between pixels, its edges are smoothed with that.
      gl.enable(gl.SCISSOR_TEST);
      gl.scissor(0, 0, w + 1, h + 1);
      gl.clear(gl.COLOR_BUFFER_BIT);
      gl.disable(gl.SCISSOR_TEST);
    }
    gl.drawArrays(gl.TRIANGLES, 0, 6);
  }
}

function locate(gl: WebGL2RenderingContext, { handle, locations }: EffectProgram, name: string) {
  let location = locations.get(name);
  if (location === undefined) {
    location = gl.getUniformLocation(handle, name);
    locations.set(name, location);
  }
  return location;
}

function setUniform(
  gl: WebGL2RenderingContext,
  program: EffectProgram,
  name: string,
  value: GpuUniforms[string],
): void {
  const location = locate(gl, program, name);
  if (!location) return;
  if (typeof value === "number") gl.uniform1f(location, value);
  if (typeof value === "boolean") gl.uniform1i(location, value ? 1 : 0);
  if (typeof value !== "object") return;
  const isList = Array.isArray(value[0]);
  const length = isList ? (value[0] as readonly number[]).length : value.length;
  const flat = (isList ? value.flat() : value) as number[];
  if (flat.length % length) return;
  if (length === 2) gl.uniform2fv(location, flat);
  else if (length === 3) gl.uniform3fv(location, flat);
  else if (length === 4) gl.uniform4fv(location, flat);
  else if (length === 9) gl.uniformMatrix3fv(location, false, flat);
  else if (length === 16) gl.uniformMatrix4fv(location, false, flat);
}

function createTexture(gl: WebGL2RenderingContext): Texture {
  const handle = gl.createTexture()!;
  gl.bindTexture(gl.TEXTURE_2D, handle);
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, gl.LINEAR);
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR);
  return { handle, width: 1, height: 1 };
}

function allocate(gl: WebGL2RenderingContext, texture: Texture, width: number, height: number): void {
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, width, height, 0, gl.RGBA, gl.UNSIGNED_BYTE, null);
  texture.width = width;
  texture.height = height;
}

function upload(
  gl: WebGL2RenderingContext,
  texture: Texture,
  source: PictureSource,
  isPremultiplied: boolean,
): void {
  gl.activeTexture(gl.TEXTURE0);
  gl.bindTexture(gl.TEXTURE_2D, texture.handle);
  gl.pixelStorei(gl.UNPACK_FLIP_Y_WEBGL, false);
  gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, isPremultiplied);
  [texture.width, texture.height] = mediaSourceSize(source);
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, source as TexImageSource);
}

/** Makes the smaller copies of a picture that blurs read; other programs must not see what is left of old ones. */
function readyForReading(
  gl: WebGL2RenderingContext,
  { mipmaps }: EffectDefinition,
  { handle }: Texture,
): void {
  gl.activeTexture(gl.TEXTURE0);
  gl.bindTexture(gl.TEXTURE_2D, handle);
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, mipmaps ? gl.LINEAR_MIPMAP_LINEAR : gl.LINEAR);
  if (mipmaps) gl.generateMipmap(gl.TEXTURE_2D);
}

/** The picture of one painter, taken over again only when it may have changed. */
function uploadToSlot(
  gl: WebGL2RenderingContext,
  def: EffectDefinition,
  slot: EffectTextureSlot,
  source: PictureSource,
): Texture | null {
  const [width, height] = mediaSourceSize(source);
  if (!(width > 0 && height > 0)) return null;
  const isStale = slot.gl !== gl || slot.texture === null;
  const texture: Texture = isStale ? createTexture(gl) : { handle: slot.texture!, width, height };
  if (isStale || slot.lastSource !== source || isLiveSource(source)) {
    try {
      upload(gl, texture, source, def.premultiplied === true);
      readyForReading(gl, def, texture);
    } catch (error) {
      console.error("[velk-shaders] texture upload failed", error);
    }
  }
  Object.assign(slot, { texture: texture.handle, gl, lastSource: source, width, height });
  return texture;
}

function pairFor({ gl, pairs }: Life, { w, h }: RenderSize): [Texture, Texture] {
  const known = pairs.findIndex(([{ width, height }]) => width === w && height === h);
  if (known >= 0) {
    const [pair] = pairs.splice(known, 1);
    pairs.push(pair);
    return pair;
  }
  const pair: [Texture, Texture] = [createTexture(gl), createTexture(gl)];
  for (const texture of pair) {
    gl.bindTexture(gl.TEXTURE_2D, texture.handle);
    allocate(gl, texture, w, h);
  }
  pairs.push(pair);
  const pixels = () => pairs.reduce((sum, [{ width, height }]) => sum + 2 * width * height, 0);
  while (pairs.length > 1 && pixels() > MOST_KEPT_PIXELS) {
    for (const { handle } of pairs.shift()!) gl.deleteTexture(handle);
  }
  return pair;
}

function loadNoise(life: Life): Promise<void> {
  if (life.noise) return life.noise.ready;
  const noise = { texture: null as Texture | null, ready: Promise.resolve() };
  life.noise = noise;
  const load = async () => {
    const { shaders } = await loadShaderLibrary();
    const image = shaders.getShaderNoiseTexture();
    await image?.decode();
    const texture = createTexture(life.gl);
    if (image) upload(life.gl, texture, image, false);
    return texture;
  };
  noise.ready = load().then(
    (texture) => {
      noise.texture = texture;
      notePictureChange();
    },
    (error) => {
      // Drawn without noise rather than not at all.
      noise.texture = life.empty;
      console.error("[velk-shaders] noise texture failed to load", error);
    },
  );
  return noise.ready;
}

let renderer: WebGlEffectRenderer | null | undefined;

/** The page's one renderer. Null where the browser has no WebGL2; the person is told when it is first asked for. */
export function getEffectRenderer(): WebGlEffectRenderer | null {
  if (renderer !== undefined) return renderer;
  try {
    renderer = new WebGlEffectRenderer();
  } catch (error) {
    renderer = null;
    console.error("[velk-shaders] WebGL2 unavailable; shader paints will not draw", error);
    notices.warning(
      "Effects can’t be shown here",
      "This browser offers no WebGL2, so layers are drawn plain.",
    );
  }
  return renderer;
}
