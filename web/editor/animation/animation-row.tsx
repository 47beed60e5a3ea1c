/*
 * Draws the rows of the animation list, in a full and a reduced form. AnimationRow reads its
 * animation through document values, so name, phase and visibility follow the world, and passes
 * each change to the text animator's functions. Entries that make a new animation report it to the
 * list through onOpened, which keeps the choice of the open editor with the parent.
 * LegacyAnimationRow shows a fixed label and offers removal alone.
 */
import {
  animationName,
  appendClipboardAnimations,
  copiedAnimations,
  copyAnimation,
  duplicateAnimation,
  getAnimationPhase,
  isCutOff,
  removeAnimation,
  setAnimationHidden,
} from "@document/text-animator";
import { AnimationPhase, AnimationType, deleteEntity, hasComponent, parentOf } from "@document/world/core";
import { PickerRow, useDocumentValue, useWorld } from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuTrigger,
  TooltipIconButton,
} from "@ui/kit";

/** One animation of the list; a click opens its editor. */
export function AnimationRow(props: {
  animation: number;
  active: boolean;
  onOpen: () => void;
  /** A menu entry made another animation, which should open. */
  onOpened: (animation: number) => void;
}) {
  const world = useWorld();
  // Taken from the props once, so a row stays bound to the animation it was created with. `active`
  // is read through props instead and can change while the row stands.
  const { animation } = props;
  // These are accessors and not values: they are called inside the markup, where Solid tracks them
  // and updates just the parts that use them.
  const name = useDocumentValue(() => animationName(world, animation));
  const phase = useDocumentValue(() => getAnimationPhase(world, animation));
  const isHidden = useDocumentValue(() => hasComponent(world, animation, world.components.Hidden));
  const isCut = useDocumentValue(() => isCutOff(world, animation));
  // Pasting and duplicating may yield null, in which case nothing opens. The test is against null
  // and not for truthiness, so that an entity number of 0 would still count as made.
  const opened = (made: number | null) => made !== null && props.onOpened(made);
  const remove = () => removeAnimation(world, animation);
  return (
    <ContextMenu>
      <ContextMenuTrigger
        as={PickerRow}
        label={phase() === "out" ? "OUT" : "IN"}
        icon={<Icon name="keyframe-indicator-default" />}
        value={
          <span
            classList={{ "opacity-50": isHidden() || isCut() }}
            title={isCut() ? "It was cut off with the end of the clip, and comes back with that" : undefined}
          >
            {name()}
          </span>
        }
        aria-current={props.active ? "true" : undefined}
        class={props.active ? "[&>div]:bg-accent" : undefined}
        onClick={() => props.onOpen()}
      >
        <TooltipIconButton
          icon={isHidden() ? "eye-off" : "eye-on"}
          label={isHidden() ? "Show animation" : "Hide animation"}
          onClick={() => setAnimationHidden(world, animation, !isHidden())}
        />
        <TooltipIconButton icon="close-remove-small" label="Remove animation" onClick={remove} />
      </ContextMenuTrigger>
      <ContextMenuContent>
        <ContextMenuItem onSelect={() => copyAnimation(world, animation)}>Copy</ContextMenuItem>
        <ContextMenuItem
          disabled={!copiedAnimations()}
          onSelect={() => opened(appendClipboardAnimations(world, parentOf(world, animation)!))}
        >
          Paste
        </ContextMenuItem>
        <ContextMenuItem onSelect={() => opened(duplicateAnimation(world, animation))}>
          Duplicate
        </ContextMenuItem>
        <ContextMenuSeparator />
        <ContextMenuItem onSelect={remove}>Delete</ContextMenuItem>
      </ContextMenuContent>
    </ContextMenu>
  );
}

/**
 * The Record type makes a label compulsory for each AnimationType, so a new member without one
 * fails the type check. A stored number outside the enum still gets the row's general "Animation"
 * label.
 */
const LEGACY_LABELS: Record<AnimationType, string> = {
  [AnimationType.FADE]: "Fade",
  [AnimationType.SLIDE_UP]: "Slide up",
  [AnimationType.SLIDE_DOWN]: "Slide down",
  [AnimationType.SLIDE_LEFT]: "Slide left",
  [AnimationType.SLIDE_RIGHT]: "Slide right",
  [AnimationType.GROW]: "Grow",
  [AnimationType.SHRINK]: "Shrink",
  [AnimationType.SPIN]: "Spin",
  [AnimationType.TWIST]: "Twist",
  [AnimationType.BLUR]: "Blur",
  [AnimationType.GAIN]: "Volume",
  [AnimationType.SCRAMBLE]: "Scramble",
  [AnimationType.APPEAR_WORD]: "Appear word",
  [AnimationType.APPEAR_CHAR]: "Appear character",
};

/** An animation from before there were editors for them; it can only be removed. */
export function LegacyAnimationRow(props: { animation: number }) {
  const world = useWorld();
  const { type, phase } = world.components.Animation;
  // Deletes the entity directly, without the removeAnimation that the other row uses, so it opens
  // its own transaction to give the undo step a name.
  const remove = () =>
    world.history.transaction("Remove animation", () => deleteEntity(world, props.animation));
  return (
    <PickerRow
      label={phase[props.animation] === AnimationPhase.OUT ? "OUT" : "IN"}
      icon={<Icon name="preferences-adjust" />}
      value={LEGACY_LABELS[type[props.animation]] ?? "Animation"}
    >
      <TooltipIconButton icon="close-remove-small" label="Remove animation" onClick={remove} />
    </PickerRow>
  );
}
