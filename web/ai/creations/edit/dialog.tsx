import { formatDimensions } from "@engine/basics";
import { isDrawnByVelk } from "@engine/cloud/studio";
import { keysLabel } from "@engine/world/commands";
import { LabelledRow } from "@ui/controls";
import { Icon, type IconName } from "@ui/icons";
import {
  Button,
  ChoiceSelect,
  CloseButton,
  cn,
  Dialog,
  DialogContent,
  DialogTitle,
  Spinner,
  TextField,
  TextFieldTextArea,
  Tooltip,
  TooltipContent,
  TooltipIconButton,
  TooltipTrigger,
  toast,
} from "@ui/kit";
import { createMemo, createSignal, For, Match, Show, Switch } from "solid-js";
import type { CreationSelection } from "../details";
import { type Attachments, type GenerationDraft, type GenerationReference, sizeOf } from "../drafts";
import { GenerationNotice, generationNotice } from "../form/form";
import { LIGHT_NAMES, UPSCALER_NAMES } from "../gallery/groups";
import {
  activeModel,
  type EditSettings,
  type EditTool,
  editModels,
  editRequest,
  editResult,
  FIRST_SETTINGS,
  promptLimit,
  TOOL_MODELS,
} from "./request";
import { ImageStrip } from "./strip";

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

const PLACEHOLDERS: Partial<Record<EditTool, string>> = {
  edit: "What do you want to change?",
  relight: "Describe the light and the scene — e.g. soft window light from the left, warm evening…",
  expand: "Describe what should fill the new space — or leave empty to continue the scene…",
  upscale: "Describe the detail the creative upscaler should add — or leave empty and let it read the image…",
};

const choicesOf = <V extends string>(names: Readonly<Record<V, string>>) =>
  Object.entries(names).map(([value, label]) => ({ value: value as V, label: label as string }));

interface EditToolsProps {
  /** The picture that is changed. */
  subject: GenerationReference | null;
  strip: readonly CreationSelection[];
  configured: boolean;
  serverReady: boolean;
  recoveryAvailable: boolean;
  unavailable: boolean;
  loading: boolean;
  onRetry: () => void;
  submitting: boolean;
  onClose: () => void;
  onSubject: (selection: CreationSelection) => void;
  onSubjectFile: (file: File) => void;
  /** Answers whether the service has the request, or will get it. */
  onSubmit: (draft: GenerationDraft, attachments: Attachments) => Promise<boolean>;
}

/** Makes a new picture of one that is there: by words, or with a tool. */
export function ImageEditTools(props: EditToolsProps & { open: boolean }) {
  return (
    <Dialog open={props.open} onOpenChange={(open) => !open && props.onClose()} preventScroll={false}>
      <DialogContent
        showCloseButton={false}
        class="h-[min(92vh,1000px)] w-[min(96vw,1600px)] max-w-none flex-row gap-px overflow-hidden bg-seam p-0"
      >
        <DialogTitle class="sr-only">Edit image</DialogTitle>
        <EditTools {...props} />
      </DialogContent>
    </Dialog>
  );
}

