/*
 * Reaches the system around the application by running its programs: to open addresses and paths,
 * to learn whether it is dark, and to register a link scheme on Linux. The first two come as an
 * Outside in two forms, one that does the work and one that does nothing and answers false. A
 * question that gets no answer counts as not dark.
 */
import { execFile, execFileSync, spawn } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import type { Outside } from "./desk";

const OPENERS: Partial<Record<NodeJS.Platform, string>> = { darwin: "open", win32: "explorer.exe" };

/**
 * Detached and unreferenced, so that the opened program does not keep this process running.
 * Without the error listener, a missing opener would raise an uncaught exception.
 */
function open(what: string) {
  // The system's own opener; nothing passes through a shell.
  spawn(OPENERS[process.platform] ?? "xdg-open", [what], { stdio: "ignore", detached: true })
    .on("error", (error) => console.warn("[ground] could not open", what, error.message))
    .unref();
}

/** Who knows whether the system is dark, and what they answer then. On Linux the engine asks the same. */
const SCHEME_QUESTIONS: Partial<Record<NodeJS.Platform, [command: string[], dark: RegExp]>> = {
  darwin: [["defaults", "read", "-g", "AppleInterfaceStyle"], /dark/i],
  win32: [
    [
      "reg",
      "query",
      "HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Themes\\Personalize",
      "/v",
      "AppsUseLightTheme",
    ],
    /0x0\b/,
  ],
  linux: [
    [
      ..."dbus-send --session --print-reply=literal --reply-timeout=1000".split(" "),
      ..."--dest=org.freedesktop.portal.Desktop /org/freedesktop/portal/desktop".split(" "),
      "org.freedesktop.portal.Settings.Read",
      ..."string:org.freedesktop.appearance string:color-scheme".split(" "),
    ],
    /uint32 1\b/,
  ],
};

function systemPrefersDark(): boolean {
  // A platform without a question leaves both names undefined, which the next line turns into
  // false.
  const [[program, ...parameters], dark] = SCHEME_QUESTIONS[process.platform] ?? [[]];
  if (!program || !dark) return false;
  try {
    // This blocks the process for up to 1.5 seconds. A timeout or a failing exit status throws and
    // ends in the catch.
    const answer = execFileSync(program, parameters, {
      encoding: "utf8",
      timeout: 1500,
      stdio: ["ignore", "pipe", "ignore"],
    });
    return dark.test(answer);
  } catch {
    // Nobody there, or nothing set.
    return false;
  }
}

export const systemOutside: Outside = {
  openAddress: open,
  openPath: open,
  prefersDark: systemPrefersDark,
};
export const recordOnly: Outside = { openAddress() {}, openPath() {}, prefersDark: () => false };

/** Has a Linux desktop start `command` with links of the scheme. Other systems learn it when an app is installed. */
export function registerLinkScheme(scheme: string, name: string, command: readonly string[]): void {
  if (process.platform !== "linux") return;
  // A percent sign begins a field code in an Exec line, so "50%" is written as "50%%". The %u
  // added after the quoted parts stays a real code, which the desktop replaces with the link.
  const quote = (part: string) => `"${part.replace(/([\\"`$])/g, "\\$1").replaceAll("%", "%%")}"`;
  // An empty XDG_DATA_HOME falls back as an unset one does.
  const folder = join(process.env.XDG_DATA_HOME || join(homedir(), ".local", "share"), "applications");
  const entry = `${scheme}-links.desktop`;
  try {
    mkdirSync(folder, { recursive: true });
    writeFileSync(
      join(folder, entry),
      [
        "[Desktop Entry]",
        "Type=Application",
        `Name=${name}`,
        `Exec=${command.map(quote).join(" ")} %u`,
        "NoDisplay=true",
        `MimeType=x-scheme-handler/${scheme};`,
        "",
      ].join("\n"),
    );
    // The entry must be written first, since it is named here by its file name alone.
    execFile("xdg-mime", ["default", entry, `x-scheme-handler/${scheme}`], () => {});
  } catch (error) {
    console.warn("[ground] links will not open the application:", (error as Error).message);
  }
}
