/*
 * Lists the kept looks as cards and lets a person save the current look, apply, rename or delete
 * one, or choose it for new recordings. The looks and that choice live in the looks module; the
 * section itself holds only whether a save is running and which look is being renamed. Cards hand
 * applying and renaming up to the section, but go to the module themselves for deletion and for
 * the choice. A save leads straight into renaming.
 */
import { notices } from "@ground/page";
import { PanelSection, useWorld } from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  Button,
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuTrigger,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
  TooltipIconButton,
  toast,
} from "@ui/kit";
import { createSignal, For, type JSX, onMount, Show } from "solid-js";
import type { EditedTemplate } from "../edited-template";
import { lookPresetPreview } from "./look-preview";
import {
  applyRecordingLook,
  deleteLookPreset,
  noteLookUploads,
  presetForNewRecordings,
  type RecordingLook,
  recordingLooks,
  renameLookPreset,
  saveLookPreset,
  setPresetForNewRecordings,
} from "./looks";

/** The looks that a person keeps for their recordings. */
export function RecordingLookPresetsSection(props: { edited: EditedTemplate }) {
  const world = useWorld();
  const { host } = props.edited;
  const [isBusy, setBusy] = createSignal(false);
  // The id of the look whose name is a field at the moment. One id for the whole list means that
  // opening a second field closes the first.
  const [renamed, setRenamed] = createSignal<string | null>(null);
  // The page may have ended before a picture had come to the account.
  onMount(() => noteLookUploads().catch((error) => console.warn("[velk] uploads of presets", error)));
  const save = async () => {
    // The buttons are disabled while busy, but the check here holds for whatever calls this, so
    // two saves don't overlap.
    if (isBusy()) return;
    setBusy(true);
    try {
      // The look comes back with a name already. Its id then opens the name field on the new card,
      // where the name can be replaced at once.
      const look = await saveLookPreset(world, host);
      toast.success(`Saved “${look.name}”`);
      setRenamed(look.id);
    } catch (error) {
      notices.error(notices.explain(error));
    } finally {
      // Also runs after a failure; otherwise the save buttons would stay disabled.
      setBusy(false);
    }
  };
  // Falling short has two forms here. Pictures that the project lacks come back as a list, and the
  // notice names them but still says that the look was applied; a rejection is reported as a
  // failure.
  const apply = async (look: RecordingLook) => {
    try {
      const missing = await applyRecordingLook(world, host, look);
      if (missing.length)
        notices.warning(
          `Applied “${look.name}” without its background image`,
          `${missing.join(", ")} isn’t available in this project.`,
        );
    } catch (error) {
      // The cause goes to the console only, while the notice says what a person can do.
      console.warn("[velk] recording preset: could not bring its background in", error);
      notices.error("Couldn’t apply this preset", "Try again.");
    }
  };
  return (
    <PanelSection
      title="Presets"
      actions={
        <Show when={recordingLooks().length}>
          <TooltipIconButton
            icon="plus-add"
            label="Save this look as a preset"
            disabled={isBusy()}
            onClick={() => void save()}
          />
        </Show>
      }
    >
      <Show
        when={recordingLooks().length}
        fallback={
          <Button
            variant="ghost"
            class="w-full border border-border-input border-dashed"
            disabled={isBusy()}
            onClick={() => void save()}
          >
            <Icon name="plus-add" />
            Save this look
          </Button>
        }
      >
        <div class="grid grid-cols-2 gap-2">
          <For each={recordingLooks()}>
            {(look) => (
              <LookPresetCard
                look={look}
                isRenamed={renamed() === look.id}
                onApply={() => void apply(look)}
                onRename={() => setRenamed(look.id)}
                onRenamed={(text) => {
                  // The text was handed over as a string, so the field can go before the look gets
                  // its new name.
                  setRenamed(null);
                  renameLookPreset(look.id, text);
                }}
              />
            )}
          </For>
        </div>
      </Show>
    </PanelSection>
  );
}

/**
 * Width over height of a preview. It also keeps corners round, as a percentage radius refers to
 * the width in one direction and the height in the other: a share of 0.048 gives 3.00% / 4.80%,
 * which on a screen of 160 by 100 is 4.8 pixels both ways.
 */
const ASPECT = 1.6;
const EDGE = "0 0 0 0.5px rgba(255, 255, 255, 0.08)";

/** A screen before the background that is kept with its look. */
function LookPresetPreview(props: { look: RecordingLook }) {
  const preview = () => lookPresetPreview(props.look);
  // A padding of 0.25 gives a scale of 0.76, and that becomes "76.00%".
  const percent = (share: number) => `${(share * 100).toFixed(2)}%`;
  // A poster stands in for the whole drawing. Without one, picture fills are absent from the
  // background, as fillPreviewCss gives null for them, and the small icon tells that there are
  // some.
  return (
    <span
      class="relative grid w-full place-items-center bg-canvas"
      style={{ "aspect-ratio": ASPECT, background: preview().background ?? undefined }}
    >
      <Show
        when={preview().poster}
        fallback={
          <>
            <i
              class="bg-white/85"
              style={{
                width: percent(preview().screenScale),
                height: percent(preview().screenScale),
                "border-radius": `${percent(preview().radiusShare / ASPECT)} / ${percent(preview().radiusShare)}`,
                "box-shadow": `${preview().hasShadow ? "0 3px 10px rgba(0, 0, 0, 0.45), " : ""}${EDGE}`,
              }}
            />
            <Show when={preview().hasMedia}>
              <Icon name="image-small" class="absolute right-1 bottom-1 text-white" />
            </Show>
          </>
        }
      >
        {(address) => <img src={address()} alt="" draggable={false} class="size-full object-contain" />}
      </Show>
    </span>
  );
}

