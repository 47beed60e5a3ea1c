/*
 * Measures what the editor adds to the cost of five shader effects on one layer. `drawLayer` draws
 * them through a stage and the effect renderer, `drawBare` runs the same fragment shaders in a
 * WebGL2 context of its own. Both change the first effect's amount in every frame, draw one frame
 * before the clock starts, and use `finish` before and after the timed frames, so that waiting
 * work falls on the right side of the clock.
 */
import { addShape, createStage } from "@canvas/run/stage.testing";
import { preferMemoryForCanvases } from "@ground/page";
import {
  addShaderEffect,
  buildGpuUniforms,
  findLayerEffect,
  getEffectRenderer,
  writeEffectParams,
} from "@picture/effects";
import type { Comparison } from "./comparison";

const FRAMES = 60;
const [WIDTH, HEIGHT, MARGIN] = [1920, 1080, 24];
const EFFECTS = ["vignette", "chromatic-aberration", "lens-distortion", "rgb-split", "scanlines"].map(
  (key) => findLayerEffect(key)!,
);
const [keyed] = EFFECTS;
/**
 * `amount` runs from 0 to 59/60, so no two frames of a run are alike and none can be answered with
 * the picture before.
 */
const paramsAt = (frame: number) => ({ ...keyed.presets[0].params, amount: frame / FRAMES });

/** Waits until what was drawn is there. */
const finish = (context: CanvasRenderingContext2D) => context.getImageData(5, 5, 1, 1);

/** Five effects on a layer, as the editor draws it. */
async function drawLayer(): Promise<number> {
  // Called before the first canvas is made, on both sides alike.
  preferMemoryForCanvases();
  const { world, draw } = await createStage(WIDTH, HEIGHT, {});
  const layer = addShape(world, { width: WIDTH, height: HEIGHT, fill: 0x88aacc });
  // All five effects are added, but only the first one's id is kept, as it alone changes from
  // frame to frame.
  const [effect] = EFFECTS.map((definition) => addShaderEffect(world, layer, definition));
  await Promise.all(EFFECTS.map((definition) => getEffectRenderer()!.prepare(definition)));
  draw();
  finish(world.ctx!);
  const from = performance.now();
  for (let frame = 0; frame < FRAMES; frame++) {
    writeEffectParams(world, effect, keyed, paramsAt(frame), null, false);
    draw();
  }
  finish(world.ctx!);
  return performance.now() - from;
}

/**
 * Row 0 of an uploaded canvas is its top, and `v_imageUV` is 0 at the top to match. Passes into a
 * texture use a `turn` of -1, which writes the top to row 0 again, so the next pass reads it the
 * same way. The last pass uses 1, since on the canvas the top is at +1.
 */
const VERTEX = `#version 300 es
layout(location = 0) in vec2 corner;
uniform float turn;
out vec2 v_imageUV;
void main() {
  gl_Position = vec4(corner.x, corner.y * turn, 0.0, 1.0);
  v_imageUV = vec2(0.5 + 0.5 * corner.x, 0.5 - 0.5 * corner.y);
}`;

