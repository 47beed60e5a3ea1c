/** So long a download may stand still. */
const DOWNLOAD_STALL_MS = 30_000;
const REPORT_EVERY_MS = 200;

/** Its signal ends a download of which nothing comes any more; `stillComing` tells of each piece. */
export function watchForStall(stallMs = DOWNLOAD_STALL_MS) {
  const ending = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const stillComing = () => {
    clearTimeout(timer);
    timer = setTimeout(() => ending.abort(new Error("Timed out waiting for this file")), stallMs);
  };
  stillComing();
  return { signal: ending.signal, stillComing, end: () => clearTimeout(timer) };
}

/** Loads a file, and gives up when no more bytes come. The total is null where the service doesn't tell it. */
export async function downloadMediaFile(
  url: string,
  signal?: AbortSignal,
  onProgress: (received: number, total: number | null) => void = () => {},
  stallMs = DOWNLOAD_STALL_MS,
): Promise<Blob> {
  const stall = watchForStall(stallMs);
  try {
    const response = await fetch(url, {
      referrerPolicy: "no-referrer",
      credentials: "omit",
      signal: signal ? AbortSignal.any([signal, stall.signal]) : stall.signal,
    });
    if (!response.ok) {
      throw Object.assign(new Error(`HTTP ${response.status}`), { status: response.status });
    }
    if (!response.body) return await response.blob();
    const length = Number(response.headers.get("Content-Length"));
    const total = length > 0 && Number.isFinite(length) ? length : null;
    const parts: Uint8Array<ArrayBuffer>[] = [];
    let received = 0;
    let reportedAt = performance.now();
    onProgress(0, total);
    const reader = response.body.getReader();
    for (let part = await reader.read(); !part.done; part = await reader.read()) {
      stall.stillComing();
      parts.push(part.value);
      received += part.value.length;
      if (performance.now() - reportedAt < REPORT_EVERY_MS) continue;
      reportedAt = performance.now();
      onProgress(received, total);
    }
    onProgress(received, total);
    return new Blob(parts, { type: response.headers.get("Content-Type") ?? "" });
  } finally {
    stall.end();
  }
}
