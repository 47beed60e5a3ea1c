import {
  defaultGenerationSettings,
  type GenerationMode,
  type GenerationSettings,
  generateMedia,
  MAX_IMAGE_REFERENCES,
  REFUSED,
} from "@ai/generation";
import {
  findGenerationModel,
  GENERATION_KINDS,
  imageModels,
  isDrawnByVelk,
  readMakers,
  takesEndFrame,
  takesReferenceImages,
  takesStartFrame,
  videoModels,
} from "@engine/cloud/studio";
import { useLiveValue } from "@engine/live";
import { notices } from "@engine/page";
import { MediaTile } from "@library/tiles";
import { RemoveBadge, useEngine } from "@ui/controls";
import { Icon, type IconName } from "@ui/icons";
import { Button, ChoiceSelect, TooltipIconButton } from "@ui/kit";
import { createEffect, createSignal, For, Match, on, onMount, Show, Switch } from "solid-js";
import {
  clearPromptHistory,
  keepUnsentPrompt,
  recentPrompts,
  rememberPrompt,
  setShowsSettings,
  showsSettings,
  unsentPrompt,
} from "./history";
import { ModeSettings, type Patch, withModel } from "./mode-settings";
import { promptInputConfig, setPromptInputOpen } from "./prompt-input";
import {
  deselectPicture,
  framesOf,
  pickPictures,
  readDroppedPictures,
  referencesOf,
  withPictures,
} from "./references";
import { SelectionMenu, useSelectionTools } from "./selection-tools";

const DRAWN = "No AI model can be reached yet, so Velk makes something simple in its place.";

