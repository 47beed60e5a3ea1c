/*
 * Holds one signal with the list of reference images and the single start, end and style pictures,
 * and releases the previews still attached when its owner is cleaned up. Picked files are checked
 * one after another, turned into references and stored. Images and start frames are measured after
 * that, and their size is written back by id, because the entry may have been swapped or taken
 * away while the measuring ran. The model is read at the moment files are added, so the limit
 * follows the current choice.
 */
import type { GenerationModel } from "@contracts/generation";
import { toast } from "@ui/kit";
import { createSignal, onCleanup } from "solid-js";
import {
  type Attachments,
  createReferenceFromFile,
  type GenerationReference,
  imageLimit,
  MAX_SLOTS,
  measureReference,
  referenceFileProblem,
  releaseReferencePreview,
} from "../drafts";
import type { ReferenceSlot } from "./references";

/** Whether a file can be a reference; says why not. */
export async function acceptsReference(file: File): Promise<boolean> {
  const problem = await referenceFileProblem(file);
  if (problem) toast.error(problem);
  return !problem;
}

/**
 * A reference without a file matches nothing here, since its undefined name can't equal a real
 * one. The contents aren't compared, so a copy under another name counts as a different file.
 */
const isSameFile = (a: File | undefined, b: File) =>
  a?.name === b.name && a.size === b.size && a.lastModified === b.lastModified;

/** What a person has attached in the form, for all models; each takes what it can use. */
export function createAttachments(model: () => GenerationModel) {
  const [attachments, setAttachments] = createSignal<Attachments>({ images: [] });
  const images = () => attachments().images ?? [];
  // Merges into the latest value, so slots that aren't named in `change` stay as they are.
  const set = (change: Attachments) => setAttachments((before) => ({ ...before, ...change }));
  onCleanup(() => {
    const { start, end, style } = attachments();
    for (const reference of [...images(), start, end, style]) releaseReferencePreview(reference);
  });

  /** Puts a changed form of a reference in its place, wherever it stands. */
  function replace(next: GenerationReference): void {
    // Compares ids, not objects, since a measured or uploaded reference is a new object with the
    // same id.
    const swap = <T extends GenerationReference | undefined>(one: T) =>
      one?.id === next.id ? (next as T) : one;
    const { start, end, style } = attachments();
    // Looked up before the signal is set; afterwards the old preview URL could no longer be found.
    const before = [...images(), start, end, style].find((one) => one?.id === next.id);
    setAttachments((before) => ({
      images: before.images?.map(swap) ?? [],
      start: swap(before.start),
      end: swap(before.end),
      style: swap(before.style),
    }));
    // A copy that only gained a size shares its preview URL with the old one, and releasing it
    // would blank the picture on screen.
    if (before?.previewUrl !== next.previewUrl) releaseReferencePreview(before);
  }
  const measure = async (reference: GenerationReference) => {
    const { width, height } = await measureReference(reference);
    // It may have been uploaded meanwhile.
    const { start } = attachments();
    // Reads the current entry again and adds the size to that one, so the result of an upload
    // isn't overwritten by the older `reference`. If it was removed meanwhile, nothing is found
    // and nothing comes back.
    const now = [...images(), ...(start ? [start] : [])].find(({ id }) => id === reference.id);
    if (now && width && height) replace({ ...now, width, height });
  };

  function addImages(files: readonly File[]): void {
    const hasStyle = !!attachments().style;
    const limit = imageLimit(model(), hasStyle);
    const added: GenerationReference[] = [];
    for (const file of files) {
      // Looks at `added` too, so a file given twice in one go is taken once. Duplicates are
      // skipped before the limit is checked and so cause no message.
      if ([...images(), ...added].some((reference) => isSameFile(reference.file, file))) continue;
      // With a limit of 4 and 3 images attached, the first new file passes (3 + 0) and the second
      // stops the loop (3 + 1) with one message; the first is still kept.
      if (images().length + added.length >= limit) {
        toast.error(
          hasStyle && limit === MAX_SLOTS - 1
            ? "Up to 9 references alongside a style reference — 10 images in all."
            : `This model accepts up to ${limit} references.`,
        );
        break;
      }
      added.push(createReferenceFromFile(file));
    }
    set({ images: [...images(), ...added] });
    for (const reference of added) void measure(reference);
  }

  function setOne(slot: "start" | "end" | "style", reference: GenerationReference | undefined): void {
    // Has to run before `set`, while the slot still holds the old picture.
    releaseReferencePreview(attachments()[slot]);
    set({ [slot]: reference });
    if (reference && slot === "start") void measure(reference);
  }

  return {
    attachments,
    replace,
    /** Brings back what stood here before, unless there is something new. */
    restore(before: Attachments): void {
      const { start, end, style } = attachments();
      const known = [...(before.images ?? []), before.start, before.end, before.style];
      // The earlier set is either taken over whole or given up whole; when given up, its previews
      // are released here.
      if (images().length > 0 || start || end || style) known.forEach(releaseReferencePreview);
      else set(before);
    },
    /** Takes away what has been deleted where it came from. Answers whether there was any. */
    dropUrls(urls: readonly string[]): boolean {
      // A reference that has no URL yet can't have been deleted elsewhere, so it stays.
      const isGone = (one?: GenerationReference) => !!one?.url && urls.includes(one.url);
      const { start, end, style } = attachments();
      if (![...images(), start, end, style].some(isGone)) return false;
      set({ images: images().filter((one) => !isGone(one)) });
      if (isGone(style)) set({ style: undefined });
      // An end frame doesn't stay without its start frame. The checks use the values read above,
      // so the order of these updates doesn't matter.
      if (isGone(end) || isGone(start)) set({ end: undefined });
      if (isGone(start)) set({ start: undefined });
      return true;
    },
    async add(slot: ReferenceSlot, files: readonly File[]): Promise<void> {
      const accepted: File[] = [];
      for (const file of files) if (await acceptsReference(file)) accepted.push(file);
      if (slot === "images") {
        addImages(accepted);
        return;
      }
      // A single slot takes the first accepted file and ignores the rest.
      const [file] = accepted;
      if (!file) return;
      if (slot === "style" && images().length >= MAX_SLOTS) {
        toast.error("Remove one reference first", {
          description: "A style reference takes one of the ten image slots.",
        });
        return;
      }
      setOne(slot, createReferenceFromFile(file));
    },
    removeImage(id: string): void {
      releaseReferencePreview(images().find((reference) => reference.id === id));
      set({ images: images().filter((reference) => reference.id !== id) });
    },
    remove(slot: "start" | "end" | "style"): void {
      setOne(slot, undefined);
      // Clears the end frame as well, as it can't be picked without a start frame.
      if (slot === "start") setOne("end", undefined);
    },
    /** Puts a picture beside the others; false, and said, where `model` takes no more. */
    addReference(reference: GenerationReference, model: GenerationModel): boolean {
      // A picture that is already there counts as success, even when the list is full.
      if (images().some(({ url }) => url === reference.url)) return true;
      const limit = imageLimit(model, !!attachments().style);
      if (images().length >= limit) {
        toast.error(`This model accepts up to ${limit} references.`, { description: "Remove one first." });
        return false;
      }
      set({ images: [...images(), reference] });
      return true;
    },
    setStart: (reference: GenerationReference): void => setOne("start", reference),
  };
}
