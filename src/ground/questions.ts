import type { Desk } from "./desk";
import type { Surroundings } from "./desk-page";
import type { PageView } from "./page-view";
import type { Store } from "./store";

/** A page that is busy may not show itself; its dialog comes all the same. */
const PICTURE_LIMIT_MS = 1000;

/** A dialog comes to the person, over a picture of what they were at, until every question has its answer. */
export function showQuestions(desk: Desk, around: Surroundings, store: () => Store, address: string) {
  const topView = () => around.panes.find((pane) => !pane.gone)?.top;
  let shown: PageView | null = null;
  /** Until the dialog stands, what the person types already is not for the page. */
  let deaf: PageView | undefined;
  const deafen = (view: PageView | undefined) => {
    if (view === deaf) return;
    deaf?.setDeaf(false);
    view?.setDeaf(true);
    deaf = view;
  };
  const show = async (view: PageView) => {
    const picture = topView()
      ?.picture()
      .catch(() => null);
    const late = new Promise<null>((give) => setTimeout(give, PICTURE_LIMIT_MS, null));
    around.behind = (await Promise.race([picture, late]))?.png ?? null;
    await view.open(`${address}&dialog`);
    if (shown === view) await view.bringToFront();
  };
  desk.onChange(() => {
    deafen(desk.openQuestions.length ? (deaf ?? topView()) : undefined);
    if (desk.openQuestions.length && !shown) {
      const view = store().openView({});
      shown = view;
      view.onGone(() => {
        // Another dialog may have the next question already.
        if (shown !== view) return;
        shown = null;
        // The person closed the dialog itself.
        while (desk.openQuestions.length && desk.answer(null));
      });
      // Whoever can't be asked would wait for ever, in front of a page that hears nothing.
      const giveUp = () => view.leave("force");
      view.onProcessGone(giveUp);
      show(view).catch(giveUp);
    } else if (!desk.openQuestions.length && shown) {
      const view = shown;
      shown = null;
      topView()?.bringToFront();
      view.leave("force");
    }
  });
}
