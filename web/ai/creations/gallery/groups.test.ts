/*
 * Checks grouping, filtering and time estimates on small made-up jobs that share a model, a prompt
 * and a time unless a test says otherwise. Object identity is tested as well as content, since
 * unchanged groups and tiles must come back as the same records.
 */
import { expect, it } from "vitest";
import type { GenerationJob } from "../jobs/record";
import { filterGroups, formatEta, type GalleryFilter, groupJobs, modelDurationEstimates } from "./groups";
import { rowTileSize } from "./layout";

const job = (id: string, fields: Partial<GenerationJob> = {}): GenerationJob => ({
  id,
  clientRequestId: id,
  generationId: id,
  mode: "image",
  model: "nano-banana-pro",
  prompt: "A fox",
  aspectRatio: "1:1",
  count: 1,
  referenceCount: 0,
  status: "completed",
  outputs: [{ url: "https://a.example/1.png", index: 0 }],
  createdAt: "2024-03-01T12:00:00.000Z",
  updatedAt: "2024-03-01T12:00:00.000Z",
  ...fields,
});
const all: GalleryFilter = {
  ...{ type: "all", timeframe: "all", from: "", to: "", search: "", favourites: null },
};

it("puts what was made with the same settings together, and keeps the tiles of what hasn't changed", () => {
  const jobs = [
    job("a"),
    job("b", { prompt: "A fox ", createdAt: "2024-03-02T12:00:00.000Z", status: "pending", count: 4 }),
    job("c", { requestAvailable: false }),
    job("d", { model: "rembg" }),
  ];
  const groups = groupJobs(jobs);
  // The blank after b's prompt is trimmed away, so b joins a and leads as the newer one; c and d
  // stay alone, for unsaved settings and for being a tool.
  expect(groups.map((group) => group.jobs.map(({ id }) => id))).toEqual([["b", "a"], ["d"], ["c"]]);
  expect(groups[0]!.tiles.map(({ key }) => key)).toEqual(
    [0, 1, 2, 3].map((slot) => `b:pending:${slot}`).concat("a:0"),
  );
  // Only b changes: the tile of a must survive the rebuilt group, and the group of d must come
  // back whole.
  const next = groupJobs([{ ...jobs[1]!, status: "failed" }, jobs[0]!, jobs[2]!, jobs[3]!], groups);
  expect(next[0]!.tiles.at(-1)).toBe(groups[0]!.tiles.at(-1));
  expect(next[1]).toBe(groups[1]);
});

// Favourites leave out wait although wait:0 is in the set, because a pending tile has no output.
// The custom day ends before 2 March at 00:00 UTC, the moment film was made.
it.each<[string, Partial<GalleryFilter>, string[]]>([
  ["a type", { type: "video" }, ["film"]],
  ["words of the prompt or the model", { search: " KLING " }, ["film"]],
  ["favourites", { favourites: new Set(["old:0", "wait:0"]) }, ["old"]],
  ["days, the last one whole", { timeframe: "custom", from: "2024-03-01", to: "2024-03-01" }, ["old"]],
  ["no day", { timeframe: "custom" }, ["wait", "film", "old"]],
  ["the last week", { timeframe: "7" }, ["wait"]],
])("shows what fits %s", (_, filter, expected) => {
  const jobs = [
    job("old"),
    job("film", { mode: "video", model: "kling-3-pro", createdAt: "2024-03-02T00:00:00.000Z" }),
    job("wait", { status: "pending", prompt: "B", createdAt: new Date().toISOString() }),
  ];
  const shown = filterGroups(groupJobs(jobs), { ...all, ...filter });
  expect(shown.flatMap((group) => group.jobs.map(({ id }) => id))).toEqual(expected);
});

it("tells how long a model usually takes, once it has been seen often enough", () => {
  const taking = (seconds: number, id = String(seconds)) =>
    job(id, { completedAt: new Date(Date.parse(job("a").createdAt) + seconds * 1000).toISOString() });
  const estimate = (...seconds: number[]) =>
    modelDurationEstimates(seconds.map((one) => taking(one))).get("nano-banana-pro");
  // The durations 1 and 1801 are out of range, which leaves two samples of the three needed; the
  // second median is (20 + 30) / 2 = 25.
  expect([estimate(10, 20, 1, 1801), estimate(10, 20, 30, 40)]).toEqual([undefined, 25]);
  // 57 rounds to 55 and stays in seconds, while 58 rounds to 60 and goes over to minutes.
  expect([3, 25, 57, 58, 150].map(formatEta)).toEqual(["~5s", "~25s", "~55s", "~1 min", "~3 min"]);
});

it("gives narrow pictures the height of the others", () => {
  expect([1, 16 / 9, 9 / 16].map((ratio) => Object.values(rowTileSize(216, ratio)))).toEqual([
    [249, 249],
    [249, 140],
    [187, 333],
  ]);
});
