import { createContext, useContext } from "solid-js";
import type { GenerationJob, GenerationOutput } from "../jobs/record";

/** What the page does for the gallery, the details and the edit tools. */
export interface CreationActions {
  /** Whether a request is on its way to the service. */
  busy(): boolean;
  isFavourite(job: GenerationJob, output: GenerationOutput): boolean;
  favourite(job: GenerationJob, output: GenerationOutput): void;
  isInLibrary(output: GenerationOutput): boolean;
  /** The address of the output that is being saved. */
  savingOutput(): string | null;
  saveToLibrary(job: GenerationJob, output: GenerationOutput): void;
  /** Which output is being downloaded, by the ids of job and output. */
  downloading(): string | null;
  download(job: GenerationJob, output: GenerationOutput): void;
  open(job: GenerationJob, output: GenerationOutput): void;
  editImage(job: GenerationJob, output: GenerationOutput): void;
  useAsReference(job: GenerationJob, output: GenerationOutput): void;
  createVideo(job: GenerationJob, output: GenerationOutput): void;
  /** Makes the same again. */
  recreate(job: GenerationJob): void;
  reuseSettings(job: GenerationJob): void;
  remove(job: GenerationJob): void;
}

export const CreationActionsContext = createContext<CreationActions>();
export const useCreationActions = (): CreationActions => useContext(CreationActionsContext)!;

export const downloadId = (job: GenerationJob, { index }: GenerationOutput): string => `${job.id}:${index}`;
