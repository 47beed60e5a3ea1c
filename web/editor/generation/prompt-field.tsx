/*
 * Takes the prompt and, after a leading slash, offers the recent ones to keys and pointer. The
 * text belongs to the parent: changes go out through onWrite and come back as value. Only the
 * marked row and whether the list was closed are kept here.
 */
import { Button } from "@ui/kit";
import { createEffect, createSignal, For, onMount, Show } from "solid-js";
import { clearPromptHistory, keepUnsentPrompt, recentPrompts } from "./history";

/**
 * Equals max-h-40 on the field at the usual root font size, so the two change together.
 */
const TALLEST_PX = 160;

/** Where the words are written. "/" brings those of earlier requests. */
export function PromptField(props: {
  value: string;
  onWrite: (prompt: string) => void;
  onSubmit: () => void;
  onClose: () => void;
}) {
  const [isHistoryClosed, setHistoryClosed] = createSignal(false);
  // With -1 no row is marked, and Enter chooses nothing.
  const [marked, setMarked] = createSignal(-1);
  let field!: HTMLTextAreaElement;
  const showsHistory = () => props.value.startsWith("/") && !isHistoryClosed() && recentPrompts().length > 0;

  // Reading the value makes this run for changes from outside, too. The height goes to auto first,
  // since scrollHeight doesn't fall below the height already set.
  createEffect(() => {
    void props.value;
    field.style.height = "auto";
    field.style.height = `${Math.min(field.scrollHeight, TALLEST_PX)}px`;
  });
  onMount(() => field.focus({ preventScroll: true }));

  function choosePrompt(prompt: string) {
    // A recent prompt may itself begin with a slash and would keep the list open.
    setHistoryClosed(true);
    props.onWrite(prompt);
    field.focus();
  }

  function answerKeys(event: KeyboardEvent) {
    // Keeps typed keys from listeners further up the page.
    event.stopPropagation();
    // Enter then only chooses a word of an input method.
    if (event.isComposing || event.keyCode === 229) return;
    const count = recentPrompts().length;
    // While the list shows, Escape closes just the list, and Enter doesn't submit.
    if (showsHistory()) {
      const { key } = event;
      // Both ways wrap: of 3 rows, up from -1 or 0 gives 2, and down from 2 gives 0.
      if (key === "ArrowUp") setMarked(marked() <= 0 ? count - 1 : marked() - 1);
      else if (key === "ArrowDown") setMarked((marked() + 1) % count);
      else if (key === "Escape") setHistoryClosed(true);
      else if (key === "Enter" && marked() >= 0) choosePrompt(recentPrompts()[marked()]!);
      else return;
      event.preventDefault();
    } else if (event.key === "Escape") props.onClose();
    else if (event.key === "Enter" && !event.shiftKey) {
      event.preventDefault();
      props.onSubmit();
    }
  }

  return (
    <>
      <Show when={showsHistory()}>
        <div class="flex flex-col">
          <header class="flex h-7 items-center justify-between pl-2 text-muted-foreground">
            Recents
            <Button variant="link" onClick={clearPromptHistory}>
              Clear history
            </Button>
          </header>
          <For each={recentPrompts()}>
            {(prompt, at) => (
              <button
                type="button"
                class="truncate rounded-md px-2 py-1 text-left hover:bg-accent aria-[current]:bg-accent"
                aria-current={at() === marked() ? "true" : undefined}
                onClick={() => choosePrompt(prompt)}
              >
                {prompt}
              </button>
            )}
          </For>
        </div>
      </Show>
      <textarea
        ref={field}
        rows={1}
        aria-label="Prompt"
        placeholder="Describe what you want to create. Type / to open prompt history."
        value={props.value}
        class="max-h-40 resize-none bg-transparent px-2 py-1 text-sm outline-none placeholder:text-muted-foreground"
        onInput={({ currentTarget }) => {
          // Typing brings back a list closed with Escape while the text still begins with a slash.
          setHistoryClosed(false);
          setMarked(-1);
          props.onWrite(currentTarget.value);
          keepUnsentPrompt(currentTarget.value);
        }}
        on:keydown={answerKeys}
      />
    </>
  );
}
