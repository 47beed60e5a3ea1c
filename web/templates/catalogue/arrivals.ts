import { isRecord } from "@contracts/values";
import { whenIdle } from "@document/store/idle";
import type { TemplateParams } from "@document/world/templates";
import { fetchOrKept } from "@ground/page";
import { freshSession, hasService, serviceOrigin, studioAuthHeaders } from "@service/session";
import { createEffect, createSignal, on, onCleanup } from "solid-js";
import { TEMPLATE_CODEGEN_VERSION } from "../programs/version";
import { servesStaff } from "../registry/offers";
import builtIn from "./listing.json";

/**
 * Templates that administrators add without a release. They come from the service and are laid over those that the
 * application has: in every list, and for whoever places one.
 */
export interface ArrivedPreset {
  /** Id of its family, or `REEL_FAMILY`. */
  family: string;
  /** Its key in the catalogue. It takes the place of a built-in template with the same one. */
  slug: string;
  name: string;
  /** As they came: `fitPreset` takes what the family can hold. */
  params: TemplateParams;
  frame?: { width: number; height: number };
  /** The addresses of its picture, and of a film of one loop. */
  poster?: string;
  thumb?: string;
  /** The shelf on which it stands. */
  shelf: string;
  /** Only administrators see it yet. */
  isDraft?: boolean;
}

export interface TemplateCatalog {
  catalog: 1;
  version: number;
  generatedAt?: string;
  presets: readonly unknown[];
  removed: readonly string[];
}

/** Type reels are frames with layers of their own. */
export const REEL_FAMILY = "typography";

const MOST_CHARACTERS = 100_000_000;
const MOST_IN_PRESET = 600_000;

type Fields = Record<string, unknown>;

/** Null for anything but a catalogue of the form that this version reads. */
export function parseTemplateCatalog(text: string): TemplateCatalog | null {
  if (text.length > MOST_CHARACTERS) return null;
  let read: unknown;
  try {
    read = JSON.parse(text);
  } catch {
    return null;
  }
  if (!isRecord(read)) return null;
  const { catalog, version, generatedAt, presets, removed } = read;
  if (catalog !== 1 || !Number.isFinite(version) || !Array.isArray(presets)) return null;
  return {
    ...{ catalog, version: version as number, presets },
    ...(typeof generatedAt === "string" && { generatedAt }),
    removed: Array.isArray(removed) ? removed.filter((slug) => typeof slug === "string") : [],
  };
}

/** What is left of a number of characters after a value was written with them; negative once they don't suffice. */
function roomAfter(value: unknown, room: number): number {
  if (typeof value === "string") return room - value.length;
  if (typeof value !== "object" || value === null) return room - 4;
  let left = room;
  // There are thousands of presets, and a list of entries for each value takes longer than all else.
  for (const key in value) {
    left = roomAfter((value as Fields)[key], left - key.length);
    if (left < 0) break;
  }
  return left;
}

const shelfOf = new Map(builtIn.flatMap(({ name, templates }) => templates.map(({ key }) => [key, name])));

/** The shelves of each family. */
const homes = new Map<string, string[]>();
for (const { name, families } of builtIn)
  for (const family of families) homes.set(family, [...(homes.get(family) ?? []), name]);

/** Where a preset stands: beside one that is like it, else with its family. Undefined for an unknown family. */
function findShelf(family: string, beside: unknown): string | undefined {
  const own = homes.get(family);
  const near = shelfOf.get(String(beside)) ?? "";
  return own?.includes(near) ? near : own?.[0];
}

const SLUG = /^[a-z\d][a-z\d-]{0,79}$/;
const MEDIA = /^\/template-service\/media\/[\w-]+\/\w+\.(jpg|webm)$/;
const addressOf = (path: unknown) =>
  typeof path === "string" && MEDIA.test(path) ? serviceOrigin() + path : undefined;
const isSide = (value: unknown): value is number =>
  typeof value === "number" && value >= 1 && value <= 16_384;

/** Null for what this version can't show. A single field that makes no sense is left out. */
function readPreset(preset: unknown): ArrivedPreset | null {
  if (!isRecord(preset) || roomAfter(preset, MOST_IN_PRESET) < 0) return null;
  const { family, slug, name, params, frame, poster, thumb, beside, minCodegen, isDraft } = preset;
  const isNamed = typeof name === "string" && name.trim() !== "" && name.length <= 200;
  if (typeof family !== "string" || typeof slug !== "string" || !SLUG.test(slug) || !isNamed) return null;
  if (!isRecord(params) || Number(minCodegen ?? 0) > TEMPLATE_CODEGEN_VERSION) return null;
  const shelf = findShelf(family, beside);
  if (!shelf) return null;
  const { width, height } = isRecord(frame) ? frame : {};
  return {
    family,
    slug,
    name,
    params,
    shelf,
    frame: isSide(width) && isSide(height) ? { width, height } : undefined,
    poster: addressOf(poster),
    thumb: addressOf(thumb),
    isDraft: isDraft === true,
  };
}

