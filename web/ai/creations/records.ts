import { createPreferenceList } from "@ground/settings";
import * as z from "zod/mini";
import type { GenerationJob, GenerationOutput } from "./jobs/record";

// What a person keeps or hides of their creations.

const FAVOURITE = /^[\w:-]{1,256}:\d+$/;
const MAX_FAVOURITES = 500;

const favourites = createPreferenceList<string>("productionFavourites", {
  isEntry: (value): value is string => typeof value === "string" && FAVOURITE.test(value),
});

export const favouriteKey = (job: GenerationJob, { index }: GenerationOutput): string =>
  `${job.generationId ?? job.id}:${index}`;

/** The keys of all favourites, as on the other devices of the account. Reactive. */
export const favouriteSet = (): ReadonlySet<string> => new Set(favourites.value());

/** Answers a sentence for the person when it can't be done. */
export function toggleFavourite(key: string): string | null {
  if (!FAVOURITE.test(key)) return "This output can’t be saved as a favourite yet";
  const isOn = favourites.value().includes(key);
  if (!isOn && favourites.value().length >= MAX_FAVOURITES) return "You can save up to 500 favourites";
  if (isOn) favourites.remove(key);
  else favourites.put(key);
  return null;
}

/** What is gone must not take the place of new ones. */
export function forgetFavourites(job: GenerationJob): void {
  for (const output of job.outputs) {
    const key = favouriteKey(job, output);
    if (favourites.value().includes(key)) favourites.remove(key);
  }
}

const MAX_KEPT = 500;
const MAX_LENGTH = 1_000_000;
const text = (longest: number) => z.string().check(z.minLength(1), z.maxLength(longest));
const timestamp = text(40).check(z.refine((time) => !Number.isNaN(Date.parse(time))));

/** A stored text's record, or null for what is none of this version. */
function readRecord(key: string): Record<string, unknown> | null {
  try {
    const stored = localStorage.getItem(key);
    if (!stored || stored.length > MAX_LENGTH) return null;
    const record = JSON.parse(stored);
    return record?.version === 1 ? record : null;
  } catch {
    return null;
  }
}

/** Without room on this device it holds until the page is left. */
function writeText(key: string, value: string): void {
  try {
    localStorage.setItem(key, value);
  } catch {
    // The account has what matters.
  }
}

const newest = <T>(entries: readonly T[], timeOf: (entry: T) => string): T[] =>
  [...entries].sort((a, b) => Date.parse(timeOf(b)) - Date.parse(timeOf(a))).slice(0, MAX_KEPT);

const hiddenRun = z.object({ id: text(256), generationId: z.nullable(text(256)), hiddenAt: timestamp });
/** A creation that was deleted here, which no older list may bring back. */
export type HiddenRun = z.infer<typeof hiddenRun>;

export const hiddenRunsKey = (owner: string): string => `velk:production:hidden:v1:${owner}`;

export function readHiddenRuns(owner: string): HiddenRun[] {
  const runs = readRecord(hiddenRunsKey(owner))?.runs;
  const valid = (Array.isArray(runs) ? runs : []).flatMap((run) => hiddenRun.safeParse(run).data ?? []);
  const once = new Map(newest(valid, (run) => run.hiddenAt).map((run) => [run.id, run]));
  return [...once.values()];
}

export function hideRun(owner: string, { id, generationId }: GenerationJob): HiddenRun[] {
  const others = readHiddenRuns(owner).filter((run) => run.id !== id);
  const runs = [{ id, generationId, hiddenAt: new Date().toISOString() }, ...others].slice(0, MAX_KEPT);
  writeText(hiddenRunsKey(owner), JSON.stringify({ version: 1, runs }));
  return runs;
}

export function withoutHiddenRuns(
  jobs: readonly GenerationJob[],
  hidden: readonly HiddenRun[],
): readonly GenerationJob[] {
  const names = new Set(hidden.flatMap(({ id, generationId }) => [id, generationId ?? []].flat()));
  const shown = jobs.filter(({ id, generationId }) => !names.has(id) && !names.has(generationId ?? ""));
  return shown.length === jobs.length ? jobs : shown;
}

const librarySave = z.object({ url: text(2048), key: text(512), savedAt: timestamp });
/** What the media library has of an output. */
export type LibrarySaveRecord = z.infer<typeof librarySave>;
export type LibrarySaves = Readonly<Record<string, LibrarySaveRecord>>;

const savesKey = (owner: string) => `velk:production:library:v1:${owner}`;

/** By the addresses of the outputs. */
export function readLibrarySaves(owner: string): LibrarySaves {
  const saves = readRecord(savesKey(owner))?.saves;
  const valid = Object.entries(saves && typeof saves === "object" ? saves : {}).flatMap(([url, value]) => {
    const { data } = librarySave.safeParse(value);
    return data && url.length <= 2048 ? [[url, data] as const] : [];
  });
  return Object.fromEntries(newest(valid, ([, save]) => save.savedAt));
}

export function recordLibrarySave(owner: string, outputUrl: string, save: LibrarySaveRecord): void {
  const all = Object.entries({ ...readLibrarySaves(owner), [outputUrl]: save });
  const saves = Object.fromEntries(newest(all, ([, { savedAt }]) => savedAt));
  writeText(savesKey(owner), JSON.stringify({ version: 1, saves }));
}

const folderKey = (owner: string) => `velk:production:library-folder:v1:${owner}`;

/** The folder that was chosen last. */
export function readLastFolder(owner: string): string | null {
  try {
    const id = localStorage.getItem(folderKey(owner));
    return id && id.length <= 256 ? id : null;
  } catch {
    return null;
  }
}

export const rememberLastFolder = (owner: string, id: string | null): void =>
  writeText(folderKey(owner), id ?? "");
