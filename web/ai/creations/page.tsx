import { mayReachService, serviceTrouble } from "@engine/cloud";
import { findGenerationModel, imageModels, readMakers, videoModels } from "@engine/cloud/studio";
import { LibraryFilePicker } from "@library/view";
import { ConfirmDialog, toast } from "@ui/kit";
import { createEffect, createMemo, createSignal, type JSX, on, onCleanup, Show } from "solid-js";
import { CreationDetailsDialog, type CreationSelection } from "./details";
import { useOutputDownload } from "./download";
import {
  type Attachments,
  applyModelToDraft,
  attachmentsFor,
  createReferenceFromFile,
  createReferenceFromOutput,
  defaultGenerationDraft,
  draftOfJob,
  durationsOf,
  type GenerationDraft,
  type GenerationMode,
  type GenerationReference,
  imageLimit,
  measureReference,
  releaseReferencePreview,
} from "./drafts";
import { ImageEditTools } from "./edit/dialog";
import { acceptsReference, createAttachments } from "./form/attachments";
import { GenerationForm } from "./form/form";
import type { ReferenceSlot } from "./form/references";
import { withoutEmptyShots } from "./form/shots";
import { type CreationActions, CreationActionsContext } from "./gallery/actions";
import { CreationsGallery } from "./gallery/gallery";
import { createGenerationService, ProductionApiError, REFERENCE_TYPES } from "./jobs/client";
import { createHistory } from "./jobs/history";
import type { GenerationJob, JobReferences } from "./jobs/record";
import { createSubmission } from "./jobs/submission";
import { trackGenerations } from "./jobs/tracking";
import { type Drafts, keepDrafts, keepPictures, readAttachments, readDrafts } from "./kept-drafts";
import { favouriteKey, favouriteSet, forgetFavourites, hideRun, toggleFavourite } from "./records";
import { SaveToLibraryDialog } from "./save-dialog";
import { createLibrarySaving } from "./saving";

const SLOT_LABELS = {
  images: "references",
  start: "start frame",
  end: "end frame",
  style: "style reference",
} as const;

/** Attachments that are known by their addresses alone. */
async function loadGenerationReferences({
  images = [],
  start,
  end,
  style,
}: JobReferences): Promise<Attachments> {
  const load = (url: string, name: string): Promise<GenerationReference> =>
    measureReference({ id: crypto.randomUUID(), name, previewUrl: url, url });
  const one = (url: string | undefined, name: string) => (url ? load(url, name) : undefined);
  return {
    images: await Promise.all(images.map((url, index) => load(url, `Reference ${index + 1}`))),
    start: await one(start, "Start frame"),
    end: await one(end, "End frame"),
    style: await one(style, "Style reference"),
  };
}

