import { homedir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { version } from "../../package.json";
import { findChromium, startGround } from "../ground";
import { reportUncaughtErrors } from "../velk/logs/error-report";
import { PAGES_PORT, servePages } from "./serve";
import { startDesktop } from "./start";

/** Holds the built pages in "web" and this program in "desktop". */
const appFolder = fileURLToPath(new URL("..", import.meta.url));
const { env, platform } = process;
const hasDisplay = platform === "darwin" || platform === "win32" || !!(env.DISPLAY || env.WAYLAND_DISPLAY);

if (hasDisplay && findChromium()) await runApplication();
else {
  const pages = await servePages(join(appFolder, "web"), Number(env.VELK_PORT) || PAGES_PORT);
  console.log(`Velk is ready. Open ${pages.origin} in a Chromium-based browser; Ctrl+C ends it.`);
}

async function runApplication() {
  const devUrl = env.VELK_DEV_URL;
  const ground = await startGround({
    windowed: true,
    facts: {
      name: "Velk",
      version,
      packaged: !devUrl,
      platform,
      arch: process.arch,
      command: [process.execPath, fileURLToPath(import.meta.url)],
      appFolder,
      ...(env.VELK_DATA && { appDataFolder: env.VELK_DATA }),
      downloadsFolder: join(homedir(), "Downloads"),
      args: process.argv.slice(2),
    },
  });
  for (const signal of ["SIGINT", "SIGTERM"] as const) {
    let asked = false;
    process.on(signal, () => {
      if (asked) ground.life.endNow(1);
      asked = true;
      ground.life.askToQuit();
    });
  }
  if (!(await startDesktop(ground, { ...(devUrl && { devUrl }) }))) {
    console.log("Velk runs already; its window has been brought forward.");
    process.exit(0);
  }
  if (!devUrl) reportUncaughtErrors(version, env.VELK_ANALYTICS_URL);
  console.log(`Velk runs. Its dialogs, notifications and menus also stand at ${ground.deskAddress}`);
}
