/*
 * Checks when the feedback question may come, on fixed times and the page's real localStorage,
 * which carries the visits and noted times from one step to the next.
 */
import { expect, it } from "vitest";
import { countFeedbackVisit, feedbackPromptEligible, mergePromptTimes, notePromptTime } from "./prompt-times";

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

it("asks from the third visit on, and then not for a long time, on any device", () => {
  localStorage.clear();
  const start = 1000 * DAY;
  // The pause runs from the last sighting: minute 39 comes 29 minutes after minute 10, so it adds
  // no visit, while 80 follows after 41.
  const visits = [0, 10, 39, 80, 120].map((minute) => countFeedbackVisit(start + minute * MINUTE));
  expect(visits).toEqual([1, 1, 1, 2, 3]);

  const isDue = (account: Record<string, unknown>, days: number, count = 3) =>
    feedbackPromptEligible(count, mergePromptTimes(account), start + days * DAY);
  expect([isDue({}, 1, 2), isDue({}, 1)]).toEqual([false, true]);
  expect(isDue({ velk_fb_prompt_sent_at: start }, 179)).toBe(false);
  expect(isDue({}, 181)).toBe(true);
  notePromptTime("snoozedAt", start + 181 * DAY);
  expect([isDue({ velk_fb_prompt_snoozed_at: start }, 240), isDue({}, 242)]).toEqual([false, true]);
});
