import { SECONDARY_BUTTON } from "@canvas/gestures";
import { commandsOnKeys, isKeyboardTaken } from "@document/commands";
import { keysOf } from "@document/commands/keys";
import { beginTextKeyframeEdit, endTextKeyframeEdit, listTextKeyframes } from "@document/keyframes";
import {
  activateScene,
  ancestorsOf,
  type Component,
  deleteEntity,
  detachComponent,
  detachEverywhere,
  EditorTool,
  type EditorWorld,
  entityExists,
  type GestureEvent,
  type HistoryCommand,
  hasComponent,
  isLive,
  notifySelectionChanged,
  sceneOf,
  selectOnly,
  setComponent,
} from "@document/world/core";
import { followPlace, joinTexts } from "@ground/basics";
import { charIndexAtX, layoutText, lineEndPosition, listTextLines } from "@picture/text";
import {
  indentListParagraphs,
  keepTextInPlace,
  rememberTextStyle,
  setEditedText,
  shiftTextRanges,
  toggleBold,
  toggleItalic,
  toggleUnderline,
} from "@picture/text/style";
import { paragraphAround, wordAround } from "./boundaries";
import {
  beginWord,
  changeText,
  closeChanges,
  endTyping,
  noteSelection,
  redoTextChange,
  takeInChange,
  undoTextChange,
} from "./changes";
import { caretAtPoint, caretPlace, charIndexAtPoint, staysOnLine } from "./geometry";
import { type ActiveTextEdit, activeTextEdit, select, selectionOf, setActiveTextEdit } from "./state";

/** Where the caret stands first: at a device-pixel point, behind the text, or with all of it selected. */
export type TextEditPlacement = { x: number; y: number } | "end" | "all";

const MULTI_CLICK_MS = 500;
const MULTI_CLICK_REACH = 5;

/**
 * Starts editing a text on the canvas. The caller has opened the undo step of the edit: for a fresh text before
 * creating it, so that leaving it empty takes back its creation too.
 */
export function beginTextEdit(
  world: EditorWorld,
  eid: number,
  fresh: boolean,
  placement: TextEditPlacement = "end",
): void {
  const running = activeTextEdit();
  if (running) endTextEdit(running.world);
  detachEverywhere(world, world.components.Hovering, false);
  selectOnly(world, eid);
  const scene = sceneOf(world, eid);
  if (scene !== null) activateScene(world, scene);
  world.selection.tool = EditorTool.TEXT_EDIT;
  beginTextKeyframeEdit(world, eid);
  const ta = createTextEditArea(world, eid);
  const edit: ActiveTextEdit = {
    world,
    eid,
    ta,
    fresh,
    initialText: ta.value,
    knownText: world.components.Chars[eid] ?? "",
    writtenUpTo: null,
    prepared: world.history.openCount,
    composing: false,
    composed: null,
    lastActivity: performance.now(),
    endsLineAt: null,
    goalX: null,
    clicks: { t: 0, x: 0, y: 0, n: 0 },
    dragAnchor: null,
  };
  setActiveTextEdit(edit);
  setEditedText({ world, eid, selection: () => selectionOf(ta) });
  world.history.keepOpen({
    takesIn: (commands, first) => takesIn(edit, commands, first),
    settle: () => endTextEdit(world),
  });
  if (placement === "all") select(edit, 0, ta.value.length);
  else if (placement === "end") select(edit, ta.value.length);
  else {
    const { position, endsLine } = caretAtPoint(world, eid, placement.x, placement.y);
    select(edit, position, position, endsLine);
  }
  ta.focus({ preventScroll: true });
  notifySelectionChanged(world);
}

