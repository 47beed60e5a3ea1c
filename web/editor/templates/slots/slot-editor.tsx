import { CropGestures, MediaFillView } from "@editor/media-fill";
import { formatDimensions } from "@engine/basics";
import { type AssetRecord, assetsRevision } from "@engine/media/source";
import { svgTintOf } from "@engine/render/media";
import { type SlotCrop, slotCropAspect } from "@engine/render/paint";
import { formatPercent } from "@templates/registry/controls";
import {
  lockSlotCropAspect,
  normalizeSlotEdits,
  normalizeSlotTint,
  type SlotLook,
} from "@templates/slots/edits";
import type { SlotState } from "@templates/slots/slots";
import { buildSlotTrim, leavesFrozen } from "@templates/slots/timing";
import {
  ColorField,
  JoinedFields,
  LabelledRow,
  NumberField,
  PanelSection,
  SegmentedToggle,
  SliderField,
  useWorld,
} from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  Button,
  ChoiceSelect,
  CloseButton,
  Dialog,
  DialogContent,
  DialogTitle,
  TooltipIconButton,
} from "@ui/kit";
import { createResource, createSignal, For, type JSX, onCleanup, Show } from "solid-js";
import type { EditedTemplate } from "../edited-template";
import {
  CROP_ASPECTS,
  fitMode,
  fitScale,
  positionOf,
  type Sides,
  turnCrop,
  withAspect,
  withFitMode,
  withPosition,
  withScale,
} from "./crop-values";
import { ReplaceMediaPicker } from "./images-section";
import { closeSlotAdjustFor } from "./picked-slots";
import { type SlotList, useSlotList } from "./slot-list";
import { ArtboardCopyChip, FieldHelpTip, ResetButton, SegmentButton } from "./small-controls";

/** Edits the picture or film in one slot. It stands in place of the template's settings. */
export function SlotImageEditor(props: { host: number; edited: EditedTemplate; at: number }) {
  const world = useWorld();
  const list = useSlotList(props.host, props.edited);
  const slot = () => list.slots()[props.at];
  const asset = () => {
    assetsRevision(world);
    return world.assets.get(slot()?.image ?? "");
  };
  const close = () => closeSlotAdjustFor(list.key);
  const [isLarge, setLarge] = createSignal(false);
  return (
    <Show when={slot() && asset()}>
      {(shown) => {
        const editing = createSlotEditing(props, list, shown);
        return (
          <>
            <header class="flex h-10 shrink-0 items-center border-t pr-2 pl-1 font-semibold">
              <TooltipIconButton icon="chevron-left" label="Back to the template" onClick={close} />
              <span class="min-w-0 flex-1 truncate">Adjust asset</span>
              <Show when={editing.frame()}>
                <TooltipIconButton
                  icon="expand-canvas"
                  label="Edit in a larger view"
                  onClick={() => setLarge(true)}
                />
              </Show>
            </header>
            <div class="pr-2 pl-3">
              <Picture editing={editing} height={240} />
            </div>
            <div class="flex flex-col px-3 py-2">
              <span class="truncate" title={shown().name}>
                {shown().name || "Untitled"}
              </span>
              <span class="text-muted-foreground">{editing.facts()}</span>
              <Show when={editing.shape()}>
                {(artboard) => <ArtboardCopyChip artboard={artboard()} label="Artboard" />}
              </Show>
            </div>
            <Show when={list.labels().length > 1 && list.slots().length > 1}>
              <LabelledRow label="Screen" class="px-3 pb-2">
                <SegmentedToggle
                  label="Screen"
                  items={() =>
                    list
                      .labels()
                      .slice(0, list.slots().length)
                      .map((label, value) => ({ label, value }))
                  }
                  value={() => props.at}
                  onChange={list.open}
                />
              </LabelledRow>
            </Show>
            <Controls editing={editing} />
            <ReplaceButton editing={editing} />
            <Dialog open={isLarge() && editing.frame() !== null} onOpenChange={setLarge}>
              <LargeView editing={editing} onClose={() => setLarge(false)} />
            </Dialog>
          </>
        );
      }}
    </Show>
  );
}

