/*
 * Has ffmpeg make two overlapping recordings of the same noise and serves them over local HTTP.
 * The encoding runs in the background, and a request waits for its file.
 */
import { execFile } from "node:child_process";
import { createReadStream, mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";

/** Makes two recordings of one talk, the second of which begins later, and hands them to a page as "/0" and "/1". */
export function startTalks(port: number, seconds: number, laterBy: number): void {
  const folder = mkdtempSync(join(tmpdir(), "velk-bench-"));
  process.on("exit", () => rmSync(folder, { recursive: true, force: true }));
  // The fixed seed lets both runs generate the same noise. It is longer by `laterBy`, so the
  // second recording still has its full length: for 60 and 5 seconds, it takes 5 to 65.
  const talk = `anoisesrc=d=${seconds + laterBy}:r=48000:seed=5,volume='random(1)':eval=frame`;
  const made = [0, laterBy].map(async (from, at) => {
    const file = join(folder, `${at}.m4a`);
    const sound = ["-f", "lavfi", "-i", talk, "-ss", `${from}`, "-t", `${seconds}`, "-ac", "2"];
    await promisify(execFile)("ffmpeg", ["-y", "-v", "error", ...sound, "-c:a", "aac", "-b:a", "160k", file]);
    return file;
  });
  const server = createServer(async (request, response) => {
    response.setHeader("Access-Control-Allow-Origin", "*");
    createReadStream(await made[Number(request.url?.slice(1))]!).pipe(response);
  });
  server.listen(port, "127.0.0.1");
  // The server alone doesn't keep the process running.
  server.unref();
}
