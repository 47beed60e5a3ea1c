/*
 * Wraps the tracks in a context menu whose contents depend on what was right-clicked. A capture
 * listener looks up the target, stores it in a signal and adjusts the selection; the menu then
 * renders either the clip entries or the keyframe entries for that target. Most entries act on the
 * selection rather than on the target alone, so the selection has to be settled before the
 * contents are built. The transition and media entries work out for themselves which of the
 * selected layers they apply to.
 */
import { copyKeyframes, pasteKeyframes } from "@canvas/edit/keyframe-clipboard";
import { isAudioLayer } from "@canvas/edit/kinds";
import { selectedKeyframes, selectKeyframe } from "@canvas/edit/selection";
import {
  addTransition,
  clipAfterCut,
  hasSelectedGroup,
  removeTransition,
  selectEntitiesOnly,
  TRANSITIONS,
} from "@document/clips";
import { hasKeyframesOnClipboard, keysLabel, selectedForEdit } from "@document/commands";
import { copyEasingOf, hasEasingCurve, pasteEasing, readCopiedEasing } from "@document/keyframes";
import { type EditorWorld, hasComponent, type Tag, type TransitionType } from "@document/world/core";
import { CommandItem } from "@editor/command-item";
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuShortcut,
  ContextMenuSub,
  ContextMenuSubContent,
  ContextMenuSubTrigger,
  ContextMenuTrigger,
} from "@ui/kit";
import { createSignal, For, onCleanup, onMount, type ParentProps, Show } from "solid-js";
import type { ContextTarget } from "./canvas/surface";
import { clipAsset } from "./clips/clip-media";
import { useTimeline } from "./controller-of";
import { layersOfMenu, toggleTag } from "./panel/layer-row";
import { useWorld } from "./panel/list-state";

/** The menu of the tracks: for the clip, the keyframe or the easing under the pointer. Empty ground has none. */
export function TimelineContextMenu(props: ParentProps) {
  const world = useWorld();
  const timeline = useTimeline();
  const [target, setTarget] = createSignal<ContextTarget | null>(null);
  // The content element, set by its ref. Until the content has been rendered once this is
  // undefined, and closing does nothing.
  let menu: HTMLElement | undefined;

  // The menu can be closed from outside by its keys alone.
  const close = () => menu?.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true }));
  onMount(() => window.addEventListener("blur", close));
  onCleanup(() => window.removeEventListener("blur", close));

  // Runs in the capture phase, ahead of the handlers of the elements inside the trigger, so target
  // and selection are set before anything further in reacts to the click.
  const choose = (event: MouseEvent) => {
    // An element that brings its own menu keeps the event; target and selection stay as they were.
    if ((event.target as Element).closest("[data-own-menu]")) return;
    const { Deleted, Selected } = world.components;
    // Several things can lie under one point. The first that is not tagged Deleted wins.
    const found = timeline
      .targetsAt(event.clientX, event.clientY)
      .find(({ eid }) => !hasComponent(world, eid, Deleted));
    setTarget(found ?? null);
    // Without a target the event ends here: the browser's own menu stays shut, and nothing inside
    // the trigger hears of the click.
    if (!found) {
      event.preventDefault();
      event.stopPropagation();
      return;
    }
    // What is selected already stays so, and the menu is about all of it.
    if (found.kind === "chip" || hasComponent(world, found.eid, Selected)) return;
    // Reached only by an unselected clip or keyframe, which takes over the selection. A chip has
    // returned above and leaves the selection alone, which is why KeyframeMenu adds its keyframe
    // by hand.
    if (found.kind === "clip") selectEntitiesOnly(world, [found.eid]);
    else selectKeyframe(world, found.eid);
  };

  return (
    <ContextMenu modal={false}>
      <ContextMenuTrigger
        class="size-full"
        ref={(element: HTMLElement) => element.addEventListener("contextmenu", choose, { capture: true })}
      >
        {props.children}
      </ContextMenuTrigger>
      <ContextMenuContent ref={(element: HTMLElement) => (menu = element)}>
        <Show when={target()} keyed>
          {({ kind, eid }) =>
            kind === "clip" ? <ClipMenu clip={eid} /> : <KeyframeMenu keyframe={eid} kind={kind} />
          }
        </Show>
      </ContextMenuContent>
    </ContextMenu>
  );
}

/**
 * `keys` is only a printed hint; nothing here listens for the shortcut. Without it the item shows
 * its label alone.
 */
function MenuItem(props: { label: string; keys?: string; disabled?: boolean; onSelect: () => void }) {
  return (
    <ContextMenuItem disabled={props.disabled} onSelect={props.onSelect}>
      {props.label}
      <Show when={props.keys}>
        {(keys) => <ContextMenuShortcut>{keysLabel(keys())}</ContextMenuShortcut>}
      </Show>
    </ContextMenuItem>
  );
}

/**
 * The command items get a name and no clip. The clip under the pointer decides only whether the
 * audio and video toggles appear and what they say.
 */
