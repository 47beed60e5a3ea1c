/*
 * Starts the program in one of three ways: as the MCP helper, as the desktop application, or,
 * where there is no display or no Chromium, as a plain server of the pages for a browser. The last
 * two share `startService`, which keeps the service program running beside them, and the same port
 * for the pages. An installation counts as proven only after the window has painted or the pages
 * are being served, and the service waits for that before it starts.
 */
import { homedir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { version } from "../../package.json";
import { DESKTOP_BRAND } from "../brand";
import { findChromium, findInstallation, hasDisplay, startGround, systemDataFolder } from "../ground";
import { helperJob, mcpScriptPath, runMcpHelper } from "../velk/helper-mode/helper-mode";
import { reportUncaughtErrors } from "../velk/logs/error-report";
import { resolveFfmpeg } from "../velk/prores/encoder";
import { PAGES_PORT, servePages } from "./serve";
import { answerBeyondFiles, keepService } from "./service";
import { startDesktop } from "./start";

/** Holds the built pages in "web" and this program in "desktop". */
const appFolder = fileURLToPath(new URL("..", import.meta.url));
const installation = findInstallation(appFolder);
const { env, platform } = process;

const webFolder = join(appFolder, "web");
/**
 * `||` also passes over NaN and 0, so an unset, empty or non-numeric VELK_PORT gives PAGES_PORT.
 */
const pagesPort = Number(env.VELK_PORT) || PAGES_PORT;
const pagesOrigin = `http://localhost:${pagesPort}`;
/** The first picture comes before the service's database wakes, unless a page asks for it. */
const WAKE_DELAY_MS = 3000;
/** By then the version that ran before has answered its last requests. */
const TIDY_DELAY_MS = 2 * 60 * 1000;

const startService = (dataFolder: () => string) => {
  const service = keepService({
    encoder: resolveFfmpeg(appFolder),
    program: join(appFolder, "desktop", "service.js"),
    // Stays a function because the folder is asked for only when the service process is spawned.
    dataFolder: () => join(dataFolder(), "service"),
    ...(installation && { mayStart: installation.proven }),
    origins: [pagesOrigin],
    onOutbox: (path) => console.log(`Mails to people with an account here lie at ${pagesOrigin}${path}`),
  });
  // A request may wake the service earlier; `wake` then finds the child and does nothing. Without
  // `unref` this timer would hold up the end of the process.
  setTimeout(service.wake, WAKE_DELAY_MS).unref();
  return service;
};

if (installation) setTimeout(() => installation.tidy(), TIDY_DELAY_MS).unref();

const mcpScript = mcpScriptPath(appFolder);
if (helperJob(process.argv, mcpScript) === "mcp") await runMcpHelper(mcpScript);
else if ((hasDisplay() || env.VELK_DEV_URL) && findChromium()) await runApplication();
else {
  const appData = env.VELK_DATA ?? systemDataFolder();
  const service = startService(() => join(appData, DESKTOP_BRAND.userDataDirectory));
  const pages = await servePages(webFolder, pagesPort, service);
  // A taken port makes `servePages` reject, so this line is reached only when the pages can really
  // be opened.
  installation?.prove();
  console.log(`Velk is ready. Open ${pages.origin} in a Chromium-based browser; Ctrl+C ends it.`);
}

async function runApplication() {
  // Tabs and what they frame have to be of one site.
  const devUrl = env.VELK_DEV_URL?.replace("//localhost", "//develop.velk.localhost");
  const ground = await startGround({
    // While developing, the command line drives it unseen, too.
    windowed: hasDisplay(),
    installation,
    facts: {
      name: "Velk",
      version,
      packaged: !devUrl,
      platform,
      arch: process.arch,
      command: installation?.command ?? [process.execPath, fileURLToPath(import.meta.url)],
      appFolder,
      ...(env.VELK_DATA && { appDataFolder: env.VELK_DATA }),
      homeFolder: homedir(),
      downloadsFolder: join(homedir(), "Downloads"),
      args: process.argv.slice(2),
    },
  });
  for (const signal of ["SIGINT", "SIGTERM"] as const) {
    // Each signal has its own flag: the first SIGINT asks to quit, which lets pages finish, and a
    // second SIGINT ends the process with code 1.
    let asked = false;
    process.on(signal, () => {
      if (asked) ground.life.endNow(1);
      asked = true;
      ground.life.askToQuit();
    });
  }
  const service = startService(() => ground.facts.dataFolder);
  // Has to stand before `startDesktop`, so that the first page's requests to the service already
  // find an answer.
  ground.disk.beyond = answerBeyondFiles(service, webFolder);
  const isFirst = await startDesktop(ground, {
    ...(devUrl && { devUrl }),
    onPainted: () => installation?.prove(),
    askService: async (path, init) =>
      fetch((import.meta.env.VITE_SERVICE_ORIGIN || (await service.origin())) + path, init),
  });
  // Another run holds the data folder. Leaving here, before `servePages`, keeps this process from
  // trying for the port.
  if (!isFirst) {
    installation?.leaveUntried();
    console.log("Velk runs already; its window has been brought forward.");
    process.exit(0);
  }
  if (!devUrl) reportUncaughtErrors(version, env.VELK_ANALYTICS_URL);
  // Links in mails open in the browser. Where the port is taken, another Velk serves it.
  await servePages(webFolder, pagesPort, service).catch(() => {});
  console.log(`Velk runs. Its dialogs, notifications and menus also stand at ${ground.deskAddress}`);
}
