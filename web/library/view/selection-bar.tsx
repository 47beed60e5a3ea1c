/*
 * Draws the bar under the library's contents, whose buttons act on the current selection. While
 * the bin is open, the bin's own status and actions replace everything else. Otherwise the buttons
 * depend on what the library was opened for: managing the account's files, looking at a project on
 * the page, or picking files for a caller. The work itself is done by the files part of the
 * context, whose busy state disables the buttons that start it.
 */
import { Icon } from "@ui/icons";
import {
  Button,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  MenuEmptyItem,
} from "@ui/kit";
import { For, Show } from "solid-js";
import { BinActions, BinStatusText } from "./bin/bin-bar";
import { useLibrary } from "./context";
import { useMoveTargets } from "./menus";

/** Says how much is selected, and does with it what the library was opened for. */
export function SelectionBar() {
  // On the page, the open place must belong to a project, because Open in Studio reads its
  // projectId without a check.
  const { bin, contents, files, mode, pick, places, openProjectInStudio } = useLibrary();
  const targets = useMoveTargets();
  // Deleting and moving apply only to entries that have a row, while the status text and the
  // download count the whole selection. With three selected and two of them having a row, the bar
  // says “3 selected” but offers “Delete 2 from library…”.
  const listed = () => contents.selected().filter(({ row }) => row);
  // Worked out anew from the selection. Without a result there is no pick button; a result that
  // isn't enabled keeps the button in sight but disabled.
  const action = () => files.pickerActionFor(contents.selected());
  return (
    <footer class="flex h-12 shrink-0 items-center gap-2 border-t pr-3 pl-4">
      <Show
        when={!bin?.isOpen()}
        fallback={
          <>
            <BinStatusText bin={bin!} />
            <BinActions bin={bin!} />
          </>
        }
      >
        <span class="flex-1" role="status">
          {contents.selected().length > 0 && `${contents.selected().length} selected`}
        </span>
        <Show when={files.isManaging() && listed().length > 0 && places.home() !== "other"}>
          <Button
            variant="ghost"
            class="text-destructive-text"
            disabled={files.busy()}
            onClick={() => void files.deleteFromAccountLibrary(listed())}
          >
            {listed().length > 1 ? `Delete ${listed().length} from library…` : "Delete from library…"}
          </Button>
          <DropdownMenu placement="top-end">
            <DropdownMenuTrigger as={Button} variant="ghost" disabled={files.busy()}>
              Move to…
            </DropdownMenuTrigger>
            <DropdownMenuContent>
              <For each={targets(listed())} fallback={<MenuEmptyItem>No folders yet</MenuEmptyItem>}>
                {(target) => (
                  <DropdownMenuItem
                    disabled={target.ticked}
                    onSelect={() => void files.moveEntries(listed(), target.id)}
                  >
                    <span class="flex-1">{target.label}</span>
                    <Show when={target.ticked}>
                      <Icon name="confirm-check" />
                    </Show>
                  </DropdownMenuItem>
                )}
              </For>
            </DropdownMenuContent>
          </DropdownMenu>
          <Button
            variant="ghost"
            disabled={files.busy()}
            onClick={() => void files.downloadEntries(contents.selected())}
          >
            Download
          </Button>
        </Show>
        <Show when={mode === "page"}>
          <Button
            variant="ghost"
            disabled={files.busy()}
            onClick={() => void files.downloadEntries(contents.selected())}
          >
            Download
          </Button>
          <Button onClick={() => openProjectInStudio(places.place()!.projectId!)}>Open in Studio</Button>
        </Show>
        <Show when={action()}>
          {(shown) => (
            <Button
              disabled={files.busy() || !shown().enabled}
              onClick={() => void files.commitPick(shown().id, contents.picked())}
            >
              {files.busy() && pick?.isBatch ? "Adding files…" : shown().label}
            </Button>
          )}
        </Show>
      </Show>
    </footer>
  );
}
