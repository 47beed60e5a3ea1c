/*
 * Lists the layout guides of a scene and edits their kind, measures, look and visibility. The
 * LayoutGuides component of the scene is the one store: an edit takes the current list, makes a
 * changed copy and writes the whole list back through writeGuides, after which the rows and the
 * open panel follow. Rows choose the kind, and a side panel edits one guide at a time. A guide has
 * to keep its id through every edit, because replacing, removing and the open panel all find it by
 * id.
 */
import {
  createLayoutGuide,
  type GuideType,
  getLayoutGuideHost,
  LAYOUT_GUIDE_DEFAULTS,
  LAYOUT_GUIDE_PRESETS,
  type LayoutGuide,
  layoutGuideLabel,
  layoutGuidesVisible,
  toggleLayoutGuidesVisible,
} from "@canvas/guides";
import { commandKeys } from "@document/commands";
import {
  detachComponent,
  type EditorWorld,
  hasComponent,
  type LayoutGuideEntry,
  setComponent,
} from "@document/world/core";
import {
  firstOf,
  JoinedFields,
  LabelledRow,
  NumberField,
  PaintField,
  PanelSection,
  useDocumentValue,
  useWorld,
} from "@ui/controls";
import {
  Select,
  SelectContent,
  SelectItem,
  SelectSection,
  SelectTrigger,
  SelectValue,
  TooltipIconButton,
} from "@ui/kit";
import { createSignal, For, Index, Show } from "solid-js";
import { ColorPanel, SidePanel } from "../../layers";

/**
 * Shared by all scenes without guides, so that reading twice gives the same array and not a new
 * empty one that looks like a change.
 */
const NO_GUIDES: readonly LayoutGuide[] = [];
/**
 * Keeps platform choices apart from plain kinds in the one list of values: a preset with the id
 * "grid" would become "preset:grid" and not be taken for the kind.
 */
const PRESET = "preset:";

interface GuideChoice {
  /**
   * Either a guide type as it is, or PRESET followed by the id of a preset. changeKind tells them
   * apart by the prefix.
   */
  value: string;
  label: string;
}
const TYPES: readonly GuideType[] = ["grid", "divisions", "margins", "center"];
const CHOICES: { label: string; choices: GuideChoice[] }[] = [
  { label: "Guides", choices: TYPES.map((type) => ({ value: type, label: layoutGuideLabel({ type }) })) },
  {
    label: "Platforms",
    choices: LAYOUT_GUIDE_PRESETS.map(({ id, label }) => ({ value: PRESET + id, label })),
  },
];

/**
 * Rounds first and limits afterwards. In a range of 1 to 24, 7.6 becomes 8, 30 becomes 24 and 0.4
 * becomes 1. An infinite upper end sets no limit.
 */
const clamped = (value: number, least: number, most: number) =>
  Math.min(most, Math.max(least, Math.round(value)));

const guidesOf = (world: EditorWorld, scene: number): readonly LayoutGuide[] => {
  const { LayoutGuides } = world.components;
  // Without the component the scene has no guides, whatever its slot in entries holds.
  if (!hasComponent(world, scene, LayoutGuides)) return NO_GUIDES;
  // The cast checks nothing at run time: the stored entries have to keep the shape of LayoutGuide,
  // here and in writeGuides.
  return (LayoutGuides.entries[scene] ?? NO_GUIDES) as unknown as readonly LayoutGuide[];
};

/** Guides are aids like the zoom: changing them is no undo step. */
function writeGuides(world: EditorWorld, scene: number, guides: readonly LayoutGuide[]): void {
  const { LayoutGuides } = world.components;
  const entries = guides as unknown as LayoutGuideEntry[];
  // An empty list is not stored; the component is taken off, and only if it is there. Both calls
  // end in the same false, which a further way of writing guides would need as well.
  if (guides.length) setComponent(world, scene, LayoutGuides, { entries }, false);
  else if (hasComponent(world, scene, LayoutGuides)) detachComponent(world, scene, LayoutGuides, false);
}

