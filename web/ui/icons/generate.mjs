// Gathers the drawings of svg/ into shapes.ts, so that showing an icon costs no request.
// Run after adding or changing a drawing: node web/ui/icons/generate.mjs
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { pathToFileURL } from "node:url";

const folder = new URL("./svg/", import.meta.url);
/** @type {Record<string, { source: string, usedFor: string }>} */
const index = JSON.parse(readFileSync(new URL("./index.json", import.meta.url), "utf8"));
const COMMON =
  'fill="none" stroke="currentColor" stroke-width="1.5" stroke-linecap="round" stroke-linejoin="round"';

const rows = readdirSync(folder)
  .filter((file) => file.endsWith(".svg"))
  .sort()
  .map((file) => {
    const name = file.slice(0, -4);
    if (!index[name]) throw new Error(`index.json doesn't say where ${name} comes from and what it is for`);
    const text = readFileSync(new URL(file, folder), "utf8").replace(/\s*\n\s*/g, "");
    const [, attributes, shapes] = /^<svg([^>]*)>(.*)<\/svg>$/.exec(text) ?? [];
    if (!shapes) throw new Error(`${file} is not a plain SVG drawing`);
    const viewBox = /viewBox="([^"]+)"/.exec(attributes)?.[1];
    const paint = attributes.replace(/\s(xmlns|width|height|viewBox)="[^"]*"/g, "").trim();
    // `Icon` carries the common strokes; a drawing with other paint states its own.
    const body = paint === COMMON ? shapes : `<g stroke="none" ${paint}>${shapes}</g>`;
    const frame = viewBox === "0 0 24 24" ? "" : `${viewBox}|`;
    return `  ${JSON.stringify(name)}:\n    ${JSON.stringify(frame + body).replace(/\\"/g, "'")},`;
  });

export const shapesFile = new URL("./shapes.ts", import.meta.url);
export const shapesText = `// Written by generate.mjs from the drawings in svg/. A view box other than "0 0 24 24" stands before a bar.
// biome-ignore format: one line a drawing
export const iconShapes = {
${rows.join("\n")}
};
`;

if (process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href) {
  writeFileSync(shapesFile, shapesText);
}