/** What a command changed, seen from a text: how it looks, something else about it, or something beside it. */
function subjectOf(
  world: EditorWorld,
  text: number,
  { eid, component }: HistoryCommand,
): "looks" | "text" | "other" {
  const { AutoHeight, Paint, Shadow, InnerShadow, Size, TextRange, TextStyle } = world.components;
  if (eid === undefined) return "other";
  const ofText: readonly (Component | undefined)[] = [undefined, AutoHeight, Size, TextStyle];
  if (eid === text) return ofText.includes(component) ? "looks" : "text";
  const path = [eid, ...ancestorsOf(world, eid)];
  const part = path[path.indexOf(text) - 1];
  if (part === undefined) return "other";
  return [Paint, Shadow, InnerShadow, TextRange].some((kind) => hasComponent(world, part, kind))
    ? "looks"
    : "text";
}

/**
 * A person sees to the looks of a text between two words: that belongs to its edit. Whatever else they do ends it.
 * Only while a new text has no words yet, all that is done to it belongs to it, as the text would be gone otherwise.
 */
function takesIn(edit: ActiveTextEdit, commands: readonly HistoryCommand[], first: number): boolean {
  const { world, eid, fresh } = edit;
  const subjects = new Set(commands.map((command) => subjectOf(world, eid, command)));
  if (fresh && world.components.Chars[eid] === "") {
    if (subjects.size === 1 && subjects.has("other")) return false;
    // Left empty, the text must not take along what was done to others with it.
    if (subjects.has("other")) edit.fresh = false;
  } else if (subjects.has("other") || subjects.has("text")) return false;
  takeInChange(edit, first);
  return true;
}

const editOf = (ta: EventTarget | null): ActiveTextEdit | null => {
  const edit = activeTextEdit();
  return edit?.ta === ta ? edit : null;
};

export function createTextEditArea(world: EditorWorld, eid: number): HTMLTextAreaElement {
  const { Chars } = world.components;
  const ta = document.createElement("textarea");
  ta.value = Chars[eid] ?? "";
  for (const [name, value] of Object.entries({
    wrap: "off",
    autocomplete: "off",
    autocapitalize: "off",
    autocorrect: "off",
    spellcheck: "false",
    "aria-label": "Text",
  })) {
    ta.setAttribute(name, value);
  }
  ta.tabIndex = -1;
  // The arrow keys go by the direction of each paragraph.
  ta.dir = "auto";
  // Input methods open their window beside the text area, so it stands at the text though nobody sees it.
  ta.style.cssText =
    "position:absolute;width:1px;height:1em;padding:0;border:0;outline:0;resize:none;overflow:hidden;opacity:0;pointer-events:none;font-size:16px;white-space:pre";

  ta.addEventListener("beforeinput", (event) => {
    const edit = editOf(ta);
    if (!edit) return;
    noteSelection(edit);
    // The menu's undo and redo: the text area would bring back letters without their styles.
    if (event.inputType === "historyUndo" || event.inputType === "historyRedo") {
      event.preventDefault();
      if (event.inputType === "historyUndo") undoTextChange(edit);
      else redoTextChange(edit);
    }
  });
  ta.addEventListener("input", (event) => {
    const edit = editOf(ta);
    if (!edit) return;
    const here = Chars[eid] ?? "";
    const plain = ta.value.replace(SOFT_BREAKS, "\n");
    if (plain !== ta.value) {
      const { selectionStart, selectionEnd } = ta;
      ta.value = plain;
      ta.setSelectionRange(selectionStart, selectionEnd);
    }
    // While an input method is composing, others' words are in the layer and not in the text area.
    const text = here === edit.knownText ? ta.value : joinTexts(edit.knownText, here, ta.value).text;
    const typing = !["insertFromPaste", "deleteByCut", "insertFromDrop"].includes(
      (event as InputEvent).inputType,
    );
    const write = () =>
      keepTextInPlace(world, eid, () => {
        shiftTextRanges(world, eid, here, text);
        setComponent(world, eid, Chars, text);
      });
    changeText(edit, write, typing);
    edit.knownText = ta.value;
    edit.writtenUpTo = ta.selectionEnd;
    edit.endsLineAt = null;
    edit.lastActivity = performance.now();
  });
  ta.addEventListener("compositionstart", () => {
    const edit = editOf(ta);
    if (!edit) return;
    edit.composing = true;
    beginWord();
    edit.composed = { start: ta.selectionStart, length: 0 };
  });
  ta.addEventListener("compositionupdate", ({ data }) => {
    const edit = editOf(ta);
    if (edit?.composed) edit.composed.length = data.length;
  });
  ta.addEventListener("compositionend", () => {
    const edit = editOf(ta);
    if (!edit) return;
    edit.composing = false;
    edit.composed = null;
  });
  ta.addEventListener("select", () => {
    const edit = editOf(ta);
    if (edit) edit.lastActivity = performance.now();
  });
  ta.addEventListener("keydown", handleTextEditKey);
  // The canvas has keys and a clipboard of its own.
  for (const type of ["keyup", "copy", "cut", "paste"]) {
    ta.addEventListener(type, (event) => event.stopPropagation());
  }
  world.canvas?.parentElement?.append(ta);
  return ta;
}

