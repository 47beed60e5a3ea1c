import { readAssetFile } from "@document/sources";
import { programMatchesHash } from "@document/store";
import { type EditorWorld, suspend } from "@document/world/core";
import { changedParams, currentTemplate, setTemplate } from "./settings";
import { parseTemplateHeader, type TemplateHeader, type TemplateSettings } from "./text";

// Projects of earlier versions name the settings of a template by its program alone.

/** The text of a program as it was saved. One that differs is not read any further. */
async function readProgram(world: EditorWorld, assetId: string): Promise<string> {
  const asset = world.assets.get(assetId);
  if (!asset) throw new Error(`The program ${assetId} is not in the project`);
  const text = await (await readAssetFile(asset)).text();
  if (!(await programMatchesHash(asset, text)))
    throw new Error(`The program ${assetId} does not match its saved text`);
  return text;
}

/** What programs say, by their assets, which never change. */
const known = new Map<string, TemplateHeader>();

export const noteProgram = (id: string, template: TemplateHeader): void => void known.set(id, template);

export async function readProgramTemplate(world: EditorWorld, program: string): Promise<TemplateHeader> {
  const template =
    (world.assets.has(program) && known.get(program)) ||
    parseTemplateHeader(await readProgram(world, program));
  if (!template) throw new Error(`The program ${program} says nothing of a template`);
  noteProgram(program, template);
  return template;
}

export const programOf = (world: EditorWorld, mount: number): string =>
  world.components.MountScript.scriptAssetId[mount] ?? "";

/** What the program of the template says that an entity shows. */
export const readTemplateHeader = (world: EditorWorld, mount: number): Promise<TemplateHeader> =>
  readProgramTemplate(world, programOf(world, mount));

/** The program by which a template's settings are known; null while it has none. */
const readBefore = (world: EditorWorld, mount: number): string | null =>
  currentTemplate(world, mount) && (world.components.Template.program[mount] ?? "");

/** Whether somebody gave a template a program whose settings it hasn't taken over yet. */
export const hasNewProgram = (world: EditorWorld, mount: number): boolean =>
  readBefore(world, mount) !== programOf(world, mount);

/** The settings with what makes `after` of `before`. */
function withChanges(
  settings: TemplateSettings,
  before: TemplateSettings,
  after: TemplateSettings,
): TemplateSettings {
  const params = { ...settings.params, ...changedParams(before.params, after.params) };
  const isOther = JSON.stringify(before.images) !== JSON.stringify(after.images);
  return {
    ...settings,
    params: Object.fromEntries(Object.entries(params).filter(([, value]) => value !== undefined)),
    images: isOther ? after.images : settings.images,
  };
}

function takeOver(world: EditorWorld, mount: number, program: string, after: TemplateHeader): void {
  const shown = currentTemplate(world, mount);
  const before = known.get(readBefore(world, mount) ?? "");
  const isSame = shown && before && shown.template === after.template && before.template === after.template;
  const next = isSame ? withChanges(shown, before, after) : after;
  const set = () => world.history.untrack(() => setTemplate(world, mount, next, program));
  // Reading a project changes nothing in it.
  if (shown) set();
  else suspend(world, ["storing"], set);
}

/** Takes over the settings of a new program, if it is known what that says. */
export function takeOverKnownProgram(world: EditorWorld, mount: number): void {
  const program = programOf(world, mount);
  const template = world.assets.has(program) && known.get(program);
  if (template && hasNewProgram(world, mount)) takeOver(world, mount, program, template);
}

/** Takes over the settings of a template's program, where it has a new one. */
export async function takeOverProgram(world: EditorWorld, mount: number): Promise<void> {
  const program = programOf(world, mount);
  if (!hasNewProgram(world, mount)) return;
  const [template] = await Promise.all([
    readProgramTemplate(world, program),
    readProgramTemplate(world, readBefore(world, mount) ?? "").catch(() => null),
  ]);
  // Meanwhile it may have been given another one.
  if (programOf(world, mount) === program && hasNewProgram(world, mount))
    takeOver(world, mount, program, template);
}
