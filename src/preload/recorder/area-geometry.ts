import type { AreaScreen, RecorderArea } from "@contracts/recorder";

type Size = Pick<RecorderArea, "width" | "height">;
export type AreaField = "x" | "y" | "width" | "height";

/** How an area follows the hand and the keyboard. It runs as a text beside a document, so it uses nothing else. */
export function areaGeometry(smallest: number, gap: number, barStrip: number) {
  const within = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most);
  const clampArea = (area: RecorderArea, screen: AreaScreen): RecorderArea => {
    const { step = 1 } = screen;
    const along = (from: number, length: number, whole: number) => {
      // Its edges, not its length: the one that nobody moves stays where it is.
      const round = (value: number) => step * Math.round(value / step);
      const most = whole - (whole % step);
      const size = within(round(from + length) - round(from), Math.min(smallest, most), most);
      return [within(round(from), 0, most - size), size] as const;
    };
    const [x, width] = along(area.x, area.width, screen.width);
    const [y, height] = along(area.y, area.height, screen.height);
    return { x, y, width, height };
  };
  return {
    clampArea,
    moveArea: (start: RecorderArea, dx: number, dy: number, screen: AreaScreen) =>
      clampArea({ ...start, x: start.x + dx, y: start.y + dy }, screen),
    /** `handle` names the edges that move, as "ne". The others stay where they are. */
    resizeArea(
      start: RecorderArea,
      handle: string,
      dx: number,
      dy: number,
      screen: AreaScreen,
    ): RecorderArea {
      const least = Math.min(smallest, screen.width, screen.height);
      let [left, top] = [start.x, start.y];
      let [right, bottom] = [start.x + start.width, start.y + start.height];
      if (handle.includes("w")) left = Math.min(right - least, Math.max(0, left + dx));
      if (handle.includes("e")) right = Math.max(left + least, Math.min(screen.width, right + dx));
      if (handle.includes("n")) top = Math.min(bottom - least, Math.max(0, top + dy));
      if (handle.includes("s")) bottom = Math.max(top + least, Math.min(screen.height, bottom + dy));
      return clampArea({ x: left, y: top, width: right - left, height: bottom - top }, screen);
    },
    /** Spanned by two points; it may still be smaller than what can be recorded. */
    drawArea(a: { x: number; y: number }, b: { x: number; y: number }, screen: AreaScreen): RecorderArea {
      const [ax, bx] = [a.x, b.x].map((x) => within(x, 0, screen.width)) as [number, number];
      const [ay, by] = [a.y, b.y].map((y) => within(y, 0, screen.height)) as [number, number];
      return {
        x: Math.round(Math.min(ax, bx)),
        y: Math.round(Math.min(ay, by)),
        width: Math.round(Math.abs(ax - bx)),
        height: Math.round(Math.abs(ay - by)),
      };
    },
    typedArea: (area: RecorderArea, field: AreaField, value: number, screen: AreaScreen) =>
      clampArea({ ...area, [field]: value }, screen),
    /** Null for what is no whole number. */
    parseAreaField(text: string): number | null {
      const trimmed = text.trim();
      return /^-?\d{1,6}$/.test(trimmed) ? Number(trimmed) : null;
    },
    /** What the film will have; its colours need even sides. */
    areaPixels(area: Size, scale: number): Size {
      const side = (length: number) => Math.max(2, 2 * Math.floor((length * scale) / 2));
      return { width: side(area.width), height: side(area.height) };
    },
    /** Below the area, else above it, else just inside. */
    areaPanelAt(area: RecorderArea, panel: Size, screen: Size, safeTop: number) {
      const highest = Math.max(0, safeTop) + gap;
      const centred = Math.max(gap, area.x + (area.width - panel.width) / 2);
      const x = Math.round(Math.min(Math.max(gap, screen.width - panel.width - gap), centred));
      const below = area.y + area.height + gap;
      if (below + panel.height <= screen.height - barStrip) return { x, y: below };
      const above = area.y - gap - panel.height;
      return { x, y: above >= highest ? above : Math.max(highest, area.y + gap) };
    },
  };
}
