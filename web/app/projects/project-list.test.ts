/*
 * Runs the project list on a context built by hand, so neither a real account nor the device's
 * storage decides the result. The cloud's rows are passed in, with null for a cloud that can't be
 * reached, while the device holds A, C and D. Single tests override one part of it. The table at
 * the end checks the wording of ages against a given time.
 */
import { expect, test } from "vitest";
import { editedText, formatEditedAgo, type ListLoadContext, useProjectList } from "./project-list";

/**
 * Repeated to 21 characters because the list drops ids that isProjectId refuses.
 */
const id = (letter: string) => letter.repeat(21);
const entry = (letter: string, lastAccessedAt: string) => ({
  id: id(letter),
  name: `local ${letter}`,
  createdAt: lastAccessedAt,
  lastAccessedAt,
});
const row = (letter: string, updated_at: string, provisional_since: string | null = null) => ({
  id: id(letter),
  name: `cloud ${letter}`,
  updated_at,
  provisional_since,
});

function contextWith(cloud: ReturnType<typeof row>[] | null): ListLoadContext {
  return {
    currentUserId: () => "ann",
    cloudProjects: async () => {
      if (!cloud) throw new Error("offline");
      return cloud;
    },
    localProjects: async () => [entry("A", "2026-03-05"), entry("C", "2026-03-04"), entry("D", "2026-03-03")],
    // Version 0 means never saved to the cloud, 3 that it was there once. When the cloud answers
    // without C and D, D therefore counts as deleted elsewhere and C stays.
    syncState: async (projectId) => ({
      projectId,
      userId: "ann",
      syncedVersion: projectId === id("C") ? 0 : 3,
      syncedHash: "",
      syncedAt: "",
    }),
  };
}

test("the cloud's projects and this device's make one list", async () => {
  // A is on both sides: it keeps the cloud's name but the later date, the device's 5 March over 1
  // March. B is provisional and stays out.
  const cloud = [row("A", "2026-03-01"), row("B", "2026-03-02", "2026-03-02")];
  const online = await useProjectList(contextWith(cloud), "ann", AbortSignal.timeout(1000));
  expect(online.projects.map(({ name, lastActiveAt }) => [name, lastActiveAt])).toEqual([
    ["cloud A", "2026-03-05"],
    ["local C", "2026-03-04"],
  ]);
  // Without the cloud's answer nothing can be taken for deleted, so D is back.
  const offline = await useProjectList(contextWith(null), "ann", AbortSignal.timeout(1000));
  expect(offline.offline).toBe(true);
  expect(offline.projects.map(({ name }) => name)).toEqual(["local A", "local C", "local D"]);
});

test("tells when a project was made and changed anywhere, and opened here", async () => {
  // A and E were both changed on 9 March, a tie that the id settles, so A comes first.
  const cloud = ["A", "E"].map((letter) => ({ ...row(letter, "2026-03-09"), created_at: "2025-01-01" }));
  const { projects } = await useProjectList(contextWith(cloud), "ann", AbortSignal.timeout(1000));
  const times = projects.map(({ name, createdAt, openedAt }) => [name, createdAt, openedAt]);
  expect(times).toEqual([
    ["cloud A", "2025-01-01", "2026-03-05"],
    ["cloud E", "2025-01-01", undefined],
    ["local C", "2026-03-04", "2026-03-04"],
  ]);
  expect(editedText(projects[0]!)).toBe(formatEditedAgo("2026-03-09"));
});

test("a list that can't be read is no empty one", async () => {
  const context = { ...contextWith([]), localProjects: () => Promise.reject(new Error("damaged")) };
  const listing = await useProjectList(context, "ann", AbortSignal.timeout(1000));
  expect(listing).toEqual({ projects: [], offline: false, unreadable: true });
});

test("a load stops when someone else signs in meanwhile", async () => {
  const context = { ...contextWith([]), currentUserId: () => "ben" };
  await expect(useProjectList(context, "ann", AbortSignal.timeout(1000))).rejects.toThrow("changed");
});

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;
// The negative row is an edit 5 seconds ahead of this clock, as another device may report it.
test.each([
  [59_000, "Edited just now"],
  [-5000, "Edited just now"],
  [MINUTE, "Edited 1 minute ago"],
  [120 * MINUTE, "Edited 2 hours ago"],
  [45 * DAY, "Edited 1 month ago"],
  [360 * DAY, "Edited 1 year ago"],
  [800 * DAY, "Edited 2 years ago"],
])("%i ms later it says %s", (elapsed, text) => {
  const then = Date.parse("2026-01-01T00:00:00Z");
  expect(formatEditedAgo(new Date(then).toISOString(), then + elapsed)).toBe(text);
});
