/*
 * Turns an endpoint and a question into the parts of an HTTP request. Both method and path come
 * from the endpoint's name, which has the form "GET /a/:id".
 */
import type { Endpoint, Question } from "@contracts/endpoint";

/** What an endpoint of any kind may be given. */
interface AnyQuestion {
  query?: object;
  path?: Record<string, string>;
}

/** Where a question goes, with all that its address says. */
export function addressOf<E extends Endpoint>({ name }: E, question: Question<E>): string {
  const { query = {}, path = {} } = question as AnyQuestion;
  // Left in, an undefined value would travel as the text "undefined"; null does travel, as "null".
  const given = Object.entries(query).filter(([, value]) => value !== undefined);
  const search = new URLSearchParams(given.map(([key, value]) => [key, String(value)]));
  // Segments are encoded, so a value can't add a slash: "/a/:id" with "x/y" gives "/a/x%2Fy".
  const place = name
    .slice(name.indexOf("/"))
    .replace(/:(\w+)/g, (_, segment: string) => encodeURIComponent(path[segment]!));
  return given.length > 0 ? `${place}?${search}` : place;
}

interface AskedRequest {
  address: string;
  method: string;
  contentType?: string;
  body?: Blob | string;
}

/** A question as it travels. */
export function requestOf<E extends Endpoint>(endpoint: E, question: Question<E>): AskedRequest {
  const { body } = question as { body?: unknown };
  return {
    address: addressOf(endpoint, question),
    method: endpoint.name.split(" ")[0]!,
    ...(body instanceof Blob
      ? { contentType: body.type, body }
      : body !== undefined && { contentType: "application/json", body: JSON.stringify(body) }),
  };
}
