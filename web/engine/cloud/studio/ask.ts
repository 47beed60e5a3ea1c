import type { AnswerTo, Endpoint, Question } from "@contracts/endpoint";
import { StudioApiError, type StudioRequest, studioApiRequest } from "./studio-api";

type Whole<E extends Endpoint> = Question<E> & Pick<StudioRequest, "ownerId" | "signal">;
/** What follows the endpoint; nothing has to when the question is in its name. */
export type Asked<E extends Endpoint> = object extends Whole<E> ? [asked?: Whole<E>] : [asked: Whole<E>];

/** What an endpoint of any kind may be given. */
interface AnyQuestion extends Pick<StudioRequest, "ownerId" | "signal"> {
  query?: object;
  body?: unknown;
  path?: Record<string, string>;
}

function addressOf(place: string, { query = {}, path = {} }: AnyQuestion): string {
  const given = Object.entries(query).filter(([, value]) => value !== undefined);
  const search = new URLSearchParams(given.map(([name, value]) => [name, String(value)]));
  const whole = place.replace(/:(\w+)/g, (_, name: string) => encodeURIComponent(path[name]!));
  return given.length > 0 ? `${whole}?${search}` : whole;
}

/**
 * Asks the service, as the person who is signed in unless the endpoint is open to everybody. Every failure is a
 * `StudioApiError`. The service's own tests hold its answers against the endpoint; pages don't, and so get on with an
 * older or newer one.
 */
export async function ask<E extends Endpoint>(endpoint: E, ...[asked]: Asked<E>): Promise<AnswerTo<E>> {
  const { ownerId, signal, body, ...parts } = (asked ?? {}) as AnyQuestion;
  const [method, place] = endpoint.name.split(" ") as [string, string];
  const response = await studioApiRequest(addressOf(place, parts), {
    ...{ method, ownerId, signal, isOpen: endpoint.isOpen },
    ...(body instanceof Blob
      ? { contentType: body.type, body }
      : body !== undefined && { contentType: "application/json", body: JSON.stringify(body) }),
  });
  if (!endpoint.answer) return undefined as AnswerTo<E>;
  return response.json().catch(() => {
    if (signal?.reason?.name !== "TimeoutError") signal?.throwIfAborted();
    throw new StudioApiError("offline", "The service doesn’t answer");
  });
}