function createSlotEditing(
  props: { edited: EditedTemplate; at: number },
  list: SlotList,
  asset: () => AssetRecord,
) {
  const slot = () => list.slots()[props.at];
  const write = (change: Partial<SlotState>) => list.change(props.at, change);
  const look = (): SlotLook => slot().look ?? {};
  const shape = () => list.shapeOf(props.at);
  /** The crop, where the picture has a frame. */
  const frame = () => {
    const [{ crop }, given] = [slot(), shape()];
    if (given) return lockSlotCropAspect(crop, given);
    return crop && slotCropAspect(crop) !== null ? crop : null;
  };
  const sides = (): Sides => {
    const { width = 0, height = 0 } = asset();
    return (look().turns ?? 0) % 2 ? { width: height, height: width } : { width, height };
  };
  const [seek, setSeek] = createSignal({ seq: 0, at: 0 });
  return {
    asset,
    slot,
    shape,
    frame,
    sides,
    seek,
    write,
    loopSec: list.loopSec,
    replace: (image: string) => list.replace(props.at, image),
    setLook: (change: Partial<Record<keyof SlotLook, unknown>>) =>
      write({ look: normalizeSlotEdits({ ...look(), ...change }) }),
    turn() {
      const crop = frame();
      const turned = normalizeSlotEdits({ ...look(), turns: (look().turns ?? 0) + 1 });
      write({ look: turned, ...(crop ? { crop: turnCrop(crop, sides()) } : {}) });
    },
    showSecond: (at: number) => setSeek(({ seq }) => ({ seq: seq + 1, at })),
    facts() {
      const { width, height } = asset();
      const count = list.slots().length;
      return [
        count > 1 && !list.labels().length ? `Card ${props.at + 1} of ${count}` : "",
        width && height ? formatDimensions(width, height) : "",
      ]
        .filter(Boolean)
        .join(" | ");
    },
    dragStart: props.edited.beginTemplateEdit,
    dragEnd: props.edited.endTemplateEdit,
  };
}
type SlotEditing = ReturnType<typeof createSlotEditing>;

const WHOLE = { aspect: "original", scale: 1 };

function Picture(props: { editing: SlotEditing; height: number; flush?: boolean }) {
  const { asset, slot, shape, frame, seek, write, dragStart, dragEnd } = props.editing;
  const chrome = () => {
    const { cornerFrac = 0, cutout } = shape() ?? {};
    return shape() && { cornerFrac, cutout };
  };
  return (
    <CropGestures onBegin={dragStart} onEnd={dragEnd}>
      <MediaFillView
        asset={asset()}
        crop={frame() ?? WHOLE}
        editable={frame() !== null}
        height={props.height}
        flush={props.flush}
        turns={slot().look?.turns}
        look={slot().look ?? undefined}
        chrome={chrome()}
        gap={slot().look?.gap}
        tint={slot().tint?.color}
        trim={slot().trim ?? undefined}
        previewSeek={seek().seq ? seek() : undefined}
        onChange={(crop) => write({ crop })}
      />
    </CropGestures>
  );
}

function Controls(props: { editing: SlotEditing }) {
  return (
    <>
      <CropSection editing={props.editing} />
      <SlotLookSliders editing={props.editing} />
      <ColourSection editing={props.editing} />
      <Show when={props.editing.asset().type === "VIDEO" && props.editing.asset().duration}>
        {(duration) => <TrimSection editing={props.editing} filmSec={duration()} />}
      </Show>
    </>
  );
}

