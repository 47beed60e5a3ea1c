/*
 * Shows one output in a dialog, with the settings and references it was made from and buttons for
 * what can be done next. The parent owns the selection: an object opens the dialog, null closes
 * it, and closing from inside only calls back to the parent. Job and output become plain lists of
 * chips and labelled pictures before they are drawn. Downloading, saving, deleting and recreating
 * go through the shared creation actions, whose signals decide which buttons are disabled or show
 * a spinner.
 */
import { PanelSection } from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  Button,
  CloseButton,
  Dialog,
  DialogContent,
  DialogTitle,
  focusPanel,
  Spinner,
  Tooltip,
  TooltipContent,
  TooltipIconButton,
  TooltipTrigger,
  toast,
} from "@ui/kit";
import { createSignal, For, type JSX, Show } from "solid-js";
import { downloadId, useCreationActions } from "./gallery/actions";
import { dateText, JobModelIcon } from "./gallery/gallery";
import { jobSettingsSummary } from "./gallery/groups";
import { type GenerationJob, type GenerationOutput, isFinishedJob, type JobReferences } from "./jobs/record";

export interface CreationSelection {
  job: GenerationJob;
  output: GenerationOutput;
}

/** Each reference with its name. */
function detailsReferenceList({ images = [], style, start, end }: JobReferences) {
  // Numbers appear only when there is something to tell apart: one image is "Reference", two are
  // "Reference 1" and "Reference 2".
  const named = images.map((url, index) => ({
    url,
    label: images.length > 1 ? `Reference ${index + 1}` : "Reference",
  }));
  // Gives a list of one or none, so that a missing frame or style spreads to nothing below.
  const one = (url: string | undefined, label: string) => (url ? [{ url, label }] : []);
  return [...named, ...one(style, "Style reference"), ...one(start, "Start frame"), ...one(end, "End frame")];
}

/** What a person set, in a word each. */
function settingChips(job: GenerationJob, { index }: GenerationOutput): string[] {
  // Only an explicit false means the settings were lost; a job that leaves the field out counts as
  // known.
  const isKnown = job.requestAvailable !== false;
  const { referenceCount, frameDriven } = job;
  // Conditions that don't hold leave false, undefined or 0 in the list, and the filter at the end
  // keeps strings alone. A video of 5 seconds without sound, the second of four outputs, gives
  // "5s", "Silent" and "Output 2 of 4" after the summary. The index counts from zero, hence the
  // added one.
  return [
    jobSettingsSummary(job),
    isKnown && job.resolution,
    isKnown && job.duration && `${job.duration}s`,
    job.mode === "video" && job.generateAudio !== undefined && (job.generateAudio ? "With audio" : "Silent"),
    // Frames have said so already.
    isKnown &&
      referenceCount > 0 &&
      !frameDriven &&
      `${referenceCount} reference${referenceCount > 1 ? "s" : ""}`,
    job.styleReference && "Style reference",
    job.count > 1 && `Output ${index + 1} of ${job.count}`,
  ].filter((chip) => typeof chip === "string");
}

async function copyPrompt(prompt: string): Promise<void> {
  // Browsers reject the write when permission is denied or the page lacks focus, so success is
  // told only after the wait.
  try {
    await navigator.clipboard.writeText(prompt);
    toast.success("Prompt copied");
  } catch {
    toast.error("Couldn’t copy the prompt");
  }
}

function ReferenceFigure(props: { url: string; label: string }) {
  // Set once the picture fails to load, for instance because its address no longer answers. The
  // figure then goes away together with its caption instead of leaving a broken image, and the
  // other figures keep their own state.
  const [isMissing, setMissing] = createSignal(false);
  return (
    <Show when={!isMissing()}>
      <figure class="w-18">
        <img
          src={props.url}
          alt={props.label}
          title={props.label}
          loading="lazy"
          draggable={false}
          class="size-18 rounded-md bg-muted object-cover"
          onError={() => setMissing(true)}
        />
        <figcaption class="mt-1 text-muted-foreground">{props.label}</figcaption>
      </figure>
    </Show>
  );
}

/** One output large, beside how it was made and what can be done with it. */
export function CreationDetailsDialog(props: {
  selection: CreationSelection | null;
  /**
   * May answer undefined; the list is then empty and the References section isn't drawn.
   */
  referencesOf: (job: GenerationJob) => JobReferences | undefined;
  onClose: () => void;
}) {
  // The open state follows from the selection alone, so the parent must set it to null in onClose
  // or the dialog stays. Because the inner Show is keyed, another selection object builds the
  // details anew, even if it holds the same job.
  return (
    <Dialog open={!!props.selection} onOpenChange={(open) => !open && props.onClose()} preventScroll={false}>
      <DialogContent
        showCloseButton={false}
        // Else the first Enter would delete.
        onOpenAutoFocus={focusPanel}
        class="h-[min(92vh,1000px)] w-[min(96vw,1600px)] max-w-none flex-row gap-px overflow-hidden bg-seam p-0"
      >
        <DialogTitle class="sr-only">Creation details</DialogTitle>
        <Show when={props.selection} keyed>
          {(selection) => (
            <CreationDetails
              {...selection}
              references={detailsReferenceList(props.referencesOf(selection.job) ?? {})}
              onClose={props.onClose}
            />
          )}
        </Show>
      </DialogContent>
    </Dialog>
  );
}