/** The guide as the chosen kind makes it; null when nothing changes. */
function changeKind(
  world: EditorWorld,
  scene: number,
  guide: LayoutGuide,
  value: string,
): LayoutGuide | null {
  // Both ways below carry over id and visible, so the row stays in its place, an open panel stays
  // open and a hidden guide stays hidden.
  const { id, visible, color, opacity } = guide;
  if (!value.startsWith(PRESET)) {
    // A guide with a label came from a platform preset. Choosing the plain type that it is built
    // on is therefore still a change, as it sheds the label.
    if (value === guide.type && !guide.label) return null;
    // Lines as dark as a platform's shade could hardly be seen.
    const look = guide.overlay ? {} : { color, opacity };
    // The kept fields come last and win over those of the new guide. Measures are not kept: a grid
    // turned into margins and back has the starting size again.
    return { ...createLayoutGuide(value as GuideType), id, visible, ...look };
  }
  const preset = LAYOUT_GUIDE_PRESETS.find((known) => PRESET + known.id === value);
  const { Computed } = world.components;
  const [width, height] = [Computed.width[scene] ?? 0, Computed.height[scene] ?? 0];
  // Presets are built from the size of the scene, so nothing changes while a side is 0 or not a
  // number, nor when no preset has the chosen id.
  if (!preset || !(width > 0 && height > 0)) return null;
  // Here the preset comes last, so its own colour and opacity replace the old ones. Its measures
  // are those for the scene's size at this moment.
  return { id, visible, ...preset.build(width, height) };
}

/** The guides of the selected frame. */
export function LayoutGuidesHost(props: { selection: ReadonlySet<number> }) {
  const world = useWorld();
  const scene = useDocumentValue(() => getLayoutGuideHost(world, firstOf(props.selection)));
  // Keyed by the scene, so another scene gets a new section, and the open guide of the last one is
  // forgotten.
  return (
    <Show when={scene() !== null && scene()} keyed>
      {(eid) => <LayoutGuidesSection eid={eid} />}
    </Show>
  );
}

