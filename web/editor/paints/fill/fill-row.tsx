/*
 * Renders fills as single rows whose edits reach this fill and those of other layers that follow
 * it. FillRow wraps the context menu around FillPaintRow, which edits colour and opacity in place.
 * ImageTintRow works apart from them: it finds one image among the fills it is given and recolours
 * it by setting a Color component, which is detached again to return to the drawing's own colour.
 */
import { toggleHidden } from "@canvas/edit/appearance";
import { selectedLettersColor, styleTexts } from "@canvas/tools/text/text-writer";
import { useLiveField } from "@document/live";
import { NEW_FILL_COLOR } from "@document/paints";
import { replaceTrackKeyframes } from "@document/world/animation";
import { colorIntToHex, parseColorValue } from "@document/world/colour";
import { deleteEntity, detachComponent, hasComponent, PaintKind, setComponent } from "@document/world/core";
import { LayerKey, MenuRow } from "@editor/layers";
import { toHundredths } from "@ground/basics";
import { detectSvgTint } from "@picture/media/shown";
import {
  ColorField,
  KeyframeToggle,
  LabelledRow,
  PaintField,
  pacedReader,
  useDocumentValue,
  useSliderTransaction,
  useWorld,
} from "@ui/controls";
import { ContextMenuItem, ContextMenuSeparator, TooltipIconButton } from "@ui/kit";
import { createResource, Show } from "solid-js";
import { paintKindLabel, paintLabel } from "./labels";
import { PaintThumbnail } from "./paint-thumbnail";

/** One fill of a layer, with its menu at the right mouse button. */
export function FillRow(props: {
  nodeEid: number;
  fillEid: number;
  /** Fills of other layers whose colour and opacity follow this one's. */
  alsoFills?: readonly number[];
  onSelect: () => void;
  /**
   * Replaces the menu's own deletion, which covers fillEid alone; a caller with alsoFills decides
   * here what becomes of those.
   */
  onRemove?: () => void;
  /**
   * The two move items appear together, and only if both callbacks are given.
   */
  onMoveUp?: () => void;
  onMoveDown?: () => void;
}) {
  const world = useWorld();
  const { Hidden, Paint } = world.components;
  const kind = useLiveField(Paint, () => props.fillEid, PaintKind.SOLID);
  const isHidden = useDocumentValue(() => hasComponent(world, props.fillEid, Hidden));
  // The state of fillEid is passed for the whole group, so a group of hidden and visible fills is
  // judged by this one.
  const toggle = () => toggleHidden(world, [props.fillEid, ...(props.alsoFills ?? [])], isHidden());
  return (
    <MenuRow
      label={paintKindLabel(kind())}
      class={isHidden() ? "opacity-50" : undefined}
      menu={
        <>
          <Show when={props.onMoveUp && props.onMoveDown}>
            <ContextMenuItem onSelect={() => props.onMoveUp?.()}>Move up</ContextMenuItem>
            <ContextMenuItem onSelect={() => props.onMoveDown?.()}>Move down</ContextMenuItem>
            <ContextMenuSeparator />
          </Show>
          <ContextMenuItem onSelect={toggle}>{isHidden() ? "Unhide" : "Hide"}</ContextMenuItem>
          <ContextMenuSeparator />
          <ContextMenuItem
            onSelect={() => (props.onRemove ? props.onRemove() : deleteEntity(world, props.fillEid))}
          >
            Delete
          </ContextMenuItem>
        </>
      }
    >
      <FillPaintRow
        nodeEid={props.nodeEid}
        fillEid={props.fillEid}
        alsoFills={props.alsoFills}
        onClick={props.onSelect}
      />
    </MenuRow>
  );
}

