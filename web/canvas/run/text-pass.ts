import {
  documentSlots,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  noneOf,
  onComponent,
  parentOf,
  perWorld,
  queryEntities,
} from "@document/world/core";
import { textFontGeneration } from "@picture/text";

/**
 * Text sizes itself, and its pivot, its group and its guides depend on that size. Drawing lays every shown
 * text out again; this pass sees to those whose size may have changed before anything is placed.
 */

interface KnownTexts {
  changed: Set<number>;
  fonts: number;
}
/** Keyframes of these channels leave the letters of a text where they are in it. */
const MOVES_ONLY = /^(position|anchor|offset|rotation|scale|skew|opacity|blur|color|volume|effect)\b/;

const knownTexts = perWorld((world): KnownTexts => {
  const changed = new Set<number>();
  const { Chars, TextStyle, Size, TextRange } = world.components;
  const note = (eid: number) => {
    const text = hasComponent(world, eid, TextRange) ? parentOf(world, eid) : eid;
    if (text !== null) changed.add(text);
  };
  for (const component of [Chars, TextStyle, Size, TextRange]) {
    onComponent(world, "set", component, note);
    onComponent(world, "remove", component, note);
  }
  return { changed, fonts: textFontGeneration() };
});

/** Lays out the texts whose size may be another now; only those among `layers`, when some are given. */
export function measureTexts(world: EditorWorld, layers?: readonly number[]): void {
  const { Geometry, Chars, TextCache, Cache, Deleted, KeyframeTrack } = world.components;
  const known = knownTexts(world);
  const { changed } = known;
  const fonts = textFontGeneration();
  const hasNewFonts = fonts !== known.fonts;
  const resizes = (track: number) => !MOVES_ONLY.test(KeyframeTrack.property[track] ?? "");
  const isResized = (eid: number) =>
    (Cache.animations[eid]?.length ?? 0) > 0 || (Cache.keyframeTracks[eid]?.some(resizes) ?? false);
  for (const eid of layers ?? queryEntities(world, [Geometry, Chars, noneOf(Deleted)])) {
    if (Geometry[eid] !== GeometryKind.TEXT || Chars[eid] === undefined) continue;
    const isNew = hasNewFonts || TextCache.tokens[eid] === undefined || changed.has(eid);
    if (isNew || isResized(eid)) documentSlots.layoutText(world, eid);
    changed.delete(eid);
  }
  if (layers) return;
  known.fonts = fonts;
  changed.clear();
}
