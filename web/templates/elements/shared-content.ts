import {
  attachComponent,
  type EditorWorld,
  hasComponent,
  noneOf,
  notePictureChange,
  onComponent,
  parentOf,
  perWorld,
  queryEntities,
  setComponent,
} from "@document/world/core";
import { CanvasPaintSource } from "./canvas-paint";
import type { HtmlPaintSource } from "./html-paint";

/**
 * What a program draws, or has the page show, is stored nowhere. Its fills carry a key, which copies take along however
 * they are made: by it they find the same content.
 */

type ContentSource = HtmlPaintSource | CanvasPaintSource;

/** A fill that a program has made, and what it shows. */
export interface Content {
  paint: number;
  source: ContentSource;
}

const contents = perWorld((world) => {
  onComponent(world, "set", world.components.Key, (fill) => show(world, fill));
  return new Map<string, Content>();
});
const keyOf = (program: string, place: number | "") => `page:${program}:${place}`;

function show(world: EditorWorld, fill: number): void {
  const { Computed, HtmlHost, Key, SurfaceHost } = world.components;
  const content = contents(world).get(Key[fill] ?? "");
  if (!content) return;
  const { paint, source } = content;
  if (source instanceof CanvasPaintSource) {
    attachComponent(world, fill, SurfaceHost, false);
    SurfaceHost[fill] = source;
  } else {
    const own = fill === paint ? source : source.copyFor(fill);
    const layer = parentOf(world, fill);
    if (layer !== null) own.setSize(Computed.width[layer] ?? 0, Computed.height[layer] ?? 0);
    attachComponent(world, fill, HtmlHost, false);
    HtmlHost[fill] = own;
  }
  notePictureChange();
}

/** From now on copies of a program's fills show what these do. */
export function shareContent(world: EditorWorld, program: string, hosted: readonly Content[]): void {
  if (!hosted.length) return;
  const { Key } = world.components;
  const known = contents(world);
  for (const [place, { paint, source }] of hosted.entries()) {
    const key = keyOf(program, place);
    known.set(key, { paint, source });
    if (!hasComponent(world, paint, Key) || Key[paint] !== key) setComponent(world, paint, Key, key);
  }
  for (const fill of queryEntities(world, [Key])) show(world, fill);
}

/** Whether layers show what a program draws, be they copies. */
export function isContentShown(world: EditorWorld, program: string): boolean {
  const { Deleted, Key } = world.components;
  const begin = keyOf(program, "");
  return queryEntities(world, [Key, noneOf(Deleted)]).some((fill) => Key[fill]?.startsWith(begin));
}

/** The fill itself, or one that shows the same in its place. */
export function shownFill(world: EditorWorld, fill: number): number {
  const { Deleted, Key } = world.components;
  if (!hasComponent(world, fill, Deleted)) return fill;
  const key = hasComponent(world, fill, Key) ? Key[fill] : undefined;
  const copies = key ? queryEntities(world, [Key, noneOf(Deleted)]) : [];
  return copies.find((copy) => Key[copy] === key) ?? fill;
}
