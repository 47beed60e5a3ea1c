import { execFile } from "node:child_process";
import { createReadStream, mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";

const run = promisify(execFile);

/** Makes footage with some grain, as cameras leave it. Hands it to a page, and transcodes it when asked for "/transcode". */
export function startFootage(port: number, seconds: number, bitrate: number): void {
  const folder = mkdtempSync(join(tmpdir(), "velk-bench-"));
  process.on("exit", () => rmSync(folder, { recursive: true, force: true }));
  const [footage, output] = ["footage.mp4", "output.mp4"].map((name) => join(folder, name));
  const ffmpeg = (...options: string[]) => run("ffmpeg", ["-y", "-v", "error", ...options]);
  const x264 = ["-c:v", "libx264", "-preset", "veryfast", "-pix_fmt", "yuv420p", "-b:v", `${bitrate}`];
  const picture = "testsrc2=s=1280x720:r=30,noise=alls=4:allf=t";
  const made = ffmpeg("-f", "lavfi", "-i", picture, "-t", `${seconds}`, ...x264, footage);

  const server = createServer(async (request, response) => {
    response.setHeader("Access-Control-Allow-Origin", "*");
    await made;
    if (request.url !== "/transcode") {
      createReadStream(footage).pipe(response);
      return;
    }
    const from = performance.now();
    await ffmpeg("-i", footage, ...x264, output);
    response.end(String(performance.now() - from));
  });
  server.listen(port, "127.0.0.1");
  server.unref();
}
