/*
 * Shows and sets how selected text keyframes change their words, as a cut or as a scramble with a
 * duration. Neither is stored separately: both are read from the easing string, and one that
 * doesn't parse as a scramble counts as a cut. Each change writes a new easing to the selected
 * text keyframes within one transaction.
 */
import { DEFAULT_SCRAMBLE_SECONDS, formatScrambleEasing, parseScrambleEasing } from "@document/keyframes";
import {
  type EditorWorld,
  hasComponent,
  noneOf,
  parentOf,
  queryEntities,
  setComponent,
} from "@document/world/core";
import {
  LabelledRow,
  NumberField,
  PanelSection,
  SegmentedToggle,
  useDocumentValue,
  useWorld,
} from "@ui/controls";
import { Show } from "solid-js";

const SHORTEST_SECONDS = 0.05;

/** The selected keyframes that hold words. */
function selectedTextKeys(world: EditorWorld): number[] {
  const { Deleted, Keyframe, KeyframeTrack, Selected } = world.components;
  // Being a selected keyframe isn't enough: its parent must be a track that animates "chars". Keys
  // of other properties and keys without a parent drop out.
  return queryEntities(world, [Selected, Keyframe, noneOf(Deleted)]).filter((key) => {
    const track = parentOf(world, key);
    return (
      track !== null && hasComponent(world, track, KeyframeTrack) && KeyframeTrack.property[track] === "chars"
    );
  });
}
export const isTextKeySelected = (world: EditorWorld): boolean => selectedTextKeys(world).length > 0;

/** How a text changes its words at the selected keyframes. */
export function TextChangeSection() {
  const world = useWorld();
  const { Keyframe } = world.components;
  // The first key speaks for the whole selection. With none selected, the index -1 finds nothing
  // and the empty string is parsed instead.
  const scramble = useDocumentValue(() =>
    parseScrambleEasing(Keyframe.easing[selectedTextKeys(world)[0] ?? -1] ?? ""),
  );
  const write = (easing: string) =>
    world.history.transaction("Text change", () => {
      // The selection is read again at the time of writing, so the easing goes to the keys
      // selected then.
      for (const key of selectedTextKeys(world)) setComponent(world, key, Keyframe, { easing });
    });
  return (
    <PanelSection title="Text change">
      <LabelledRow label="Change">
        <SegmentedToggle
          label="Text change"
          items={[
            { value: "cut", label: "Cut" },
            { value: "scramble", label: "Scramble" },
          ]}
          value={() => (scramble() === null ? "cut" : "scramble")}
          onChange={(next) => write(next === "cut" ? "" : formatScrambleEasing(DEFAULT_SCRAMBLE_SECONDS))}
        />
      </LabelledRow>
      <Show when={scramble() !== null}>
        <LabelledRow label="Duration">
          <NumberField
            aria-label="Duration"
            value={scramble() ?? DEFAULT_SCRAMBLE_SECONDS}
            unit="s"
            step={0.05}
            typedStep={0.01}
            min={SHORTEST_SECONDS}
            autoSelect
            limitEvents
            skipEmpty
            onNumber={(seconds) => write(formatScrambleEasing(seconds))}
          />
        </LabelledRow>
      </Show>
    </PanelSection>
  );
}
