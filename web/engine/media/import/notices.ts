/** What operations tell the person: a title, and mostly one sentence. */
export interface Notices {
  success(title: string, description?: string): void;
  info(title: string, description?: string): void;
  warning(title: string, description?: string): void;
  error(title: string, description?: string): void;
}

const unseen = (title: string, description = "") => console.info(title, description);

export const notices: Notices = { success: unseen, info: unseen, warning: unseen, error: unseen };

/** For the application, which shows them. */
export function registerMediaNotices(shown: Notices): void {
  Object.assign(notices, shown);
}
