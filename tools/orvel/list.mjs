// Writes content.jsonl, the list of what Orvel shows from the start. Run it when some were added here or to the stock.
import { readFile, writeFile } from "node:fs/promises";
import { fileURLToPath } from "node:url";
import sharp from "sharp";
import { runnerImport } from "vite";
import { drawFilm, FILMS } from "./films.mjs";
import { OWNERS, PICTURES } from "./pictures.mjs";

/** At so many moments a film's colours are told. */
const MOMENTS = 6;
/** How much the first colours of a moment cover, about. */
const WEIGHTS = [0.6, 0.3, 0.1];

/** @param {string} path */
const at = (path) => fileURLToPath(new URL(path, import.meta.url));
const { encodeBlurhash } = (await runnerImport(at("../../services/orvel/media/blurhash.ts"))).module;
const { findColors } = (await runnerImport(at("../../services/pictures/colors.ts"))).module;

const stock = (await readFile(at("../pictures/pictures.jsonl"), "utf8"))
  .trim()
  .split("\n")
  .map((line) => JSON.parse(line))
  .map(({ name, title, category, tags }) => ({
    file: `pictures/pictures/${name}.webp`,
    title,
    owner: OWNERS[/** @type {keyof typeof OWNERS} */ (category)],
    tags: [...new Set([...tags, ...category.split(" & ")])],
  }));
/** @param {string} tags */
const wordsOf = (tags) => tags.split(" ").map((tag) => tag.replaceAll("_", " "));
const own = PICTURES.map(([name, title, owner, tags]) => ({
  file: `orvel/pictures/${name}.webp`,
  title,
  owner,
  tags: wordsOf(/** @type {string} */ (tags)),
}));
const films = FILMS.map((film) => {
  const [name, , , title, owner, tags] = film;
  const script = Array.from({ length: MOMENTS }, (_, moment) =>
    findColors(drawFilm(film, moment / MOMENTS, 64).data())
      .slice(0, WEIGHTS.length)
      .map((/** @type {string} */ hex, /** @type {number} */ rank) => ({
        hex,
        t: Math.round((100 * moment) / MOMENTS) / 100,
        weight: WEIGHTS[rank],
      })),
  ).flat();
  return { file: `orvel/films/${name}.webm`, title, owner, tags: wordsOf(tags), script };
});

const lines = [];
for (const entry of [...own, ...films, ...stock]) {
  const picture = sharp(at(`../${entry.file.replace("webm", "webp")}`));
  const { width, height } = await picture.metadata();
  const small = picture.resize(64, 64, { fit: "inside" }).ensureAlpha().raw();
  const { data, info } = await small.toBuffer({ resolveWithObject: true });
  const blurhash = encodeBlurhash(data, info.width, info.height);
  lines.push(JSON.stringify({ ...entry, width, height, colors: findColors(data), blurhash }));
}
await writeFile(at("content.jsonl"), `${lines.join("\n")}\n`);
console.log(`${lines.length} pictures and films`);
