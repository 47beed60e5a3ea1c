/*
 * Downloads one picture of the stock with visible progress, and can turn an opaque PNG into a
 * JPEG. A download asks the direct address first and a proxy second, then reads the body piece by
 * piece and counts the bytes into one shared signal. That signal is filled before the first
 * request and emptied when the download ends, whichever way it ends. Failures come back as values
 * with an error text, so callers check for `error` instead of catching.
 */
import type { StockQuality } from "@contracts/stock";
import { freshSession, serviceOrigin, studioAuthHeaders } from "@service/session";
import { watchForStall } from "@service/studio";
import { createSignal } from "solid-js";
import { type StockImage, stockDownloadUrl } from "./image";

export interface StockDownload {
  title: string;
  thumb: string;
  label: string;
  /** Bytes. */
  received: number;
  /**
   * Null until the first piece has arrived, and for good when the response doesn't tell a usable
   * length.
   */
  total: number | null;
}

export interface StockFile {
  blob: Blob;
  filename: string;
  contentType: string;
}

export type StockFileAnswer = StockFile | { error: string };

const FAILED = "Couldn’t download this image";
const LIMIT_REACHED = "You hit your daily download limit";

const [progress, setProgress] = createSignal<StockDownload | null>(null);
/** The download that runs, or null. Reactive. */
export const downloadProgress = progress;

type Wanted = Pick<StockImage, "id" | "title" | "thumbUrl">;

/** A response with the file, the service's word that it is enough for today, or null. */
async function ask(address: string, init: RequestInit): Promise<Response | string | null> {
  // A broken connection or an abort becomes null, just like a refusal, so the caller can go on to
  // its next address.
  const response = await fetch(address, { credentials: "omit", ...init }).catch(() => null);
  if (response?.status === 429) {
    // The body of a 429 may be no JSON at all; then the fixed sentence stands in for the service's
    // own.
    const told = await response.json().catch(() => null);
    return typeof told?.message === "string" && told.message ? told.message : LIMIT_REACHED;
  }
  return response?.ok ? response : null;
}

async function readBody(response: Response, stillComing: () => void): Promise<Blob> {
  if (!response.body) return response.blob();
  // A missing header gives Number(null), which is 0, and ends as an unknown total; "2048" gives
  // 2048.
  const length = Number(response.headers.get("Content-Length"));
  const total = Number.isInteger(length) && length > 0 ? length : null;
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  let received = 0;
  const reader = response.body.getReader();
  for (let next = await reader.read(); !next.done; next = await reader.read()) {
    stillComing();
    pieces.push(next.value);
    received += next.value.length;
    // Stays null when the signal has been emptied already, so a late piece can't bring the display
    // back.
    setProgress((known) => known && { ...known, received, total });
  }
  return new Blob(pieces);
}

/** Fetches a picture at one size, which `downloadProgress` shows. */
export async function fetchStockImageBlob(
  { id, title, thumbUrl }: Wanted,
  quality: StockQuality,
  { label = `Downloading ${quality[0]!.toUpperCase()}${quality.slice(1)}` }: { label?: string } = {},
): Promise<StockFileAnswer> {
  setProgress({ title, thumb: thumbUrl, label, received: 0, total: null });
  const stall = watchForStall();
  const { signal } = stall;
  try {
    const { data: session } = await freshSession();
    const headers = studioAuthHeaders(session?.accessToken);
    const query = new URLSearchParams({ imageId: id, quality });
    // Only null leads to the proxy. A text about the limit is not null, so the second address
    // isn't asked after a 429.
    const answer =
      (await ask(stockDownloadUrl(id, quality), { headers, signal })) ??
      (await ask(`${serviceOrigin()}/backend/functions/v1/download-proxy-png?${query}`, {
        headers,
        signal,
        cache: "no-store",
      }));
    if (typeof answer === "string") return { error: answer };
    if (!answer) return { error: FAILED };
    const body = await readBody(answer, stall.stillComing);
    const contentType = answer.headers.get("Content-Type") ?? "image/png";
    // `attachment; filename="a.png"` gives a.png: the name ends at a quote or a semicolon.
    const named = /filename="?([^";]+)/i.exec(answer.headers.get("Content-Disposition") ?? "")?.[1];
    const filename = named ?? `${title.replace(/\s+/g, "-").toLowerCase()}-${quality}.png`;
    // The pieces were joined without a type, so the blob is wrapped once more to carry it.
    return { blob: new Blob([body], { type: contentType }), filename, contentType };
  } catch {
    return { error: FAILED };
  } finally {
    stall.end();
    setProgress(null);
  }
}

/** Pixels that are checked along the shorter side. */
const SAMPLES = 64;
const OPAQUE = 250;

/** Makes a PNG file that nothing shows through a much smaller JPEG file; everything else stays as it is. */
export async function velkStockBlobForProject(file: StockFile): Promise<StockFile> {
  if (!/png/i.test(file.contentType) || !("OffscreenCanvas" in globalThis)) return file;
  try {
    const picture = await createImageBitmap(file.blob);
    const { width, height } = picture;
    const canvas = new OffscreenCanvas(width, height);
    const context = canvas.getContext("2d", { willReadFrequently: true });
    if (!context) return file;
    context.drawImage(picture, 0, 0);
    picture.close();
    const { data } = context.getImageData(0, 0, width, height);
    // A picture of 1024 by 768 is checked at every 12th pixel both ways; one with a side under 64
    // at every pixel, since the step is never 0.
    const step = Math.max(1, Math.floor(Math.min(width, height) / SAMPLES));
    for (let y = 0; y < height; y += step) {
      for (let x = 0; x < width; x += step) {
        // Four bytes per pixel, the last of them opacity. JPEG has none, so one sample below the
        // bound keeps the PNG.
        if (data[(y * width + x) * 4 + 3]! < OPAQUE) return file;
      }
    }
    const blob = await canvas.convertToBlob({ type: "image/jpeg", quality: 0.9 });
    return { blob, filename: file.filename.replace(/\.png$/i, ".jpg"), contentType: "image/jpeg" };
  } catch {
    return file;
  }
}
