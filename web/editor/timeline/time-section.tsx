import {
  clipEdgeBounds,
  clipRate,
  clipsOfAsset,
  freeFramesBefore,
  playWithinMedia,
  resolveClipOverlaps,
  setClipEnd,
  setClipSpan,
  setClipStart,
} from "@engine/clips";
import { useLiveValue } from "@engine/live";
import { type AssetRecord, updateAssetRecords } from "@engine/media/import";
import { notices } from "@engine/page";
import { refreshAssetTiming } from "@engine/render/media";
import {
  detachComponent,
  durableIdOf,
  type EditorWorld,
  hasComponent,
  PaintKind,
  parentOf,
  setComponent,
} from "@engine/world/core";
import {
  JoinedFields,
  LabelledRow,
  NumberField,
  PanelSection,
  StepperButtons,
  SwitchRow,
  useDocument,
} from "@ui/controls";
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuTrigger,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  TooltipIconButton,
  useMenuActionAfterClose,
} from "@ui/kit";
import { createSignal, type JSX, Show, untrack } from "solid-js";

type OptionalRow = "playbackRate" | "inOut";

/** Rows that were asked for, by entity and name. Until the page is loaded anew. */
const [addedRows, setAddedRows] = createSignal<ReadonlySet<string>>(new Set());

const rowKey = (world: EditorWorld, eid: number, row: OptionalRow): string =>
  `${durableIdOf(world, eid) ?? `${world.projectId}#${eid}`}:${row}`;

function setRowAdded(world: EditorWorld, eid: number, row: OptionalRow, on: boolean): void {
  const next = new Set(addedRows());
  if (on) next.add(rowKey(world, eid, row));
  else next.delete(rowKey(world, eid, row));
  setAddedRows(next);
}

// Operations. Each is one undo step that ends with the clip's neighbours in order.

function editClip(world: EditorWorld, eid: number, label: string, edit: () => void): void {
  world.history.transaction(label, () => {
    edit();
    resolveClipOverlaps(world, [eid]);
  });
}

/** The frame at which the entity begins; a film that is not trimmed begins at 0, whatever is in it. */
function startFrame(world: EditorWorld, eid: number): number {
  const { Scene, Trim, Computed } = world.components;
  const isFilm = hasComponent(world, eid, Scene) && parentOf(world, eid) === null;
  if (isFilm && !hasComponent(world, eid, Trim)) return 0;
  return Computed.start[eid] ?? 0;
}

const within = (frame: number, { min, max }: { min: number; max: number }) =>
  Math.min(Math.max(frame, min), max);

const framesOf = (world: EditorWorld, seconds: number): number =>
  Math.round(Math.max(0, seconds) * world.frameRate);

/** Puts an edge of the entity at a time, as far as a drag of the edge could. */
function setEdge(world: EditorWorld, eid: number, edge: "start" | "end", frame: number, label: string): void {
  const start = startFrame(world, eid);
  const end = world.components.Computed.end[eid] ?? start + 1;
  const to = within(frame, clipEdgeBounds(world, eid, edge, { start, end }));
  if (to === (edge === "start" ? start : end)) return;
  editClip(world, eid, label, () => {
    if (!hasComponent(world, eid, world.components.Trim)) {
      setClipSpan(world, eid, edge === "start" ? to : start, edge === "end" ? to : end);
    } else if (edge === "start") {
      setClipStart(world, eid, to);
    } else {
      setClipEnd(world, eid, to);
    }
  });
}

/** Changes the speed; the clip goes on beginning at the same frame. */
function setClipSpeed(world: EditorWorld, eid: number, rate: number): void {
  const { Computed, Delay, PlaybackRate, Trim } = world.components;
  const start = Computed.start[eid] ?? 0;
  const trimStart = hasComponent(world, eid, Trim) ? (Trim.start[eid] ?? 0) : 0;
  const parent = parentOf(world, eid);
  const origin = parent === null ? 0 : (Computed.delay[parent] ?? 0);
  editClip(world, eid, "Set speed", () => {
    setComponent(world, eid, PlaybackRate, rate);
    // Rounded as the clip's start will be: a frame beside it would leave a black one at the cut.
    setComponent(world, eid, Delay, start - origin - Math.round(trimStart / rate));
  });
}

