import { resolve, sep } from "node:path";
import { fileURLToPath } from "node:url";
import type { Store } from "../../ground";

/** The pages that belong to the application. */
export interface OwnPages {
  /** Of the development server. */
  devOrigin?: string;
  /** Of packaged pages. */
  webDir?: string;
  /** Single pages that lie elsewhere. */
  files?: () => readonly string[];
}

const parse = (address: string) => (URL.canParse(address) ? new URL(address) : null);
const isWeb = (url: URL) => url.protocol === "http:" || url.protocol === "https:";

export function isTrustedPageUrl(address: string, { devOrigin, webDir, files }: OwnPages): boolean {
  const url = parse(address);
  if (!url) return false;
  if (devOrigin && isWeb(url) && url.origin === devOrigin) return true;
  if (url.protocol !== "file:" || url.host !== "") return false;
  let path: string;
  try {
    path = resolve(fileURLToPath(url));
  } catch {
    return false;
  }
  if (webDir && path.startsWith(resolve(webDir) + sep)) return true;
  return (files?.() ?? []).some((file) => resolve(file) === path);
}

/** Whether an origin may use files when no page is named. */
export function isOwnFileSystemOrigin(origin: string, { devOrigin, webDir }: OwnPages): boolean {
  const url = parse(origin);
  if (!url) return false;
  if (devOrigin && isWeb(url)) return url.origin === devOrigin;
  return !!webDir && url.protocol === "file:" && url.host === "";
}

/** Some addresses say nothing of their own, and take the identity of the page that holds them. */
const inherits = (address: string) =>
  ["", "null", "file://", "file:///"].includes(address) ||
  /^(about|data):/i.test(address) ||
  /^blob:(?!https?:)/i.test(address);

/** The address that decides over a request; "" decides against it. */
const decidingAddress = (own: string, page: string): string =>
  !inherits(own) ? own : !inherits(page) ? page : "";

/** Camera, microphone, files and all else are for the application's own pages. */
export function installPermissionPolicy(store: Pick<Store, "decide">, pages: OwnPages): void {
  store.decide = ({ what, address, pageAddress }) =>
    what === "fileSystem" && !pageAddress
      ? isOwnFileSystemOrigin(address, pages)
      : isTrustedPageUrl(decidingAddress(address, pageAddress), pages);
}
