/*
 * Serves release files from the configured folder, where feed, platform, arch and file name each
 * give one step of the path.
 */
import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import { join } from "node:path";
import { type Area, plainRoute, refuse, sendBytes } from "../server";

/** What installed desktop applications fetch to stay up to date. They trust its signatures, not its place. */
const readRelease = plainRoute(
  "GET /releases/:feed/:platform/:arch/:file",
  {},
  async ({ settings, request, response, path }) => {
    const { feed = "", platform = "", arch = "", file = "" } = path;
    const places = [feed, platform, arch, file];
    // A step has to start with a word character and can't contain a slash, so "RELEASES.json"
    // passes while ".." and "a/b" get 404. The join below relies on this to stay inside the
    // folder.
    if (!settings.releasesFolder || !places.every((name) => /^\w[\w.-]*$/.test(name))) {
      return refuse(404, "not_found");
    }
    const found = join(settings.releasesFolder, ...places);
    const facts = await stat(found).catch(() => null);
    if (!facts?.isFile()) return refuse(404, "not_found");
    await sendBytes(request, response, facts.size, (part) => createReadStream(found, part ?? {}), {
      "Content-Type": file.endsWith(".json") ? "application/json" : "application/octet-stream",
      "Cache-Control": "no-cache",
    });
  },
);

export const releasesArea: Area = { name: "releases", routes: [readRelease], migrations: [] };
