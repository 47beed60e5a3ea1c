import type { IncomingMessage, ServerResponse } from "node:http";
import type { AnswerFrom, Endpoint, PathOf, Read } from "@contracts/endpoint";
import type { ServiceStatus } from "@contracts/service";
import type { WebSocket } from "ws";
import type { ZodType } from "zod";
import type { Database } from "../db";
import type { Settings } from "./settings";

export interface Service {
  readonly settings: Settings;
  readonly db: Database;
}

/** Who signed in, and with which sign-in. */
export interface Person {
  readonly id: string;
  readonly signInId: string;
}

export interface Call<Who, Query, Body, Path = Readonly<Record<string, string>>> extends Service {
  readonly request: IncomingMessage;
  readonly response: ServerResponse;
  /** The pages' origin as this caller reaches it. */
  readonly origin: string;
  readonly person: Who;
  readonly query: Query;
  readonly body: Body;
  /** What stands in the places of the path that the route names. */
  readonly path: Path;
}

interface Checks {
  parse(value: unknown): unknown;
}

export interface Wanted<Query, Body> {
  query?: ZodType<Query>;
  /** A JSON body. Without it the route reads the request itself, if it reads any. */
  body?: ZodType<Body>;
  /** Of a JSON body, where it may be larger than others. */
  maxBytes?: number;
}

// biome-ignore lint/suspicious/noExplicitAny: each route knows what it is called with
type Answer = (call: any) => unknown;

/** How a route knows who asks. */
export interface Gate {
  /** What the request shows to prove it, or an empty text. Refuses requests that must not come in at all. */
  keyOf(request: IncomingMessage, origin: string): string;
  personOf(service: Service, key: string): Promise<Person | null>;
}

export interface Route {
  /** "POST /v1/studio/rename"; a segment ":id" stands for any text, "*rest" for all that follows. */
  readonly name: string;
  /** Whether nobody needs to be signed in. */
  readonly isOpen: boolean;
  /** Whether it answers without a database, which people without an account may not have yet. */
  readonly isPlain?: boolean;
  /** In place of the one that wants a bearer token. */
  readonly gate?: Gate;
  readonly wanted: { query?: Checks; body?: Checks; maxBytes?: number };
  readonly answer: Answer;
}

type CallOf<Who, E extends Endpoint> = Call<Who, Read<E, "query">, Read<E, "body">, PathOf<E["name"]>>;

type GivenRoute =
  [endpoint: Endpoint, answer: Answer] | [name: string, wanted: Wanted<unknown, unknown>, answer: Answer];

function makeRoute(isOpen: boolean, given: GivenRoute): Route {
  if (given.length === 3) return { name: given[0], isOpen, wanted: given[1], answer: given[2] };
  const [{ name, query, body, answer: told, maxBytes }, answer] = given;
  return {
    name,
    isOpen,
    wanted: { query, body: body === "file" ? undefined : body, maxBytes },
    async answer(call) {
      const result = await answer(call);
      // Pages trust the endpoint. Whoever breaks the promise learns of it here, from the route's own tests.
      if (import.meta.env.DEV && told && !call.response.headersSent) {
        const { error } = told.safeParse(JSON.parse(JSON.stringify(result ?? {})));
        if (error) throw new Error(`${name} answers otherwise than its endpoint says: ${error.message}`);
      }
      return result;
    },
  };
}

/**
 * For people who are signed in. What the function returns is sent as JSON, unless it has sent an answer itself. Those
 * that pages ask by an endpoint of the contracts are checked against it.
 */
export function route<E extends Endpoint>(
  endpoint: E,
  answer: (call: CallOf<Person, E>) => AnswerFrom<E>,
): Route;
export function route<Query = undefined, Body = undefined>(
  name: string,
  wanted: Wanted<Query, Body>,
  answer: (call: Call<Person, Query, Body>) => unknown,
): Route;
export function route(...given: GivenRoute): Route {
  return makeRoute(false, given);
}

/** For everybody; the address or the body must prove the right to what it gives. */
export function openRoute<E extends Endpoint & { isOpen: true }>(
  endpoint: E,
  answer: (call: CallOf<null, E>) => AnswerFrom<E>,
): Route;
export function openRoute<Query = undefined, Body = undefined>(
  name: string,
  wanted: Wanted<Query, Body>,
  answer: (call: Call<null, Query, Body>) => unknown,
): Route;
export function openRoute(...given: GivenRoute): Route {
  return makeRoute(true, given);
}

/** The same for what lies ready in files. Whoever needs the database after all wakes it. */
export const plainRoute = <Query = undefined>(
  name: string,
  wanted: Wanted<Query, undefined>,
  answer: (call: Omit<Call<null, Query, undefined>, "db"> & { wake(): Promise<Service> }) => unknown,
): Route => ({ name, isOpen: true, isPlain: true, wanted, answer });

/** A place at which pages open a socket. */
export interface SocketDoor {
  /** With named places, as in a route's name. */
  readonly path: string;
  /** The name that the socket answers with, out of those that the page offers. */
  readonly protocol: string;
  /** A longer message closes the socket. */
  readonly maxBytes: number;
  /** Nothing is read from the socket until the function is done. It closes the socket for whoever may not come in. */
  open(
    call: Service & { socket: WebSocket; request: IncomingMessage; path: Readonly<Record<string, string>> },
  ): Promise<void>;
}

/** One subject of the service: its folder's routes and tables. */
export interface Area {
  readonly name: string;
  readonly routes: readonly Route[];
  readonly sockets?: readonly SocketDoor[];
  /** What pages learn about it before anybody signs in. */
  readonly tell?: (settings: Settings) => Partial<ServiceStatus>;
  /** SQL texts in their order; one that has run anywhere is never changed. */
  readonly migrations: readonly string[];
  /** Removes what is out of date. Runs every hour, in each copy of the program. */
  readonly tidy?: (service: Service) => Promise<void>;
  /** The same for what all copies share: one of them does it for the others. */
  readonly tidyForAll?: (service: Service) => Promise<void>;
  /** The program ends, and all sockets are closed. The database is still there. */
  readonly end?: (service: Service) => Promise<void>;
}

/** An answer that says no, in the words that pages tell apart. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    readonly details: object = {},
  ) {
    super(code);
  }
}

export function refuse(status: number, code: string, details?: object): never {
  throw new Refusal(status, code, details);
}
