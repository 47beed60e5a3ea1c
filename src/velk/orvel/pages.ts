import { ORVEL_API_BASE, ORVEL_WEB_PATH_PREFIX } from "@contracts/orvel";
import { desktopSolidPath, isBelow, ORVEL_SOLID_DESKTOP_BASE } from "@contracts/orvel-paths";
import type { GuestPages } from "../../ground";
import { fileInside, keeping, sendFile } from "../../ground/files";

/** The service answers these: Orvel itself, and photos of people. */
const isForService = (path: string) => isBelow(path, ORVEL_API_BASE) || path.startsWith("/backend/photos/");

/** What stands at a member's host: Orvel's page in whichever place, its files, and its service. */
export const orvelPages =
  (webFolder: string, passToService: GuestPages, devUrl?: string): GuestPages =>
  async (request, response) => {
    const refuse = (status: number) => response.writeHead(status).end();
    const [path, ...query] = (request.url ?? "/").split("?") as [string, ...string[]];
    if (isForService(path)) {
      const { host, origin } = request.headers;
      // The browser adds the member's cookie whichever page asks.
      return origin && origin !== `http://${host}` ? refuse(403) : passToService(request, response);
    }
    if (request.method !== "GET" && request.method !== "HEAD") return refuse(405);
    if (isBelow(path, ORVEL_WEB_PATH_PREFIX)) {
      const place = desktopSolidPath([path, ...query].join("?"));
      return response.writeHead(302, { Location: place }).end();
    }
    const name = isBelow(path, ORVEL_SOLID_DESKTOP_BASE) ? "/orvel-desktop.html" : path;
    if (devUrl) {
      const file = new URL(name, devUrl);
      // Only the browser finds names below it.
      file.hostname = "localhost";
      const answer = await fetch(file).catch(() => null);
      if (!answer) return refuse(502);
      response.writeHead(answer.status, { "Content-Type": answer.headers.get("content-type") ?? "" });
      return response.end(Buffer.from(await answer.arrayBuffer()));
    }
    const file = fileInside(webFolder, name);
    if (!file || !(await sendFile(request, response, file, keeping(file)))) refuse(404);
  };
