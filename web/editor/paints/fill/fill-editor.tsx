/*
 * Shows the floating editor of one fill, with a tab for its colour, gradient or asset. The tab
 * starts from the fill's paint kind and follows it, but may run ahead: pressing the asset tab
 * leaves the document alone until a file is picked, while the other two convert the fill at once.
 * Fills that follow this one share its change of kind, its colour and its blend mode.
 */
import { selectedLettersColor, styleTexts } from "@canvas/tools/text/text-writer";
import { useLiveField } from "@document/live";
import { fitModeOf, resetFillTo, setFitMode } from "@document/paints";
import { PaintKind, paintTraits, ScaleMode } from "@document/world/core";
import {
  FillColorPicker,
  FloatingPanel,
  FloatingPanelClose,
  FloatingPanelContent,
  FloatingPanelHeader,
  FloatingPanelSeparator,
  FloatingPanelTitle,
  SegmentedToggle,
  useDocumentValue,
  useWorld,
} from "@ui/controls";
import { Icon, type IconName } from "@ui/icons";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  TooltipIconButton,
} from "@ui/kit";
import { createEffect, createSignal, For, Match, on, Show, Switch } from "solid-js";
import { GradientEditor } from "../gradient/gradient-editor";
import { AssetFillTab } from "./asset-tab";
import { CheckSlot, FillBlendModeMenu } from "./blend-mode-menu";
import { FillCropEditor } from "./crop-editor";

export type FillTab = "solid" | "gradient" | "asset";

/**
 * The toggle keeps this order, since tabs() merely filters the list. The panel's title is looked
 * up here too and not in tabs(), so it is found even for a tab that isn't offered.
 */
export const FILL_EDITOR_TABS: readonly { value: FillTab; label: string; icon: IconName }[] = [
  { value: "solid", label: "Color", icon: "fill.solid-color" },
  { value: "gradient", label: "Gradient", icon: "fill.gradient" },
  { value: "asset", label: "Asset", icon: "fill.media" },
];

/**
 * Coarser than PaintKind: all gradients share a tab, and "asset" is also the fallback for kinds
 * that are neither solid nor a gradient.
 */
const fillTabOfPaint = (kind: PaintKind): FillTab =>
  kind === PaintKind.SOLID ? "solid" : paintTraits(kind).isGradient ? "gradient" : "asset";

type FillEditorProps = {
  nodeEid: number;
  fillEid: number;
  onClose: () => void;
  /** Fills of other layers whose kind, colour and blend mode follow this one's. */
  alsoFills?: readonly number[];
  /** The tabs to offer; all without it. */
  tabs?: readonly FillTab[];
};

/** Edits one fill beside the section that lists it: its kind, colour, gradient or media. */
export function FillEditorPanel(
  props: FillEditorProps & {
    open: boolean;
    anchorRef: HTMLElement | undefined | (() => HTMLElement | undefined);
  },
) {
  // The keyed Show builds a new FillEditor for another fillEid, so a tab opened for one fill isn't
  // carried over to the next. A fillEid of 0 leaves the panel without content.
  return (
    <FloatingPanel open={props.open} anchorRef={props.anchorRef}>
      <Show when={props.fillEid} keyed>
        {(fillEid) => (
          <FillEditor
            nodeEid={props.nodeEid}
            fillEid={fillEid}
            alsoFills={props.alsoFills}
            tabs={props.tabs}
            onClose={() => props.onClose()}
          />
        )}
      </Show>
    </FloatingPanel>
  );
}