function ClipMenu(props: { clip: number }) {
  const world = useWorld();
  const { Muted, PictureOff } = world.components;
  return (
    <>
      <CommandItem name="cut" />
      <CommandItem name="copy" />
      <CommandItem name="duplicate" />
      <CommandItem name="split" />
      <CommandItem name="delete" />
      <ContextMenuSeparator />
      <CommandItem name="group" />
      <CommandItem name="sequence" />
      <Show when={hasSelectedGroup(world)}>
        <CommandItem name="ungroup" />
      </Show>
      <TransitionMenu />
      <CommandItem name="bring-to-front" />
      <CommandItem name="send-to-back" />
      <Show when={hasMedia(world, props.clip, "audio")}>
        <ContextMenuSeparator />
        <ToggleItem clip={props.clip} tag={Muted} media="audio" />
      </Show>
      <Show when={hasMedia(world, props.clip, "video")}>
        <ToggleItem clip={props.clip} tag={PictureOff} media="video" />
      </Show>
    </>
  );
}

/** For the selected clips at whose end the next one begins. */
function TransitionMenu() {
  const world = useWorld();
  const { Computed, Transition } = world.components;
  // A component body runs once, so these lists are a snapshot taken when the menu is built.
  // `changing` and `followed` can overlap: a clip that has a transition and a next clip is in
  // both.
  const clips = selectedForEdit(world).toSorted((a, b) => Computed.start[a] - Computed.start[b]);
  const changing = clips.filter((clip) => hasComponent(world, clip, Transition));
  const followed = clips.filter((clip) => clipAfterCut(world, clip) !== null);
  const add = (type: TransitionType) =>
    world.history.transaction("Transition", () => {
      // Clips with a next one take precedence. If A and B are followed and C merely has a
      // transition, A and B get the new type and C keeps its own; C is changed only when no
      // selected clip is followed.
      for (const clip of followed.length ? followed : changing) addTransition(world, clip, type);
    });
  const remove = () =>
    world.history.transaction("Remove transition", () => {
      // Goes by the transition alone, so a clip that no longer has a next one loses its transition
      // too.
      for (const clip of changing) removeTransition(world, clip);
    });
  return (
    <Show when={changing.length || followed.length}>
      <ContextMenuSub>
        <ContextMenuSubTrigger>Transition to next clip</ContextMenuSubTrigger>
        <ContextMenuSubContent>
          <For each={TRANSITIONS}>
            {({ type, label }) => <MenuItem label={label} onSelect={() => add(type)} />}
          </For>
          <Show when={changing.length}>
            <ContextMenuSeparator />
            <MenuItem label="Remove transition" onSelect={remove} />
          </Show>
        </ContextMenuSubContent>
      </ContextMenuSub>
    </Show>
  );
}

/** Whether a clip has a sound, or a picture that moves, which can be taken from it. */
function hasMedia(world: EditorWorld, clip: number, media: "audio" | "video"): boolean {
  // A clip without an asset has no type and gets neither toggle. A VIDEO asset offers both, or
  // audio alone on an audio layer; AUDIO offers audio alone, and an IMAGE or SEQUENCE neither.
  const type = clipAsset(world, clip)?.type;
  return media === "audio"
    ? type === "VIDEO" || type === "AUDIO"
    : type === "VIDEO" && !isAudioLayer(world, clip);
}

function ToggleItem(props: { clip: number; tag: Tag; media: "audio" | "video" }) {
  const world = useWorld();
  // The clip under the pointer sets the wording, whatever the other layers have: if it carries
  // Muted the item reads "Restore audio", otherwise "Remove audio".
  const label = `${hasComponent(world, props.clip, props.tag) ? "Restore" : "Remove"} ${props.media}`;
  // Worked out when the item is chosen. Layers without that kind of media are left out, so a still
  // image among them is not passed on to be muted.
  const others = () => layersOfMenu(world, props.clip).filter((clip) => hasMedia(world, clip, props.media));
  return <MenuItem label={label} onSelect={() => toggleTag(world, props.clip, props.tag, label, others())} />;
}

function KeyframeMenu(props: { keyframe: number; kind: "keyframe" | "chip" }) {
  const world = useWorld();
  // Mod+C and Mod+V stand beside the ease items only for a chip; on a keyframe those hints belong
  // to copying and pasting the keyframes themselves.
  const isChip = props.kind === "chip";
  const copyEase = () => copyEasingOf(world, props.keyframe);
  // Copying an ease reads the one keyframe under the pointer, while pasting goes to this whole
  // list. One entry with an easing curve is enough to enable pasting.
  const targets = () => [...(isChip ? [props.keyframe] : []), ...selectedKeyframes(world)];
  return (
    <>
      <Show when={!isChip}>
        <MenuItem label="Copy keyframes" keys="Mod+C" onSelect={() => copyKeyframes(world)} />
        <MenuItem
          label="Paste keyframes"
          keys="Mod+V"
          disabled={!hasKeyframesOnClipboard()}
          onSelect={() => pasteKeyframes(world, { explicit: true })}
        />
      </Show>
      <MenuItem
        label="Copy ease"
        keys={isChip ? "Mod+C" : undefined}
        disabled={!hasEasingCurve(world, props.keyframe)}
        onSelect={copyEase}
      />
      <MenuItem
        label="Paste ease"
        keys={isChip ? "Mod+V" : undefined}
        disabled={readCopiedEasing() === null || !targets().some((key) => hasEasingCurve(world, key))}
        onSelect={() => pasteEasing(world, targets())}
      />
    </>
  );
}
