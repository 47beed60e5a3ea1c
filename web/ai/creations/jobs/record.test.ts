/*
 * Checks how stored jobs survive a reload, a full store and a meeting with the account's list. One
 * factory builds a finished job, and each test overrides just the fields that matter to it. Stored
 * text goes through the reading and writing functions of record, while joining, dropping and
 * reusing go through those of merge. Times are relative to now, since the deadline under test
 * compares them with the clock.
 */
import { expect, it } from "vitest";
import { isPrunableJob, mergeJobLists, reuseUnchangedJobs } from "./merge";
import { type GenerationJob, parseJobList, parseStoredJob, serializeJobList } from "./record";

/**
 * A negative number gives a time ahead of the clock: at(-5) is five minutes from now.
 */
const at = (minutesAgo: number) => new Date(Date.now() - minutesAgo * 60_000).toISOString();

const job = (fields: Partial<GenerationJob> = {}): GenerationJob => ({
  id: "a",
  clientRequestId: "a",
  generationId: "g",
  mode: "image",
  model: "nano-banana-pro",
  prompt: "A fox",
  aspectRatio: "1:1",
  count: 1,
  referenceCount: 0,
  status: "completed",
  outputs: [],
  requestAvailable: true,
  createdAt: at(60),
  updatedAt: at(60),
  ...fields,
});
/**
 * Taken from the factory's defaults, so the request to send again agrees with the job that carries
 * it.
 */
const { mode, model, prompt, aspectRatio, count } = job();
const replayInput = { mode, model, prompt, aspectRatio, count };
const waiting = { status: "submitting", generationId: null, replayInput } as const;

it.each<[string, Partial<GenerationJob>, boolean, Partial<GenerationJob> | null]>([
  ["a finished one", {}, true, { status: "completed" }],
  ["a request that can be sent again", waiting, true, waiting],
  [
    "a request that nobody can send again",
    { ...waiting, replayInput: undefined },
    true,
    { status: "unavailable", error: "This submission could not be confirmed on this device." },
  ],
  ["one without the service's name", { status: "pending", generationId: null }, true, { status: "failed" }],
  ["a long preparation", { status: "preparing", updatedAt: at(16) }, true, { status: "failed" }],
  [
    "one from a clock that goes ahead",
    { status: "preparing", updatedAt: at(-5) },
    true,
    { status: "failed" },
  ],
  ["the same in an open page", { status: "preparing", updatedAt: at(16) }, false, { status: "preparing" }],
  ["too many pictures", { count: 9 }, true, null],
  ["too long a reason", { error: "x".repeat(501) }, true, null],
  ["a program in place of an address", { outputs: [{ url: "javascript:1", index: 0 }] }, true, null],
])("reads back %s", (_, fields, enforcesDeadline, expected) => {
  // The trip through JSON drops keys that are undefined, as real storage does, so replayInput:
  // undefined reads as a missing one. The limit for a preparation is 15 minutes: at(16) is past
  // it, and at(-5) has a negative age, which counts as lost too.
  const read = parseStoredJob(JSON.parse(JSON.stringify(job(fields))), enforcesDeadline);
  if (expected) expect(read).toMatchObject(JSON.parse(JSON.stringify(expected)));
  else expect(read).toBeNull();
});

it("keeps what is on its way when there is room for some only, and loses no other job to a broken one", () => {
  // j0 is the newest. The three pending ones, j17 to j19, are the oldest, so plain newest-first
  // filling would lose them.
  const jobs = Array.from({ length: 20 }, (_, index) =>
    job({ id: `j${index}`, createdAt: at(index), status: index > 16 ? "pending" : "completed" }),
  );
  const text = serializeJobList(jobs, 3000);
  expect(new TextEncoder().encode(text).length).toBeLessThanOrEqual(3000);
  const ids = parseJobList(text, true)!.map(({ id }) => id);
  expect(ids.slice(-3)).toEqual(["j17", "j18", "j19"]);
  expect(ids.slice(0, 2)).toEqual(["j0", "j1"]);
  // A number is no valid id, so this one job is left out and the rest of the list still reads.
  expect(parseJobList(text.replace('"j0"', "7"), true)).toHaveLength(ids.length - 1);
  expect(parseJobList("{}", true)).toBeNull();
});

it("joins what the device and the account know of the same job", () => {
  const local = job({ ...waiting, error: "Confirming submission…" });
  const pending = job({ status: "pending", prompt: "A fox" });
  // The device's unconfirmed state and its replay input are expected to outlast the account's
  // pending record.
  expect(mergeJobLists([local], [pending])).toMatchObject([{ id: "a", status: "submitting", replayInput }]);

  const unnamed = job({ id: "server:g", clientRequestId: null, prompt: "", requestAvailable: false });
  const mine = job({ status: "pending", styleReference: true });
  // The two share just the generation id "g". The device's id, prompt and style flag stay; status
  // and times come from the account.
  expect(mergeJobLists([mine], [unnamed])).toEqual([
    { ...mine, status: "completed", createdAt: unnamed.createdAt, updatedAt: unnamed.updatedAt },
  ]);
});

it("drops what was deleted elsewhere, and nothing that a page of the history can't know", () => {
  const requestedAt = at(0);
  const page = [job({ id: "b", generationId: "h", createdAt: at(90) })];
  const isDropped = (fields: Partial<GenerationJob>, complete = false) =>
    isPrunableJob(job(fields), page, { requestedAt, complete });
  // Made 60 minutes ago, it lies between the page's oldest job at 90 and the request, so the page
  // would have shown it.
  expect(isDropped({ createdAt: at(60) })).toBe(true);
  expect(isDropped({ createdAt: at(60), status: "pending" })).toBe(false);
  expect(isDropped({ createdAt: at(60), generationId: null })).toBe(false);
  expect(isDropped({ createdAt: at(0) })).toBe(false);
  // Older than the page reaches, it may stand on a later one, unless the history is complete.
  expect(isDropped({ createdAt: at(120) })).toBe(false);
  expect(isDropped({ createdAt: at(120) }, true)).toBe(true);
});

it("keeps the records of jobs that say the same", () => {
  const old = [job(), job({ id: "b", generationId: "h" })];
  const copy = old.map((one) => ({ ...one, styleReference: false }));
  // A false flag says the same as a missing one, and with nothing changed even the array stays the
  // same object.
  expect(reuseUnchangedJobs(old, copy)).toBe(old);
  const next = reuseUnchangedJobs(old, [{ ...copy[0]!, status: "failed" }, copy[1]!]);
  expect([next[0] === old[0], next[1] === old[1]]).toEqual([false, true]);
});
