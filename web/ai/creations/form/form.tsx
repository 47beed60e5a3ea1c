/*
 * Lays out the creation panel from mode and model down to the generate button and its notice.
 * Values come in as props and leave through callbacks, so an edit shows once the page passes the
 * new draft or attachments back. The button and the keyboard shortcut of the prompt go through the
 * same check before a generation is asked for. The reason why nothing can be made is worked out by
 * a plain function apart from the markup, and the panel hands its own props on to the line that
 * shows it.
 */
import type { GenerationModel } from "@contracts/generation";
import { keysLabel } from "@document/commands";
import {
  imageModels,
  isDrawnByVelk,
  takesReferenceImages,
  takesStartFrame,
  videoModels,
} from "@service/studio";
import { PanelSection, type SegmentedItem, SegmentedToggle } from "@ui/controls";
import { Icon, type IconName } from "@ui/icons";
import { Button, ChoiceSelect, Spinner, Tooltip, TooltipContent, TooltipTrigger } from "@ui/kit";
import { type JSX, Show } from "solid-js";
import { type Attachments, type GenerationDraft, type GenerationMode, imageLimit } from "../drafts";
import { OutputFields } from "./output";
import { PromptField } from "./prompt-field";
import { ReferenceFields, type ReferenceSlot } from "./references";
import { MAX_PROMPT, withoutEmptyShots } from "./shots";

const MODES: SegmentedItem<GenerationMode>[] = [
  { value: "image", label: "Image" },
  { value: "video", label: "Video" },
];

/** What stands between a person and their first creation, or null. */
export function generationNotice(state: {
  configured: boolean;
  serverReady: boolean;
  recoveryAvailable: boolean;
  /** Whether the service couldn't be asked. */
  unavailable: boolean;
}): string | null {
  // The order decides which message wins: a build without configuration says so even when the
  // service couldn't be reached either, and then no retry is offered, since that button needs
  // `configured` and `unavailable` together.
  if (!state.configured) return "Generation is unavailable in this build.";
  if (state.unavailable) return "Generation unavailable";
  // While the server isn't ready this stays null, so missing recovery is reported only once
  // `serverReady` is true. The button is disabled in both cases, which means that a null notice
  // alone doesn't mean that generating is possible.
  return state.serverReady && !state.recoveryAvailable
    ? "History recovery is unavailable | generation paused"
    : null;
}

/** The same as a line, with the way out where there is one. */
export const GenerationNotice = (
  props: Parameters<typeof generationNotice>[0] & { busy: boolean; onRetry: () => void },
) => (
  <Show when={generationNotice(props)}>
    {(notice) => (
      <div role="alert" class="flex min-h-7 items-center justify-between gap-2 text-muted-foreground">
        {notice()}
        <Show when={props.configured && props.unavailable}>
          <Button variant="secondary" disabled={props.busy} onClick={() => props.onRetry()}>
            Retry
          </Button>
        </Show>
      </div>
    )}
  </Show>
);

