import {
  addTagRaw,
  BlendMode,
  type EditorWorld,
  entityExists,
  hasComponent,
  notePictureChange,
  removeTagRaw,
  touchEntity,
} from "@document/world/core";
import { MIXED, type Shared } from "@ui/controls/reading";
import { Icon } from "@ui/icons";
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from "@ui/kit";
import { onCleanup } from "solid-js";

/** The blend modes as lists offer them, in families. */
const BLEND_MODE_FAMILIES: readonly (readonly (keyof typeof BlendMode)[])[] = [
  ["SOURCE_OVER"],
  ["DARKEN", "MULTIPLY", "COLOR_BURN"],
  ["LIGHTEN", "SCREEN", "COLOR_DODGE"],
  ["OVERLAY", "SOFT_LIGHT", "HARD_LIGHT"],
  ["DIFFERENCE", "EXCLUSION"],
  ["HUE", "SATURATION", "COLOR", "LUMINOSITY"],
];

const blendModeLabel = (name: keyof typeof BlendMode): string =>
  name === "SOURCE_OVER" ? "Normal" : name[0] + name.slice(1).toLowerCase().replace("_", " ");

interface BlendChoice {
  mode: BlendMode;
  label: string;
  startsFamily: boolean;
}
export const BLEND_CHOICES: readonly BlendChoice[] = BLEND_MODE_FAMILIES.flatMap((family, at) =>
  family.map((name, place) => ({
    mode: BlendMode[name],
    label: blendModeLabel(name),
    startsFamily: at > 0 && place === 0,
  })),
);

/**
 * Shows blend modes on the canvas that nobody has chosen yet. Nothing is recorded, and each layer gets its own
 * mode back.
 */
export function createBlendPreview(world: EditorWorld) {
  const { Appearance } = world.components;
  const stored = Appearance.blendMode as (BlendMode | undefined)[];
  const own = new Map<number, { mode: BlendMode | undefined; isStored: boolean }>();
  const shown = new Map<number, BlendMode>();
  const end = () => {
    if (own.size) notePictureChange();
    for (const [eid, { mode, isStored }] of own) {
      // Somebody else has chosen one meanwhile.
      if (stored[eid] !== shown.get(eid)) continue;
      stored[eid] = mode;
      // An undo can have taken the layer back while the menu was open.
      if (!entityExists(world, eid)) continue;
      if (!isStored) removeTagRaw(world, eid, Appearance);
      // Whatever else was changed meanwhile may have stored the mode that was only shown.
      touchEntity(world, eid);
    }
    own.clear();
    shown.clear();
  };
  onCleanup(end);
  return {
    show(layers: Iterable<number>, mode: BlendMode): void {
      for (const eid of layers) {
        if (!own.has(eid)) {
          own.set(eid, { mode: stored[eid], isStored: hasComponent(world, eid, Appearance) });
          addTagRaw(world, eid, Appearance);
        }
        // What somebody else has chosen since is the layer's own.
        else if (stored[eid] !== shown.get(eid)) own.set(eid, { mode: stored[eid], isStored: true });
        stored[eid] = mode;
        shown.set(eid, mode);
      }
      notePictureChange();
    },
    end,
    /** The mode that a layer really has. */
    modeOf: (eid: number): BlendMode =>
      (own.has(eid) ? own.get(eid)!.mode : stored[eid]) ?? BlendMode.SOURCE_OVER,
  };
}
export type BlendPreview = ReturnType<typeof createBlendPreview>;

/** The list of blend modes for layers; the canvas shows the one under the pointer. */
export function BlendModeSelect(props: {
  label: string;
  value: Shared<BlendMode> | undefined;
  preview: BlendPreview;
  layers: Iterable<number>;
  onChange: (mode: BlendMode) => void;
}) {
  const chosen = () => BLEND_CHOICES.find(({ mode }) => mode === props.value) ?? null;
  const show = (mode: BlendMode) => props.preview.show(props.layers, mode);
  return (
    <Select<BlendChoice>
      class="flex-1"
      value={chosen()}
      options={BLEND_CHOICES as BlendChoice[]}
      optionValue="mode"
      optionTextValue="label"
      disallowEmptySelection
      gutter={4}
      placeholder={<span class="text-muted-foreground">{props.value === MIXED ? "Mixed" : ""}</span>}
      onOpenChange={(open) => !open && props.preview.end()}
      onChange={(choice) => {
        props.preview.end();
        if (choice && choice.mode !== props.value) props.onChange(choice.mode);
      }}
      itemComponent={(item) => (
        <SelectItem
          item={item.item}
          class={
            item.item.rawValue.startsFamily
              ? "mt-[9px] before:absolute before:-top-[5px] before:-inset-x-[3px] before:h-px before:bg-border"
              : ""
          }
          onPointerEnter={() => show(item.item.rawValue.mode)}
          onFocus={() => show(item.item.rawValue.mode)}
        >
          {item.item.rawValue.label}
        </SelectItem>
      )}
    >
      <SelectTrigger aria-label={props.label} class="pl-0">
        <Icon name="blending-mode-default" class="text-muted-foreground" />
        <SelectValue<BlendChoice>>{(state) => state.selectedOption()?.label}</SelectValue>
      </SelectTrigger>
      <SelectContent />
    </Select>
  );
}
