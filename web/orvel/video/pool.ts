interface Watched {
  isVisible: boolean;
  since: number;
  isActive: boolean;
  select(isSelected: boolean): void;
}

/** A film that goes on loading keeps a connection, of which a browser has six for everything. */
const PLAYED_AT_ONCE = 4;
/** Whoever scrolls past needs no films. */
const REST_MS = 160;
const SEEN = 0.5;

const observeSeen = (tell: IntersectionObserverCallback) =>
  new IntersectionObserver(tell, { threshold: SEEN });

/** Chooses which of the films on screen play: the first ones that have stood there for a moment. */
export function createVideoPool(
  observe: (tell: IntersectionObserverCallback) => IntersectionObserver = observeSeen,
  limit = PLAYED_AT_ONCE,
  restMs = REST_MS,
) {
  const watched = new Map<Element, Watched>();
  let isEnabled = true;
  let movedAt = Number.NEGATIVE_INFINITY;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function choose(): void {
    clearTimeout(timer);
    const now = performance.now();
    const visible = isEnabled ? [...watched.values()].filter((one) => one.isVisible) : [];
    const waitOf = ({ since }: Watched) => Math.max(since, movedAt) + restMs - now;
    // What plays already needn't begin anew.
    const rested = visible.filter((one) => one.isActive || waitOf(one) <= 0);
    const chosen = new Set(rested.slice(0, limit));
    const changed = [...watched.values()].filter((one) => one.isActive !== chosen.has(one));
    // Those that end make room for those that begin.
    changed.sort((a, b) => Number(b.isActive) - Number(a.isActive));
    for (const one of changed) {
      one.isActive = !one.isActive;
      one.select(one.isActive);
    }
    const waits = visible.map(waitOf).filter((wait) => wait > 0);
    if (waits.length > 0) timer = setTimeout(choose, Math.max(1, Math.min(...waits)));
  }
  const observer = observe((entries) => {
    for (const { target, isIntersecting, intersectionRatio } of entries) {
      const one = watched.get(target);
      const isVisible = isIntersecting && intersectionRatio >= SEEN;
      if (!one || one.isVisible === isVisible) continue;
      one.isVisible = isVisible;
      one.since = performance.now();
    }
    choose();
  });

  return {
    /** Tells when the element's film is to play and when to end, until it is released. */
    watch(element: Element, select: (isSelected: boolean) => void): () => void {
      const one: Watched = { isVisible: false, since: 0, isActive: false, select };
      watched.set(element, one);
      observer.observe(element);
      return () => {
        if (watched.get(element) !== one) return;
        watched.delete(element);
        observer.unobserve(element);
        if (one.isActive) select(false);
        choose();
      };
    },
    /** The page moves: until it rests, no film begins, which would hold up everything else. */
    moved(): void {
      movedAt = performance.now();
    },
    enable(isOn: boolean): void {
      if (isEnabled === isOn) return;
      isEnabled = isOn;
      if (isOn) for (const one of watched.values()) one.since = performance.now();
      choose();
    },
    dispose(): void {
      isEnabled = false;
      choose();
      observer.disconnect();
      watched.clear();
    },
  };
}
export type VideoPool = ReturnType<typeof createVideoPool>;
