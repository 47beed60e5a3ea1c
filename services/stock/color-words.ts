/** Hues in degrees up to which a word holds. */
const HUES: readonly (readonly [number, string])[] = [
  [14, "red"],
  [42, "orange"],
  [68, "yellow"],
  [160, "green"],
  [195, "turquoise"],
  [255, "blue"],
  [300, "purple"],
  [345, "pink"],
  [360, "red"],
];

/** What people call a colour "#rrggbb". */
export function colorWord(color: string): string {
  const [r, g, b] = [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16) / 255) as [
    number,
    number,
    number,
  ];
  const most = Math.max(r, g, b);
  const range = most - Math.min(r, g, b);
  const light = most - range / 2;
  if (light < 0.12) return "black";
  // Greys have to leave here: with a range of 0 the division below would give no number.
  if (range < 0.08) return light > 0.88 ? "white" : "grey";
  const sector = most === r ? (g - b) / range : most === g ? 2 + (b - r) / range : 4 + (r - g) / range;
  // Reds that lean towards blue come out negative: "#ff0080" gives about -30, which becomes 330
  // and so "pink". The result stays below 360, so the search in HUES finds an entry.
  const hue = (sector * 60 + 360) % 360;
  if (hue < 68 && light > 0.78 && range < 0.3) return "beige";
  if (hue < 42 && light < 0.42 && range < 0.55) return "brown";
  if ((hue < 14 || hue > 330) && light > 0.62) return "pink";
  return HUES.find(([end]) => hue <= end)![1];
}
