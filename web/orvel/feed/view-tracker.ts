/*
 * Measures how long feed cards are really looked at and reports an impression and a dwell for each
 * placement, besides the actions a person takes. The observer says how much of a card shows; a
 * look runs while the card is in view, its picture is ready and the page is visible. start opens a
 * look and sets the timer for the impression, end closes it and tells the dwell. Cards are keyed
 * by placement id, so what was told outlives their elements.
 */
import { createLazyIntersectionObserver } from "@ui/controls";
import { type FeedEventType, type FeedTarget, later, type RawFeedEvent, type Schedule } from "./events";
import type { FeedEntry } from "./format";

/** A card counts as seen after so long. */
const SEEN_MS = 1000;
/** Half of the card, or a card over half of the window. */
const SEEN_SHARE = 0.5;

export interface FeedObservation {
  /** The share of the card that is in the window. */
  ratio: number;
  intersecting: boolean;
  /** The share of the window that the card covers. */
  viewportRatio: number;
}
export interface FeedObserver {
  observe(element: Element): void;
  unobserve(element: Element): void;
  disconnect(): void;
}
type ObserveFeed = (tell: (element: Element, seen: FeedObservation) => void) => FeedObserver;

/**
 * One element's state. A new element for the same placement gets a fresh one; what has to last
 * longer stands in the tracker's sets.
 */
export interface FeedExposure {
  target: FeedTarget;
  node: Element;
  /** Its picture is there. */
  displayReady: boolean;
  inView: boolean;
  ratio: number;
  /**
   * Goes back to nought together with visibleMs, so it belongs to the same look.
   */
  maxRatio: number;
  /** When the present look at it began. */
  visibleSince: number | null;
  /** What hasn't been told yet. */
  visibleMs: number;
  /**
   * Does nothing at first and may be called again after it has run, so end needn't ask whether a
   * timer is set.
   */
  cancelQualification: () => void;
}

/**
 * An entry without a placement can't be reported, so callers skip it on null.
 */
const targetOf = ({ placement, targetType, targetId }: FeedEntry): FeedTarget | null => {
  if (!placement) return null;
  const { placementId, requestId, snapshotId } = placement;
  return { targetType, targetId, placement: { placementId, requestId, snapshotId } };
};