/** The same programs one after another, with nothing around them. */
async function drawBare(): Promise<number> {
  preferMemoryForCanvases();
  // The margin lies on both sides: 1968 by 1128 pixels for a layer of 1920 by 1080.
  const [w, h] = [WIDTH + 2 * MARGIN, HEIGHT + 2 * MARGIN];
  const surface = (width: number, height: number) =>
    Object.assign(document.createElement("canvas"), { width, height });
  const source = surface(w, h).getContext("2d")!;
  const target = surface(WIDTH, HEIGHT).getContext("2d")!;
  const canvas = new OffscreenCanvas(w, h);
  const gl = canvas.getContext("webgl2", { antialias: false, depth: false })!;
  gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer());
  gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([-1, -1, 1, -1, -1, 1, 1, 1]), gl.STATIC_DRAW);
  // The shader fixes `corner` to location 0, so this one setup serves all programs.
  gl.enableVertexAttribArray(0);
  gl.vertexAttribPointer(0, 2, gl.FLOAT, false, 0, 0);
  gl.viewport(0, 0, w, h);
  gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, true);
  // Two textures take turns as source and target of the passes. Passing `null` only reserves their
  // memory.
  const textures = [0, 1].map(() => {
    const texture = gl.createTexture();
    gl.bindTexture(gl.TEXTURE_2D, texture);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, w, h, 0, gl.RGBA, gl.UNSIGNED_BYTE, null);
    return texture;
  });
  const framebuffer = gl.createFramebuffer();
  const programs = EFFECTS.map((definition) => {
    const program = gl.createProgram();
    for (const [kind, text] of [
      [gl.VERTEX_SHADER, VERTEX],
      [gl.FRAGMENT_SHADER, definition.fragment as string],
    ] as const) {
      const shader = gl.createShader(kind)!;
      gl.shaderSource(shader, text);
      gl.compileShader(shader);
      gl.attachShader(program, shader);
    }
    gl.linkProgram(program);
    // Uniforms go to the program in use, so this comes before them. They stay with the program,
    // and only `turn` and the first amount are set again while drawing.
    gl.useProgram(program);
    // A name the program doesn't use gives `null`, and setting a uniform there does nothing.
    const at = (name: string) => gl.getUniformLocation(program, name);
    gl.uniform2f(at("u_resolution"), w, h);
    gl.uniform1f(at("u_pixelRatio"), 1);
    // The margin as a share of the whole surface: 24/1968 is about 0.012 across, 24/1128 about
    // 0.021 down.
    gl.uniform4f(at("u_velkInset"), MARGIN / w, MARGIN / h, MARGIN / w, MARGIN / h);
    gl.uniform1i(at("u_velkFills"), 1);
    gl.uniform1i(at("u_velkSolid"), 1);
    for (const [name, value] of Object.entries(buildGpuUniforms(definition, definition.presets[0].params))) {
      if (typeof value === "number") gl.uniform1f(at(name), value);
      else gl.uniform4fv(at(name), value as number[]);
    }
    return { program, turn: at("turn"), amount: at("u_amount"), mipmaps: definition.mipmaps };
  });

  const drawFrame = (frame: number) => {
    source.clearRect(0, 0, w, h);
    source.fillStyle = "#88aacc";
    source.fillRect(MARGIN, MARGIN, WIDTH, HEIGHT);
    gl.bindTexture(gl.TEXTURE_2D, textures[0]);
    // Needed in every frame, because the second and fourth pass write over this texture.
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, source.canvas);
    for (const [index, { program, turn, amount, mipmaps }] of programs.entries()) {
      const isLast = index === programs.length - 1;
      // With five programs the reads go 0, 1, 0, 1, 0, each from the texture the pass before has
      // written.
      gl.bindTexture(gl.TEXTURE_2D, textures[index % 2]);
      // Set in each pass, as a texture serves programs with and without mipmaps in turn. A filter
      // that needs mipmaps would make a texture without them unreadable.
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, mipmaps ? gl.LINEAR_MIPMAP_LINEAR : gl.LINEAR);
      // The pass before has changed only the base level, so the smaller ones are made anew.
      if (mipmaps) gl.generateMipmap(gl.TEXTURE_2D);
      gl.bindFramebuffer(gl.FRAMEBUFFER, isLast ? null : framebuffer);
      if (!isLast) {
        // Always the texture that isn't being read; WebGL refuses to draw into the one it samples.
        const next = textures[(index + 1) % 2];
        gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, next, 0);
      }
      gl.useProgram(program);
      if (index === 0) gl.uniform1f(amount, frame / FRAMES);
      gl.uniform1f(turn, isLast ? 1 : -1);
      gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4);
    }
    target.fillStyle = "#fff";
    target.fillRect(0, 0, WIDTH, HEIGHT);
    // Leaves the margin out. It has to follow the passes in the same task, because the browser may
    // clear the WebGL canvas once it has shown it.
    target.drawImage(canvas, MARGIN, MARGIN, WIDTH, HEIGHT, 0, 0, WIDTH, HEIGHT);
  };
  drawFrame(0);
  finish(target);
  const from = performance.now();
  for (let frame = 0; frame < FRAMES; frame++) drawFrame(frame);
  finish(target);
  const taken = performance.now() - from;
  // Frees the context at once. Browsers allow only so many live ones, and each round makes
  // another.
  gl.getExtension("WEBGL_lose_context")?.loseContext();
  return taken;
}

/** What the layer, its parameters and its place on the canvas cost beside the effects themselves. */
export default {
  peerName: "the same programs in bare WebGL2",
  atMost: 1.3,
  where: "page",
  rounds: 3,
  ours: drawLayer,
  peer: drawBare,
} satisfies Comparison;
