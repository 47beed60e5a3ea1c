/*
 * Mounts parts of the kit in a browser, with the theme's styles, and drives them by keys, mouse
 * presses and hand-made events. The tests follow where the focus goes as menus and dialogs open
 * and close, what a quick second press does, and what a press reaches while something fades in or
 * out. Each test puts its tree in `shown`, which is disposed after it. Tests about double presses
 * replace the clock that events carry, so that the speed of the machine doesn't matter.
 */
import "../theme/theme.css";
import { ENTITY_CLIPBOARD_MARKER } from "@document/commands/clipboard-marker";
import { createSignal } from "solid-js";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { FloatingPanel } from "../controls";
import { Icon, type IconName, LivingMark } from "../icons";
import { ignoreSecondPress, ThemePreferenceProvider } from "../theme";
import {
  Button,
  ChoiceSelect,
  ConfirmDialog,
  ContextMenu,
  ContextMenuButton,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSub,
  ContextMenuSubContent,
  ContextMenuSubTrigger,
  ContextMenuTrigger,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  isFocusHeld,
  Popover,
  PopoverContent,
  PopoverTrigger,
  TextMenu,
  Toaster,
  toast,
  useMenuActionAfterClose,
} from ".";
import { middleOf, mouse, show } from "./testing";

/**
 * Handlers inside a mounted tree read this only when they run, by which time `show` has returned
 * and it is set.
 */
let shown: ReturnType<typeof show> | undefined;
afterEach(() => shown?.dispose());

const menus = () => document.querySelectorAll('[role="menu"]');
/**
 * A menu that is fading out still counts, as it stays in the document until its animation ends.
 */
const closed = () => vi.waitFor(() => expect(menus()).toHaveLength(0));
const focusedText = () => document.activeElement?.textContent;

/**
 * Mounts a layer's context menu with a submenu and answers with a function that opens it. The same
 * function can be called again to open the menu a second time.
 */
function menu(onSelect: () => void) {
  shown = show(() => (
    <ContextMenu>
      <ContextMenuTrigger>Layer</ContextMenuTrigger>
      <ContextMenuContent>
        <ContextMenuItem>Copy</ContextMenuItem>
        <ContextMenuSub>
          <ContextMenuSubTrigger>Arrange</ContextMenuSubTrigger>
          <ContextMenuSubContent>
            <ContextMenuItem onSelect={onSelect}>Bring to front</ContextMenuItem>
          </ContextMenuSubContent>
        </ContextMenuSub>
      </ContextMenuContent>
    </ContextMenu>
  ));
  const trigger = shown.querySelector('[data-slot="context-menu-trigger"]')!;
  return async () => {
    trigger.dispatchEvent(
      new MouseEvent("contextmenu", { bubbles: true, cancelable: true, clientX: 40, clientY: 40 }),
    );
    // Keys go to whatever has the focus, so a test may type only once the focus is inside the
    // menu.
    await vi.waitFor(() => expect(menus()[0]?.contains(document.activeElement)).toBe(true));
  };
}

test("a context menu is walked through by keyboard, its submenu included", async () => {
  const select = vi.fn();
  const open = menu(select);
  await open();
  expect(isFocusHeld()).toBe(true);
  // The first press lands on Copy, the second on Arrange.
  await userEvent.keyboard("{ArrowDown}{ArrowDown}");
  expect(focusedText()).toContain("Arrange");
  await userEvent.keyboard("{ArrowRight}");
  await vi.waitFor(() => expect(focusedText()).toBe("Bring to front"));
  await userEvent.keyboard("{Enter}");
  expect(select).toHaveBeenCalledOnce();
  await closed();
  // The hold may be released a little after the menu has left the document, so this waits too.
  await vi.waitFor(() => expect(isFocusHeld()).toBe(false));
});

