/*
 * Renders the three-dot button for one board and hands the pressed element to onPress, so that the
 * caller knows where it was opened from. It keeps no state: isOpen comes from outside and only
 * sets aria-expanded.
 */
import { Icon } from "@ui/icons";
import { Button, cn } from "@ui/kit";
import type { BoardRecord } from "./record";

/** Opens what can be done about a board. */
export function BoardOptionsButton(props: {
  board: BoardRecord;
  isOpen: boolean;
  onPress(button: HTMLElement): void;
  class?: string;
}) {
  return (
    <Button
      variant="ghost"
      size="icon-square"
      data-board-options={props.board.id}
      aria-label={`Board options for ${props.board.name}`}
      aria-haspopup="dialog"
      aria-expanded={props.isOpen}
      class={cn("text-muted-foreground hover:text-foreground", props.class)}
      onClick={(event) => props.onPress(event.currentTarget)}
    >
      <Icon name="more-three-dots" />
    </Button>
  );
}
