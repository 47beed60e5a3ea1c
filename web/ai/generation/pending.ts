import type { EditorWorld } from "@document/world/core";
import { notices } from "@ground/page";
import { currentUser } from "@service/session";
import type { Place } from "./placeholders";
import type { GenerationRequest } from "./service";
import type { GenerationMode } from "./settings";

/** What is being made for a project. It outlives the page, which may end at any moment. */
interface Pending {
  name: string;
  askedAt: number;
}

/** Something new for the canvas. Its name is that of the request: sent again, it finds what it has started. */
export interface PendingMedia extends Pending {
  mode: GenerationMode;
  request: GenerationRequest;
  place: Place;
  /** Once the service has it. */
  generationId?: string;
}

/** A picture that is to be changed where it lies. */
export interface PendingPicture {
  /** Of the request. */
  name: string;
  /** The layer's durable id. */
  layer: string;
  assetId: string;
}

/** Pictures that are changed one after another. */
export interface PendingEdits extends Pending {
  edit: string;
  /** Those that are still to come. */
  pictures: readonly PendingPicture[];
}

/** The service forgets requests after a month; whoever comes back later finds it among the creations. */
const KEPT_MS = 7 * 24 * 60 * 60 * 1000;

function createPendingList<One extends Pending>(prefix: string) {
  const keyOf = ({ projectId }: EditorWorld) => `${prefix}:${currentUser()?.id ?? "nobody"}:${projectId}`;

  function list(world: EditorWorld): One[] {
    try {
      const kept = JSON.parse(localStorage.getItem(keyOf(world)) ?? "[]") as One[];
      return kept.filter(({ askedAt }) => Date.now() - askedAt < KEPT_MS);
    } catch {
      return [];
    }
  }

  function write(world: EditorWorld, all: readonly One[]): void {
    try {
      if (all.length > 0) localStorage.setItem(keyOf(world), JSON.stringify(all));
      else localStorage.removeItem(keyOf(world));
    } catch {
      // Without room on this device it is among the creations.
    }
  }

  const others = (world: EditorWorld, name: string) => list(world).filter((one) => one.name !== name);
  return {
    list,
    find: (world: EditorWorld, name: string) => list(world).find((one) => one.name === name),
    /** Notes it anew, or for the first time. */
    keep: (world: EditorWorld, one: One) => write(world, [...others(world, one.name), one]),
    forget: (world: EditorWorld, name: string) => write(world, others(world, name)),
  };
}

export const pendingMedia = createPendingList<PendingMedia>("velk:generating:v1");
export const pendingEdits = createPendingList<PendingEdits>("velk:editing-pictures:v1");

export const tellItWaits = (): void =>
  notices.info("It will be in its place", "Open the project again to see what was made.");

/** Runs work for it once nobody else is at it: a project that was just closed notices that only after a while. */
export const aloneWith = <T>({ name }: Pending, work: () => Promise<T>): Promise<T> =>
  navigator.locks ? (navigator.locks.request(`velk-generating:${name}`, work) as Promise<T>) : work();
