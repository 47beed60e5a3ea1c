import type { Accessor } from "solid-js";
import type { Attachments, GenerationReference } from "../drafts";
import type { GenerationJob } from "./record";

const hasFile = ({ images = [], start, end, style }: Attachments) =>
  [...images, start, end, style].some((one) => one?.file);

/** What each job was made with, as long as the page is open. */
export function createUsedAttachments(jobs: Accessor<readonly GenerationJob[]>) {
  const byJob = new Map<string, Attachments>();
  return {
    get: (id: string) => byJob.get(id),
    set: (id: string, used: Attachments) => void byJob.set(id, used),
    delete: (id: string) => void byJob.delete(id),
    /** Puts the uploaded form of a reference wherever it was used. */
    replace(uploaded: GenerationReference): void {
      for (const [id, { images, start, end, style }] of byJob) {
        const swap = <T extends GenerationReference | undefined>(one: T) =>
          one?.id === uploaded.id ? (uploaded as T) : one;
        byJob.set(id, {
          images: images?.map(swap),
          start: swap(start),
          end: swap(end),
          style: swap(style),
        });
      }
    },
    /** Keeps pictures in memory for the newest jobs alone. */
    forgetOld(): void {
      const order = jobs().map(({ id }) => id);
      const withFiles = order.filter((id) => hasFile(byJob.get(id) ?? {}));
      for (const [id, attachments] of byJob) {
        const isOld = hasFile(attachments) && withFiles.indexOf(id) > 3;
        if (isOld || !order.includes(id)) byJob.delete(id);
      }
    },
  };
}
