/*
 * Shows one fill of a template as a row with a swatch, a copy and paste menu and a floating panel
 * to edit it. The fill itself belongs to the parent: each edit merges into the given value and
 * goes out whole through `onChange`. The field keeps only whether its panel is open and whether a
 * picture is being looked for. Scenes are stored like pictures, as a reference in the asset id, so
 * names, swatches and pasting first ask whether the id stands for a scene.
 */
import {
  ensureEntityKey,
  entityDisplayName,
  findEntityByKey,
  frameReference,
  referencedFrameKey,
} from "@document/commands";
import { assetsRevision } from "@document/sources";
import { colorIntToHex, parseColorValue } from "@document/world/colour";
import { ASSET_KIND_FILTERS, ProjectAssetPicker } from "@editor/paints";
import { gradientBarCss } from "@editor/paints/gradient/css";
import { MediaTile } from "@library/tiles";
import { canConnectScene } from "@templates/programs";
import type { TemplateFill } from "@templates/registry/fills";
import {
  ColorPicker,
  FloatingPanel,
  FloatingPanelClose,
  FloatingPanelContent,
  FloatingPanelHeader,
  FloatingPanelSeparator,
  FloatingPanelTitle,
  LabelledRow,
  PaintField,
  SegmentedToggle,
  useDocumentValue,
  useSliderTransaction,
  useWorld,
} from "@ui/controls";
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuTrigger,
  TooltipIconButton,
} from "@ui/kit";
import { createEffect, createSignal, For, type JSX, Match, Show, Switch } from "solid-js";
import { EDIT_LABEL } from "../edited-template";
import { setTemplatePickerRequest } from "../picker-request";
import { otherScenes } from "../slots/more-ways-to-add";
import { SceneThumbnail } from "../slots/scene-thumbnail";
import { firstGradient, placedStops } from "./gradient-edits";
import { TemplateGradientEditor } from "./template-gradient-editor";

/**
 * Shared by all fields, so a fill copied in one can be pasted in another, even after the first is
 * gone.
 */
const [copied, setCopied] = createSignal<TemplateFill | null>(null);

/**
 * There is no tab for the mode "none": such a fill opens on the colour tab.
 */
const TABS = [
  { value: "color", label: "Color" },
  { value: "gradient", label: "Gradient" },
  { value: "image", label: "Picture" },
] as const;
type Tab = (typeof TABS)[number]["value"];

export interface TemplateFillFieldProps {
  label: string;
  value: TemplateFill;
  onChange: (value: TemplateFill) => void;
  /** Only pictures and scenes can be chosen. */
  imageOnly?: boolean;
  /** Other scenes can be chosen as pictures. */
  frames?: boolean;
  /** The template itself, which is no picture for it. */
  host: number;
  /** Makes a small picture of what stands where nothing is chosen. */
  fallbackSwatch?: () => JSX.Element;
  /** Somebody wants to choose another picture here. */
  isRequested?: boolean;
  /** Stands behind the field, such as a switch. */
  trailing?: JSX.Element;
}