/** Tells of each card once that it was seen, and once for how long. */
export function createFeedViewTracker({
  report,
  visible,
  now,
  occurredAt,
  observe,
  schedule = later,
}: {
  report: (event: RawFeedEvent) => unknown;
  /** Whether the page is. */
  visible: () => boolean;
  now: () => number;
  occurredAt: () => string;
  observe: ObserveFeed;
  schedule?: Schedule;
}) {
  const exposures = new Map<string, FeedExposure>();
  const byNode = new WeakMap<Element, FeedExposure>();
  // Remembers pictures that were ready before their card was registered, or whose card has since
  // got another element.
  const ready = new Set<string>();
  const impressed = new Set<string>();
  const dwelled = new Set<string>();

  const tell = (type: FeedEventType, { target, maxRatio }: FeedExposure, visibleMs: number) =>
    report({
      type,
      target,
      occurredAt: occurredAt(),
      maxVisibilityPercent: Math.min(100, Math.max(0, maxRatio * 100)),
      visibleMs,
    });
  const canBeSeen = ({ displayReady, inView }: FeedExposure) => displayReady && inView && visible();

  // Harmless to call again: a look that is running keeps its beginning.
  function start(exposure: FeedExposure): void {
    if (exposure.visibleSince !== null || !canBeSeen(exposure)) return;
    const begun = now();
    exposure.visibleSince = begun;
    exposure.maxRatio = Math.max(exposure.maxRatio, exposure.ratio);
    const { placementId } = exposure.target.placement;
    if (impressed.has(placementId)) return;
    exposure.cancelQualification = schedule(() => {
      // Things may have changed while the timer ran, so every condition is asked once more.
      if (exposure.visibleSince === null || !canBeSeen(exposure) || impressed.has(placementId)) return;
      impressed.add(placementId);
      // The timer and now() may differ by a little: a measured 999.6 is told as 1000.
      tell("feed.impression", exposure, Math.max(SEEN_MS, now() - exposure.visibleSince));
    }, SEEN_MS);
  }
  // A look that ends before the impression is thrown away, so two looks of 600 ms don't add up to
  // one. A look of 4200 ms gives an impression after 1000 and a dwell of 4200 at its end.
  function end(exposure: FeedExposure): void {
    if (exposure.visibleSince !== null) {
      exposure.visibleMs += Math.max(0, now() - exposure.visibleSince);
      exposure.visibleSince = null;
    }
    exposure.cancelQualification();
    if (exposure.visibleMs === 0) return;
    const { placementId } = exposure.target.placement;
    if (impressed.has(placementId) && !dwelled.has(placementId)) {
      dwelled.add(placementId);
      tell("feed.dwell", exposure, exposure.visibleMs);
    }
    exposure.visibleMs = 0;
    exposure.maxRatio = 0;
  }

  const observer = observe((node, { ratio, intersecting, viewportRatio }) => {
    const exposure = byNode.get(node);
    if (!exposure) return;
    exposure.ratio = ratio;
    exposure.maxRatio = Math.max(exposure.maxRatio, ratio);
    // A card of 2000 px in a window of 800 never shows more than 0.4 of itself, yet covers the
    // whole window; the second share lets it count.
    exposure.inView = intersecting && (ratio >= SEEN_SHARE || viewportRatio >= SEEN_SHARE);
    if (exposure.inView) start(exposure);
    else end(exposure);
  });

  function unregister(placementId: string): void {
    const exposure = exposures.get(placementId);
    if (!exposure) return;
    observer.unobserve(exposure.node);
    byNode.delete(exposure.node);
    // Closes the running look, so its dwell is still told when the card goes.
    end(exposure);
    exposures.delete(placementId);
  }
  // inView is left as it was, so resume can begin new looks without word from the observer.
  const pause = () => {
    for (const exposure of exposures.values()) end(exposure);
  };

  return {
    /** Null ends it. */
    register(node: Element | null, entry: FeedEntry): void {
      const target = targetOf(entry);
      if (!target) return;
      const { placementId } = target.placement;
      const known = exposures.get(placementId);
      // The same element again only brings a newer target; a look in progress goes on.
      if (node && known?.node === node) {
        known.target = target;
        return;
      }
      unregister(placementId);
      if (!node) return;
      const exposure: FeedExposure = {
        ...{ target, node, displayReady: ready.has(placementId), inView: false, ratio: 0, maxRatio: 0 },
        ...{ visibleSince: null, visibleMs: 0, cancelQualification() {} },
      };
      exposures.set(placementId, exposure);
      byNode.set(node, exposure);
      // Comes last, since the observer's callback finds the exposure through byNode.
      observer.observe(node);
    },
    markDisplayReady({ placement }: FeedEntry): void {
      if (!placement) return;
      ready.add(placement.placementId);
      const exposure = exposures.get(placement.placementId);
      if (!exposure) return;
      exposure.displayReady = true;
      start(exposure);
    },
    recordAction(
      entry: FeedEntry,
      type: FeedEventType,
      { destinationBoardId }: { destinationBoardId?: string } = {},
    ): void {
      const target = targetOf(entry);
      if (target) report({ type, target, occurredAt: occurredAt(), destinationBoardId });
    },
    pause,
    resume(): void {
      if (visible()) for (const exposure of exposures.values()) start(exposure);
    },
    dispose(): void {
      // No more observations can open a look after this; pause then tells the dwells still due.
      observer.disconnect();
      pause();
    },
  };
}
export type FeedViewTracker = ReturnType<typeof createFeedViewTracker>;

/**
 * Gives 21 thresholds from 0 to 1. For a card of 2000 px that is word about every 100 px, fine
 * enough to judge the share of the window too.
 */
const STEPS = 20;

/** Watches cards as they pass the window of what scrolls. */
export const observeFeedIn =
  (scroller: () => Element): ObserveFeed =>
  (tell) =>
    createLazyIntersectionObserver(
      (entries) => {
        for (const { target, intersectionRatio, isIntersecting, intersectionRect, rootBounds } of entries) {
          tell(target, {
            ratio: intersectionRatio,
            intersecting: isIntersecting,
            viewportRatio: intersectionRect.height / (rootBounds?.height || innerHeight),
          });
        }
      },
      () => ({ root: scroller(), threshold: Array.from({ length: STEPS + 1 }, (_, step) => step / STEPS) }),
    );