test("the menu of a text field opens before any other, and the field keeps the focus", async () => {
  // Stands for a field that finishes its edit on blur. It must not be called while the menu is
  // used.
  const done = vi.fn();
  shown = show(() => (
    <>
      <ContextMenu>
        <ContextMenuTrigger>
          <input value="Harbour lights" onBlur={done} />
        </ContextMenuTrigger>
        <ContextMenuContent>
          <ContextMenuItem>Duplicate</ContextMenuItem>
        </ContextMenuContent>
      </ContextMenu>
      <TextMenu />
    </>
  ));
  const field = shown.querySelector("input")!;
  field.focus();
  // Selects " lights", from the space at 7 to the end at 14, so that cutting it leaves "Harbour".
  field.setSelectionRange(7, 14);
  // The event bubbles through the trigger around the field, whose own menu with Duplicate must
  // stay shut.
  field.dispatchEvent(new MouseEvent("contextmenu", { bubbles: true, cancelable: true }));
  // There is no waiting here: the text menu has to be in the document as soon as the event has
  // been dispatched, and it has to be the only one.
  expect([...menus()].map(({ textContent }) => textContent)).toEqual([
    expect.stringMatching(/^Cut.*Copy.*Paste/),
  ]);
  // The first item is Cut.
  await userEvent.click([...document.querySelectorAll('[role="menuitem"]')][0]!);
  expect([field.value, document.activeElement, done.mock.calls.length]).toEqual(["Harbour", field, 0]);
  expect(menus()).toHaveLength(0);
});

test("copied layers are no text that a field would take", () => {
  shown = show(() => (
    <>
      <input />
      <TextMenu />
    </>
  ));
  // `dispatchEvent` answers false when a listener has called `preventDefault`. So true means that
  // the paste is left to the field, and false that it was stopped. A made-up paste event inserts
  // nothing by itself, which is why the answer is checked and not the field's value.
  const takes = (text: string) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData("text/plain", text);
    const paste = new ClipboardEvent("paste", { bubbles: true, cancelable: true, clipboardData });
    return shown!.querySelector("input")!.dispatchEvent(paste);
  };
  expect([takes("Harbour"), takes(`${ENTITY_CLIPBOARD_MARKER}{"v":1}`)]).toEqual([true, false]);
});

test("opening and closing a context menu twice quickly holds the focus no longer", async () => {
  const open = menu(() => {});
  // Nothing waits for the first menu to be gone before the second opening. Holds are counted, so
  // one that was taken twice and released once would leave the count at 1 and `isFocusHeld` true
  // for good.
  for (let i = 0; i < 2; i++) {
    await open();
    await userEvent.keyboard("{Escape}");
  }
  await closed();
  await vi.waitFor(() => expect(isFocusHeld()).toBe(false));
});

test("who types in a field while a menu still fades keeps typing there", async () => {
  shown = show(() => (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger>Add</DropdownMenuTrigger>
        <DropdownMenuContent>
          <DropdownMenuItem>Position</DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <input />
    </>
  ));
  await userEvent.click(shown.querySelector("button")!);
  await vi.waitFor(() => expect(menus()[0]?.contains(document.activeElement)).toBe(true));
  // Stretches the fade to 100 seconds, so that the menu is sure to be still there when the field
  // takes the focus.
  const slowFading = document.createElement("style");
  slowFading.textContent = "[role=menu][data-closed] { animation-duration: 100s !important }";
  document.head.append(slowFading);
  await userEvent.keyboard("{ArrowDown}{Enter}");
  const field = shown.querySelector("input")!;
  // Until it closes, a moment after the choice, it holds the focus.
  await vi.waitFor(() => expect(menus()[0]?.hasAttribute("data-closed")).toBe(true));
  field.focus();
  expect(menus()).toHaveLength(1);
  // Without the long duration the fade can end, and the menu gets to the point where it would give
  // the focus back.
  slowFading.remove();
  await closed();
  // The focus may be given back in a later turn. Checking at once would pass even if the field
  // were about to lose it.
  await new Promise((done) => setTimeout(done, 20));
  expect(document.activeElement).toBe(field);
});

