/*
 * Shows a box in an empty canvas and turns it into the first scene when somebody clicks it, drops
 * media on it, draws into it or takes it up through `offerFirstScene`. A click makes the scene
 * outside the undo history. The other ways make it as a step, keep the serial of that step and
 * fold the content's step into it once the content is there. By then the world is no longer empty
 * and the box is gone, so the closures that do the folding have to work without it.
 */
import { createScene, drawingToolOf } from "@canvas/tools";
import { isPanMode } from "@document/camera";
import { offerFirstScene } from "@document/commands";
import { useLiveValue } from "@document/live";
import { runFrameSystem } from "@document/loop";
import {
  activateScene,
  EditorTool,
  type EditorWorld,
  hasEntities,
  noneOf,
  PaintKind,
  queryEntities,
  type StepSerial,
  saveWorldState,
  selectOnly,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { resizeEntity } from "@document/world/geometry";
import { arrival } from "@editor/arrival";
import { SCENE_SIZE_PRESETS, type SceneSize } from "@editor/inspector/scene-sizes";
import { formatDimensions } from "@ground/basics";
import { useEditorSelection, useEngine } from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  Button,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuGroup,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuShortcut,
  DropdownMenuTrigger,
  MenuGroupLabel,
  Spinner,
} from "@ui/kit";
import { createSignal, For, onCleanup, onMount, Show } from "solid-js";
import { carriesMedia } from "../dropped-media";
import { handleCanvasDrop, placeOf } from "./drops";

/**
 * Compared by identity in `addContentTo`, to tell whether another size has been chosen.
 */
const DEFAULT_SIZE: SceneSize = SCENE_SIZE_PRESETS[0].items[0];
const DEFAULT_NAME = "Scene";
/** How much of the canvas the box takes at most. */
const SHARE = 70;
const LARGEST_SIDE_PX = 560;

/** Also where something was to be made and nothing came. */
export const isEmptyCanvas = (world: EditorWorld) =>
  !hasEntities(world) || queryEntities(world, [noneOf(world.components.Deleted)]).length === 0;

/** Stands in an empty project where its first frame will be. */
export function FirstFramePlaceholder() {
  const engine = useEngine();
  // Before the engine is initialized nothing is shown, even if the world has no entities.
  const isEmpty = useLiveValue((world) => engine.initialized && isEmptyCanvas(world), false);
  return (
    <Show when={isEmpty()}>
      <Show when={arrival()} fallback={<Placeholder />}>
        {(message) => (
          <div
            role="status"
            class="pointer-events-none absolute inset-x-0 top-0 bottom-14 flex items-center justify-center gap-2 text-muted-foreground text-sm tabular-nums"
          >
            <Spinner /> {message()}
          </div>
        )}
      </Show>
    </Show>
  );
}

