import type { EditorWorld } from "@engine/world/core";
import type { TemplateHeader } from "./text";

interface Change {
  program: string;
  template: TemplateHeader;
}

/**
 * What was changed of templates and isn't saved yet, by their keys: whoever draws them elsewhere, or opens the project
 * again, gets it too. It changes the program that it names, and means nothing to another one.
 */
export const unsaved = new Map<string, Change>();

/** For copies of worlds: what was not saved when they were made. Saved since, it is another program than theirs. */
const kept = new WeakMap<EditorWorld, ReadonlyMap<string, Change>>();

export const unsavedOf = (world: EditorWorld): ReadonlyMap<string, Change> => kept.get(world) ?? unsaved;

/** Call it in the same moment in which the world is copied. */
export const keepUnsaved = (source: EditorWorld, copy: EditorWorld): void =>
  void kept.set(copy, kept.get(source) ?? new Map(unsaved));

const STORAGE_KEY = "velk.unsavedTemplates";

// A page that ends can't wait for a file to be written.
if (typeof localStorage !== "undefined") {
  try {
    for (const [key, change] of JSON.parse(localStorage.getItem(STORAGE_KEY) ?? "[]"))
      unsaved.set(key, change);
    localStorage.removeItem(STORAGE_KEY);
  } catch {
    // Then the templates are as they were saved.
  }
  addEventListener("pagehide", () => {
    try {
      if (unsaved.size) localStorage.setItem(STORAGE_KEY, JSON.stringify([...unsaved]));
    } catch (error) {
      console.warn("[velk] the newest settings of templates are lost", error);
    }
  });
}