test("a choice that leads to a field leaves the focus there", async () => {
  // The two halves belong together: `arm` takes the action when the item is chosen, and
  // `onCloseAutoFocus` ties it to the closing of the menu, where the focus would otherwise go back
  // to the trigger.
  const later = useMenuActionAfterClose();
  shown = show(() => (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger>Add</DropdownMenuTrigger>
        <DropdownMenuContent onCloseAutoFocus={later.onCloseAutoFocus}>
          <DropdownMenuItem onSelect={() => later.arm(() => shown!.querySelector("input")!.focus())}>
            Speed
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <input />
    </>
  ));
  await userEvent.click(shown.querySelector("button")!);
  await vi.waitFor(() => expect(menus()[0]?.contains(document.activeElement)).toBe(true));
  await userEvent.keyboard("{ArrowDown}{Enter}");
  await closed();
  // Leaves time for a late return of the focus to the trigger, which would show here as a failure.
  await new Promise((done) => setTimeout(done, 20));
  expect(document.activeElement).toBe(shown.querySelector("input"));
});

test("a question starts on its harmless answer and gives the focus back", async () => {
  const confirm = vi.fn();
  const [open, setOpen] = createSignal(false);
  shown = show(() => (
    <>
      <Button onClick={() => setOpen(true)}>Delete project</Button>
      <ConfirmDialog
        open={open()}
        onClose={() => setOpen(false)}
        title="Delete “Harbour”?"
        confirmLabel="Delete"
        destructive
        onConfirm={confirm}
      />
    </>
  ));
  const button = shown.querySelector("button")!;
  // The dialog can give the focus back only to what had it before, so the button has to have it
  // first.
  button.focus();
  await userEvent.keyboard("{Enter}");
  // Enter opened the question, so a further Enter must meet Cancel and not Delete.
  await vi.waitFor(() => expect(focusedText()).toBe("Cancel"));
  // Tab moves on from Cancel to Delete.
  await userEvent.keyboard("{Tab}{Enter}");
  expect(confirm).toHaveBeenCalledOnce();
  await userEvent.keyboard("{Escape}");
  await vi.waitFor(() => expect(document.activeElement).toBe(button));
});

test("a question stays when what opened it is pressed twice, and goes with a press beside it", async () => {
  const [isOpen, setOpen] = createSignal(false);
  const confirm = vi.fn();
  shown = show(() => (
    <ConfirmDialog
      open={isOpen()}
      onClose={() => setOpen(false)}
      title="Delete it?"
      confirmLabel="Delete"
      destructive
      onConfirm={confirm}
    />
  ));
  // Opens the question as if that had happened `sinceOpeningMs` ago, then presses near the corner
  // of the page, beside the dialog. The clock is false only during `setOpen`; the press itself
  // sees the real time.
  const isOpenAfterPress = async (sinceOpeningMs: number) => {
    // The spy still calls the real `now` until `mockReturnValue` sets its answer, so the
    // subtraction starts from the true time.
    const now = vi.spyOn(performance, "now").mockReturnValue(performance.now() - sinceOpeningMs);
    setOpen(true);
    now.mockRestore();
    await expect.element(page.getByRole("alertdialog")).toBeVisible();
    await mouse.press(5, 5);
    await mouse.release(5, 5);
    return isOpen();
  };
  // The machine may take its time meanwhile.
  expect(await isOpenAfterPress(-60_000)).toBe(true);
  // The ignored press left the question open. It has to close and leave the document before the
  // next round can open it anew.
  setOpen(false);
  await expect.element(page.getByRole("alertdialog")).not.toBeInTheDocument();
  expect(await isOpenAfterPress(1000)).toBe(false);
  await expect.element(page.getByRole("alertdialog")).not.toBeInTheDocument();

  // Its answer may come right under the second press.
  setOpen(true);
  // The confirming answer is the last button of the dialog.
  const answer = [...document.querySelectorAll("[role=alertdialog] button")].at(-1)!;
  const [arrival] = answer.getAnimations();
  // Holds the button in its arrival for as long as the click takes. A press during that time must
  // not confirm.
  arrival!.pause();
  await mouse.click(answer);
  expect(confirm).not.toHaveBeenCalled();
  // Jumps to the end of the animation, after which the same click counts.
  arrival!.finish();
  await mouse.click(answer);
  expect(confirm).toHaveBeenCalledOnce();
});

