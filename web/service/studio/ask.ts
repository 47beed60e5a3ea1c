import type { AnswerTo, Endpoint, Question } from "@contracts/endpoint";
import type { ServicePath } from "@contracts/service";
import { requestOf } from "@service/session/request";
import { StudioApiError, type StudioRequest, studioApiRequest, withinPatience } from "./studio-api";

/** All but Orvel's, whose pages ask by `useOrvel().client`. */
export type StudioEndpoint = Endpoint<`${string} ${Exclude<ServicePath, `/orvel/${string}`>}`>;

type Whole<E extends Endpoint> = Question<E> & Pick<StudioRequest, "ownerId" | "signal">;
/** What follows the endpoint; nothing has to when the question is in its name. */
export type Asked<E extends Endpoint> = object extends Whole<E> ? [asked?: Whole<E>] : [asked: Whole<E>];

/** Asks for something that isn't JSON, or whose answer doesn't matter. */
export function askForResponse<E extends StudioEndpoint>(endpoint: E, question: Whole<E>): Promise<Response> {
  const { ownerId, signal } = question;
  const { address, ...request } = requestOf(endpoint, question);
  return studioApiRequest(address, { ...request, ownerId, signal, isOpen: endpoint.isOpen });
}

/**
 * Asks the service, as the person who is signed in unless the endpoint is open to everybody. Every failure is a
 * `StudioApiError`. The service's own tests hold its answers against the endpoint; pages don't, and so get on with an
 * older or newer one. What is only read comes soon or never, unless the caller brings a signal.
 */
export async function ask<E extends StudioEndpoint>(endpoint: E, ...[asked]: Asked<E>): Promise<AnswerTo<E>> {
  const isRead = endpoint.name.startsWith("GET ");
  const question = { ...asked, signal: asked?.signal ?? (isRead ? withinPatience() : undefined) } as Whole<E>;
  const response = await askForResponse(endpoint, question);
  if (!endpoint.answer) return undefined as AnswerTo<E>;
  return response.json().catch(() => {
    const { signal } = question;
    if (signal?.reason?.name !== "TimeoutError") signal?.throwIfAborted();
    throw new StudioApiError("offline", "The service doesn’t answer");
  });
}
