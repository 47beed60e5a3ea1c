/*
 * A small local HTTP server that measures encoding by ffmpeg: a POST stores the film and unpacks
 * it to raw RGBA frames, and any other request encodes those frames with libx264 and answers the
 * time. The POST has to be finished first, since the encoding reads the file it leaves in a
 * temporary folder.
 */
import { execFile } from "node:child_process";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import { promisify } from "node:util";

const run = promisify(execFile);

/** Takes a film from a page and keeps its raw frames; encodes them when asked and answers the milliseconds. */
export function startX264(port: number, bitrate: number): void {
  const folder = mkdtempSync(join(tmpdir(), "velk-bench-"));
  process.on("exit", () => rmSync(folder, { recursive: true, force: true }));
  const [film, frames, output] = ["film.mp4", "frames.rgba", "output.mp4"].map((name) => join(folder, name));
  const ffmpeg = (...options: string[]) => run("ffmpeg", ["-y", "-v", "error", ...options]);
  const raw = ["-f", "rawvideo", "-pix_fmt", "rgba"];
  const x264 = ["-threads", "1", "-pix_fmt", "yuv420p", "-c:v", "libx264", "-preset", "veryfast"];

  const server = createServer(async (request, response) => {
    response.setHeader("Access-Control-Allow-Origin", "*");
    if (request.method === "POST") {
      writeFileSync(film, await buffer(request));
      await ffmpeg("-i", film, ...raw, frames);
      response.end();
      return;
    }
    const from = performance.now();
    // Raw frames have no header, so ffmpeg must be told their size and rate: the film has to be
    // 1280 by 720.
    const input = ["-threads", "1", ...raw, "-s", "1280x720", "-r", "30", "-i", frames];
    await ffmpeg(...input, ...x264, "-b:v", `${bitrate}`, output);
    response.end(String(performance.now() - from));
  });
  server.listen(port, "127.0.0.1");
  // The open server alone doesn't keep the process running, so it can end and the folder is
  // removed.
  server.unref();
}
