/*
 * Finds pictures that look like another: an image sent in a form, or a picture named by its id.
 * Both ways give findSimilar colours and a blurhash, then describe the rows for the person who
 * asks. An image sent in also gets words, read from its colours and from what was found; a named
 * picture brings its own tags and is left out of its results.
 */
import { normalizeSearchQuery, ORVEL_LONGEST_QUERY } from "@contracts/orvel";
import * as contract from "@contracts/orvel-search";
import { describePicture } from "../../pictures";
import { refuse, route } from "../../server";
import { describeMediaFor, findMedia } from "../media/record";
import { readLook } from "../uploads/look";
import { findSimilar, termsOf } from "./similar";

const MOST_FOUND = 96;
const MAX_PICTURE_BYTES = 10 * 1024 * 1024;
/** What a form writes around its file. */
const FORM_BYTES = 64 * 1024;
const tooLarge = () => refuse(413, "too_large", { error: "Choose an image between 1 byte and 10 MB." });

/** The file in a form's field "image". */
async function readImage(request: AsyncIterable<Buffer> & { headers: { "content-type"?: string } }) {
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of request) {
    // Counts while the pieces arrive, so that too long a body is refused before all of it is held
    // in memory.
    if ((size += piece.length) > MAX_PICTURE_BYTES + FORM_BYTES) tooLarge();
    pieces.push(piece);
  }
  const headers = { "Content-Type": request.headers["content-type"] ?? "" };
  // A body that can't be read as a form becomes null and ends in the same 400 as a missing image.
  const form = await new Response(Buffer.concat(pieces), { headers }).formData().catch(() => null);
  const image = form?.get("image");
  if (!(image instanceof Blob)) return refuse(400, "image_required", { error: "Choose an image." });
  // The file is measured again by itself, as the allowance for the form would let it be up to 64
  // KB too long.
  if (image.size === 0 || image.size > MAX_PICTURE_BYTES) tooLarge();
  return Buffer.from(await image.arrayBuffer());
}

const searchByImage = route(contract.searchByImage, async ({ db, person, request, query }) => {
  const bytes = await readImage(request);
  const { colors } = await describePicture(bytes, { noVectors: true });
  if (colors.length === 0) return { query: "", terms: [], items: [] };
  const look = await readLook(bytes, colors);
  const found = await findSimilar(db, look, { mode: query.similar, limit: MOST_FOUND });
  const terms = termsOf(look, found);
  return {
    query: normalizeSearchQuery(terms.slice(0, 4).join(" ")).slice(0, ORVEL_LONGEST_QUERY),
    terms,
    items: await describeMediaFor(db, person.id, found),
  };
});

const listSimilar = route(contract.listSimilar, async ({ db, person, path, query }) => {
  const seed = await findMedia(db, person.id, path.id);
  const found = await findSimilar(db, seed, {
    tags: seed.tags,
    except: seed.id,
    mode: query.similar,
    limit: MOST_FOUND,
  });
  return { items: await describeMediaFor(db, person.id, found) };
});

export const similarRoutes = [searchByImage, listSimilar];
