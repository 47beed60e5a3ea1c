import { homedir } from "node:os";
import { join } from "node:path";

export interface Facts {
  name: string;
  version: string;
  /** Built pages, not those of a development server. */
  packaged: boolean;
  platform: NodeJS.Platform;
  arch: string;
  /** What starts this application again. */
  command: readonly string[];
  /** Holds the `web` folder. */
  appFolder: string;
  homeFolder: string;
  /** The system's folder for all applications' data. */
  appDataFolder: string;
  /** This application's own. */
  dataFolder: string;
  logsFolder: string;
  downloadsFolder: string;
  args: readonly string[];
}

export function systemDataFolder(platform: NodeJS.Platform = process.platform, env = process.env): string {
  if (platform === "darwin") return join(homedir(), "Library", "Application Support");
  if (platform === "win32") return env.APPDATA ?? join(homedir(), "AppData", "Roaming");
  return env.XDG_CONFIG_HOME || join(homedir(), ".config");
}

/** Whether there is a screen for windows. */
export const hasDisplay = ({ env, platform } = process): boolean =>
  platform === "darwin" || platform === "win32" || !!(env.DISPLAY || env.WAYLAND_DISPLAY);
