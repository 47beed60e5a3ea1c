import type { pageFilms } from "./films";

/**
 * How a page gets the picture of a screen: an area of the whole desktop, in pixels; by the system's own dialog; drawn,
 * where there is no screen; or not at all.
 */
export type Capture =
  | { desktop: { x: number; y: number; width: number; height: number } }
  | { drawn: { width: number; height: number } }
  | "system"
  | null;

/** In the page's own world: the process decides which screen a page sees, and how. Answers what hears of that. */
export function pageCapture(
  say: (message: { capturing: boolean }) => void,
  withoutKeys: <T>(action: () => Promise<T>) => Promise<T>,
  films: ReturnType<typeof pageFilms>,
): (how: Capture) => void {
  const devices = navigator.mediaDevices as MediaDevices | undefined;
  const waiting: ((how: Capture) => void)[] = [];
  const hear = (how: Capture) => waiting.shift()?.(how);
  if (!devices?.getDisplayMedia) return hear;
  const askSystem = devices.getDisplayMedia.bind(devices);
  const askDevice = devices.getUserMedia.bind(devices);

  const openDesktop = async () => {
    const mandatory = {
      chromeMediaSource: "screen",
      maxWidth: 16384,
      maxHeight: 16384,
      minFrameRate: 60,
      maxFrameRate: 60,
    };
    const wanted = { video: { mandatory } } as unknown as MediaStreamConstraints;
    // The engine asks whether to share the screen; the process answers with a key that no page may hear.
    const [track] = (await withoutKeys(() => askDevice(wanted))).getVideoTracks();
    return track!;
  };
  /** Without a screen: a clock that runs, so that each picture differs. */
  const draw = ({ width, height }: { width: number; height: number }) => {
    const canvas = document.createElement("canvas");
    Object.assign(canvas, { width, height });
    const context = canvas.getContext("2d")!;
    const [track] = canvas.captureStream(30).getVideoTracks();
    const timer = setInterval(() => {
      if (track!.readyState === "ended") return clearInterval(timer);
      const now = Date.now();
      context.fillStyle = "#204060";
      context.fillRect(0, 0, width, height);
      context.fillStyle = "#ffffff";
      context.fillRect(((now % 2000) / 2000) * width, height / 3, width / 20, height / 3);
    }, 33);
    return track!;
  };

  Object.defineProperty(devices, "getDisplayMedia", {
    configurable: true,
    writable: true,
    value: async (options?: DisplayMediaStreamOptions) => {
      const how = await new Promise<Capture>((told) => {
        waiting.push(told);
        say({ capturing: true });
      });
      if (!how) throw new DOMException("Permission denied", "NotAllowedError");
      films.move(undefined);
      if (how === "system") return askSystem(options);
      if ("drawn" in how) return new MediaStream([draw(how.drawn)]);
      try {
        return new MediaStream([films.cut(await openDesktop(), how.desktop)]);
      } finally {
        say({ capturing: false });
      }
    },
  });
  return hear;
}
