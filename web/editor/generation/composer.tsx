/*
 * Turns typed words, settings and dropped pictures into a generation over the canvas. One request
 * from createPromptRequest holds the state; the attachments, the prompt field and the settings row
 * read and change it. Submitting completes that request, empties the field and starts
 * generateMedia without waiting, so the composer is free for the next prompt. The draft in
 * ./history is kept apart from the request and outlasts closing.
 */
import { type GenerationMode, generateMedia } from "@ai/generation";
import { GENERATION_KINDS } from "@service/studio";
import { useEngine } from "@ui/controls";
import { ChoiceSelect, TooltipIconButton } from "@ui/kit";
import { createSignal, Show } from "solid-js";
import { PromptAttachments } from "./attachments";
import { tellFailure } from "./failure";
import { keepUnsentPrompt, rememberPrompt, setShowsSettings, showsSettings } from "./history";
import { ModeSettings } from "./mode-settings";
import { PromptField } from "./prompt-field";
import { setPromptInputOpen } from "./prompt-input";
import { readDroppedPictures } from "./references";
import { createPromptRequest } from "./request";
import { GenerationOptionsMenu, useSelectionTools } from "./selection-tools";

/**
 * Comes second to a refusal, as ?? moves on to it only when refusal() gives nothing.
 */
const DRAWN = "No AI model can be reached yet, so Velk makes something simple in its place.";

/** Where a person writes what is to be made for the canvas. */
export function PromptComposer() {
  const { world } = useEngine();
  const request = createPromptRequest(world);
  const { settings, refusal } = request;
  const selection = useSelectionTools();
  const [isDraggedOver, setDraggedOver] = createSignal(false);
  let composer!: HTMLElement;
  // dragenter and dragleave also fire for child elements. Going from the section into a child
  // counts 1, 2, 1, so the hint goes only at 0.
  let enters = 0;
  const takesPictures = () => request.takesReferences() || request.takesFrames();

  // Leaves the draft alone, so the next opening can begin with the same words.
  function close() {
    setPromptInputOpen(false);
    world.canvas?.focus({ preventScroll: true });
  }

  // Enter in the prompt field comes here too, past the button's disabled state, so its conditions
  // are tested again.
  function submit() {
    const prompt = settings().prompt.trim();
    if (!prompt || refusal()) return;
    const asked = request.complete(prompt);
    // The height from the composer's top to the canvas's bottom: 900 and 780 give 120. Without a
    // canvas, 0 − 780 is held at 0.
    const bottom = (world.canvas as HTMLCanvasElement | null)?.getBoundingClientRect().bottom ?? 0;
    const covered = Math.max(0, bottom - composer.getBoundingClientRect().top);
    rememberPrompt(prompt);
    // Otherwise the sent words would come back as the draft at the next opening.
    keepUnsentPrompt("");
    request.set({ prompt: "" });
    generateMedia(world, asked, covered).catch((error) => {
      tellFailure("Couldn’t generate", error);
      // Nothing written since: the words are there again.
      if (!settings().prompt) request.set({ prompt });
    });
  }

  async function takeDropped(event: DragEvent) {
    // Has to stand before the await: once the event is over, this no longer keeps the browser from
    // opening the file.
    event.preventDefault();
    event.stopPropagation();
    // A drop ends the drag without a dragleave, so the count is reset by hand.
    enters = 0;
    setDraggedOver(false);
    if (!takesPictures()) return;
    // The ids and files are read before the first await in there, as drag data is gone after the
    // event.
    const ids = await readDroppedPictures(world, event.dataTransfer);
    if (ids.length > 0) request.addPictures(ids);
  }

  return (
    <section
      ref={composer}
      aria-label="Generate with AI"
      class="absolute bottom-16 left-1/2 z-20 flex max-h-[calc(100%-4.75rem)] w-[min(36rem,calc(100%-1.5rem))] -translate-x-1/2 flex-col gap-2 rounded-xl border bg-background p-2 shadow-lift"
      onDragEnter={() => {
        enters++;
        setDraggedOver(true);
      }}
      onDragLeave={() => {
        enters = Math.max(0, enters - 1);
        if (enters === 0) setDraggedOver(false);
      }}
      onDragOver={(event) => {
        // Without preventDefault here the browser would not let the section take a drop.
        event.preventDefault();
        event.stopPropagation();
      }}
      onDrop={(event) => void takeDropped(event)}
    >
      <div class="flex min-h-0 flex-col gap-2 overflow-y-auto *:shrink-0">
        <PromptAttachments request={request} />
        <PromptField
          value={settings().prompt}
          onWrite={(prompt) => request.set({ prompt })}
          onSubmit={submit}
          onClose={close}
        />
        <Show when={refusal() ?? (request.isDrawn() && DRAWN)}>
          {(text) => <p class="px-2 text-muted-foreground">{text()}</p>}
        </Show>
      </div>
      <div class="flex items-center gap-1">
        <div class="flex min-w-0 flex-1 flex-wrap items-center gap-1">
          <ChoiceSelect
            class="w-24 flex-none"
            label="Select prompt mode"
            value={settings().mode}
            icon={GENERATION_KINDS.find(({ value }) => value === settings().mode)!.icon}
            choices={GENERATION_KINDS}
            onChange={(mode: GenerationMode) => request.setMode(mode)}
          />
          <TooltipIconButton
            icon="sliders-vertical"
            label="Settings"
            pressed={showsSettings()}
            onClick={() => setShowsSettings(!showsSettings())}
          />
          <Show when={showsSettings()}>
            <ModeSettings settings={settings()} onSet={request.set} onModel={request.setModel} />
          </Show>
        </div>
        <GenerationOptionsMenu tools={selection} hasTools />
        <TooltipIconButton icon="close-remove" label="Close" shortcut="Esc" onClick={close} />
        <TooltipIconButton
          icon="arrow-top"
          label="Generate"
          data-press-once
          shortcut="↵"
          variant="default"
          disabled={!settings().prompt.trim() || !!refusal()}
          onClick={submit}
        />
      </div>
      <Show when={isDraggedOver()}>
        <div class="pointer-events-none absolute inset-0 grid place-items-center rounded-xl bg-background/90 text-sm">
          {takesPictures() ? "Drop images here" : "Images can’t go with this model"}
        </div>
      </Show>
    </section>
  );
}
