/** Brightness of a pixel, blue in its lowest byte. The weights are those of BT.709, in 65,536ths. */
const brightness = (pixel: number) =>
  (11_966 * ((pixel >> 16) & 255) + 40_254 * ((pixel >> 8) & 255) + 4_064 * (pixel & 255) + 1_081_344) >> 16;

/** Turns pixels into planes of brightness and of colour, one value for four pixels; sides are even. */
function toPlanes(pixels: Uint32Array, planes: Uint8Array, width: number, height: number): void {
  let u = width * height;
  let v = u + u / 4;
  for (let y = 0; y < height; y += 2) {
    let upper = y * width;
    let lower = upper + width;
    for (const end = lower; upper < end; upper += 2, lower += 2) {
      const a = pixels[upper]!;
      const b = pixels[upper + 1]!;
      const c = pixels[lower]!;
      const d = pixels[lower + 1]!;
      planes[upper] = brightness(a);
      planes[upper + 1] = brightness(b);
      planes[lower] = brightness(c);
      planes[lower + 1] = brightness(d);
      // The four pixels' sums, of red and blue at once.
      const outer = (a & 0xff00ff) + (b & 0xff00ff) + (c & 0xff00ff) + (d & 0xff00ff);
      const red = outer >> 16;
      const blue = outer & 0xffff;
      const green = ((a >> 8) & 255) + ((b >> 8) & 255) + ((c >> 8) & 255) + ((d >> 8) & 255);
      planes[u++] = (-6_596 * red - 22_189 * green + 28_785 * blue + 33_685_504) >> 18;
      planes[v++] = (28_785 * red - 26_145 * green - 2_640 * blue + 33_685_504) >> 18;
    }
  }
}

const scope = self as unknown as {
  onmessage: (event: MessageEvent<VideoFrame>) => void;
  postMessage(made: VideoFrame | string, transfer: Transferable[]): void;
};
const colorSpace = { primaries: "bt709", transfer: "bt709", matrix: "bt709", fullRange: false } as const;
// Kept from frame to frame: fresh memory costs more than filling it.
let pixels = new Uint32Array(0);
let planes = new Uint8Array(0);
let turn = Promise.resolve();

async function convert(drawn: VideoFrame): Promise<VideoFrame> {
  const { codedWidth, codedHeight, timestamp } = drawn;
  const size = codedWidth * codedHeight;
  if (pixels.length !== size) {
    pixels = new Uint32Array(size);
    planes = new Uint8Array(size * 1.5);
  }
  // As it lies there, which is eight times as fast as with another name for what nobody reads.
  await drawn.copyTo(pixels, { format: drawn.format === "BGRA" ? "BGRA" : "BGRX" });
  toPlanes(pixels, planes, codedWidth, codedHeight);
  return new VideoFrame(planes, { format: "I420", codedWidth, codedHeight, timestamp, colorSpace });
}

/** Answers each frame in its turn, or says why it can't. */
scope.onmessage = ({ data: drawn }) => {
  turn = turn.then(async () => {
    try {
      const made = await convert(drawn);
      scope.postMessage(made, [made]);
    } catch (error) {
      scope.postMessage(String(error), []);
    } finally {
      drawn.close();
    }
  });
};
