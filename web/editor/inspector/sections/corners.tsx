/*
 * Edits the rounding of one rectangle, through a shared radius field, four fields for separate
 * corners and a side panel for smoothing. Whether the corners are separate is read from the
 * document, and that decides if the shared field shows a number or the mixed mark and if the grid
 * of four exists. Values are shown from the computed radii, while edits go through the write
 * functions, so the fields change only once the document does.
 */
import {
  CORNERS,
  cornerChannel,
  hasSeparateCorners,
  toggleSeparateCorners,
  writeCornerRadius,
  writeCornerSmoothing,
  writeSeparateCorner,
} from "@canvas/edit/appearance";
import { useLiveField } from "@document/live";
import { LabelledRow, MIXED, SliderField, useDocumentValue, useWorld } from "@ui/controls";
import {
  Button,
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuTrigger,
  TooltipIconButton,
} from "@ui/kit";
import { createSignal, For, Show } from "solid-js";
import { LayerField, MenuRow, SidePanel, usePressStep } from "../../layers";

/**
 * Ties each corner to its label, icon and the name of its computed radius. `as const` keeps those
 * names as literal types, which is what allows them to index `Computed` below.
 */
const CORNER_FIELDS = {
  topLeft: { label: "Top left radius", icon: "corner-radius-top-left", computed: "cornerRadiusTopLeft" },
  topRight: { label: "Top right radius", icon: "corner-radius-top-right", computed: "cornerRadiusTopRight" },
  bottomLeft: {
    label: "Bottom left radius",
    icon: "corner-radius-bottom-left",
    computed: "cornerRadiusBottomLeft",
  },
  bottomRight: {
    label: "Bottom right radius",
    icon: "corner-radius-bottom-right",
    computed: "cornerRadiusBottomRight",
  },
} as const;

/** The corners of a rectangle: one radius or four, and how early they begin to bend. */
export function CornerRows(props: { eid: number }) {
  const world = useWorld();
  const { Computed, CornerSmoothing } = world.components;
  // Read once; the live fields and handlers below stay bound to this entity for the life of the
  // component.
  const eid = props.eid;
  const radius = useLiveField(Computed.cornerRadius, eid, 0);
  const isSeparate = useDocumentValue(() => hasSeparateCorners(world, eid));
  // Decides whether the reset item is of use. With separate corners all four must be zero: radii
  // of 0, 0, 0 and 8 are not square, so the reset stays available. A missing radius counts as
  // zero.
  const isSquare = useDocumentValue(() =>
    hasSeparateCorners(world, eid)
      ? CORNERS.every((corner) => !Computed[CORNER_FIELDS[corner].computed][eid])
      : !Computed.cornerRadius[eid],
  );
  // Held as a fraction but edited in percent: 0.6 shows as 60 on the slider, and
  // `writeCornerSmoothing` is handed 60, not 0.6. Keep the two units apart when adding another
  // caller.
  const smoothing = useLiveField(CornerSmoothing, eid, 0);
  const [isOpen, setOpen] = createSignal(false);
  // The same handler is put on the shared field's row and on the grid of four, so a press in
  // either place comes under one step name.
  const radiusStep = usePressStep("Corner radius");
  const smoothingStep = usePressStep("Corner smoothing");
  // Filled in by the ref during rendering, hence the `!`. It must be read late, as the side
  // panel's anchor function does, and not while the component is being set up.
  let row!: HTMLDivElement;

  return (
    <>
      <div ref={row}>
        <div on:pointerdown={radiusStep}>
          <MenuRow
            label="Radius"
            menu={
              <ContextMenuItem disabled={isSquare()} onSelect={() => writeCornerRadius(world, eid, 0)}>
                Reset to default
              </ContextMenuItem>
            }
          >
            <LayerField
              aria-label="Corner radius"
              icon="corner-radius-all"
              step={1}
              value={isSeparate() ? MIXED : radius()}
              onNumber={(value) => writeCornerRadius(world, eid, value)}
              layer={eid}
              channel="vertexRadius"
            />
            <div class="flex">
              <TooltipIconButton
                icon="corner-radius-all-separate"
                label="Independent corners"
                pressed={isSeparate()}
                onClick={() => toggleSeparateCorners(world, eid)}
              />
              <TooltipIconButton
                icon="sliders-vertical"
                label="Corner smoothing"
                variant={smoothing() > 0 ? "on" : undefined}
                aria-expanded={isOpen()}
                onClick={() => setOpen((open) => !open)}
              />
            </div>
          </MenuRow>
        </div>
        <SidePanel title="Corner smoothing" anchor={() => row} open={isOpen()} onClose={() => setOpen(false)}>
          <ContextMenu>
            <ContextMenuTrigger class="flex" on:pointerdown={smoothingStep}>
              <SliderField
                label="Corner smoothing"
                value={Math.round(smoothing() * 100)}
                format={(value) => `${value}%`}
                resetTo={0}
                onChange={(value) => writeCornerSmoothing(world, eid, value)}
              />
            </ContextMenuTrigger>
            <ContextMenuContent>
              <ContextMenuItem disabled={!smoothing()} onSelect={() => writeCornerSmoothing(world, eid, 0)}>
                Reset to default
              </ContextMenuItem>
            </ContextMenuContent>
          </ContextMenu>
          <div class="relative h-5">
            <Button
              variant="link"
              size="small"
              class="absolute left-[60%] -translate-x-1/2"
              onClick={() => writeCornerSmoothing(world, eid, 60)}
            >
              iOS
            </Button>
          </div>
        </SidePanel>
      </div>
      <Show when={isSeparate()}>
        <LabelledRow label="" on:pointerdown={radiusStep}>
          <div class="grid min-w-0 flex-1 grid-cols-2 gap-px overflow-hidden rounded-md *:rounded-none">
            <For each={CORNERS}>
              {(corner) => {
                // Taking the entry apart here is fine, since `CORNERS` is a fixed list and a field
                // never changes its corner.
                const { label, icon, computed } = CORNER_FIELDS[corner];
                // Made inside the `Show`, so these four subscriptions exist only while the corners
                // are separate and are disposed of with the grid.
                const value = useLiveField(Computed[computed], eid, 0);
                return (
                  <LayerField
                    aria-label={label}
                    icon={icon}
                    step={1}
                    value={value()}
                    onNumber={(given) => writeSeparateCorner(world, eid, corner, given)}
                    layer={eid}
                    channel={cornerChannel(corner)}
                  />
                );
              }}
            </For>
          </div>
        </LabelledRow>
      </Show>
    </>
  );
}