function CreationDetails(props: {
  job: GenerationJob;
  output: GenerationOutput;
  references: { url: string; label: string }[];
  onClose: () => void;
}) {
  const actions = useCreationActions();
  // Taking props apart like this ends their reactivity in Solid. It works here because the keyed
  // Show above makes a new component for each selection; without the key, the panel would go on
  // showing the first job.
  const { job, output } = props;
  const isImage = job.mode === "image";
  // These three are functions so that the markup reads the signals again whenever they change. A
  // download is recognised by the id made from job and output, a save by the output's address.
  const isDownloading = () => actions.downloading() === downloadId(job, output);
  const isSaved = () => actions.isInLibrary(output);
  const isSaving = () => actions.savingOutput() === output.url;
  const canRecreate = job.requestAvailable !== false;
  // Builds a button of the lower grid. The label and the disabled flag arrive as plain values, so
  // a signal read in the arguments makes the calling expression run again and replaces the button,
  // rather than updating it in place.
  const wide = (text: string, icon: JSX.Element, act: () => void, disabled = false) => (
    <Button variant="secondary" class="justify-start px-1" disabled={disabled} onClick={act}>
      {icon}
      {text}
    </Button>
  );
  // Saving is blocked while any output is being saved, not just this one, but only the output
  // concerned shows the spinner. Delete waits until the job is finished. The tooltip of Recreate
  // hangs on a span around the button, because a disabled button may not report the pointer, and
  // that is when the reason matters.
  return (
    <>
      <div class="grid min-h-0 min-w-0 flex-1 place-items-center bg-canvas p-6">
        <Show
          when={isImage}
          fallback={
            // biome-ignore lint/a11y/useMediaCaption: nobody speaks in it
            <video src={output.url} controls playsinline preload="metadata" class="max-h-full max-w-full" />
          }
        >
          <img src={output.url} alt="Generated output" class="max-h-full min-h-0 max-w-full object-contain" />
        </Show>
      </div>
      <aside aria-label="Creation details" class="flex w-95 shrink-0 flex-col bg-background">
        <header class="flex h-12 shrink-0 items-center gap-1 pr-2 pl-3">
          <h2 class="flex-1 font-medium text-base">Details</h2>
          <TooltipIconButton
            icon="trash"
            label="Delete"
            size="icon-square"
            disabled={!isFinishedJob(job)}
            onClick={() => actions.remove(job)}
          />
          <Button
            variant="ghost"
            class="pr-2.5 pl-1"
            disabled={isDownloading()}
            onClick={() => actions.download(job, output)}
          >
            <Show when={isDownloading()} fallback={<Icon name="download" />}>
              <Spinner />
            </Show>
            Download
          </Button>
          <CloseButton onClick={() => props.onClose()} />
        </header>
        <p class="flex items-center px-3 pb-3 text-muted-foreground">
          <time
            datetime={job.createdAt}
            title={dateText(job.createdAt, { dateStyle: "full", timeStyle: "medium" })}
          >
            {dateText(job.createdAt, { day: "numeric", month: "short", hour: "2-digit", minute: "2-digit" })}
          </time>
          <span class="mr-1 ml-2">|</span>
          <JobModelIcon job={job} />
        </p>
        <div class="min-h-0 flex-1 overflow-y-auto">
          <Show when={job.prompt.trim()}>
            <PanelSection
              title="Prompt"
              actions={
                <TooltipIconButton icon="copy" label="Copy prompt" onClick={() => copyPrompt(job.prompt)} />
              }
            >
              <p class="select-text whitespace-pre-wrap text-sm leading-[18px] [overflow-wrap:anywhere]">
                {job.prompt}
              </p>
            </PanelSection>
          </Show>
          <PanelSection title="Settings" class="flex-row flex-wrap gap-1">
            <For each={settingChips(job, output)}>
              {(chip) => <span class="flex h-6 items-center rounded-md bg-input px-2">{chip}</span>}
            </For>
          </PanelSection>
          <Show when={props.references.length > 0}>
            <PanelSection title="References" class="flex-row flex-wrap">
              <For each={props.references}>{(figure) => <ReferenceFigure {...figure} />}</For>
            </PanelSection>
          </Show>
        </div>
        <footer class="grid shrink-0 grid-cols-2 gap-2 border-t p-3">
          <Show when={isImage}>
            <Button class="col-span-2" onClick={() => actions.editImage(job, output)}>
              Edit image
            </Button>
            {wide("Use as reference", <Icon name="image" />, () => actions.useAsReference(job, output))}
          </Show>
          {wide(
            isSaved() ? "Saved to library" : isSaving() ? "Saving to library…" : "Save to library",
            <Show when={!isSaving()} fallback={<Spinner />}>
              <Icon name={isSaved() ? "bookmarked" : "bookmark"} />
            </Show>,
            () => actions.saveToLibrary(job, output),
            isSaved() || actions.savingOutput() !== null,
          )}
          <Show when={isImage}>
            {wide("Create video", <Icon name="edit-video" />, () => actions.createVideo(job, output))}
          </Show>
          <Tooltip>
            <TooltipTrigger as="span" class="grid">
              {wide(
                "Recreate",
                <Icon name="rerun" />,
                () => actions.recreate(job),
                actions.busy() || !canRecreate,
              )}
            </TooltipTrigger>
            <TooltipContent>
              {canRecreate
                ? "Make the same creation again"
                : "Settings weren’t saved for this older creation."}
            </TooltipContent>
          </Tooltip>
        </footer>
      </aside>
    </>
  );
}