test.each([
  [
    "menu",
    () => (
      <DropdownMenu>
        <DropdownMenuTrigger>Open</DropdownMenuTrigger>
        <DropdownMenuContent>
          <DropdownMenuItem>Copy</DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
    ),
  ],
  [
    "panel",
    () => (
      <Popover>
        <PopoverTrigger as={Button}>Open</PopoverTrigger>
        <PopoverContent>Settings</PopoverContent>
      </Popover>
    ),
  ],
  [
    "panel beside the inspector",
    () => {
      // This panel is given only an anchor, so the row keeps the open state itself and puts it on
      // the button, where the test reads it.
      const [isOpen, setOpen] = createSignal(false);
      let button!: HTMLButtonElement;
      return (
        <>
          <Button ref={button} aria-expanded={isOpen()} onClick={() => setOpen((is) => !is)}>
            Open
          </Button>
          <FloatingPanel open={isOpen()} anchorRef={() => button} />
        </>
      );
    },
  ],
  [
    "menu of what it stands on",
    () => (
      <ContextMenu modal={false}>
        <ContextMenuTrigger>
          <ContextMenuButton aria-label="Open" />
        </ContextMenuTrigger>
        <ContextMenuContent>
          <ContextMenuItem>Copy</ContextMenuItem>
        </ContextMenuContent>
      </ContextMenu>
    ),
  ],
  [
    "list",
    () => <ChoiceSelect label="Open" value={1} choices={[{ value: 1, label: "One" }]} onChange={() => {}} />,
  ],
])("a %s stays when its button is pressed twice, and goes with a later press", async (_name, content) => {
  // The call answers with its own undoing, which runs when the test ends, so other tests don't get
  // the listener.
  onTestFinished(ignoreSecondPress());
  shown = show(content);
  // In each row the first button has to be the one that opens, and it has to carry
  // `aria-expanded`.
  const button = shown.querySelector("button")!;
  const { x, y } = middleOf(button);
  // The machine may take its time between them.
  let time = 0;
  // `timeStamp` is a getter on the prototype, so replacing it there makes all events of the page
  // read `time`.
  const clock = vi.spyOn(Event.prototype, "timeStamp", "get").mockImplementation(() => time);
  onTestFinished(() => clock.mockRestore());
  await mouse.click(button);
  await vi.waitFor(() => expect(button.ariaExpanded).toBe("true"));
  // The first click came at 0. A press at 200 is taken for its second half and changes nothing;
  // the one at 800 closes what is open.
  for (const [sinceOpeningMs, isOpen] of [
    [200, "true"],
    [800, "false"],
  ] as const) {
    time = sinceOpeningMs;
    // Both rounds pass the same 2, so only the clock tells them apart.
    await mouse.press(x, y, {}, 2);
    await mouse.release(x, y, {}, 2);
    expect(button.ariaExpanded).toBe(isOpen);
  }
});

