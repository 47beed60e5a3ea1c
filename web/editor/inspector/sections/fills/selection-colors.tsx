/*
 * Gathers the solid colours of visible fills and strokes below the selected layers, and changes
 * one wherever it is used. Entities, or the colour keyframes of animated ones, are grouped by
 * their RGB value, and a paced reader hands the groups to the rows, keeping the former array while
 * nothing differs. Rows and the colour panel both write through replaceSelectionColor, and the
 * result comes back through the reader. The hex field of a row writes to the group as it is now,
 * while the panel writes to the entities noted when it was opened.
 */
import { findKeyframeTrack, keyframesOf } from "@document/world/animation";
import { colorIntToHex } from "@document/world/colour";
import {
  type EditorWorld,
  hasComponent,
  isLive,
  noneOf,
  PaintKind,
  parentOf,
  queryEntities,
  setComponent,
} from "@document/world/core";
import { HexInput } from "@editor/paints";
import {
  ColorSwatch,
  LabelledRow,
  PanelSection,
  pacedReader,
  useDocumentValue,
  useOpenEditor,
  useWorld,
} from "@ui/controls";
import { Button } from "@ui/kit";
import { createSignal, Index, Show } from "solid-js";
import { ColorPanel } from "../../../layers";

export interface ColorGroup {
  /**
   * Masked to the low 24 bits, so it serves as the grouping key and can be compared with a new
   * colour that is masked alike.
   */
  readonly color: number;
  /** Everything in the selection that has the colour: fills and strokes, or the keyframes of those that change. */
  readonly eids: readonly number[];
}

/**
 * Bounds the climb through the parents, so links that form a ring end in null rather than in an
 * endless loop. A selected layer 64 parents up is still found, one 65 up is not.
 */
const MAX_LEVELS = 64;
/**
 * Cuts off whatever is stored above the low 24 bits: 0xff336699 and 0x00336699 both become
 * 0x336699 and share a row.
 */
const RGB = 0xffffff;
/** A drawing may have thousands of colours, and each row takes time to build. */
const ROWS_AT_FIRST = 30;

/** Solid fills and strokes; shadows and what a template draws keep their colours. */
function isRecolourable(world: EditorWorld, eid: number): boolean {
  const { Color, Deleted, Hidden, MountPath, Paint, Shadow, Stroke } = world.components;
  const has = (component: Parameters<typeof hasComponent>[2]) => hasComponent(world, eid, component);
  if (!has(Color) || has(Deleted) || has(Hidden) || has(Shadow) || has(MountPath)) return false;
  // Paint is asked first, so an entity with both Paint and Stroke counts by its kind of paint, and
  // one that is not solid is left out although it has a Color.
  return has(Paint) ? Paint[eid] === PaintKind.SOLID : has(Stroke);
}

/** The selected layer that an entity stands in; null when none shows it. */
function selectedAncestor(world: EditorWorld, eid: number, selection: ReadonlySet<number>): number | null {
  const { Deleted, Hidden } = world.components;
  // The climb starts at the parent, so an entity that is itself in the selection does not count by
  // that alone.
  let at = parentOf(world, eid);
  for (let level = 0; at !== null && level < MAX_LEVELS; level++) {
    // Tested before the selection, so a hidden or deleted layer hides its colours even when it is
    // the selected one. Layers above the selected one are not looked at.
    if (hasComponent(world, at, Deleted) || hasComponent(world, at, Hidden)) return null;
    if (selection.has(at)) return at;
    at = parentOf(world, at);
  }
  return null;
}

/** What says an entity's colour. Written beside its keyframes, another one would become one more at the playhead. */
function colorSources(world: EditorWorld, eid: number): readonly number[] {
  const track = findKeyframeTrack(world, eid, "color");
  const keyframes = track === null ? [] : keyframesOf(world, track);
  // A track without keyframes counts as no animation, and the entity's own Color is used.
  return keyframes.length ? keyframes : [eid];
}

function colorOf(world: EditorWorld, eid: number): number {
  const { Color, Keyframe } = world.components;
  // Keyframes keep their colour in Keyframe.value, other entities in Color. Callers can therefore
  // mix both kinds in one list.
  return (hasComponent(world, eid, Keyframe) ? Keyframe.value[eid] : Color[eid]!) & RGB;
}

/** The solid colours in the selected layers, the most used first. */
export function gatherSelectionColors(world: EditorWorld, selection: ReadonlySet<number>): ColorGroup[] {
  if (!selection.size) return [];
  const { Color, Deleted } = world.components;
  const groups = new Map<number, number[]>();
  for (const eid of queryEntities(world, [Color, noneOf(Deleted)])) {
    if (selectedAncestor(world, eid, selection) === null || !isRecolourable(world, eid)) continue;
    // An animated fill counts once for each keyframe: with keyframes red, red and blue it adds two
    // uses to red and one to blue.
    for (const source of colorSources(world, eid)) {
      const color = colorOf(world, source);
      const group = groups.get(color);
      if (group) group.push(source);
      else groups.set(color, [source]);
    }
  }
  // Five uses come before two. Groups of equal size are ordered by colour number, so 0x000000
  // stands before 0xffffff and ties do not depend on the order in which entities were found.
  return [...groups]
    .map(([color, eids]) => ({ color, eids }))
    .sort((a, b) => b.eids.length - a.eids.length || a.color - b.color);
}

