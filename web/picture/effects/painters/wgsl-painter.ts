/*
 * Compiles a WGSL fragment program behind a fixed prelude and draws it, by way of a WebGPU canvas
 * of its own, into a 2D context. All painters share one device, which is replaced after a loss; a
 * painter of the lost device only marks itself lost. Creation is asynchronous and finds the
 * program's uniforms by searching its text. Each draw then uploads the source picture, the globals
 * and the uniforms before it submits a single pass, and copies the result out at once.
 */
import { parseColorValue } from "@document/world/colour";
import type { DrawContext } from "@picture/paint";
import tgpu, { d, type TgpuRoot } from "typegpu";
import type { PictureSource } from "../webgl/sizes";

/**
 * Has to match the Globals struct in the prelude field by field. The fields start at bytes 0, 8,
 * 12, 16 and 24, which makes 32 bytes in all.
 */
const Globals = d.struct({
  resolution: d.vec2f,
  time: d.f32,
  _pad: d.f32,
  fitOffset: d.vec2f,
  fitSize: d.vec2f,
});

/** What every program finds before its own text. It brings `main`, and its uniforms in group 1. */
const PRELUDE = `struct Globals {
  resolution: vec2f,
  time: f32,
  _pad: f32,
  fitOffset: vec2f,
  fitSize: vec2f,
}
@group(0) @binding(0) var source: texture_2d<f32>;
@group(0) @binding(1) var sourceSampler: sampler;
@group(0) @binding(2) var<uniform> globals: Globals;

struct VertexOutput {
  @builtin(position) position: vec4f,
  @location(0) uv: vec2f,
}

@vertex fn vs(@builtin(vertex_index) index: u32) -> VertexOutput {
  let corner = vec2f(select(-1.0, 3.0, index == 1u), select(-1.0, 3.0, index == 2u));
  return VertexOutput(vec4f(corner, 0.0, 1.0), vec2f((corner.x + 1.0) / 2.0, 1.0 - (corner.y + 1.0) / 2.0));
}

fn sampleSource(uv: vec2f) -> vec4f {
  let at = (uv - globals.fitOffset) / globals.fitSize;
  let color = textureSampleLevel(source, sourceSampler, clamp(at, vec2f(0.0), vec2f(1.0)), 0.0);
  return select(vec4f(0.0), color, all(at >= vec2f(0.0)) && all(at <= vec2f(1.0)));
}
`;
/**
 * The prelude ends with a line break, so the split yields an empty last part and the count is the
 * line on which the program itself begins.
 */
const PRELUDE_LINES = PRELUDE.split("\n").length;

/**
 * Takes the attributes as one piece, so that group and binding may stand in either order.
 */
const UNIFORM = /((?:@\w+\s*\([^)]*\)\s*)+)var\s*<\s*uniform\s*>\s*(\w+)\s*:\s*([^;]+);/g;
const TYPES = new Map<string, typeof d.f32 | typeof d.vec2f | typeof d.vec3f | typeof d.vec4f>([
  ["f32", d.f32],
  ["vec2f", d.vec2f],
  ["vec3f", d.vec3f],
  ["vec4f", d.vec4f],
  ["vec2<f32>", d.vec2f],
  ["vec3<f32>", d.vec3f],
  ["vec4<f32>", d.vec4f],
]);

interface UniformSlot {
  name: string;
  binding: number;
  /**
   * Reused by every draw, one number per component.
   */
  values: Float32Array<ArrayBuffer>;
  buffer: GPUBuffer;
}

/**
 * Holds the promise rather than its result, so calls during the start share one device. A start
 * that ended in null is kept too and is not tried again.
 */
let gpu: Promise<TgpuRoot | null> | null = null;

/** The page's one device; null where there is none that can draw. */
export const getWebGpuDevice = (): Promise<TgpuRoot | null> => (gpu ??= startWebGpu());

async function startWebGpu(): Promise<TgpuRoot | null> {
  try {
    const root = await tgpu.init();
    if (canDraw(root.device)) {
      // Programs are made anew on the next one.
      void root.device.lost.then(() => {
        gpu = null;
      });
      return root;
    }
    root.destroy();
  } catch {
    // Told below, together with devices that draw nothing.
  }
  console.warn("[shader-paint] WebGPU is not available; shader paints render as passthrough");
  return null;
}

/** Some browsers offer a device whose pictures never reach a canvas. */
function canDraw(device: GPUDevice): boolean {
  const canvas = new OffscreenCanvas(1, 1);
  const context = canvas.getContext("webgpu");
  if (!context) return false;
  context.configure({ device, format: navigator.gpu.getPreferredCanvasFormat() });
  const encoder = device.createCommandEncoder();
  const view = context.getCurrentTexture().createView();
  encoder
    .beginRenderPass({
      colorAttachments: [{ view, clearValue: [1, 1, 1, 1], loadOp: "clear", storeOp: "store" }],
    })
    .end();
  device.queue.submit([encoder.finish()]);
  // The pass above clears to white, so red reads 255 here if the picture arrived. An untouched
  // canvas reads 0.
  const copy = new OffscreenCanvas(1, 1).getContext("2d")!;
  copy.drawImage(canvas, 0, 0);
  return copy.getImageData(0, 0, 1, 1).data[0] === 255;
}

