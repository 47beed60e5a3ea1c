/*
 * Shows and edits the size of the first selected layer, and for a scene also its clipping, its
 * frame rate and ready-made sizes. Width and height are read live from Computed, while typed
 * values go through writeSide. Sizes from the shape buttons and from the menu meet in resize,
 * which passes them to a handler if there is one and otherwise applies them directly. The layer
 * and the handler are settled once, when the component is set up.
 */
import { isScene } from "@canvas/edit/kinds";
import { useLiveField } from "@document/live";
import { attachComponent, detachComponent, hasComponent } from "@document/world/core";
import { beginContentScale, isTypeReel } from "@templates/reels/resize";
import {
  FrameRateSelect,
  firstOf,
  JoinedFields,
  LabelledRow,
  PanelSection,
  SwitchRow,
  useDocumentValue,
  useWorld,
} from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuGroup,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuShortcut,
  DropdownMenuTrigger,
  MenuGroupLabel,
  TooltipIconButton,
} from "@ui/kit";
import { For, type JSX, Show } from "solid-js";
import { LayerField } from "../../layers";
import {
  applyFrameSize,
  DEFAULT_FRAME_RATE,
  setSceneFrameRate,
  toggleAspectLock,
  writeSide,
} from "../operations/frame-size";
import { useGlidingSize } from "../operations/gliding-size";
import { FRAME_SIZE_PRESETS, matchesFramePreset, SCENE_SIZE_PRESETS, type SceneSize } from "../scene-sizes";

/** How large a layer or frame is; frames also get their rate, and a list of sizes. */
export function FrameSizeSection(props: {
  /**
   * Only the first entry is read and written; the others are not touched here.
   */
  selection: ReadonlySet<number>;
  /**
   * Asks for the frame rate row. It has an effect only when the layer is a scene.
   */
  sceneFrameRate?: boolean;
  /**
   * Leaves out the clip switch, which a scene has unless this is set.
   */
  hideClipContent?: boolean;
  /** Takes over the sizes that are chosen from the list and from the buttons for shapes. */
  onChoose?: (size: { width: number; height: number }) => void;
  /** More rows. */
  children?: JSX.Element;
}) {
  const world = useWorld();
  const { ClipsContent, Computed, KeepAspectRatio } = world.components;
  // Read once, and everything below is bound to it. A new first layer needs a new instance, or the
  // fields would go on editing the old one.
  const eid = firstOf(props.selection);
  const isFrame = isScene(world, eid);
  // The fields show the computed size, with 0 as the fallback, and typing does not write to
  // Computed here: the new value is seen once Computed follows.
  const width = useLiveField(Computed.width, eid, 0);
  const height = useLiveField(Computed.height, eid, 0);
  // Having the component is the whole state; no value is stored with it. ClipsContent below works
  // the same way, so its switch just attaches or detaches it.
  const isLocked = useDocumentValue(() => hasComponent(world, eid, KeepAspectRatio));
  const clips = useDocumentValue(() => hasComponent(world, eid, ClipsContent));
  // A type reel brings its own handler, and onChoose is then ignored. The hook may stand in a
  // condition because a Solid component body runs once. Typed widths and heights do not pass
  // through here.
  const choose = isTypeReel(world, eid) ? useGlidingSize(world, eid, beginContentScale) : props.onChoose;
  // With a handler, applyFrameSize is not called at all, so the handler has to do the resizing
  // itself.
  const resize = (size: SceneSize | (typeof FRAME_SIZE_PRESETS)[number]) =>
    choose ? choose(size) : applyFrameSize(world, eid, size);

  // For a scene the title is itself the menu of sizes; other layers get the plain word and no
  // shape buttons.
  return (
    <PanelSection
      title={isFrame ? <SizeMenu onChoose={resize} /> : "Layout"}
      actions={
        <>
          <Show when={isFrame}>
            <div class="flex">
              <For each={FRAME_SIZE_PRESETS}>
                {(preset) => (
                  <TooltipIconButton
                    icon={preset.icon}
                    label={preset.value}
                    variant={matchesFramePreset(preset, width(), height()) ? "on" : undefined}
                    onClick={() => resize(preset)}
                  />
                )}
              </For>
            </div>
          </Show>
          <TooltipIconButton
            icon={isLocked() ? "lock-closed" : "lock-open"}
            label={isLocked() ? "Unlock aspect ratio" : "Lock aspect ratio"}
            variant={isLocked() ? "on" : undefined}
            onClick={() => toggleAspectLock(world, eid)}
          />
        </>
      }
    >
      <LabelledRow label="Size">
        <JoinedFields>
          <LayerField
            aria-label="Width"
            icon="prop-width"
            step={1}
            value={width()}
            onNumber={(value) => writeSide(world, eid, "width", value)}
            layer={eid}
            channel="width"
          />
          <LayerField
            aria-label="Height"
            icon="prop-height"
            step={1}
            value={height()}
            onNumber={(value) => writeSide(world, eid, "height", value)}
            layer={eid}
            channel="height"
          />
        </JoinedFields>
      </LabelledRow>
      <Show when={isFrame && props.sceneFrameRate}>
        <FrameRateRow sceneEid={eid} />
      </Show>
      <Show when={isFrame && !props.hideClipContent}>
        <SwitchRow
          label="Clip content"
          checked={clips()}
          onChange={(on) => (on ? attachComponent : detachComponent)(world, eid, ClipsContent)}
        />
      </Show>
      {props.children}
    </PanelSection>
  );
}

export function FrameRateRow(props: { sceneEid: number }) {
  const world = useWorld();
  // The scene is passed as a function, so the row follows a change of sceneEid without being built
  // anew, unlike the section above.
  const stored = useLiveField(world.components.SceneFps, () => props.sceneEid, DEFAULT_FRAME_RATE);
  // A stored rate of 0 or less would be no usable rate, so the default is shown in its place; 24
  // stays 24. Nothing is written until a rate is committed.
  const rate = () => (stored() > 0 ? stored() : DEFAULT_FRAME_RATE);
  return (
    <LabelledRow label="Frame rate" class="items-start" labelClass="leading-7">
      <FrameRateSelect value={rate()} onCommit={(value) => setSceneFrameRate(world, props.sceneEid, value)} />
    </LabelledRow>
  );
}

/**
 * Only reports the chosen entry with its width and height; what happens to the scene is up to the
 * caller.
 */
function SizeMenu(props: { onChoose: (size: SceneSize) => void }) {
  // A divider stands above each group but the first, so three groups have two dividers.
  return (
    <DropdownMenu placement="left-start">
      <DropdownMenuTrigger class="group flex items-center rounded-sm font-semibold">
        Layout
        <Icon name="chevron-down" class="text-muted-foreground group-hover:text-foreground" />
      </DropdownMenuTrigger>
      <DropdownMenuContent class="w-60">
        <For each={SCENE_SIZE_PRESETS}>
          {(group, at) => (
            <>
              <Show when={at() > 0}>
                <DropdownMenuSeparator />
              </Show>
              <DropdownMenuGroup>
                <MenuGroupLabel>{group.label}</MenuGroupLabel>
                <For each={group.items}>
                  {(item) => (
                    <DropdownMenuItem onSelect={() => props.onChoose(item)}>
                      {item.label}
                      <DropdownMenuShortcut class="tracking-normal">
                        {item.width}x{item.height}
                      </DropdownMenuShortcut>
                    </DropdownMenuItem>
                  )}
                </For>
              </DropdownMenuGroup>
            </>
          )}
        </For>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
