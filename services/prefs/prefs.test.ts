/*
 * Runs the preferences routes against a test service, as one person whose version moves from 0 to
 * 2. The steps build on each other, so their order matters.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { startTestService, type TestService } from "../testing";

let velk: TestService;
beforeAll(async () => {
  velk = await startTestService();
});
afterAll(() => velk.close());

it("keeps a person's record as it came, and refuses one that is laid over an older version", async () => {
  const { token } = await velk.signUp("ada@example.com");
  const save = (version: string, json: object) =>
    velk.askJson(`PUT /v1/studio/prefs${version}`, { token, json });
  const read = (known = 0) => velk.askJson(`GET /v1/studio/prefs?known=${known}`, { token });
  expect(await read()).toEqual({ status: 200, version: 0, prefs: {} });

  // Two MiB of text, an unknown field and a nested null must all come back unchanged.
  const large = { looks: "x".repeat(2 * 2 ** 20), unknown: [{ a: null }] };
  expect(await save("?version=0", large)).toEqual({ status: 200, version: 1 });
  expect(await save("?version=0", {})).toEqual({ status: 409, error: "version_moved" });
  expect(await read()).toEqual({ status: 200, version: 1, prefs: large });
  expect(await read(1)).toEqual({ status: 200, version: 1 });
  // Without a version the save overwrites whatever is there, and still counts up.
  expect(await save("", { a: 1 })).toEqual({ status: 200, version: 2 });
});
