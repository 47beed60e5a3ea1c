/*
 * Sends the stock's pictures as small copies for pages and as files for download, all of them
 * shrunk from the file that the book names. Copies of demo pictures are open to everybody; others
 * need an address with an expiry and a signature, which the signing functions here add and the
 * reading route checks by putting the same text together again. The two smaller copies stay in
 * memory, while medium ones and downloads are made for each request.
 */
import { readFile } from "node:fs/promises";
import type { ServerResponse } from "node:http";
import { STOCK_SIZES, type StockQuality, type StockRow } from "@contracts/stock";
import { z } from "zod";
import { personOf } from "../auth";
import type { Database } from "../db";
import { isSigned, signText } from "../db/secrets";
import { shrinkPicture } from "../pictures";
import { plainRoute, refuse, route } from "../server";
import { type BookPicture, demoPictures, fileOf, readBook } from "./book";
import type { PictureRow } from "./catalogue";

const DAY_SECONDS = 24 * 60 * 60;

/** Pixels of the longer side of what pages show. */
const COPIES = { micro: 240, thumbnail: 720, medium: STOCK_SIZES.medium };
type Copy = keyof typeof COPIES;
/** Small ones are asked for again and again, and fit into memory all together. */
const kept = new Map<string, Promise<Buffer>>();

/**
 * The refusal never returns, so callers can count on a picture.
 */
const picture = (id: number): BookPicture => readBook().find((each) => each.id === id) ?? noPicture();
const noPicture = () => refuse(404, "no_such_picture");

async function makeCopy(of: BookPicture, copy: Copy): Promise<Buffer> {
  return (await shrinkPicture(() => readFile(fileOf(of)), COPIES[copy])).bytes;
}

/**
 * Keeps the promise rather than the bytes, so that requests which come while a copy is being made
 * share that work.
 */
function readCopy(of: BookPicture, copy: Copy): Promise<Buffer> {
  if (copy === "medium") return makeCopy(of, copy);
  const key = `${of.name}/${copy}`;
  let making = kept.get(key);
  if (!making) {
    making = makeCopy(of, copy);
    kept.set(key, making);
    // A failure is forgotten, so the next request tries again; those who wait now still get the
    // error from the promise itself.
    making.catch(() => kept.delete(key));
  }
  return making;
}

const PREFIX = "/stock-service/pictures/";
export const copyAddress = (origin: string, id: number, copy: Copy): string =>
  `${origin}${PREFIX}${id}/${copy}.webp`;

/** The same for up to a day, so that browsers find what they have; good for one to two days. */
export async function signAddress(db: Database, address: string): Promise<string> {
  // At any hour of day 100 since 1970 this gives 102 * 86,400 = 8,812,800. With one day less, an
  // address signed just before midnight UTC would run out almost at once.
  const exp = (Math.floor(Date.now() / 1000 / DAY_SECONDS) + 2) * DAY_SECONDS;
  // Leaves "12/micro.webp", without the origin. The reading route builds the same text from its
  // path, so a change to one side has to be made on the other.
  const path = address.slice(address.indexOf(PREFIX) + PREFIX.length);
  return `${address}?exp=${exp}&signature=${await signText(db, "stock", `${exp} ${path}`)}`;
}

/** The addresses of this service's pictures among these, each with its signed form. */
export async function signAddresses(db: Database, origin: string, addresses: readonly string[]) {
  // Addresses from elsewhere are left out of the answer, not refused.
  const own = addresses.filter((address) => address.startsWith(origin + PREFIX));
  return Object.fromEntries(
    await Promise.all(own.map(async (address) => [address, await signAddress(db, address)] as const)),
  );
}

export const describePictures = (origin: string, rows: readonly PictureRow[]): StockRow[] =>
  rows.map((row) => ({
    ...row,
    migrated_micro_url: copyAddress(origin, row.id, "micro"),
    migrated_thumbnail_url: copyAddress(origin, row.id, "thumbnail"),
  }));

const readPicture = plainRoute(
  "GET /stock-service/pictures/:id/:file",
  { query: z.object({ exp: z.coerce.number().default(0), signature: z.string().default("") }) },
  async ({ wake, query: { exp, signature }, path, response }) => {
    const id = Number(path.id);
    const copy = path.file!.replace(/\.webp$/, "");
    // Looks at own keys only, so that a name every object inherits, such as "constructor", is no
    // copy. The cast further down relies on this.
    if (!Object.hasOwn(COPIES, copy)) return noPicture();
    // The expiry is in seconds, the clock in milliseconds. It is compared first, so an address
    // without one, which counts as 0, is turned down before the database is woken.
    const isSignedNow = async () =>
      exp * 1000 > Date.now() &&
      isSigned((await wake()).db, "stock", `${exp} ${path.id}/${path.file}`, signature);
    const isOpen = demoPictures().has(id) || (await isSignedNow());
    if (!isOpen) return refuse(403, "signature_required");
    // Comes before the head is written, so that an unknown picture can still be answered with a
    // 404.
    const bytes = await readCopy(picture(id), copy as Copy);
    response.writeHead(200, {
      "Content-Type": "image/webp",
      "Content-Length": bytes.length,
      "Cache-Control": "private, max-age=86400, immutable",
    });
    response.end(bytes);
  },
);

const rendition = {
  query: z.object({
    imageId: z.coerce.number(),
    quality: z.enum(["small", "medium", "large", "original"]),
  }),
};
/** For people who go on working with the picture. */
const DOWNLOAD_QUALITY = 92;

async function sendDownload(
  response: ServerResponse,
  { imageId, quality }: { imageId: number; quality: StockQuality },
  type: "image/jpeg" | "image/png",
): Promise<void> {
  const asked = picture(imageId);
  // For the original, the limit is the picture's own longer side: 3000 for one of 2000 by 3000.
  const side = quality === "original" ? Math.max(asked.width, asked.height) : STOCK_SIZES[quality];
  const { bytes } = await shrinkPicture(() => readFile(fileOf(asked)), side, {
    type,
    quality: DOWNLOAD_QUALITY,
  });
  const ending = type === "image/png" ? "png" : "jpg";
  response.writeHead(200, {
    "Content-Type": type,
    "Content-Length": bytes.length,
    "Content-Disposition": `attachment; filename="${asked.name}-${quality}.${ending}"`,
    "Cache-Control": "no-store",
  });
  response.end(bytes);
}

/** Everybody gets the demo's pictures, people with an account all of them. */
const downloadPicture = plainRoute("GET /stock-service/download", rendition, async (call) => {
  // Without the header there is no token, and the database isn't woken. It isn't for a demo
  // picture either, whatever token came along.
  const token = call.request.headers.authorization?.replace(/^Bearer /i, "");
  const isOpen =
    demoPictures().has(call.query.imageId) || (token && (await personOf(await call.wake(), token)));
  if (!isOpen) refuse(401, "unauthenticated", { message: "Sign in to download this picture." });
  await sendDownload(call.response, call.query, "image/jpeg");
});

/** Another way to the same pictures, for pages that can't reach the first one. */
const downloadAsPng = route("GET /backend/functions/v1/download-proxy-png", rendition, (call) =>
  sendDownload(call.response, call.query, "image/png"),
);

export const fileRoutes = [readPicture, downloadPicture, downloadAsPng];
