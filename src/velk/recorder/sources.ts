/*
 * Lists the screens and windows of the desktop with a small picture of each, and keeps the facts
 * behind the newest listing. A caller lists first, finds the facts by the id it was given, and
 * asks partOf for the place to film. Each finished listing replaces the one before, so facts held
 * from earlier can be checked with isListed.
 */
import { RECORDER_THUMBNAIL_WIDTH, type RecorderSource } from "@contracts/recorder";
import { type Ground, type ScreenFacts, screenAround, type WindowFacts } from "../../ground";
import { filmedPart, raiseWindow } from "./windows";

const SOURCES_DEADLINE_MS = 30_000;
const GONE = "That screen or window is no longer available. Choose again.";

export type SourceFacts = ScreenFacts | WindowFacts;

/** What can be recorded. A choice from an older listing than the newest holds no longer. */
export class RecorderSources {
  private listed = new Map<string, SourceFacts>();

  constructor(private readonly screens: Ground["screens"]) {}

  /** Those of the given kinds, or all. */
  list(kinds: readonly unknown[]): Promise<RecorderSource[]> {
    // No known kind means both: each side is wanted if it is named or if the other isn't. With
    // ["window"], screens are left out; with [] both are read.
    const [screens, windows] = [kinds.includes("screen"), kinds.includes("window")];
    return inTime(this.read(screens || !windows, windows || !screens));
  }

  find(id: string): SourceFacts {
    const source = this.listed.get(id);
    if (!source) throw new Error(GONE);
    return source;
  }

  isListed(source: SourceFacts): boolean {
    // Looks for the same object, so equal facts from another reading don't count.
    return [...this.listed.values()].includes(source);
  }

  /** The part of the desktop that shows a source, which is in front then. */
  async partOf(id: string, source: SourceFacts): Promise<ScreenFacts> {
    if ("scale" in source) return source;
    // The window is raised before the screens are read; null bounds mean that it has gone.
    const [bounds, screens] = [await raiseWindow(this.screens, id), await this.screens.all()];
    if (!bounds) throw new Error(GONE);
    return { ...screenAround(screens, bounds), bounds: filmedPart(bounds, screens) };
  }

  private async read(withScreens: boolean, withWindows: boolean): Promise<RecorderSource[]> {
    const screens = withScreens ? await this.screens.all() : [];
    // Without readable windows the screens are still offered.
    const windows = withWindows ? await this.screens.windows().catch(() => []) : [];
    const pictureOf = async (taken: Promise<Uint8Array | null>) => {
      // A failed picture leaves the source in the list, without a thumbnail.
      const picture = await taken.catch(() => null);
      return picture && `data:image/png;base64,${Buffer.from(picture).toString("base64")}`;
    };
    const side = RECORDER_THUMBNAIL_WIDTH;
    const entries = await Promise.all([
      ...screens.map(async (screen, index) => {
        const source: RecorderSource = {
          id: `screen:${screen.id}:0`,
          kind: "screen",
          name: screens.length > 1 ? `Screen ${index + 1}` : "Entire screen",
          thumbnail: await pictureOf(this.screens.thumbnail(screen, side)),
          appIcon: null,
          bounds: { ...screen.bounds },
          scaleFactor: screen.scale,
        };
        return { source, facts: screen };
      }),
      ...windows.map(async (window) => {
        const source: RecorderSource = {
          id: `window:${window.id}:0`,
          kind: "window",
          name: window.name,
          thumbnail: window.onScreen ? await pictureOf(this.screens.windowThumbnail(window.id, side)) : null,
          appIcon: null,
          bounds: null,
          scaleFactor: 1,
        };
        return { source, facts: window };
      }),
    ]);
    // Happens last, so a reading that fails keeps the older listing valid.
    this.listed = new Map(entries.map(({ source, facts }) => [source.id, facts]));
    return entries.map(({ source }) => source);
  }
}

/**
 * Limits the wait, not the work: a reading that outlasts the deadline goes on and still replaces
 * the listing when it is done.
 */
function inTime<T>(work: Promise<T>): Promise<T> {
  let timer: NodeJS.Timeout;
  const late = new Promise<never>((_, failed) => {
    timer = setTimeout(() => failed(new Error("Listing screens took too long.")), SOURCES_DEADLINE_MS);
  });
  return Promise.race([work, late]).finally(() => clearTimeout(timer));
}
