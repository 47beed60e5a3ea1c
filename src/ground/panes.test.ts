/*
 * A hide and a show that both come before the desktop is reached must arrive there in that order,
 * while the show before any hide must not arrive at all.
 */
import { expect, it } from "vitest";
import { Panes } from "./panes";

it("shows a window that was asked for while it was still being hidden", async () => {
  const shown: boolean[] = [];
  let reach = () => {};
  const desktop = new Promise<{ showMain(on: boolean): void }>((reached) => {
    reach = () => reached({ showMain: (on) => shown.push(on) });
  });
  const pane = new Panes(
    true,
    () => desktop,
    () => {},
  ).open({ size: { width: 800, height: 600 } });
  // One that was never hidden needs nobody to show it.
  pane.show();
  pane.hide();
  pane.show();
  reach();
  await expect.poll(() => shown).toEqual([false, true]);
});