function FillEditor(props: FillEditorProps) {
  const world = useWorld();
  const kind = useLiveField(world.components.Paint, () => props.fillEid, PaintKind.SOLID);
  // A signal of its own and not derived from the kind, because the asset tab can be open while the
  // fill is still solid. This first value is read once, when the editor is built.
  const [tab, setTab] = createSignal(fillTabOfPaint(kind()));
  // Brings the tab back in step when the kind changes by other means than the toggle. It is
  // deferred because the signal already starts from the current kind.
  createEffect(on(kind, (now) => setTab(fillTabOfPaint(now)), { defer: true }));
  const fitMode = useDocumentValue(() => fitModeOf(world, props.fillEid));
  // Without props.tabs the optional call gives undefined, and the ?? lets each tab through.
  const tabs = () => FILL_EDITOR_TABS.filter(({ value }) => props.tabs?.includes(value) ?? true);

  // Given to the colour picker as the part's colour; what is picked for that part goes to
  // styleTexts for this node alone, not to the fills in alsoFills.
  const lettersColor = useDocumentValue(() => selectedLettersColor(world, props.nodeEid, props.fillEid));

  /** Gradients and media are edited for one layer at a time: the others wouldn't follow. */
  const isShared = () => props.alsoFills !== undefined;

  // Converts just the fills that aren't of the wanted kind yet. Going from solid to gradient with
  // one follower that already is a gradient, fills holds two entries and others only this fill, so
  // the follower keeps its gradient.
  const press = (next: FillTab) => {
    // Media come in with the choice of a file.
    if (next !== "asset") {
      const fills = [props.fillEid, ...(props.alsoFills ?? [])];
      // Whoever only looked at another kind finds this one as it was.
      const others = fills.filter((fill) => fillTabOfPaint(world.components.Paint[fill]) !== next);
      // One transaction for all the fills, so the change is a single step in the history. The list
      // may be empty, as on the way back from the asset tab to a solid fill's own colour; then
      // nothing is reset.
      world.history.transaction("Change fill type", () => {
        for (const fill of others) resetFillTo(world, fill, next);
      });
    }
    // Only now: the tab of a gradient shows its handles on the canvas as soon as it is there.
    setTab(next);
  };
  // The toggle hides when there is nothing to switch to: a single offered tab that is also the
  // current one. With tabs of just "solid" and an image fill, tab() is "asset", so the toggle
  // stays and leads to the colour. The fit menu checks both tab and kind, since the asset tab may
  // be open over a fill without media. In the Switch the first match wins, so the notice for
  // shared fills has to stand before the gradient and asset editors.
  return (
    <>
      <FloatingPanelHeader>
        <FloatingPanelTitle>
          {FILL_EDITOR_TABS.find(({ value }) => value === tab())?.label}
        </FloatingPanelTitle>
        <Show when={tab() === "asset" && fillTabOfPaint(kind()) === "asset" && !isShared()}>
          <FitModeMenu nodeEid={props.nodeEid} fillEid={props.fillEid} />
        </Show>
        <FillBlendModeMenu fillEid={props.fillEid} alsoFills={props.alsoFills} />
        <FloatingPanelClose onClose={props.onClose} />
      </FloatingPanelHeader>
      <FloatingPanelSeparator />
      <FloatingPanelContent>
        <Show when={tabs().length > 1 || tab() !== tabs()[0]?.value}>
          <SegmentedToggle
            class="flex-none"
            label="Fill type"
            items={tabs().map((item) => ({
              ...item,
              icon: (
                <span class="flex items-center pr-2">
                  <Icon name={item.icon} />
                  {item.label}
                </span>
              ),
            }))}
            value={tab}
            onChange={press}
          />
        </Show>
        <Switch>
          <Match when={isShared() && tab() !== "solid"}>
            <p class="text-muted-foreground">Select one layer to edit this fill.</p>
          </Match>
          <Match when={tab() === "solid"}>
            <FillColorPicker
              fillEid={props.fillEid}
              alsoFills={props.alsoFills}
              partColor={lettersColor()}
              onPartColor={(color) => styleTexts(world, [props.nodeEid], { color })}
            />
          </Match>
          <Match when={tab() === "gradient"}>
            <GradientEditor nodeEid={props.nodeEid} fillEid={props.fillEid} />
          </Match>
          <Match when={tab() === "asset"}>
            <Show when={fitMode() === ScaleMode.CROP}>
              <FillCropEditor nodeEid={props.nodeEid} fillEid={props.fillEid} />
            </Show>
            <AssetFillTab nodeEid={props.nodeEid} fillEid={props.fillEid} />
          </Match>
        </Switch>
      </FloatingPanelContent>
    </>
  );
}

/** Old documents may still use the last two; they are offered only to those that do. */
export const FIT_MODE_OPTIONS = [
  { value: ScaleMode.COVER, label: "Fill", legacy: false },
  { value: ScaleMode.FIT, label: "Fit", legacy: false },
  { value: ScaleMode.CROP, label: "Crop", legacy: false },
  { value: ScaleMode.FILL, label: "Stretch", legacy: true },
  { value: ScaleMode.NONE, label: "Original size", legacy: true },
] as const;

/**
 * Picks how the media fit the layer. A legacy mode is listed only while it is the current one: a
 * fill at COVER is offered three entries, one at FILL four, and "Stretch" is gone once another
 * mode is chosen.
 */
function FitModeMenu(props: { nodeEid: number; fillEid: number }) {
  const world = useWorld();
  const fitMode = useDocumentValue(() => fitModeOf(world, props.fillEid));
  return (
    <DropdownMenu placement="bottom-end">
      <DropdownMenuTrigger as={TooltipIconButton} icon="media-fit-type" label="Fit mode" />
      <DropdownMenuContent>
        <For each={FIT_MODE_OPTIONS.filter(({ value, legacy }) => !legacy || value === fitMode())}>
          {({ value, label }) => (
            <DropdownMenuItem
              class="pl-0.5"
              onSelect={() => setFitMode(world, props.nodeEid, props.fillEid, value)}
            >
              <CheckSlot checked={value === fitMode()} />
              {label}
            </DropdownMenuItem>
          )}
        </For>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
