/*
 * Checks the arithmetic of the camera path on three pins: from 1, 1 to 5, 3 in half the time, and
 * back in the other half. Most results are compared as rounded seconds of each way, because the
 * pins themselves store only shares of the travel time.
 */
import { EASE_LINEAR } from "@templates/draw/easing";
import { waypoints } from "@templates/draw/waypoints";
import { expect, test } from "vitest";
import { addTourPin, removeTourPin, setTourLegDuration, tourLegSeconds, tourPositionAt } from "./pins";

const there = waypoints([1, 1, 0], [5, 3, 0.5], [1, 1, 1]);
const timing = { duration: 10, delay: 0 };
const secondsOf = ({ pins, duration }: { pins: typeof there; duration: number }, delay = 0) =>
  pins.slice(1).map((_, at) => Math.round(tourLegSeconds(pins, at + 1, { duration, delay }) * 1000) / 1000);

test("the camera travels from pin to pin and back", () => {
  const at = (time: number, delay = 0) => {
    // A duration of 0 falls back to 17.6 seconds, so each of the two ways takes 8.8, and 4.4 is
    // the middle of the first.
    const { c, r, stop } = tourPositionAt(there, { duration: 0, delay }, EASE_LINEAR, time);
    return [Math.round(c * 100) / 100, Math.round(r * 100) / 100, stop];
  };
  expect(at(4.4)).toEqual([3, 2, null]);
  expect(at(13.2)).toEqual([3, 2, null]);
  expect(at(0.9, 1)).toEqual([1, 1, 0]);
  expect(at(17.5)[2]).toBe(0);
});

test("a new pin lets the others keep the times that a person set", () => {
  const added = addTourPin(there, { c: 6, r: 0 }, timing);
  expect([added.index, added.duration, ...secondsOf(added)]).toEqual([2, 10, 3.333, 3.333, 3.333]);
  // One second of rest on each of two ways leaves 8 of 10 seconds for travel; the third way brings
  // its own rest, so 8 + 3 = 11.
  expect(addTourPin(there, { c: 6, r: 0 }, { ...timing, delay: 1 }).duration).toBe(11);

  const set = setTourLegDuration(there, 1, 6, timing)!;
  expect([set.duration, ...secondsOf(set)]).toEqual([11, 6, 5]);
  // The 6 seconds that were set stay, and the two new ways share the other 5 of 11.
  const kept = addTourPin(set.pins, { c: 6, r: 0 }, { ...timing, ...set });
  expect([kept.duration, ...secondsOf(kept)]).toEqual([11, 6, 2.5, 2.5]);
  expect(setTourLegDuration(there, 0, 6, timing)).toBeNull();
  expect(setTourLegDuration(there, 1, -1, timing)).toBeNull();
});

test("without a pin the path closes again", () => {
  const tour = addTourPin(there, { c: 6, r: 0 }, timing);
  const first = removeTourPin(tour.pins, 0, timing)!;
  expect(first.pins.map(({ c, r }) => [c, r])).toEqual([
    [5, 3],
    [6, 0],
    [5, 3],
  ]);
  expect([first.duration, ...secondsOf(first)]).toEqual([10, 5, 5]);
  const alone = removeTourPin(there, 1, timing)!;
  expect(alone.pins).toHaveLength(2);
  expect(removeTourPin(alone.pins, 0, timing)).toBeNull();
  expect(removeTourPin(there, 2, timing)).toBeNull();
});
