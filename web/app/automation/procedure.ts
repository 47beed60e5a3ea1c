import type { EditorEngine } from "@canvas/run";
import { getLiveEngine } from "@canvas/run/live-engine";
import { projectOfRoute } from "@contracts/tabs";
import { waitForProjectReady } from "@document/loop";
import { currentUser, type SignedInUser } from "@service/session";
import * as z from "zod";

/** Something that the command line can ask of this page. What it throws is told there as a sentence. */
export interface Procedure {
  (input: unknown): Promise<unknown>;
  /** Its input as a JSON schema. */
  describeInput(): object;
}

/** A record as a shell writes it: one value stands for a list of one, and a number may be meant as a text. */
export const text = z.union([z.string(), z.number(), z.boolean()]).transform(String);
/** What something is called. */
export const givenName = text.transform((name) => name.trim()).refine((name) => name !== "", "it is empty");
export const listOf = <Item extends z.ZodType>(item: Item) =>
  z.union([z.array(item), item.transform((one) => [one])]) as unknown as z.ZodType<z.output<Item>[]>;

/** Checks what comes before anything is done with it. */
export function procedure<Shape extends z.ZodRawShape>(
  shape: Shape,
  run: (input: z.output<z.ZodObject<Shape>>) => unknown,
): Procedure {
  const schema = z.strictObject(shape);
  const describeInput = () => {
    const { properties = {}, required } = z.toJSONSchema(schema, {
      io: "input",
      unrepresentable: "any",
      // As it is meant, not all that is understood.
      override({ jsonSchema }) {
        const [meant] = jsonSchema.anyOf ?? [];
        if (!meant) return;
        delete jsonSchema.anyOf;
        Object.assign(jsonSchema, meant);
      },
    });
    return { properties, required };
  };
  const ask = async (input: unknown) => {
    const read = schema.safeParse(input);
    if (read.success) return run(read.data as z.output<z.ZodObject<Shape>>);
    const { path, message, code } = read.error.issues[0]!;
    const fields = Object.keys(shape);
    if (code === "unrecognized_keys")
      throw new Error(`${message}. ${fields.length ? `There are ${fields.join(", ")}` : "It takes none"}.`);
    throw new Error(`“${path.join(".")}” is missing or wrong: ${message}.`);
  };
  return Object.assign(ask, { describeInput });
}

export function getUser(): SignedInUser {
  const user = currentUser();
  if (!user) throw new Error("User not found");
  return user;
}

/** A procedure for which the service needs to know who asks. */
export function requireAuth(ask: Procedure): Procedure {
  const askSignedIn = async (input: unknown) => {
    if (!currentUser()) throw new Error("Sign in required: AI generation needs a Velk account.");
    return ask(input);
  };
  return Object.assign(askSignedIn, { describeInput: ask.describeInput });
}

/** The project that the page's address names. */
export const shownProjectId = (): string | null => projectOfRoute(location.hash.slice(1) || "/");

/** The engine of the open project, once it is there. */
export async function openEngine(): Promise<EditorEngine> {
  const projectId = shownProjectId();
  if (!projectId)
    throw new Error("No project is open. Open one with project.open, or make one with project.create.");
  await waitForProjectReady(projectId);
  const engine = getLiveEngine();
  if (engine?.world.projectId !== projectId) throw new Error("The project could not be opened.");
  return engine;
}

export const openWorld = async () => (await openEngine()).world;
