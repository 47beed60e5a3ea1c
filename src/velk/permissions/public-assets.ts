import { statSync } from "node:fs";
import { join, normalize, resolve, sep } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";
import type { Ground } from "../../ground";

const isFile = (path: string) => statSync(path, { throwIfNoEntry: false })?.isFile() ?? false;

/** "file:///images/a.png" asked by a packaged page means that picture in the web folder, when it is there. */
export function publicAssetRedirect(
  address: string,
  webFolder: string,
  fileExists: (path: string) => boolean = isFile,
): string | null {
  if (!URL.canParse(address)) return null;
  const url = new URL(address);
  if (url.protocol !== "file:") return null;
  let path: string;
  try {
    path = fileURLToPath(url);
  } catch {
    return null;
  }
  const root = normalize(resolve(webFolder) + sep);
  if (path.startsWith(root) || path.split(/[\\/]/).includes("..")) return null;
  const candidate = normalize(join(root, path));
  return candidate.startsWith(root) && fileExists(candidate) ? pathToFileURL(candidate).href : null;
}

export function installPublicAssetNet(disk: Ground["disk"], webFolder: string): void {
  disk.open.add(resolve(webFolder));
  disk.redirect = (address) => {
    const rescued = publicAssetRedirect(address, webFolder);
    // The build's own files are addressed this way; any other is a slip that a browser would forgive.
    if (rescued && !/^file:\/\/\/(assets\/|devices-lab\/|velk\/|version\.json)/.test(address)) {
      console.warn("[velk] bare public asset path rescued:", address);
    }
    return rescued;
  };
}
