/*
 * Draws the bin's status line and its buttons, both derived from the bin passed in. The text puts
 * a selection first, then the listed files, then a hint for an empty list. The buttons act on the
 * selected rows as they are at the moment of the click.
 */
import { Icon } from "@ui/icons";
import { Button } from "@ui/kit";
import { formatFileCount, formatFileSize } from "../formats";
import type { RecentlyDeletedBin } from "./bin";

/** Says how much is selected, else how much there is and for how long. */
export function BinStatusText(props: { bin: RecentlyDeletedBin }) {
  // A file of unknown size adds 0, so the sum can be lower than what the files really take.
  const sizeOf = (rows: readonly { size_bytes: number | null }[]) =>
    formatFileSize(rows.reduce((sum, { size_bytes }) => sum + (size_bytes ?? 0), 0));
  const text = () => {
    const { bin } = props;
    const selected = bin.selectedRows();
    if (selected.length > 0) return `${selected.length} selected, ${sizeOf(selected)}`;
    // Only rows that also stand in the order are counted, so the number and the size describe the
    // same list that "Select all" is measured against.
    const ids = new Set(bin.order());
    const rows = bin.rows().filter(({ id }) => ids.has(id));
    const days = bin.retentionDays();
    if (rows.length === 0)
      return `Files you delete, and those of deleted projects, stay here for ${days} days.`;
    return `${formatFileCount(rows.length)}, ${sizeOf(rows)}. Each is kept ${days} days, then deleted for good.`;
  };
  return (
    <span class="min-w-0 flex-1 truncate" role="status">
      {text()}
    </span>
  );
}

export function BinActions(props: { bin: RecentlyDeletedBin }) {
  const selected = () => props.bin.selectedRows();
  // Without the first check an empty selection in an empty list would pass as everything, since 0
  // equals 0.
  const isEverything = () => selected().length > 0 && selected().length === props.bin.order().length;
  // `every` is true for an empty list, which also disables both buttons when nothing is selected.
  // One idle row among busy ones is enough to enable them.
  const areBusy = () => {
    const { restoring, purging, leaving } = props.bin;
    return selected().every(({ id }) => restoring().has(id) || purging().has(id) || leaving().has(id));
  };
  return (
    <>
      <Button
        variant="ghost"
        disabled={props.bin.order().length === 0}
        onClick={() => (isEverything() ? props.bin.clearSelection() : props.bin.selectAll())}
      >
        {isEverything() ? "Deselect all" : "Select all"}
      </Button>
      <Button
        variant="ghost"
        class="text-destructive-text"
        disabled={areBusy()}
        onClick={() => void props.bin.purgeRows(selected())}
      >
        <Icon name="trash" /> Delete permanently
      </Button>
      <Button disabled={areBusy()} onClick={() => void props.bin.restoreRows(selected())}>
        <Icon name="undo-3" />
        {selected().length > 1 ? `Restore ${formatFileCount(selected().length)}` : "Restore"}
      </Button>
    </>
  );
}
