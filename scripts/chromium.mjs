import { accessSync, constants } from "node:fs";
import { delimiter, join } from "node:path";

const NAMES = ["chromium", "chromium-browser", "google-chrome-stable", "google-chrome", "chrome"];

/** The browser's path: the setting VELK_CHROMIUM, else the first Chromium on the path, else undefined. */
export function findChromium(env = process.env) {
  if (env.VELK_CHROMIUM) return env.VELK_CHROMIUM;
  for (const name of NAMES) {
    for (const folder of (env.PATH ?? "").split(delimiter)) {
      const file = join(folder, name);
      try {
        accessSync(file, constants.X_OK);
        return file;
      } catch {
        // Not here; the next folder may have it.
      }
    }
  }
  return undefined;
}

/**
 * Software WebGL2 and WebGPU for machines without a graphics card, and no calls home. Putting pages together and
 * reading films' frames through that imitated card would take many times the work of doing it plainly.
 */
export const browserArguments = [
  "--disable-gpu-compositing",
  "--use-angle=swiftshader",
  "--enable-unsafe-swiftshader",
  "--enable-unsafe-webgpu",
  "--use-webgpu-adapter=swiftshader",
  "--no-first-run",
  "--no-default-browser-check",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-sync",
  // The address bar's lists are pages of their own, which cost more to start than ours.
  "--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup",
  "--autoplay-policy=no-user-gesture-required",
];