/** The image sequence that the entity shows. */
function sequenceOf(world: EditorWorld, eid: number): AssetRecord | null {
  const { Cache, Paint, AssetId } = world.components;
  for (const fill of Cache.fills[eid] ?? []) {
    const asset = Paint[fill] === PaintKind.SEQUENCE ? world.assets.get(AssetId[fill]) : undefined;
    if (asset?.type === "SEQUENCE") return asset;
  }
  return null;
}

function setSequenceFrameRate(world: EditorWorld, eid: number, entered: number): void {
  const asset = sequenceOf(world, eid);
  const frameRate = Math.min(240, Math.max(1, Math.round(entered)));
  const before = asset?.frameRate ?? 0;
  if (!asset || frameRate === before) return;
  const duration = Math.max(1, Math.round((asset.duration ?? 0) * before)) / frameRate;
  const label = "Set frame rate";
  const change = (to: Pick<AssetRecord, "frameRate" | "duration">) => {
    void updateAssetRecords(world, [{ id: asset.id, ...to }]);
    refreshAssetTiming(world, asset.id);
  };
  world.history.transaction(label, () => {
    world.history.push({
      label,
      execute: () => change({ frameRate, duration }),
      reverse: () => change({ frameRate: asset.frameRate, duration: asset.duration }),
    });
    const clips = clipsOfAsset(world, asset.id);
    for (const clip of clips) playWithinMedia(world, clip);
    resolveClipOverlaps(world, clips);
  });
}

// The panel

const places = (value: number, count: number) => Number(value.toFixed(count));

