import { type BackendError, readRow, readRows } from "@service/session";
import type { V1TemplateRow } from "../read/record";

/** What the person saved in the first generation, as the service keeps it. */

type Answer<T> = { data: T; error: null } | { data: null; error: BackendError };

async function unwrap<T>(asked: Promise<Answer<T>>): Promise<T> {
  const { data, error } = await asked;
  if (error) throw error;
  return data as T;
}

const TEMPLATES = "first_generation_templates";
/** More than anybody has. */
const MOST_TEMPLATES = 10_000;

export interface SavedTemplates {
  ids: string[];
  /** There may be more. */
  truncated: boolean;
  /** The curves of templates that have none of their own, by mode key. */
  bezPerMode: Readonly<Record<string, unknown>>;
}

/** The oldest first: a new one must not move the others to other places. */
export async function listV1Templates(): Promise<SavedTemplates> {
  const rows = await unwrap(
    readRows<{ id: string; created_at: string }>(TEMPLATES, ["id"], {
      oldest: ["created_at", "id"],
      limit: MOST_TEMPLATES,
    }),
  );
  const curves = await unwrap(
    readRows<{ mode: string; curve: unknown }>("first_generation_curves", ["mode", "curve"]),
  );
  return {
    ids: rows.map(({ id }) => id),
    truncated: rows.length === MOST_TEMPLATES,
    bezPerMode: Object.fromEntries(curves.map(({ mode, curve }) => [mode, curve])),
  };
}

/** Null when it is gone by now. */
export const fetchV1Template = (id: string): Promise<V1TemplateRow | null> =>
  unwrap(
    readRow<Required<V1TemplateRow>>(
      TEMPLATES,
      ["id", "name", "settings", "user_id", "created_at"],
      [{ column: "id", is: "equal", value: id }],
    ),
  );

/** The names of the folders, by their ids. */
export async function listV1Folders(): Promise<ReadonlyMap<string, string>> {
  const rows = await unwrap(
    readRows<{ id: string; name: string }>("first_generation_folders", ["id", "name"], {
      limit: MOST_TEMPLATES,
    }),
  );
  return new Map(rows.map(({ id, name }) => [id, name]));
}
