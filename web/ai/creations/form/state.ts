/*
 * Holds one draft for pictures and one for films side by side, with the attachments next to them,
 * and hands it all to the form as one object. Kept drafts are read at once and kept attachments
 * later; from then on each change is written back. Two effects correct the drafts from outside the
 * form: one replaces a retired model, the other moves a length that the model doesn't make with
 * references.
 */
import { knowServiceStatus } from "@service/session";
import { findGenerationModel, imageModels, videoModels } from "@service/studio";
import { toast } from "@ui/kit";
import { createEffect, createMemo, createSignal, on } from "solid-js";
import {
  applyModelToDraft,
  defaultGenerationDraft,
  durationsOf,
  type GenerationDraft,
  type GenerationMode,
} from "../drafts";
import { type Drafts, keepDrafts, keepPictures, readAttachments, readDrafts } from "../kept-drafts";
import { createAttachments } from "./attachments";

/** What stands in the form, for pictures and for films: as it was when the person left it. */
export function createFormState(ownerId: string, mode: () => GenerationMode) {
  const [drafts, setDrafts] = createSignal<Drafts>(
    readDrafts(ownerId) ?? { image: defaultGenerationDraft("image"), video: defaultGenerationDraft("video") },
  );
  const draft = () => drafts()[mode()];
  // Files the draft under its own mode, not the one on show, so the effect below can correct the
  // film draft while pictures are open.
  const setDraft = (next: GenerationDraft) => setDrafts((before) => ({ ...before, [next.mode]: next }));
  const model = createMemo(
    () => findGenerationModel(draft().model) ?? findGenerationModel(defaultGenerationDraft(mode()).model)!,
  );
  const attached = createAttachments(model);
  const [isRestored, setRestored] = createSignal(false);
  void readAttachments(ownerId)
    .then((kept) => kept && attached.restore(kept))
    .finally(() => setRestored(true));
  // Saving waits until reading the kept attachments has ended; a save before that would replace
  // them with a list that lacks them.
  createEffect(() => isRestored() && keepDrafts(ownerId, drafts(), attached.attachments()));
  createEffect(() => isRestored() && keepPictures(ownerId, attached.attachments()));

  void knowServiceStatus();
  // Whoever makes things here may not have the model of an earlier time.
  createEffect(() => {
    for (const [mode, [first]] of [["image", imageModels()] as const, ["video", videoModels()] as const]) {
      const draft = drafts()[mode];
      // A model that isn't found counts as offered, since undefined isn't true.
      const isOffered = findGenerationModel(draft.model)?.retired !== true;
      if (!isOffered && first) setDraft(applyModelToDraft(draft, first.id));
    }
  });
  // Some models make other lengths from references than without.
  createEffect(
    on(
      [model, () => draft().duration, () => attached.attachments().images?.length ?? 0],
      ([model, duration, count]) => {
        if (!model.referenceDurations || count === 0 || !duration) return;
        const lengths = durationsOf(model, true);
        if (lengths.includes(duration)) return;
        // On a tie the earlier length stays: for 6 and lengths of 4 and 8 it is 4.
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

  return { ...attached, draft, draftOf: (mode: GenerationMode) => drafts()[mode], setDraft, model };
}
export type FormState = ReturnType<typeof createFormState>;
