import type { NativeCaptureStart, RecorderArea } from "@contracts/recorder";
import { type Ground, type PageView, type Rect, type ScreenFacts, scaled } from "../../ground";
import { type CaptureAddon, type NativeCapture, placeInFilm, startNativeCapture } from "./native-capture";
import type { SourceFacts } from "./sources";
import { filmedPart, followWindow } from "./windows";

const LOOK_FOR_SCREEN_MS = 1000;
const LAST_PICTURE_MS = 250;

export interface Selection {
  /** As it was listed. */
  source: SourceFacts;
  /** The part of the desktop that is filmed; that of a window goes with it. */
  screen: ScreenFacts;
  owner: PageView;
  /** The window's name among the sources. */
  window: string | null;
}

interface Film extends Selection {
  /** Where the window is, once it has moved. */
  movedTo: Rect | null;
  stopFollowing(): void;
}

export interface FilmingHost {
  ground: Pick<Ground, "screens" | "disk">;
  /** What films for this process; null where nothing does. */
  addon(): CaptureAddon | null;
  /** The screen that a page had filmed here has gone. */
  onNativeEnded(page: PageView, token: string): void;
}

/** What a page has chosen to record, and then films: with the engine, or with what this process has for it. */
export class Filming {
  private selection: Selection | null = null;
  private film: Film | null = null;
  private native: NativeCapture | null = null;

  constructor(private readonly host: FilmingHost) {}

  select(selection: Selection): void {
    this.selection = selection;
  }

  /** The page's choice, or everybody's. */
  deselect(page?: PageView): void {
    if (!page || this.selection?.owner === page) this.selection = null;
  }

  /** For a page that asks the engine for a screen. Whoever asks uses up the choice. */
  takeScreen(page: PageView | null, isListed: (source: SourceFacts) => boolean): ScreenFacts | null {
    const { selection } = this;
    this.selection = null;
    if (selection?.owner !== page || !isListed(selection.source)) return null;
    this.begin(selection);
    return selection.screen;
  }

  startNative(page: PageView, token: string, area: RecorderArea | null): NativeCaptureStart {
    const { selection, host } = this;
    const addon = host.addon();
    // The page then asks the engine, so that the choice still holds.
    if (!addon || selection?.owner !== page) return { started: false };
    this.stopNative();
    const { bounds, scale } = selection.screen;
    const part = area ? { ...area, x: bounds.x + area.x, y: bounds.y + area.y } : bounds;
    this.native = startNativeCapture(addon, host.ground.disk, {
      owner: page,
      token,
      part: scaled(part, scale),
    });
    this.begin(selection);
    const { width, height, frameRate, address } = this.native;
    return { started: true, width, height, frameRate, address };
  }

  stopNative(page?: PageView, token?: string): void {
    const { native } = this;
    if (!native || (page && native.owner !== page) || (token && native.token !== token)) return;
    native.stop();
    this.native = null;
  }

  /** The page films no longer, though it may have chosen anew. */
  stopFollowing(page: PageView): void {
    if (this.film?.owner === page) this.film.stopFollowing();
  }

  /** Where a place on the desktop would be had the filmed window stayed as it was. */
  placeOf({ x, y }: { x: number; y: number }): { x: number; y: number } {
    const { film, native } = this;
    if (!film?.movedTo) return { x, y };
    const { movedTo } = film;
    const { bounds } = film.screen;
    // The engine's pictures only go with it.
    const shown = native ? placeInFilm(movedTo, bounds) : { x: 0, y: 0, width: movedTo.width };
    const by = shown.width / movedTo.width;
    return { x: bounds.x + shown.x + (x - movedTo.x) * by, y: bounds.y + shown.y + (y - movedTo.y) * by };
  }

  /** The engine films the whole desktop, so nobody else notices that one of its screens has gone or moved. */
  watchScreen(page: PageView): () => void {
    const { film, host } = this;
    if (film?.owner !== page || film.window) return () => {};
    const { screen } = film;
    const place = JSON.stringify(screen.bounds);
    const timer = setInterval(async () => {
      const screens = await host.ground.screens.all().catch(() => null);
      const isThere = ({ id, bounds }: ScreenFacts) => id === screen.id && JSON.stringify(bounds) === place;
      if (!screens || screens.some(isThere)) return;
      clearInterval(timer);
      this.end(page);
    }, LOOK_FOR_SCREEN_MS);
    return () => clearInterval(timer);
  }

  private begin(selection: Selection) {
    this.film?.stopFollowing();
    const film: Film = { ...selection, movedTo: null, stopFollowing: () => {} };
    this.film = film;
    if (film.window) this.follow(film, film.window);
  }

  private follow(film: Film, sourceId: string) {
    const { screens } = this.host.ground;
    const { owner, screen } = film;
    const moveNative = (part: Rect | null) => {
      if (this.native?.owner === owner) this.native.move(part);
    };
    const stop = followWindow(screens, sourceId, async (now) => {
      if (owner.gone) return film.stopFollowing();
      if (now === "closed") {
        owner.moveFilms(null);
        moveNative(null);
        // Its last picture is still on its way into the film.
        setTimeout(() => this.end(owner), LAST_PICTURE_MS);
        return;
      }
      const part = now && filmedPart(now, await screens.all());
      if (part) film.movedTo = part;
      // What lies behind a minimised window is nobody's film.
      const pixels = part && scaled(part, screen.scale);
      owner.moveFilms(pixels && { x: pixels.x, y: pixels.y });
      moveNative(pixels);
    });
    film.stopFollowing = () => {
      stop();
      film.movedTo = null;
    };
  }

  /** There is nothing left to film. */
  private end(page: PageView) {
    if (page.gone) return;
    page.endFilms();
    if (this.native?.owner !== page) return;
    const { token } = this.native;
    this.stopNative();
    this.host.onNativeEnded(page, token);
  }
}
