const LOAD_MS = 15_000;

/** Waits for an event, and no longer than this. Without `late` it goes on all the same. */
function happens(film: HTMLVideoElement, name: string, ms: number, late?: string): Promise<void> {
  return new Promise((done, fail) => {
    const timer = setTimeout(() => (late ? fail(new Error(late)) : done()), ms);
    const end = (then: () => void) => () => {
      clearTimeout(timer);
      then();
    };
    film.addEventListener(name, end(done), { once: true });
    film.addEventListener(
      "error",
      end(() => fail(new Error("video"))),
      { once: true },
    );
  });
}

/** Loads a film to look at single moments of it. Whoever opens it closes it. */
export async function openFilm(address: string): Promise<HTMLVideoElement> {
  const film = document.createElement("video");
  Object.assign(film, { muted: true, playsInline: true, preload: "auto", crossOrigin: "anonymous" });
  const loaded = happens(film, "loadeddata", LOAD_MS, "timeout");
  film.src = address;
  try {
    await loaded;
    return film;
  } catch (error) {
    closeFilm(film);
    throw error;
  }
}

export function closeFilm(film: HTMLVideoElement): void {
  film.removeAttribute("src");
  film.load();
}

/** Shows another moment, or what it has after this time. */
export async function seekFilm(film: HTMLVideoElement, seconds: number, ms: number): Promise<void> {
  const sought = happens(film, "seeked", ms);
  film.currentTime = seconds;
  await sought;
}

/** 0 where the film doesn't say it. */
export const filmSeconds = ({ duration }: HTMLVideoElement): number =>
  Number.isFinite(duration) ? duration : 0;
