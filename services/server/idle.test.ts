import { expect, it } from "vitest";
import { whenIdle } from "./idle";

it("waits while this thread is busy, but not for longer than told", async () => {
  let isBusy = true;
  const work = () => isBusy && setImmediate(work);
  work();
  const latest = performance.now() + 300;
  await whenIdle(latest);
  expect(performance.now()).toBeGreaterThanOrEqual(latest);
  isBusy = false;
  const far = performance.now() + 60_000;
  await whenIdle(far);
  expect(performance.now()).toBeLessThan(far);
});