function EditTools(props: EditToolsProps) {
  const [settings, setSettings] = createSignal(FIRST_SETTINGS);
  const set = (change: Partial<EditSettings>) => setSettings((before) => ({ ...before, ...change }));
  const tool = () => settings().tool;
  const model = createMemo(() => activeModel(settings()));
  const size = () => props.subject && sizeOf(props.subject);
  const result = createMemo(() => {
    const measured = size();
    return measured && editResult(settings(), measured);
  });
  const needsSize = () => tool() === "upscale" || tool() === "relight" || tool() === "expand";
  const limit = () => promptLimit(settings());
  const prompt = () => settings().prompts[tool()] ?? "";
  const canApply = () =>
    props.configured &&
    props.serverReady &&
    props.recoveryAvailable &&
    !props.submitting &&
    !!props.subject &&
    (model().prompt !== "required" || !!prompt().trim()) &&
    (!needsSize() || (!!result() && !result()!.isRefused));
  /** Tools are Velk's own work, or a maker's. */
  const isDrawn = () => tool() === "edit" && isDrawnByVelk("image");
  const name = () => (tool() === "edit" ? "Edit with a prompt" : model().name);

  async function apply(): Promise<void> {
    if (!canApply()) return;
    const title = tool() === "edit" ? "Edit" : model().name;
    const isQueued = await props.onSubmit(editRequest(settings(), size() ?? null), {
      images: [props.subject!],
    });
    if (isQueued) toast.success(`${title} queued`, { description: "It will appear in Creations." });
  }

  /** The row that says how large the result will be. */
  const resultRow = (label: string) => (
    <LabelledRow label={label} labelClass="w-20">
      <span
        role={result()?.isRefused ? "alert" : undefined}
        class={cn(!result() && "text-muted-foreground", result()?.isRefused && "text-destructive-text")}
      >
        {result()?.text ?? "Measuring…"}
      </span>
    </LabelledRow>
  );

  return (
    <>
      <div class="flex w-74 shrink-0 flex-col bg-background">
        <header class="border-b px-3 pt-3.5 pb-3">
          <span class="-ml-1 flex items-center">
            <Icon name={tool() === "edit" ? "edit-pencil" : (model().icon as IconName)} />
            <h2 class="font-medium text-base">{name()}</h2>
          </span>
          <p class="mt-0.5 text-muted-foreground text-sm leading-[18px]">
            {tool() === "edit" ? "Changes what you name and leaves the rest." : model().description}
          </p>
        </header>
        <div class="flex min-h-0 flex-1 flex-col gap-2 overflow-y-auto py-3 pr-2 pl-3">
          <Switch>
            <Match when={tool() === "edit"}>
              <LabelledRow label="Edit model" labelClass="w-20">
                <ChoiceSelect
                  label="Edit model"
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
              </LabelledRow>
            </Match>
            <Match when={tool() === "upscale"}>
              <LabelledRow label="Upscaler" labelClass="w-20">
                <ChoiceSelect
                  label="Upscaler"
                  value={settings().upscaler}
                  choices={choicesOf(UPSCALER_NAMES)}
                  onChange={(upscaler) => set({ upscaler })}
                />
              </LabelledRow>
              <LabelledRow label="Scale" labelClass="w-20">
                <ChoiceSelect
                  label="Scale"
                  value={settings().upscaleFactor}
                  choices={model().upscaleFactors!.map((factor) => ({
                    value: factor as 2 | 4,
                    label: `${factor}×`,
                  }))}
                  onChange={(upscaleFactor) => set({ upscaleFactor })}
                />
              </LabelledRow>
              <span class="text-muted-foreground">{UPSCALER_TEXTS[settings().upscaler]}</span>
              {resultRow("Output")}
            </Match>
            <Match when={tool() === "rembg"}>
              <LabelledRow label="Format" labelClass="w-20">
                Transparent PNG
              </LabelledRow>
            </Match>
            <Match when={tool() === "relight"}>
              <LabelledRow label="Light" labelClass="w-20">
                <ChoiceSelect
                  label="Light"
                  value={settings().lightDirection}
                  choices={choicesOf(LIGHT_NAMES)}
                  onChange={(lightDirection) => set({ lightDirection })}
                />
              </LabelledRow>
              {resultRow("Output")}
            </Match>
            <Match when={tool() === "expand"}>
              <LabelledRow label="Aspect ratio" labelClass="w-20">
                <ChoiceSelect
                  label="Aspect ratio"
                  value={settings().expandRatio}
                  choices={choicesOf(RATIO_NAMES)}
                  onChange={(expandRatio) => set({ expandRatio })}
                />
              </LabelledRow>
              {resultRow("Canvas")}
            </Match>
          </Switch>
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
                    if (event.key !== "Enter" || !(event.metaKey || event.ctrlKey) || event.isComposing)
                      return;
                    event.preventDefault();
                    void apply();
                  }}
                />
              </TextField>
            )}
          </Show>
        </div>
        <footer class="flex flex-col gap-2 border-t py-3 pr-2 pl-3">
          <Tooltip>
            <TooltipTrigger
              as={Button}
              class="h-8 w-full"
              disabled={!canApply()}
              onClick={() => void apply()}
            >
              <Show
                when={props.submitting}
                fallback={<Icon name={tool() === "edit" ? "ai-generate" : (model().icon as IconName)} />}
              >
                <Spinner />
              </Show>
              {props.submitting ? "Preparing" : tool() === "edit" ? "Generate" : model().name}
            </TooltipTrigger>
            <TooltipContent shortcut={keysLabel("mod+enter")}>Apply</TooltipContent>
          </Tooltip>
          <GenerationNotice {...props} busy={props.loading} />
          <Show when={!generationNotice(props) && (!props.subject || isDrawn())}>
            <p class="text-muted-foreground">
              {props.subject
                ? "No AI model can be reached yet, so Velk draws a picture in its place."
                : "Pick an image to continue"}
            </p>
          </Show>
        </footer>
      </div>

      <div class="relative flex min-h-0 min-w-0 flex-1 flex-col items-center bg-canvas pt-12 pb-4">
        <CloseButton class="absolute top-2 right-2" onClick={() => props.onClose()} />
        <div class="grid min-h-0 w-full flex-1 place-items-center px-8">
          <Show
            when={props.subject}
            fallback={<p class="text-muted-foreground">Pick an image on the right, or upload one.</p>}
          >
            {(subject) => (
              <Subject subject={subject()} frame={tool() === "expand" ? (result()?.size ?? null) : null} />
            )}
          </Show>
        </div>
        <span class="flex h-8 shrink-0 items-center text-muted-foreground">
          <Show when={size()}>
            {(measured) => `${formatDimensions(measured().width, measured().height)} px`}
          </Show>
        </span>
        {/* biome-ignore lint/a11y/useSemanticElements: a fieldset lays its children out in its own way */}
        <div
          role="group"
          aria-label="Tools"
          class="flex shrink-0 items-center gap-1 rounded-xl border border-border bg-background p-1 shadow-panel"
        >
          <ToolButton
            tool="edit"
            icon="edit-pencil"
            label="Edit with a prompt"
            active={tool()}
            onTool={(next) => set({ tool: next })}
          />
          <i class="h-5 w-px bg-border" />
          <For each={TOOL_MODELS}>
            {(one) => (
              <ToolButton
                tool={one.tool!}
                icon={one.icon as IconName}
                label={one.name}
                active={tool()}
                onTool={(next) => set({ tool: next })}
              />
            )}
          </For>
        </div>
      </div>

      <ImageStrip
        outputs={props.strip}
        subjectUrl={props.subject?.url}
        onPick={props.onSubject}
        onFile={props.onSubjectFile}
      />
    </>
  );
}

