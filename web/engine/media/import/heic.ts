interface Reply {
  id: number;
  ok: boolean;
  width?: number;
  height?: number;
  buffer?: ArrayBuffer;
  message?: string;
}

const waiting = new Map<number, { resolve(picture: ImageData): void; reject(error: Error): void }>();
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
      request.resolve(new ImageData(new Uint8ClampedArray(buffer), width, height));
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

export async function decodeHeic(file: Blob): Promise<ImageData> {
  const bytes = await file.arrayBuffer();
  return new Promise((resolve, reject) => {
    const id = ++lastId;
    const decoder = getHeicWorker();
    waiting.set(id, { resolve, reject });
    decoder.postMessage({ id, bytes }, [bytes]);
  });
}
