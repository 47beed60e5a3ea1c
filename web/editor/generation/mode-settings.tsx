/*
 * Shows the controls that fit the current mode, and fits settings to another model. ModeSettings
 * keeps no state: it reports plain choices as a patch through onSet and a model through onModel.
 * The two are apart because another model can rule out settings made before, which withModel
 * adjusts, while a patch says nothing about the other settings. Sizes, durations and the ratios of
 * films come from the model found for the current id.
 */
import type { GenerationSettings } from "@ai/generation";
import type { GenerationModel, GenerationRatio } from "@contracts/generation";
import {
  ASPECT_RATIO_OPTIONS,
  findGenerationModel,
  imageModels,
  MAX_VARIANTS,
  takesEndFrame,
  takesSound,
  takesStartFrame,
  VOICES,
  videoModels,
} from "@service/studio";
import { Icon, type IconName } from "@ui/icons";
import { Button, ChoiceSelect } from "@ui/kit";
import { Match, onCleanup, Show, Switch } from "solid-js";
import { hearVoice } from "./voice-samples";

/**
 * Loosely typed: the type doesn't tie the keys to a mode, so whoever makes a patch must see to
 * that.
 */
export type Patch = Record<string, unknown>;

/** Another model keeps of the settings what it knows, too. */
export function withModel(settings: GenerationSettings, id: string): GenerationSettings {
  const model = findGenerationModel(id);
  // An id that isn't found is still taken; the rest stays, as there is nothing to compare it with.
  if (!model) return { ...settings, model: id };
  if (settings.mode === "IMAGE") {
    // A size that the new model lacks becomes undefined, and OutputSizePicker then shows the
    // model's default.
    const { resolution } = settings;
    return {
      ...settings,
      model: id,
      resolution: resolution && model.resolutions.includes(resolution) ? resolution : undefined,
    };
  }
  if (settings.mode !== "VIDEO") return { ...settings, model: id };
  // Without durations, the empty list leaves the current duration as it is.
  const { durations = [], aspectRatios } = model;
  // What the model can't do is dropped or replaced by its first choice: with durations 4 and 8, a
  // setting of 8 stays and one of 6 becomes 4. Sound returns to true for a model without it, so it
  // is on when one with sound is chosen later. The first ratio is taken unchecked, so a video
  // model has to list at least one.
  return {
    ...settings,
    model: id,
    startFrameImageId: takesStartFrame(model) ? settings.startFrameImageId : undefined,
    endFrameImageId: takesEndFrame(model) ? settings.endFrameImageId : undefined,
    generateAudio: takesSound(model) ? settings.generateAudio : true,
    duration: durations.includes(settings.duration) ? settings.duration : (durations[0] ?? settings.duration),
    aspectRatio: aspectRatios.includes(settings.aspectRatio) ? settings.aspectRatio : aspectRatios[0]!,
  };
}

function GenerationModelPicker(props: {
  models: readonly GenerationModel[];
  value: string;
  onChange(id: string): void;
}) {
  return (
    <ChoiceSelect
      class="w-36 flex-none"
      label="Model"
      value={props.value}
      choices={props.models.map(({ id, name, icon, description }) => ({
        value: id,
        label: name,
        icon: icon as IconName,
        hint: description,
      }))}
      onChange={props.onChange}
    />
  );
}

/** For models that make pictures of several sizes. */
function OutputSizePicker(props: {
  model: GenerationModel | undefined;
  value: GenerationModel["resolutions"][number] | undefined;
  onChange(resolution: GenerationModel["resolutions"][number]): void;
}) {
  // An unknown model and one without sizes both give an empty list. That hides the picker, so the
  // model is surely there where its default is read.
  const sizes = () => props.model?.resolutions ?? [];
  return (
    <Show when={sizes().length}>
      <ChoiceSelect
        class="w-16 flex-none"
        label="Select output size"
        value={props.value ?? props.model!.defaultResolution}
        choices={sizes().map((value) => ({ value, label: value }))}
        onChange={props.onChange}
      />
    </Show>
  );
}

