import { existsSync, readFileSync } from "node:fs";
import { resolve } from "node:path";

const ELEMENTS = "velk-host:@velk/jsx";

interface Compiler {
  transform(this: object, text: string, name: string): Promise<{ code: string } | null>;
}

/** The text of a program that was given as such or as a file; elements in angle brackets become calls. */
export async function readProgram(given: string, folder: string): Promise<string> {
  const file = resolve(folder, given);
  if (!/\.[jt]sx?$/.test(given)) return given;
  if (!existsSync(file)) throw new Error(`There is no file ${file}.`);
  const text = readFileSync(file, "utf8");
  if (!/x$/.test(given)) return text;
  const { default: solid } = await import("vite-plugin-solid");
  const compiler = solid({ solid: { generate: "universal", moduleName: ELEMENTS } }) as unknown as Compiler;
  const compiled = await compiler.transform.call({}, text, file);
  if (!compiled) throw new Error(`${file} could not be compiled.`);
  return compiled.code;
}
