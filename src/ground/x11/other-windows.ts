import type { Attributes, Geometry } from "x11";
import { type Rect, scaled, type WindowFacts } from "../screens";
import { asked, type DisplayServer } from "./display-server";
import { readScale } from "./displays";
import { imageOf } from "./picture";

const VIEWABLE = 2;
/** The person has asked for it through a program that shows them their windows. */
const ASKED_BY_PERSON = 2;
/** Panels and the desktop's own picture are no windows to anybody. */
const NO_WINDOWS = ["_NET_WM_WINDOW_TYPE_DESKTOP", "_NET_WM_WINDOW_TYPE_DOCK"];

/** Other programs' windows, as the window manager tells of them; without one there are none. */
export function createOtherWindows(server: DisplayServer, own: number) {
  const { X, root, atom, property } = server;
  const numbers = async (window: number, name: string): Promise<number[]> => {
    const data = await property(window, name);
    return Array.from({ length: data.length >> 2 }, (_, at) => data.readUInt32LE(4 * at));
  };

  /** With its title bar, and without the shadow that some programs draw around themselves. */
  async function boundsOf(window: number): Promise<Rect> {
    const [{ width, height }, { destX, destY }, edge, shadow] = await Promise.all([
      asked<Geometry>((answer) => X.GetGeometry(window, answer)),
      asked<{ destX: number; destY: number }>((answer) => X.TranslateCoordinates(window, root, 0, 0, answer)),
      numbers(window, "_NET_FRAME_EXTENTS"),
      numbers(window, "_GTK_FRAME_EXTENTS"),
    ]);
    const [left = 0, right = 0, top = 0, bottom = 0] = [0, 1, 2, 3].map(
      (side) => (edge[side] ?? 0) - (shadow[side] ?? 0),
    );
    return {
      x: destX - left,
      y: destY - top,
      width: width + left + right,
      height: height + top + bottom,
    };
  }

  async function factsOf(window: number): Promise<WindowFacts | null> {
    try {
      const [{ mapState }, bounds, scale, name, oldName] = await Promise.all([
        asked<Attributes>((answer) => X.GetWindowAttributes(window, answer)),
        boundsOf(window),
        readScale(server),
        property(window, "_NET_WM_NAME"),
        property(window, "WM_NAME"),
      ]);
      return {
        id: String(window),
        name: name.length ? name.toString("utf8") : oldName.toString("latin1"),
        bounds: scaled(bounds, 1 / scale),
        onScreen: mapState === VIEWABLE,
      };
    } catch {
      // It has been closed meanwhile.
      return null;
    }
  }

  return {
    async windows(): Promise<WindowFacts[]> {
      const skipped = await Promise.all(NO_WINDOWS.map(atom));
      const all = await numbers(root, "_NET_CLIENT_LIST");
      const found = await Promise.all(
        all.map(async (window) => {
          const kinds = await numbers(window, "_NET_WM_WINDOW_TYPE").catch(() => []);
          return window === own || kinds.some((kind) => skipped.includes(kind)) ? null : factsOf(window);
        }),
      );
      return found.filter((facts) => facts !== null);
    },
    window: (id: string) => factsOf(Number(id)),
    /** Its own picture where the desktop keeps one; else what is seen in its place. */
    async windowThumbnail(id: string, side: number): Promise<Uint8Array | null> {
      const { width, height } = await asked<Geometry>((answer) => X.GetGeometry(Number(id), answer));
      return imageOf(server, Number(id), { x: 0, y: 0, width, height }, side);
    },
    /** Brings a minimised one back, too. */
    async raiseWindow(id: string): Promise<void> {
      const name = await atom("_NET_ACTIVE_WINDOW");
      X.SendClientMessage(root, Number(id), name, 32, [ASKED_BY_PERSON, 0, 0, 0, 0]);
    },
  };
}
