import { accessSync, constants, writeFileSync } from "node:fs";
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
 * Writes a program that opens the browser as on a laptop that saves power, where pages are drawn 30 times a second
 * instead of 60: without a graphics card, drawing takes much of a processor. Only a profile has that setting. Gives the
 * program's path, or undefined where there is no shell to run it.
 * @param {string} file
 */
export function writeCalmChromium(file) {
  const chromium = findChromium();
  if (!chromium || process.platform === "win32") return undefined;
  const settings = JSON.stringify({ performance_tuning: { battery_saver_mode: { state: 3 } } });
  const program = `#!/bin/sh
for argument; do
  case $argument in
    --user-data-dir=*)
      profile=\${argument#*=}
      mkdir -p "$profile"
      [ -e "$profile/Local State" ] || echo '${settings}' > "$profile/Local State"
  esac
done
exec '${chromium.replaceAll("'", "'\\''")}' "$@"
`;
  writeFileSync(file, program, { mode: 0o755 });
  return file;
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
