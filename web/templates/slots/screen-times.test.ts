/*
 * Checks how trims become bars and plays, and how drags, cuts and removals make new trims. The
 * result of one edit is often fed into the next, because a later edit depends on the stretches and
 * the `repeats` mark that the earlier one left.
 */
import { expect, test } from "vitest";
import { normalizeSlotTrim } from "./edits";
import { barsOf, dragBar, type Grip, playsOf, removeBar, type ScreenFilm, splitPlay } from "./screen-times";
import { trimmedSourceTime } from "./timing";

const film = (trim: ScreenFilm["trim"] = null): ScreenFilm => ({ trim, seconds: 4, total: 10 });

test("a film repeats from its start to the end, and what is dragged back to that is no trim", () => {
  expect(barsOf(film())).toEqual([{ at: 0, end: 10 }]);
  // A round takes 4 s, so plays begin at 1, 5 and 9, and the last one is cut to the second that is
  // left before 10.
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
  // Only 10 of the 20 s are seen, so the end goes from 10 to 9, not from 20 to 19.
  expect(dragBar(long, 0, "out", -1)).toEqual({ in: 0, out: 9 });
  expect(dragBar(long, 0, "out", 1)).toBeNull();
});

test("a cut takes nothing away: the film goes on beginning anew, also in a template that gets longer", () => {
  // 5 s is one second into the second round, so the film is cut at 1.
  const cut = splitPlay(film(), 5)!;
  expect(cut.segments).toEqual([
    { at: 0, in: 0, out: 1 },
    { at: 1, in: 1, out: 4 },
  ]);
  for (const total of [10, 25]) {
    const [before, after] = [null, cut].map(
      (trim) => (time: number) => trimmedSourceTime(time, trim, time) % 4,
    );
    for (let time = 0.01; time < total; time += 0.05) expect(after(time)).toBeCloseTo(before(time), 5);
    const shown = barsOf({ ...film(cut), total });
    expect([shown[2], shown.at(-1)!.end]).toEqual([{ at: 4, end: 5 }, total]);
  }
  // This is 0.005 s behind the cut in the second round, within the margin of 0.01 s where nothing
  // is split.
  expect(splitPlay(film(cut), 5.005)).toBeNull();
});

test("what was cut out is gone, and a film that has ended rests at its last picture", () => {
  const whole = { trim: null, seconds: 10, total: 10 };
  // The run fills all 10 s, so nobody sees it begin anew and the drag drops `repeats`.
  const shorter = dragBar({ ...whole, trim: splitPlay(whole, 4) }, 0, "out", -1);
  const closed = dragBar({ ...whole, trim: shorter }, 1, "move", -5);
  expect(closed).toEqual({
    segments: [
      { at: 0, in: 0, out: 3 },
      { at: 3, in: 4, out: 10 },
    ],
  });
  // At 3 s the second stretch begins with second 4 of the film. It ends at 9 s, so 9.5 s rests
  // just before 10.
  expect([2.5, 3, 9.5].map((time) => trimmedSourceTime(time, closed, time))).toEqual([2.5, 4, 9.999]);
  // One that is seen to begin anew still does.
  const again = film(splitPlay(film(), 1));
  // Bar 2 is the first stretch seen again in the second round: 2 % 2 = 0.
  expect(dragBar(again, 2, "out", -0.5)).toMatchObject({
    repeats: true,
    segments: [{ out: 0.5 }, { at: 1 }],
  });
  expect(removeBar(again, 1)).toEqual({ repeats: true, segments: [{ at: 0, in: 0, out: 1 }] });
});

test("stretches keep out of each other's way, however short they are", () => {
  const cut = film({
    segments: [
      { at: 0, in: 0, out: 4 },
      { at: 5, in: 1, out: 4 },
      { at: 8, in: 0, out: 2 },
    ],
  });
  const at = (index: number, grip: Grip, by: number) => dragBar(cut, index, grip, by)!.segments![index];
  expect(at(1, "move", -3).at).toBe(4);
  expect(at(0, "move", 3).at).toBe(1);
  expect(at(1, "in", -3)).toEqual({ at: 4, in: 0, out: 4 });
  // The film's own end at 4 stops this drag before the next stretch at 5 would.
  expect(at(0, "out", 3).out).toBe(4);
  // In a template that ends at 9 s its last stretch is seen for one second.
  expect(dragBar({ ...cut, total: 9 }, 2, "out", -0.5)?.segments?.[2].out).toBe(0.5);

  const long = { trim: null, seconds: 10, total: 10 };
  const first = { ...long, trim: splitPlay(long, 2) };
  // The middle stretch lasts 1/30 s, less than the usual least of 0.05 s. Its own length is the
  // least here, or a drag would stretch it into its neighbour.
  const thin = { ...long, trim: splitPlay(first, 2 + 1 / 30) };
  for (const grip of ["in", "out", "move"] as const) {
    for (const by of [-0.1, 0.1]) {
      const segments = dragBar(thin, 1, grip, by)!.segments!;
      expect(normalizeSlotTrim({ segments })?.segments, `${grip} ${by}`).toHaveLength(3);
    }
  }
});