export function LayoutGuidesSection(props: { eid: number }) {
  const world = useWorld();
  const guides = useDocumentValue(() => guidesOf(world, props.eid));
  // An id and not an index, since removing a guide moves the ones below it up.
  const [openId, setOpenId] = createSignal<string | null>(null);
  // Undefined once the guide is removed, which closes the panel without a reset of openId.
  const open = () => guides().find(({ id }) => id === openId());
  // Filled in by the ref of the section below. The panel gets a function that reads it, as the
  // element is not there yet at this point.
  let header: HTMLElement | undefined;
  let added: string | undefined;

  const add = () => {
    const guide = createLayoutGuide("grid");
    // Noted before the write, because the write can build the new row, whose ref compares its id
    // with this one.
    added = guide.id;
    write([...guides(), guide]);
  };
  const write = (next: readonly LayoutGuide[]) => writeGuides(world, props.eid, next);
  const replace = (id: string, guide: LayoutGuide | null) => {
    // Null from changeKind means no change, so nothing is written. Otherwise the guide keeps its
    // position in the list.
    if (guide) write(guides().map((other) => (other.id === id ? guide : other)));
  };
  const update = (id: string, change: Partial<LayoutGuide>) => {
    // Starts from the guide as it is now, so earlier edits are kept, and a change that comes in
    // after the guide was removed is dropped.
    const guide = guides().find((other) => other.id === id);
    if (!guide) return;
    const next = { ...guide, ...change };
    // A change can carry label: undefined to take the label off. The key is deleted, so the stored
    // guide looks like one that never had a label.
    if (next.label === undefined) delete next.label;
    replace(id, next);
  };

  return (
    <>
      <PanelSection
        ref={(element) => {
          header = element;
        }}
        title="Layout guide"
        actions={
          <>
            <Show when={guides().length}>
              <TooltipIconButton
                icon={layoutGuidesVisible() ? "eye-on" : "eye-off"}
                label={layoutGuidesVisible() ? "Hide guides" : "Show guides"}
                shortcut={commandKeys("toggle-layout-guides")}
                onClick={toggleLayoutGuidesVisible}
              />
            </Show>
            <TooltipIconButton icon="plus-add" label="Add layout guide" onClick={add} />
          </>
        }
      >
        <Index each={guides()}>
          {(guide) => (
            <GuideRow
              ref={(row) => {
                // Only the guide added last by the plus button is scrolled to; rows built when the
                // section opens find added undefined. A ref runs before the row is in the page,
                // hence the wait for the next frame.
                if (guide().id === added)
                  requestAnimationFrame(() => row.scrollIntoView({ block: "nearest" }));
              }}
              guide={guide()}
              isOpen={guide().id === openId()}
              onOpen={() => setOpenId((id) => (id === guide().id ? null : guide().id))}
              onKind={(value) => replace(guide().id, changeKind(world, props.eid, guide(), value))}
              onToggle={() => update(guide().id, { visible: !guide().visible })}
              onRemove={() => write(guides().filter(({ id }) => id !== guide().id))}
            />
          )}
        </Index>
      </PanelSection>
      {/* Another guide's settings open without the colour panel of the one before. */}
      <Show when={open()?.id} keyed>
        {(id) => (
          <Show when={open()}>
            {(guide) => (
              <GuideSettings
                guide={guide()}
                anchor={() => header}
                onChange={(change) => update(id, change)}
                onClose={() => setOpenId(null)}
              />
            )}
          </Show>
        )}
      </Show>
    </>
  );
}

function GuideRow(props: {
  ref: (row: HTMLElement) => void;
  guide: LayoutGuide;
  isOpen: boolean;
  onOpen: () => void;
  onKind: (value: string) => void;
  onToggle: () => void;
  onRemove: () => void;
}) {
  const chosen = () => {
    const { label, type } = props.guide;
    const all = CHOICES.flatMap(({ choices }) => choices);
    // A guide does not store which preset made it, so the label is what identifies it. Only
    // platform choices are compared, which keeps a label from matching the name of a plain kind.
    const preset = all.find((choice) => choice.value.startsWith(PRESET) && choice.label === label);
    // Without a matching label the guide counts as its plain type. Values with the prefix never
    // equal a type, so the search over all choices is exact.
    return preset ?? all.find(({ value }) => value === type) ?? null;
  };
  // The closed select shows the guide's own label and not that of the matched choice, so it has a
  // text even when no choice matches.
  return (
    <LabelledRow ref={props.ref} class={props.guide.visible ? undefined : "opacity-50"}>
      <TooltipIconButton
        icon="view.grid"
        label="Guide settings"
        pressed={props.isOpen}
        onClick={() => props.onOpen()}
      />
      <Select<GuideChoice, (typeof CHOICES)[number]>
        value={chosen()}
        options={CHOICES}
        optionValue="value"
        optionTextValue="label"
        optionGroupChildren="choices"
        onChange={(choice) => choice && props.onKind(choice.value)}
        disallowEmptySelection
        gutter={4}
        class="flex-1"
        itemComponent={(item) => <SelectItem item={item.item}>{item.item.rawValue.label}</SelectItem>}
        sectionComponent={(section) => <SelectSection>{section.section.rawValue.label}</SelectSection>}
      >
        <SelectTrigger aria-label="Guide">
          <SelectValue<GuideChoice>>{() => layoutGuideLabel(props.guide)}</SelectValue>
        </SelectTrigger>
        <SelectContent />
      </Select>
      <TooltipIconButton
        icon={props.guide.visible ? "eye-on" : "eye-off"}
        label={props.guide.visible ? "Hide" : "Show"}
        onClick={() => props.onToggle()}
      />
      <TooltipIconButton icon="close-remove-small" label="Remove" onClick={() => props.onRemove()} />
    </LabelledRow>
  );
}