/** Gives everything listed another colour. Answers how many took it. */
export function replaceSelectionColor(world: EditorWorld, eids: readonly number[], next: number): number {
  const { Color, Keyframe } = world.components;
  const color = next & RGB;
  // The list may have been noted a while ago, so entities that are gone since then are skipped.
  // Those that have the colour already are left out too, and the number returned counts real
  // changes only.
  const changed = eids.filter((eid) => isLive(world, eid) && colorOf(world, eid) !== color);
  world.history.transaction("Selection colors", () => {
    for (const eid of changed) {
      if (hasComponent(world, eid, Keyframe)) setComponent(world, eid, Keyframe, { value: color });
      else setComponent(world, eid, Color, color);
    }
  });
  return changed.length;
}

/** One colour of one layer is in its fill section already. */
export const selectionColorsVisible = (
  size: number,
  container: boolean,
  groupCount: number,
  isOpen: boolean,
): boolean => (isOpen ? groupCount >= 1 : (size > 1 || container) && groupCount >= 2);

/** Every colour in the selection, to be changed wherever it is used. */
export function SelectionColorsSection(props: { selection: ReadonlySet<number>; container: boolean }) {
  const world = useWorld();
  /** What had the colour when its panel was opened: a drag may pass another group's colour. */
  let edited: readonly number[] = [];
  const [anchor, setAnchor] = createSignal<HTMLElement>();
  const [isWhole, setWhole] = createSignal(false);
  const groups = useColorGroups(() => props.selection);
  const rows = () => (isWhole() ? groups() : groups().slice(0, ROWS_AT_FIRST));
  const groupOf = (eid: number | null) => groups().find(({ eids }) => eid !== null && eids.includes(eid));
  // The open group is remembered by one of its entities and not by its colour, as the colour
  // changes with every edit.
  const [openEid, setOpenEid] = useOpenEditor((eid) => groupOf(eid) !== undefined);
  // Goes into the visibility test as well: while a panel is open one group is enough, so a drag
  // that merges the last two colours does not take the section and its panel away.
  const open = () => groupOf(openEid());
  return (
    <Show
      when={selectionColorsVisible(
        props.selection.size,
        props.container,
        groups().length,
        open() !== undefined,
      )}
    >
      <PanelSection title="Selection colors" ref={setAnchor}>
        <Index each={rows()}>
          {(group) => (
            <SelectionColorRow
              row={group()}
              onSelect={() => {
                edited = group().eids;
                // The first entry is there in every group, as a group is created with its first
                // source in it.
                setOpenEid(edited[0]!);
              }}
              onChange={(color) => replaceSelectionColor(world, group().eids, color)}
            />
          )}
        </Index>
        <Show when={rows().length < groups().length}>
          <Button variant="secondary" class="w-full" onClick={() => setWhole(true)}>
            Show all {groups().length} colours
          </Button>
        </Show>
      </PanelSection>
      <ColorPanel
        anchor={anchor}
        open={open() !== undefined}
        onClose={() => setOpenEid(null)}
        color={open()?.color ?? 0}
        onColorChange={(color) => replaceSelectionColor(world, edited, color)}
      />
    </Show>
  );
}

function useColorGroups(selection: () => ReadonlySet<number>) {
  const world = useWorld();
  let shown: readonly ColorGroup[] = [];
  // The order of the entities counts, so the same entities in another order are taken as a change.
  const isSame = (a: ColorGroup, b: ColorGroup | undefined) =>
    a.color === b?.color && a.eids.length === b.eids.length && a.eids.every((eid, at) => eid === b.eids[at]);
  return useDocumentValue(
    pacedReader(world, () => {
      const now = gatherSelectionColors(world, selection());
      // Gathering builds new arrays each time. Returning the former one keeps its identity, so
      // whatever compares by reference sees no change.
      if (now.length !== shown.length || !now.every((group, at) => isSame(group, shown[at]))) shown = now;
      return shown;
    }),
  );
}

function SelectionColorRow(props: {
  row: ColorGroup;
  onSelect: () => void;
  onChange: (color: number) => void;
}) {
  // Counts entries and not layers, so several keyframes of one fill are several uses.
  const uses = () => props.row.eids.length;
  return (
    <LabelledRow data-selection-colour={colorIntToHex(props.row.color)}>
      <div class="flex h-7 min-w-0 flex-1 items-center rounded-md bg-input transition-colors duration-leave hover:bg-input-hover hover:duration-0 has-[input:focus]:outline has-[input:focus]:-outline-offset-1 has-[input:focus]:outline-ring">
        <button
          type="button"
          aria-label="Edit color"
          class="mx-1.5 rounded-xs"
          onClick={() => props.onSelect()}
        >
          <ColorSwatch color={props.row.color} />
        </button>
        <HexInput label="Color" color={props.row.color} class="flex-1" onChange={props.onChange} />
        <span data-selection-colour-uses={uses()} class="px-2 text-muted-foreground">
          {uses()} {uses() === 1 ? "use" : "uses"}
        </span>
      </div>
    </LabelledRow>
  );
}
