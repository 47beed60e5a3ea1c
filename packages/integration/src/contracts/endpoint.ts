import type * as z from "zod/mini";
import type { ServicePath } from "./service";

type Shape = z.ZodMiniType;
type Method = "GET" | "POST" | "PUT" | "PATCH" | "DELETE";

/** What travels with a route besides its name. */
export interface Shapes {
  /** Whether nobody needs to be signed in; then nobody says who they are. */
  isOpen?: true;
  query?: Shape;
  /** Of a JSON body, or "file" for one that is sent as it is. */
  body?: Shape | "file";
  /** Of a JSON answer, as pages read it: without defaults. Later fields are optional, since services may be older. */
  answer?: Shape;
  /** Of a JSON body, where it may be larger than others. */
  maxBytes?: number;
}

/** A question of pages to the service, and its answer: they `ask(endpoint, …)`, and the service has a `route(endpoint, …)`. */
export type Endpoint<Name extends string = string, Parts extends Shapes = Shapes> = { name: Name } & Parts;

/** The name is "POST /v1/studio/rename"; a segment ":id" stands for any text. */
// @__NO_SIDE_EFFECTS__
export function endpoint<const Name extends `${Method} ${ServicePath}`, Parts extends Shapes>(
  name: Name,
  parts: Parts,
): Endpoint<Name, Parts> {
  return { name, ...parts };
}

/** What stands in the segments ":id" and its like. */
export type PathOf<Name extends string> = Record<PlacesOf<Name>, string>;
type PlacesOf<Name extends string> = Name extends `${string}/:${infer Place}/${infer Rest}`
  ? Place | PlacesOf<`/${Rest}`>
  : Name extends `${string}/:${infer Place}`
    ? Place
    : never;

/** A record before it becomes JSON: its lists may be read-only, and `Text` is what turns into a text, such as a `Date`. */
export type Unsent<T, Text = never> = T extends string
  ? string extends T
    ? T | Text
    : T
  : T extends readonly (infer Item)[]
    ? readonly Unsent<Item, Text>[]
    : T extends object
      ? { [Name in keyof T]: Unsent<T[Name], Text> }
      : T;

/** What the service reads from one part of a question. */
export type Read<E extends Endpoint, Part extends "query" | "body"> = E[Part] extends Shape
  ? z.output<E[Part]>
  : undefined;

/** What the service's function for an endpoint returns. */
export type AnswerFrom<E extends Endpoint> = E["answer"] extends Shape
  ? Unsent<z.input<E["answer"]>, Date> | Promise<Unsent<z.input<E["answer"]>, Date>>
  : void | Promise<void>;

/** A part that may be left out when nothing in it is needed. */
type Given<Name extends string, T> = object extends T ? { [_ in Name]?: T } : { [_ in Name]: T };

/** What whoever asks has to give. */
export type Question<E extends Endpoint> = (E["query"] extends Shape
  ? Given<"query", z.input<E["query"]>>
  : object) &
  (E["body"] extends Shape
    ? Given<"body", Unsent<z.input<E["body"]>>>
    : E["body"] extends "file"
      ? { body: Blob }
      : object) &
  ([PlacesOf<E["name"]>] extends [never] ? object : { path: PathOf<E["name"]> });

/** What the answer is to whoever asks. */
export type AnswerTo<E extends Endpoint> = E["answer"] extends Shape ? z.output<E["answer"]> : undefined;
