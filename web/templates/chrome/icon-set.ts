import type { TemplateParams } from "@document/world/templates";
import type { SlotPicture } from "../draw/paint";
import type { HeldPart } from "../draw/painter";
import type { Context2D } from "../draw/shadow";
import { readFill } from "../registry/fills";
import { drawAppIcon, drawTilePlaceholder } from "./app-icons";
import { AVATAR_KEYS, clipRounded, drawPicture, type FindPicture } from "./brush";

/** A square icon: the person's own, a picture that they gave to another one, or the application's. */
export interface IconSet {
  params: TemplateParams;
  find: FindPicture;
  isDark: boolean;
  /** "home" or "dock", as its settings begin. */
  kind: string;
  /** Corners, as a share of the side. */
  corner: number;
  /** What stands for the person's icon where they chose none. */
  first?: SlotPicture | null;
}

export function drawIconPicture(
  context: Context2D,
  { params, find, isDark, kind, corner, first }: IconSet,
  id: string,
  x: number,
  y: number,
  size: number,
): void {
  const isOwn = id === "user";
  const { mode, assetId } = readFill(AVATAR_KEYS, params);
  const chosen = isOwn ? (mode === "image" ? find(assetId) : null) : find(params[`${kind}Icon_${id}`]);
  const picture = chosen ?? (isOwn && params.storyAvatarMode === undefined ? (first ?? null) : null);
  if (picture) {
    const box = { x, y, width: size, height: size };
    context.save();
    clipRounded(context, box, size * corner);
    drawPicture(context, picture, box);
    context.restore();
  } else if (isOwn) drawTilePlaceholder(context, x, y, size, isDark, corner);
  // Phones keep theirs, whatever lies behind them.
  else drawAppIcon(context, id, x, y, size, isDark && kind === "dock");
}

/** An icon under the pointer, over all others; paler where it would go away. */
export function drawHeldIcon(
  context: Context2D,
  icons: IconSet,
  { part, isRemoved }: HeldPart,
  x: number,
  y: number,
  size: number,
): void {
  const scale = Math.abs(context.getTransform().a);
  context.save();
  context.globalAlpha *= isRemoved ? 0.65 : 1;
  context.shadowColor = "rgba(0, 0, 0, 0.35)";
  context.shadowBlur = 14 * scale;
  context.shadowOffsetY = 8 * scale;
  context.fillStyle = "#808080";
  context.beginPath();
  // Only the ground throws the shadow: what is cut to shape has none.
  context.roundRect(x + 0.5, y + 0.5, size - 1, size - 1, size * icons.corner);
  context.fill();
  context.shadowColor = "transparent";
  drawIconPicture(context, icons, part, x, y, size);
  context.restore();
}
