/*
 * Checks confirmChange against a service that loses answers, and createLatestRun against
 * everything that can end a run early. The first test counts the writes that really took place.
 * The second collects what was applied and what was reported in two lists, and compares them once
 * all runs have settled.
 */
import { createRoot, createSignal } from "solid-js";
import { expect, it } from "vitest";
import { confirmChange, type Standing } from "./confirm";
import { createLatestRun, TimeoutError } from "./latest";

/** A value on a service that loses every third answer, of reads and writes alike. */
function createLossyValue() {
  // One counter serves reads and writes, so which answer is lost depends on the order of all the
  // calls before it.
  let [value, asked, writes] = ["before", 0, 0];
  const answer = async <T>(told: T): Promise<T> => {
    if (++asked % 3 === 0) throw new Error("Lost");
    return told;
  };
  return {
    read: () => answer(value),
    write(next: string) {
      writes++;
      // The value changes before the answer can be lost, so a write that rejects has still taken
      // effect.
      value = next;
      return answer(null);
    },
    truth: () => ({ value, writes }),
  };
}

it("makes a change once, however many answers are lost", async () => {
  const service = createLossyValue();
  const change = () =>
    confirmChange(new AbortController().signal, {
      read: service.read,
      compare: (found): Standing => (found === "after" ? "done" : found === "before" ? "open" : "changed"),
      write: () => service.write("after"),
    });
  // Answers 1 (read) and 2 (write) arrive, and 3, the second read, is lost. The next call's read
  // is answer 4: it finds "after" and returns without writing, which leaves writes at 1.
  await expect(change()).rejects.toThrow("Lost");
  expect(await change()).toMatchObject({ standing: "done", found: "after" });
  expect(service.truth()).toEqual({ value: "after", writes: 1 });
});

it("applies only the newest work of the person who looks on, and ends what never comes", async () => {
  const applied: string[] = [];
  const errors: unknown[] = [];
  const never = new Promise<void>(() => {});
  await createRoot(async (dispose) => {
    const [viewer, setViewer] = createSignal({ id: "ada" });
    const latest = createLatestRun(
      () => viewer().id,
      () => applied.push("new viewer"),
    );
    // A new object with the same id must not count as a new viewer, or "new viewer" would be
    // applied twice.
    setViewer({ id: "ada" });
    const work = (name: string, ready: Promise<void>) => async (signal: AbortSignal) => {
      await ready;
      if (!signal.aborted) applied.push(name);
    };
    let finish!: () => void;
    const first = latest.run(work("first", new Promise((resolve) => (finish = resolve))), (e) =>
      errors.push(e),
    );
    const second = latest.run(work("second", Promise.resolve()), (e) => errors.push(e));
    // The first work resumes only now, after the second run has aborted its signal, so it applies
    // nothing.
    finish();
    await Promise.all([first, second]);
    const third = latest.run(work("third", never), (e) => errors.push(e));
    // The new viewer aborts the third run, which settles although its work never does, and reports
    // no error.
    setViewer({ id: "bo" });
    await third;
    // Nothing aborts this one, so its 10 ms run out and give the only error expected.
    await latest.run(work("late", never), (e) => errors.push(e), 10);
    dispose();
    // After disposal run returns before it calls the work at all.
    await latest.run(work("disposed", Promise.resolve()), (e) => errors.push(e));
  });
  expect(applied).toEqual(["second", "new viewer"]);
  expect(errors).toEqual([expect.any(TimeoutError)]);
});
