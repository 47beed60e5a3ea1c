/*
 * Joins the form, the history of creations, the submission of new ones and the dialogs around them
 * into one page. State lives in the helpers created at the top for one owner; the page itself
 * holds just which slot is being picked for, which creation is shown and which is about to be
 * deleted. Gallery and dialogs reach back through a shared set of actions, which close what is
 * open, prepare the form or the edit tools and leave the work to those helpers. Finished uploads
 * flow back from the submission into both the form and the edit tools.
 */
import type { GenerationModel } from "@contracts/generation";
import { LibraryFilePicker } from "@library/view";
import { serviceTrouble } from "@service/session";
import { findGenerationModel, takesReferenceImages, takesStartFrame } from "@service/studio";
import { toast } from "@ui/kit";
import { createMemo, createSignal, type JSX, Show } from "solid-js";
import { createReruns } from "./again";
import { CreationDetailsDialog, type CreationSelection } from "./details";
import { useOutputDownload } from "./download";
import {
  applyModelToDraft,
  attachmentsFor,
  createReferenceFromFile,
  createReferenceFromOutput,
  type GenerationMode,
  imageLimit,
  isExclusive,
} from "./drafts";
import { ImageEditTools } from "./edit/dialog";
import { createEditSubject } from "./edit/subject";
import { acceptsReference } from "./form/attachments";
import { GenerationForm } from "./form/form";
import type { ReferenceSlot } from "./form/references";
import { withoutEmptyShots } from "./form/shots";
import { createFormState } from "./form/state";
import { type CreationActions, CreationActionsContext } from "./gallery/actions";
import { CreationsGallery } from "./gallery/gallery";
import { createGenerationService, REFERENCE_TYPES } from "./jobs/client";
import { type CreationHistory, createHistory } from "./jobs/history";
import type { GenerationJob } from "./jobs/record";
import { createSubmission, type Submission } from "./jobs/submission";
import { trackGenerations } from "./jobs/tracking";
import { favouriteKey, favouriteSet, forgetFavourites, hideRun, toggleFavourite } from "./records";
import { DeleteCreationDialog } from "./removal";
import { SaveToLibraryDialog } from "./save-dialog";
import { createLibrarySaving } from "./saving";

const SLOT_LABELS = {
  images: "references",
  start: "start frame",
  end: "end frame",
  style: "style reference",
} as const;

/** What keeps somebody from making anything. */
function createReadiness(history: CreationHistory, submission: Submission) {
  // These are getters, not values, so that the signals are read where the properties are used.
  // Spreading the object into a component keeps them reactive; destructuring it would freeze them.
  return {
    get configured() {
      return serviceTrouble() !== "not_configured";
    },
    get serverReady() {
      return history.serverReady();
    },
    get recoveryAvailable() {
      return history.recoveryAvailable() || history.serverReady();
    },
    /** The service couldn't be asked. */
    get unavailable() {
      // A history message alone isn't enough: once the server counts as ready, a failed load
      // doesn't make the service unavailable.
      return !history.serverReady() && history.historyMessage() !== null;
    },
    get loading() {
      return history.loadingMore();
    },
    get submitting() {
      return submission.submitting();
    },
    onRetry: () => void history.loadHistoryPage(),
  };
}

/**
 * Finished images in the order of the jobs, with the outputs inside a job by index. Sorting works
 * on a copy, so the arrays of the history stay as they are.
 */
