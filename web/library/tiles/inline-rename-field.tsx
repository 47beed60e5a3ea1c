import { cn } from "@ui/kit";
import { untrack } from "solid-js";

/** Edits a name in its place. Leaving the field keeps the new name, Escape the old one. */
export function InlineRenameField(props: {
  value: string;
  label: string;
  /** Of a file's name only the part before the extension is selected. */
  file?: boolean;
  maxLength?: number;
  class?: string;
  onCommit: (name: string) => void;
  /** `byKey` when Enter or Escape ended it, so that the focus is free. */
  onEnd: (byKey: boolean) => void;
}) {
  /** Another name may come from another device while somebody writes. */
  const before = untrack(() => props.value);
  let endKey: string | null = null;
  let done = false;
  let input!: HTMLInputElement;
  const stay = (event: Event) => event.stopPropagation();
  const finish = () => {
    if (done) return;
    done = true;
    const name = input.value.trim();
    if (endKey !== "Escape" && name && name !== before) props.onCommit(name);
    props.onEnd(endKey !== null);
  };
  return (
    <input
      ref={(element) => {
        input = element;
        queueMicrotask(() => {
          const dot = props.file ? before.lastIndexOf(".") : -1;
          element.focus();
          element.setSelectionRange(0, dot > 0 ? dot : before.length);
        });
      }}
      value={before}
      maxLength={props.maxLength}
      aria-label={props.label}
      autocomplete="off"
      spellcheck={false}
      draggable={false}
      class={cn("h-5 w-full min-w-0 rounded-xs bg-input px-1 outline-1 outline-ring", props.class)}
      onBlur={finish}
      onKeyDown={(event) => {
        event.stopPropagation();
        if (event.isComposing || (event.key !== "Enter" && event.key !== "Escape")) return;
        event.preventDefault();
        endKey = event.key;
        input.blur();
      }}
      onPointerDown={stay}
      onMouseDown={stay}
      onClick={stay}
      onDblClick={stay}
      onContextMenu={stay}
    />
  );
}