interface Arrived {
  version: number;
  /** By their slugs. */
  presets: ReadonlyMap<string, ArrivedPreset>;
  removed: ReadonlySet<string>;
  /** Some may be drafts. */
  isForStaff?: boolean;
}
const NONE: Arrived = { version: Number.NEGATIVE_INFINITY, presets: new Map(), removed: new Set() };
const [last, setLast] = createSignal(NONE);

/** What has arrived by now; another record after each change. Reactive. */
export const arrivedTemplates = (): Arrived => (last().isForStaff && !servesStaff() ? NONE : last());

/** Takes a catalogue over, unless it is older than the last one. Answers how many templates it brought or took away. */
export function applyTemplateCatalog(
  { version, presets, removed }: TemplateCatalog,
  isForStaff = false,
): number {
  if (version < arrivedTemplates().version) return 0;
  const read = new Map(
    presets.flatMap((preset) => readPreset(preset) ?? []).map((preset) => [preset.slug, preset]),
  );
  setLast({ version, presets: read, removed: new Set(removed), isForStaff });
  return read.size + removed.filter((slug) => shelfOf.has(slug)).length;
}

/** The templates of each shelf, with those that have arrived: in the place of their former selves, else behind them. */
export function layArrivals<T extends { key: string }>(
  shelves: readonly { name: string; templates: readonly T[] }[],
  make: (preset: ArrivedPreset) => T | null,
): T[][] {
  const { presets, removed } = arrivedTemplates();
  const byShelf = new Map(shelves.map(({ name }) => [name, new Set<ArrivedPreset>()]));
  for (const preset of presets.values()) byShelf.get(preset.shelf)?.add(preset);
  return shelves.map(({ name, templates }) => {
    const own = byShelf.get(name)!;
    const standing = templates.flatMap((template) => {
      const preset = presets.get(template.key);
      if (!preset) return removed.has(template.key) ? [] : template;
      return own.delete(preset) ? (make(preset) ?? template) : [];
    });
    return [...standing, ...[...own].flatMap((preset) => make(preset) ?? [])];
  });
}

const PATH = "/template-service/catalog.json";
const LONGEST_WAIT_MS = 40_000;

async function askForCatalog(): Promise<Response> {
  const live = serviceOrigin() + PATH;
  const token = servesStaff() ? (await freshSession()).data?.accessToken : undefined;
  const signal = AbortSignal.timeout(LONGEST_WAIT_MS);
  if (!token) return fetchOrKept(live, signal);
  const withDrafts = await fetch(`${live}?drafts=1`, { headers: studioAuthHeaders(token), signal });
  return withDrafts.status === 403 ? fetch(live, { signal }) : withDrafts;
}

let lastTag: string | null = null;
let asking = Promise.resolve();

async function fetchCatalog(): Promise<void> {
  if (!(await hasService())) return;
  const isForStaff = servesStaff();
  const answer = await askForCatalog();
  const tag = answer.headers.get("etag");
  if (!answer.ok || (tag !== null && tag === lastTag)) return answer.body?.cancel();
  const catalog = parseTemplateCatalog(await answer.text());
  // Meanwhile somebody else may look.
  if (servesStaff() !== isForStaff) return fetchCatalog();
  if (!catalog) return;
  applyTemplateCatalog(catalog, isForStaff);
  lastTag = tag;
}

/** Fetches the catalogue if it has changed. Without a connection the last one stands in. */
export const refreshTemplateCatalog = (): Promise<void> =>
  // What was asked before a change doesn't tell of it.
  (asking = asking.then(fetchCatalog).catch(() => {}));

/** Whoever publishes a template is told that all have it within a minute. */
const EVERY_MS = 50_000;
/** Several signs of a return come at once. */
const LEAST_APART_MS = 8000;
let askedAt = Number.NEGATIVE_INFINITY;
let lists = 0;
let timer: ReturnType<typeof setInterval>;

function look(): void {
  if (document.visibilityState !== "visible") return;
  askedAt = performance.now();
  whenIdle(() => void refreshTemplateCatalog());
}
const lookAgain = () => void (performance.now() - askedAt > LEAST_APART_MS && look());

/** Keeps the templates up to date for as long as a part of the page shows some. */
export function followTemplateCatalog(): void {
  if (lists++ === 0) {
    lookAgain();
    timer = setInterval(look, EVERY_MS);
    addEventListener("online", lookAgain);
    document.addEventListener("visibilitychange", lookAgain);
  }
  createEffect(on(servesStaff, look, { defer: true }));
  onCleanup(() => {
    if (--lists > 0) return;
    clearInterval(timer);
    removeEventListener("online", lookAgain);
    document.removeEventListener("visibilitychange", lookAgain);
  });
}
