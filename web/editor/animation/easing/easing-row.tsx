/*
 * Renders one row of the easing list: a button with a name and a small drawing, and for rows with
 * onDelete a menu to rename or delete. The row keeps no state of its own. Its owner sets renaming,
 * which swaps button and menu for NameInput, and has to clear it again when onRename reports.
 */
import { Icon } from "@ui/icons";
import { cn, DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from "@ui/kit";
import { type JSX, onMount, Show } from "solid-js";
import type { CurveHandles } from "./easing-text";
import { BezierGlyph } from "./glyphs";

/** One easing of the picker. A row that can't be deleted can't be renamed either. */
export function EasingRow(props: {
  name: string;
  handles?: CurveHandles;
  /**
   * Takes precedence over handles. A saved curve passes undefined here and so falls back to the
   * drawing made from its handles.
   */
  glyph?: JSX.Element;
  active: boolean;
  renaming?: boolean;
  onPick: () => void;
  onStartRename?: () => void;
  onRename?: (text: string) => void;
  /**
   * Its presence decides whether the row has an options menu. The drawing then hides on hover or
   * focus, because the menu button appears in the same place.
   */
  onDelete?: () => void;
}) {
  // A double click fires two clicks first, so onPick has already run twice when onStartRename is
  // called.
  return (
    <div
      class={cn(
        "group/row relative flex h-7 shrink-0 items-center rounded-sm text-muted-foreground hover:bg-accent hover:text-accent-foreground",
        props.active && "bg-accent text-accent-foreground",
      )}
    >
      <Show
        when={!props.renaming}
        fallback={<NameInput name={props.name} onRename={(text) => props.onRename?.(text)} />}
      >
        <button
          type="button"
          aria-pressed={props.active}
          class="flex h-full min-w-0 flex-1 items-center gap-2 rounded-sm px-2 text-left focus-visible:-outline-offset-1"
          onClick={() => props.onPick()}
          onDblClick={() => props.onStartRename?.()}
        >
          <span class="min-w-0 flex-1 truncate text-foreground">{props.name}</span>
          <span
            class={cn(
              "flex",
              props.onDelete &&
                "group-focus-within/row:invisible group-hover/row:invisible group-has-[[data-expanded]]/row:invisible",
            )}
          >
            {props.glyph ?? (props.handles && <BezierGlyph handles={props.handles} />)}
          </span>
        </button>
        <Show when={props.onDelete}>
          <DropdownMenu placement="bottom-end">
            <DropdownMenuTrigger
              aria-label={`Options for ${props.name}`}
              class="absolute right-1 grid size-6 place-items-center rounded-sm opacity-0 focus-visible:opacity-100 group-focus-within/row:opacity-100 group-hover/row:opacity-100 data-[expanded]:opacity-100"
            >
              <Icon name="more-three-dots" />
            </DropdownMenuTrigger>
            <DropdownMenuContent>
              <DropdownMenuItem onSelect={() => props.onStartRename?.()}>Rename</DropdownMenuItem>
              <DropdownMenuItem danger onSelect={() => props.onDelete?.()}>
                Delete
              </DropdownMenuItem>
            </DropdownMenuContent>
          </DropdownMenu>
        </Show>
      </Show>
    </div>
  );
}

/**
 * Blur is the one place that reports a name. Enter and Escape merely cause it, so onRename is
 * called either way, and clicking elsewhere keeps what was typed.
 */
function NameInput(props: { name: string; onRename: (text: string) => void }) {
  let input!: HTMLInputElement;
  // A menu that closes gives the focus back to its button first.
  onMount(() =>
    setTimeout(() => {
      input.focus();
      input.select();
    }),
  );
  // The on: prefix binds native listeners to the input itself. Solid delegates onClick and
  // onKeyDown to the document, where stopping propagation would come too late to keep these events
  // from listeners on the elements around the input.
  return (
    <input
      ref={input}
      type="text"
      aria-label="Name"
      value={props.name}
      autocomplete="off"
      spellcheck={false}
      class="mx-1 h-6 min-w-0 flex-1 rounded-sm bg-input px-1 text-foreground outline outline-ring -outline-offset-1"
      onBlur={() => props.onRename(input.value)}
      on:click={(event) => event.stopPropagation()}
      on:keydown={(event) => {
        event.stopPropagation();
        // While an input method is composing, Enter confirms the composed text and must not end
        // the renaming.
        if (event.isComposing) return;
        // Has to come before the blur, whose handler reads the value straight away.
        if (event.key === "Escape") input.value = props.name;
        if (event.key === "Escape" || event.key === "Enter") input.blur();
      }}
    />
  );
}
