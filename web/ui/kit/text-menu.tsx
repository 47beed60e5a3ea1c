import { ENTITY_CLIPBOARD_MARKER } from "@document/commands/clipboard-marker";
import { keysLabel } from "@document/commands/keys";
import { createSignal, For, onCleanup, onMount, Show } from "solid-js";
import { Portal } from "solid-js/web";
import { cn } from "../icons/classes";
import { menuLook } from "./menu-look";
import { toast } from "./toast";

/**
 * The menu of texts that are being written, in place of the browser's. Unlike other menus it leaves the focus where
 * it is: many fields take over what was typed, or drop it, as soon as they lose the focus.
 */

type TextField = HTMLElement;

interface OpenMenu {
  field: TextField;
  x: number;
  y: number;
  /** Surrounds the writing of a pasted text, for fields that keep an undo history of their own. */
  paste: (write: () => void) => void;
}
const [menu, setMenu] = createSignal<OpenMenu | null>(null);

const WITHOUT_TEXT = ["button", "checkbox", "color", "file", "image", "radio", "range", "reset", "submit"];

function textFieldOf(target: EventTarget | null): TextField | null {
  if (target instanceof HTMLTextAreaElement) return target;
  if (target instanceof HTMLInputElement) return WITHOUT_TEXT.includes(target.type) ? null : target;
  return target instanceof HTMLElement && target.isContentEditable
    ? target.closest<HTMLElement>("[contenteditable]")
    : null;
}

/** A value that nobody is typing leaves the menu to the row that it stands in, where that one has its own. */
const isLeftToRow = (field: TextField): boolean =>
  field !== document.activeElement && field.closest('[data-slot="context-menu-trigger"]') !== null;

/** Opens the menu for a field at the pointer; no other menu opens for this press. */
export function openTextMenu(
  field: TextField,
  event: MouseEvent,
  paste: OpenMenu["paste"] = (write) => write(),
): void {
  event.preventDefault();
  event.stopPropagation();
  setMenu({ field, x: event.clientX, y: event.clientY, paste });
}

const isWritable = (field: TextField) => !field.matches(":disabled, :read-only");

function hasSelection(field: TextField): boolean {
  if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) {
    // Some kinds of fields don't tell.
    return field.selectionStart === null || field.selectionStart !== field.selectionEnd;
  }
  return !getSelection()?.isCollapsed;
}

// These are the only ways to write into a field so that it hears of it and can take it back.
const command = (name: string, text?: string) => document.execCommand(name, false, text);

/** Copied layers and keyframes stand on the clipboard as a text that is not for people. */
const isWords = (text: string) => text !== "" && !text.startsWith(ENTITY_CLIPBOARD_MARKER);

async function pasteInto({ field, paste }: OpenMenu) {
  try {
    const text = await navigator.clipboard.readText();
    field.focus({ preventScroll: true });
    if (isWords(text)) paste(() => command("insertText", text));
  } catch {
    toast.error("Velk can’t read the clipboard", { description: `Press ${keysLabel("Mod+V")} to paste.` });
  }
}

interface Item {
  label: string;
  keys: string;
  isEnabled(field: TextField): boolean;
  perform(open: OpenMenu): unknown;
}
const ITEMS: Item[] = [
  {
    label: "Cut",
    keys: "Mod+X",
    isEnabled: (field) => isWritable(field) && hasSelection(field),
    perform: () => command("cut"),
  },
  { label: "Copy", keys: "Mod+C", isEnabled: hasSelection, perform: () => command("copy") },
  { label: "Paste", keys: "Mod+V", isEnabled: isWritable, perform: pasteInto },
  { label: "Select all", keys: "Mod+A", isEnabled: () => true, perform: () => command("selectAll") },
];

