/*
 * Shows the swatches in a dialog fixed to the lower edge, with a button for removing the colour
 * while one is active. Its open state belongs to the caller: choosing or removing only calls back
 * and doesn't itself close the sheet.
 */
import { Button, CloseButton, Dialog, DialogContent, DialogTitle } from "@ui/kit";
import { Show } from "solid-js";
import { ColorCells } from "./color-field";
import { SWATCH_COLUMNS, SWATCHES } from "./palette";

/** Colours to search for, at the lower end of a phone. */
export function ColorSearchSheet(props: {
  open: boolean;
  active: string | null;
  onSelect(color: string): void;
  onRemove(): void;
  onClose(): void;
}) {
  return (
    <Dialog open={props.open} onOpenChange={(isOpen) => isOpen || props.onClose()}>
      <DialogContent
        class="orvel fixed inset-x-0 bottom-0 max-w-none gap-2 rounded-b-none border-x-0 border-b-0 px-4 pt-2 pb-[calc(16px+env(safe-area-inset-bottom))]"
        showCloseButton={false}
        onOpenAutoFocus={(event) => {
          // Keeps the dialog from placing the first focus itself; the next lines put it on a
          // colour.
          event.preventDefault();
          const sheet = event.target as HTMLElement;
          // Waits until the running event is over. ColorCells gives tabindex 0 to its current cell
          // alone, so the query finds the one from which the arrow keys go on.
          setTimeout(() => sheet.querySelector<HTMLElement>("fieldset [tabindex='0']")?.focus());
        }}
      >
        <span aria-hidden="true" class="mx-auto h-1 w-9 rounded-full bg-input-fill" />
        <header class="flex h-11 items-center">
          <DialogTitle class="flex-1">Color</DialogTitle>
          <CloseButton aria-label="Close color search" class="-mr-3 size-11" onClick={props.onClose} />
        </header>
        <ColorCells
          colors={SWATCHES}
          columns={SWATCH_COLUMNS}
          active={props.active}
          cellClass="rounded-sm"
          onChoose={props.onSelect}
        />
        <Show when={props.active}>
          <Button variant="secondary" class="mt-1 h-11 text-sm" onClick={props.onRemove}>
            Remove color filter
          </Button>
        </Show>
      </DialogContent>
    </Dialog>
  );
}
