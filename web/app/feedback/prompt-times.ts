const DAY_MS = 24 * 60 * 60 * 1000;
/** Whoever comes back after so long comes for another visit. */
const VISIT_PAUSE_MS = 30 * 60 * 1000;
const LEAST_VISITS = 3;
const SNOOZE_DAYS = 60;
const SENT_DAYS = 180;

/** When the person put the question off, and when they last wrote, in milliseconds; 0 for never. */
export interface PromptTimes {
  snoozedAt: number;
  sentAt: number;
}

const key = (name: string) => `velk.fbPrompt.${name}`;
const read = (name: string): number => Number(localStorage.getItem(key(name))) || 0;
const write = (name: string, value: number) => localStorage.setItem(key(name), String(value));

/** How often the person has come, now included; 0 where nothing can be stored. */
export function countFeedbackVisit(now = Date.now()): number {
  try {
    const isNew = now - read("lastSeenAt") > VISIT_PAUSE_MS;
    const visits = read("sessions") + (isNew ? 1 : 0);
    write("lastSeenAt", now);
    if (isNew) write("sessions", visits);
    return visits;
  } catch {
    return 0;
  }
}

/** Where the account keeps them, so that no other device asks again. */
const ACCOUNT_KEYS = {
  snoozedAt: "velk_fb_prompt_snoozed_at",
  sentAt: "velk_fb_prompt_sent_at",
} as const satisfies Record<keyof PromptTimes, string>;

/** The later times of this device and of the account. */
export function mergePromptTimes(account: Record<string, unknown> = {}): PromptTimes {
  const later = (name: keyof PromptTimes) => Math.max(read(name), Number(account[ACCOUNT_KEYS[name]]) || 0);
  const times = { snoozedAt: later("snoozedAt"), sentAt: later("sentAt") };
  write("snoozedAt", times.snoozedAt);
  write("sentAt", times.sentAt);
  return times;
}

/** Notes it on this device, and answers what the account is to note. */
export function notePromptTime(name: keyof PromptTimes, now = Date.now()): Record<string, number> {
  write(name, now);
  return { [ACCOUNT_KEYS[name]]: now };
}

/** Whether to ask somebody who knows the application by now, and was left alone for long enough. */
export const feedbackPromptEligible = (visits: number, times: PromptTimes, now = Date.now()): boolean =>
  visits >= LEAST_VISITS &&
  now - times.snoozedAt > SNOOZE_DAYS * DAY_MS &&
  now - times.sentAt > SENT_DAYS * DAY_MS;
