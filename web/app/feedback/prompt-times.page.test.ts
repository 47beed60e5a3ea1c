import { expect, it } from "vitest";
import { countFeedbackVisit, feedbackPromptEligible, mergePromptTimes, notePromptTime } from "./prompt-times";

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

it("asks from the third visit on, and then not for a long time, on any device", () => {
  localStorage.clear();
  const start = 1000 * DAY;
  const visits = [0, 10, 39, 80, 120].map((minute) => countFeedbackVisit(start + minute * MINUTE));
  expect(visits).toEqual([1, 1, 1, 2, 3]);

  const isDue = (account: unknown, days: number, count = 3) =>
    feedbackPromptEligible(count, mergePromptTimes(account), start + days * DAY);
  expect([isDue(null, 1, 2), isDue(null, 1)]).toEqual([false, true]);
  expect(isDue({ sentAt: start }, 179)).toBe(false);
  expect(isDue(null, 181)).toBe(true);
  notePromptTime("snoozedAt", start + 181 * DAY);
  expect([isDue({ snoozedAt: start }, 240), isDue(null, 242)]).toEqual([false, true]);
});
