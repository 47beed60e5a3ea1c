/*
 * Shows the output settings that fit the current mode and model and sends each choice back as a
 * complete draft. Resolution and duration fall back to the model's default for display while the
 * draft has none, without writing that default into the draft. Stills get a number of variants;
 * films get a duration and, where the model has sound, an audio switch. Attached pictures matter
 * too: a start frame can take the place of the ratio choice, and reference images affect which
 * durations are offered.
 */
import type { GenerationModel, GenerationRatio } from "@contracts/generation";
import { MAX_VARIANTS, takesReferenceImages, takesStartFrame } from "@service/studio";
import {
  LabelledRow,
  LabelledSelectRow,
  PanelSection,
  SegmentedToggle,
  StepperButtons,
  SwitchRow,
} from "@ui/controls";
import type { IconName } from "@ui/icons";
import { Show } from "solid-js";
import { type Attachments, durationsOf, type GenerationDraft } from "../drafts";

/**
 * Keyed by the full ratio type, so a ratio added to the contract fails to compile until it has an
 * icon here.
 */
const RATIO_ICONS: Readonly<Record<GenerationRatio, IconName>> = {
  "1:1": "aspect-ratio-1-1",
  "4:3": "aspect-ratio-4-3",
  "3:4": "aspect-ratio-3-4",
  "16:9": "aspect-ratio-16-9",
  "9:16": "aspect-ratio-9-16",
};

/** The shape, size, number and length of what is made, as far as the model leaves them open. */
export function OutputFields(props: {
  draft: GenerationDraft;
  model: GenerationModel;
  attachments: Attachments;
  onDraft: (draft: GenerationDraft) => void;
}) {
  // Each control passes one field. The variant buttons clamp before they call this: at 1, "fewer"
  // gives Math.max(1, 0) and stays at 1, and "more" stops at `MAX_VARIANTS`.
  const set = (change: Partial<GenerationDraft>) => props.onDraft({ ...props.draft, ...change });
  const isVideo = () => props.draft.mode === "video";
  // Pictures left over from another model don't count when this one takes no reference images, so
  // they can't affect the durations.
  const hasImages = () => takesReferenceImages(props.model) && !!props.attachments.images?.length;
  // True when the film takes its shape from the start frame, which replaces the ratio toggle with
  // a plain text. All four conditions are needed: a model with `framesKeepAspect` still offers the
  // ratios, and a start frame left attached has no effect in image mode. The ratio in the draft
  // isn't changed, so it shows again once the frame is removed.
  const isShapedByFrame = () =>
    isVideo() && takesStartFrame(props.model) && !props.model.framesKeepAspect && !!props.attachments.start;
  return (
    <PanelSection title="Output">
      <Show
        when={!isShapedByFrame()}
        fallback={<LabelledRow label="Aspect ratio">From start frame</LabelledRow>}
      >
        <LabelledRow label="Aspect ratio">
          <SegmentedToggle
            label="Aspect ratio"
            items={() =>
              props.model.aspectRatios.map((ratio) => ({
                value: ratio,
                label: ratio,
                icon: RATIO_ICONS[ratio],
              }))
            }
            value={() => props.draft.aspectRatio}
            onChange={(aspectRatio) => set({ aspectRatio })}
          />
        </LabelledRow>
      </Show>
      <Show
        when={props.model.resolutions.length > 0}
        fallback={
          <Show when={!isVideo()}>
            <LabelledRow label="Resolution">Model default</LabelledRow>
          </Show>
        }
      >
        <LabelledSelectRow
          label="Resolution"
          value={props.draft.resolution ?? props.model.defaultResolution}
          choices={props.model.resolutions.map((value) => ({ value, label: value }))}
          onChange={(resolution) => set({ resolution })}
        />
      </Show>
      <Show when={!isVideo()}>
        <LabelledRow label="Variants">
          <output class="flex h-7 min-w-0 flex-1 items-center rounded-md bg-input px-2" aria-live="polite">
            {props.draft.count === 1 ? "1 variant" : `${props.draft.count} variants`}
          </output>
          <StepperButtons
            decrementLabel="Fewer variants"
            incrementLabel="More variants"
            onDecrement={() => set({ count: Math.max(1, props.draft.count - 1) })}
            onIncrement={() => set({ count: Math.min(MAX_VARIANTS, props.draft.count + 1) })}
          />
        </LabelledRow>
      </Show>
      <Show when={isVideo()}>
        <LabelledSelectRow
          label="Duration"
          value={props.draft.duration ?? props.model.defaultDuration}
          choices={durationsOf(props.model, hasImages()).map((value) => ({
            value,
            label: `${value}s`,
          }))}
          onChange={(duration) => set({ duration })}
        />
        <Show when={props.model.audio && props.model.audio !== "none"}>
          <SwitchRow
            label="Generate audio"
            checked={props.draft.generateAudio ?? true}
            disabled={props.model.audio === "built-in"}
            onChange={(generateAudio) => set({ generateAudio })}
          />
        </Show>
      </Show>
    </PanelSection>
  );
}