function LookPresetCard(props: {
  look: RecordingLook;
  isRenamed: boolean;
  onApply: () => void;
  onRename: () => void;
  onRenamed: (text: string) => void;
}) {
  // With no preset chosen this compares undefined with an id, so no card carries the mark.
  const isForNew = () => presetForNewRecordings()?.id === props.look.id;
  const toggleForNew = () => {
    // Settled before the change: asked afterwards, isForNew() would already give the new answer
    // and the message would be the wrong one.
    const isOn = !isForNew();
    setPresetForNewRecordings(isOn ? props.look.id : null);
    toast.success(
      isOn ? `New recordings will use “${props.look.name}”` : "New recordings will use the default look",
    );
  };
  // The same entries serve the context menu and the dropdown. Each menu passes in its own kind of
  // item and separator, so an entry added here appears in both.
  const items = (Item: typeof ContextMenuItem | typeof DropdownMenuItem, separator: JSX.Element) => (
    <>
      <Item onSelect={() => props.onApply()}>Apply</Item>
      <Item onSelect={toggleForNew}>
        {isForNew() ? "Stop using for new recordings" : "Use for new recordings"}
      </Item>
      <Item onSelect={() => props.onRename()}>Rename</Item>
      {separator}
      <Item danger onSelect={() => deleteLookPreset(props.look.id)}>
        Delete
      </Item>
    </>
  );
  // The options button is a sibling of the button that applies the look, not a child: buttons
  // can't be nested, and opening the options must not apply anything. The context menu's trigger
  // surrounds both, so it opens from anywhere on the card.
  return (
    <ContextMenu>
      <ContextMenuTrigger as="div" class="group/look relative flex min-w-0 flex-col gap-1">
        <button
          type="button"
          aria-label={`Apply “${props.look.name}”`}
          class="relative w-full overflow-hidden rounded-md outline-border-input -outline-offset-1 hover:outline"
          onClick={() => props.onApply()}
        >
          <LookPresetPreview look={props.look} />
          <Show when={isForNew()}>
            <span
              class="absolute bottom-1 left-1 rounded-sm bg-[#000000a6] px-1.5 py-0.5 text-2xs text-white"
              title="New recordings use this look"
            >
              New recordings
            </span>
          </Show>
        </button>
        <DropdownMenu placement="bottom-end">
          <DropdownMenuTrigger
            aria-label={`Options for ${props.look.name}`}
            class="absolute top-1 right-1 grid size-6 place-items-center rounded-sm bg-popover opacity-0 focus-visible:opacity-100 group-hover/look:opacity-100 data-[expanded]:opacity-100"
          >
            <Icon name="more-three-dots" />
          </DropdownMenuTrigger>
          <DropdownMenuContent>{items(DropdownMenuItem, <DropdownMenuSeparator />)}</DropdownMenuContent>
        </DropdownMenu>
        <Show
          when={props.isRenamed}
          fallback={
            // biome-ignore lint/a11y/noStaticElementInteractions: the menu renames, too
            <span
              class="truncate text-muted-foreground text-xs"
              title={props.look.name}
              onDblClick={() => props.onRename()}
            >
              {props.look.name}
            </span>
          }
        >
          <NameField name={props.look.name} onDone={props.onRenamed} />
        </Show>
      </ContextMenuTrigger>
      <ContextMenuContent>{items(ContextMenuItem, <ContextMenuSeparator />)}</ContextMenuContent>
    </ContextMenu>
  );
}

/**
 * Leaving the field is the one way to finish. Enter and Escape only cause a blur, so onDone hears
 * of each ending in the same place.
 */
function NameField(props: { name: string; onDone: (text: string) => void }) {
  let input!: HTMLInputElement;
  // A menu that closes gives the focus back to its button first.
  onMount(() => setTimeout(() => input.select()));
  return (
    <input
      ref={input}
      value={props.name}
      aria-label="Preset name"
      class="h-5 w-full min-w-0 rounded-xs bg-input px-1 text-xs outline-1 outline-ring"
      on:keydown={(event) => {
        // Keeps typing from reaching key handlers further up. The `on:` form matters, as Solid
        // would handle onKeyDown at the document, after listeners in between had already seen the
        // key.
        event.stopPropagation();
        if (event.isComposing) return;
        // The old name has to be back before the blur, which hands on whatever the field contains.
        // Escape therefore still calls onDone, with the name unchanged.
        if (event.key === "Escape") input.value = props.name;
        if (event.key === "Escape" || event.key === "Enter") input.blur();
      }}
      onBlur={() => props.onDone(input.value)}
    />
  );
}
