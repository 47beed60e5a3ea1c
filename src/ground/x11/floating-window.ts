import type { Tree, XEvent } from "x11";
import type { Rect } from "../screens";
import { asked, type DisplayServer } from "./display-server";

const ABOVE = 0;

const OUTSIDE = -20_000;

/** Lies beside all displays. What is in it can be seen by nobody, and paints all the same. */
export function createHidingPlace({ X, root }: DisplayServer): number {
  const place = X.AllocID();
  X.CreateWindow(place, root, OUTSIDE, OUTSIDE, 1, 1, 0, 0, 0, 0, { overrideRedirect: 1 });
  X.MapWindow(place);
  return place;
}

/** A window of the browser that the window manager doesn't know, in pixels. */
export class FloatingWindow {
  constructor(
    private readonly server: DisplayServer,
    readonly window: number,
  ) {}

  /** Before the engine shows it: neither the window manager nor a film may catch it with its bars. */
  hideIn(place: number): void {
    this.server.X.ChangeWindowAttributes(this.window, { overrideRedirect: 1 });
    this.server.X.ReparentWindow(this.window, place, 0, 0);
  }

  /** Once it has no bars any more. It still shows nothing. */
  comeOut(): void {
    this.cutTo([]);
    this.server.X.ReparentWindow(this.window, this.server.root, 0, 0);
    // A window manager that was quicker has let go of it unmapped.
    this.server.X.MapWindow(this.window);
  }

  /** Only these parts remain, each as left, top, width and height. */
  cutTo(parts: number[][]): void {
    const { shape } = this.server;
    shape.Rectangles(shape.Op.Set, shape.Kind.Bounding, this.window, 0, 0, parts);
  }

  /** Resolves once nothing of it is on the screen. */
  async vanish(): Promise<void> {
    const { X, root } = this.server;
    this.cutTo([]);
    // The server answers one after another.
    await asked((answer) => X.QueryPointer(root, answer));
  }

  /** Presses go to what lies below. */
  letThrough(on: boolean): void {
    const { shape } = this.server;
    if (on) shape.Rectangles(shape.Op.Set, shape.Kind.Input, this.window, 0, 0, []);
    else shape.Mask(shape.Op.Set, shape.Kind.Input, this.window, 0, 0, 0);
  }

  place(to: Partial<Rect>): void {
    this.server.X.ConfigureWindow(this.window, { ...to, stackMode: ABOVE });
  }

  /** Nobody else gives the keyboard to a window that no window manager knows. */
  takeKeys(): void {
    this.server.X.SetInputFocus(this.window, 1);
  }
}

/** Windows that other programs' never cover. */
export function createTopLayer({ X, root }: DisplayServer) {
  /** From the lowest to the highest. */
  const windows: number[] = [];
  const levels = new Map<number, number>();
  /** The application's own lists, which open above them. */
  const lists = new Set<number>();
  const restack = () => {
    for (const window of [...windows, ...lists]) X.ConfigureWindow(window, { stackMode: ABOVE });
  };
  const keepAbove = async () => {
    const { children } = await asked<Tree>((answer) => X.QueryTree(root, answer));
    const top = children.filter((window) => !lists.has(window)).slice(-windows.length);
    if (windows.some((window) => !top.includes(window))) restack();
  };
  X.on("event", (event: XEvent) => {
    const changed = event.wid1 ?? event.wid;
    const at = windows.indexOf(changed);
    if (event.name === "DestroyNotify") lists.delete(changed);
    if (at >= 0 && event.name === "DestroyNotify") {
      windows.splice(at, 1);
      levels.delete(changed);
    }
    if (at < 0 && windows.length && /^(Map|Configure)Notify$/.test(event.name)) keepAbove().catch(() => {});
  });
  return {
    add(window: number, level: number) {
      levels.set(window, level);
      const next = windows.findIndex((other) => levels.get(other)! > level);
      windows.splice(next < 0 ? windows.length : next, 0, window);
    },
    letOver: (list: number) => lists.add(list),
    restack,
  };
}

/** The edge of a window, as thick as the line. */
export const edgesOf = ({ width, height }: Pick<Rect, "width" | "height">, line: number): number[][] => [
  [0, 0, width, line],
  [0, height - line, width, line],
  [0, 0, line, height],
  [width - line, 0, line, height],
];

/** What remains of a window whose corners are round, line by line. */
export function roundCorners({ width, height }: Pick<Rect, "width" | "height">, radius: number): number[][] {
  if (!radius) return [[0, 0, width, height]];
  const parts = [[0, radius, width, height - 2 * radius]];
  for (let line = 0; line < radius; line++) {
    const inset = Math.round(radius - Math.sqrt(radius ** 2 - (radius - line - 0.5) ** 2));
    parts.push([inset, line, width - 2 * inset, 1], [inset, height - 1 - line, width - 2 * inset, 1]);
  }
  return parts;
}
