interface Reply {
  id: number;
  ok: boolean;
  width?: number;
  height?: number;
  buffer?: ArrayBuffer;
  message?: string;
}

interface Request {
  colorSpace: PredefinedColorSpace;
  resolve(picture: ImageData): void;
  reject(error: Error): void;
}
const waiting = new Map<number, Request>();
let worker: Worker | null = null;
let lastId = 0;

/** The page's one decoder for photos that browsers can't show; made on first use and again after a crash. */
export function getHeicWorker(): Worker {
  if (worker) return worker;
  const made = new Worker(new URL("./heic.worker.ts", import.meta.url), { type: "module" });
  made.onmessage = ({ data }: MessageEvent<Reply>) => {
    const request = waiting.get(data.id);
    if (!request) return;
    waiting.delete(data.id);
    const { ok, width, height, buffer, message } = data;
    if (ok && buffer && width && height) {
      request.resolve(
        new ImageData(new Uint8ClampedArray(buffer), width, height, { colorSpace: request.colorSpace }),
      );
    } else {
      request.reject(new Error(message || "HEIC decode failed"));
    }
  };
  made.onerror = () => {
    for (const request of waiting.values()) request.reject(new Error("HEIC decode worker crashed"));
    waiting.clear();
    made.terminate();
    if (worker === made) worker = null;
  };
  worker = made;
  return made;
}

const HEADER_BYTES = 65_536;

/** How much of X the red of Display P3 has in a profile. sRGB has 0.436, others 0.6 and more. */
const WIDE_RED = 0.515;

/** Phones write photos with more colours than most screens have: the file's "colr" box says by which profile. */
function colorSpaceOf(bytes: ArrayBuffer): PredefinedColorSpace {
  const header = new TextDecoder("latin1").decode(bytes.slice(0, HEADER_BYTES));
  const box = header.indexOf("colr") + 4;
  if (box < 4) return "srgb";
  if (header.startsWith("nclx", box)) return header.charCodeAt(box + 5) === 12 ? "display-p3" : "srgb";
  // A list of what the profile holds: each with its name, its place and its length.
  const profile = box + 4;
  const red = header.indexOf("rXYZ", profile);
  if (red < 0 || red + 8 > bytes.byteLength) return "srgb";
  const view = new DataView(bytes);
  const value = profile + view.getUint32(red + 4) + 8;
  const isWide = value + 4 <= bytes.byteLength && Math.abs(view.getInt32(value) / 65_536 - WIDE_RED) < 0.02;
  return isWide ? "display-p3" : "srgb";
}

export async function decodeHeic(file: Blob): Promise<ImageData> {
  const bytes = await file.arrayBuffer();
  return new Promise((resolve, reject) => {
    const id = ++lastId;
    const decoder = getHeicWorker();
    waiting.set(id, { colorSpace: colorSpaceOf(bytes), resolve, reject });
    decoder.postMessage({ id, bytes }, [bytes]);
  });
}