test("a choice in a menu that is pressed twice is chosen once, and what lies beneath isn't pressed", async () => {
  onTestFinished(ignoreSecondPress());
  const choose = vi.fn();
  const press = vi.fn();
  shown = show(() => (
    <>
      <Button class="fixed inset-0 size-full" onClick={press} onDblClick={press} />
      <DropdownMenu>
        <DropdownMenuTrigger class="relative">Open</DropdownMenuTrigger>
        <DropdownMenuContent>
          <DropdownMenuItem onSelect={choose}>Duplicate</DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
    </>
  ));
  let time = 0;
  const clock = vi.spyOn(Event.prototype, "timeStamp", "get").mockImplementation(() => time);
  onTestFinished(() => clock.mockRestore());
  // The first button in the tree is the one that fills the page, so the trigger is found by its
  // attribute.
  await mouse.click(shown.querySelector("[aria-haspopup]")!);
  const item = await vi.waitFor(() => {
    const found = document.querySelector("[role=menuitem]");
    expect(found).toBeTruthy();
    return found!;
  });
  // Measured while the menu is there, because the later presses go to the same spot after it has
  // gone.
  const { x, y } = middleOf(item);
  // The press at 1000 chooses the item. The one at 1200 falls where the menu was and must reach
  // neither the item nor the button beneath. The one at 2000 is a press of its own, so the button
  // gets it.
  for (const [after, count, pressed] of [
    [1000, 1, 0],
    [1200, 2, 0],
    [2000, 1, 1],
  ] as const) {
    time = after;
    await mouse.press(x, y, {}, count);
    await mouse.release(x, y, {}, count);
    // The second press has to meet the button beneath, not a menu that is still fading.
    if (after === 1000) await closed();
    expect([choose.mock.calls.length, press.mock.calls.length]).toEqual([1, pressed]);
  }
});

test("what costs something is done once by a double press, and again by a later one", async () => {
  onTestFinished(ignoreSecondPress());
  const generate = vi.fn();
  shown = show(() => (
    <Button data-press-once onClick={generate}>
      Generate
    </Button>
  ));
  const { x, y } = middleOf(shown.querySelector("button")!);
  let time = 0;
  const clock = vi.spyOn(Event.prototype, "timeStamp", "get").mockImplementation(() => time);
  onTestFinished(() => clock.mockRestore());
  const counts: number[] = [];
  // The loop assigns the outer `time`, which the replaced clock reads. The press at 1200 follows
  // the first by 200 and is dropped; the one at 1800 generates again.
  for (time of [1000, 1200, 1800]) {
    await mouse.press(x, y);
    await mouse.release(x, y);
    counts.push(generate.mock.calls.length);
  }
  expect(counts).toEqual([1, 1, 2]);
});

test("a notice over an open question can be read and pressed, and the question stays", async () => {
  const undo = vi.fn();
  const close = vi.fn();
  shown = show(() => (
    <ThemePreferenceProvider>
      <Toaster />
      <ConfirmDialog open onClose={close} title="Delete it?" confirmLabel="Delete" onConfirm={() => {}} />
    </ThemePreferenceProvider>
  ));
  await expect.element(page.getByRole("alertdialog")).toBeVisible();
  toast("Moved", { action: { label: "Undo", onClick: undo }, duration: 60_000 });
  await page.getByRole("button", { name: "Undo" }).click();
  expect(undo).toHaveBeenCalledOnce();
  // The notice lies outside the dialog, yet a press on it must not count as a press beside the
  // question, which would ask to close it.
  expect(close).not.toHaveBeenCalled();
});

test("a notice that is just coming or going leaves a press to what lies below", async () => {
  const press = vi.fn();
  shown = show(() => (
    <ThemePreferenceProvider>
      <Toaster />
      <div class="fixed inset-0" onPointerDown={press} />
    </ThemePreferenceProvider>
  ));
  const notice = () => document.querySelector<HTMLElement>("[data-sonner-toast]")!;
  // Asks the browser what a pointer would hit at the middle of the notice. An element that lets
  // presses through is passed over, even if it can be seen.
  const isTouched = () => {
    const { x, y } = middleOf(notice());
    return notice().contains(document.elementFromPoint(x, y));
  };
  /** What is found in the very moment in which it is there first. */
  const catchFirst = <T,>(find: () => T | null | undefined) =>
    new Promise<T>((done) => {
      // The observer is called right after a change to the document, before the next frame, so it
      // catches states that polling would miss. It looks only upon a change, so it has to be set
      // up before the change is caused.
      const changes = new MutationObserver(() => {
        const found = find();
        // Only null and undefined mean "not yet". False is an answer, which the check of the
        // leaving notice relies on.
        if (found === null || found === undefined) return;
        changes.disconnect();
        done(found);
      });
      changes.observe(document.body, { subtree: true, childList: true, attributes: true });
    });
  const coming = catchFirst(() => {
    const animation = notice()
      ?.getAnimations()
      .find((one) => one instanceof CSSAnimation);
    // Keeps the notice in its arrival until the click has been made.
    animation?.pause();
    return animation;
  });
  toast("Saved", { id: "saved", duration: 60_000 });
  const arrival = await coming;
  await mouse.click(notice());
  expect(press).toHaveBeenCalledOnce();
  arrival.finish();
  await vi.waitFor(() => expect(isTouched()).toBe(true));
  // Gives null until the notice is marked as removed, then tells at that very moment whether it
  // can still be hit.
  const isTouchedLast = catchFirst(() => (notice()?.dataset.removed === "true" ? isTouched() : null));
  toast.dismiss("saved");
  expect(await isTouchedLast).toBe(false);
});

