import { finishLater } from "./let-go";
import type { ProjectStoreName } from "./project-database";

/** A project that this device gets for the first time, while it is written. */
export interface Arrival {
  records: Readonly<Record<ProjectStoreName, readonly object[]>>;
  /** Rejects when it can't be: then it isn't here. */
  written: Promise<void>;
}

const arrivals = new Map<string, Arrival>();
/** Projects that somebody waits for, with what tells them. */
const awaited = new Map<string, () => void>();

/**
 * Waits for what brings a project up to date, though no longer than until it can be shown: thousands of layers take as
 * long to write as to restore. `restoreWorld` waits for the rest.
 */
export async function untilShowable(projectId: string, preparing: Promise<void>): Promise<void> {
  arrivals.delete(projectId);
  // Whoever leaves now and comes back must not find this still writing.
  void finishLater(projectId, preparing);
  const isArriving = new Promise<void>((show) => void awaited.set(projectId, show));
  await Promise.race([preparing, isArriving]).finally(() => awaited.delete(projectId));
}

/**
 * Lends a project to whoever waits for it, until it is written. One that can't be stays, so that opening it fails and
 * shows no empty one.
 */
export async function showArrival(projectId: string, arrival: Arrival): Promise<void> {
  const show = awaited.get(projectId);
  if (show) arrivals.set(projectId, arrival);
  show?.();
  await arrival.written;
  arrivals.delete(projectId);
}

export const arrivalOf = (projectId: string): Arrival | undefined => arrivals.get(projectId);