const ToolButton = (props: {
  tool: EditTool;
  icon: IconName;
  label: string;
  active: EditTool;
  onTool: (tool: EditTool) => void;
}) => (
  <TooltipIconButton
    icon={props.icon}
    label={props.label}
    size="icon-square"
    pressed={props.active === props.tool}
    onClick={() => props.onTool(props.active === props.tool ? "edit" : props.tool)}
  />
);

/** The picture, on the larger canvas that it is to get. */
function Subject(props: { subject: GenerationReference; frame: { width: number; height: number } | null }) {
  const image = () => (
    <img
      src={props.subject.previewUrl}
      alt={props.subject.name}
      draggable={false}
      class="max-h-full min-h-0 max-w-full object-contain"
    />
  );
  return (
    <Show
      when={props.frame}
      fallback={<div class="grid size-full min-h-0 place-items-center">{image()}</div>}
    >
      {(frame) => (
        <div
          class="grid max-h-full min-h-0 max-w-full place-items-center ring-1 ring-border-input"
          style={{
            "aspect-ratio": `${frame().width} / ${frame().height}`,
            [frame().width >= frame().height ? "width" : "height"]: "100%",
            background: "repeating-linear-gradient(135deg, var(--color-inset) 0 1px, transparent 1px 8px)",
          }}
        >
          {image()}
        </div>
      )}
    </Show>
  );
}
