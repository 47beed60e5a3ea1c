import { type EffectDefinition, PAINT_GROUPS, SHADER_PAINTS } from "@picture/effects";
import { createMemo, For, Show } from "solid-js";
import type { EffectSubject } from "./catalogue";
import { ShaderPreview } from "./previews/shader-preview";
import { PreviewsGroup, PreviewsPanel, PreviewTile } from "./tiles";

/** A paint works on the layer's pixels or fills its shape. */
export type ShaderMode = "effect" | "fill";
const modeOf = ({ group }: EffectDefinition): ShaderMode => (group === "Image effects" ? "effect" : "fill");

const CAPTIONS: Readonly<Record<string, string>> = {
  "Image effects": "On the layer’s pixels",
  "Logo effects": "On the layer’s image",
};
const COVERS = "Over the layer’s picture";
/** Too much like an effect of its own to be offered here as well. */
const LEFT_OUT = "paper-texture";

/** All shader paints that suit a layer, each shown on it. */
export function ShaderPicker(props: {
  anchor: () => HTMLElement | undefined;
  subject: EffectSubject;
  /** The layer has a shape to fill. */
  canFill: boolean;
  /** The layer shows a picture or a film. */
  hasMedia: boolean;
  onPick: (definition: EffectDefinition, mode: ShaderMode) => void;
  onClose: () => void;
}) {
  const isOffered = (definition: EffectDefinition) =>
    definition.key !== LEFT_OUT &&
    (modeOf(definition) === "effect" ||
      (props.canFill && (definition.group !== "Logo effects" || props.hasMedia)));
  const groups = createMemo(() =>
    PAINT_GROUPS.map((group) => ({
      group,
      paints: SHADER_PAINTS.filter((paint) => paint.group === group && isOffered(paint)),
    })).filter(({ paints }) => paints.length),
  );
  const note = () => {
    if (!props.canFill) return "Fills need a shape or frame; this layer takes effects.";
    return props.hasMedia ? null : "Add an image or video to this layer for the logo effects.";
  };
  return (
    <PreviewsPanel title="Shaders" anchor={props.anchor} onClose={props.onClose}>
      <For each={groups()}>
        {({ group, paints }) => (
          <PreviewsGroup title={group} caption={CAPTIONS[group] ?? (props.hasMedia ? COVERS : undefined)}>
            <For each={paints}>
              {(paint) => (
                <PreviewTile
                  label={paint.label}
                  description={paint.description}
                  onPick={() => props.onPick(paint, modeOf(paint))}
                >
                  <ShaderPreview
                    class="size-full"
                    definition={paint}
                    mode={modeOf(paint)}
                    subject={props.subject}
                  />
                </PreviewTile>
              )}
            </For>
          </PreviewsGroup>
        )}
      </For>
      <Show when={note()}>{(text) => <p class="pt-3 text-muted-foreground">{text()}</p>}</Show>
    </PreviewsPanel>
  );
}
