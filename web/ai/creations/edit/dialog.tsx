/*
 * Lays out the edit dialog as three columns: settings with the Apply button, the picture, and the
 * strip of other pictures. EditTools makes one set of steps and hands it to the first two, so a
 * choice in either shows in both. Apply turns the settings into a draft and passes it to onSubmit.
 * The open state and the subject belong to the parent, which hears of changes through callbacks.
 */
import { keysLabel } from "@document/commands";
import { Icon, type IconName } from "@ui/icons";
import {
  Button,
  Dialog,
  DialogContent,
  DialogTitle,
  Spinner,
  Tooltip,
  TooltipContent,
  TooltipTrigger,
} from "@ui/kit";
import { Show } from "solid-js";
import type { CreationSelection } from "../details";
import { GenerationNotice, generationNotice } from "../form/form";
import { EditCanvas } from "./canvas";
import { ToolOptions, ToolPrompt } from "./options";
import { createEditSteps, type EditSurroundings } from "./steps";
import { ImageStrip } from "./strip";

interface EditToolsProps extends EditSurroundings {
  strip: readonly CreationSelection[];
  unavailable: boolean;
  loading: boolean;
  onRetry: () => void;
  onClose: () => void;
  /**
   * A pick changes nothing in here: the parent has to pass the picture back as subject before the
   * canvas, the result and the marked item in the strip follow.
   */
  onSubject: (selection: CreationSelection) => void;
  onSubjectFile: (file: File) => void;
}

/** Makes a new picture of one that is there: by words, or with a tool. */
export function ImageEditTools(props: EditToolsProps & { open: boolean }) {
  // Just the closing is reported, since open is set by the parent, and the dialog goes away when
  // the parent answers onClose. The built-in close button is off because EditCanvas brings its
  // own.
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
  // The props go in whole: taking fields out first would freeze subject and submitting at their
  // first values, and canApply would no longer follow them.
  const steps = createEditSteps(props);
  // canApply greys out the button, and apply asks it again because the keyboard shortcut in
  // ToolPrompt doesn't pass the button. For example, upscale waits until the size of the subject
  // is known, while rembg needs no size.
  const { tool, model, canApply, isDrawn, apply } = steps;
  // For "edit" the model is whichever one is selected, so its name would not say what the dialog
  // does.
  const name = () => (tool() === "edit" ? "Edit with a prompt" : model().name);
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
          <ToolOptions steps={steps} />
          <ToolPrompt steps={steps} />
        </div>
        <footer class="flex flex-col gap-2 border-t py-3 pr-2 pl-3">
          <Tooltip>
            <TooltipTrigger
              as={Button}
              data-press-once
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
      <EditCanvas subject={props.subject} steps={steps} onClose={() => props.onClose()} />
      <ImageStrip
        outputs={props.strip}
        subjectUrl={props.subject?.url}
        onPick={props.onSubject}
        onFile={props.onSubjectFile}
      />
    </>
  );
}
