/*
 * Draws one deleted file, either as a grid tile or as a list row, with its remaining days and a
 * restore button. Both forms take the same `BinItem` and read selection, busy and leaving state
 * from the shared bin, so they hold no state of their own. While a file is being restored or
 * purged, a spinner takes the place of the button. Clicks that select or preview are not handled
 * here: the root elements carry `data-bin-id`, by which the surrounding view finds the file.
 */
import { Icon } from "@ui/icons";
import { cn, Spinner } from "@ui/kit";
import { Show } from "solid-js";
import type { BinRow } from "../../account";
import { FileName } from "../../tiles/file-name";
import { boxRatioOf, EntryPicture } from "../entry-picture";
import { formatFileSize } from "../formats";
import { LIST_COLUMNS, LibraryListRowCells } from "../tiles";
import type { RecentlyDeletedBin } from "./bin";
import { kindOfRow } from "./bin-rows";

/** From then on a red mark says how long a file is still there. */
const SOON_DAYS = 3;

const daysText = (days: number) => (days === 1 ? "1 day" : `${days} days`);

/**
 * What a tile and a row both need; the helpers below take it whole.
 */
interface BinItem {
  bin: RecentlyDeletedBin;
  row: BinRow;
  /**
   * Null when no remaining time can be told: the mark, the caption and the list's last column then
   * show nothing.
   */
  days: number | null;
}

/**
 * Reads the bin's sets on each call, so markup that calls it follows them as they change.
 */
const isBusy = ({ bin, row }: BinItem) => bin.restoring().has(row.id) || bin.purging().has(row.id);
/**
 * Meant for busy rows only: whatever isn't being purged is called "Restoring".
 */
const busyLabel = ({ bin, row }: BinItem) =>
  `${bin.purging().has(row.id) ? "Deleting" : "Restoring"} ${row.name}`;
/**
 * Includes 0, the last day. With a limit of 3, the days 0 to 3 get the red mark, while 4 and null
 * don't. As a type guard it also rules out null for the caller.
 */
const isSoon = (days: number | null): days is number => days !== null && days <= SOON_DAYS;

/**
 * Day 0 needs its own words, because "0 days" would read as if the file were gone already.
 */
function DaysLeftBadge(props: { days: number | null; class?: string }) {
  return (
    <Show when={props.days !== null}>
      <span
        title={
          props.days === 0 ? "Deleted for good within a day" : `Deleted for good in ${daysText(props.days!)}`
        }
        class={cn("rounded-sm bg-destructive px-1.25 text-2xs text-white leading-4", props.class)}
      >
        {props.days === 0 ? "Today" : daysText(props.days!)}
      </span>
    </Show>
  );
}

/**
 * A leaving tile fades and shrinks for 200 ms, as long as the listing's `LEAVE_MS` keeps its row;
 * change the two together or the tile vanishes mid-fade or lingers unseen. It takes no pointer
 * events meanwhile, so it can't be clicked on its way out.
 */
export function BinTile(props: BinItem) {
  const file = () => ({ kind: kindOfRow(props.row), name: props.row.name, row: props.row });
  const isSelected = () => props.bin.selection().ids.has(props.row.id);
  // The caption states the days for any known number, unlike the red mark, which appears only near
  // the end.
  const caption = () => {
    if (props.days === null) return "";
    return props.days === 0 ? "Less than a day left" : `${daysText(props.days)} left`;
  };
  return (
    <div
      data-bin-id={props.row.id}
      data-tile-id={`bin:${props.row.id}`}
      data-selected={isSelected() ? "" : undefined}
      class={cn(
        "group/tile flex min-w-0 flex-col gap-1 text-muted-foreground transition duration-200",
        props.bin.leaving().has(props.row.id) && "pointer-events-none scale-95 opacity-0",
      )}
    >
      <div
        class={cn(
          "relative w-full overflow-hidden rounded-lg bg-muted group-hover/tile:ring-1 group-hover/tile:ring-border-input",
          isSelected() && "outline-2 outline-ring outline-offset-1",
        )}
        style={{ "aspect-ratio": `${boxRatioOf(file())}` }}
      >
        <EntryPicture file={file()} />
        <Show when={isSoon(props.days)}>
          <DaysLeftBadge days={props.days} class="absolute top-1 left-1" />
        </Show>
        <Show
          when={!isBusy(props)}
          fallback={
            <span class="absolute inset-0 grid place-items-center bg-black/50 text-white">
              <Spinner label={busyLabel(props)} />
            </span>
          }
        >
          <RestoreButton
            {...props}
            class="absolute top-1 right-1 rounded-md bg-black/65 text-white opacity-0 focus-visible:opacity-100 group-hover/tile:opacity-100"
          />
        </Show>
      </div>
      <div>
        <FileName
          name={props.row.name}
          class={cn("group-hover/tile:text-foreground", isSelected() && "text-foreground")}
        />
        <span>{caption()}</span>
      </div>
    </div>
  );
}

/**
 * Restores just this one file, whatever else is selected. It is out of the tab order, so a long
 * bin doesn't add a tab stop for each file.
 */
function RestoreButton(props: BinItem & { class: string }) {
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label={`Restore ${props.row.name}`}
      title="Restore"
      class={props.class}
      onClick={(event) => {
        // Otherwise the click would reach the view around it and select the tile too. Double
        // clicks are stopped below for the same reason, as they would open the preview.
        event.stopPropagation();
        void props.bin.restoreRows([props.row]);
      }}
      onDblClick={(event) => event.stopPropagation()}
    >
      <Icon name="undo-3" />
    </button>
  );
}

/**
 * The list form of `BinTile`. Its restore button stays visible on a selected row and otherwise
 * shows on hover. The last column gives the red mark for files that go soon and plain text for the
 * others.
 */
export function BinListRow(props: BinItem) {
  const file = () => ({ kind: kindOfRow(props.row), name: props.row.name, row: props.row });
  const isSelected = () => props.bin.selection().ids.has(props.row.id);
  return (
    <div
      data-bin-id={props.row.id}
      data-selected={isSelected() ? "" : undefined}
      class={cn(
        LIST_COLUMNS,
        "group/tile h-11 transition-opacity duration-200",
        isSelected() ? "bg-accent" : "hover:bg-accent/70",
        props.bin.leaving().has(props.row.id) && "pointer-events-none opacity-0",
      )}
    >
      <LibraryListRowCells
        file={file()}
        name={<FileName name={props.row.name} />}
        size={formatFileSize(props.row.size_bytes)}
      >
        <span class="flex items-center justify-end gap-2">
          <Show when={!isBusy(props)} fallback={<Spinner label={busyLabel(props)} />}>
            <RestoreButton
              {...props}
              class={cn(
                "rounded-md text-foreground",
                !isSelected() && "opacity-0 group-hover/tile:opacity-100",
              )}
            />
          </Show>
          <Show when={isSoon(props.days)} fallback={props.days !== null && daysText(props.days)}>
            <DaysLeftBadge days={props.days} />
          </Show>
        </span>
      </LibraryListRowCells>
    </div>
  );
}
