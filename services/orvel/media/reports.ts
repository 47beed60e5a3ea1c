/*
 * Takes reports of pictures and lets administrators act on them from their mail. A first report is
 * stored and mailed with a signed link; the link opens a page with the picture and its reports,
 * and the button there posts to the same address. The two routes behind the link are open, so the
 * key is what admits a caller, and `findReported` checks it for both before anything is shown or
 * removed.
 */
import { ORVEL_API_BASE } from "@contracts/orvel";
import { REPORT_REASONS, reportMedia } from "@contracts/orvel-media";
import { z } from "zod";
import { describePerson } from "../../auth/people";
import { notifyPeople } from "../../data";
import { isSigned, signText } from "../../db/secrets";
import { findReaders, writeTo } from "../../reports";
import { escapeHtml, openRoute, refuse, route, type Service, sendOwnPage } from "../../server";
import { readPicture } from "./files";
import { removeMedia } from "./owner";
import { findMedia, type MediaRow } from "./record";
import { readRendition } from "./renditions";

/**
 * The wider type allows looking up any stored text; one that isn't among the reasons is shown as
 * it is.
 */
const REASONS: Readonly<Record<string, string>> = REPORT_REASONS;
/**
 * One of the widths in which renditions are kept, so the copy has just this width setting and
 * isn't rounded up.
 */
const SHOWN_WIDTH = 480;

const placeOf = (id: string) => `${ORVEL_API_BASE}/reports/${id}`;

/** Sends it to the administrators, with a link by which they can look at the picture and take it away. */
const report = route(reportMedia, async (call) => {
  const { db, settings, origin, person, path, body } = call;
  const { id, title } = await findMedia(db, person.id, path.id);
  const readers = await findReaders(call);
  const isNew = await db.query(
    `insert into orvel_reports (media_id, person_id, reason, details) values ($1, $2, $3, $4)
       on conflict do nothing returning media_id`,
    [id, person.id, body.reason, body.details],
  );
  // Returns before the mail is written, so a repeated report doesn't reach the administrators
  // again.
  if (isNew.length === 0) return { ok: true, duplicate: true };
  const link = new URL(placeOf(id), settings.origins[0] ?? origin);
  // `findReported` checks the key against the same words and id; changing them in one place only
  // would make links fail.
  link.searchParams.set("key", await signText(db, "orvel report", id));
  await writeTo(readers, call, `A picture on Orvel was reported: ${body.reason}`, [
    `“${title || "Untitled"}”`,
    ...(body.details.trim() ? [body.details.trim()] : []),
    "Look at it, and take it away if it has to go:",
    link.href,
  ]);
  return { ok: true, duplicate: false };
});

const key = { query: z.object({ key: z.string().default("") }) };

/** For administrators: their mail has the key. */
async function findReported({ db }: Service, id: string, key: string) {
  // The id is checked first, so the signature is looked at only for a real uuid.
  const isOpen = z.uuid().safeParse(id).success && (await isSigned(db, "orvel report", id, key));
  if (!isOpen) return refuse(404, "no_such_report");
  const [media] = await db.query<ReportedRow>("select * from orvel_media where id = $1", [id]);
  // Null means that the key fits but the picture is gone. Callers then show a page instead of the
  // 404 for a wrong key.
  return media ?? null;
}
/**
 * The row comes without the join of owners, so the type names just the columns that are used here.
 */
type ReportedRow = Pick<MediaRow, "id" | "owner_id" | "seed" | "kind" | "title" | "width" | "height">;

const readReport = openRoute("GET /orvel/api/reports/:id", key, async (call) => {
  const { db, settings, query, path } = call;
  const media = await findReported(call, path.id!, query.key);
  if (!media) return sendOwnPage(call, "This picture is no longer there", "");
  const owner = await describePerson(db, media.owner_id);
  const reports = await db.query<{ reason: string; details: string; reported_at: Date }>(
    "select reason, details, reported_at from orvel_reports where media_id = $1 order by reported_at",
    [media.id],
  );
  const read = () => readPicture(call, media);
  // A picture that can't be read becomes null, and the page still shows the reports and the
  // button.
  const picture = await readRendition(
    settings,
    { ...media, read },
    { width: SHOWN_WIDTH, quality: 82 },
  ).catch(() => null);
  // Titles, names and details are written by people, so they are escaped. The picture is embedded
  // and needs no request of its own. The form has no action, so it posts to the page's own
  // address, key included.
  const shown = [
    picture
      ? `<img src="data:image/webp;base64,${picture.toString("base64")}" alt="">`
      : "<p>It can’t be shown.</p>",
    `<p>${escapeHtml(media.title || "Untitled")}, by ${escapeHtml(owner?.name || owner?.email || "somebody")}</p>`,
    ...reports.map(
      ({ reason, details, reported_at }) =>
        `<article><h2>${escapeHtml(REASONS[reason] ?? reason)}</h2><small>${reported_at.toUTCString()}</small><p>${escapeHtml(details)}</p></article>`,
    ),
    '<form method="post"><p>It leaves all boards, and whoever has put it on Orvel is told.</p><button>Take it away</button></form>',
  ];
  await sendOwnPage(call, "Reported picture", `<article>${shown.join("")}</article>`);
});

const takeAway = openRoute("POST /orvel/api/reports/:id", key, async (call) => {
  const media = await findReported(call, call.path.id!, call.query.key);
  // If the button is pressed twice, the second call finds no picture: nobody is told again, and
  // the same page appears.
  if (media) {
    await removeMedia(call, media.id);
    const title = `Your picture “${media.title || "Untitled"}” was reported, and taken off Orvel`;
    // Carries no link, since the page of the picture is gone by now.
    await notifyPeople(call.db, [media.owner_id], { source: "orvel", kind: "report", title });
  }
  await sendOwnPage(call, "The picture is gone", "<p>Whoever had put it on Orvel is told so.</p>");
});

export const reportRoutes = [report, readReport, takeAway];
