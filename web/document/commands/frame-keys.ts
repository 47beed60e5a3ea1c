import { type EditorWorld, hasComponent, noneOf, queryEntities, setComponent } from "@document/world/core";

/** Keys by which templates and connections name entities. They stay when ids change. */

const ID_CHARACTERS = "0123456789abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ_-";

const randomId = (length: number): string =>
  Array.from(crypto.getRandomValues(new Uint8Array(length)), (byte) => ID_CHARACTERS[byte & 63]).join("");

export const newFrameKey = (): string => `velk:frame-${randomId(6)}`;
/** The key of a copied template. */
export const newCopyKey = (): string => `velk:copy-${randomId(6)}`;

export const isFrameKey = (value: unknown): value is string =>
  typeof value === "string" && /^velk:frame-[\w-]{6}$/.test(value);

/** The entity's key, given to it now when it had none. */
export function ensureEntityKey(world: EditorWorld, eid: number): string {
  const { Key } = world.components;
  if (hasComponent(world, eid, Key) && Key[eid]) return Key[eid];
  const key = newFrameKey();
  setComponent(world, eid, Key, key);
  return key;
}

export function findEntityByKey(world: EditorWorld, key: string): number | null {
  const { Key, Deleted } = world.components;
  return queryEntities(world, [Key, noneOf(Deleted)]).find((eid) => Key[eid] === key) ?? null;
}
