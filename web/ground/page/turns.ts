/** The longest that work in steps holds the page. */
const TURN_MS = 8;

/** After everything that the person sees or does; unlike a timer also in a page behind others. */
const nextTurn = () =>
  new Promise<void>((go) => {
    // Not every browser has a scheduler.
    if (typeof scheduler === "undefined") setTimeout(go);
    else void scheduler.postTask(go, { priority: "background" });
  });

/** For long work: what it gives is awaited between two steps, and lets the page have its turn when it is time. */
export function createTurns(): () => Promise<void> {
  let began = performance.now();
  return async () => {
    if (performance.now() - began < TURN_MS) return;
    await nextTurn();
    began = performance.now();
  };
}

/** The page's next frame; a covered page, which shows none, goes on slowly. */
export const nextPageFrame = (): Promise<void> =>
  new Promise((resolve) => {
    const timer = setTimeout(resolve, 2000);
    requestAnimationFrame(() => {
      clearTimeout(timer);
      resolve();
    });
  });
