/*
 * Picks one sign for a layer from its components, media and shape. The checks run in order and the
 * first that fits wins, so a mask with an elliptical shape gets the mask sign, not the ellipse.
 * What fits nothing gets the rectangle.
 */
import { selectionTargetOf } from "@canvas/edit/selection";
import { isZoomClip } from "@document/clips";
import { type EditorWorld, GeometryKind, hasComponent, PaintKind } from "@document/world/core";
import type { IconName } from "@ui/icons";
import { clipAsset } from "../clips/clip-media";

const ASSET_ICONS: Partial<Record<string, IconName>> = {
  IMAGE: "image-small",
  VIDEO: "video-small",
  SEQUENCE: "video-small",
  AUDIO: "audio-small",
};

/** The sign before a layer's name. */
export function getLayerIcon(world: EditorWorld, eid: number): IconName {
  const c = world.components;
  const has = (component: Parameters<typeof hasComponent>[2]) => hasComponent(world, eid, component);
  if (has(c.IsMask)) return "mask-small";
  if (isZoomClip(world, eid)) return "search";
  if (has(c.AdjustmentLayer)) return "adjustment-layer";
  if (selectionTargetOf(world, eid) !== eid) return "space-3d";
  if (has(c.Scene)) return "scene-frame-small";
  if (has(c.Sequential)) return "timeline-sequence-small";
  if (has(c.Group)) return "group";
  if (has(c.Caption)) return "captions-small";
  if (c.Geometry[eid] === GeometryKind.TEXT) return "text-small";
  if (has(c.Audio)) return "audio-small";
  // No asset, or a type that is not in the table, finds nothing here, and the fills and shape
  // decide.
  const media = ASSET_ICONS[clipAsset(world, eid)?.type ?? ""];
  if (media) return media;
  if ((c.Cache.fills[eid] ?? []).some((fill) => c.Paint[fill] === PaintKind.HTML)) return "html-small";
  if (c.Geometry[eid] === GeometryKind.ELLIPSE) return "ellipse-small";
  return c.Geometry[eid] === GeometryKind.PATH ? "vector-path" : "rectangle-small";
}
