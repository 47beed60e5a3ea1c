import { createEffect, createSignal, on, onCleanup } from "solid-js";
import { useOrvel } from "../root/context";
import type { SearchFilters } from "./filters";
import { useImageSearch } from "./image-mode";
import { useSearch } from "./state";

/** What is open below the field. */
export type FieldMode = "ideas" | "colors" | "filters" | "image";

/** What somebody does in the search field, and what opens below it. `isInside` tells where a press leaves that open. */
export function createFieldSteps(input: () => HTMLInputElement, isInside: (target: Node) => boolean) {
  const { place } = useOrvel();
  const { asked, searchActive, suggestions, runSearch, clear, dropColor, setFilters } = useSearch();
  const images = useImageSearch();
  /** Colours and filters take the place of the ideas. */
  const [other, setOther] = createSignal<"colors" | "filters" | null>(null);
  const mode = (): FieldMode | null =>
    images.open() ? "image" : (other() ?? (suggestions.open() ? "ideas" : null));

  function close(): void {
    images.close();
    suggestions.close();
    setOther(null);
  }
  function toggle(wanted: "colors" | "filters" | "image"): void {
    const isOpen = mode() === wanted;
    close();
    if (isOpen) {
      input().focus();
      suggestions.show();
    } else if (wanted === "image") images.show();
    else setOther(wanted);
  }
  function commit(text: string): void {
    // In words that nothing can be found by, the panel says so.
    if (suggestions.composing() || (!text && suggestions.draft().trim())) return;
    close();
    input().blur();
    runSearch(text, asked().color);
  }
  /** What Backspace takes away where no letter is left: the last thing that was added. */
  function dropRefinement(): void {
    const { filters, color } = asked();
    if (filters.owner) setFilters({ ...filters, owner: null });
    else if (filters.source) setFilters({ ...filters, source: null });
    else if (filters.type !== "all") setFilters({ ...filters, type: "all" });
    else if (color) dropColor();
  }
  let isNarrowing = false;

  createEffect(on(searchActive, (active) => !active && other() === "filters" && setOther(null)));
  createEffect(on(images.searched, () => input().blur(), { defer: true }));
  // Whatever else leads somewhere ends the search for words, too.
  createEffect(on(place.url, () => isNarrowing || close(), { defer: true }));
  createEffect(() => {
    if (!mode()) return;
    const pressed = (event: PointerEvent) => {
      if (!isInside(event.target as Node)) close();
    };
    const leave = (event: KeyboardEvent) => {
      if (event.key !== "Escape" || event.isComposing) return;
      event.preventDefault();
      event.stopPropagation();
      close();
    };
    document.addEventListener("pointerdown", pressed);
    document.addEventListener("keydown", leave, true);
    onCleanup(() => {
      document.removeEventListener("pointerdown", pressed);
      document.removeEventListener("keydown", leave, true);
    });
  });

  return {
    mode,
    close,
    toggle,
    commit,
    show(): void {
      images.close();
      setOther(null);
      suggestions.show();
    },
    edit(text: string): void {
      setOther(null);
      suggestions.edit(text);
    },
    clearAll(): void {
      close();
      clear();
      input().blur();
    },
    /** Filters are chosen one after another, so their panel stays. */
    narrow(filters: SearchFilters): void {
      isNarrowing = true;
      setFilters(filters);
      isNarrowing = false;
    },
    press(event: KeyboardEvent): void {
      if (event.isComposing || suggestions.composing()) return;
      if (event.key === "ArrowDown" || event.key === "ArrowUp") {
        event.preventDefault();
        setOther(null);
        suggestions.move(event.key === "ArrowDown" ? 1 : -1);
      } else if (event.key === "Enter") {
        event.preventDefault();
        commit(suggestions.selected());
      } else if (event.key === "Backspace" && !input().value) {
        // The field shows its words again, which stay as they are.
        event.preventDefault();
        dropRefinement();
      }
    },
  };
}
export type FieldSteps = ReturnType<typeof createFieldSteps>;
