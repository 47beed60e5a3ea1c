/** A browser has six connections to a service for everything: whoever likes something mustn't wait behind pictures. */
const PICTURES_AT_ONCE = 5;
/** One connection carries as many as a service can send. */
const MANY_AT_ONCE = 40;
/** A picture that never comes must not keep the others from coming. */
const LONGEST_TURN_MS = 10_000;

interface Turn {
  rank(): number;
  begin(): void;
}
const waiting = new Set<Turn>();
let running = 0;
let isPlanned = false;

let most = 0;
function atOnce(): number {
  if (most) return most;
  const [page] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
  most = /^h[23]/.test(page?.nextHopProtocol ?? "") ? MANY_AT_ONCE : PICTURES_AT_ONCE;
  return most;
}

function plan(): void {
  if (isPlanned) return;
  isPlanned = true;
  queueMicrotask(() => {
    isPlanned = false;
    while (running < atOnce() && waiting.size > 0) {
      const next = [...waiting].reduce((best, turn) => (turn.rank() < best.rank() ? turn : best));
      waiting.delete(next);
      next.begin();
    }
  });
}

/** Starts to load a picture when it is its turn, the lowest rank first; to be called back once it is there, or unwanted. */
export function takePictureTurn(rank: () => number, start: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isOver = false;
  const turn = {
    rank,
    begin() {
      running++;
      timer = setTimeout(end, LONGEST_TURN_MS);
      start();
    },
  };
  function end(): void {
    if (isOver) return;
    isOver = true;
    if (waiting.delete(turn)) return;
    clearTimeout(timer);
    running--;
    plan();
  }
  waiting.add(turn);
  plan();
  return end;
}
