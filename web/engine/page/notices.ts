/** What operations tell the person: a title, and mostly one sentence. */
export interface Notices {
  success(title: string, description?: string): void;
  info(title: string, description?: string): void;
  warning(title: string, description?: string): void;
  error(title: string, description?: string): void;
  /** What a person is told of an error. */
  explain(error: unknown): string;
}

const unseen = (title: string, description = "") => console.info(title, description);

export const notices: Notices = {
  success: unseen,
  info: unseen,
  warning: unseen,
  error: unseen,
  explain: (error) => (error instanceof Error ? error.message : String(error)),
};

/** For the application, which shows them. */
export function registerNotices(shown: Partial<Notices>): void {
  Object.assign(notices, shown);
}
