import type { EffectDefinition, EffectPreset } from "@engine/effects";
import type { EffectSubject } from "../catalogue";

/** An effect on a layer, or a shader paint by itself. */
export function ShaderPreview(props: {
  definition: EffectDefinition;
  /** The first one unless given. */
  preset?: EffectPreset;
  mode: "effect" | "fill";
  subject: EffectSubject;
  class?: string;
}) {
  return <canvas class={props.class} />;
}