/** A paint in one line: its picture, its colour or name, and its opacity. */
export function FillPaintRow(props: {
  nodeEid: number;
  fillEid: number;
  alsoFills?: readonly number[];
  onClick: () => void;
}) {
  const world = useWorld();
  const { Appearance, Color, Computed, Paint } = world.components;
  const fill = () => props.fillEid;
  const kind = useLiveField(Paint, fill, PaintKind.SOLID);
  // Colour and opacity are shown from Computed, whereas edits are written to Color and Appearance.
  const color = useLiveField(Computed.color, fill, NEW_FILL_COLOR);
  const opacity = useLiveField(Computed.opacity, fill, 1);
  /** Null for pictures of several layers that aren't the same. */
  const name = useDocumentValue(
    pacedReader(world, () => {
      // One follower with another label is enough for null: "a.png" beside "b.png" gives null,
      // which the row shows as "Mixed" with an empty swatch. Without alsoFills the optional call
      // is undefined and the own label stands.
      const own = paintLabel(world, props.fillEid);
      return props.alsoFills?.some((fill) => paintLabel(world, fill) !== own) ? null : own;
    }),
  );
  const isSolid = () => kind() === PaintKind.SOLID;
  const drag = useSliderTransaction("Edit paint opacity");
  // When this isn't null it wins twice: the field shows it in place of the fill's colour, and a
  // new colour goes to the text of this node instead of to the fills.
  const lettersColor = useDocumentValue(() => selectedLettersColor(world, props.nodeEid, props.fillEid));
  const fills = () => [props.fillEid, ...(props.alsoFills ?? [])];
  // The transaction encloses the whole loop, so an edit across several layers is one step in the
  // history.
  const writeAll = (label: string, write: (fill: number) => void) =>
    world.history.transaction(label, () => {
      for (const fill of fills()) write(fill);
    });
  // A solid paint passes no name or label, so undefined must stay distinct from the null that
  // means "Mixed". The keyframe button takes the colour along with the opacity for solid paints
  // only, as other kinds have no colour to edit in this row.
  return (
    <PaintField
      color={lettersColor() ?? color()}
      opacity={opacity()}
      name={isSolid() ? undefined : (name() ?? "Mixed")}
      label={isSolid() ? undefined : paintKindLabel(kind()).toLowerCase()}
      swatch={
        <Show
          when={isSolid() || name() !== null}
          fallback={<span class="block size-4 rounded-xs bg-muted" />}
        >
          <PaintThumbnail fill={props.fillEid} />
        </Show>
      }
      onClick={() => props.onClick()}
      onChangeColor={(next) => {
        if (lettersColor() !== null) styleTexts(world, [props.nodeEid], { color: next });
        else writeAll("Edit paint color", (fill) => setComponent(world, fill, Color, next));
      }}
      onChangeOpacity={(next) =>
        writeAll("Edit paint opacity", (fill) =>
          setComponent(world, fill, Appearance, { opacity: toHundredths(next) }),
        )
      }
      onStartTransaction={drag.begin}
      onEndTransaction={drag.end}
      keyframe={
        <KeyframeToggle
          target={fills()}
          property="opacity"
          alsoProperties={isSolid() ? ["color"] : undefined}
        />
      }
    />
  );
}

/** Colours the topmost picture among the fills, when it is a drawing in one colour. */
export function ImageTintRow(props: { fillEids: readonly number[] }) {
  const world = useWorld();
  const { AssetId, Color, Computed, Paint } = world.components;
  // The last fill in the list is the topmost. Other kinds above the image are passed over: for
  // IMAGE, IMAGE, SOLID the second entry is taken. Without an image this is undefined and the row
  // stays away.
  const target = useDocumentValue(() => props.fillEids.findLast((fill) => Paint[fill] === PaintKind.IMAGE));
  const assetId = useLiveField(AssetId, target, "");
  // The asset id is part of the source although the detection uses only the fill: a new file in
  // the same fill must be examined again. An undefined source keeps the detection from running.
  const [tint] = createResource(
    () => {
      const fill = target();
      return fill !== undefined && assetId() ? { fill, asset: assetId() } : undefined;
    },
    ({ fill }) => detectSvgTint(world, fill),
    { initialValue: { tintable: false, isShown: false, color: "#000000" } },
  );
  // Having the component is what counts, not its value: a tint equal to the drawing's own colour
  // can still be reset.
  const isTinted = useDocumentValue(() => {
    const fill = target();
    return fill !== undefined && hasComponent(world, fill, Color);
  });
  const color = useLiveField(Computed.color, target, 0);
  const drag = useSliderTransaction("Color");
  // Clears the colour track with an empty list and then detaches Color, so that neither keyframes
  // nor a fixed tint remain. After that isTinted is false and the field falls back to the detected
  // colour.
  const reset = (fill: number) =>
    world.history.transaction("Reset color", () => {
      replaceTrackKeyframes(world, fill, "color", []);
      detachComponent(world, fill, Color);
    });
  // Reading latest keeps the previous result while a new detection loads, so the row doesn't
  // vanish in between. A drawing that isn't tintable keeps the row while it is shown and still has
  // a tint, which leaves the reset within reach. The target stands last in the condition because
  // Show hands that value on as fill.
  return (
    <Show when={(tint.latest.tintable || (tint.latest.isShown && isTinted())) && target()}>
      {(fill) => (
        <LabelledRow label="Color">
          <ColorField
            inline
            label="Color"
            value={isTinted() ? colorIntToHex(color()) : ""}
            fallback={tint.latest.color}
            onChange={(text) => {
              // Text that is no colour gives null and is ignored. The test is against null and not
              // for truth, since 0 is a number too.
              const next = parseColorValue(text);
              if (next !== null) setComponent(world, fill(), Color, next);
            }}
            onDragStart={drag.begin}
            onDragEnd={drag.end}
          />
          <LayerKey
            layer={fill()}
            channel="color"
            beforeKey={() => {
              // What is keyed is the colour that the drawing shows, which it has of itself so far.
              const own = parseColorValue(tint.latest.color);
              // Only a drawing without a tint gets its detected colour written; an existing tint
              // is left as it is for the key.
              if (own !== null && !hasComponent(world, fill(), Color))
                setComponent(world, fill(), Color, own);
            }}
          />
          <TooltipIconButton
            icon="undo-3"
            label="Reset color"
            disabled={!isTinted()}
            onClick={() => reset(fill())}
          />
        </LabelledRow>
      )}
    </Show>
  );
}