function readUniforms(root: TgpuRoot, code: string): UniformSlot[] {
  return [...code.matchAll(UNIFORM)].flatMap(([, attributes, name, type]) => {
    // A missing attribute gives NaN, which is never equal to 1, so a uniform without a group is
    // passed over.
    const numberOf = (attribute: string) =>
      Number(new RegExp(`@${attribute}\\s*\\(\\s*(\\d+)`).exec(attributes)?.[1]);
    if (numberOf("group") !== 1) return [];
    const schema = TYPES.get(type.replace(/\s/g, ""));
    if (!schema) {
      console.warn(
        `[shader-paint] uniform \`${name}\` has unsupported type ${type.trim()} (use f32/vec2f/vec3f/vec4f)`,
      );
      return [];
    }
    // The raw buffer is needed, because bind groups and queue writes here go straight to WebGPU.
    const buffer = root.unwrap(root.createBuffer(schema).$usage("uniform"));
    return { name, binding: numberOf("binding"), values: new Float32Array(d.sizeOf(schema) / 4), buffer };
  });
}

/**
 * Remembers texts that are no colour as null, so they are not parsed again on every draw.
 */
const colors = new Map<string, number | null>();

/** Puts a value into a uniform's components; false when it is none. */
function fill(values: Float32Array, value: unknown): boolean {
  // Clears what the last draw left: [0.2, 0.4] in a vec4f gives 0.2, 0.4, 0, 0.
  values.fill(0);
  if (typeof value === "number") values[0] = value;
  else if (Array.isArray(value)) values.set(value.slice(0, values.length));
  else if (typeof value === "string") {
    if (!colors.has(value)) colors.set(value, parseColorValue(value));
    const color = colors.get(value) ?? null;
    if (color === null) return false;
    // Red sits in the highest of the three bytes: #00ff80 becomes 0, 1 and about 0.502. Alpha is
    // always 1, and the slice below drops it for a vec3f, as a longer list would make set throw.
    const parts = [(color >> 16) & 255, (color >> 8) & 255, color & 255].map((part) => part / 255);
    values.set([...parts, 1].slice(0, values.length));
  } else return false;
  return true;
}

/** Fills shapes with a WGSL program that a template of the application brings. */
export class WgslShaderPainter {
  /**
   * Becomes true when the device is lost and stays so; the owner has to create another painter.
   */
  isLost = false;
  private readonly canvas = new OffscreenCanvas(1, 1);
  private readonly context: GPUCanvasContext;
  private source: GPUTexture | null = null;
  /**
   * Points at the current source texture, so the two are replaced together.
   */
  private sourceGroup: GPUBindGroup | null = null;
  private readonly globals;
  private readonly sampler: GPUSampler;

  private constructor(
    private readonly root: TgpuRoot,
    private readonly pipeline: GPURenderPipeline,
    private readonly uniforms: readonly UniformSlot[],
    private readonly uniformGroup: GPUBindGroup,
  ) {
    const { device } = root;
    this.globals = root.createBuffer(Globals).$usage("uniform");
    this.sampler = device.createSampler({ magFilter: "linear", minFilter: "linear" });
    this.context = this.canvas.getContext("webgpu")!;
    const format = navigator.gpu.getPreferredCanvasFormat();
    // Lets transparent dots of the program stay transparent on the target. The program's colours
    // therefore count as already multiplied by their alpha.
    this.context.configure({ device, format, alphaMode: "premultiplied" });
    void device.lost.then(() => {
      this.isLost = true;
    });
  }

  /** Null without WebGPU; fails with the program's errors, whose lines count from its own first one. */
  static async create(code: string): Promise<WgslShaderPainter | null> {
    const root = await getWebGpuDevice();
    if (!root) return null;
    const { device } = root;
    // Prelude and program form one module, so the program can use globals and sampleSource, and
    // must not declare those names again.
    const module = device.createShaderModule({ code: PRELUDE + code });
    const { messages } = await module.getCompilationInfo();
    const errors = messages.filter(({ type }) => type === "error");
    if (errors.length) {
      const lines = errors.map(
        ({ lineNum, linePos, message }) =>
          `${Math.max(1, lineNum - PRELUDE_LINES + 1)}:${linePos} ${message}`,
      );
      throw new Error(`WGSL compile failed:\n${lines.join("\n")}`);
    }
    const uniforms = readUniforms(root, code);
    const visibility = GPUShaderStage.FRAGMENT;
    // Layouts are spelled out because an automatic one leaves out bindings that the program
    // doesn't use, and a bind group that holds them would then be refused.
    const sourceLayout = device.createBindGroupLayout({
      entries: [
        { binding: 0, visibility, texture: {} },
        { binding: 1, visibility, sampler: {} },
        { binding: 2, visibility, buffer: {} },
      ],
    });
    const uniformLayout = device.createBindGroupLayout({
      entries: uniforms.map(({ binding }) => ({ binding, visibility, buffer: {} })),
    });
    const pipeline = await device.createRenderPipelineAsync({
      layout: device.createPipelineLayout({ bindGroupLayouts: [sourceLayout, uniformLayout] }),
      vertex: { module, entryPoint: "vs" },
      fragment: {
        module,
        entryPoint: "main",
        targets: [{ format: navigator.gpu.getPreferredCanvasFormat() }],
      },
    });
    const uniformGroup = device.createBindGroup({
      layout: uniformLayout,
      entries: uniforms.map(({ binding, buffer }) => ({ binding, resource: { buffer } })),
    });
    return new WgslShaderPainter(root, pipeline, uniforms, uniformGroup);
  }

