import { createSignal, onCleanup } from "solid-js";
import { type GenerationReference, measureReference, releaseReferencePreview } from "../drafts";

/** The picture in the edit tools: null while none is chosen, undefined while they are closed. */
export function createEditSubject() {
  const [subject, setSubject] = createSignal<GenerationReference | null>();
  function show(next: GenerationReference | null | undefined): void {
    const before = subject();
    setSubject(next);
    if (before?.previewUrl !== next?.previewUrl) releaseReferencePreview(before ?? undefined);
  }
  onCleanup(() => show(undefined));
  return {
    subject,
    open(next: GenerationReference): void {
      show(next);
      void measureReference(next).then(({ width, height }) => {
        const now = subject();
        if (now?.id === next.id && width && height) setSubject({ ...now, width, height });
      });
    },
    /** Takes the form that it has after it was uploaded. */
    replace(uploaded: GenerationReference): void {
      if (subject()?.id === uploaded.id) show(uploaded);
    },
    close: () => show(undefined),
  };
}
