/*
 * Shows the controls of the active tool and, where the model takes words, the prompt field. Both
 * parts read the shared EditSteps and write through set, which merges a change into one settings
 * object, so what was set for one tool is still there after a visit to another. The result row
 * closes the loop: a new factor, ratio or tool gives a new result, which also decides whether
 * Apply is possible.
 */
import { LabelledRow, LabelledSelectRow } from "@ui/controls";
import type { IconName } from "@ui/icons";
import { cn, TextField, TextFieldTextArea } from "@ui/kit";
import { Match, Show, Switch } from "solid-js";
import { LIGHT_NAMES, UPSCALER_NAMES } from "../gallery/groups";
import { type EditTool, editModels } from "./request";
import type { EditSteps } from "./steps";

/**
 * Looked up directly by the chosen upscaler, so a new upscaler needs a text here as well. The
 * choice also matters to ToolPrompt: where the upscale model's prompt is optional, "creative"
 * opens the field and "precision" hides it.
 */
const UPSCALER_TEXTS = {
  precision: "Keeps every edge where it is.",
  creative: "Adds detail that the picture doesn’t have.",
} as const;

const RATIO_NAMES = {
  "1:1": "1:1 | Square",
  "4:3": "4:3 | Classic",
  "3:4": "3:4 | Tall",
  "16:9": "16:9 | Wide",
  "9:16": "9:16 | Vertical",
} as const;

/**
 * A tool without an entry gets no placeholder. Leaving the field empty is possible where the
 * prompt of the model is not "required", as canApply asks for words just in that case.
 */
const PLACEHOLDERS: Partial<Record<EditTool, string>> = {
  edit: "What do you want to change?",
  relight: "Describe the light and the scene — e.g. soft window light from the left, warm evening…",
  expand: "Describe what should fill the new space — or leave empty to continue the scene…",
  upscale: "Describe the detail the creative upscaler should add — or leave empty and let it read the image…",
};

/**
 * The list keeps the order in which the names are written. Object.entries widens the keys to
 * string, hence the cast back: "1:1" becomes the value "1:1" with the label "1:1 | Square".
 */
const choicesOf = <V extends string>(names: Readonly<Record<V, string>>) =>
  Object.entries(names).map(([value, label]) => ({ value: value as V, label: label as string }));

/** The row that says how large the result will be. */
function ResultRow(props: { label: string; steps: EditSteps }) {
  // Null until the subject has a known size. After that, 1000 by 800 at a factor of 2 gives 2000
  // by 1600 and the text ends in "3.2 MP". Above the pixel limit the text names the limit instead,
  // is announced as an alert, and canApply turns false.
  const { result } = props.steps;
  return (
    <LabelledRow label={props.label} labelClass="w-20">
      <span
        role={result()?.isRefused ? "alert" : undefined}
        class={cn(!result() && "text-muted-foreground", result()?.isRefused && "text-destructive-text")}
      >
        {result()?.text ?? "Measuring…"}
      </span>
    </LabelledRow>
  );
}

/** What can be set for the chosen tool. */
export function ToolOptions(props: { steps: EditSteps }) {
  // The edit model select shows model().id and not settings().editModel: when the stored model is
  // not on offer, activeModel falls back to the first one that is, and the select then names the
  // model that the request will use.
  const { settings, set, tool, model } = props.steps;
  return (
    <Switch>
      <Match when={tool() === "edit"}>
        <LabelledSelectRow
          label="Edit model"
          labelClass="w-20"
          value={model().id}
          icon={model().icon as IconName}
          choices={editModels().map(({ id, name, icon, badge }) => ({
            value: id,
            label: name,
            icon: icon as IconName,
            ...(badge && { detail: badge }),
          }))}
          onChange={(editModel) => set({ editModel })}
        />
      </Match>
      <Match when={tool() === "upscale"}>
        <LabelledSelectRow
          label="Upscaler"
          labelClass="w-20"
          value={settings().upscaler}
          choices={choicesOf(UPSCALER_NAMES)}
          onChange={(upscaler) => set({ upscaler })}
        />
        <LabelledSelectRow
          label="Scale"
          labelClass="w-20"
          value={settings().upscaleFactor}
          choices={model().upscaleFactors!.map((factor) => ({
            value: factor as 2 | 4,
            label: `${factor}×`,
          }))}
          onChange={(upscaleFactor) => set({ upscaleFactor })}
        />
        <span class="text-muted-foreground">{UPSCALER_TEXTS[settings().upscaler]}</span>
        <ResultRow label="Output" steps={props.steps} />
      </Match>
      <Match when={tool() === "rembg"}>
        <LabelledRow label="Format" labelClass="w-20">
          Transparent PNG
        </LabelledRow>
      </Match>
      <Match when={tool() === "relight"}>
        <LabelledSelectRow
          label="Light"
          labelClass="w-20"
          value={settings().lightDirection}
          choices={choicesOf(LIGHT_NAMES)}
          onChange={(lightDirection) => set({ lightDirection })}
        />
        <ResultRow label="Output" steps={props.steps} />
      </Match>
      <Match when={tool() === "expand"}>
        <LabelledSelectRow
          label="Aspect ratio"
          labelClass="w-20"
          value={settings().expandRatio}
          choices={choicesOf(RATIO_NAMES)}
          onChange={(expandRatio) => set({ expandRatio })}
        />
        <ResultRow label="Canvas" steps={props.steps} />
      </Match>
    </Switch>
  );
}

/** The words, for tools that take any. */
export function ToolPrompt(props: { steps: EditSteps }) {
  // The limit is 5000 for a required prompt, 1024 for an optional one in use, and null hides the
  // field. Words are kept by tool: text typed for relight is absent under expand and back on
  // return, because onChange spreads the other prompts before it replaces its own.
  const { settings, set, tool, limit, prompt, apply } = props.steps;
  return (
    <Show when={limit()}>
      {(longest) => (
        <TextField
          value={prompt()}
          onChange={(text: string) => set({ prompts: { ...settings().prompts, [tool()]: text } })}
        >
          <TextFieldTextArea
            rows={5}
            class="px-2.5 py-2 text-sm leading-[18px]"
            aria-label={tool() === "edit" ? "What do you want to change?" : "Prompt"}
            placeholder={PLACEHOLDERS[tool()]}
            maxLength={longest()}
            onKeyDown={(event: KeyboardEvent) => {
              // Enter alone still starts a new line. While an input method is composing, Enter
              // confirms the characters and must not send the request.
              if (event.key !== "Enter" || !(event.metaKey || event.ctrlKey) || event.isComposing) return;
              event.preventDefault();
              // Needs no check here, since apply returns at once when canApply is false.
              void apply();
            }}
          />
        </TextField>
      )}
    </Show>
  );
}
