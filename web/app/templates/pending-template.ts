const KEY = "velk:pending-template";
const VALID_MS = 30 * 60 * 1000;

/** A template that a project is to get when it opens next. */
export interface FeaturedTemplateRequest {
  projectId: string;
  /** The template's key in the catalogue. */
  slug: string;
  /** The project was made for it. */
  fresh: boolean;
  /** Milliseconds since 1970. */
  at: number;
}

/** There is one at a time: a later one takes its place. */
export function storePendingTemplate(projectId: string, slug: string, fresh: boolean, at = Date.now()): void {
  try {
    localStorage.setItem(
      KEY,
      JSON.stringify({ projectId, slug, fresh, at } satisfies FeaturedTemplateRequest),
    );
  } catch {
    // The project opens without it.
  }
}

function read(): FeaturedTemplateRequest | null {
  try {
    const { projectId, slug, fresh, at } = JSON.parse(localStorage.getItem(KEY) ?? "null") ?? {};
    const isWhole = typeof projectId === "string" && typeof slug === "string" && typeof at === "number";
    return isWhole ? { projectId, slug, fresh: fresh === true, at } : null;
  } catch {
    return null;
  }
}

/** The template that a project waits for. Whoever gets it has to place it: nobody else will hear of it. */
export function takeFeaturedTemplateRequest(
  projectId: string,
  now = Date.now(),
): FeaturedTemplateRequest | null {
  const request = read();
  const isValid = request !== null && now - request.at <= VALID_MS;
  // Another project's own tab comes for it.
  if (isValid && request.projectId !== projectId) return null;
  try {
    localStorage.removeItem(KEY);
  } catch {
    return null;
  }
  return isValid ? request : null;
}
