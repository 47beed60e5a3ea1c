/*
 * Checks that live drawing and film drawing place the falling cards alike. The live painter has
 * nothing to show until it calls repaint; the film painter can draw at once after prepare.
 */
import { expect, test, vi } from "vitest";
import { openDrop } from "./draw";

test("on the canvas cards fall as in a film, once their motion is there", async () => {
  const pictures = [{ placeholder: 1, width: 400, height: 500 }];
  const frame = { params: { seed: 77 }, slots: pictures, time: 2, width: 540, height: 675 };
  const context = new OffscreenCanvas(54, 67).getContext("2d")!;
  const repaint = vi.fn();
  const live = openDrop({ mode: "realtime", repaint });
  expect(live.draw(context, frame, pictures)).toEqual([]);
  await vi.waitFor(() => expect(repaint).toHaveBeenCalled());
  const shown = live.draw(context, frame, pictures);
  expect(shown).toHaveLength(12);
  live.release?.();

  // Another motion, so that the film's is simulated anew.
  for (let seed = 1; seed < 7; seed++) {
    // Six other seeds go through the film painter first, to push the earlier motion out of what is
    // kept.
    const other = openDrop({ mode: "offline", repaint });
    await other.prepare?.({}, 0);
    other.draw(context, { ...frame, params: { seed, count: 2 } }, pictures);
    other.release?.();
  }
  const film = openDrop({ mode: "offline", repaint });
  await film.prepare?.({}, 0);
  // Equal numbers here mean the simulation repeats exactly for the same input.
  expect(film.draw(context, frame, pictures)).toEqual(shown);
  film.release?.();
});