/** Where a person writes what is to be made for the canvas. */
export function PromptComposer() {
  const { world } = useEngine();
  const [settings, setSettings] = createSignal<GenerationSettings>(
    promptInputConfig() ?? defaultGenerationSettings("IMAGE", unsentPrompt()),
  );
  const selection = useSelectionTools();
  // "Reuse" and "Make video" also stand here.
  createEffect(
    on(
      promptInputConfig,
      (config) => {
        if (!config) return;
        setSettings(config);
        queueMicrotask(resize);
      },
      { defer: true },
    ),
  );
  const [isDraggedOver, setDraggedOver] = createSignal(false);
  const [isHistoryClosed, setHistoryClosed] = createSignal(false);
  const [marked, setMarked] = createSignal(-1);
  let field!: HTMLTextAreaElement;
  let composer!: HTMLElement;
  let enters = 0;

  const set = (patch: Patch) => setSettings((now) => ({ ...now, ...patch }) as GenerationSettings);
  const model = () => findGenerationModel(settings().model);
  const refusal = () => REFUSED[settings().mode];
  const isDrawn = () => {
    const { mode } = settings();
    return (mode === "IMAGE" || mode === "VIDEO") && isDrawnByVelk(mode === "IMAGE" ? "image" : "video");
  };
  void readMakers();
  // Whoever makes things here may not have the model of an earlier time.
  createEffect(() => {
    const { mode } = settings();
    const [first] = mode === "IMAGE" ? imageModels() : mode === "VIDEO" ? videoModels() : [];
    if (first && model()?.retired) setSettings((now) => withModel(now, first.id));
  });
  const takesReferences = () => settings().mode === "IMAGE" && !!model() && takesReferenceImages(model()!);
  const takesFrames = () => settings().mode === "VIDEO" && !!model() && takesStartFrame(model()!);
  const pictures = useLiveValue(() => {
    const now = settings();
    return now.mode === "IMAGE" ? referencesOf(world, now.imageRefIds).join() : "";
  }, "");
  const references = () => pictures().split(",").filter(Boolean);
  const frames = useLiveValue(() => {
    const now = settings();
    const { start = "", end = "" } = now.mode === "VIDEO" ? framesOf(world, now) : {};
    return `${start},${end}`;
  }, ",");
  const frame = (which: "start" | "end") => frames().split(",")[which === "start" ? 0 : 1] || undefined;
  const showsHistory = () =>
    settings().prompt.startsWith("/") && !isHistoryClosed() && recentPrompts().length > 0;

  const resize = () => {
    field.style.height = "auto";
    field.style.height = `${Math.min(field.scrollHeight, 160)}px`;
  };
  onMount(() => {
    resize();
    field.focus({ preventScroll: true });
  });
  function write(prompt: string) {
    set({ prompt });
    queueMicrotask(resize);
  }
  function close() {
    setPromptInputOpen(false);
    world.canvas?.focus({ preventScroll: true });
  }

  function submit() {
    const given = settings();
    const prompt = given.prompt.trim();
    if (!prompt || refusal()) return;
    rememberPrompt(prompt);
    keepUnsentPrompt("");
    write("");
    const usable = model();
    const request: GenerationSettings = { ...given, prompt };
    if (request.mode === "IMAGE") {
      request.imageRefIds = usable && takesReferenceImages(usable) ? references() : [];
    }
    if (request.mode === "VIDEO") {
      request.startFrameImageId = usable && takesStartFrame(usable) ? frame("start") : undefined;
      request.endFrameImageId = usable && takesEndFrame(usable) ? frame("end") : undefined;
    }
    const bottom = (world.canvas as HTMLCanvasElement | null)?.getBoundingClientRect().bottom ?? 0;
    const covered = Math.max(0, bottom - composer.getBoundingClientRect().top);
    generateMedia(world, request, covered).catch((error) => {
      notices.error("Couldn’t generate", notices.explain(error));
      // Nothing written since: the words are there again.
      if (!settings().prompt) write(prompt);
    });
  }

  function choosePrompt(prompt: string) {
    setHistoryClosed(true);
    write(prompt);
    field.focus();
  }

  function answerKeys(event: KeyboardEvent) {
    event.stopPropagation();
    // Enter then only chooses a word of an input method.
    if (event.isComposing || event.keyCode === 229) return;
    const count = recentPrompts().length;
    if (showsHistory()) {
      const { key } = event;
      if (key === "ArrowUp") setMarked(marked() <= 0 ? count - 1 : marked() - 1);
      else if (key === "ArrowDown") setMarked((marked() + 1) % count);
      else if (key === "Escape") setHistoryClosed(true);
      else if (key === "Enter" && marked() >= 0) choosePrompt(recentPrompts()[marked()]!);
      else return;
      event.preventDefault();
    } else if (event.key === "Escape") close();
    else if (event.key === "Enter" && !event.shiftKey) {
      event.preventDefault();
      submit();
    }
  }

  async function takeDropped(event: DragEvent) {
    event.preventDefault();
    event.stopPropagation();
    enters = 0;
    setDraggedOver(false);
    if (!takesReferences() && !takesFrames()) return;
    const ids = await readDroppedPictures(world, event.dataTransfer);
    if (ids.length > 0) setSettings((now) => withPictures(now, ids));
  }
  const addReferences = async () => {
    const ids = await pickPictures(world, true);
    setSettings((now) => withPictures(now, ids));
  };
  const chooseFrame = async (key: "startFrameImageId" | "endFrameImageId") => {
    const [id] = await pickPictures(world, false);
    if (id) set({ [key]: id });
  };
  const removeReference = (id: string) => {
    const now = settings();
    if (now.mode === "IMAGE" && now.imageRefIds?.includes(id)) {
      set({ imageRefIds: now.imageRefIds.filter((one) => one !== id) });
    } else deselectPicture(world, id);
  };
  const removeFrame = (key: "startFrameImageId" | "endFrameImageId", id: string) => {
    const now = settings();
    if (now.mode === "VIDEO" && now[key]) set({ [key]: undefined });
    else deselectPicture(world, id);
  };

  const Thumb = (props: { id: string; width: number; onRemove: () => void }) => (
    <Show when={world.assets.get(props.id)}>
      {(asset) => (
        <span class="group/tile relative h-16 shrink-0" style={{ width: `${props.width}px` }}>
          <MediaTile asset={asset()} class="rounded-md bg-canvas" />
          <RemoveBadge label={`Remove ${asset().name}`} onClick={() => props.onRemove()} />
        </span>
      )}
    </Show>
  );
  const AddButton = (props: { icon: IconName; label: string; onClick: () => void }) => (
    <button
      type="button"
      class="flex h-16 items-center gap-1 rounded-md border border-dashed px-3 text-muted-foreground hover:text-foreground"
      onClick={() => props.onClick()}
    >
      <Icon name={props.icon} />
      {props.label}
    </button>
  );
  const FrameField = (props: { which: "start" | "end"; label: string }) => {
    const key = () => (props.which === "start" ? "startFrameImageId" : "endFrameImageId");
    return (
      <Show
        when={frame(props.which)}
        fallback={<AddButton icon="image" label={props.label} onClick={() => void chooseFrame(key())} />}
      >
        {(id) => <Thumb id={id()} width={112} onRemove={() => removeFrame(key(), id())} />}
      </Show>
    );
  };

  return (
    <section
      ref={composer}
      aria-label="Generate with AI"
      class="absolute bottom-16 left-1/2 z-20 flex w-[min(36rem,calc(100%-1.5rem))] -translate-x-1/2 flex-col gap-2 rounded-xl border bg-background p-2 shadow-lift"
      onDragEnter={() => {
        enters++;
        setDraggedOver(true);
      }}
      onDragLeave={() => {
        enters = Math.max(0, enters - 1);
        if (enters === 0) setDraggedOver(false);
      }}
      onDragOver={(event) => {
        event.preventDefault();
        event.stopPropagation();
      }}
      onDrop={(event) => void takeDropped(event)}
    >
      <Switch>
        <Match when={takesReferences()}>
          <div class="flex gap-2 overflow-x-auto">
            <For each={references()}>
              {(id) => <Thumb id={id} width={64} onRemove={() => removeReference(id)} />}
            </For>
            <Show when={references().length < MAX_IMAGE_REFERENCES}>
              <AddButton icon="attachment" label="Image references" onClick={() => void addReferences()} />
            </Show>
          </div>
        </Match>
        <Match when={takesFrames()}>
          <div class="flex items-center gap-2">
            <FrameField which="start" label="Start frame" />
            <Show when={takesEndFrame(model()!)}>
              <TooltipIconButton
                icon="switch-flip"
                label="Swap frames"
                onClick={() => {
                  const now = settings();
                  if (now.mode !== "VIDEO") return;
                  set({ startFrameImageId: now.endFrameImageId, endFrameImageId: now.startFrameImageId });
                }}
              />
              <FrameField which="end" label="End frame" />
            </Show>
          </div>
        </Match>
      </Switch>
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
        value={settings().prompt}
        class="max-h-40 resize-none bg-transparent px-2 py-1 text-sm outline-none placeholder:text-muted-foreground"
        onInput={({ currentTarget }) => {
          setHistoryClosed(false);
          setMarked(-1);
          write(currentTarget.value);
          keepUnsentPrompt(currentTarget.value);
        }}
        on:keydown={answerKeys}
      />
      <Show when={refusal() ?? (isDrawn() && DRAWN)}>
        {(text) => <p class="px-2 text-muted-foreground">{text()}</p>}
      </Show>
      <div class="flex items-center gap-1">
        <div class="flex min-w-0 flex-1 flex-wrap items-center gap-1">
          <ChoiceSelect
            class="w-24 flex-none"
            label="Select prompt mode"
            value={settings().mode}
            icon={GENERATION_KINDS.find(({ value }) => value === settings().mode)!.icon}
            choices={GENERATION_KINDS}
            onChange={(mode: GenerationMode) =>
              setSettings((now) => defaultGenerationSettings(mode, now.prompt))
            }
          />
          <TooltipIconButton
            icon="sliders-vertical"
            label="Settings"
            pressed={showsSettings()}
            onClick={() => setShowsSettings(!showsSettings())}
          />
          <Show when={showsSettings()}>
            <ModeSettings
              settings={settings()}
              onSet={set}
              onModel={(id) => setSettings((now) => withModel(now, id))}
            />
          </Show>
        </div>
        <SelectionMenu tools={selection} hasTools />
        <TooltipIconButton icon="close-remove" label="Close" shortcut="Esc" onClick={close} />
        <TooltipIconButton
          icon="arrow-top"
          label="Generate"
          shortcut="↵"
          variant="default"
          disabled={!settings().prompt.trim() || !!refusal()}
          onClick={submit}
        />
      </div>
      <Show when={isDraggedOver()}>
        <div class="pointer-events-none absolute inset-0 grid place-items-center rounded-xl bg-background/90 text-sm">
          {takesReferences() || takesFrames() ? "Drop images here" : "Images can’t go with this model"}
        </div>
      </Show>
    </section>
  );
}