function CropSection(props: { editing: SlotEditing }) {
  const { slot, shape, frame, sides, write, setLook, dragStart, dragEnd } = props.editing;
  const isChanged = () => {
    const { crop } = slot();
    if (shape() || !crop) return crop !== null;
    return crop.scale !== 1 || crop.panX !== undefined || crop.panY !== undefined;
  };
  const reset = () =>
    write({ crop: shape() ? null : { ...slot().crop!, scale: 1, panX: undefined, panY: undefined } });
  const field = { autoSelect: true, limitEvents: true, skipEmpty: true, sliderEnabled: true } as const;
  return (
    <PanelSection
      title="Crop"
      actions={<ResetButton label="Reset crop" disabled={!isChanged()} onReset={reset} />}
    >
      <Show when={!shape()}>
        <LabelledRow label="Aspect">
          <ChoiceSelect
            label="Aspect"
            choices={CROP_ASPECTS}
            value={slot().crop?.aspect ?? "original"}
            onChange={(aspect) => write({ crop: withAspect(slot().crop, aspect) })}
          />
        </LabelledRow>
        <Show when={slot().crop?.aspect === "custom" && slot().crop}>
          {(crop) => (
            <LabelledRow label="Ratio">
              <JoinedFields>
                <For each={["cropW", "cropH"] as const}>
                  {(side) => (
                    <NumberField
                      {...field}
                      aria-label={side === "cropW" ? "Ratio width" : "Ratio height"}
                      icon={<Icon name={side === "cropW" ? "prop-width" : "prop-height"} />}
                      min={1}
                      step={1}
                      value={crop()[side] ?? 1}
                      onNumber={(value) =>
                        write({ crop: { ...crop(), [side]: Math.max(1, Math.round(value)) } })
                      }
                    />
                  )}
                </For>
              </JoinedFields>
            </LabelledRow>
          )}
        </Show>
      </Show>
      <Show when={frame()}>
        {(crop) => (
          <>
            <SlotFitFillToggle editing={props.editing} crop={crop()} />
            <LabelledRow label="Scale">
              <NumberField
                {...field}
                aria-label="Scale"
                icon={<Icon name="scale-size" />}
                unit="%"
                step={1}
                typedStep={0.1}
                value={Math.round(crop().scale * 1000) / 10}
                onNumber={(value) => write({ crop: withScale(crop(), sides(), value / 100) })}
              />
            </LabelledRow>
            <LabelledRow label="Position">
              <JoinedFields>
                <For each={["x", "y"] as const}>
                  {(axis) => (
                    <NumberField
                      {...field}
                      aria-label={`Position ${axis.toUpperCase()}`}
                      icon={<Icon name={axis === "x" ? "prop-x-position" : "prop-y-position"} />}
                      step={1}
                      value={Math.round(positionOf(crop(), sides(), shape())[axis])}
                      onNumber={(value) =>
                        write({ crop: withPosition(crop(), sides(), { [axis]: value }, shape()) })
                      }
                    />
                  )}
                </For>
              </JoinedFields>
            </LabelledRow>
            <ColorField
              label="Background"
              value={slot().look?.gap ?? (shape() ? "#000000" : "#ffffff")}
              name={slot().look?.gap || shape() ? undefined : "None"}
              onChange={(gap) => setLook({ gap })}
              onDragStart={dragStart}
              onDragEnd={dragEnd}
            />
          </>
        )}
      </Show>
      <SlotRotateFlipButtons editing={props.editing} />
    </PanelSection>
  );
}

/** Whether a picture fills its frame or shows whole in it. */
function SlotFitFillToggle(props: { editing: SlotEditing; crop: SlotCrop }) {
  const { sides, write } = props.editing;
  return (
    <LabelledRow label="Frame">
      <SegmentedToggle
        label="Frame"
        items={() => [
          {
            value: "fit" as const,
            label: "Fit",
            disabled: Math.abs(fitScale(props.crop, sides()) - 1) <= 0.01,
          },
          { value: "fill" as const, label: "Fill" },
        ]}
        value={() => fitMode(props.crop, sides())}
        onChange={(mode) => write({ crop: withFitMode(props.crop, mode, sides()) })}
      />
    </LabelledRow>
  );
}

function SlotRotateFlipButtons(props: { editing: SlotEditing }) {
  const { slot, setLook, turn } = props.editing;
  return (
    <LabelledRow label="Turn">
      <JoinedFields>
        <SegmentButton icon="rotate-90" label="Rotate" onClick={turn} />
        <SegmentButton
          icon="flip-horizontal"
          label="Flip horizontal"
          pressed={slot().look?.flipH === true}
          onClick={() => setLook({ flipH: !slot().look?.flipH })}
        />
        <SegmentButton
          icon="flip-vertical"
          label="Flip vertical"
          pressed={slot().look?.flipV === true}
          onClick={() => setLook({ flipV: !slot().look?.flipV })}
        />
      </JoinedFields>
    </LabelledRow>
  );
}

