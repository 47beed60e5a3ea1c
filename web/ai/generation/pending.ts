import { currentUser } from "@engine/cloud";
import type { EditorWorld } from "@engine/world/core";
import type { Place } from "./placeholders";
import type { GenerationRequest } from "./service";
import type { GenerationMode } from "./settings";

/** Something that is being made for the canvas. It outlives the page, which may end at any moment. */
export interface PendingMedia {
  /** Of the request: sent again, it finds what it has started. */
  name: string;
  mode: GenerationMode;
  request: GenerationRequest;
  place: Place;
  /** Once the service has it. */
  generationId?: string;
  askedAt: number;
}

/** The service forgets requests after a month; whoever comes back later finds it among the creations. */
const KEPT_MS = 7 * 24 * 60 * 60 * 1000;

const keyOf = ({ projectId }: EditorWorld) =>
  `velk:generating:v1:${currentUser()?.id ?? "nobody"}:${projectId}`;

export function listPending(world: EditorWorld): PendingMedia[] {
  try {
    const kept = JSON.parse(localStorage.getItem(keyOf(world)) ?? "[]") as PendingMedia[];
    return kept.filter(({ askedAt }) => Date.now() - askedAt < KEPT_MS);
  } catch {
    return [];
  }
}

function write(world: EditorWorld, list: readonly PendingMedia[]): void {
  try {
    if (list.length > 0) localStorage.setItem(keyOf(world), JSON.stringify(list));
    else localStorage.removeItem(keyOf(world));
  } catch {
    // Without room on this device it is among the creations.
  }
}

export const forgetPending = (world: EditorWorld, name: string): void =>
  write(
    world,
    listPending(world).filter((one) => one.name !== name),
  );

/** Notes it anew, or for the first time. */
export const keepPending = (world: EditorWorld, pending: PendingMedia): void =>
  write(world, [...listPending(world).filter(({ name }) => name !== pending.name), pending]);

/** Runs work for it once nobody else is at it: a project that was just closed notices that only after a while. */
export const aloneWith = <T>({ name }: PendingMedia, work: () => Promise<T>): Promise<T> =>
  navigator.locks ? (navigator.locks.request(`velk-generating:${name}`, work) as Promise<T>) : work();