function Placeholder() {
  const { world } = useEngine();
  const { selectedTool } = useEditorSelection();
  const [size, setSize] = createSignal(DEFAULT_SIZE);
  const [name, setName] = createSignal(DEFAULT_NAME);
  const [isOver, setOver] = createSignal(false);
  let area!: HTMLButtonElement;
  /** Once it is made. */
  let scene = -1;

  // The smallest of three widths wins, and the height follows from the aspect ratio. For 1080 ×
  // 1920 the ratio is 0.5625, which gives 70cqw, about 39.4cqh and 315px; at 315px the box is
  // 560px high.
  const boxWidth = () => {
    const ratio = size().width / size().height;
    const side = ratio > 1 ? `${LARGEST_SIDE_PX}px` : `${LARGEST_SIDE_PX * ratio}px`;
    return `min(${SHARE}cqw, ${SHARE * ratio}cqh, ${side})`;
  };

  /** The frame takes the box's place on screen, without a jump. One that stands there for what comes into it goes with that. */
  function create(isForContent = false) {
    // Has to be measured before the scene is made, because the box leaves the page once the world
    // has an entity.
    const box = area.getBoundingClientRect();
    const container = world.canvas?.parentElement?.getBoundingClientRect();
    if (!container) throw new Error("Canvas rect not found");
    const { width, height } = size();
    // The scene is centred on the origin: 1920 × 1080 starts at (-960, -540). `createAround` and
    // `fitSceneToFilm` rely on this.
    const x = Math.round(-width / 2);
    const y = Math.round(-height / 2);
    const zoom = box.width / width;
    // Content needs a step that it can be folded into, and an untracked scene would not leave one.
    const inStep = (make: () => void) =>
      isForContent ? world.history.transaction("Add scene", make) : world.history.untrack(make);
    inStep(() => {
      // Chosen so that `a * x + e` is the box's left edge within the container, and likewise for
      // the top. A box 560 px wide and 140 px from the left gives a zoom of 560 / 1920, about
      // 0.29, and `e` is 140 + 280 = 420.
      world.camera = {
        a: zoom,
        b: 0,
        c: 0,
        d: zoom,
        e: box.left - container.left - x * zoom,
        f: box.top - container.top - y * zoom,
      };
      // An unchanged name goes on as undefined, so `createScene` can tell it from a typed one.
      const typed = name() === DEFAULT_NAME ? undefined : name();
      scene = createScene(world, { x, y, width, height, name: typed });
      activateScene(world, scene);
      selectOnly(world, scene);
    });
    saveWorldState(world);
  }

  /** What is dropped here lies in the middle of the frame that stands here. */
  function createAround(event: DragEvent) {
    setOver(false);
    if (!carriesMedia(event)) return;
    createWithContent();
    // Has to be read before the drop is handled, while the scene's step is still the newest.
    const step = world.history.newestSerial;
    const place = placeOf(world, event);
    // The scene is centred on the origin, so (0, 0) is its middle, wherever in the box the drop
    // fell.
    void handleCanvasDrop(world, event, place && { ...place, point: { x: 0, y: 0 } }).then(() =>
      addContentTo(step),
    );
  }

  /** Files take their time: what somebody did meanwhile stays a step of its own. */
  function addContentTo(step: StepSerial) {
    const { history } = world;
    // The scene's step has to lie right below the newest one. After "Add scene", "Draw" and "Place
    // asset" the lower of the top two is "Draw", so nothing is folded.
    if (history.velkUndoTop(2)[0]?.serial !== step) return;
    // Comes before the fold, so that the new size and the moved layers go back with the same undo
    // as the scene.
    if (size() === DEFAULT_SIZE) history.transaction("Resize", fitSceneToFilm);
    history.velkFoldInto(step);
  }

  /** A film says itself how large its scene is, unless somebody has chosen that. It stays where it is on screen. */
  function fitSceneToFilm() {
    const { Cache, Computed, Paint, Position } = world.components;
    const layers = stackingOrderOf(world, scene);
    // The first layer in stacking order that has a video among its fills decides. Pictures alone
    // leave the size as it is.
    const film = layers.find((eid) => Cache.fills[eid]?.some((fill) => Paint[fill] === PaintKind.VIDEO));
    if (film === undefined) return;
    const [width, height] = [Computed.width[film]!, Computed.height[film]!];
    // Layers are placed from the scene's corner, which moves when the size changes around the
    // middle, so each is shifted by half the difference. From 1920 × 1080 to 1280 × 720 that is
    // (-320, -180), and a film at (320, 180) comes to (0, 0).
    const [right, down] = [(width - size().width) / 2, (height - size().height) / 2];
    resizeEntity(world, scene, { width, height });
    setComponent(world, scene, Position, { x: Math.round(-width / 2), y: Math.round(-height / 2) });
    for (const layer of layers) {
      const [x, y] = [Position.x[layer]! + right, Position.y[layer]! + down];
      setComponent(world, layer, Position, { x: Math.round(x), y: Math.round(y) });
    }
    // Its middle is that of the canvas.
    const share = Math.min(size().width / width, size().height / height);
    // From 1920 × 1080 to 1280 × 720 the share is 1.5. For another shape the smaller share wins,
    // so the scene stays within the place of the old frame. `e` and `f` are kept because the
    // origin, its middle, does not move.
    world.camera = { ...world.camera, a: world.camera.a * share, d: world.camera.d * share };
  }

  /** A path comes with its last point. Where none does, the next step is something else. */
  function foldPath(step: StepSerial) {
    const { history } = world;
    // Listens for one step end, whatever step that is. The label is looked at in a timer, after
    // the code that ended the step has run through. Any label but "Draw path" leaves the scene a
    // step of its own.
    const stop = history.velkOnStepEnd(() => {
      stop();
      setTimeout(() => history.velkUndoTop(1)[0]?.label === "Draw path" && addContentTo(step));
    });
  }

  function createWithContent() {
    create(true);
    // Brings the transforms up to date now and not with the next frame, since the callers go on
    // using the new scene at once.
    runFrameSystem(world, "transform");
  }

  // The offer stands as long as the box does. Whoever takes it gets a function back, to be called
  // when the content is in the scene.
  onMount(() =>
    onCleanup(
      offerFirstScene(() => {
        createWithContent();
        const step = world.history.newestSerial;
        return () => addContentTo(step);
      }),
    ),
  );

  /** Whoever draws into the frame that is offered means it. */
  function createUnderPen(event: PointerEvent) {
    const tool = world.selection.tool;
    // The scene tool is left out, as it draws a scene itself and needs none around it.
    const draws = tool === EditorTool.PEN || (drawingToolOf(tool) && tool !== EditorTool.SCENE);
    const { left, right, top, bottom } = area.getBoundingClientRect();
    const { clientX: x, clientY: y } = event;
    if (!draws || event.button !== 0 || isPanMode(world)) return;
    // The listener sits on the whole stage, so presses beside the box have to be sorted out here.
    if (x < left || x > right || y < top || y > bottom) return;
    createWithContent();
    const step = world.history.newestSerial;
    if (tool === EditorTool.PEN) {
      foldPath(step);
      return;
    }
    // Other listeners may finish the drawing after this one has heard the release, and its step
    // may still be open. So a timer comes first, then the wait for the history.
    const fold = () => void world.history.whenFree().then(() => addContentTo(step));
    window.addEventListener("pointerup", () => setTimeout(fold), { once: true });
  }
  onMount(() => {
    const stage = world.canvas?.parentElement;
    // Capturing runs this before the listeners further down in the stage, so the scene is there
    // when a tool handles the same press.
    stage?.addEventListener("pointerdown", createUnderPen, { capture: true });
    onCleanup(() => stage?.removeEventListener("pointerdown", createUnderPen, { capture: true }));
  });

  return (
    // Above the toolbar, where the frame's size shows later.
    <div class="pointer-events-none absolute inset-x-0 top-0 bottom-14 grid place-items-center [container-type:size]">
      <div
        class="relative"
        // The pen draws on the canvas below; the other tools have a layer above.
        classList={{ "pointer-events-auto": selectedTool() !== EditorTool.PEN }}
        style={{ width: boxWidth(), "aspect-ratio": `${size().width} / ${size().height}` }}
      >
        <div class="absolute inset-x-0 bottom-full flex h-7 items-center justify-between whitespace-nowrap text-muted-foreground text-xs">
          <input
            aria-label="Name of the first scene"
            class="-mx-1 min-w-0 max-w-[60%] rounded-xs bg-transparent px-1 text-muted-foreground -outline-offset-1 [field-sizing:content] focus:text-foreground"
            value={name()}
            onFocus={(event) => event.currentTarget.select()}
            onBlur={(event) => {
              setName(event.currentTarget.value.trim() || DEFAULT_NAME);
              // Written by hand, because a name that ends up unchanged does not update the signal
              // and would leave the typed spaces in the field.
              event.currentTarget.value = name();
            }}
            onKeyDown={(event) => {
              event.stopPropagation();
              // During a composition, Enter and Escape belong to the input method and must not end
              // the typing.
              if (event.isComposing) return;
              if (event.key === "Enter" || event.key === "Escape") event.currentTarget.blur();
            }}
          />
          <SizeMenu size={size()} onChoose={setSize} />
        </div>
        <button
          ref={area}
          type="button"
          aria-label="Create the first scene"
          classList={{ "border-ring! text-foreground!": isOver() }}
          class="group flex size-full flex-col items-center justify-center gap-2 border border-border bg-background text-muted-foreground text-xs hover:border-ring hover:text-foreground focus-visible:outline focus-visible:outline-ring"
          onClick={() => create()}
          onDragOver={(event) => setOver(carriesMedia(event))}
          onDragLeave={() => setOver(false)}
          onDrop={createAround}
        >
          <span class="grid size-10 place-items-center rounded-xl bg-secondary text-foreground group-hover:bg-tertiary group-hover:text-tertiary-foreground">
            <Icon name="plus-add" />
          </span>
          <span class="pointer-events-none max-w-full text-balance px-2 text-center">
            {isOver() ? "Make a scene of it" : "Start with a scene, or drop media here"}
          </span>
        </button>
      </div>
    </div>
  );
}

/**
 * Hands on the preset objects themselves, not copies, which the comparison with `DEFAULT_SIZE`
 * relies on.
 */
function SizeMenu(props: { size: SceneSize; onChoose: (size: SceneSize) => void }) {
  return (
    <DropdownMenu placement="right-start">
      <DropdownMenuTrigger as={Button} variant="link" class="-mr-1 gap-0.5 px-1">
        {props.size.label}
        <Icon name="chevron-down" class="size-4 p-0" />
      </DropdownMenuTrigger>
      <DropdownMenuContent class="min-w-48">
        <For each={SCENE_SIZE_PRESETS}>
          {(group, at) => (
            <DropdownMenuGroup>
              <Show when={at() > 0}>
                <DropdownMenuSeparator />
              </Show>
              <MenuGroupLabel>{group.label}</MenuGroupLabel>
              <For each={group.items}>
                {(item) => (
                  <DropdownMenuItem onSelect={() => props.onChoose(item)}>
                    {item.label}
                    <DropdownMenuShortcut>{formatDimensions(item.width, item.height)}</DropdownMenuShortcut>
                  </DropdownMenuItem>
                )}
              </For>
            </DropdownMenuGroup>
          )}
        </For>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