const LOOKS = [
  { key: "opacity", label: "Opacity", most: 100, neutral: 100 },
  { key: "saturation", label: "Saturation", most: 200, neutral: 100 },
  { key: "grain", label: "Grain", most: 100, neutral: 0 },
] as const;

function SlotLookSliders(props: { editing: SlotEditing }) {
  const { slot, setLook, dragStart, dragEnd } = props.editing;
  return (
    <PanelSection
      title="Look"
      actions={
        <ResetButton
          label="Reset look"
          disabled={LOOKS.every(({ key }) => slot().look?.[key] === undefined)}
          onReset={() => setLook({ opacity: undefined, saturation: undefined, grain: undefined })}
        />
      }
    >
      <For each={LOOKS}>
        {({ key, label, most, neutral }) => (
          <LabelledRow label={label}>
            <SliderField
              label={label}
              value={Math.round((slot().look?.[key] ?? neutral / 100) * 100)}
              max={most}
              format={formatPercent}
              resetTo={neutral}
              onChange={(value) => setLook({ [key]: value / 100 })}
              onDragStart={dragStart}
              onDragEnd={dragEnd}
            />
          </LabelledRow>
        )}
      </For>
    </PanelSection>
  );
}

/** Drawings in one colour can have another. */
function ColourSection(props: { editing: SlotEditing }) {
  const world = useWorld();
  const { asset, slot, write, dragStart, dragEnd } = props.editing;
  const [drawn] = createResource(
    () => ({ asset: asset(), revision: assetsRevision(world) }),
    (source) => svgTintOf(source.asset),
    // Without one, the whole editor would wait for it.
    { initialValue: null },
  );
  return (
    <Show when={drawn.latest?.tintable && drawn.latest}>
      {(tint) => (
        <PanelSection
          title="Colour"
          actions={
            <ResetButton label="Reset colour" disabled={!slot().tint} onReset={() => write({ tint: null })} />
          }
        >
          <ColorField
            label="Fill"
            value={slot().tint?.color ?? tint().color}
            onChange={(color) => write({ tint: normalizeSlotTint({ color }) })}
            onDragStart={dragStart}
            onDragEnd={dragEnd}
          />
        </PanelSection>
      )}
    </Show>
  );
}

/** The last picture of a film lies just before its end. */
const LAST_PICTURE_S = 0.033;
const toTenths = (seconds: number) => Math.round(seconds * 10) / 10;

function TrimSection(props: { editing: SlotEditing; filmSec: number }) {
  const { slot, write, loopSec, showSecond } = props.editing;
  const trim = () => slot().trim ?? {};
  const set = (change: { in?: number; out?: number; startAt?: number }) => {
    const { in: from = 0, out = props.filmSec, startAt = 0 } = { ...trim(), ...change };
    const next = buildSlotTrim(from, out, startAt, props.filmSec, loopSec());
    write({ trim: next });
    const first = next?.in ?? 0;
    showSecond(
      change.out === undefined ? first : Math.max(first, (next?.out ?? props.filmSec) - LAST_PICTURE_S),
    );
  };
  const field = (name: "in" | "out" | "startAt", label: string, value: number, icon?: JSX.Element) => (
    <NumberField
      aria-label={label}
      icon={icon}
      unit="s"
      min={0}
      step={0.1}
      value={toTenths(value)}
      autoSelect
      limitEvents
      skipEmpty
      sliderEnabled
      onNumber={(next) => set({ [name]: next })}
    />
  );
  return (
    <PanelSection
      title="Trim"
      actions={
        <ResetButton label="Reset trim" disabled={!slot().trim} onReset={() => write({ trim: null })} />
      }
    >
      <Show
        when={!trim().segments}
        fallback={
          <p class="text-muted-foreground">
            This clip is cut into {trim().segments?.length} parts. Reset the trim to loop one part of it.
          </p>
        }
      >
        <LabelledRow
          label={
            <span class="flex items-center gap-1">
              Loop
              <FieldHelpTip text="Which part of the clip loops. In and Out are seconds of the clip; the full range means the whole clip plays. Drag In / Out to scrub." />
            </span>
          }
        >
          <JoinedFields>
            {field("in", "In", trim().in ?? 0, "In")}
            {field("out", "Out", trim().out ?? props.filmSec, "Out")}
          </JoinedFields>
        </LabelledRow>
        <LabelledRow
          label={
            <span class="flex items-center gap-1">
              Start at
              <FieldHelpTip
                text={`Holds a still, then plays from this second of the animation. 0 = plays right away. The animation is ${loopSec().toFixed(1)}s.`}
              />
            </span>
          }
        >
          {field("startAt", "Start at", trim().startAt ?? 0)}
        </LabelledRow>
        <Show when={leavesFrozen(slot().trim, loopSec())}>
          <p class="text-warning">
            Start ({trim().startAt?.toFixed(1)}s) reaches the animation’s end ({loopSec().toFixed(1)}s): the
            clip stays frozen. Lower it to play.
          </p>
        </Show>
      </Show>
    </PanelSection>
  );
}