/** Where the first selected layer sits in time, and how fast it plays. */
export function TimeSection(props: { selection: ReadonlySet<number> }) {
  const world = untrack(useDocument())!;
  const [eid] = untrack(() => props.selection);
  const { Computed, Geometry, Group, Scene, Trim } = world.components;
  const isContainer = hasComponent(world, eid, Scene) || hasComponent(world, eid, Group);
  const isLayer = hasComponent(world, eid, Geometry) && !hasComponent(world, eid, Scene);

  const read = <T,>(value: () => T) => useLiveValue(value, untrack(value));
  const seconds = (frames: number) => frames / world.frameRate;
  const start = read(() => seconds(startFrame(world, eid)));
  const end = read(() => seconds(Computed.end[eid] ?? 0));
  const length = () => end() - start();
  const rate = read(() => clipRate(world, eid));
  const isTrimmed = read(() => hasComponent(world, eid, Trim));
  const trimStart = read(() => (hasComponent(world, eid, Trim) ? (Trim.start[eid] ?? 0) : 0));
  const sequenceRate = read(() => sequenceOf(world, eid)?.frameRate ?? null);

  const isAdded = (row: OptionalRow) => addedRows().has(rowKey(world, eid, row));
  const showsSpeed = () => isLayer && (isAdded("playbackRate") || Math.abs(rate() - 1) > 1e-6);
  const showsInOut = () => isAdded("inOut") || (isTrimmed() && trimStart() > 0);

  const setLength = (to: number) =>
    setEdge(world, eid, "end", startFrame(world, eid) + Math.max(1, framesOf(world, to)), "Set length");
  const setSpeed = (percent: number) => setClipSpeed(world, eid, Math.max(1, percent) / 100);
  const toggleTrim = (on: boolean) =>
    editClip(world, eid, "Toggle trim", () => {
      if (on) setClipSpan(world, eid, startFrame(world, eid), Computed.end[eid] ?? 1);
      else detachComponent(world, eid, Trim);
    });
  const removeSpeed = () => {
    setRowAdded(world, eid, "playbackRate", false);
    if (rate() !== 1) setClipSpeed(world, eid, 1);
  };
  const removeInOut = () => {
    setRowAdded(world, eid, "inOut", false);
    if (trimStart() <= 0) return;
    const before = startFrame(world, eid);
    const first = Math.max(Math.round(Computed.delay[eid] ?? 0), before - freeFramesBefore(world, eid));
    setEdge(world, eid, "start", first, "Reset in point");
    if (startFrame(world, eid) === before)
      notices.info("This clip can’t begin earlier", "There is no room before it.");
  };
  const addable = () => [
    ...(showsInOut() ? [] : [{ row: "inOut" as const, label: "In & Out", field: "In" }]),
    ...(showsSpeed() || !isLayer ? [] : [{ row: "playbackRate" as const, label: "Speed", field: "Speed" }]),
  ];
  let header: HTMLElement | undefined;
  const later = useMenuActionAfterClose();

  return (
    <PanelSection
      ref={(element) => (header = element)}
      title="Time"
      actions={
        <Show when={addable().length}>
          <DropdownMenu placement="bottom-end">
            <DropdownMenuTrigger as={TooltipIconButton} icon="plus-add" label="Add option" />
            <DropdownMenuContent onCloseAutoFocus={later.onCloseAutoFocus}>
              {addable().map(({ row, label, field }) => (
                <DropdownMenuItem
                  onSelect={() => {
                    setRowAdded(world, eid, row, true);
                    later.arm(() =>
                      header?.nextElementSibling
                        ?.querySelector<HTMLInputElement>(`[aria-label="${field}"]`)
                        ?.focus(),
                    );
                  }}
                >
                  {label}
                </DropdownMenuItem>
              ))}
            </DropdownMenuContent>
          </DropdownMenu>
        </Show>
      }
    >
      <LabelledRow label="Length">
        <NumberField
          aria-label="Length"
          autoSelect
          limitEvents
          skipEmpty
          value={places(length(), 1)}
          min={0}
          step={0.1}
          unit="s"
          onNumber={setLength}
        />
        <StepperButtons
          decrementLabel="Decrease length"
          incrementLabel="Increase length"
          onDecrement={() => setLength(Math.max(0.1, length() - 0.1))}
          onIncrement={() => setLength(length() + 0.1)}
        />
      </LabelledRow>
      <Show when={showsSpeed()}>
        <RemovableRow label="Speed" onRemove={removeSpeed}>
          <NumberField
            aria-label="Speed"
            autoSelect
            limitEvents
            skipEmpty
            value={Math.round(rate() * 100)}
            min={1}
            step={5}
            typedStep={1}
            unit="%"
            onNumber={setSpeed}
          />
          <StepperButtons
            decrementLabel="Decrease speed"
            incrementLabel="Increase speed"
            onDecrement={() => setSpeed(Math.round(rate() * 100) - 10)}
            onIncrement={() => setSpeed(Math.round(rate() * 100) + 10)}
          />
        </RemovableRow>
      </Show>
      <Show when={showsInOut()}>
        <RemovableRow label="In & Out" onRemove={removeInOut}>
          <JoinedFields>
            <NumberField
              aria-label="In"
              autoSelect
              limitEvents
              skipEmpty
              value={places(start(), 2)}
              min={0}
              step={0.01}
              unit="s"
              onNumber={(to) => setEdge(world, eid, "start", framesOf(world, to), "Set in point")}
            />
            <NumberField
              aria-label="Out"
              autoSelect
              limitEvents
              skipEmpty
              value={places(end(), 2)}
              min={0}
              step={0.01}
              unit="s"
              onNumber={(to) => setEdge(world, eid, "end", framesOf(world, to), "Set out point")}
            />
          </JoinedFields>
        </RemovableRow>
      </Show>
      <Show when={sequenceRate() !== null}>
        <LabelledRow label="Frame Rate">
          <NumberField
            aria-label="Frame Rate"
            autoSelect
            limitEvents
            skipEmpty
            value={Math.round(sequenceRate() ?? 0)}
            min={1}
            max={240}
            step={1}
            unit=" FPS"
            onNumber={(to) => setSequenceFrameRate(world, eid, to)}
          />
        </LabelledRow>
      </Show>
      <Show when={isContainer}>
        <SwitchRow label="Trim content" checked={isTrimmed()} onChange={toggleTrim} />
      </Show>
    </PanelSection>
  );
}

function RemovableRow(props: { label: string; onRemove: () => void; children: JSX.Element }) {
  return (
    <ContextMenu modal={false}>
      <ContextMenuTrigger as={LabelledRow} label={props.label}>
        {props.children}
      </ContextMenuTrigger>
      <ContextMenuContent>
        <ContextMenuItem onSelect={props.onRemove}>Remove row</ContextMenuItem>
      </ContextMenuContent>
    </ContextMenu>
  );
}
