/*
 * Finds out which templates an export used. Mounted templates count by their place in the tree,
 * inside or around what was exported, while typography is recognised by scene names that equal a
 * name in the catalogue. Both are merged into one list of family and name.
 */
import { ancestorsOf, type EditorWorld, noneOf, queryEntities } from "@document/world/core";
import { listTemplateMounts, shownTemplate } from "@templates/programs";

export interface UsedTemplate {
  family: string;
  name: string;
}

const MOST_LISTED = 50;
/** Deeper than anybody nests; a document in a circle still ends. */
const MOST_PARENTS = 256;

/** The templates that lie in the given scenes and layers, or that they lie in. */
export async function findTemplatesInScope(
  world: EditorWorld,
  entities: readonly number[],
): Promise<{ mounts: readonly number[]; typography: readonly string[] }> {
  const { Deleted, Name, Scene } = world.components;
  // The entity itself comes first, so something that was exported counts as inside its own scope.
  const around = (eid: number) => [eid, ...ancestorsOf(world, eid).slice(0, MOST_PARENTS)];
  const isInside = (eid: number) => around(eid).some((one) => entities.includes(one));
  const above = entities.flatMap(around);
  const all = listTemplateMounts(world);
  // Adds at most one mount per entity, the first in its own line of parents, so a layer within a
  // template still names it.
  const nearest = entities.flatMap((eid) => around(eid).find((one) => all.includes(one)) ?? []);
  const { TYPE_REEL_CATALOGUE } = await import("@templates/reels/catalogue");
  // Names are compared trimmed and in lower case; a renamed scene is no longer recognised.
  const names = queryEntities(world, [Scene, noneOf(Deleted)])
    .filter((scene) => isInside(scene) || above.includes(scene))
    .map((scene) => (Name[scene] ?? "").trim().toLowerCase());
  return {
    mounts: all.filter((mount) => isInside(mount) || nearest.includes(mount)),
    typography: TYPE_REEL_CATALOGUE.map(({ name }) => name).filter((name) =>
      names.includes(name.toLowerCase()),
    ),
  };
}

/** Each template by family and name, once. */
export async function listExportTemplates(
  world: EditorWorld,
  entities: readonly number[],
): Promise<readonly UsedTemplate[]> {
  const { mounts, typography } = await findTemplatesInScope(world, entities);
  const used = [
    ...mounts.flatMap((mount) => {
      const shown = shownTemplate(world, mount);
      const name = shown?.name.trim();
      return shown && name ? { family: shown.template, name } : [];
    }),
    ...typography.map((name) => ({ family: "typography", name })),
  ];
  // Repeats are dropped before the list is cut, so they don't use up its 50 places.
  const unique = new Map(used.map((one) => [`${one.family} ${one.name}`, one]));
  return [...unique.values()].slice(0, MOST_LISTED);
}
