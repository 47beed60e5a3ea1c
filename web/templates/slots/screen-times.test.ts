import { expect, test } from "vitest";
import { barsOf, dragBar, playsOf, type ScreenFilm, splitPlay } from "./screen-times";

const film = (trim: ScreenFilm["trim"] = null): ScreenFilm => ({ trim, seconds: 4, total: 10 });

test("a film repeats from its start to the end, and what is dragged back to that is no trim", () => {
  expect(barsOf(film())).toEqual([{ at: 0, end: 10 }]);
  expect(playsOf(film({ startAt: 1 }))).toEqual([
    { at: 1, in: 0, out: 4 },
    { at: 5, in: 0, out: 4 },
    { at: 9, in: 0, out: 1 },
  ]);
  const later = dragBar(film(), 0, "move", 3);
  expect(later).toEqual({ startAt: 3 });
  expect(dragBar(film(later), 0, "move", -2.98)).toBeNull();
  // Its start can't show what lies before the film.
  expect(dragBar(film({ in: 1, out: 3, startAt: 2 }), 0, "in", -5)).toEqual({ startAt: 1, in: 0, out: 3 });
  expect(dragBar(film({ in: 1, out: 3 }), 0, "out", 9)).toEqual({ in: 1, out: 4 });
  const long = { trim: null, seconds: 20, total: 10 };
  expect(dragBar(long, 0, "out", -1)).toEqual({ in: 0, out: 9 });
  expect(dragBar(long, 0, "out", 1)).toBeNull();
});

test("a cut makes stretches of every play, which keep out of each other's way", () => {
  const cut = splitPlay(film(), 5)!;
  expect(cut.segments).toEqual([
    { at: 0, in: 0, out: 4 },
    { at: 4, in: 0, out: 1 },
    { at: 5, in: 1, out: 4 },
    { at: 8, in: 0, out: 2 },
  ]);
  expect(splitPlay(film(cut), 5.005)).toBeNull();
  const gap = film({ segments: [cut.segments![0], cut.segments![2]] });
  expect(dragBar(gap, 1, "move", -3)?.segments?.[1].at).toBe(4);
  expect(dragBar(gap, 0, "move", 3)?.segments?.[0].at).toBe(1);
  expect(dragBar(gap, 1, "in", -3)?.segments?.[1]).toEqual({ at: 4, in: 0, out: 4 });
  expect(dragBar(gap, 0, "out", 3)?.segments?.[0].out).toBe(4);
  // In a template that ends at 9 s its last stretch is seen for one second.
  expect(dragBar({ ...film(cut), total: 9 }, 3, "out", -0.5)?.segments?.[3].out).toBe(0.5);
});
