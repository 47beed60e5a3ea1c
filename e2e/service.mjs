import { spawn } from "node:child_process";
import { cpSync, mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { join } from "node:path";
import { prepareDatabase } from "../scripts/database.mjs";
import { packageProgram, projectFolder, run } from "../scripts/run.mjs";

/** @type {Promise<string> | undefined} */
let started;

async function start() {
  mkdirSync(`${projectFolder}out`, { recursive: true });
  const folder = mkdtempSync(`${projectFolder}out/service-`);
  // The service alone takes a second, the whole application half a minute.
  const { code, output } = await run(
    packageProgram("vite"),
    [
      ...["build", "--logLevel", "warn", "--config", "vite.desktop.config.ts"],
      ...["--ssr", "services/main.ts", "--outDir", folder],
    ],
    { quiet: true, env: { NODE_ENV: "production" } },
  );
  if (code !== 0) throw new Error(`The service could not be built:\n${output}`);
  const data = join(folder, "data");
  cpSync(await prepareDatabase(), join(data, "database"), { recursive: true });
  const program = spawn(process.execPath, [join(folder, "main.js")], {
    env: { ...process.env, VELK_SERVICE_DATA: data },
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
