import { vi } from "vitest";
import type { Session } from "./session";

// biome-ignore lint/suspicious/noExplicitAny: each route knows its own body
type Answerer = (request: { path: string; query: URLSearchParams; json: any; init: RequestInit }) => unknown;

export const answer = (status: number, json: unknown): Response =>
  new Response(JSON.stringify(json ?? {}), { status });

/**
 * A made-up service. Each route answers with a record or a whole response, or throws as a broken connection does.
 * Gives the list of what was asked.
 */
export function fakeService(routes: Record<string, Answerer>): string[] {
  const asked: string[] = [];
  vi.stubGlobal("fetch", async (address: string, init: RequestInit = {}) => {
    const { pathname, searchParams } = new URL(address, location.origin);
    const name = `${init.method ?? "GET"} ${pathname}`;
    asked.push(name);
    init.signal?.throwIfAborted();
    const json = typeof init.body === "string" && init.body ? JSON.parse(init.body) : null;
    const route = routes[name];
    if (!route) return new Response('{"error":"no_such_route"}', { status: 400 });
    const told = await route({ path: pathname, query: searchParams, json, init });
    return told instanceof Response ? told : answer(200, told);
  });
  return asked;
}

export const userOf = (id: string) => ({
  id,
  email: `${id}@example.com`,
  app_metadata: {},
  user_metadata: {},
});

/** Signs somebody in as if another tab had done it. */
export function signInHere(id: string | null, session: Partial<Session> = {}): void {
  const whole = {
    accessToken: `token of ${id}`,
    refreshToken: `refresh of ${id}`,
    expiresAt: Date.now() + 3_600_000,
    user: userOf(id ?? ""),
    ...session,
  };
  if (id) localStorage.setItem("velk.session", JSON.stringify(whole));
  else localStorage.removeItem("velk.session");
  dispatchEvent(new StorageEvent("storage", { key: "velk.session" }));
}
