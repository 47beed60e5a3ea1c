/*
 * Shows the placements that placementsFor gives for a layer as a segmented toggle and passes the
 * chosen one to placeLayer. The current choice is read back from the document.
 */
import { placeLayer, placementOf, placementsFor } from "@templates/programs";
import { LabelledRow, PanelSection, SegmentedToggle, useDocumentValue, useWorld } from "@ui/controls";

/**
 * The keys are the placement values themselves, so a new placement needs its entry here to get a
 * label.
 */
const LABELS = { front: "Front", middle: "Middle", back: "Back" };

/** Where a layer stands among the cards of its frame's template. */
export function PlacementSection(props: { layer: number }) {
  const world = useWorld();
  const placement = useDocumentValue(() => placementOf(world, props.layer));
  const items = () => placementsFor(world, props.layer).map((value) => ({ value, label: LABELS[value] }));
  return (
    <PanelSection title="Placement">
      <LabelledRow label="Layer">
        <SegmentedToggle
          label="Layer"
          items={items}
          value={placement}
          onChange={(chosen) => placeLayer(world, props.layer, chosen)}
        />
      </LabelledRow>
    </PanelSection>
  );
}
