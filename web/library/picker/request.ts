import { projectSignal } from "@ground/basics";
import { createSignal } from "solid-js";
import type { LibraryPickerTarget } from "./targets";

/** What somebody waits for from the media library. */
export interface LibraryPickerRequest {
  target: LibraryPickerTarget;
  /** Takes the project's assets that were chosen. False when they could not be used any more. */
  commit: (action: string, assetIds: readonly string[]) => boolean | Promise<boolean>;
}

/** For the project as a whole: files that are chosen come into it. */
export const PROJECT_MEDIA_REQUEST: LibraryPickerRequest = {
  target: { kind: "project-media" },
  commit: (action, assetIds) => action === "add" && assetIds.length > 0,
};

/** Where the library opens. */
export type LibraryRouteTarget = { kind: "all" } | { kind: "bin" } | { kind: "reveal"; rowId: string };

// What somebody waited for in one project means nothing to the next one.
const [pending, setPending] = projectSignal<LibraryPickerRequest | null>(null);
const [wanted, setWanted] = createSignal<LibraryRouteTarget | null>(null, { equals: false });

/** The request that the library answers while it is open over a project; the newest replaces those before. */
export const libraryPickerRequest = Object.assign(pending, {
  set: (request: LibraryPickerRequest | null): void => void setPending(request),
});

/** Asks for media: the page that shows the project opens the library over it. */
export function openLibrary(request = PROJECT_MEDIA_REQUEST, at: LibraryRouteTarget = { kind: "all" }): void {
  libraryPickerRequest.set(request);
  setWanted(at);
}

/** For a notice about what happened in the library: leads there, also once it is closed. Nothing without one. */
export function offerToShow(target: LibraryRouteTarget): { label: string; onClick: () => void } | undefined {
  const request = pending();
  return request ? { label: "Show", onClick: () => openLibrary(request, target) } : undefined;
}

/** For that page: where somebody wants the library to open. */
export const wantedLibraryTarget = wanted;

const REVEAL = "reveal:";

/** Reads the address's "library" parameter. */
export function parseLibraryRouteTarget(
  parameter: string | readonly string[] | undefined,
): LibraryRouteTarget | null {
  const value = typeof parameter === "string" ? parameter : parameter?.[0];
  if (value === undefined) return null;
  if (value === "bin") return { kind: "bin" };
  const rowId = value.startsWith(REVEAL) ? value.slice(REVEAL.length) : "";
  return rowId ? { kind: "reveal", rowId } : { kind: "all" };
}

export const formatLibraryRouteTarget = (target: LibraryRouteTarget): string =>
  target.kind === "reveal" ? REVEAL + target.rowId : target.kind;
