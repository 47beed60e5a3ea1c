export const DEFAULT_POLYGON_SIDES = 3;
const MIN_POLYGON_SIDES = 3;
const MAX_POLYGON_SIDES = 60;

/** A number of path data: at most 3 decimals, as short as it gets. */
export const formatPathNumber = (value: number): string => String(Math.round(value * 1000) / 1000 + 0);

/** Path data of a regular polygon that fills a box, its first corner in the middle of the top. */
export function regularPolygonPoints(sides: number, width: number, height: number): string {
  const count = Math.min(MAX_POLYGON_SIDES, Math.max(MIN_POLYGON_SIDES, Math.round(sides)));
  const corners = Array.from({ length: count }, (_, at) => {
    const angle = (2 * Math.PI * at) / count - Math.PI / 2;
    const x = (width / 2) * (1 + Math.cos(angle));
    const y = (height / 2) * (1 + Math.sin(angle));
    return `${formatPathNumber(x)} ${formatPathNumber(y)}`;
  });
  return `M${corners.join(" L")} Z`;
}
