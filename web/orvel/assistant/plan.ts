/*
 * Describes to an assistant how to write a plan, and turns the plan that comes back into one that
 * speaks of real ids. The schema goes out with the tools; withIds takes what the assistant sent as
 * unknown values. A list that is missing or malformed counts as empty, but a reference that cannot
 * be resolved throws, with its place in the plan in the message. Names and the summary pass
 * through unchecked, so whoever takes the result still has to validate it.
 */
import { type ArgumentSchema, objectSchema } from "@ai/assistant/tools/protocol/tool";
import { isRecord } from "@contracts/values";
import { boardNameKey } from "../boards/record";
import type { References } from "./references";

/**
 * Without a description the spread adds nothing, so the schema has no description key at all.
 */
const text = (description?: string): ArgumentSchema => ({
  type: "string",
  ...(description && { description }),
});
const list = (items: ArgumentSchema, description?: string): ArgumentSchema => ({
  type: "array",
  ...(description && { description }),
  items,
});

/** A plan as assistants write it, with references for boards and saves. */
export const ORGANISE_PLAN_SCHEMA = objectSchema(
  {
    summary: text("One or two plain sentences for the member: what the plan does and the idea."),
    create: list(
      objectSchema(
        {
          name: text("Short board name, up to 72 characters, different from their other boards."),
          private: {
            type: "boolean",
            description:
              "Only the member can see it (default: public, like any new board). A member's own upload on a private board becomes private.",
          },
          items: list(text()),
        },
        ["name", "items"],
      ),
      "New boards.",
    ),
    add: list(
      objectSchema({ board: text("b…"), items: list(text()) }, ["board", "items"]),
      "Saves to add to existing boards.",
    ),
    remove: list(
      objectSchema({ board: text("b…"), items: list(text()) }, ["board", "items"]),
      "Saves to take off existing boards (a save on no other board leaves All saves; the member is asked first).",
    ),
    delete: list(
      text(),
      "Boards to delete (b…). A board is a collection: its saves stay in All saves while they are on another board; any that would be lost, the member is asked about first.",
    ),
    rename: list(objectSchema({ board: text(), name: text() }, ["board", "name"])),
    order: list(
      text(),
      "Boards in their new order, first first: b… references and names of boards this plan creates. Boards left out keep their place after these.",
    ),
  },
  ["summary"],
);

/**
 * Together with fieldsOf this lets the code below read a plan of any shape: a wrong type reads as
 * an empty list or an object without fields.
 */
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
const fieldsOf = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {});

/** The plan with ids in place of references, not yet checked any further. Throws for a reference that was never given. */
export function withIds(plan: Record<string, unknown>, references: References) {
  // The place is built up as a path, such as add[0].items[2], so that the assistant can find the
  // entry that was refused.
  const idsIn = (items: unknown, place: string) =>
    listOf(items).map((item, at) => references.idOf(item, `${place}[${at}]`));
  /** Entries about boards that there are. */
  const entriesOf = (name: "add" | "remove" | "rename") =>
    listOf(plan[name]).map((value, at) => {
      // An entry that is no object still fails, because its board is then undefined and idOf takes
      // only strings.
      const entry = fieldsOf(value);
      return { entry, place: `${name}[${at}]`, board: references.idOf(entry.board, `${name}[${at}].board`) };
    });
  // Adding and removing have the same shape, so both go through here.
  const movesIn = (name: "add" | "remove") =>
    entriesOf(name).map(({ entry, place, board }) => ({
      board,
      items: idsIn(entry.items, `${place}.items`),
    }));

  // Only a literal true makes a board private; anything else leaves the key out.
  const create = listOf(plan.create).map((value, at) => {
    const { name, private: isPrivate, items } = fieldsOf(value);
    return { name, ...(isPrivate === true && { private: true }), items: idsIn(items, `create[${at}].items`) };
  });
  // Names are compared by their key, so an order entry "new ONE" finds the created board "New
  // one". These boards have no id yet and stay in the order by name, which is why isCreated is
  // asked before idOf: that would throw for them.
  const created = new Set(create.map(({ name }) => boardNameKey(String(name ?? ""))));
  const isCreated = (value: unknown) => typeof value === "string" && created.has(boardNameKey(value));
  // The key is left out below when nothing is to be deleted, so its presence alone tells that the
  // plan deletes boards.
  const deleted = idsIn(plan.delete, "delete");
  return {
    summary: plan.summary,
    create,
    add: movesIn("add"),
    remove: movesIn("remove"),
    rename: entriesOf("rename").map(({ entry, board }) => ({ board, name: entry.name })),
    ...(deleted.length > 0 && { delete: deleted }),
    ...(Array.isArray(plan.order) && {
      order: plan.order.map((value, at) =>
        isCreated(value) ? value : references.idOf(value, `order[${at}]`),
      ),
    }),
  };
}
