import { expect, it } from "vitest";
import { Turns } from "./turns";

it("lets people take turns, and gives nobody all places", async () => {
  const turns = new Turns({ atOnce: 2, forOne: 1, waiting: 2 });
  const done: string[] = [];
  const ends: (() => void)[] = [];
  const work = (asker: string, name: string) =>
    turns.take(async () => {
      await new Promise<void>((end) => ends.push(end));
      done.push(name);
    }, asker);
  const all = [work("ada", "a1"), work("ada", "a2"), work("ada", "a3")];
  await expect(work("ada", "a4")).rejects.toMatchObject({ status: 429 });
  all.push(work("ben", "b1"), work("ben", "b2"));
  while (done.length < 5) {
    ends.shift()!();
    await new Promise((next) => setTimeout(next));
  }
  await Promise.all(all);
  expect(done).toEqual(["a1", "b1", "a2", "b2", "a3"]);
});
