/*
 * Edits one prompt string, which for films is split into numbered shots with one text area for the
 * selected shot. The shots and the selection are local state, while the joined prompt belongs to
 * the parent. Each edit updates the shots first and then reports the joined text; when that text
 * comes back as a prop, it is recognized and the selection stays. A prompt that differs from the
 * local shots is split anew and starts at the first shot.
 */
import { Icon } from "@ui/icons";
import { cn, TextField, TextFieldTextArea } from "@ui/kit";
import { createEffect, createSignal, For, on, Show } from "solid-js";
import type { GenerationMode } from "../drafts";
import { joinShots, MAX_PROMPT, MAX_SHOTS, splitShots } from "./shots";

/**
 * Used while there is a single shot; with several, the hint names the shot instead.
 */
const PLACEHOLDERS = {
  image: "Describe the picture — what is in it, the light, the colors, the mood.",
  video: "Describe the film — who’s in it, what happens, how the camera moves.",
};

/** Where the prompt is written, for films shot by shot. */
export function PromptField(props: {
  mode: GenerationMode;
  prompt: string;
  onPrompt: (prompt: string) => void;
  onSubmit: () => void;
}) {
  // Holds at least one entry, if only an empty one, so there is something to select.
  const [shots, setShots] = createSignal([""]);
  const [selected, setSelected] = createSignal(0);
  // A creation whose settings are used again brings its own shots.
  createEffect(
    on(
      () => [props.prompt, props.mode] as const,
      ([prompt, mode]) => {
        // Skips the echo of an edit made here. Without this, each key typed in shot 3 would send
        // the selection back to shot 1. `on` tracks just the prompt and the mode, so reading
        // `shots()` here doesn't rerun the effect.
        if (mode === "video" && prompt === joinShots(shots())) return;
        setShots(mode === "video" ? splitShots(prompt) : [prompt]);
        setSelected(0);
      },
    ),
  );
  // The shots must be set before `onPrompt`, because the effect compares the returning prompt with
  // them.
  const change = (next: string[], shown = selected()) => {
    setShots(next);
    setSelected(shown);
    props.onPrompt(joinShots(next));
  };
  const hasSeveral = () => shots().length > 1;
  const text = () => shots()[selected()] ?? "";
  // What the selected shot may hold after the other shots and all labels are counted. "Shot 1: a
  // cat\nShot 2: a dog" has 27 characters; less the 5 of the selected "a dog", 22 are taken and
  // 4978 remain.
  const room = () => Math.max(0, MAX_PROMPT - (props.prompt.length - text().length));
  const remove = (index: number) =>
    change(
      shots().filter((_, at) => at !== index),
      Math.min(index, shots().length - 2),
    );
  return (
    <>
      <Show when={props.mode === "video"}>
        <div class="flex flex-wrap gap-1">
          <For each={shots()}>
            {(_, index) => (
              <span
                class={cn(
                  "flex h-7 items-center rounded-md bg-input text-muted-foreground",
                  index() === selected() && "bg-inset text-inset-foreground",
                )}
              >
                <button
                  type="button"
                  aria-label={`Edit shot ${index() + 1}`}
                  aria-pressed={index() === selected()}
                  class="h-full min-w-7 rounded-md px-2.5 hover:text-foreground"
                  onClick={() => setSelected(index())}
                >
                  {index() + 1}
                </button>
                <Show when={index() === selected() && hasSeveral()}>
                  <button
                    type="button"
                    aria-label={`Remove shot ${index() + 1}`}
                    class="-ml-2 rounded-md hover:text-foreground"
                    onClick={() => remove(index())}
                  >
                    <Icon name="close-remove-small" />
                  </button>
                </Show>
              </span>
            )}
          </For>
          <Show when={shots().length < MAX_SHOTS}>
            <button
              type="button"
              aria-label="Add a shot"
              title="Add a shot"
              class="grid size-7 place-items-center rounded-md bg-input text-muted-foreground hover:bg-input-hover hover:text-foreground"
              onClick={() => change([...shots(), ""], shots().length)}
            >
              <Icon name="plus-add" />
            </button>
          </Show>
        </div>
      </Show>
      <TextField
        value={text()}
        onChange={(value: string) => change(shots().map((shot, at) => (at === selected() ? value : shot)))}
      >
        <TextFieldTextArea
          rows={7}
          class="px-2.5 py-2 text-sm leading-[18px]"
          maxLength={hasSeveral() ? room() : MAX_PROMPT}
          aria-label={hasSeveral() ? `Shot ${selected() + 1} prompt` : "Prompt"}
          placeholder={
            hasSeveral()
              ? `Describe your shot ${selected() + 1} — who’s in it, what they’re doing, camera movement, etc.`
              : PLACEHOLDERS[props.mode]
          }
          onKeyDown={(event: KeyboardEvent) => {
            // Enter alone makes a new line. During text composition, Enter confirms the characters
            // of an input method and must not submit.
            if (event.key !== "Enter" || !(event.metaKey || event.ctrlKey) || event.isComposing) return;
            event.preventDefault();
            props.onSubmit();
          }}
        />
      </TextField>
      <Show when={props.prompt.length > MAX_PROMPT}>
        <span class="text-right text-destructive-text tabular-nums">
          {props.prompt.length.toLocaleString("en")} / {MAX_PROMPT.toLocaleString("en")}
        </span>
      </Show>
    </>
  );
}
