import * as z from "zod/mini";
import { endpoint } from "./endpoint";

/** A question in the form of a database's procedure: named values, and an answer under `data`. */
// @__NO_SIDE_EFFECTS__
export const procedure = <
  const Name extends string,
  Named extends Record<string, z.ZodMiniType>,
  Data extends z.ZodMiniType,
>(
  name: Name,
  named: Named,
  data: Data,
) => endpoint(`POST /backend/rpc/${name}`, { body: z.object(named), answer: z.object({ data }) });

/** What `callProcedure` takes. */
export interface Procedure<Named, Data> {
  name: `POST /backend/rpc/${string}`;
  body: z.ZodMiniType<unknown, Named>;
  answer: z.ZodMiniType<{ data: Data }>;
}