function ReplaceButton(props: { editing: SlotEditing }) {
  const [isOpen, setOpen] = createSignal(false);
  let button!: HTMLButtonElement;
  return (
    <div class="border-t py-3 pr-2 pl-3">
      <Button
        ref={button}
        variant="secondary"
        class="w-full"
        aria-haspopup="dialog"
        aria-expanded={isOpen()}
        onClick={() => setOpen((is) => !is)}
      >
        Replace
      </Button>
      <ReplaceMediaPicker
        anchor={() => button}
        open={isOpen()}
        image={props.editing.slot().image}
        onClose={() => setOpen(false)}
        onPick={props.editing.replace}
      />
    </div>
  );
}

const ARROWS: Record<string, { x?: number; y?: number } | undefined> = {
  ArrowLeft: { x: -1 },
  ArrowRight: { x: 1 },
  ArrowUp: { y: -1 },
  ArrowDown: { y: 1 },
};
/** How much of the window the large view takes. */
const SHARE = 0.92;
const PLAYER_PX = 64;

/** The same picture as large as the window allows, with its settings beside it. */
function LargeView(props: { editing: SlotEditing; onClose: () => void }) {
  const { asset, shape, frame, sides, write } = props.editing;
  const [room, setRoom] = createSignal(window.innerHeight);
  const follow = () => setRoom(window.innerHeight);
  window.addEventListener("resize", follow);
  onCleanup(() => window.removeEventListener("resize", follow));
  const height = () => Math.round(room() * SHARE);
  const nudge = (event: KeyboardEvent) => {
    const step = ARROWS[event.key];
    const crop = frame();
    const isTyping = (event.target as Element).closest("input, textarea, [contenteditable], [role=listbox]");
    if (!step || !crop || isTyping) return;
    event.preventDefault();
    event.stopPropagation();
    const { x, y } = positionOf(crop, sides(), shape());
    const by = event.shiftKey ? 10 : 1;
    const next = { x: Math.round(x) + by * (step.x ?? 0), y: Math.round(y) + by * (step.y ?? 0) };
    write({ crop: withPosition(crop, sides(), next, shape()) });
  };
  return (
    <DialogContent
      class="w-[92vw] max-w-none flex-row gap-0 overflow-hidden p-0"
      style={{ height: `${height()}px` }}
      showCloseButton={false}
      onKeyDown={nudge}
      onEscapeKeyDown={(event) => {
        // It was for the field or the panel that it was pressed in.
        if ((event.target as Element).closest("input, [data-slot=floating-inspector]"))
          event.preventDefault();
      }}
    >
      <div class="min-w-0 flex-1">
        <Picture
          editing={props.editing}
          flush
          height={height() - 2 - (asset().type === "VIDEO" ? PLAYER_PX : 0)}
        />
      </div>
      <div class="flex w-66 shrink-0 flex-col border-l text-xs">
        <header class="flex h-11 shrink-0 items-center pr-2 pl-3">
          <DialogTitle class="min-w-0 flex-1 truncate">{asset().name || "Untitled"}</DialogTitle>
          <CloseButton aria-label="Close the large view" onClick={() => props.onClose()} />
        </header>
        <div class="flex min-h-0 flex-1 flex-col overflow-y-auto [scrollbar-width:none]">
          <Controls editing={props.editing} />
        </div>
        <ReplaceButton editing={props.editing} />
        <Button class="mx-3 mb-3" onClick={() => props.onClose()}>
          Done
        </Button>
      </div>
    </DialogContent>
  );
}