/** As office programs put them on the clipboard: each is one letter, like the break that it becomes. */
const SOFT_BREAKS = /[\v\f\u0085\u2028\u2029]/g;

const STYLE_KEYS: Record<string, typeof toggleBold | undefined> = {
  "mod+b": toggleBold,
  "mod+i": toggleItalic,
  "mod+u": toggleUnderline,
};

/** Saving and zooming go on while a text is written; all other keys belong to that. */
const isForEditor = (keys: string): boolean =>
  !STYLE_KEYS[keys] && commandsOnKeys(keys).some(({ whileTyping }) => whileTyping);

export function handleTextEditKey(event: KeyboardEvent): void {
  const keys = keysOf(event);
  if (!isForEditor(keys)) event.stopPropagation();
  const edit = editOf(event.currentTarget);
  if (!edit) return;
  const { world, eid, ta } = edit;
  const { key, altKey, shiftKey } = event;
  const command = event.metaKey || event.ctrlKey;
  edit.lastActivity = performance.now();

  if (key === "Tab" && !command && !altKey && !edit.composing) {
    const { start, end } = selectionOf(ta);
    const direction = shiftKey ? -1 : 1;
    let touched = false;
    noteSelection(edit);
    changeText(edit, () => {
      touched = indentListParagraphs(world, eid, start, end, direction);
    });
    if (touched) {
      event.preventDefault();
      return;
    }
  }
  // With Escape a person takes back what an input method suggests.
  if (key === "Tab" || (key === "Escape" && !edit.composing)) {
    event.preventDefault();
    endTextEdit(world);
    return;
  }
  const toggle = STYLE_KEYS[keys];
  if (toggle) {
    event.preventDefault();
    noteSelection(edit);
    changeText(edit, () => toggle(world, [eid]));
    return;
  }
  const isRedo = keys === "shift+mod+z" || (keys === "mod+y" && event.ctrlKey);
  if (keys === "mod+z" || isRedo) {
    event.preventDefault();
    (isRedo ? redoTextChange : undoTextChange)(edit);
    return;
  }
  if ((key === "ArrowUp" || key === "ArrowDown") && !event.metaKey && !altKey && !edit.composing) {
    event.preventDefault();
    endTyping();
    stepLine(edit, key === "ArrowUp" ? -1 : 1, shiftKey);
    return;
  }
  edit.goalX = null;
  if (/^(Arrow|Home|End|Page)/.test(key)) endTyping();
  const toStart = key === "Home" || (event.metaKey && key === "ArrowLeft");
  const toEnd = key === "End" || (event.metaKey && key === "ArrowRight");
  if ((toStart || toEnd) && !event.ctrlKey && !altKey && !edit.composing) {
    event.preventDefault();
    // The text area knows nothing of the lines that the layer wraps into.
    const { anchor } = selectionOf(ta);
    const lines = linesNow(edit);
    const { line } = caretPlace(edit);
    const position = toStart ? line.start : lineEndPosition(lines, line);
    select(edit, shiftKey ? anchor : position, position, toEnd && staysOnLine(lines, line.index, position));
  } else if (key.startsWith("Arrow")) edit.endsLineAt = null;
}

