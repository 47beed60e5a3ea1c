// Writes content.jsonl, the list of what Orvel shows from the start. Run it when pictures were added here or to the stock.
import { readFile, writeFile } from "node:fs/promises";
import { fileURLToPath } from "node:url";
import sharp from "sharp";
import { runnerImport } from "vite";
import { OWNERS, PICTURES } from "./pictures.mjs";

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
const own = PICTURES.map(([name, title, owner, tags]) => ({
  file: `orvel/pictures/${name}.webp`,
  title,
  owner,
  tags: /** @type {string} */ (tags).split(" ").map((tag) => tag.replaceAll("_", " ")),
}));

const lines = [];
for (const entry of [...own, ...stock]) {
  const picture = sharp(at(`../${entry.file}`));
  const { width, height } = await picture.metadata();
  const small = picture.resize(64, 64, { fit: "inside" }).ensureAlpha().raw();
  const { data, info } = await small.toBuffer({ resolveWithObject: true });
  const blurhash = encodeBlurhash(data, info.width, info.height);
  lines.push(JSON.stringify({ ...entry, width, height, colors: findColors(data), blurhash }));
}
await writeFile(at("content.jsonl"), `${lines.join("\n")}\n`);
console.log(`${lines.length} pictures`);
