import { createMemo, For } from "solid-js";
import { buildEffectCatalogue, type CatalogueItem, type EffectSubject } from "./catalogue";
import { NativeFilterPreview } from "./previews/filter-preview";
import { ShaderPreview } from "./previews/shader-preview";
import { PreviewsGroup, PreviewsPanel, PreviewTile } from "./tiles";

/** All effects, each shown on the selected layer. */
export function EffectsPicker(props: {
  anchor: () => HTMLElement | undefined;
  subject: EffectSubject;
  onPick: (item: CatalogueItem) => void;
  onClose: () => void;
}) {
  const groups = createMemo(() => buildEffectCatalogue(props.subject));
  return (
    <PreviewsPanel title="Effects" anchor={props.anchor} onClose={props.onClose}>
      <For each={groups()}>
        {({ group, items }) => (
          <PreviewsGroup title={group}>
            <For each={items}>
              {(item) => (
                <PreviewTile
                  label={(item.kind === "native" ? item : item.definition).label}
                  description={(item.kind === "native" ? item : item.definition).description}
                  onPick={() => props.onPick(item)}
                >
                  {item.kind === "native" ? (
                    <NativeFilterPreview class="size-full" type={item.type} subject={props.subject} />
                  ) : (
                    <ShaderPreview
                      class="size-full"
                      definition={item.definition}
                      mode="effect"
                      subject={props.subject}
                    />
                  )}
                </PreviewTile>
              )}
            </For>
          </PreviewsGroup>
        )}
      </For>
    </PreviewsPanel>
  );
}
