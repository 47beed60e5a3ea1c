import { execFile } from "node:child_process";
import { appendFileSync, mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import { promisify } from "node:util";

const run = promisify(execFile);

/** Keeps frames of 1280 × 720 that a page sends, and encodes them when asked; answers the milliseconds. */
export function startX264(port: number, bitrate: number): void {
  const folder = mkdtempSync(join(tmpdir(), "velk-bench-"));
  process.on("exit", () => rmSync(folder, { recursive: true, force: true }));
  const frames = join(folder, "frames.rgba");
  const input = ["-f", "rawvideo", "-pix_fmt", "rgba", "-s", "1280x720", "-r", "30", "-i", frames];
  const output = ["-threads", "1", "-pix_fmt", "yuv420p", "-c:v", "libx264", "-preset", "veryfast"];
  const server = createServer(async (request, response) => {
    response.setHeader("Access-Control-Allow-Origin", "*");
    if (request.method === "POST") {
      appendFileSync(frames, await buffer(request));
      response.end();
      return;
    }
    const from = performance.now();
    const film = join(folder, "film.mp4");
    await run("ffmpeg", [
      "-y",
      "-v",
      "error",
      "-threads",
      "1",
      ...input,
      ...output,
      "-b:v",
      `${bitrate}`,
      film,
    ]);
    response.end(String(performance.now() - from));
  });
  server.listen(port, "127.0.0.1");
  server.unref();
}