/** Where a person says what to make. It holds nothing itself: each change goes to the page. */
export function GenerationForm(props: {
  /**
   * Treated as read-only: edits are sent as a new object through `onDraft`.
   */
  draft: GenerationDraft;
  model: GenerationModel;
  /**
   * May hold pictures that the current model can't use; they are left out of the count here, not
   * removed.
   */
  attachments: Attachments;
  /**
   * Blocks a second start and turns the button into a spinner with "Preparing".
   */
  submitting: boolean;
  configured: boolean;
  serverReady: boolean;
  recoveryAvailable: boolean;
  unavailable: boolean;
  /**
   * Reaches the notice as `busy` and disables Retry while it is true; it has no effect on the
   * generate button.
   */
  loading: boolean;
  onRetry: () => void;
  navigation?: JSX.Element;
  /**
   * Mode and model have callbacks of their own instead of going through `onDraft`, so whatever
   * else has to change with them is left to the page.
   */
  onMode: (mode: GenerationMode) => void;
  onDraft: (draft: GenerationDraft) => void;
  onModel: (modelId: string) => void;
  /**
   * Gets files dropped on the add button, while `onPick` only names the slot that a picture is
   * wanted for.
   */
  onImageFiles: (files: File[]) => void;
  onPick: (slot: ReferenceSlot) => void;
  onRemoveImageReference: (id: string) => void;
  onRemove: (slot: "start" | "end" | "style") => void;
  onGenerate: () => void;
}) {
  const models = () => (props.draft.mode === "image" ? imageModels() : videoModels());
  // Lays the change over the whole current draft, because `onDraft` expects a complete one and not
  // a part.
  const set = (change: Partial<GenerationDraft>) => props.onDraft({ ...props.draft, ...change });
  // Counts as empty for a model without reference images, though the attachments may still hold
  // some from another model.
  const images = () => (takesReferenceImages(props.model) ? (props.attachments.images ?? []) : []);
  const isVideo = () => props.draft.mode === "video";
  // The two prompt checks look at different texts. Emptiness is judged without blank shots: "Shot
  // 1: \nShot 2: " splits into two empty shots, both are dropped, and the empty result keeps the
  // button disabled. Length is judged on the prompt as written, with the shot labels counted, so
  // 5000 characters pass and 5001 don't.
  const canGenerate = () =>
    props.configured &&
    props.serverReady &&
    props.recoveryAvailable &&
    !props.submitting &&
    !!withoutEmptyShots(props.draft.prompt) &&
    props.draft.prompt.length <= MAX_PROMPT;
  // Checks again although the button is disabled, because Ctrl or Cmd with Enter in the prompt
  // calls this directly and would otherwise start a generation past every condition above.
  const generate = () => canGenerate() && props.onGenerate();
  return (
    <aside aria-label="New creation" class="flex min-h-0 w-80 shrink-0 flex-col">
      <header class="flex h-12 shrink-0 items-center gap-1.5 pr-2 pl-1.5">
        {props.navigation}
        <h1 class="min-w-0 flex-1 truncate font-medium text-base">Creations</h1>
        <SegmentedToggle
          class="w-35 flex-none"
          label="What to make"
          items={MODES}
          value={() => props.draft.mode}
          onChange={(mode) => props.onMode(mode)}
        />
      </header>
      <div class="min-h-0 flex-1 overflow-y-auto">
        <PanelSection title="Model">
          <ChoiceSelect
            label="Model"
            value={props.draft.model}
            icon={props.model.icon as IconName}
            choices={models().map(({ id, name, icon, badge, description }) => ({
              value: id,
              label: name,
              icon: icon as IconName,
              hint: description,
              ...(badge && { detail: badge }),
            }))}
            onChange={(id) => props.onModel(id)}
          />
          <span class="text-muted-foreground">{props.model.description}</span>
        </PanelSection>
        <PanelSection
          title="References"
          actions={
            <Show when={takesReferenceImages(props.model)}>
              <span class="pr-1 text-muted-foreground tabular-nums">
                {images().length} of {imageLimit(props.model, !!props.attachments.style)}
              </span>
            </Show>
          }
        >
          <Show
            when={takesReferenceImages(props.model) || takesStartFrame(props.model)}
            fallback={<span class="text-muted-foreground">This model works from the prompt alone.</span>}
          >
            <ReferenceFields
              model={props.model}
              attachments={props.attachments}
              onPick={props.onPick}
              onFiles={props.onImageFiles}
              onRemoveImage={props.onRemoveImageReference}
              onRemove={props.onRemove}
            />
          </Show>
        </PanelSection>
        <PanelSection title="Prompt">
          <PromptField
            mode={props.draft.mode}
            prompt={props.draft.prompt}
            onPrompt={(prompt) => set({ prompt })}
            onSubmit={generate}
          />
        </PanelSection>
        <OutputFields
          draft={props.draft}
          model={props.model}
          attachments={props.attachments}
          onDraft={props.onDraft}
        />
      </div>
      <footer class="flex shrink-0 flex-col gap-2 border-t py-3 pr-2 pl-3">
        <Tooltip openDelay={200} placement="top">
          <TooltipTrigger
            as={Button}
            data-press-once
            class="h-8 w-full"
            disabled={!canGenerate()}
            onClick={generate}
          >
            <Show when={props.submitting} fallback={<Icon name="ai-generate" />}>
              <Spinner />
            </Show>
            {props.submitting ? "Preparing" : "Generate"}
          </TooltipTrigger>
          <TooltipContent shortcut={keysLabel("mod+enter")}>Generate</TooltipContent>
        </Tooltip>
        <Show when={isDrawnByVelk(props.draft.mode)}>
          <span class="text-muted-foreground">
            No AI model can be reached yet, so Velk draws {isVideo() ? "a film" : "a picture"} in its place.
          </span>
        </Show>
        <GenerationNotice {...props} busy={props.loading} />
      </footer>
    </aside>
  );
}
