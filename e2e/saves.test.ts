/*
 * Lets five people save 30 times from two devices, 300 tries in total, and wants more than 50
 * confirmed.
 */
import { expect, test } from "vitest";
import { saveTogether } from "./saving-crowd";

test("people who save at once lose nothing while connections break and the service is killed", async () => {
  const { faults, killed, saved } = await saveTogether({
    people: 5,
    saves: 30,
    kills: 2,
    seed: 7,
  });
  expect(faults).toEqual([]);
  expect(killed).toBe(2);
  expect(saved).toBeGreaterThan(50);
});
