import { spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build } from "../scripts/build.mjs";
import { projectFolder } from "../scripts/run.mjs";

/** @type {Promise<string> | undefined} */
let started;

async function start() {
  await build();
  const folder = mkdtempSync(join(tmpdir(), "velk-service-"));
  const program = spawn(process.execPath, [`${projectFolder}dist/desktop/service.js`], {
    env: { ...process.env, VELK_SERVICE_DATA: folder },
    // Over the channel it tells its port, and learns that the tests have ended.
    stdio: ["ignore", "inherit", "inherit", "ipc"],
  });
  process.on("exit", () => {
    program.kill("SIGKILL");
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  });
  return new Promise((told, failed) => {
    program.on("message", (/** @type {{ port?: number }} */ { port }) => {
      if (!port) return;
      told(`http://localhost:${port}`);
      // The tests may end while it runs.
      program.unref();
      program.channel?.unref();
    });
    program.on("exit", () => failed(new Error("The service ended at its start.")));
  });
}

/** For tests inside a page: the origin of a running service with a database of its own. */
export const serviceAddress = () => (started ??= start());
