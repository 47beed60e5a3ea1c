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

/** Phones write photos with more colours than most screens have: the file's "colr" box says by which profile. */
function colorSpaceOf(bytes: ArrayBuffer): PredefinedColorSpace {
  const header = new TextDecoder("latin1").decode(bytes.slice(0, HEADER_BYTES));
  const at = header.indexOf("colr");
  const profile = at < 0 ? "" : header.slice(at + 4, at + 4096);
  // Primaries 12, or a profile that is called so, in letters of one byte or two.
  const isWide = profile.startsWith("nclx\0\x0c") || /D\0?i\0?s\0?p\0?l\0?a\0?y\0? \0?P\0?3/.test(profile);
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
