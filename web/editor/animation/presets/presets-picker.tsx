/*
 * Shows the presets that suit a layer, narrowed by group and search, as cards or as a list. The
 * abilities of the layer decide what is available; from that come both the choices of the group
 * menu and the sections below it. Entries report the preset under the pointer through `onHover`
 * and the pressed one through `onPick`; what then happens to the layer is up to the owner of the
 * picker.
 */
import {
  CUSTOM_TEXT_PRESET,
  TEXT_ANIMATION_PRESETS,
  TEXT_PRESET_GROUPS,
  type TextAnimationPreset,
} from "@document/text-animator";
import {
  FloatingPanel,
  FloatingPanelClose,
  FloatingPanelHeader,
  FloatingPanelSeparator,
  FloatingPanelTitle,
  SearchField,
} from "@ui/controls";
import { Icon, isIconName } from "@ui/icons";
import { ChoiceSelect, cn, TooltipIconButton } from "@ui/kit";
import { createMemo, createSignal, For, type JSX, onCleanup, Show } from "solid-js";
import { PANEL_WIDTH } from "../panel-width";
import { AnimationPresetPreview, type PreviewSubject } from "./preset-preview";

/** Layers are mostly light or dark; both show on a middle grey, in either theme. */
const FILM_GROUND = "bg-border-input text-white";

/**
 * Belongs to the module, so the chosen view outlasts the closing of the picker.
 */
const [isList, setList] = createSignal(false);

/** What a layer has that presets may need. */
export interface LayerAbilities {
  isText: boolean;
  hasAudio: boolean;
  hasPicture: boolean;
  canDraw: boolean;
}

/** A searchable catalogue of animations, each playing on the layer or on a sample text. */
export function AnimationPresetsPicker(
  props: LayerAbilities & {
    anchor: () => HTMLElement | undefined;
    phase: "in" | "out";
    subject: PreviewSubject;
    title?: string;
    onPick: (preset: TextAnimationPreset) => void;
    /** Hears the preset under the pointer, and null when there is none. */
    onHover: (preset: TextAnimationPreset | null) => void;
    onClose: () => void;
  },
) {
  const [search, setSearch] = createSignal("");
  const [group, setGroup] = createSignal("All");
  const query = () => search().trim().toLowerCase();
  // A layer without a picture is offered audio presets alone, and those only if it has audio.
  // Otherwise a preset is dropped when it needs text, audio or drawing that the layer lacks.
  const available = createMemo(() =>
    TEXT_ANIMATION_PRESETS.filter(
      ({ textOnly, audioOnly, drawOnly }) =>
        (props.hasPicture || audioOnly) &&
        (props.isText || !textOnly) &&
        (props.hasAudio || !audioOnly) &&
        (props.canDraw || !drawOnly),
    ),
  );
  // Depends on the layer but not on the search, so the menu keeps its groups while one types.
  const groupChoices = createMemo(() =>
    ["All", ...TEXT_PRESET_GROUPS.filter((name) => available().some((preset) => preset.group === name))].map(
      (name) => ({ value: name, label: name }),
    ),
  );
  // Sections keep the order of TEXT_PRESET_GROUPS. The search looks in label and group name
  // together, so typing the name of a group finds all its available presets, and an empty query
  // matches everything. Groups left without presets are dropped, which is what lets the fallback
  // text appear.
  const groups = createMemo(() =>
    TEXT_PRESET_GROUPS.filter((name) => group() === "All" || group() === name)
      .map((name) => ({
        name,
        presets: available().filter(
          (preset) => preset.group === name && `${preset.label} ${name}`.toLowerCase().includes(query()),
        ),
      }))
      .filter(({ presets }) => presets.length),
  );
  // True while nothing narrows the list. The entry for a custom animation then heads the first
  // section, and an empty list means that the layer has nothing to offer rather than that the
  // search failed.
  const isWhole = () => !query() && group() === "All";
  // The picker can close with the pointer still on an entry, and no leave event is certain then.
  // This last null ends the hover for the listener.
  onCleanup(() => props.onHover(null));

  return (
    <FloatingPanel anchorRef={props.anchor} width={PANEL_WIDTH}>
      <FloatingPanelHeader>
        <FloatingPanelTitle>{props.title ?? "Presets"}</FloatingPanelTitle>
        <FloatingPanelClose onClose={props.onClose} />
      </FloatingPanelHeader>
      <FloatingPanelSeparator />
      <div class="flex flex-col gap-2 p-3">
        <div class="flex items-center gap-1">
          <SearchField
            class="flex-1"
            value={search()}
            onValue={setSearch}
            placeholder="Search"
            label="Search presets"
          />
          <TooltipIconButton
            icon={isList() ? "view.grid" : "view.list"}
            label={isList() ? "Show as cards" : "Show as list"}
            pressed={isList()}
            onClick={() => setList((list) => !list)}
          />
        </div>
        <ChoiceSelect
          class="flex-none"
          label="Group"
          value={group()}
          choices={groupChoices()}
          onChange={setGroup}
        />
      </div>
      <div class="flex h-108 min-h-0 flex-col gap-3 overflow-y-auto px-3 pb-3">
        <For
          each={groups()}
          fallback={
            <p class="text-muted-foreground">
              {isWhole() ? "Nothing to animate here." : "No preset matches."}
            </p>
          }
        >
          {({ name, presets }, at) => (
            <section aria-label={name}>
              <h2 class="flex h-7 items-center font-semibold">{name}</h2>
              <div classList={{ "grid grid-cols-2 gap-2": !isList(), "-mx-2 flex flex-col": isList() }}>
                <Show when={at() === 0 && isWhole()}>
                  <PresetEntry
                    preset={CUSTOM_TEXT_PRESET}
                    picture={<Icon name="plus-add" class="text-muted-foreground" />}
                    onHover={props.onHover}
                    onPick={props.onPick}
                  />
                </Show>
                <For each={presets}>
                  {(preset) => (
                    <PresetEntry
                      preset={preset}
                      onHover={props.onHover}
                      onPick={props.onPick}
                      picture={
                        <AnimationPresetPreview
                          class={cn("size-full", props.subject.kind === "layer" && FILM_GROUND)}
                          preset={preset}
                          phase={props.phase}
                          subject={props.subject}
                        />
                      }
                    />
                  )}
                </For>
              </div>
            </section>
          )}
        </For>
      </div>
    </FloatingPanel>
  );
}

