/*
 * Translates key presses into selection, preview, picking and navigation in the library. One
 * handler serves the whole section and passes keys on to the bin while that is open; the other
 * serves the search field and leads from it back to the files. A key that is used is both
 * prevented and stopped, and an unused one travels on. The elements come through a function
 * because they are read only when a key arrives.
 */
import { isMac } from "@document/commands";
import { keyOf } from "@document/commands/keys";
import { isTypingTarget } from "@ground/page";
import type { LibraryEntry } from "../assets/entries";
import type { LibraryState } from "./context";
import { ARROWS } from "./keys";

/** How the keyboard goes through the files in `section`, and what it does with them. */
export function createContentKeys(
  library: LibraryState,
  elements: () => { section: HTMLElement; searchField: HTMLInputElement },
  reveal: (id: string | null) => void,
) {
  const { contents, files, bin, focus } = library;
  const grid = () => elements().section.querySelector("[data-library-grid]");
  const step = (sign: 1 | -1, vertical: boolean, extend: boolean) => {
    contents.step(sign, vertical, extend, grid());
    reveal(contents.selection().focus);
  };
  const preview = (id: string | null | undefined) => {
    if (!id) return;
    contents.selectOnly(id);
    contents.setPreviewed(id);
  };
  /** What Enter and the double click do: what the library was opened for, else a look at the file. */
  const activate = (entries: readonly LibraryEntry[], byKey: boolean) => {
    const action = files.pickerActionFor(entries);
    const kind = library.target()?.kind;
    const isAsked = byKey || kind === "template-slot" || kind === "files";
    if (action && isAsked) {
      if (action.enabled && !files.busy()) void files.commitPick(action.id, entries);
    } else preview(entries[0]?.id);
  };

  const handleLibraryKeys = (event: KeyboardEvent) => {
    const isCommand = isMac() ? event.metaKey : event.ctrlKey;
    const take = () => {
      event.preventDefault();
      event.stopPropagation();
    };
    // Stands before the typing check, so that the shortcut also works from within a text field.
    if (isCommand && keyOf(event) === "k") {
      take();
      elements().searchField.select();
      return;
    }
    if (isTypingTarget(event) || event.defaultPrevented) return;
    // While the bin is open, the keys below must not reach the files hidden behind it.
    if (library.isBinOpen()) {
      if (bin!.handleKey(event)) take();
      return;
    }
    if (isCommand && keyOf(event) === "a") {
      take();
      contents.selectAll();
      return;
    }
    if (event.metaKey || event.ctrlKey || event.altKey) return;
    // A button or a folder that has the focus takes these keys itself.
    const isOwn = event.target === elements().section;
    const { selection, order } = contents;
    const arrow = ARROWS[event.key];
    if (arrow) {
      take();
      step(arrow.sign, arrow.vertical, event.shiftKey);
    } else if (event.key === " " && isOwn) {
      take();
      // Falls back from the focused file to the first selected one, then to the first in the list.
      preview(selection().focus ?? selection().ids.values().next().value ?? order()[0]);
    } else if (event.key === "Enter" && isOwn) {
      take();
      activate(contents.picked(), true);
    } else if (event.key === "Escape" && selection().ids.size > 0) {
      take();
      contents.clearSelection();
    } else if (event.key === "Backspace" || event.key === "Delete") {
      // Nothing is deleted by a key here.
      take();
      // With files selected the key is swallowed without effect; only an empty selection lets it
      // lead to the parent.
      if (selection().ids.size === 0 && library.canGoUp()) library.goUp();
    } else if (event.key.length === 1 && event.key !== " ") elements().searchField.focus();
  };

  const handleLibrarySearchKeys = (event: KeyboardEvent) => {
    const isLeaving = ["ArrowDown", "Enter"].includes(event.key);
    // While an input method is composing, Enter confirms the text and must not leave the field.
    if (event.isComposing || (event.key !== "Escape" && !isLeaving)) return;
    event.preventDefault();
    event.stopPropagation();
    // The first Escape clears the search, and the next one, with the field empty, moves the focus
    // out.
    if (event.key === "Escape" && contents.search()) {
      contents.searchFor("");
      return;
    }
    focus();
    if (!isLeaving) return;
    // Leaving downwards gives the arrows a place to start from, but keeps a selection that exists.
    if (library.isBinOpen()) bin!.selectFirst();
    else if (contents.selection().ids.size === 0 && contents.order()[0]) {
      contents.selectOnly(contents.order()[0]!);
      reveal(contents.order()[0]!);
    }
  };

  return { step, activate, handleLibraryKeys, handleLibrarySearchKeys };
}

export type ContentKeys = ReturnType<typeof createContentKeys>;