const picturesOf = (jobs: readonly GenerationJob[]) =>
  jobs
    .filter((job) => job.mode === "image" && job.status === "completed")
    .flatMap((job) => job.outputs.toSorted((a, b) => a.index - b.index).map((output) => ({ job, output })));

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
  // Read once: the service, the history, the form and the saving below belong to this owner for
  // the life of the component. Another owner needs a newly mounted page.
  const { ownerId } = props;
  const service = createGenerationService(ownerId);
  const history = createHistory(ownerId, service);
  // The mode goes in as a function, so the form follows a later change of the property.
  const form = createFormState(ownerId, () => props.mode);
  const { draft, setDraft, model } = form;
  const editing = createEditSubject();
  // A reference may stand in the form and in the edit tools at once, so its uploaded form has to
  // replace it in both.
  const submission = createSubmission(service, history, props.track, (uploaded) => {
    form.replace(uploaded);
    editing.replace(uploaded);
  });
  trackGenerations(service, history, submission, props.track);
  // Wrapped so that the handler is looked up at the time of the call rather than once at setup.
  const { reuseSettings, recreate, referencesOf } = createReruns(form, submission, (mode) =>
    props.onMode(mode),
  );
  const saving = createLibrarySaving(ownerId);
  const { downloading, download } = useOutputDownload();
  const [picked, setPicked] = createSignal<ReferenceSlot | null>(null);
  const [selection, setSelection] = createSignal<CreationSelection | null>(null);
  const [deleted, setDeleted] = createSignal<GenerationJob | null>(null);

  /** Shows the form with what somebody was writing there; only a model that can't go by the picture gives way. */
  function begin(mode: GenerationMode, takes: (model: GenerationModel) => boolean, otherwise: string) {
    // Details and edit tools close first, or they would cover the form the person is being sent
    // to.
    setSelection(null);
    editing.close();
    // Asks for the draft of the target mode, which may differ from the one on screen.
    const before = form.draftOf(mode);
    const chosen = findGenerationModel(before.model);
    // A model that is no longer known gives way as well. The choice is settled before the mode
    // switches, so the form appears with a model that fits.
    if (!chosen || !takes(chosen)) setDraft(applyModelToDraft(before, otherwise));
    props.onMode(mode);
    // Looked up again because the model may just have changed. The assertion holds as long as the
    // fallback ids passed in are known models.
    return findGenerationModel(form.draftOf(mode).model)!;
  }
  // An undefined subject means the tools are closed, null that they are open without a picture.
  // While they are closed the list isn't built, however often the history changes.
  const strip = createMemo(() => (editing.subject() === undefined ? [] : picturesOf(history.jobs())));
  async function forget(job: GenerationJob): Promise<void> {
    // The local record is written before waiting for the history, so the creation is already
    // marked as hidden while that is under way.
    hideRun(ownerId, job);
    forgetFavourites(job);
    const isStored = await history.dropJob(job);
    // Compared after the wait, since the person may have opened another creation meanwhile; that
    // one stays open.
    if (selection()?.job.id === job.id) setSelection(null);
    // Runs even if the history reports failure below, because the form must not keep addresses of
    // a deleted creation. The answer decides whether the message mentions the references.
    const isUsed = form.dropUrls(job.outputs.map(({ url }) => url));
    if (!isStored) return;
    toast.success("Removed from your creations", {
      ...(isUsed && { description: "It no longer stands among the references of the form." }),
    });
  }

  // Builds the set once per change instead of once for each output that asks whether it is a
  // favourite.
  const favourites = createMemo(favouriteSet);
  const actions: CreationActions = {
    busy: submission.submitting,
    isFavourite: (job, output) => favourites().has(favouriteKey(job, output)),
    favourite(job, output) {
      // The answer is a sentence for the person, or null when it worked.
      const problem = toggleFavourite(favouriteKey(job, output));
      if (problem) toast.error(problem);
    },
    // Saved outputs are recognised by their address, not by job and index.
    isInLibrary: ({ url }) => saving.isSaved(url),
    savingOutput: saving.savingOutput,
    // This only opens the request; the copying starts when the person confirms in the dialog.
    saveToLibrary: (job, output) => saving.ask({ job, output }),
    downloading,
    download: (job, output) => void download(job, output),
    open: (job, output) => setSelection({ job, output }),
    editImage(job, output) {
      setSelection(null);
      editing.open(createReferenceFromOutput(job, output));
    },
    useAsReference(job, output) {
      // The reference is added after the model is settled, and with that model. A chosen model
      // that takes reference images stays; any other is replaced by "nano-banana-pro".
      const model = begin("image", takesReferenceImages, "nano-banana-pro");
      form.addReference(createReferenceFromOutput(job, output), model);
    },
    createVideo(job, output) {
      // Read before the switch to video, as it decides which models will do.
      const hasPictures = !!form.attachments().images?.length;
      const takes = (model: GenerationModel) =>
        takesStartFrame(model) && !(hasPictures && isExclusive(model));
      // With two pictures in the form, an exclusive model is replaced by "kling-3-pro" even if it
      // takes a start frame; with none it stays.
      begin("video", takes, "kling-3-pro");
      form.setStart(createReferenceFromOutput(job, output));
    },
    recreate(job) {
      setSelection(null);
      // This calls the function from createReruns above, not the method itself: a method's
      // shorthand name isn't in scope inside its body.
      void recreate(job);
    },
    reuseSettings,
    remove: setDeleted,
  };

  // For references it is the room that is left: with a limit of 4 and 3 pictures in the form, one
  // more can be picked. A style reference is passed along because it can affect the limit. The
  // other slots hold a single picture.
  const pickerMax = (slot: ReferenceSlot) =>
    slot === "images"
      ? imageLimit(model(), !!form.attachments().style) - (form.attachments().images?.length ?? 0)
      : 1;

  const readiness = createReadiness(history, submission);

  return (
    <CreationActionsContext.Provider value={actions}>
      <div class="flex h-full min-h-0">
        <GenerationForm
          draft={draft()}
          model={model()}
          attachments={form.attachments()}
          {...readiness}
          navigation={props.navigation}
          onMode={props.onMode}
          onDraft={setDraft}
          onModel={(id) => setDraft(applyModelToDraft(draft(), id))}
          onImageFiles={(files) => void form.add("images", files)}
          onPick={setPicked}
          onRemoveImageReference={form.removeImage}
          onRemove={form.remove}
          onGenerate={() => {
            // Empty shots are dropped from what is sent, while the draft keeps them, so the
            // person's text doesn't change under their hands.
            const prompt = withoutEmptyShots(draft().prompt);
            void submission.submitGeneration(
              { ...draft(), prompt },
              attachmentsFor(model(), form.attachments()),
            );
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
        open={editing.subject() !== undefined}
        subject={editing.subject() ?? null}
        strip={strip()}
        {...readiness}
        onClose={editing.close}
        onSubject={({ job, output }) => editing.open(createReferenceFromOutput(job, output))}
        onSubjectFile={async (file) => {
          // The check is asynchronous, and a refused file leaves the present subject in place.
          if (await acceptsReference(file)) editing.open(createReferenceFromFile(file));
        }}
        onSubmit={submission.submitGeneration}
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
      <DeleteCreationDialog
        job={deleted()}
        service={service}
        onRemoved={forget}
        onClose={() => setDeleted(null)}
      />
    </CreationActionsContext.Provider>
  );
}
