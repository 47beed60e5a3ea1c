/*
 * Runs the renaming, creating and deleting of boards against the stock API and keeps the small
 * editing state that goes with it. After a change that succeeds the browser state loads its boards
 * again, so the list comes from the API and not from a local edit. Failures become toasts, and
 * those of renaming and creating offer the same call again with the typed text.
 */
import { apiStockSource, type StockBoard } from "@library/stock";
import { toast } from "@ui/kit";
import { createSignal } from "solid-js";
import { askPerson } from "../root/question";
import type { StockBrowserState } from "./browser-state";
import { ALL_ASSETS_BOARD } from "./view";

export type BoardActions = ReturnType<typeof createBoardActions>;

/** What people do with their boards, beside the pictures. */
export function createBoardActions(browser: StockBrowserState) {
  /** The field has gone with what was typed there. */
  const tellFailure = (text: string, again: () => void) =>
    void toast.error(text, { action: { label: "Try again", onClick: again } });
  const [renaming, setRenaming] = createSignal<string | null>(null);
  const [isNaming, setNaming] = createSignal(false);
  // Set before the first wait, so a second Enter while the board is being made does nothing.
  let isCreating = false;
  return {
    /** The board whose name is being edited. */
    renaming,
    startRename: (board: StockBoard) => setRenaming(board.id),
    endRename: () => setRenaming(null),
    async commitRename(board: StockBoard, typed: string) {
      const { id, name } = board;
      setRenaming(null);
      const next = typed.trim();
      // With spaces trimmed, " Cats " for a board named "Cats" is no change and sends no request.
      if (!next || next === name) return;
      // The second handler sees a failed rename but not a failed reload. The retry goes through
      // this, so the method has to be called on its object.
      await apiStockSource
        .renameBoard(id, next)
        .then(browser.loadBoards, () =>
          tellFailure("Couldn’t rename the board", () => void this.commitRename(board, typed)),
        );
    },
    /** Whether the field for a new board's name is there. */
    isNaming,
    setNaming,
    async create(typed: string) {
      const name = typed.trim();
      if (!name || isCreating) return;
      isCreating = true;
      setNaming(false);
      try {
        const board = await apiStockSource.createBoard(name);
        // Chosen before the reload: the browser state checks the chosen board only when a new list
        // comes, and that one is asked for after the board was made.
        browser.chooseBoard(board.id);
        await browser.loadBoards();
      } catch {
        tellFailure("Couldn’t create the board", () => void this.create(typed));
      } finally {
        isCreating = false;
      }
    },
    async remove({ id, name }: StockBoard) {
      const isSure = await askPerson({
        title: "Delete board",
        description: `Delete "${name}"? Its images stay in All assets.`,
        confirmLabel: "Delete",
        destructive: true,
      });
      if (!isSure) return;
      try {
        await apiStockSource.deleteBoard(id);
        if (browser.view.boardId === id) browser.chooseBoard(ALL_ASSETS_BOARD);
        await browser.loadBoards();
      } catch {
        toast.error("Couldn’t delete the board");
      }
    },
  };
}
