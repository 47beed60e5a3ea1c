import type { EditorWorld } from "@document/world/core";
import type { TemplateParams } from "@document/world/templates";
import { FAMILIES } from "../families/index";
import { editTemplate } from "./edit";
import { currentTemplate } from "./settings";
import type { TemplateSettings } from "./text";
import { TEMPLATE_CODEGEN_VERSION } from "./version";

/** The version of stored programs since which a family has a parameter. Those not named are as old as any program. */
const PARAM_INTRODUCED_AT: Readonly<Record<string, Readonly<Record<string, number>>>> = {
  bento01: { videoLoop: 21, waves: 20, zigzagSplit: 20 },
  flicker01: { imageFit: 23 },
  globe01: { solo: 6 },
  parallax01: { density: 26 },
  pile01: {
    exit: 26,
    exitFrom: 26,
    exitLength: 26,
    hold: 26,
    ratio: 26,
    sizeVariance: 26,
    startEmpty: 26,
  },
  runway01: {
    brick: 25,
    direction: 25,
    pathShape: 25,
    reverse: 25,
    rotate: 25,
    zoom: 25,
    zoomAmount: 25,
  },
  scrapbook01: { exitOrder: 34, pinColor: 34 },
};

export interface TemplateUpdate {
  reasons: ("new-controls" | "loop")[];
  nextParams: TemplateParams;
}

/**
 * What a template that an older version stored would gain by an update: settings that its family has had since, and
 * with them perhaps another length. Null when there is nothing to gain, or no telling.
 */
export function findTemplateUpdate({ template, params, version }: TemplateSettings): TemplateUpdate | null {
  const family = FAMILIES.get(template);
  if (!family || version === undefined || version >= TEMPLATE_CODEGEN_VERSION) return null;
  const since = PARAM_INTRODUCED_AT[template] ?? {};
  const isNew = (key: string) => !(key in params) && (since[key] ?? 0) > version;
  if (!Object.keys(family.defaults).some(isNew)) return null;
  const nextParams = { ...family.defaults, ...params };
  const frames = (of: TemplateParams) => Math.round(family.loopSec(of) * 30);
  const isOtherLength = frames(nextParams) !== frames(params);
  return { reasons: isOtherLength ? ["new-controls", "loop"] : ["new-controls"], nextParams };
}

export function checkTemplateUpdate(world: EditorWorld, host: number): TemplateUpdate | null {
  const template = currentTemplate(world, host);
  return template && findTemplateUpdate(template);
}

/** Gives a template the settings that its family has had since it was stored; everything set for it stays. */
export function updateTemplate(world: EditorWorld, host: number): boolean {
  return editTemplate(world, host, "Update template", (shown) => {
    const update = findTemplateUpdate(shown);
    return update && { params: update.nextParams };
  });
}
