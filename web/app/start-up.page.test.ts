/*
 * Checks three judgements that start-up relies on: whether a failure means a full disk, whether a
 * deployed build is newer, and which errors get reported. The first two are pure functions fed
 * from tables. The last runs the reporter against a fake fetch and depends on its order, because
 * the sent errors are remembered for as long as the module lives.
 */
import { expect, it, vi } from "vitest";
import { isOutOfSpaceError } from "./start/disk-space";
import { installErrorReporter, reportClientError } from "./start/error-reporter";
import { isNewerBuild } from "./start/version-watcher";

it.each([
  ["Internal error.", true],
  ["UnknownError: Internal error", true],
  ["Internal error while drawing", false],
  ["The quota has been exceeded.", true],
  ["Not enough local disk space", true],
  [Object.assign(new Error(""), { name: "QuotaExceededError" }), true],
  [new Error("write ENOSPC"), true],
  [{ code: 1 }, false],
  [null, false],
])("tells a full disk from other failures: %s", (error, isFull) => {
  expect(isOutOfSpaceError(error)).toBe(isFull);
});

const own = { commit: "abc", time: "2026-01-01" };
// Times decide only when a commit is missing or "unknown": the first row differs in time alone and
// is no new build, the third falls back to its differing times.
it.each([
  [{ sha: "abc", time: "2026-02-02" }, own, false],
  [{ sha: "def", time: "2026-01-01" }, own, true],
  [{ sha: "unknown", time: "2026-02-02" }, own, true],
  [{ sha: "def" }, { commit: "unknown", time: null }, false],
  [{}, own, false],
])("knows a newer build: %j", (deployed, build, newer) => {
  expect(isNewerBuild(deployed, build)).toBe(newer);
});

it("reports each error once, at most twenty from a page, and none without a service", () => {
  const reports: { message: string; stack: string | null; kind: string; userId: null }[] = [];
  // A refused beacon makes the reporter fall back to fetch, whose body is plain text that can be
  // read here.
  vi.spyOn(navigator, "sendBeacon").mockReturnValue(false);
  vi.spyOn(globalThis, "fetch").mockImplementation(async (_, init) => {
    reports.push(JSON.parse(String(init?.body)));
    return new Response();
  });
  installErrorReporter(() => null);
  reportClientError(new Error("kept"));
  expect(reports).toEqual([]);

  installErrorReporter(() => "https://errors.example");
  const same = new Error("again");
  for (let i = 0; i < 100; i++) reportClientError(same);
  reportClientError("ResizeObserver loop limit exceeded");
  // The topmost frame lies in an extension, so the error is dropped although a later frame does
  // not.
  const stack = "Error: theirs\n    at chrome-extension://x/a.js:1:1\n    at b";
  reportClientError(Object.assign(new Error("theirs"), { stack }));
  expect(reports.map(({ message }) => message)).toEqual(["again"]);
  reportClientError({ status: 5 }, "rejection");
  expect(reports[1]).toMatchObject({ message: '{"status":5}', stack: null, kind: "rejection", userId: null });
  // Two reports are already out, so 18 of these 25 still fit under the limit of 20.
  for (let i = 0; i < 25; i++) reportClientError(new Error(`error ${i}`));
  expect(reports).toHaveLength(20);
  installErrorReporter(() => null);
  vi.restoreAllMocks();
});
