/*
 * Lets a model search a stock photo library and bring a chosen photo into the project. A search
 * stores its answer in two variables of the module, then returns a numbered list with a contact
 * sheet of thumbnails. Adding looks the number or id up in those variables, so a search in the
 * same page has to come first. The photo is then downloaded, wrapped as a file and imported into
 * the world of the call, and the new media id goes back to the model.
 */
import { clamp } from "@ground/basics";
import {
  apiStockSource,
  fetchStockImageBlob,
  type StockImage,
  type StockOrientation,
  velkStockBlobForProject,
} from "@library/stock";
import { importMediaAsset } from "@picture/media/import";
import { currentUser } from "@service/session";
import { contactSheet } from "../methods/contact-sheet";
import { optionalNumberArg, quoted, taughtWords, type Words, wordArg } from "../protocol/arguments";
import { number, objectSchema, type Tool, text, toolTextResult } from "../protocol/tool";

const USUAL_COUNT = 8;
const ORIENTATIONS: Words<StockOrientation> = [
  ["landscape", "landscape"],
  ["portrait", "portrait"],
];

/**
 * The newest answer, whose numbers a model picks by, and all pictures that were ever shown to one. They belong to the
 * page: the project may be opened anew, or another one, before a picture is picked.
 */
let lastStockResults: readonly StockImage[] = [];
/**
 * Keyed by the photo's id and never emptied, so an id from an earlier search still works after the
 * numbers have moved on to a newer one.
 */
const seenStockResults = new Map<string, StockImage>();

/** The photos with the numbers by which a model picks them. */
const stockContactSheet = (images: readonly StockImage[]) =>
  contactSheet(
    images.map(({ thumbUrl }, at) => ({ address: thumbUrl, label: `${at + 1}` })),
    4,
  );

export const searchStockTool: Tool = {
  name: "search_stock",
  kind: "reads",
  description:
    "Search Velk Stock, the built-in photo library, when the user has no photo for something or asks for one. Describe the need in plain words (subject, mood, light, colour). Answers one numbered contact sheet; then add_stock_image with the number. Prefer the user's own media (list_media) when it fits.",
  inputSchema: objectSchema(
    {
      query: text(),
      orientation: { type: "string", enum: taughtWords(ORIENTATIONS) },
      count: number("1–12 (default 8)"),
      page: number("0 = first results, 1 = more…"),
    },
    ["query"],
  ),
  async run(_world, args) {
    if (!currentUser())
      throw new Error("Velk Stock needs the user to be signed in — use their own media or ask for a photo.");
    const query = String(args.query ?? "").trim();
    const orientation = wordArg(args.orientation, "orientation", ORIENTATIONS);
    // Fractions are rounded before the limits apply: 2.6 gives 3, 20 gives 12, 0 gives 1, and a
    // missing count gives 8.
    const count = clamp(Math.round(optionalNumberArg(args.count) ?? USUAL_COUNT), 1, 12);
    const page = clamp(Math.round(optionalNumberArg(args.page) ?? 0), 0, 1000);
    const found = await apiStockSource.getImages(page, { query, orientation });
    // The source is asked for a page without being told the count; the cut happens here.
    const images = found.images.slice(0, count);
    // Stored before the check for an empty answer, so a search that finds nothing also clears the
    // numbers of the search before it. Numbering must follow this cut list, because the text
    // lines, the sheet's labels and the later lookup all count from it.
    lastStockResults = images;
    for (const image of images) seenStockResults.set(image.id, image);
    if (!images.length) return toolTextResult("Nothing found — try other words (subject, mood, light).");
    const lines = images.map(
      ({ id, title, width, height }, at) => `${at + 1}. ${title} | ${width}×${height} | id ${id}`,
    );
    const result = toolTextResult(
      [
        `${images.length} of ${found.total} stock photos for ${quoted(query)}:`,
        ...lines,
        "Pick with add_stock_image (number or id).",
      ].join("\n"),
    );
    const sheet = await stockContactSheet(images);
    // The text can stand alone: without a sheet the model still gets titles, sizes and ids to
    // choose by.
    if (sheet) result.content.push(sheet);
    return result;
  },
};

const ADVICE =
  "don't retry; use the user's media (list_media), ask them for a photo, or design without imagery.";

export const addStockImageTool: Tool = {
  name: "add_stock_image",
  kind: "edits",
  description:
    "Bring a stock photo (a number from the last search, or its id) into the project's Media at full quality. Returns the media id for add_image or a template's images. Each one counts toward the user's daily download limit, so only add what you will use.",
  inputSchema: objectSchema({ image: { type: ["number", "string"] } }, ["image"]),
  async run(world, args, call) {
    // Numbers start at 1, so 2 reads index 1. A 0 reads index -1 and a word gives NaN; both yield
    // undefined instead of throwing, and the id lookup can still answer.
    const placed = lastStockResults[Number(args.image) - 1];
    const named = seenStockResults.get(String(args.image));
    // Ids are numbers, too: as a text it is one, unless no photo has it.
    const image = typeof args.image === "number" ? (placed ?? named) : (named ?? placed);
    if (!image) throw new Error("No such result — run search_stock first and pass a number from it");
    // Waits only after the photo is known, so a wrong number fails at once, and before the
    // download, which counts toward the user's daily limit.
    await call.whenWritable();
    const answer = await fetchStockImageBlob(image, "large", { label: "Adding to project" });
    // A failed download comes back as a value, not as an exception. It is thrown here so that the
    // advice reaches the model: "Daily limit reached" is followed by "Don't retry today" and then
    // by what to do instead.
    if ("error" in answer) {
      const isLimit = /limit/i.test(answer.error);
      throw new Error(`${answer.error}${isLimit ? ". Don't retry today" : ""} — ${ADVICE}`);
    }
    const { blob, filename, contentType } = await velkStockBlobForProject(answer);
    // Without a fixed lastModified the file would carry the present time, and two downloads of one
    // photo would differ in it.
    const file = new File([blob], filename, { type: contentType, lastModified: 0 });
    // JSON.stringify drops undefined properties; the null defaults keep width and height in the
    // answer when the import reports none.
    const {
      id,
      name,
      width = null,
      height = null,
    } = await importMediaAsset(world, file, { name: image.title });
    return toolTextResult(JSON.stringify({ media_id: id, name, width, height }));
  },
};