test("a select tells what the pointer stands on, and reports only another choice", async () => {
  const change = vi.fn();
  const preview = vi.fn();
  shown = show(() => (
    <ChoiceSelect
      label="Blending"
      value="normal"
      choices={[
        { value: "normal", label: "Normal" },
        { value: "screen", label: "Screen" },
        { value: "soft", label: "Soft light", disabled: true },
      ]}
      onChange={change}
      onPreview={preview}
    />
  ));
  const trigger = shown.querySelector("button")!;
  expect(trigger.textContent).toBe("Normal");
  // Opens the list by keyboard and answers with the option at `index` once it is there.
  const option = async (index: number) => {
    trigger.focus();
    await userEvent.keyboard("{Enter}");
    return vi.waitFor(() => {
      const found = document.querySelectorAll('[role="option"]')[index];
      expect(found).toBeTruthy();
      return found;
    });
  };
  // Choosing the value that is already set must close the list without a report.
  await mouse.click(await option(0));
  await vi.waitFor(() => expect(document.querySelector('[role="option"]')).toBeNull());
  expect(change).not.toHaveBeenCalled();
  await mouse.click(await option(1));
  expect(preview).toHaveBeenCalledWith("screen");
  expect(change.mock.calls).toEqual([["screen"]]);
  // Null tells the listener that nothing is being tried out any more, so it can drop its preview.
  await vi.waitFor(() => expect(preview).toHaveBeenLastCalledWith(null));
});

test("an icon takes the size it is given, and an unknown one draws nothing", () => {
  shown = show(() => (
    <>
      <Icon name="play" />
      <Icon name="play" class="size-4" />
      <Icon name={"toString" as IconName} />
    </>
  ));
  const sizes = [...shown.querySelectorAll("svg")].map((icon) => [
    icon.getBoundingClientRect().width,
    getComputedStyle(icon).padding,
  ]);
  // Two sizes for three icons: `toString` is found on every plain object, so a careless lookup
  // would take it for an icon. Without a class the icon is 24 wide with padding; `size-4` makes it
  // 16 with none.
  expect(sizes).toEqual([
    [24, "4px"],
    [16, "0px"],
  ]);
});

test("the mark's eye looks ahead until it is clicked, then follows the pointer", async () => {
  shown = show(() => <LivingMark />);
  const mark = shown.querySelector("svg")!;
  const eye = mark.querySelector("ellipse")!;
  // The difference from the eye's place at rest: 0 while it looks ahead, more as it turns to the
  // right.
  const lookedAside = () => Number(eye.getAttribute("cx")) - 326.022;
  const { x, y } = middleOf(mark);
  const lookTo = () =>
    window.dispatchEvent(new PointerEvent("pointermove", { clientX: x + 400, clientY: y }));
  lookTo();
  // Gives the eye time to move, so that a wrong move would be seen.
  await new Promise((done) => setTimeout(done, 100));
  expect(lookedAside()).toBe(0);
  mark.dispatchEvent(new MouseEvent("click", { bubbles: true }));
  // No further pointer event is sent after the click, so the eye has to turn to where the pointer
  // was last.
  await vi.waitFor(() => expect(lookedAside()).toBeCloseTo(44));
});