/** A voice can be heard before it is chosen. */
function VoicePicker(props: { value: string; onChange(voice: string): void }) {
  // A preview should not go on once the picker is gone, as when the mode changes or the composer
  // closes.
  onCleanup(() => hearVoice(null));
  return (
    <ChoiceSelect
      class="w-60 flex-none"
      label="Voice"
      icon="user"
      value={props.value}
      choices={VOICES.map(({ value, label, description }) => ({ value, label, detail: description }))}
      onPreview={hearVoice}
      onChange={props.onChange}
    />
  );
}

/** What can be chosen besides the words. */
export function ModeSettings(props: {
  settings: GenerationSettings;
  onSet: (patch: Patch) => void;
  onModel: (id: string) => void;
}) {
  // A function, so that the model is looked up again when the settings change. For an unknown id
  // it is undefined, and the ratios and durations for films are then empty.
  const model = () => findGenerationModel(props.settings.model);
  // Offers the given ratios in the order of ASPECT_RATIO_OPTIONS. The value serves as label, and
  // an option labelled "A | B" gets the hint "B". Settings without a ratio select nothing.
  const Ratios = (own: { ratios: readonly GenerationRatio[] }) => (
    <ChoiceSelect
      class="w-20 flex-none"
      label="Select aspect ratio"
      value={"aspectRatio" in props.settings ? props.settings.aspectRatio : null}
      choices={ASPECT_RATIO_OPTIONS.filter(({ value }) => own.ratios.includes(value)).map(
        ({ value, label, icon }) => ({ value, label: value, hint: label.split(" | ")[1], icon }),
      )}
      onChange={(aspectRatio) => props.onSet({ aspectRatio })}
    />
  );
  // Each condition ends in the settings and not in true, so that the callback gets them narrowed
  // to its mode. A mode that matches none shows no controls.
  return (
    <Switch>
      <Match when={props.settings.mode === "IMAGE" && props.settings}>
        {(image) => (
          <>
            <GenerationModelPicker
              models={imageModels()}
              value={props.settings.model}
              onChange={props.onModel}
            />
            <Ratios ratios={ASPECT_RATIO_OPTIONS.map(({ value }) => value)} />
            <OutputSizePicker
              model={model()}
              value={image().resolution}
              onChange={(resolution) => props.onSet({ resolution })}
            />
            <ChoiceSelect
              class="w-16 flex-none"
              label="Select amount of variants"
              icon="variants"
              value={image().count}
              choices={Array.from({ length: MAX_VARIANTS }, (_, at) => ({
                value: at + 1,
                label: `${at + 1}`,
              }))}
              onChange={(count) => props.onSet({ count })}
            />
          </>
        )}
      </Match>
      <Match when={props.settings.mode === "VIDEO" && props.settings}>
        {(video) => (
          <>
            <GenerationModelPicker
              models={videoModels()}
              value={props.settings.model}
              onChange={props.onModel}
            />
            <Ratios ratios={model()?.aspectRatios ?? []} />
            <ChoiceSelect
              class="w-16 flex-none"
              label="Select duration"
              value={video().duration}
              choices={(model()?.durations ?? []).map((value) => ({ value, label: `${value}s` }))}
              onChange={(duration) => props.onSet({ duration })}
            />
            <Show when={model() && takesSound(model()!)}>
              <Button
                variant={video().generateAudio ? "on" : "secondary"}
                aria-pressed={video().generateAudio}
                aria-label="Sound"
                onClick={() => props.onSet({ generateAudio: !video().generateAudio })}
              >
                <Icon name={video().generateAudio ? "audio-on" : "mute"} />
                {video().generateAudio ? "On" : "Off"}
              </Button>
            </Show>
          </>
        )}
      </Match>
      <Match when={props.settings.mode === "VOICE" && props.settings}>
        {(speech) => <VoicePicker value={speech().voice} onChange={(voice) => props.onSet({ voice })} />}
      </Match>
    </Switch>
  );
}
