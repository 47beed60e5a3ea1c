import type { TemplateParams } from "@engine/world/templates";

/**
 * Where the places of a template form a circle, its last one lies beside its first. One place less where both would show
 * the same picture; it comes back when there are more pictures, or fewer. "Count" stays as somebody sets it.
 */
export function followInCircle(
  params: TemplateParams,
  pictures: readonly unknown[],
  before: number,
): TemplateParams {
  if (pictures.length === before) return params;
  const { placeLeftOut, ...rest } = params;
  const count = Number(params.count) + (placeLeftOut === params.count ? 1 : 0);
  if (!Number.isInteger(count)) return params;
  const meetsItself = pictures.length > 1 && count > pictures.length && count % pictures.length === 1;
  return meetsItself ? { ...rest, count: count - 1, placeLeftOut: count - 1 } : { ...rest, count };
}