/** Where a person makes pictures and films from words and references, and finds all that they have made. */
export function CreationsPage(props: {
  ownerId: string;
  mode: GenerationMode;
  onMode: (mode: GenerationMode) => void;
  /** The way to other pages, at the top left. */
  navigation?: JSX.Element;
  /** Tells of what is done here, without words of the person's. */
  track: (event: string, properties: Record<string, unknown>) => void;
}) {
  const { ownerId } = props;
  const service = createGenerationService(ownerId);
  const history = createHistory(ownerId, service);
  const [drafts, setDrafts] = createSignal<Drafts>(
    readDrafts(ownerId) ?? { image: defaultGenerationDraft("image"), video: defaultGenerationDraft("video") },
  );
  const draft = () => drafts()[props.mode];
  const setDraft = (next: GenerationDraft) => setDrafts((before) => ({ ...before, [next.mode]: next }));
  const model = createMemo(
    () =>
      findGenerationModel(draft().model) ?? findGenerationModel(defaultGenerationDraft(props.mode).model)!,
  );
  const form = createAttachments(model);
  const [isRestored, setRestored] = createSignal(false);
  void readAttachments(ownerId)
    .then((kept) => kept && form.restore(kept))
    .finally(() => setRestored(true));
  createEffect(() => isRestored() && keepDrafts(ownerId, drafts(), form.attachments()));
  createEffect(() => isRestored() && keepPictures(ownerId, form.attachments()));
  void readMakers();
  // Whoever makes things here may not have the model of an earlier time.
  createEffect(() => {
    for (const [mode, [first]] of [["image", imageModels()] as const, ["video", videoModels()] as const]) {
      const draft = drafts()[mode];
      const isOffered = findGenerationModel(draft.model)?.retired !== true;
      if (!isOffered && first) setDraft(applyModelToDraft(draft, first.id));
    }
  });
  /** The picture in the edit tools, which are open as long as this isn't undefined. */
  const [subject, setSubject] = createSignal<GenerationReference | null>();
  const submission = createSubmission(service, history, props.track, (uploaded) => {
    form.replace(uploaded);
    if (subject()?.id === uploaded.id) showSubject(uploaded);
  });
  trackGenerations(service, history, submission, props.track);
  const saving = createLibrarySaving(ownerId);
  const { downloading, download } = useOutputDownload();
  const [picked, setPicked] = createSignal<ReferenceSlot | null>(null);
  const [selection, setSelection] = createSignal<CreationSelection | null>(null);
  const [deleted, setDeleted] = createSignal<GenerationJob | null>(null);
  const [isDeleting, setDeleting] = createSignal(false);

  /** Whether the service couldn't be asked, so that nothing can be made. */
  const isOutOfReach = () => !history.serverReady() && history.historyMessage() !== null;
  const isRecoverable = () => history.recoveryAvailable() || history.serverReady();
  function showSubject(next: GenerationReference | null | undefined): void {
    const before = subject();
    setSubject(next);
    if (before?.previewUrl !== next?.previewUrl) releaseReferencePreview(before ?? undefined);
  }
  onCleanup(() => showSubject(undefined));
  const openEditTools = (next: GenerationReference) => {
    setSelection(null);
    showSubject(next);
    void measureReference(next).then(({ width, height }) => {
      const now = subject();
      if (now?.id === next.id && width && height) setSubject({ ...now, width, height });
    });
  };
  const closeOverlays = () => {
    setSelection(null);
    showSubject(undefined);
  };
  /** Every picture that the person has made. */
  const strip = createMemo(() =>
    subject() === undefined
      ? []
      : history
          .jobs()
          .filter((job) => job.mode === "image" && job.status === "completed")
          .flatMap((job) =>
            job.outputs.toSorted((a, b) => a.index - b.index).map((output) => ({ job, output })),
          ),
  );

  // Some models make other lengths from references than without.
  createEffect(
    on(
      [model, () => draft().duration, () => form.attachments().images?.length ?? 0],
      ([model, duration, count]) => {
        if (!model.referenceDurations || count === 0 || !duration) return;
        const lengths = durationsOf(model, true);
        if (lengths.includes(duration)) return;
        const nearest = lengths.reduce((best, one) =>
          Math.abs(one - duration) < Math.abs(best - duration) ? one : best,
        );
        setDraft({ ...draft(), duration: nearest });
        const range =
          lengths.length > 1 ? `${Math.min(...lengths)}–${Math.max(...lengths)}s` : `${lengths[0]}s`;
        toast.info(`${model.name} makes ${range} clips with references`, {
          description: `Length set to ${nearest}s.`,
        });
      },
    ),
  );

  const generate = (wanted: GenerationDraft, attachments: Attachments) =>
    submission.submitGeneration({ ...wanted }, attachments);

  /** Puts a job's settings into the form; answers whether that could be done. */
  function reuseSettings(job: GenerationJob): boolean {
    const used = findGenerationModel(job.model);
    if (job.requestAvailable === false) {
      toast.error("Settings weren’t saved for this older creation");
      return false;
    }
    if (!used) {
      toast.error("That utility has no reusable model settings");
      return false;
    }
    if (used.tool) {
      toast.info("Tools are in the editor", { description: "Open an image and pick the tool there." });
      return false;
    }
    const successor = used.successor && findGenerationModel(used.successor);
    if (used.retired && !successor) {
      toast.error(`${used.name} is no longer offered`);
      return false;
    }
    if (used.retired && successor) {
      toast.info(`Settings applied to ${successor.name}`, { description: `${used.name} was replaced.` });
    }
    setDraft(applyModelToDraft(draftOfJob(job), job.model));
    props.onMode(job.mode);
    if (job.styleReference) toast("Add the original references and style image again before rerunning.");
    else if (job.referenceCount > 0) toast("Add the original references again before rerunning.");
    return true;
  }

  async function recreate(job: GenerationJob): Promise<void> {
    if (job.status === "submitting" || job.requestAvailable === false) {
      toast.error(
        job.status === "submitting"
          ? "This request is still being confirmed. Velk will reuse its original request ID."
          : "Settings weren’t saved for this older creation.",
      );
      return;
    }
    const known = submission.attachmentsOf(job);
    const attachments = known ?? (job.references && (await loadGenerationReferences(job.references)));
    if ((job.referenceCount > 0 || job.styleReference) && !attachments) {
      if (!reuseSettings(job)) return;
      toast.error("This device no longer has the original references", {
        description: "Add them again, then generate.",
      });
      return;
    }
    await generate(draftOfJob(job), attachments ?? {});
  }

  function referencesOf(job: GenerationJob): JobReferences | undefined {
    if (job.references) return job.references;
    const { images = [], start, end, style } = submission.attachmentsOf(job) ?? {};
    const urlOf = (one?: GenerationReference) => one && (one.url ?? one.previewUrl);
    return {
      images: images.map((one) => urlOf(one)!),
      start: urlOf(start),
      end: urlOf(end),
      style: urlOf(style),
    };
  }

  async function removeCreation(): Promise<void> {
    const job = deleted();
    if (!job || isDeleting()) return;
    setDeleting(true);
    try {
      if (job.generationId) {
        await service.remove(job.generationId).catch((error) => {
          if (!(error instanceof ProductionApiError && error.status === 404)) throw error;
        });
      }
      hideRun(ownerId, job);
      forgetFavourites(job);
      const isStored = await history.dropJob(job);
      if (selection()?.job.id === job.id) setSelection(null);
      setDeleted(null);
      const isUsed = form.dropUrls(job.outputs.map(({ url }) => url));
      if (isStored) {
        toast.success("Removed from your creations", {
          ...(isUsed && { description: "It no longer stands among the references of the form." }),
        });
      }
    } catch (error) {
      const isOffline = !mayReachService();
      toast.error(
        error instanceof ProductionApiError
          ? error.message
          : isOffline
            ? "You’re offline. Try again when you’re back online."
            : "Couldn’t reach Velk to delete this creation. Try again in a moment.",
      );
    } finally {
      setDeleting(false);
    }
  }

  const deleteText = () => {
    const job = deleted();
    if (job?.status !== "completed") return "It leaves your creations. Nothing was charged for it.";
    const count = job.outputs.length || job.count;
    return `${count === 1 ? "Its output leaves" : `Its ${count} outputs leave`} your creations. Files you saved to your Media Library stay there, and nothing is refunded.`;
  };

  const favourites = createMemo(favouriteSet);
  const actions: CreationActions = {
    busy: submission.submitting,
    isFavourite: (job, output) => favourites().has(favouriteKey(job, output)),
    favourite(job, output) {
      const problem = toggleFavourite(favouriteKey(job, output));
      if (problem) toast.error(problem);
    },
    isInLibrary: ({ url }) => saving.isSaved(url),
    savingOutput: saving.savingOutput,
    saveToLibrary: (job, output) => saving.ask({ job, output }),
    downloading,
    download: (job, output) => void download(job, output),
    open: (job, output) => setSelection({ job, output }),
    editImage: (job, output) => openEditTools(createReferenceFromOutput(job, output)),
    useAsReference(job, output) {
      closeOverlays();
      form.setImages([createReferenceFromOutput(job, output)]);
      setDraft(applyModelToDraft(defaultGenerationDraft("image"), "nano-banana-pro"));
      props.onMode("image");
    },
    createVideo(job, output) {
      closeOverlays();
      form.setStart(createReferenceFromOutput(job, output));
      setDraft(applyModelToDraft(defaultGenerationDraft("video"), "kling-3-pro"));
      props.onMode("video");
    },
    recreate(job) {
      setSelection(null);
      void recreate(job);
    },
    reuseSettings,
    remove: setDeleted,
  };

  const pickerMax = (slot: ReferenceSlot) =>
    slot === "images"
      ? imageLimit(model(), !!form.attachments().style) - (form.attachments().images?.length ?? 0)
      : 1;

  return (
    <CreationActionsContext.Provider value={actions}>
      <div class="flex h-full min-h-0">
        <GenerationForm
          draft={draft()}
          model={model()}
          attachments={form.attachments()}
          submitting={submission.submitting()}
          configured={serviceTrouble() !== "not_configured"}
          serverReady={history.serverReady()}
          recoveryAvailable={isRecoverable()}
          unavailable={isOutOfReach()}
          loading={history.loadingMore()}
          onRetry={() => void history.loadHistoryPage()}
          navigation={props.navigation}
          onMode={props.onMode}
          onDraft={setDraft}
          onModel={(id) => setDraft(applyModelToDraft(draft(), id))}
          onImageFiles={(files) => void form.add("images", files)}
          onPick={setPicked}
          onRemoveImageReference={form.removeImage}
          onRemove={form.remove}
          onGenerate={() => {
            const prompt = withoutEmptyShots(draft().prompt);
            void generate({ ...draft(), prompt }, attachmentsFor(model(), form.attachments()));
          }}
        />
        <i class="w-px shrink-0 bg-seam" />
        <CreationsGallery
          ownerId={ownerId}
          jobs={history.jobs()}
          // After a failure the next look at the newest ones tells whether to go on.
          hasMore={history.serverReady() && history.nextCursor() !== null && !history.historyMessage()}
          loadingMore={history.loadingMore()}
          onLoadMore={() => void history.loadHistoryPage(history.nextCursor())}
          historyMessage={history.historyMessage()}
          onRetry={() => void history.loadHistoryPage()}
          isKnown={history.serverReady()}
        />
      </div>
      <Show when={picked()} keyed>
        {(slot) => (
          <LibraryFilePicker
            label={SLOT_LABELS[slot]}
            max={pickerMax(slot)}
            media="images"
            accept={REFERENCE_TYPES.join()}
            acceptsFile={({ type }) => REFERENCE_TYPES.includes(type)}
            onPickBatch={(files) => form.add(slot, files)}
            onClose={() => setPicked(null)}
          />
        )}
      </Show>
      <CreationDetailsDialog
        selection={selection()}
        referencesOf={referencesOf}
        onClose={() => setSelection(null)}
      />
      <ImageEditTools
        open={subject() !== undefined}
        subject={subject() ?? null}
        strip={strip()}
        configured={serviceTrouble() !== "not_configured"}
        serverReady={history.serverReady()}
        recoveryAvailable={isRecoverable()}
        unavailable={isOutOfReach()}
        loading={history.loadingMore()}
        onRetry={() => void history.loadHistoryPage()}
        submitting={submission.submitting()}
        onClose={() => showSubject(undefined)}
        onSubject={({ job, output }) => openEditTools(createReferenceFromOutput(job, output))}
        onSubjectFile={async (file) => {
          if (await acceptsReference(file)) openEditTools(createReferenceFromFile(file));
        }}
        onSubmit={generate}
      />
      <SaveToLibraryDialog
        request={saving.request()}
        folders={saving.folders()}
        foldersError={saving.foldersError()}
        folderId={saving.folderId()}
        creating={saving.creating()}
        onFolderId={saving.setFolderId}
        onCreateFolder={saving.createFolder}
        onSave={() => void saving.save()}
        onClose={saving.close}
      />
      <ConfirmDialog
        open={!!deleted()}
        title="Delete this creation?"
        description={deleteText()}
        confirmLabel={isDeleting() ? "Removing…" : "Delete"}
        destructive
        busy={isDeleting()}
        onConfirm={() => void removeCreation()}
        onClose={() => !isDeleting() && setDeleted(null)}
      />
    </CreationActionsContext.Provider>
  );
}