/** Stands once on the page. */
export function TextMenu() {
  onMount(() => {
    const onContextMenu = (event: MouseEvent) => {
      const field = textFieldOf(event.target);
      if (field && !isLeftToRow(field)) openTextMenu(field, event);
    };
    const onMouseDown = (event: MouseEvent) => {
      const field = event.button === 2 && textFieldOf(event.target);
      // Else the press would begin to type in it.
      if (field && isLeftToRow(field)) event.preventDefault();
    };
    const onPaste = (event: ClipboardEvent) => {
      const text = event.clipboardData?.getData("text/plain");
      if (text && !isWords(text) && textFieldOf(event.target)) event.preventDefault();
    };
    addEventListener("paste", onPaste, { capture: true });
    // Before any menu around the field hears of it.
    addEventListener("contextmenu", onContextMenu, { capture: true });
    addEventListener("mousedown", onMouseDown, { capture: true });
    onCleanup(() => {
      removeEventListener("paste", onPaste, { capture: true });
      removeEventListener("contextmenu", onContextMenu, { capture: true });
      removeEventListener("mousedown", onMouseDown, { capture: true });
    });
  });
  return (
    <Show when={menu()} keyed>
      {(open) => <OpenTextMenu {...open} />}
    </Show>
  );
}

function OpenTextMenu(open: OpenMenu) {
  let panel!: HTMLDivElement;
  const [marked, setMarked] = createSignal(-1);
  const close = () => setMenu(null);
  const enabled = ITEMS.map((item) => item.isEnabled(open.field));

  function choose(index: number) {
    close();
    open.field.focus({ preventScroll: true });
    if (enabled[index]) void ITEMS[index]?.perform(open);
  }
  function step(direction: 1 | -1) {
    let next = marked() < 0 && direction < 0 ? 0 : marked();
    do next = (next + direction + ITEMS.length) % ITEMS.length;
    while (!enabled[next]);
    setMarked(next);
  }

  const keys: Record<string, () => void> = {
    ArrowDown: () => step(1),
    ArrowUp: () => step(-1),
    Enter: () => choose(marked()),
    " ": () => choose(marked()),
    Escape: close,
    Tab: close,
  };
  onMount(() => {
    const listening = new AbortController();
    const options = { capture: true, signal: listening.signal };
    const onKeyDown = (event: KeyboardEvent) => {
      const act = keys[event.key];
      if (!act) return close();
      event.preventDefault();
      event.stopPropagation();
      act();
    };
    const onPress = ({ target }: Event) => !panel.contains(target as Node) && close();
    addEventListener("keydown", onKeyDown, options);
    addEventListener("pointerdown", onPress, options);
    addEventListener("wheel", onPress, options);
    addEventListener("blur", ({ target }) => target === window && close(), options);
    addEventListener("resize", close, options);
    onCleanup(() => listening.abort());
    const { width, height } = panel.getBoundingClientRect();
    panel.style.left = `${Math.max(0, Math.min(open.x, innerWidth - width - 4))}px`;
    panel.style.top = `${open.y + height > innerHeight - 4 ? Math.max(0, open.y - height) : open.y}px`;
  });
  return (
    <Portal>
      <div
        ref={panel}
        role="menu"
        tabIndex={-1}
        aria-label="Edit text"
        // Presses in it don't count as outside of a dialog that holds the field.
        data-kb-top-layer=""
        class={cn(menuLook.content, "pointer-events-auto fixed z-[100]")}
        onMouseDown={(event) => event.preventDefault()}
        onPointerLeave={() => setMarked(-1)}
      >
        <For each={ITEMS}>
          {(item, index) => (
            // biome-ignore lint/a11y/useKeyWithClickEvents: the page's keys reach it while the field has the focus
            // biome-ignore lint/a11y/useFocusableInteractive: the focus stays in the field
            <div
              role="menuitem"
              aria-disabled={!enabled[index()]}
              data-disabled={enabled[index()] ? undefined : ""}
              data-highlighted={marked() === index() ? "" : undefined}
              class={menuLook.item}
              onPointerMove={() => setMarked(index())}
              onClick={() => choose(index())}
            >
              {item.label}
              <span class={menuLook.shortcut}>{keysLabel(item.keys)}</span>
            </div>
          )}
        </For>
      </div>
    </Portal>
  );
}
