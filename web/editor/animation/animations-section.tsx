import { clipRate, setTimelinePlayhead } from "@engine/clips";
import { isAudioLayer, isTextLayer, isVectorPathLayer } from "@engine/edit/kinds";
import { useLiveQuery } from "@engine/live";
import {
  addTextAnimation,
  applyTextAnimationPreset,
  BASIC_TEXT_PRESETS,
  copiedAnimations,
  copyAllAnimations,
  getAnimationPhase,
  listLayerAnimators,
  playAnimationOnce,
  removeAllAnimations,
  replaceWithClipboardAnimations,
  sortedKeyframesOf,
  startAnimationPreview,
  stopAnimationPreview,
  TEXT_ANIMATION_PRESETS,
  type TextAnimationPreset,
} from "@engine/text-animator";
import {
  ChildOf,
  type EditorWorld,
  GeometryKind,
  noneOf,
  PaintKind,
  TextAnimatorBasis,
  TextAnimatorOrigin,
} from "@engine/world/core";
import {
  closeWithSubject,
  FloatingPanel,
  firstOf,
  PanelSection,
  useDocumentValue,
  useWorld,
} from "@ui/controls";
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
import { For, Show, untrack } from "solid-js";
import { AnimationRow, LegacyAnimationRow } from "./animation-row";
import { AnimationEditor } from "./editor/animation-editor";
import {
  animationEditorHost,
  closeAnimationPanels,
  closePresets,
  openAnimation,
  presetsPickerOpen,
  presetTarget,
  setAnimationEditorHost,
  setOpenAnimation,
  showAnimation,
  showPresets,
} from "./open-panels";
import { PANEL_WIDTH } from "./panel-width";
import type { PreviewSubject } from "./presets/preset-preview";
import { AnimationPresetsPicker } from "./presets/presets-picker";

const NONE: readonly number[] = [];

function hasSound(world: EditorWorld, layer: number): boolean {
  const { Cache, Paint } = world.components;
  return isAudioLayer(world, layer) || !!Cache.fills[layer]?.some((fill) => Paint[fill] === PaintKind.VIDEO);
}

function canBeDrawn(world: EditorWorld, layer: number): boolean {
  const { Cache, Geometry } = world.components;
  const kind = Geometry[layer];
  const hasOutline =
    isVectorPathLayer(world, layer) || kind === GeometryKind.RECT || kind === GeometryKind.ELLIPSE;
  return hasOutline && !!Cache.strokes[layer]?.length;
}

/** Panels that were open for the layer selected before go on with a like animation of this one. */
function takeOverPanels(world: EditorWorld, layer: number): void {
  const host = animationEditorHost();
  if (host === null || host === layer) return;
  const before = openAnimation();
  const phase = before === null ? null : getAnimationPhase(world, before);
  const animations = listLayerAnimators(world, layer);
  const next = animations.find((animation) => getAnimationPhase(world, animation) === phase) ?? animations[0];
  closePresets();
  setOpenAnimation(next ?? null);
  setAnimationEditorHost(next === undefined ? null : layer);
}

const centred = (preset: TextAnimationPreset) => ({
  ...preset,
  origin: preset.origin ?? TextAnimatorOrigin.CENTER,
});

/**
 * A layer that only comes in at the playhead would be gone as soon as it got its entrance: the playhead goes to where
 * it has arrived. Whether it had to.
 */
function restAfterEntrance(world: EditorWorld, layer: number, animation: number): boolean {
  const { Computed, Keyframe } = world.components;
  const { scene } = world.selection;
  const last = sortedKeyframesOf(world, animation).at(-1);
  if (scene === null || last === undefined) return false;
  const arrives = (Computed.delay[layer] ?? 0) + (Keyframe.time[last] ?? 0) / clipRate(world, layer);
  const now = Computed.localTime[scene] ?? 0;
  if (now < (Computed.start[layer] ?? 0) || now >= arrives) return false;
  setTimelinePlayhead(world, Math.ceil(arrives));
  return true;
}

/** How the selected layer comes and goes. */
export function AnimationsSection(props: { selection: ReadonlySet<number> }) {
  const world = useWorld();
  const layer = firstOf(props.selection);
  const { Deleted, TextAnimator } = world.components;
  const isText = isTextLayer(world, layer);
  const hasAudio = useDocumentValue(() => hasSound(world, layer));
  const canDraw = useDocumentValue(() => canBeDrawn(world, layer));
  const animations = useLiveQuery([TextAnimator, noneOf(Deleted), ChildOf(layer)]);
  const legacy = useDocumentValue(() => world.components.Cache.animations[layer] ?? NONE);
  untrack(() => takeOverPanels(world, layer));

  const isHost = () => animationEditorHost() === layer;
  const isPicking = () => isHost() && presetsPickerOpen();
  const edited = () => {
    const animation = openAnimation();
    return isHost() && animation !== null && animations().includes(animation) ? animation : null;
  };
  closeWithSubject(edited, openAnimation, () => {
    if (isHost() && !isPicking()) closeAnimationPanels();
  });
  const open = (animation: number) => showAnimation(layer, animation);
  const add = (preset: TextAnimationPreset) => {
    const animation = addTextAnimation(world, layer, preset, "in");
    open(animation);
    if (restAfterEntrance(world, layer, animation)) playAnimationOnce(world, layer, centred(preset), "in");
  };

  function leavePicker(): void {
    closePresets();
    if (edited() === null) closeAnimationPanels();
  }
  function preview(preset: TextAnimationPreset | null): void {
    if (!preset) {
      stopAnimationPreview();
      return;
    }
    const target = presetTarget();
    const phase = target === null ? "in" : getAnimationPhase(world, target);
    startAnimationPreview(world, layer, centred(preset), phase);
  }
  function pick(preset: TextAnimationPreset): void {
    stopAnimationPreview();
    const target = presetTarget();
    closePresets();
    if (target === null) add(preset);
    else applyTextAnimationPreset(world, target, preset);
  }
  function pasteAll(): void {
    const last = replaceWithClipboardAnimations(world, layer);
    if (last !== null) open(last);
  }

  let section!: HTMLElement;
  const anchor = () => section;
  const subject = (): PreviewSubject =>
    isText ? { kind: "text", chars: world.components.Chars[layer] } : { kind: "layer", world, layer };
  const isSound = isAudioLayer(world, layer);
  const offered = isSound
    ? TEXT_ANIMATION_PRESETS.filter(({ audioOnly }) => audioOnly)
    : BASIC_TEXT_PRESETS.filter(({ basis }) => isText || basis === TextAnimatorBasis.LAYER);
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
