/*
 * Runs showQuestions with a real Desk and hand-made views, whose signals the tests fire themselves
 * to play a dialog that ends late, is closed by the person or crashes. A question opens a dialog
 * and deafens the tab; once no question is open, the dialog leaves and the tab hears again.
 */
import { expect, it } from "vitest";
import { Desk } from "./desk";
import type { Surroundings } from "./desk-page";
import { showQuestions } from "./questions";
import { signalSource } from "./signal";
import type { Store } from "./store";

/** A desk whose dialogs are pages that end when the test says so. */
function setUp(open: () => Promise<void> = async () => {}) {
  const desk = new Desk({ openAddress() {}, openPath() {}, prefersDark: () => false });
  const makeView = () => {
    const [gone, processGone] = [signalSource(), signalSource()];
    const view = {
      isDeaf: false,
      isLeaving: false,
      setDeaf: (on: boolean) => {
        view.isDeaf = on;
      },
      picture: async () => null,
      open,
      bringToFront: async () => {},
      leave: async () => {
        view.isLeaving = true;
      },
      onGone: gone.on,
      onProcessGone: processGone.on,
      gone,
      processGone,
    };
    return view;
  };
  const tab = makeView();
  const dialogs: ReturnType<typeof makeView>[] = [];
  const openView = () => {
    dialogs.push(makeView());
    return dialogs.at(-1);
  };
  const around = { panes: [{ gone: false, top: tab }] } as unknown as Surroundings;
  showQuestions(desk, around, () => ({ openView }) as unknown as Store, "http://desk");
  const ask = () => desk.askPerson({ look: "info", message: "Well?", buttons: ["Yes", "No"] });
  return { desk, tab, dialogs, ask };
}

it("asks the next question though the last one's dialog has not gone yet", async () => {
  const { desk, tab, dialogs, ask } = setUp();
  const first = ask();
  desk.answer(0);
  expect(await first).toBe(0);
  const second = ask();
  expect(dialogs.map(({ isLeaving }) => isLeaving)).toEqual([true, false]);
  // The late end of the first dialog must neither answer the second question nor let the tab hear
  // again.
  dialogs[0]!.gone.tell();
  expect([desk.openQuestions.length, tab.isDeaf]).toEqual([1, true]);
  // The person closes the dialog.
  dialogs[1]!.gone.tell();
  // Closing the dialog answers with null, which comes out as 1, the place of "No".
  expect([await second, tab.isDeaf]).toEqual([1, false]);
});

it("keeps nobody waiting for a dialog that can't be shown", async () => {
  const failing = setUp(() => Promise.reject(new Error("no page")));
  // The view's leave only sets a flag here, so this question stays open and nobody awaits it.
  failing.ask();
  await expect.poll(() => failing.dialogs[0]!.isLeaving).toBe(true);
  const crashing = setUp();
  crashing.ask();
  crashing.dialogs[0]!.processGone.tell();
  expect(crashing.dialogs[0]!.isLeaving).toBe(true);
});
