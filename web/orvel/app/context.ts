import { type Accessor, createContext, getOwner, runWithOwner, useContext } from "solid-js";
import type { OrvelClient } from "../client";
import type { MediaItem } from "../client/record";
import type { MediaCollection } from "../lists/collection";
import type { MediaGeometry } from "../wall/geometry";
import type { OrvelPlace, ViewAddress } from "./place";
import type { OrvelRoutes } from "./routes";

/** Who looks at Orvel. */
export interface OrvelViewer {
  id: string;
  initials?: string;
  displayName?: string;
  email?: string | null;
  avatarUrl?: string | undefined;
}

/** What every view, dialog, notice and tile action can use. */
export interface OrvelRoot {
  readonly client: OrvelClient;
  readonly routes: OrvelRoutes;
  readonly geometry: MediaGeometry;
  readonly collection: MediaCollection;
  readonly place: OrvelPlace;
  readonly viewer: Accessor<OrvelViewer>;
  /** Of Orvel's own area in the page. */
  readonly viewport: Accessor<{ width: number; height: number }>;
  /** Shows a picture on its own page; `from` is the tile that was pressed. */
  openMedia(item: MediaItem | string, from?: HTMLElement): void;
  /** Goes back from a picture to where it was opened. */
  closeMedia(): void;
  /** Shows a view from its start; none is the wall. */
  openView(view: ViewAddress | null): void;
}

export const OrvelContext = createContext<OrvelRoot>();

export function useOrvel(): OrvelRoot {
  const root = useContext(OrvelContext);
  if (!root) throw new Error("Outside Orvel");
  return root;
}

/**
 * Something that several parts share and that lives as long as Orvel is open, such as the boards. It is made when the
 * first of them asks for it.
 */
export function sharedInOrvel<Shared>(make: (root: OrvelRoot) => Shared): () => Shared {
  const made = new WeakMap<OrvelRoot, Shared>();
  return () => {
    const root = useOrvel();
    if (!made.has(root)) made.set(root, runWithOwner(owners.get(root)!, () => make(root))!);
    return made.get(root)!;
  };
}
const owners = new WeakMap<OrvelRoot, NonNullable<ReturnType<typeof getOwner>>>();
/** To be called where the root is made. */
export const ownOrvelRoot = (root: OrvelRoot): void => void owners.set(root, getOwner()!);
