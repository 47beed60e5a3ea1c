/*
 * Decodes one HEIC photo per message, away from the page's own thread, and answers under the id
 * that came with it. Whatever decoding throws is caught in the listener and sent back as a text,
 * so the page can settle the promise that waits for this id.
 */
import libheif from "libheif-js/wasm-bundle";

interface Request {
  id: number;
  bytes: ArrayBuffer;
}

const BRANDS = new Set(["mif1", "msf1", "heic", "heix", "hevc", "hevx"]);

async function decode(bytes: ArrayBuffer): Promise<ImageData> {
  const brand = String.fromCharCode(...new Uint8Array(bytes, 8, 4));
  if (!BRANDS.has(brand)) throw new Error("Not a HEIC photo");
  const [image, ...others] = new libheif.HeifDecoder().decode(new Uint8Array(bytes));
  if (!image) throw new Error("The HEIC photo holds no picture");
  try {
    const picture = new ImageData(image.get_width(), image.get_height());
    await new Promise<void>((resolve, reject) => {
      image.display(picture, (shown) => (shown ? resolve() : reject(new Error("HEIC decode failed"))));
    });
    return picture;
  } finally {
    // These pictures lie in WebAssembly memory, which no garbage collector clears.
    for (const opened of [image, ...others]) opened.free();
  }
}

addEventListener("message", async ({ data: { id, bytes } }: MessageEvent<Request>) => {
  try {
    const { width, height, data } = await decode(bytes);
    // Transferred, not copied: the pixels are gone here afterwards.
    postMessage({ id, ok: true, width, height, buffer: data.buffer }, { transfer: [data.buffer] });
  } catch (error) {
    postMessage({ id, ok: false, message: error instanceof Error ? error.message : String(error) });
  }
});
