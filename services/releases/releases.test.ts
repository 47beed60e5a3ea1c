/*
 * Starts a service on a folder with one release in it, then asks for that release and for names
 * that must give 404.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { makeDataFolder, startTestService, type TestService } from "../testing";

let velk: TestService;
beforeAll(async () => {
  const folder = await makeDataFolder();
  mkdirSync(join(folder, "desktop/linux/x64"), { recursive: true });
  writeFileSync(join(folder, "desktop/linux/x64/RELEASES.json"), '{"version":"1.2.3"}');
  writeFileSync(join(folder, "secret"), "");
  velk = await startTestService({ VELK_RELEASES: folder });
});
afterAll(() => velk.close());

it("gives out releases, and nothing that lies elsewhere", async () => {
  const feed = "GET /releases/desktop/linux/x64";
  expect(await velk.askJson(`${feed}/RELEASES.json`)).toEqual({ status: 200, version: "1.2.3" });
  // The second name decodes to "../../../secret", three steps up from x64 to the file written
  // above. That file exists, so its 404 can't come from a missing file.
  for (const file of ["none.sh", "..%2f..%2f..%2fsecret", "%2e%2e"]) {
    expect((await velk.ask(`${feed}/${file}`)).status, file).toBe(404);
  }
});
