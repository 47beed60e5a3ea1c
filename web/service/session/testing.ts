import { expect, vi } from "vitest";
import { commands } from "vitest/browser";
import { type Session, signUp } from "./session";

declare module "vitest/browser" {
  interface BrowserCommands {
    serviceAddress(): Promise<string>;
  }
}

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

/** Signs a new person up with the real service. `before` sees each request, and may answer it instead. */
export async function signUpWithService(
  before: (address: string, init?: RequestInit) => unknown = () => {},
): Promise<void> {
  const service = await commands.serviceAddress();
  const send = fetch;
  vi.stubGlobal("fetch", async (address: string, init?: RequestInit) => {
    const told = await before(address, init);
    return told instanceof Response ? told : send(address.replace(location.origin, service), init);
  });
  expect((await signUp(`${crypto.randomUUID()}@example.com`, "long enough", "/")).error).toBe(null);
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