/** A colour, a gradient, a picture or another scene for a part of a template. */
export function TemplateFillField(props: TemplateFillFieldProps) {
  const world = useWorld();
  const [isOpen, setOpen] = createSignal(false);
  /** The list of pictures shows before one is chosen; the fill stays until then. */
  const [isPicking, setPicking] = createSignal(false);
  // Set once the row is rendered. The panel is anchored to it, and a request scrolls to it.
  let row!: HTMLElement;
  // Lays the change over the whole present fill, so what the other modes use stays in it. Any real
  // change also ends the search for a picture.
  const change = (next: Partial<TemplateFill>) => {
    setPicking(false);
    props.onChange({ ...props.value, ...next });
  };
  const tab = (): Tab => {
    // Comes before the mode, because the fill still has its old mode while a picture is being
    // looked for.
    if (isPicking() || props.imageOnly) return "image";
    return props.value.mode === "none" ? "color" : props.value.mode;
  };
  // Without a gradient of its own, a fill shows one made of its two colours. It goes out with the
  // fill only when the tab is chosen or the gradient is edited.
  const gradient = () => props.value.gradient ?? firstGradient(props.value);
  const choose = (next: Tab) => {
    // Going to the picture tab without a picture changes only the view. Otherwise the fill would
    // turn to a picture that is not there. If an earlier picture is still known, it comes back at
    // once.
    if (next === "image" && !props.value.assetId) setPicking(true);
    else change(next === "gradient" ? { mode: next, gradient: gradient() } : { mode: next });
  };
  // Changes the mode alone, so the colours, the gradient and the picture are still in the fill
  // that goes out.
  const clear = () => change({ mode: "none" });
  /** The copied fill where it fits: it may be from another project, or a scene that would show itself here. */
  const pasted = (): TemplateFill | null => {
    const fill = copied();
    // Also covers an empty clipboard, which gives null either way. A field for pictures takes a
    // copied "none" but no colour or gradient.
    if (fill?.mode !== "image") return props.imageOnly && fill?.mode !== "none" ? null : fill;
    const key = referencedFrameKey(fill.assetId);
    // Without a frame key the id names an asset, which has to exist in this project.
    if (key === null) return world.assets.has(fill.assetId ?? "") ? fill : null;
    const scene = findEntityByKey(world, key);
    // A scene needs a field that allows scenes, has to be found in this document, and must be one
    // that this template can connect to.
    return props.frames && scene !== null && canConnectScene(world, props.host, scene) ? fill : null;
  };
  const paste = () => {
    const fill = pasted();
    if (!fill) return;
    setPicking(false);
    // A pasted colour or gradient keeps the picture that this field had. For example, a gradient
    // pasted over a photo leaves the id of the photo in the fill, and not that of the field it was
    // copied from.
    const assetId = fill.mode === "image" ? fill.assetId : props.value.assetId;
    // The clone keeps the copied fill apart from the one handed on, so it can be pasted again
    // unchanged.
    props.onChange({ ...structuredClone(fill), assetId });
  };
  // A colour that cannot be read shows as black.
  const color = () => parseColorValue(props.value.color) ?? 0;
  // Undefined means a plain colour, and `swatch` relies on that to add no picture of its own. A
  // scene is looked for before an asset; an id that leads to neither is called missing.
  const name = useDocumentValue(() => {
    const { mode, assetId } = props.value;
    if (mode === "color") return undefined;
    if (mode === "gradient") return "Gradient";
    if (mode === "none") return props.fallbackSwatch ? "Default" : "None";
    const key = referencedFrameKey(assetId);
    const scene = key === null ? null : findEntityByKey(world, key);
    if (scene !== null) return entityDisplayName(world, scene);
    return world.assets.get(assetId ?? "")?.name ?? "Missing picture";
  });
  createEffect(() => {
    if (!props.isRequested) return;
    // Cleared first, so that a request is answered once and does not open the panel again later.
    setTemplatePickerRequest(null);
    row.scrollIntoView({ block: "center" });
    setOpen(true);
  });
  const step = useSliderTransaction();
  const swatch = () => {
    if (name() === undefined) return undefined;
    // What the template draws itself shows only while nothing is chosen; other fills get the
    // general swatch.
    if (props.value.mode === "none" && props.fallbackSwatch) return props.fallbackSwatch();
    return <Swatch fill={props.value} />;
  };

  return (
    <LabelledRow
      ref={(element) => {
        row = element;
      }}
      label={props.label}
    >
      <ContextMenu>
        <ContextMenuTrigger as="div" class="flex min-w-0 flex-1">
          <PaintField
            color={color()}
            label={props.label}
            name={name()}
            swatch={swatch()}
            onChangeColor={(next) => change({ mode: "color", color: colorIntToHex(next) })}
            onClick={() => setOpen((is) => !is)}
          />
        </ContextMenuTrigger>
        <ContextMenuContent>
          <ContextMenuItem onSelect={() => setCopied(structuredClone(props.value))}>Copy</ContextMenuItem>
          <ContextMenuItem disabled={!pasted()} onSelect={paste}>
            Paste
          </ContextMenuItem>
          <Show when={props.value.mode !== "none"}>
            <ContextMenuSeparator />
            <ContextMenuItem onSelect={clear}>
              {props.fallbackSwatch ? "Reset to default" : "Clear"}
            </ContextMenuItem>
          </Show>
        </ContextMenuContent>
      </ContextMenu>
      {props.trailing}
      <FloatingPanel open={isOpen()} anchorRef={() => row}>
        <FloatingPanelHeader>
          <FloatingPanelTitle>{props.label}</FloatingPanelTitle>
          <Show when={props.value.mode !== "none"}>
            <TooltipIconButton icon="close-remove-small" label="Remove" onClick={clear} />
          </Show>
          <FloatingPanelClose onClose={() => setOpen(false)} />
        </FloatingPanelHeader>
        <FloatingPanelSeparator />
        <FloatingPanelContent>
          <Show when={!props.imageOnly}>
            <SegmentedToggle class="flex-none" label="Fill type" items={TABS} value={tab} onChange={choose} />
          </Show>
          <Switch>
            <Match when={tab() === "color"}>
              <ColorPicker
                color={color()}
                opacity={1}
                withoutOpacity
                onColorChange={(next) => change({ mode: "color", color: colorIntToHex(next) })}
                onOpacityChange={() => {}}
                onBeginChange={step.begin}
                onEndChange={step.end}
              />
            </Match>
            <Match when={tab() === "gradient"}>
              <TemplateGradientEditor
                value={gradient()}
                onChange={(next) => change({ mode: "gradient", gradient: next })}
              />
            </Match>
            <Match when={tab() === "image"}>
              <ProjectAssetPicker
                selectedAssetId={props.value.assetId ?? undefined}
                acceptsAsset={({ type }) => type === "IMAGE"}
                filterOptions={ASSET_KIND_FILTERS.filter(({ value }) => value === "IMAGE")}
                onSelect={({ id }) => change({ mode: "image", assetId: id })}
                onImported={([asset]) => change({ mode: "image", assetId: asset.id })}
              />
              <Show when={props.frames}>
                <SceneCards
                  host={props.host}
                  chosen={props.value.assetId}
                  onChoose={(assetId) => change({ mode: "image", assetId })}
                />
              </Show>
            </Match>
          </Switch>
        </FloatingPanelContent>
      </FloatingPanel>
    </LabelledRow>
  );
}