/** Keys may come faster than frames, which lay out what was typed before them. */
function linesNow({ world, eid }: ActiveTextEdit) {
  layoutText(world, eid);
  return listTextLines(world, eid);
}

function stepLine(edit: ActiveTextEdit, direction: 1 | -1, extend: boolean): void {
  const { world, eid, ta } = edit;
  const { anchor } = selectionOf(ta);
  const lines = linesNow(edit);
  const { line, x } = caretPlace(edit);
  const target = line.index + direction;
  let position = direction < 0 ? 0 : ta.value.length;
  let endsLine = false;
  if (target >= 0 && target < lines.length) {
    edit.goalX ??= x;
    position = charIndexAtX(world, eid, lines, target, edit.goalX);
    endsLine = staysOnLine(lines, target, position);
  }
  select(edit, extend ? anchor : position, position, endsLine);
}

/** Presses and drags over the edited text: the caret, words by double click, paragraphs by triple click. */
export function handleTextEditPointer(world: EditorWorld, event: GestureEvent): void {
  const edit = activeTextEdit();
  if (edit?.world !== world) return;
  if (event.type === "dragstart") pressText(edit, event);
  else if (event.type === "drag" && edit.dragAnchor) dragText(edit, edit.dragAnchor, event);
  else if (event.type === "dragend") edit.dragAnchor = null;
}

function pressText(edit: ActiveTextEdit, event: GestureEvent): void {
  const { clientX: x, clientY: y, shiftKey } = event;
  const { world, eid, ta, clicks } = edit;
  const { position, endsLine } = caretAtPoint(world, eid, x, y);
  if (event.button === SECONDARY_BUTTON) {
    // The menu that it opens is for what is selected there.
    const { start, end } = selectionOf(ta);
    if (position < start || position > end) select(edit, position);
    return;
  }
  const now = performance.now();
  const near = Math.hypot(x - clicks.x, y - clicks.y) <= MULTI_CLICK_REACH * world.resolution;
  const n = near && now - clicks.t <= MULTI_CLICK_MS ? clicks.n + 1 : 1;
  edit.clicks = { t: now, x, y, n };
  endTyping();
  if (n === 1) {
    const anchor = shiftKey ? selectionOf(ta).anchor : position;
    select(edit, anchor, position, endsLine);
    edit.dragAnchor = [anchor, anchor];
  } else {
    const span = n === 2 ? wordAround(ta.value, position) : paragraphAround(ta.value, position);
    select(edit, ...span);
    edit.dragAnchor = span;
  }
  edit.goalX = null;
  ta.focus({ preventScroll: true });
}

function dragText(edit: ActiveTextEdit, [start, end]: [number, number], event: GestureEvent): void {
  const { world, eid, ta, clicks } = edit;
  let position = charIndexAtPoint(world, eid, event.clientX, event.clientY);
  if (clicks.n > 1) {
    const around = clicks.n === 2 ? wordAround : paragraphAround;
    if (position < start) [position] = around(ta.value, position);
    else if (position > end) [, position] = around(ta.value, position - 1);
  }
  if (position < start) select(edit, end, position);
  else if (position > end) select(edit, start, position);
  else select(edit, start, end, edit.endsLineAt === end);
}

/** Gives a key that was pressed elsewhere to the text under edit. Whether there is one that takes it. */
export function continueTextEdit(world: EditorWorld, event: KeyboardEvent): boolean {
  const edit = activeTextEdit();
  // With these a person leaves the place where they are.
  if (edit?.world !== world || event.key === "Escape" || event.key === "Tab") return false;
  edit.ta.focus({ preventScroll: true });
  if (!edit.ta.dispatchEvent(new KeyboardEvent("keydown", event))) event.preventDefault();
  return true;
}

