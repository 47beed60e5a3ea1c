import { promisify } from "node:util";
import { gzip } from "node:zlib";
import { z } from "zod";
import { isAdministrator, personOf } from "../auth";
import { type Database, hasDatabase, type Queries } from "../db";
import { plainRoute, refuse, type Service } from "../server";

/** Notes that presets change. Call it first: changes at the same moment take turns. */
export const raiseCatalogue = ({ query }: Queries) =>
  query("update template_catalogue set version = version + 1");

/** Notes that everybody sees the change. */
export const showToAll = ({ query }: Queries) =>
  query("update template_catalogue set live_version = version");

interface Document {
  version: number;
  bytes: Buffer;
}
/** The last ones that were sent, since all pages ask for the same. */
const sent = new WeakMap<Database, Partial<Record<"live" | "drafts", Document>>>();

const LIVE = "select live as entry from template_presets where live is not null order by slug";
/** The newest of each: what nobody else sees yet says so. */
const WITH_DRAFTS = `select coalesce(draft.entry, live) || jsonb_build_object('isDraft', live is null) as entry
  from template_presets left join lateral (
    select entry from template_preset_drafts where slug = template_presets.slug order by version desc limit 1
  ) as draft on true
  where coalesce(draft.entry, live) is not null order by slug`;

async function readCatalogue({ db, settings }: Service, part: "live" | "drafts"): Promise<Document> {
  const [counted] = await db.query<{ version: number; live_version: number }>(
    "select * from template_catalogue",
  );
  const version = part === "live" ? counted!.live_version : counted!.version;
  const known = sent.get(db)?.[part];
  if (known?.version === version) return known;
  const rows = await db.query<{ entry: object }>(part === "live" ? LIVE : WITH_DRAFTS);
  const presets = rows.map(({ entry }) => entry);
  const text = JSON.stringify({
    ...{ catalog: 1, version, generatedAt: new Date().toISOString() },
    ...{ presets, removed: settings.removedTemplates },
  });
  const document = { version, bytes: await promisify(gzip)(text) };
  sent.set(db, { ...sent.get(db), [part]: document });
  return document;
}

const EMPTY = { catalog: 1, version: 0, presets: [] };

/** Asked for each minute by every page that somebody looks at: mostly the answer is that nothing changed. */
export const readCatalogueRoute = plainRoute(
  "GET /template-service/catalog.json",
  { query: z.object({ drafts: z.literal("1").optional() }) },
  async ({ settings, wake, request, response, query }) => {
    // Whoever has no account may have no database, which takes seconds to make.
    if (!hasDatabase(settings)) return { ...EMPTY, removed: settings.removedTemplates };
    const service = await wake();
    if (query.drafts) {
      const token = /^Bearer (.+)$/.exec(request.headers.authorization ?? "")?.[1];
      const person = token ? await personOf(service, token) : null;
      if (!person || !(await isAdministrator(service, person.id))) refuse(403, "not_admin");
    }
    const part = query.drafts ? "drafts" : "live";
    const { version, bytes } = await readCatalogue(service, part);
    const tag = `"${[part, version, ...settings.removedTemplates].join("-")}"`;
    const headers = { ETag: tag, "Cache-Control": "private, no-cache", Vary: "Origin, Authorization" };
    if (request.headers["if-none-match"] === tag) response.writeHead(304, headers).end();
    else {
      response.writeHead(200, {
        ...headers,
        ...{ "Content-Type": "application/json", "Content-Encoding": "gzip", "Content-Length": bytes.length },
      });
      response.end(request.method === "HEAD" ? undefined : bytes);
    }
  },
);
