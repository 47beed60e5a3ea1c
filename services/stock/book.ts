import { readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";

/** A picture that the stock brings along. */
export interface BookPicture {
  id: number;
  /** Of its file, without the ending. */
  name: string;
  title: string;
  category: string;
  shape: "portrait" | "square" | "landscape";
  width: number;
  height: number;
  tags: string[];
  colors: string[];
}

/** From this folder as from that of the built program. */
const FOLDER = new URL("../../tools/pictures/", import.meta.url);
const DEMO_PICTURES = 100;

let book: BookPicture[] | undefined;
export const readBook = (): readonly BookPicture[] =>
  (book ??= readFileSync(new URL("pictures.jsonl", FOLDER), "utf8")
    .split("\n")
    .filter(Boolean)
    .map((line) => JSON.parse(line)));

export const fileOf = ({ name }: { name: string }): string =>
  fileURLToPath(new URL(`pictures/${name}.webp`, FOLDER));

let demo: Map<number, BookPicture> | undefined;
/** Those that people see and get without an account. Their numbers are random, so this is a mixture of everything. */
export const demoPictures = (): ReadonlyMap<number, BookPicture> =>
  (demo ??= new Map(
    readBook()
      .toSorted((a, b) => a.id - b.id)
      .slice(0, DEMO_PICTURES)
      .map((picture) => [picture.id, picture]),
  ));
