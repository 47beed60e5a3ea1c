/** 4096 × 4096: larger pictures are made smaller before they are copied. */
const MOST_PIXELS = 2 ** 24;

export class PictureCopyUnavailableError extends Error {
  override name = "PictureCopyUnavailableError";
  constructor() {
    super("Copying pictures is not available in this browser");
  }
}

interface CopyEnvironment {
  fetch(address: string, init: RequestInit): Promise<Response>;
  clipboard: Pick<Clipboard, "write"> | undefined;
  ClipboardItem: typeof ClipboardItem | undefined;
  encode(picture: Blob, mostPixels: number): Promise<Blob>;
}
/**
 * Built at each call that gets no environment, so the browser's globals are read then and not when
 * the module loads.
 */
const ownEnvironment = (): CopyEnvironment => ({
  fetch: (address, init) => fetch(address, init),
  clipboard: navigator.clipboard,
  ClipboardItem: globalThis.ClipboardItem,
  encode: encodePictureAsPng,
});

/** The addresses of a picture in the order in which copying tries them. */
export const orderCopySources = (first: string, second: string, swap: boolean): string[] => [
  ...new Set((swap ? [second, first] : [first, second]).filter(Boolean)),
];

export async function encodePictureAsPng(picture: Blob, mostPixels = MOST_PIXELS): Promise<Blob> {
  const bitmap = await createImageBitmap(picture);
  try {
    // Scales the area, hence the square root. 8192 × 4096 is twice the limit, so the scale is
    // about 0.707 and the result 5792 × 2896; smaller pictures keep a scale of 1. Rounding down
    // stays under the limit, and no side falls below 1.
    const scale = Math.min(1, Math.sqrt(mostPixels / (bitmap.width * bitmap.height)));
    const [width, height] = [bitmap.width, bitmap.height].map((side) =>
      Math.max(1, Math.floor(side * scale)),
    );
    const canvas = new OffscreenCanvas(width!, height!);
    const context = canvas.getContext("2d");
    if (!context) throw new Error("Canvas unavailable");
    context.imageSmoothingQuality = "high";
    context.drawImage(bitmap, 0, 0, width!, height!);
    return await canvas.convertToBlob({ type: "image/png" });
  } finally {
    // Frees the decoded pixels at once, also when drawing or encoding fails.
    bitmap.close();
  }
}

/** The first of several addresses that gives a picture, as PNG. */
export async function fetchCopyablePicture(
  sources: readonly string[],
  { fetch, encode } = ownEnvironment(),
): Promise<Blob> {
  let failure: unknown = new Error("No picture to copy");
  for (const source of sources) {
    try {
      const answer = await fetch(source, { credentials: "same-origin" });
      if (!answer.ok) throw new Error(`The picture did not load (${answer.status})`);
      const blob = await answer.blob();
      if (blob.type && !blob.type.startsWith("image/")) throw new Error("Not a picture");
      // A PNG passes unchanged, without being decoded or scaled. A blob without a type also gets
      // this far, and encode rejects if it can't be decoded.
      const png = blob.type === "image/png" ? blob : await encode(blob, MOST_PIXELS);
      if (png.size === 0) throw new Error("Empty picture");
      return png;
    } catch (error) {
      // Each failure replaces the one before, so the last is thrown when no source works. With no
      // sources it is the initial error.
      failure = error;
    }
  }
  throw failure;
}

/** Has to be called while a press is handled: browsers let nobody else write. */
export async function copyPictureToClipboard(
  sources: readonly string[],
  environment = ownEnvironment(),
): Promise<void> {
  const { clipboard, ClipboardItem } = environment;
  if (!clipboard?.write || !ClipboardItem) throw new PictureCopyUnavailableError();
  // Not awaited: write has to start within the press, so the clipboard item gets the promise and
  // the PNG follows later.
  const picture = fetchCopyablePicture(sources, environment);
  // Whoever waits for the clipboard hears of it, too.
  picture.catch(() => {});
  try {
    await clipboard.write([new ClipboardItem({ "image/png": picture })]);
  } catch (error) {
    // If the picture failed, this throws its own reason instead of the clipboard's. If it loaded,
    // the clipboard's error goes on below.
    await picture;
    throw error;
  }
}
