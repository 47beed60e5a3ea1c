import { CanvasSink, type InputVideoTrack, type WrappedCanvas } from "mediabunny";

/** A film that can't be read must not keep the others' pictures back for ever. */
const PATIENCE_MS = 2000;
const TURN_MS = 10_000;

/** Films whose picture at the playhead is still to come, and since when. */
const due = new Map<object, number>();
let waiting: (() => void)[] = [];

/** Tells whether a film still owes the playhead its picture; others wait for that. */
export function notePlayheadPicture(film: object, isDue: boolean): void {
  if (isDue) due.set(film, performance.now());
  else due.delete(film);
  if (due.size > 0) return;
  for (const goOn of waiting) goOn();
  waiting = [];
}

export function isPlayheadWaiting(): boolean {
  const latest = performance.now() - PATIENCE_MS;
  for (const since of due.values()) if (since > latest) return true;
  return false;
}

export async function playheadServed(): Promise<void> {
  if (!isPlayheadWaiting()) return;
  await new Promise<void>((resolve) => {
    waiting.push(resolve);
    setTimeout(resolve, PATIENCE_MS);
  });
}

async function* inTheirTime(seconds: readonly number[]) {
  for (const time of seconds) {
    await playheadServed();
    yield time;
  }
}

/** Single pictures are quick to make and don't stand in line behind whole films. */
const lastTurns = { single: Promise.resolve(), many: Promise.resolve() };

/**
 * Small pictures of a film at ascending times, for lists and strips, where nobody waits for them: one film is read
 * after another, once from end to end, and none while the playhead waits. What can't be decoded is left out.
 */
export async function* filmPictures(
  track: InputVideoTrack,
  size: { width: number; height: number },
  seconds: readonly number[],
): AsyncGenerator<WrappedCanvas, void, unknown> {
  const line = seconds.length > 1 ? "many" : "single";
  const turn = lastTurns[line];
  let endTurn = () => {};
  lastTurns[line] = new Promise((resolve) => {
    endTurn = resolve;
  });
  try {
    await turn;
    setTimeout(endTurn, TURN_MS);
    const sink = new CanvasSink(track, { ...size, fit: "cover" });
    let done = 0;
    while (done < seconds.length) {
      try {
        for await (const picture of sink.canvasesAtTimestamps(inTheirTime(seconds.slice(done)))) {
          done += 1;
          if (picture) yield picture;
        }
        return;
      } catch {
        done += 1;
      }
    }
  } finally {
    endTurn();
  }
}
