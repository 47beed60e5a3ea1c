/** Cells on each side of a fingerprint. */
export const GRID = 32;
/** Samples on each side of a cell. */
const TAPS = 8;
const CELLS = GRID * GRID;
/** Changes of light up to this are noise; from `SATURATION` on, a cell shows something else. */
const NOISE = 0.02;
const SATURATION = 0.1;
const GROUP = 8;

/** The size of the pictures that fingerprints are taken of: one pixel for each sample. */
export const FINGERPRINT_SIDE = GRID * TAPS;

const fingerprintFn = `
@group(0) @binding(0) var frame: texture_2d<f32>;
@group(0) @binding(1) var<storage, read_write> blocks: array<f32, ${CELLS}>;

@compute @workgroup_size(${GROUP}, ${GROUP}) fn fingerprint(@builtin(global_invocation_id) cell: vec3u) {
  var sum = 0.0;
  for (var row = 0u; row < ${TAPS}u; row++) {
    for (var column = 0u; column < ${TAPS}u; column++) {
      let color = textureLoad(frame, cell.xy * ${TAPS}u + vec2u(column, row), 0).rgb;
      sum += dot(color, vec3f(0.2126, 0.7152, 0.0722));
    }
  }
  blocks[cell.y * ${GRID}u + cell.x] = sum / ${TAPS * TAPS}.0;
}`;

/** How different two frames look: 0 for the same, 1 when every cell has changed. */
export function fingerprintDistance(a: Float32Array, b: Float32Array): number {
  let total = 0;
  for (let cell = 0; cell < CELLS; cell++) {
    const change = Math.abs(a[cell]! - b[cell]!);
    if (change > NOISE) total += Math.min((change - NOISE) / (SATURATION - NOISE), 1);
  }
  return total / CELLS;
}

export interface FrameFingerprinter {
  /** How light each cell of a picture is, 0 to 1, row by row. */
  fingerprint(picture: HTMLCanvasElement | OffscreenCanvas): Promise<Float32Array>;
  dispose(): void;
}

export async function createFrameFingerprinter(): Promise<FrameFingerprinter> {
  if (!navigator.gpu)
    throw new Error("Auto frame selection requires WebGPU, which this environment does not support.");
  const adapter = await navigator.gpu.requestAdapter();
  if (!adapter) throw new Error("Auto frame selection requires WebGPU, but no GPU adapter is available.");
  const device = await adapter.requestDevice();
  const pipeline = device.createComputePipeline({
    layout: "auto",
    compute: { module: device.createShaderModule({ code: fingerprintFn }), entryPoint: "fingerprint" },
  });
  const size = CELLS * Float32Array.BYTES_PER_ELEMENT;
  const { COPY_DST, COPY_SRC, MAP_READ, STORAGE } = GPUBufferUsage;
  const blocks = device.createBuffer({ size, usage: STORAGE | COPY_SRC });
  const answer = device.createBuffer({ size, usage: MAP_READ | COPY_DST });
  // A film's own frames can't be read by every imitated graphics card; pictures of them can.
  const texture = device.createTexture({
    size: [FINGERPRINT_SIDE, FINGERPRINT_SIDE],
    format: "rgba8unorm",
    usage: GPUTextureUsage.TEXTURE_BINDING | GPUTextureUsage.COPY_DST | GPUTextureUsage.RENDER_ATTACHMENT,
  });
  const bindings = device.createBindGroup({
    layout: pipeline.getBindGroupLayout(0),
    entries: [
      { binding: 0, resource: texture.createView() },
      { binding: 1, resource: { buffer: blocks } },
    ],
  });
  return {
    async fingerprint(picture) {
      device.queue.copyExternalImageToTexture({ source: picture }, { texture }, [
        FINGERPRINT_SIDE,
        FINGERPRINT_SIDE,
      ]);
      const encoder = device.createCommandEncoder();
      const pass = encoder.beginComputePass();
      pass.setPipeline(pipeline);
      pass.setBindGroup(0, bindings);
      pass.dispatchWorkgroups(GRID / GROUP, GRID / GROUP);
      pass.end();
      encoder.copyBufferToBuffer(blocks, 0, answer, 0, size);
      device.queue.submit([encoder.finish()]);
      await answer.mapAsync(GPUMapMode.READ);
      const cells = new Float32Array(answer.getMappedRange()).slice();
      answer.unmap();
      return cells;
    },
    dispose: () => device.destroy(),
  };
}
