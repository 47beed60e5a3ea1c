/*
 * Checks whom the leave guard asks and in which order, what a refusal or a rejection does, and how
 * simultaneous requests merge. The guard keeps its handlers in module state, so each test puts
 * their removers into one list, which is emptied after it.
 */
import { afterEach, expect, test, vi } from "vitest";
import {
  addCloseHandler,
  addLeaveHandler,
  type LeaveReason,
  prepareTabLeave,
  setPrimaryLeaveHandler,
  tabLeaving,
} from "./leave-guard";

const registered: (() => void)[] = [];
afterEach(() => {
  for (const remove of registered.splice(0)) remove();
});

const busy = { ok: false, reason: "Busy" } as const;
const failing = () => Promise.reject(new Error("disk"));

// A refusal ends a close at once, so nobody is asked after save refuses; a quit goes on to the
// end.
test.each<[LeaveReason, "save" | "sync" | "record" | null, unknown, string[]]>([
  ["close", null, { ok: true }, ["save", "sync", "record"]],
  ["navigate", null, { ok: true }, ["save", "sync"]],
  ["close", "save", busy, ["save"]],
  ["close", "record", busy, ["save", "sync", "record"]],
  ["quit", "save", { ok: true }, ["save", "sync", "record"]],
])("on %s, with %s refusing", async (reason, refusing, result, asked) => {
  const order: string[] = [];
  const part = (name: string) => () => {
    order.push(name);
    return name === refusing ? busy : ({ ok: true } as const);
  };
  registered.push(
    setPrimaryLeaveHandler(part("save")),
    addLeaveHandler(part("sync")),
    addCloseHandler(part("record")),
  );
  expect(await prepareTabLeave(reason)).toEqual(result);
  expect(order).toEqual(asked);
});

test("a failed save keeps the tab open", async () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  registered.push(setPrimaryLeaveHandler(failing));
  // The rejection comes back as a refusal, which a quit then ignores.
  expect(await prepareTabLeave()).toMatchObject({ ok: false, reason: expect.stringContaining("saved") });
  expect(await prepareTabLeave("quit")).toEqual({ ok: true });
  log.mockRestore();
});

test("two requests to close share one run", async () => {
  const save = vi.fn(async () => ({ ok: true }) as const);
  registered.push(setPrimaryLeaveHandler(save));
  // Neither call is awaited first, so the second finds the first still running and gets its
  // promise.
  const both = [prepareTabLeave(), prepareTabLeave()];
  expect(tabLeaving()).toBe(true);
  await Promise.all(both);
  expect([save.mock.calls.length, tabLeaving()]).toEqual([1, false]);
});
