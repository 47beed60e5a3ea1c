/** In points of the whole desktop. */
export interface Rect {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface ScreenFacts {
  id: string;
  name: string;
  primary: boolean;
  bounds: Rect;
  /** Pixels in a point. */
  scale: number;
}

/** A window of another program. */
export interface WindowFacts {
  id: string;
  name: string;
  bounds: Rect;
  /** False while it is minimised or on another desktop. */
  onScreen: boolean;
}

export interface PointerSample {
  /** Since the epoch. */
  timeMs: number;
  x: number;
  y: number;
  event?: "down" | "up";
  /** The shape's name, where it is known. */
  cursor?: string;
}

/** The person's displays, and the pointer on them. */
export interface Screens {
  all(): Promise<ScreenFacts[]>;
  /** What a display shows now, fitted into a square, as a PNG; null when nobody can tell. */
  thumbnail(screen: ScreenFacts, side: number): Promise<Uint8Array | null>;
  /** In the order in which they were opened; none where nobody can tell. */
  windows(): Promise<WindowFacts[]>;
  /** Null once it is closed. */
  window(id: string): Promise<WindowFacts | null>;
  windowThumbnail(id: string, side: number): Promise<Uint8Array | null>;
  raiseWindow(id: string): Promise<void>;
  /** Answers the function that ends it. Null where the pointer can't be followed. */
  followPointer(intervalMs: number, told: (sample: PointerSample) => void): Promise<(() => void) | null>;
}

export const scaled = ({ x, y, width, height }: Rect, by: number): Rect => ({
  x: Math.round(x * by),
  y: Math.round(y * by),
  width: Math.round(width * by),
  height: Math.round(height * by),
});

const overlap = (a: Rect, b: Rect) =>
  Math.max(0, Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x)) *
  Math.max(0, Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y));

export const primaryScreen = (screens: readonly ScreenFacts[]): ScreenFacts =>
  screens.find(({ primary }) => primary) ?? screens[0]!;

/** The screen that most of the area lies on. */
export function screenAround(screens: readonly ScreenFacts[], area: Rect): ScreenFacts {
  let best = primaryScreen(screens);
  for (const screen of screens) {
    if (overlap(screen.bounds, area) > overlap(best.bounds, area)) best = screen;
  }
  return best;
}

const UNSEEN: ScreenFacts = {
  id: "0",
  name: "Screen",
  primary: true,
  bounds: { x: 0, y: 0, width: 1920, height: 1080 },
  scale: 1,
};

/** Where there is no display, or none that other programs may ask about. */
export const unseenScreens = (screens: readonly ScreenFacts[] = [UNSEEN]): Screens => ({
  all: async () => [...screens],
  thumbnail: async () => null,
  windows: async () => [],
  window: async () => null,
  windowThumbnail: async () => null,
  raiseWindow: async () => {},
  followPointer: async () => null,
});