/** Somebody else may write in the same text: the next letter typed here must not take theirs away. */
function takeInWords(edit: ActiveTextEdit): void {
  const { world, eid, ta, knownText: before } = edit;
  const text = world.components.Chars[eid] ?? "";
  if (text === before || edit.composing) return;
  edit.knownText = text;
  if (ta.value === text) return;
  const { anchor, focus } = selectionOf(ta);
  // What the person is writing stays together; elsewhere the caret goes along with the words before it.
  const written = edit.writtenUpTo;
  const follow = (at: number) => followPlace(before, text, at, at === written);
  if (written !== null) edit.writtenUpTo = follow(written);
  ta.value = text;
  select(edit, follow(anchor), follow(focus));
}

/** Keeps the text area at the text and in focus, and ends an edit whose text is no longer under edit. */
export function syncTextEditor(world: EditorWorld): void {
  const edit = activeTextEdit();
  if (edit?.world !== world) return;
  const { eid, ta } = edit;
  const { Selected, WorldTransform } = world.components;
  const alive = isLive(world, eid);
  if (
    !world.canvas?.isConnected ||
    !alive ||
    !hasComponent(world, eid, Selected) ||
    world.selection.tool !== EditorTool.TEXT_EDIT
  ) {
    endTextEdit(world);
    return;
  }
  takeInWords(edit);
  // Outside of the canvas the page would scroll to it with the next letter.
  const { clientWidth, clientHeight } = world.canvas;
  const place = (at: number | undefined, room: number) =>
    `${Math.min(Math.max(0, Math.round((at ?? 0) / world.resolution)), Math.max(0, room - 20))}px`;
  ta.style.left = place(WorldTransform.e[eid], clientWidth);
  ta.style.top = place(WorldTransform.f[eid], clientHeight);
  const focused = document.activeElement;
  const unclaimed: (Element | null | undefined)[] = [
    null,
    document.body,
    world.canvas,
    world.canvas.parentElement,
  ];
  if (unclaimed.includes(focused) && !isKeyboardTaken()) ta.focus({ preventScroll: true });
}

const firstLine = (text: string): string => text.trim().split("\n")[0]!.trim();

/** A layer that nobody named goes by its words. */
function nameAfterWords(world: EditorWorld, text: number, before: string): void {
  const { Chars, Name } = world.components;
  const name = Name[text] ?? "";
  const words = firstLine(Chars[text] ?? "");
  const isOwn = name !== "" && name !== firstLine(before) && !/^Text( \d+)?$/.test(name);
  if (!isOwn && words && words !== name) setComponent(world, text, Name, words);
}

export function endTextEdit(world: EditorWorld): void {
  const edit = activeTextEdit();
  if (edit?.world !== world) return;
  const { eid, ta, fresh, initialText, prepared } = edit;
  const { history } = world;
  const { Chars, Selected } = world.components;
  setActiveTextEdit(null);
  setEditedText(null);
  ta.remove();
  history.keepOpen(null);
  const isAlone = history.openCount <= Math.max(prepared, closeChanges());

  const exists = isLive(world, eid);
  const text = entityExists(world, eid) ? (Chars[eid] ?? "") : "";
  if (text === "" && !listTextKeyframes(world, eid).length) {
    endTextKeyframeEdit(world, eid, false);
    detachComponent(world, eid, Selected, false);
    if (fresh && isAlone) {
      history.rollbackTransaction();
    } else {
      deleteEntity(world, eid);
      history.commitTransaction();
    }
  } else if (!fresh && history.openCount === prepared) {
    endTextKeyframeEdit(world, eid, false);
    // Nothing was changed, though the words of a keyframe may have been put into the layer.
    history.rollbackTransaction();
    if (text !== "") rememberTextStyle(world, eid);
  } else {
    if (exists && text !== "") {
      if (fresh || text !== initialText) nameAfterWords(world, eid, initialText);
      rememberTextStyle(world, eid);
    }
    endTextKeyframeEdit(world, eid, exists);
    history.commitTransaction();
  }
  if (world.selection.tool === EditorTool.TEXT_EDIT) world.selection.tool = EditorTool.MOVE;
  notifySelectionChanged(world);
}
