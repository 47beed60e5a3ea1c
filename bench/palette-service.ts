import { execFile } from "node:child_process";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import { promisify } from "node:util";

const run = promisify(execFile);

/**
 * Takes the raw pixels of some square pictures from a page. Asked for `/floyd_steinberg` or `/bayer`, it sends them
 * through ffmpeg's `paletteuse` again and again and answers the milliseconds, less those of reading the pictures.
 */
export function startPaletteuse(port: number, side: number, colors: readonly string[], rounds: number): void {
  const folder = mkdtempSync(join(tmpdir(), "velk-bench-"));
  process.on("exit", () => rmSync(folder, { recursive: true, force: true }));
  const [frames, palette] = ["frames.rgba", "palette.png"].map((name) => join(folder, name));
  const ffmpeg = (...options: string[]) => run("ffmpeg", ["-y", "-v", "error", ...options]);
  const halves = colors.flatMap((color) => ["-f", "lavfi", "-i", `color=${color}:s=8x16,format=rgb24`]);

  async function timed(...filter: string[]): Promise<number> {
    const from = performance.now();
    const raw = ["-f", "rawvideo", "-pix_fmt", "bgra", "-s", `${side}x${side}`];
    await ffmpeg(
      "-threads",
      "1",
      "-stream_loop",
      `${rounds - 1}`,
      ...raw,
      "-i",
      frames,
      ...filter,
      "-f",
      "null",
      "-",
    );
    return performance.now() - from;
  }

  const server = createServer(async (request, response) => {
    response.setHeader("Access-Control-Allow-Origin", "*");
    if (request.method === "POST") {
      writeFileSync(frames, await buffer(request));
      await ffmpeg(...halves, "-filter_complex", "hstack", "-frames:v", "1", palette);
      response.end();
      return;
    }
    const filter = `paletteuse=dither=${request.url?.slice(1)}`;
    const dithered = await timed("-i", palette, "-lavfi", filter);
    response.end(String(dithered - (await timed())));
  });
  server.listen(port, "127.0.0.1");
  server.unref();
}
