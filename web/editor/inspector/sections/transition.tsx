/*
 * Lets the user give a clip a transition into the next one, change its duration and remove it. The
 * add menu lists the known kinds, each with a small looping sample built from `SAMPLES` by
 * `TransitionSample`. The section reads the clip's `Transition` component: while there is none,
 * the row and the side panel stay away. Durations are kept in frames and edited in seconds, with
 * the world's frame rate converting both ways.
 */
import { addTransition, clipAfterCut, removeTransition, TRANSITIONS } from "@document/clips";
import { hasComponent, setComponent, TransitionType } from "@document/world/core";
import { formatSeconds } from "@ground/basics";
import {
  firstOf,
  LabelledRow,
  PanelSection,
  PickerRow,
  SliderField,
  useDocumentValue,
  useSliderTransaction,
  useWorld,
} from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  TooltipIconButton,
} from "@ui/kit";
import { createSignal, For, onMount, Show } from "solid-js";
import { SidePanel } from "../../layers";

// Neither vanishes in the azure of the entry that is pointed at.
const BEFORE = "var(--color-clip-video-primary)";
const AFTER = "var(--color-clip-shape-primary)";

/**
 * Three frames, so that the sample passes through the colour halfway instead of blending the two
 * clips directly.
 */
const through = (color: string): Keyframe[] => [
  { background: BEFORE },
  { background: color },
  { background: AFTER },
];
/**
 * The `Record` type demands an entry for every `TransitionType`, so a new kind does not compile
 * until it has a sample. The frames move the inner element, which lies in the second colour over
 * the first.
 */
const SAMPLES: Record<TransitionType, Keyframe[]> = {
  [TransitionType.DISSOLVE]: [{ opacity: 0 }, { opacity: 1 }],
  [TransitionType.SLIDE_FROM_RIGHT]: [{ transform: "translateX(100%)" }, { transform: "none" }],
  [TransitionType.SLIDE_FROM_LEFT]: [{ transform: "translateX(-100%)" }, { transform: "none" }],
  [TransitionType.FADE_TO_BLACK]: through("black"),
  [TransitionType.FADE_TO_WHITE]: through("white"),
};

/** One colour passes into the other as one clip would into the next, over and over. */
function TransitionSample(props: { frames: Keyframe[] }) {
  // Solid fills this in while it renders, before `onMount` runs, hence the `!`.
  let element!: HTMLElement;
  const play = () => {
    // With reduced motion nothing is animated and the sample rests in the second colour.
    if (matchMedia("(prefers-reduced-motion: reduce)").matches) return;
    const [first, last] = [props.frames[0]!, props.frames.at(-1)!];
    // Each round of 2000 ms holds the first frame until 0.25, or 500 ms, and the last one from
    // 0.75, or 1500 ms, so that both clips can be seen at rest and the change takes the second in
    // between.
    const frames = [
      { ...first, offset: 0 },
      { ...first, offset: 0.25 },
    ];
    // Frames between the first and last land at 0.5, which is 1000 ms. For samples with two frames
    // this is empty.
    const between = props.frames.slice(1, -1).map((frame) => ({ ...frame, offset: 0.5 }));
    element.animate([...frames, ...between, { ...last, offset: 0.75 }, { ...last, offset: 1 }], {
      duration: 2000,
      iterations: Number.POSITIVE_INFINITY,
    });
  };
  // No time passes for an element before it is in the page.
  onMount(() => requestAnimationFrame(play));
  return (
    <span
      aria-hidden="true"
      class="mr-1 h-4 w-7 shrink-0 overflow-hidden rounded-xs"
      style={{ background: BEFORE }}
    >
      <i ref={element} class="block size-full" style={{ background: AFTER }} />
    </span>
  );
}

/** How a clip passes into the next one. */
export function TransitionSection(props: { selection: ReadonlySet<number> }) {
  const world = useWorld();
  const { Transition } = world.components;
  const clip = firstOf(props.selection);
  // `null` means that there is no transition, which is why the code below compares with `null`
  // instead of testing for truth. A component without a stored type counts as a dissolve.
  const type = useDocumentValue(() =>
    hasComponent(world, clip, Transition) ? (Transition.type[clip] ?? TransitionType.DISSOLVE) : null,
  );
  // 15 frames at 30 per second read as 0.5; with nothing stored the frame rate stands in for the
  // duration and gives exactly 1 second. Writing rounds to whole frames, so 1.3 seconds at 24
  // become 31 frames, not 31.2.
  const seconds = useDocumentValue(() => (Transition.duration[clip] ?? world.frameRate) / world.frameRate);
  const isLast = useDocumentValue(() => clipAfterCut(world, clip) === null);
  // Falls back to the first known kind, so the panel has a title even when the clip has no
  // transition.
  const label = () => (TRANSITIONS.find((known) => known.type === type()) ?? TRANSITIONS[0]).label;
  const [isOpen, setOpen] = createSignal(false);
  const drag = useSliderTransaction("Edit transition duration");
  // A plain variable is enough, because the panel gets a function that reads it later, after the
  // header has been rendered.
  let header: HTMLElement | undefined;

  // Closing matters as well as removing: the panel also hides when the type is `null`, but with
  // `isOpen` left true it would spring open as soon as another transition was added.
  const remove = () => {
    setOpen(false);
    removeTransition(world, clip);
  };

  return (
    <>
      <PanelSection
        ref={(element) => {
          header = element;
        }}
        title="Transition"
        actions={
          <DropdownMenu placement="bottom-end">
            <DropdownMenuTrigger as={TooltipIconButton} icon="plus-add" label="Add transition" />
            <DropdownMenuContent>
              <For each={TRANSITIONS}>
                {(item) => (
                  <DropdownMenuItem onSelect={() => addTransition(world, clip, item.type)}>
                    <TransitionSample frames={SAMPLES[item.type]} />
                    {item.label}
                  </DropdownMenuItem>
                )}
              </For>
            </DropdownMenuContent>
          </DropdownMenu>
        }
      >
        <Show when={type() !== null}>
          <PickerRow
            label="Type"
            icon={<Icon name="video-transition" />}
            value={label()}
            onClick={() => setOpen(true)}
          >
            <TooltipIconButton icon="close-remove-small" label="Remove transition" onClick={remove} />
          </PickerRow>
          <Show when={isLast()}>
            <p class="text-muted-foreground">It plays once another clip follows this one.</p>
          </Show>
        </Show>
      </PanelSection>
      <SidePanel
        title={label()}
        anchor={() => header}
        open={isOpen() && type() !== null}
        onClose={() => setOpen(false)}
      >
        <LabelledRow label="Duration">
          <SliderField
            label="Duration"
            min={0.1}
            max={10}
            step={0.1}
            value={seconds()}
            format={(value) => formatSeconds(value, 1)}
            onChange={(value) =>
              setComponent(world, clip, Transition, { duration: Math.round(value * world.frameRate) })
            }
            onDragStart={() => drag.begin()}
            onDragEnd={drag.end}
          />
        </LabelledRow>
      </SidePanel>
    </>
  );
}
