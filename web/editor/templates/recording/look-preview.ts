import { colorIntToRgba } from "@document/world/colour";
import { PaintKind, paintTraits } from "@document/world/core";
import type { EntityRow } from "@document/world/rows";
import type { RecordingLook } from "./looks";

const opacityOf = ({ Appearance }: EntityRow) =>
  (Appearance as { opacity?: number } | undefined)?.opacity ?? 1;

function gradientStopsCss(rows: readonly EntityRow[], fill: EntityRow): string | null {
  const stops = rows
    .filter(({ ColorStop, ChildOf }) => ColorStop && ChildOf === fill.eid)
    .map(({ ColorStop }) => ColorStop as { offset?: number; color?: number; opacity?: number })
    .sort((a, b) => (a.offset ?? 0) - (b.offset ?? 0));
  if (!stops.length) return null;
  const all = stops.length > 1 ? stops : [stops[0], { ...stops[0], offset: 1 }];
  const alpha = opacityOf(fill);
  return all
    .map(({ offset = 0, color, opacity = 1 }) => {
      return `${colorIntToRgba(color, opacity * alpha)} ${Math.round(offset * 1000) / 10}%`;
    })
    .join(", ");
}

/** One layer of a style sheet's background for a kept fill; null for pictures and whatever has none. */
export function fillPreviewCss({ root, records }: RecordingLook["fills"][number]): string | null {
  const fill = records.find(({ eid }) => eid === root) ?? records[0];
  if (!fill) return null;
  if (fill.Paint === PaintKind.SOLID) {
    const color = colorIntToRgba(Number(fill.Color ?? 0), opacityOf(fill));
    return `linear-gradient(${color}, ${color})`;
  }
  const stops = gradientStopsCss(records, fill);
  const turn = Number(fill.Rotation ?? 0) + 90;
  if (!stops) return null;
  if (fill.Paint === PaintKind.LINEAR_GRADIENT) return `linear-gradient(${turn}deg, ${stops})`;
  if (fill.Paint === PaintKind.RADIAL_GRADIENT) return `radial-gradient(ellipse at center, ${stops})`;
  if (fill.Paint === PaintKind.ANGULAR_GRADIENT)
    return `conic-gradient(from ${Math.round(turn)}deg at center, ${stops})`;
  return null;
}

const numberOr = (value: unknown, fallback: number) => (typeof value === "number" ? value : fallback);

/** What a card shows of a look: a screen before its background. */
export function lookPresetPreview({ fills, look, poster }: RecordingLook) {
  const layers = fills.map(fillPreviewCss).filter((css) => css !== null);
  const { shadows } = look;
  return {
    // Only a picture that came with the look: a card asks no other server.
    poster: typeof poster === "string" && poster.startsWith("data:image/jpeg;") ? poster : null,
    /** The last fill lies on top, and a style sheet begins with the topmost. */
    background: layers.toReversed().join(", ") || null,
    hasMedia: fills.some(({ records }) =>
      records.some(({ Paint }) => paintTraits(Paint as PaintKind).isPicture),
    ),
    screenScale: 0.86 - 0.4 * numberOr(look.padding, 0.25),
    radiusShare: 0.06 * numberOr(look.roundness, 0.5),
    hasShadow: Array.isArray(shadows) ? shadows.some((shadow) => shadow && !shadow.hidden) : true,
  };
}
