import { pause } from "@ground/basics";
import { notices } from "./notices";

/** Settles once there is a connection. */
export const untilOnline = (): Promise<unknown> =>
  navigator.onLine
    ? Promise.resolve()
    : new Promise((online) => addEventListener("online", online, { once: true }));

/** Without a connection, what the browser kept of a file is good enough. */
export const fetchOrKept = (address: string | URL, signal?: AbortSignal): Promise<Response> =>
  fetch(address, { signal }).catch((error) => {
    if (signal?.aborted) throw error;
    return fetch(address, { signal, cache: "force-cache" });
  });

/** What can't be loaded without a connection comes as soon as there is one. */
export async function loadOnceOnline<T>(load: () => Promise<T>): Promise<T> {
  for (;;) {
    try {
      return await load();
    } catch (error) {
      if (navigator.onLine) throw error;
      await untilOnline();
    }
  }
}

/** The service has this page with other programs than those that run here. Throws while nobody answers. */
export async function isOtherBuildThere(): Promise<boolean> {
  const answer = await fetch(location.href, { cache: "no-store", headers: { Accept: "text/html" } });
  if (!answer.ok) throw new Error(`The page answers ${answer.status}`);
  const page = await answer.text();
  const programs = document.querySelectorAll("script[type=module][src]");
  return ![...programs].every((program) => page.includes(program.getAttribute("src")!));
}

const ASK_AGAIN_MS = 5000;
async function isOtherBuildOnceThere(): Promise<boolean> {
  for (;;) {
    try {
      return await isOtherBuildThere();
    } catch {
      await pause(ASK_AGAIN_MS);
    }
  }
}

/** A service that answers may have been away a moment ago. */
const TRIES = 3;

/** Loads a part of the page. While the service is away, as when it starts anew, it comes as soon as that is back. */
export async function loadPart<T>(load: () => Promise<T>): Promise<T> {
  for (let tries = 1; ; tries++) {
    try {
      return await loadOnceOnline(load);
    } catch (error) {
      // Another build has it under another name: the person is offered that one.
      if (await isOtherBuildOnceThere()) throw error;
      if (tries < TRIES) continue;
      notices.error("Part of this page couldn’t be loaded", "Try again, or reload the page.");
      throw error;
    }
  }
}
