/*
 * Shows two sections for an adjustment layer: a slider for its opacity, and a list of layers with
 * a checkbox for each that says whether the adjustment changes it. The list is worked out from the
 * document as plain rows, passed through JSON and parsed again for drawing. Ticks go back to the
 * document through toggleAdjustmentTarget, so the rows are never altered in place. Pointing at a
 * row marks that layer with Hovering, and the section has to take the mark away again when the
 * pointer or the section itself leaves.
 */
import {
  ancestorsOf,
  attachComponent,
  detachEverywhere,
  type EditorWorld,
  entityExists,
  hasComponent,
  parentOf,
  setComponent,
} from "@document/world/core";
import { getLayerIcon } from "@editor/timeline";
import { adjustmentTargetCandidates, adjustmentTargets, toggleAdjustmentTarget } from "@picture/effects";
import {
  Checkbox,
  CheckboxControl,
  CheckboxInput,
  CheckboxLabel,
  firstOf,
  LabelledRow,
  PanelSection,
  SliderField,
  useDocumentValue,
  useValueAtRest,
  useWorld,
} from "@ui/controls";
import { Icon, type IconName } from "@ui/icons";
import { createMemo, Index, onCleanup } from "solid-js";
import { LayerKey } from "../../layers";

/** How strongly an adjustment layer changes its targets. */
export function AdjustmentAppearanceSection(props: { selection: ReadonlySet<number> }) {
  const world = useWorld();
  const layer = firstOf(props.selection);
  const { Appearance } = world.components;
  const opacity = useValueAtRest(layer, "opacity");
  // The slider works in percent and the document in fractions. Rounding comes before the division,
  // so 42.4 is stored as 0.42 and reads back as the same whole percent.
  const write = (percent: number) =>
    world.history.transaction("Opacity", () =>
      setComponent(world, layer, Appearance, { opacity: Math.round(percent) / 100 }),
    );
  return (
    <PanelSection title="Appearance">
      <LabelledRow label="Opacity">
        <SliderField
          label="Opacity"
          value={Math.round(opacity() * 100)}
          format={(percent) => `${percent}%`}
          resetTo={100}
          onChange={write}
          keyframe={<LayerKey layer={layer} channel="opacity" />}
        />
      </LabelledRow>
    </PanelSection>
  );
}

/**
 * Holds nothing but strings, numbers and booleans, because a row has to survive JSON unchanged. A
 * function or an undefined value here would be lost on the way.
 */
interface Candidate {
  eid: number;
  name: string;
  icon: IconName;
  /** How many groups it lies in. */
  depth: number;
  isTarget: boolean;
  /** It is changed with the group that it lies in. */
  isWithinTarget: boolean;
}

const INDENT_PX = 12;

/**
 * Climbs from parent to parent until it meets a scene or runs out of parents; the scene itself
 * isn't counted. Sequences are passed through without adding a step, so a layer in a group, in a
 * sequence, in a group, in a scene has depth 2 and is indented by 24 pixels.
 */
function depthOf(world: EditorWorld, eid: number): number {
  const { Scene, Sequential } = world.components;
  let depth = 0;
  for (
    let at = parentOf(world, eid);
    at !== null && !hasComponent(world, at, Scene);
    at = parentOf(world, at)
  ) {
    if (!hasComponent(world, at, Sequential)) depth++;
  }
  return depth;
}

/**
 * The targets go into a set first, since each candidate asks about itself and about every one of
 * its ancestors. A layer can be a target and lie within one at the same time; the two flags are
 * independent.
 */
function listAdjustmentCandidates(world: EditorWorld, adjustment: number): Candidate[] {
  const targets = new Set(adjustmentTargets(world, adjustment));
  return adjustmentTargetCandidates(world, adjustment).map((eid) => ({
    eid,
    name: world.components.Name[eid] ?? "",
    icon: getLayerIcon(world, eid),
    depth: depthOf(world, eid),
    isTarget: targets.has(eid),
    isWithinTarget: ancestorsOf(world, eid).some((around) => targets.has(around)),
  }));
}

/** Chooses the layers that an adjustment layer changes. */
export function AdjustmentTargetsSection(props: { selection: ReadonlySet<number> }) {
  const world = useWorld();
  const layer = firstOf(props.selection);
  // Two fresh arrays are never equal, even with the same rows, but their JSON is. As a string the
  // list counts as changed only when some row differs, and the memo below parses it again only
  // then.
  const listed = useDocumentValue(() => JSON.stringify(listAdjustmentCandidates(world, layer)));
  const candidates = createMemo((): Candidate[] => JSON.parse(listed()));

  // The canvas outlines the layer that is pointed at.
  const { Hovering } = world.components;
  // Clears the mark everywhere before setting it, so at most one layer carries it. The layer may
  // have been deleted while its row was still on screen, hence the check that it exists.
  const point = (eid: number | null) => {
    detachEverywhere(world, Hovering, false);
    if (eid !== null && entityExists(world, eid)) attachComponent(world, eid, Hovering, false);
  };
  // Remembers whether the mark came from this list. Without it, removing the section would also
  // wipe a mark that something else had set.
  let isPointing = false;
  onCleanup(() => isPointing && point(null));

  // Index keeps a row for its position and swaps the candidate inside, so handlers call
  // candidate() when they run instead of holding an old one. A layer within a target is shown
  // ticked but locked, because its state follows from the group around it.
  return (
    <PanelSection title="Targets">
      {candidates().length ? (
        <div
          onPointerLeave={() => {
            isPointing = false;
            point(null);
          }}
        >
          <Index each={candidates()}>
            {(candidate) => (
              <Checkbox
                class="flex h-6 items-center"
                style={{ "padding-left": `${candidate().depth * INDENT_PX}px` }}
                checked={candidate().isTarget || candidate().isWithinTarget}
                disabled={candidate().isWithinTarget}
                onChange={() => toggleAdjustmentTarget(world, layer, candidate().eid)}
                onPointerEnter={() => {
                  isPointing = true;
                  point(candidate().eid);
                }}
              >
                <CheckboxInput />
                <CheckboxControl />
                <CheckboxLabel class="flex min-w-0 items-center gap-1 text-xs">
                  <Icon name={candidate().icon} class="size-4 p-0 text-muted-foreground" />
                  <span class="truncate">{candidate().name}</span>
                </CheckboxLabel>
              </Checkbox>
            )}
          </Index>
        </div>
      ) : (
        <p class="text-muted-foreground">No layers in this scene yet.</p>
      )}
    </PanelSection>
  );
}
