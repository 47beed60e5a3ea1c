import {
  type Accessor,
  type Component,
  createContext,
  getOwner,
  type JSX,
  runWithOwner,
  useContext,
} from "solid-js";
import type { OrvelClient } from "../client";
import type { MediaItem } from "../client/record";
import type { MediaCollection } from "../lists/collection";
import type { MediaGeometry } from "../pictures/geometry";
import type { ListPlace } from "./list-scroll";
import type { OrvelPlace, ViewAddress } from "./place";
import type { OrvelRoutes } from "./routes";

export type LibraryMedia = "images-and-videos" | "images";
/** Lets the person choose from the media library; null when they have thought better of it. */
export type LibraryPicker = (media: LibraryMedia, signal: AbortSignal) => Promise<File[] | null>;

/** Who looks at Orvel. */
export interface OrvelViewer {
  id: string;
  initials?: string;
  displayName?: string;
  email?: string | null;
  avatarUrl?: string | undefined;
}

/** What scrolls. */
export interface OrvelPage {
  place(): ListPlace;
  /** Goes there as soon as it is long enough. */
  restore(place: ListPlace): void;
}

/** What the page around Orvel does in its place. */
export interface OrvelSurroundings {
  /** Has the person choose from their media library. Without it Orvel shows the library itself. */
  library?: LibraryPicker | undefined;
  /** An upload was refused since nobody is signed in any more. */
  onAuthRequired?: (() => void) | undefined;
  /** The person's notices, for the bar on a phone, where nothing around Orvel shows them. */
  notifications?: (() => JSX.Element) | undefined;
}

/** From where somebody opens a picture. */
export interface MediaOpening {
  /** The tile that was pressed. */
  from?: HTMLElement;
  /** The search by an image that has led there: it is open again when the person comes back. */
  foundBy?: string | undefined;
  /** The pictures around it. */
  among?: readonly MediaItem[] | undefined;
}

/** What every view, dialog, notice and tile action can use. */
export interface OrvelRoot {
  readonly surroundings: OrvelSurroundings;
  readonly client: OrvelClient;
  readonly routes: OrvelRoutes;
  readonly geometry: MediaGeometry;
  readonly collection: MediaCollection;
  readonly place: OrvelPlace;
  readonly viewer: Accessor<OrvelViewer>;
  /** Of Orvel's own area in the page. */
  readonly viewport: Accessor<{ width: number; height: number }>;
  /** Shows a picture on its own page. */
  openMedia(item: MediaItem | string, opening?: MediaOpening): void;
  /** Goes back from a picture to where it was opened. */
  closeMedia(): void;
  /** Shows a view from its start; none is the wall. */
  openView(view: ViewAddress | null): void;
  /** What lies on each picture of a list. */
  readonly tileActions: readonly Component<{ item: MediaItem }>[];
  /** Loads a picture that the person is about to open. */
  warm(item: MediaItem): void;
  /** The same for one that they point at, unless they only pass over it. */
  warmSoon(item: MediaItem): void;
  /** For a view that scrolls by itself, as long as it is shown: tells its places to the history when called back. */
  scrollIn(page: OrvelPage): () => void;
  /** The picture from which the person has just come back, for whoever shows it: once. */
  takeOpened(): string | null;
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
export function sharedInOrvel<Shared>(make: (root: OrvelRoot) => Shared): (within?: OrvelRoot) => Shared {
  const made = new WeakMap<OrvelRoot, Shared>();
  return (within) => {
    const root = within ?? useOrvel();
    if (!made.has(root)) made.set(root, runWithOwner(owners.get(root)!, () => make(root))!);
    return made.get(root)!;
  };
}
const owners = new WeakMap<OrvelRoot, NonNullable<ReturnType<typeof getOwner>>>();
/** To be called where the root is made. */
export const ownOrvelRoot = (root: OrvelRoot): void => void owners.set(root, getOwner()!);

/** Whether a press on a link leads on in this page, and not to another tab. */
export const isPlainClick = (event: MouseEvent): boolean =>
  event.button === 0 && !event.metaKey && !event.ctrlKey && !event.shiftKey && !event.altKey;
