/*
 * Confirms the deletion of a generation job, then removes it in two steps: first at the service,
 * then on the page through `onRemoved`. The dialog is open for as long as `job` is set, so the
 * caller closes it by clearing `job` in `onClose`. A failure in either step leaves it open with a
 * toast, and the person can try again.
 */
import { mayReachService } from "@service/session";
import { ConfirmDialog, toast } from "@ui/kit";
import { createSignal } from "solid-js";
import { type GenerationService, ProductionApiError } from "./jobs/client";
import type { GenerationJob } from "./jobs/record";

/** What goes, in a sentence. */
function lossText(job: GenerationJob | null): string {
  if (job?.status !== "completed") return "It leaves your creations. Nothing was charged for it.";
  // With no outputs listed, the job's own `count` is used: an empty list and a `count` of 4 read
  // "Its 4 outputs leave".
  const count = job.outputs.length || job.count;
  return `${count === 1 ? "Its output leaves" : `Its ${count} outputs leave`} your creations. Files you saved to your media library stay there, and nothing is refunded.`;
}

function failureText(error: unknown): string {
  if (error instanceof ProductionApiError) return error.message;
  return mayReachService()
    ? "Couldn’t reach Velk to delete this creation. Try again in a moment."
    : "You’re offline. Try again when you’re back online.";
}

/** Asks whether a creation is really to be deleted, and does it. */
export function DeleteCreationDialog(props: {
  job: GenerationJob | null;
  service: Pick<GenerationService, "remove">;
  /** The service no longer has it: takes it off this page, too. */
  onRemoved: (job: GenerationJob) => Promise<void>;
  onClose: () => void;
}) {
  const [isDeleting, setDeleting] = createSignal(false);
  async function remove(): Promise<void> {
    // Read once before the first wait, so both steps concern the same job even if the prop changes
    // meanwhile.
    const { job } = props;
    if (!job || isDeleting()) return;
    setDeleting(true);
    try {
      // A job without an id has nothing to delete at the service and only leaves the page.
      if (job.generationId) {
        await props.service.remove(job.generationId).catch((error) => {
          // A 404 means that it is gone already, which counts as done: `onRemoved` still has to
          // run.
          if (!(error instanceof ProductionApiError && error.status === 404)) throw error;
        });
      }
      await props.onRemoved(job);
      props.onClose();
    } catch (error) {
      toast.error(failureText(error));
    } finally {
      setDeleting(false);
    }
  }
  return (
    <ConfirmDialog
      open={!!props.job}
      title="Delete this creation?"
      description={lossText(props.job)}
      confirmLabel={isDeleting() ? "Removing…" : "Delete"}
      destructive
      busy={isDeleting()}
      onConfirm={() => void remove()}
      onClose={() => !isDeleting() && props.onClose()}
    />
  );
}
