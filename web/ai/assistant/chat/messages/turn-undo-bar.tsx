/*
 * Shows a line below an answer that offers to undo its changes, to redo them, or only tells which
 * keys to use. Which of these appears follows from the state that the project's history gives for
 * the turn key; any other state draws nothing.
 */
import { settleEdits } from "@canvas/gestures";
import { keysLabel } from "@document/commands";
import { useOptionalEngine } from "@ui/controls";
import { Icon } from "@ui/icons";
import { createMemo, type JSX, Match, Switch } from "solid-js";
import { redoTurn, turnUndoState, undoTurn } from "../../tools/turn-undo";

const changesText = (count: number) => (count === 1 ? "1 change" : `${count} changes`);

/** Takes back all that one answer changed, or brings it back. */
export function TurnUndoBar(props: { turnKey: string }) {
  const world = useOptionalEngine()?.world;
  // Without an open project the fixed state "none" fits no branch, so the bar stays empty.
  const state = createMemo(() =>
    world ? turnUndoState(world.history, props.turnKey) : { kind: "none", count: 0 },
  );
  const changes = () => changesText(state().count);
  // Takes the replay function and returns the click handler. The world is certain to exist there:
  // the buttons are drawn only for "undo" and "redo", which cannot come from the fallback above.
  const press = (replay: typeof undoTurn) => () => {
    // A text that is still being typed is a change of its own, and the newest.
    settleEdits(world!);
    replay(world!.history, props.turnKey);
  };
  const button = "flex items-center gap-0.5 rounded-sm hover:text-foreground";
  return (
    <Switch>
      <Match when={state().kind === "undo"}>
        <Bar>
          <button type="button" class={`-ml-1 ${button}`} onClick={press(undoTurn)}>
            <Icon name="undo-3" class="size-5 p-0.5" />
            Undo {changes()}
          </button>
        </Bar>
      </Match>
      <Match when={state().kind === "redo"}>
        <Bar>
          <span>Undone |</span>
          <button type="button" class={button} onClick={press(redoTurn)}>
            Redo {changes()}
          </button>
        </Bar>
      </Match>
      <Match when={state().kind === "blocked"}>
        <Bar title={`You changed the project after this — use ${keysLabel("Mod+Z")} to step back`}>
          {changes()} | undo with {keysLabel("Mod+Z")}
        </Bar>
      </Match>
    </Switch>
  );
}

function Bar(props: { title?: string; children: JSX.Element }) {
  return (
    <div title={props.title} class="flex h-5 items-center gap-1 text-muted-foreground">
      {props.children}
    </div>
  );
}
