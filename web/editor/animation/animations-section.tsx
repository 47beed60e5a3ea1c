/*
 * Shows the animations of one layer as rows in a panel section, with buttons that browse presets
 * or add an animation and a context menu that copies, pastes or removes them in bulk. isPicking
 * opens the presets picker; otherwise edited opens the editor for that animation, so the two
 * panels never show together. Both are anchored to the section's own element. The layer, its kind
 * and the presets on offer are worked out once, when the component is set up, so a different first
 * layer in the selection needs a new instance.
 */
import { takesKeyframes } from "@canvas/edit/animated-value";
import { canBeDrawn, isAudioLayer, isTextLayer } from "@canvas/edit/kinds";
import {
  BASIC_TEXT_PRESETS,
  copiedAnimations,
  copyAllAnimations,
  removeAllAnimations,
  TEXT_ANIMATION_PRESETS,
} from "@document/text-animator";
import { TextAnimatorBasis } from "@document/world/core";
import { FloatingPanel, firstOf, PanelSection, useDocumentValue, useWorld } from "@ui/controls";
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuTrigger,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  TooltipIconButton,
} from "@ui/kit";
import { For, Show } from "solid-js";
import { AnimationRow, LegacyAnimationRow } from "./animation-row";
import { AnimationEditor } from "./editor/animation-editor";
import { useLayerAnimations } from "./layer-animations";
import { closeAnimationPanels, presetTarget, showPresets } from "./open-panels";
import { PANEL_WIDTH } from "./panel-width";
import type { PreviewSubject } from "./presets/preset-preview";
import { AnimationPresetsPicker } from "./presets/presets-picker";

/**
 * One shared empty list, so that a layer without cached animations gives the same reference on
 * each read instead of a fresh array.
 */
const NONE: readonly number[] = [];

/** How the selected layer comes and goes. */
export function AnimationsSection(props: { selection: ReadonlySet<number> }) {
  const world = useWorld();
  const layer = firstOf(props.selection);
  const isText = isTextLayer(world, layer);
  const hasAudio = useDocumentValue(() => takesKeyframes(world, layer, "volume"));
  const canDraw = useDocumentValue(() => canBeDrawn(world, layer));
  // These rows are drawn after the others from the Cache component. Copy all and Remove all are
  // enabled by animations() alone, whatever this list holds.
  const legacy = useDocumentValue(() => world.components.Cache.animations[layer] ?? NONE);
  const { animations, isPicking, edited, open, add, leavePicker, preview, pick, pasteAll } =
    useLayerAnimations(layer);

  // The ref below assigns this while the section renders. The panels get it through a function, so
  // the element is looked up when they need it and not before it exists.
  let section!: HTMLElement;
  const anchor = () => section;
  // A text layer is previewed with its own characters, any other by handing over the world and the
  // layer.
  const subject = (): PreviewSubject =>
    isText ? { kind: "text", chars: world.components.Chars[layer] } : { kind: "layer", world, layer };
  const isSound = isAudioLayer(world, layer);
  // A sound layer gets the audioOnly presets out of the full list. Other layers choose from the
  // basic list, where a preset with a basis other than LAYER is kept for text and dropped for the
  // rest.
  const offered = isSound
    ? TEXT_ANIMATION_PRESETS.filter(({ audioOnly }) => audioOnly)
    : BASIC_TEXT_PRESETS.filter(({ basis }) => isText || basis === TextAnimatorBasis.LAYER);
  // The Presets button closes the picker only if it was opened without a target. When it is open
  // for one animation, presetTarget() isn't null and the button turns it into the general picker
  // instead. The last Show is keyed, so moving to another animation builds a new editor and no
  // local state carries over from the previous one.
  return (
    <>
      <ContextMenu>
        <ContextMenuTrigger as="div">
          <PanelSection
            title="Animations"
            ref={(element) => {
              section = element;
            }}
            actions={
              <>
                <TooltipIconButton
                  icon="view.grid"
                  label="Presets"
                  pressed={isPicking()}
                  onClick={() =>
                    isPicking() && presetTarget() === null ? leavePicker() : showPresets(layer, null)
                  }
                />
                <DropdownMenu placement="bottom-end">
                  <DropdownMenuTrigger as={TooltipIconButton} icon="plus-add" label="Add animation" />
                  <DropdownMenuContent>
                    <For each={offered}>
                      {(preset) => (
                        <DropdownMenuItem onSelect={() => add(preset)}>{preset.label}</DropdownMenuItem>
                      )}
                    </For>
                  </DropdownMenuContent>
                </DropdownMenu>
              </>
            }
          >
            <For each={animations()}>
              {(animation) => {
                // False while the picker is open, because the editor is hidden then. A click on
                // the row whose editor shows closes it, but the same click during picking opens
                // the animation again.
                const isActive = () => edited() === animation && !isPicking();
                return (
                  <AnimationRow
                    animation={animation}
                    active={isActive()}
                    onOpen={() => (isActive() ? closeAnimationPanels() : open(animation))}
                    onOpened={open}
                  />
                );
              }}
            </For>
            <For each={legacy()}>{(animation) => <LegacyAnimationRow animation={animation} />}</For>
          </PanelSection>
        </ContextMenuTrigger>
        <ContextMenuContent>
          <ContextMenuItem disabled={!animations().length} onSelect={() => copyAllAnimations(world, layer)}>
            Copy all
          </ContextMenuItem>
          <ContextMenuItem disabled={!copiedAnimations()} onSelect={pasteAll}>
            Paste
          </ContextMenuItem>
          <ContextMenuSeparator />
          <ContextMenuItem disabled={!animations().length} onSelect={() => removeAllAnimations(world, layer)}>
            Remove all
          </ContextMenuItem>
        </ContextMenuContent>
      </ContextMenu>
      <Show when={isPicking()}>
        <AnimationPresetsPicker
          anchor={anchor}
          isText={isText}
          hasAudio={hasAudio()}
          hasPicture={!isSound}
          canDraw={canDraw()}
          phase="in"
          subject={subject()}
          title={presetTarget() === null ? undefined : "Preset"}
          onPick={pick}
          onHover={preview}
          onClose={leavePicker}
        />
      </Show>
      <Show when={!isPicking() && edited()} keyed>
        {(animation) => (
          <FloatingPanel anchorRef={anchor} width={PANEL_WIDTH}>
            <AnimationEditor
              animation={animation}
              isText={isText}
              onClose={closeAnimationPanels}
              onPresets={() => showPresets(layer, animation)}
            />
          </FloatingPanel>
        )}
      </Show>
    </>
  );
}
