/*
 * Builds the inspector section for a path layer: a fixed row that keyframes its shape, and
 * optional rows for trim and offset. Which optional rows appear is held in one module-level signal
 * backed by localStorage, so showing or hiding a row is a preference of the editor and leaves the
 * document alone. Trim values are read from the world as shares, where 1 is the whole path, shown
 * as percentages, and written back as percentages through writePathTrim.
 */
import { ensurePathTrim, writePathTrim } from "@canvas/edit/stroke";
import { JoinedFields, LabelledRow, PanelSection, SliderField, useValueAtRest, useWorld } from "@ui/controls";
import { Icon } from "@ui/icons";
import { ContextMenuItem, ContextMenuSeparator } from "@ui/kit";
import { createSignal, Show } from "solid-js";
import { AddRowMenu, LayerField, LayerKey, MenuRow } from "../../layers";

const STORAGE_KEY = "velk.path.addons";
const ROWS = [
  { key: "trim", label: "Trim" },
  { key: "offset", label: "Offset" },
] as const;
type RowKey = (typeof ROWS)[number]["key"];

/**
 * Nothing stored becomes the text "null", which parses to null and so gives an empty record.
 * Malformed JSON or blocked storage throws and gives the same, so the optional rows start hidden.
 */
function readShownRows(): Partial<Record<RowKey, boolean>> {
  try {
    const stored = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? "null");
    return typeof stored === "object" && stored ? stored : {};
  } catch {
    return {};
  }
}

/** Which rows the section has, for every path and from now on. */
const [shownRows, setShownRows] = createSignal(readShownRows());
function showRow(key: RowKey, isShown: boolean): void {
  // A Solid setter returns the new value, so what is saved is the merged record, with the choice
  // for the other row kept.
  const rows = setShownRows((current) => ({ ...current, [key]: isShown }));
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(rows));
  } catch {
    // Without storage the choice holds until the page closes.
  }
}

/**
 * Keeps two decimals of a percentage: 0.12346 becomes 1234.6, rounds to 1235 and shows as 12.35.
 */
const asPercent = (share: number) => Math.round(share * 10_000) / 100;

/** The shape of a path over time, and which part of it is drawn. */
export function PathSection(props: { selection: number }) {
  const world = useWorld();
  // Read once when the section is created, so the fields below stay bound to this layer even if
  // the prop changes later.
  const eid = props.selection;
  const start = useValueAtRest(eid, "trim.start");
  const end = useValueAtRest(eid, "trim.end");
  const offset = useValueAtRest(eid, "trim.offset");
  // Compares with true because the record comes from storage unchecked: a missing key or a value
  // of another type counts as hidden.
  const shows = (key: RowKey) => shownRows()[key] === true;
  const ensure = () => ensurePathTrim(world, eid);

  // Reset runs in one history transaction, so the two writes that restore a trim belong to a
  // single step. Removing a row just hides it: the trim or offset it showed stays in force on the
  // path.
  const menu = (key: RowKey, isAtStart: () => boolean, reset: () => void) => (
    <>
      <ContextMenuItem disabled={isAtStart()} onSelect={() => world.history.transaction("Trim path", reset)}>
        Reset to default
      </ContextMenuItem>
      <ContextMenuSeparator />
      <ContextMenuItem onSelect={() => showRow(key, false)}>Remove row</ContextMenuItem>
    </>
  );
  // The side names both the value to write and the keyframe channel, so "start" writes the start
  // and keys "trim.start".
  const trimField = (side: "start" | "end", share: () => number) => (
    <LayerField
      aria-label={`Path trim ${side}`}
      icon={`path.trim-${side}`}
      step={1}
      value={asPercent(share())}
      onNumber={(percent) => writePathTrim(world, eid, side, percent)}
      layer={eid}
      channel={`trim.${side}`}
      beforeKey={ensure}
    />
  );

  return (
    <PanelSection
      title="Path"
      actions={
        <AddRowMenu
          label="Add path setting"
          rows={ROWS.filter(({ key }) => !shows(key))}
          onAdd={(key) => showRow(key, true)}
        />
      }
    >
      <LabelledRow label="Path">
        <div class="flex h-7 min-w-0 flex-1 items-center rounded-md bg-input">
          <Icon name="vector-path" class="text-muted-foreground" />
          <span class="flex-1">Shape</span>
          <LayerKey layer={eid} channel="path" />
        </div>
      </LabelledRow>
      <Show when={shows("trim")}>
        <MenuRow
          label="Trim"
          menu={menu(
            "trim",
            () => start() === 0 && end() === 1,
            () => {
              // Writes take percentages while the check above reads shares, so the 100 written for
              // the end is what makes end() equal 1 again.
              writePathTrim(world, eid, "start", 0);
              writePathTrim(world, eid, "end", 100);
            },
          )}
        >
          <JoinedFields>
            {trimField("start", start)}
            {trimField("end", end)}
          </JoinedFields>
        </MenuRow>
      </Show>
      <Show when={shows("offset")}>
        <MenuRow
          label="Offset"
          menu={menu(
            "offset",
            () => offset() === 0,
            () => writePathTrim(world, eid, "offset", 0),
          )}
        >
          <SliderField
            label="Path offset"
            value={asPercent(offset())}
            format={(value) => `${value}%`}
            resetTo={0}
            onChange={(percent) => writePathTrim(world, eid, "offset", percent)}
            keyframe={<LayerKey layer={eid} channel="trim.offset" beforeKey={ensure} />}
          />
        </MenuRow>
      </Show>
    </PanelSection>
  );
}
