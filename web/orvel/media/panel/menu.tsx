import { Icon } from "@ui/icons";
import {
  Button,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  useMenuActionAfterClose,
} from "@ui/kit";
import { Show } from "solid-js";
import type { BoardRemoval } from "../../boards/removal";
import type { MediaItem } from "../../client";
import { useOrvel } from "../../root/context";
import { useReactions } from "../reactions/state";

const itemClass = "max-md:h-11";

/** What else can be done with a picture. */
export function MediaActionMenu(props: {
  item: MediaItem;
  removal: BoardRemoval;
  isOpen: boolean;
  onOpen(isOpen: boolean): void;
  isSharing: boolean;
  hasShared: boolean;
  onShare(): void;
}) {
  const { viewer } = useOrvel();
  const { reports, lock, report, edit } = useReactions();
  let trigger!: HTMLButtonElement;
  const afterClose = useMenuActionAfterClose(() => trigger.focus({ preventScroll: true }));
  const isReporting = () => !!reports.state()?.pending && reports.state()?.id !== props.item.id;
  const isEditing = () => {
    const holder = lock.holder("edit");
    return holder !== undefined && holder !== props.item.id;
  };
  return (
    <DropdownMenu open={props.isOpen} onOpenChange={props.onOpen} placement="bottom-end" gutter={8}>
      <DropdownMenuTrigger
        as={Button}
        ref={trigger}
        variant="ghost"
        size="icon-square"
        aria-label="More"
        title="More"
        class="-mr-1 ml-auto text-muted-foreground hover:text-foreground max-md:size-11"
      >
        <Icon name="more-three-dots" />
      </DropdownMenuTrigger>
      <DropdownMenuContent
        class="orvel"
        aria-label="Media actions"
        onCloseAutoFocus={afterClose.onCloseAutoFocus}
      >
        <DropdownMenuItem
          class={itemClass}
          disabled={props.isSharing}
          aria-busy={props.isSharing}
          onSelect={props.onShare}
        >
          {props.hasShared ? "Copied link" : "Copy link"}
        </DropdownMenuItem>
        <DropdownMenuItem
          class={itemClass}
          disabled={isReporting()}
          onSelect={() => afterClose.arm(() => report(props.item, trigger))}
        >
          {isReporting() ? "Sending report…" : "Report media"}
        </DropdownMenuItem>
        <Show when={props.removal.available()}>
          <DropdownMenuItem
            class={itemClass}
            disabled={props.removal.busy()}
            onSelect={() => void props.removal.remove()}
          >
            Remove from board
          </DropdownMenuItem>
        </Show>
        <Show when={props.item.ownerId === viewer().id}>
          <DropdownMenuItem
            class={itemClass}
            disabled={isEditing()}
            onSelect={() => afterClose.arm(() => edit(props.item, trigger))}
          >
            Edit media
          </DropdownMenuItem>
        </Show>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
