import type { EffectDefinition } from "../registry/definition";
import { meshGradient } from "./mesh-gradient";

export { PAINT_GROUPS } from "./paint";

/** The paints that fill shapes, in the order in which the picker offers them. */
export const SHADER_PAINTS: readonly EffectDefinition[] = [meshGradient];