/** The small picture of a fill that is no plain colour. */
function Swatch(props: { fill: TemplateFill }) {
  const world = useWorld();
  const asset = () => {
    assetsRevision(world);
    return props.fill.mode === "image" ? world.assets.get(props.fill.assetId ?? "") : undefined;
  };
  const scene = useDocumentValue(() => {
    const key = props.fill.mode === "image" ? referencedFrameKey(props.fill.assetId) : null;
    return key === null ? null : findEntityByKey(world, key);
  });
  // Stops are sorted by offset for the CSS, since their list keeps the order in which they were
  // added. Other modes give undefined and leave the muted background.
  const background = () => {
    const { mode, gradient } = props.fill;
    return mode === "gradient"
      ? gradientBarCss(placedStops(gradient ?? firstGradient(props.fill)))
      : undefined;
  };
  // An asset and a scene are looked up separately, and what is found is drawn over the background.
  // With neither, the muted square remains.
  return (
    <span
      class="relative block size-4 overflow-hidden rounded-xs bg-muted"
      style={{ background: background() }}
    >
      <Show when={asset()}>{(found) => <MediaTile asset={found()} size={{ width: 16, height: 16 }} />}</Show>
      <Show when={scene() !== null}>
        <SceneThumbnail scene={scene()!} />
      </Show>
    </span>
  );
}

/**
 * Offers the other scenes as pictures. A scene gets its key at the latest when it is chosen,
 * because the stored reference is made from that key. Key and choice share one transaction, so a
 * single undo takes back both.
 */
function SceneCards(props: { host: number; chosen: string | null; onChoose: (assetId: string) => void }) {
  const world = useWorld();
  const { Key } = world.components;
  // Read once when the cards are made, so the list is as old as this showing of the picture tab.
  const scenes = otherScenes(world, props.host);
  return (
    <Show when={scenes.length}>
      <span class="text-muted-foreground">Scenes</span>
      <div class="grid shrink-0 grid-cols-2 gap-2">
        <For each={scenes}>
          {(scene) => (
            <button
              type="button"
              title={entityDisplayName(world, scene)}
              aria-pressed={props.chosen === frameReference(Key[scene] ?? "")}
              class="group/scene flex min-w-0 flex-col gap-1 text-left"
              onClick={() =>
                world.history.transaction(EDIT_LABEL, () =>
                  props.onChoose(frameReference(ensureEntityKey(world, scene))),
                )
              }
            >
              <span class="relative aspect-video w-full overflow-hidden rounded-lg bg-muted group-aria-pressed/scene:outline-2 group-aria-pressed/scene:outline-ring">
                <SceneThumbnail scene={scene} contain />
              </span>
              <span class="truncate text-muted-foreground">{entityDisplayName(world, scene)}</span>
            </button>
          )}
        </For>
      </div>
    </Show>
  );
}
