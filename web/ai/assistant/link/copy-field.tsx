/*
 * Shows a labelled text with a button that copies it to the clipboard and confirms that for a
 * moment.
 */
import { Button, toast } from "@ui/kit";
import { createSignal, onCleanup } from "solid-js";

const COPIED_MS = 1500;

/** A text that the person takes elsewhere. */
export function CopyField(props: { label: string; value: string }) {
  const [isCopied, setIsCopied] = createSignal(false);
  let timer: ReturnType<typeof setTimeout> | undefined;
  // Keeps a pending timer from outliving the field.
  onCleanup(() => clearTimeout(timer));
  async function copy() {
    try {
      await navigator.clipboard.writeText(props.value);
    } catch {
      // The browser may refuse clipboard access. The text below can be selected, so copying by
      // hand still works.
      return void toast.error("Couldn’t copy. Select the text and copy it.");
    }
    setIsCopied(true);
    // Each press gets its full time: after presses at 0 and 1000 ms the label goes back at 2500,
    // not at 1500.
    clearTimeout(timer);
    timer = setTimeout(() => setIsCopied(false), COPIED_MS);
  }
  return (
    <div class="flex flex-col gap-2">
      <div class="flex items-center justify-between gap-4">
        <span class="text-sm">{props.label}</span>
        <Button variant="secondary" aria-label={`Copy: ${props.label}`} onClick={copy}>
          {isCopied() ? "Copied" : "Copy"}
        </Button>
      </div>
      <pre class="max-h-60 select-text overflow-auto whitespace-pre-wrap wrap-anywhere rounded-md bg-input p-2 font-mono text-xs">
        {props.value}
      </pre>
    </div>
  );
}
