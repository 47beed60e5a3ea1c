/** A colour of the wheel as "#rrggbb"; saturation and lightness in percent. */
function hslToHex(hue: number, saturation: number, lightness: number): string {
  const within = (percent: number) => Math.min(100, Math.max(0, percent)) / 100;
  const [s, l] = [within(saturation), within(lightness)];
  const channel = (shift: number) => {
    const at = (shift + (((hue % 360) + 360) % 360) / 30) % 12;
    const value = l - s * Math.min(l, 1 - l) * Math.max(-1, Math.min(at - 3, 9 - at, 1));
    return Math.round(value * 255)
      .toString(16)
      .padStart(2, "0");
  };
  return `#${channel(0)}${channel(8)}${channel(4)}`;
}

/** All hues side by side, from dark and strong to light; no colour twice. */
export function colorField(columns: number, rows: number): string[] {
  const cells = Array.from({ length: rows * columns }, (_, at) => {
    const down = rows === 1 ? 0 : Math.floor(at / columns) / (rows - 1);
    return hslToHex(((at % columns) / columns) * 360, 96 - 16 * down, 28 + 44 * down);
  });
  return [...new Set(cells)];
}

/** What most pictures are full of: a row from black to white, and one from brown to beige. */
export const neutralField = (columns: number): string[] =>
  [0, 1].flatMap((row) =>
    Array.from({ length: columns }, (_, at) => {
      const across = at / (columns - 1);
      return row === 0
        ? hslToHex(0, 0, 100 * across)
        : hslToHex(18 + 22 * across, 46 - 14 * across, 14 + 76 * across);
    }),
  );

export const SWATCH_COLUMNS = 12;
const GREYS_AND_BROWNS =
  "0b0b0b 242424 424242 626262 828282 a4a4a0 cecec8 f4f4f1 5c3d2e 8b6547 c39b70 e2cfb1";
/** Colours to choose from where there is little room. */
export const SWATCHES: readonly string[] = [
  ...colorField(SWATCH_COLUMNS, 8),
  ...GREYS_AND_BROWNS.split(" ").map((digits) => `#${digits}`),
];

/** Where a key leads among cells in rows; null for a key that leads nowhere. */
export function moveInGrid(index: number, key: string, count: number, columns: number): number | null {
  const column = index % columns;
  const steps: Record<string, number> = {
    ArrowLeft: column > 0 ? -1 : 0,
    ArrowRight: column < columns - 1 && index + 1 < count ? 1 : 0,
    ArrowUp: index >= columns ? -columns : 0,
    ArrowDown: index + columns < count ? columns : 0,
    Home: -index,
    End: count - 1 - index,
  };
  const step = steps[key];
  return step === undefined ? null : index + step;
}