/** A preset to press: a card with its picture, or a row of the list. */
function PresetEntry(props: {
  preset: TextAnimationPreset;
  /**
   * Solid passes an element given as a prop through a getter, so it is built when read. The list
   * view does not read it and thus creates no canvas and no running preview.
   */
  picture: JSX.Element;
  onHover: (preset: TextAnimationPreset | null) => void;
  onPick: (preset: TextAnimationPreset) => void;
}) {
  // Cards prefer the preset's own card name if it has one; rows show the full label. The
  // accessible name of the button is the full label in both views.
  const label = () => (isList() ? props.preset.label : (props.preset.card ?? props.preset.label));
  return (
    <button
      type="button"
      aria-label={props.preset.label}
      class="group flex min-w-0 rounded-md text-left"
      classList={{
        "h-7 items-center px-2 hover:bg-accent": isList(),
        "flex-col gap-1 text-muted-foreground outline-offset-2 hover:text-foreground": !isList(),
      }}
      onPointerEnter={() => props.onHover(props.preset)}
      onPointerLeave={() => props.onHover(null)}
      onClick={() => {
        // Ends the hover before the pick, so that a preview started by it is over when the preset
        // is taken.
        props.onHover(null);
        props.onPick(props.preset);
      }}
    >
      <Show when={!isList()}>
        <span
          aria-hidden="true"
          class="grid aspect-2/1 w-full place-items-center overflow-hidden rounded-md bg-input group-hover:ring-1 group-hover:ring-border-input"
        >
          {props.picture}
        </span>
      </Show>
      <span class="flex w-full items-center gap-1">
        <span class="truncate">{label()}</span>
        <Show when={isIconName(props.preset.icon) && props.preset.icon}>
          {(name) => <Icon name={name()} class="size-4 p-0 text-muted-foreground" />}
        </Show>
      </span>
    </button>
  );
}
