import { expect, test } from "vitest";
import { createSlots, emptySlots, lendSlots, NEEDED, provide } from ".";

test("a place is filled once; who leaves it leaves the stand-in", () => {
  const slots = createSlots<Record<"greet" | "part", () => string>>("test", {
    greet: () => "nobody",
    part: () => "nobody",
  });
  expect(emptySlots()).toEqual(["test.greet", "test.part"]);
  const leave = provide(slots, { greet: () => "Ada" });
  // Owners are checked before anything is assigned, so "part" stays open though it is named first.
  expect(() => provide(slots, { part: () => "Bob", greet: () => "Bob" })).toThrow(
    '"test.greet" is provided twice',
  );
  expect([slots.greet(), slots.part(), emptySlots()]).toEqual(["Ada", "nobody", ["test.part"]]);
  const giveBack = lendSlots(slots, { greet: () => "a test" });
  expect(slots.greet()).toBe("a test");
  // Lent members go back first: leaving skips a member that no longer holds what its provider put
  // there.
  giveBack();
  leave();
  expect([slots.greet(), emptySlots().length]).toEqual(["nobody", 2]);
});

test("what must be there says so when it is asked for too early", () => {
  const slots = createSlots<{ save(): string }>("project", { save: NEEDED });
  expect(slots.save).toThrow('"project.save" is asked for before anybody provides it');
  provide(slots, { save: () => "saved" });
  expect(slots.save()).toBe("saved");
});