/**
 * Each field named in MEASURES has to have a default, which is shown while the guide itself stores
 * no value for it.
 */
type Measure = keyof typeof LAYOUT_GUIDE_DEFAULTS;

/** Pairs of measures that stand in one row, with what a guide may store of them. */
const MEASURES: Record<GuideType, { label: string; fields: [Measure, string][]; range: [number, number] }[]> =
  {
    grid: [{ label: "Size", fields: [["size", "Size"]], range: [1, 4096] }],
    divisions: [
      { label: "Columns", fields: [["cols", "Columns"]], range: [1, 24] },
      { label: "Rows", fields: [["rows", "Rows"]], range: [1, 24] },
    ],
    margins: [
      {
        label: "Top / Bottom",
        fields: [
          ["top", "Top"],
          ["bottom", "Bottom"],
        ],
        range: [0, Number.POSITIVE_INFINITY],
      },
      {
        label: "Left / Right",
        fields: [
          ["left", "Left"],
          ["right", "Right"],
        ],
        range: [0, Number.POSITIVE_INFINITY],
      },
    ],
    center: [],
  };

function GuideSettings(props: {
  guide: LayoutGuide;
  anchor: () => HTMLElement | undefined;
  onChange: (change: Partial<LayoutGuide>) => void;
  onClose: () => void;
}) {
  // Belongs to this instance, so the colour panel is closed whenever another guide's settings
  // open.
  const [isPicking, setPicking] = createSignal(false);
  // An overlay has no measures to edit, whatever its type, and a center guide has none either;
  // both show just the colour row.
  const rows = () => (props.guide.overlay ? [] : MEASURES[props.guide.type]);
  // Used by the paint field and the colour panel alike, so both store an opacity from 0 to 1: 1.2
  // becomes 1.
  const writeOpacity = (opacity: number) => props.onChange({ opacity: Math.min(1, Math.max(0, opacity)) });
  // Editing columns, rows or a margin also drops the label, so a guide from a platform preset then
  // counts as its plain type. Size leaves the label alone. Typing 30 columns stores 24, by the
  // range of its row.
  return (
    <>
      <SidePanel
        title={layoutGuideLabel(props.guide)}
        anchor={props.anchor}
        offset={8}
        open
        onClose={props.onClose}
      >
        <For each={rows()}>
          {({ label, fields, range }) => (
            <LabelledRow label={label}>
              <JoinedFields>
                <For each={fields}>
                  {([field, name]) => (
                    <NumberField
                      aria-label={name}
                      step={1}
                      unit={field === "size" ? "px" : undefined}
                      skipEmpty
                      autoSelect
                      sliderEnabled
                      value={props.guide[field] ?? LAYOUT_GUIDE_DEFAULTS[field]}
                      onNumber={(value) =>
                        props.onChange({
                          [field]: clamped(value, ...range),
                          ...(field === "size" ? {} : { label: undefined }),
                        })
                      }
                    />
                  )}
                </For>
              </JoinedFields>
            </LabelledRow>
          )}
        </For>
        <LabelledRow label="Color">
          <PaintField
            color={props.guide.color}
            opacity={props.guide.opacity}
            onChangeColor={(color) => props.onChange({ color })}
            onChangeOpacity={writeOpacity}
            onClick={() => setPicking((isOpen) => !isOpen)}
          />
        </LabelledRow>
      </SidePanel>
      <ColorPanel
        anchor={props.anchor}
        offset={268}
        open={isPicking()}
        onClose={() => setPicking(false)}
        color={props.guide.color}
        opacity={props.guide.opacity}
        onColorChange={(color) => props.onChange({ color })}
        onOpacityChange={writeOpacity}
      />
    </>
  );
}
