import { createSlots } from "@ground/basics";
/** What a person can do about it. The notice then stays until they have read it. */
export interface NoticeAction {
  label: string;
  perform(): void;
}

/** What operations tell the person: a title, and mostly one sentence. */
export interface Notices {
  success(title: string, description?: string): void;
  info(title: string, description?: string): void;
  warning(title: string, description?: string, action?: NoticeAction): void;
  error(title: string, description?: string): void;
  /** What a person is told of an error. */
  explain(error: unknown): string;
}

const unseen = (title: string, description = "") => console.info(title, description);

/** The application shows them. */
export const notices = createSlots<Notices>("notices", {
  success: unseen,
  info: unseen,
  warning: unseen,
  error: unseen,
  explain: (error) => (error instanceof Error ? error.message : String(error)),
});
