import { clipRate } from "@document/clips";
import { useLiveValue } from "@document/live";
import { durableIdOf, type EditorWorld, hasComponent } from "@document/world/core";
import { notices } from "@ground/page";
import {
  JoinedFields,
  LabelledRow,
  NumberField,
  type NumberFieldProps,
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
import {
  framesOf,
  resetInPoint,
  sequenceOf,
  setClipSpeed,
  setEdge,
  setSequenceFrameRate,
  startFrame,
  toggleTrim,
} from "./clip-times";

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

const places = (value: number, count: number) => Number(value.toFixed(count));

const TimeField = (props: NumberFieldProps) => <NumberField {...props} autoSelect limitEvents skipEmpty />;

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
  const removeSpeed = () => {
    setRowAdded(world, eid, "playbackRate", false);
    if (rate() !== 1) setClipSpeed(world, eid, 1);
  };
  const removeInOut = () => {
    setRowAdded(world, eid, "inOut", false);
    if (trimStart() <= 0) return;
    if (!resetInPoint(world, eid))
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
        <TimeField
          aria-label="Length"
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
          <TimeField
            aria-label="Speed"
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
            <TimeField
              aria-label="In"
              value={places(start(), 2)}
              min={0}
              step={0.01}
              unit="s"
              onNumber={(to) => setEdge(world, eid, "start", framesOf(world, to), "Set in point")}
            />
            <TimeField
              aria-label="Out"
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
        <LabelledRow label="Frame rate">
          <TimeField
            aria-label="Frame rate"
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
        <SwitchRow label="Trim content" checked={isTrimmed()} onChange={(on) => toggleTrim(world, eid, on)} />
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
