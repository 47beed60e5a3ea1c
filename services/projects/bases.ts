import { z } from "zod";
import type { Queries } from "../db";
import { route } from "../server";
import { findOpen, lockForEdit, noProject, projectId, refuseEdit } from "./record";

export const deviceName = z.string().min(1).max(100);

/** Notes which version a device's copy builds on. */
export const keepBase = ({ query }: Queries, id: string, device: string, version: number) =>
  query(
    `insert into device_copies values ($1, $2, $3) on conflict (project_id, device)
     do update set version = excluded.version, told_at = excluded.told_at`,
    [id, device, version],
  );

const tellBase = route(
  "POST /v1/studio/base",
  {
    body: z.object({
      id: projectId,
      device: deviceName,
      version: z.int().min(1),
      sha256: z.string().max(200).optional(),
    }),
  },
  async ({ db, person, body }) => {
    if (!(await findOpen(db, person.id, body.id))) noProject();
    const [known] = await db.query(
      "select from project_versions where project_id = $1 and version = $2 and ($3::text is null or sha256 = $3)",
      [body.id, body.version, body.sha256 ?? null],
    );
    if (known) await keepBase(db, body.id, body.device, body.version);
    // After a restored backup the account may lack it, or have another version under its number.
    return { is_known: !!known };
  },
);

const keepVersion = route(
  "POST /v1/studio/keep-version",
  { body: z.object({ id: projectId, version: z.int().min(1) }) },
  async ({ db, person, body }) => {
    const outcome = await db.transaction(async (queries) => {
      // Their teammates may be at work on what they went back to.
      const project = await lockForEdit(queries, person.id, body.id, { besideOthers: true });
      if (typeof project === "string") return project;
      const [kept] = await queries.query(
        "update project_versions set is_kept = true where project_id = $1 and version = $2 returning version",
        [body.id, body.version],
      );
      return kept ? null : "no_such_project";
    });
    if (outcome) refuseEdit(outcome);
  },
);

export const baseRoutes = [tellBase, keepVersion];
