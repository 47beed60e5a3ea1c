/*
 * Brings an earlier job back, either by filling the form with its settings or by submitting an
 * equal draft straight away. Recreating needs the job's references: those the submission still
 * holds come first, then ones loaded anew from the addresses in the job's record. When a job had
 * references and neither source has them, recreating falls back to filling the form, and the
 * person is asked to add them again. The form, the submission and the mode callback are handed in,
 * so nothing is kept here between calls.
 */
import { findGenerationModel } from "@service/studio";
import { toast } from "@ui/kit";
import {
  type Attachments,
  applyModelToDraft,
  draftOfJob,
  type GenerationMode,
  type GenerationReference,
  measureReference,
} from "./drafts";
import type { FormState } from "./form/state";
import type { GenerationJob, JobReferences } from "./jobs/record";
import type { Submission } from "./jobs/submission";

/** Attachments that are known by their addresses alone. */
async function loadGenerationReferences({
  images = [],
  start,
  end,
  style,
}: JobReferences): Promise<Attachments> {
  // The address serves as both preview and source, and each load gets a fresh id, so ids can't
  // tell whether two loaded references are the same picture.
  const load = (url: string, name: string): Promise<GenerationReference> =>
    measureReference({ id: crypto.randomUUID(), name, previewUrl: url, url });
  const one = (url: string | undefined, name: string) => (url ? load(url, name) : undefined);
  // One reference that fails to load rejects the whole result, so a job is not resubmitted with
  // only part of its references.
  return {
    images: await Promise.all(images.map((url, index) => load(url, `Reference ${index + 1}`))),
    start: await one(start, "Start frame"),
    end: await one(end, "End frame"),
    style: await one(style, "Style reference"),
  };
}

/** Makes what was made before once more, or begins with its settings. */
export function createReruns(
  form: FormState,
  submission: Submission,
  onMode: (mode: GenerationMode) => void,
) {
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
    // A model that isn't retired passes both checks below, whether or not it names a successor.
    const successor = used.successor && findGenerationModel(used.successor);
    if (used.retired && !successor) {
      toast.error(`${used.name} is no longer offered`);
      return false;
    }
    if (used.retired && successor) {
      toast.info(`Settings applied to ${successor.name}`, { description: `${used.name} was replaced.` });
    }
    // Has to be read before the draft is replaced, since Undo puts this one back. Undo leaves the
    // mode as it is.
    const before = form.draftOf(job.mode);
    form.setDraft(applyModelToDraft(draftOfJob(job), job.model));
    onMode(job.mode);
    if (before.prompt.trim() && before.prompt !== job.prompt) {
      toast("Your words gave way to those of this creation", {
        duration: 10_000,
        action: { label: "Undo", onClick: () => form.setDraft(before) },
      });
    }
    if (job.styleReference) toast("Add the original references and style image again before rerunning.");
    else if (job.referenceCount > 0) toast("Add the original references again before rerunning.");
    return true;
  }

  return {
    reuseSettings,
    async recreate(job: GenerationJob): Promise<void> {
      if (job.status === "submitting" || job.requestAvailable === false) {
        toast.error(
          job.status === "submitting"
            ? "This request is still being confirmed. Velk will reuse its original request ID."
            : "Settings weren’t saved for this older creation.",
        );
        return;
      }
      // Undefined for a job without references, which is fine: the check below lets it through and
      // an empty set is submitted.
      const known = submission.attachmentsOf(job);
      const attachments = known ?? (job.references && (await loadGenerationReferences(job.references)));
      if ((job.referenceCount > 0 || job.styleReference) && !attachments) {
        // On false the person has already been told why, so a second message would only confuse.
        if (!reuseSettings(job)) return;
        toast.error("This device no longer has the original references", {
          description: "Add them again, then generate.",
        });
        return;
      }
      await submission.submitGeneration(draftOfJob(job), attachments ?? {});
    },
    /** What a job was made from, by its addresses. */
    referencesOf(job: GenerationJob): JobReferences | undefined {
      if (job.references) return job.references;
      const { images = [], start, end, style } = submission.attachmentsOf(job) ?? {};
      // A reference without an address of its own is shown by its preview.
      const urlOf = (one?: GenerationReference) => one && (one.url ?? one.previewUrl);
      return {
        images: images.map((one) => urlOf(one)!),
        start: urlOf(start),
        end: urlOf(end),
        style: urlOf(style),
      };
    },
  };
}
