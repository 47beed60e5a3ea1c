import {
  attachComponent,
  type EditorWorld,
  hasComponent,
  noneOf,
  notePictureChange,
  onComponent,
  queryEntities,
  setComponent,
} from "@engine/world/core";
import { CanvasPaintSource } from "./canvas-paint";
import type { HtmlPaintSource } from "./html-paint";

/**
 * What a program draws, or has the page show, is stored nowhere. Its fills carry a key, which copies take along however
 * they are made: by it they find the same content.
 */

export type ContentSource = HtmlPaintSource | CanvasPaintSource;

const contents = new WeakMap<EditorWorld, Map<string, ContentSource>>();
const keyOf = (program: string, place: number | "") => `page:${program}:${place}`;

function show(world: EditorWorld, fill: number): void {
  const { HtmlHost, Key, SurfaceHost } = world.components;
  const source = contents.get(world)?.get(Key[fill] ?? "");
  if (!source) return;
  const hosts = source instanceof CanvasPaintSource ? SurfaceHost : HtmlHost;
  attachComponent(world, fill, hosts, false);
  hosts[fill] = source;
  notePictureChange();
}

/** From now on copies of a program's fills show what these do. */
export function shareContent(
  world: EditorWorld,
  program: string,
  hosted: readonly { paint: number; source: ContentSource }[],
): void {
  if (!hosted.length) return;
  const { Key } = world.components;
  let known = contents.get(world);
  if (!known) {
    contents.set(world, (known = new Map()));
    onComponent(world, "set", Key, (fill) => show(world, fill));
  }
  for (const [place, { paint, source }] of hosted.entries()) {
    const key = keyOf(program, place);
    known.set(key, source);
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