  /**
   * The four numbers tell where the source lies within the box, in the same pixels as width and
   * height.
   */
  draw(
    ctx: DrawContext,
    width: number,
    height: number,
    source: PictureSource | null,
    sourceWidth: number,
    sourceHeight: number,
    [x, y, w, h]: readonly number[],
    seconds: number,
    params: Record<string, unknown>,
  ): void {
    const { canvas, globals, uniforms } = this;
    const { device } = this.root;
    // A canvas texture can't be empty, so even the thinnest shape gets one pixel each way.
    const [across, down] = [Math.max(1, Math.round(width)), Math.max(1, Math.round(height))];
    // Setting a canvas size resets the canvas even when the number stays the same.
    if (canvas.width !== across) canvas.width = across;
    if (canvas.height !== down) canvas.height = down;
    // Has to come before the pass, since the first call makes the bind group that the pass sets.
    this.takeSource(source, sourceWidth, sourceHeight);
    // In a box of 4 by 2, a source at [2, 0, 2, 2] gets offset 0.5, 0 and size 0.5, 1. The prelude
    // turns uv into source coordinates with these.
    globals.write({
      resolution: d.vec2f(across, down),
      time: seconds,
      _pad: 0,
      fitOffset: d.vec2f(x / across, y / down),
      fitSize: d.vec2f(w / across, h / down),
    });
    for (const { name, values, buffer } of uniforms) {
      // A value that can't be read is not written, so the buffer keeps what it held, which is
      // zeros at the start.
      if (fill(values, params[name])) device.queue.writeBuffer(buffer, 0, values);
    }
    const encoder = device.createCommandEncoder();
    const view = this.context.getCurrentTexture().createView();
    const pass = encoder.beginRenderPass({
      colorAttachments: [{ view, clearValue: [0, 0, 0, 0], loadOp: "clear", storeOp: "store" }],
    });
    pass.setPipeline(this.pipeline);
    pass.setBindGroup(0, this.sourceGroup);
    pass.setBindGroup(1, this.uniformGroup);
    // Three corners at -1 and 3 make one triangle that covers the whole canvas.
    pass.draw(3);
    pass.end();
    device.queue.submit([encoder.finish()]);
    // Has to follow in the same task, because a WebGPU canvas gives up its picture afterwards.
    ctx.drawImage(canvas, 0, 0, width, height);
  }

  private takeSource(source: PictureSource | null, sourceWidth: number, sourceHeight: number): void {
    const { device } = this.root;
    const width = source ? Math.max(1, Math.round(sourceWidth)) : 1;
    const height = source ? Math.max(1, Math.round(sourceHeight)) : 1;
    // Also true while there is no texture yet. Pictures of the same size reuse the texture, and
    // without a source it is 1 by 1.
    if (this.source?.width !== width || this.source.height !== height) {
      this.source?.destroy();
      // Copying from a canvas or image requires the render attachment usage besides the copy one.
      this.source = device.createTexture({
        size: [width, height],
        format: "rgba8unorm",
        usage: GPUTextureUsage.TEXTURE_BINDING | GPUTextureUsage.COPY_DST | GPUTextureUsage.RENDER_ATTACHMENT,
      });
      this.sourceGroup = device.createBindGroup({
        layout: this.pipeline.getBindGroupLayout(0),
        entries: [
          { binding: 0, resource: this.source.createView() },
          { binding: 1, resource: this.sampler },
          { binding: 2, resource: { buffer: this.root.unwrap(this.globals) } },
        ],
      });
    }
    if (source) {
      device.queue.copyExternalImageToTexture(
        { source: source as GPUCopyExternalImageSource },
        { texture: this.source, premultipliedAlpha: true },
        [width, height],
      );
    }
  }

  /**
   * Frees what belongs to this painter alone; the device stays, as other painters share it.
   */
  dispose(): void {
    this.source?.destroy();
    this.globals.destroy();
    for (const { buffer } of this.uniforms) buffer.destroy();
    this.context.unconfigure();
    this.canvas.width = this.canvas.height = 0;
  }
}
