/*
 * Lays out the kit's controls on one scrolling page, with sample values in place of a real
 * project. A few small helpers give the samples their headings, labelled lines and stand-alone
 * keyframe marks, and a panel of property fields sits among the blocks. Signals feed back only
 * into the samples that own them, while other samples have fixed values and handlers that do
 * nothing. The theme buttons and the toasts are different: they call functions from outside the
 * page, so pressing them does more than change a sample.
 */
import type { KeyState } from "@canvas/edit/animated-value";
import { createSignal, For, type JSX } from "solid-js";
import { APP_COLORS, AppInk, type AppKey, AppMark, Icon, LivingMark } from "../icons";
import {
  Avatar,
  Button,
  type ButtonVariants,
  ChoiceSelect,
  ConfirmDialog,
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuShortcut,
  ContextMenuSub,
  ContextMenuSubContent,
  ContextMenuSubTrigger,
  ContextMenuTrigger,
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuGroup,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuShortcut,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
  EmptyState,
  Input,
  LabelledCheckbox,
  MenuGroupLabel,
  Notice,
  Popover,
  PopoverContent,
  PopoverTrigger,
  ProgressBar,
  RadioGroup,
  RadioGroupItem,
  Skeleton,
  Spinner,
  Tabs,
  TabsContent,
  TabsList,
  TabsSegment,
  TabsSegments,
  TabsTrigger,
  TextField,
  TextFieldInput,
  TextFieldLabel,
  ToggleSwitch,
  TooltipIconButton,
  toast,
} from "../kit";
import { type VelkTheme, writeThemePreference } from "../theme";
import {
  ColorField,
  ColorPicker,
  JoinedFields,
  KeyMark,
  LabelledRow,
  NumberField,
  PanelSection,
  PickerRow,
  SearchField,
  SegmentedToggle,
  SliderField,
  StepperButtons,
} from ".";

/**
 * A titled cell of the page grid. It takes one column, or two when it is wide, so changing that
 * flag moves every block that follows. The children are stacked in a grid of their own, which is
 * why a block that wants its pieces side by side wraps them in a flex container first.
 */
function Block(props: { title: string; wide?: boolean; children: JSX.Element }) {
  return (
    <section class={props.wide ? "col-span-2" : undefined}>
      <h2 class="mb-3 font-medium text-sm">{props.title}</h2>
      <div class="grid gap-2">{props.children}</div>
    </section>
  );
}

/**
 * The label column has a fixed width, so controls line up from one line to the next whatever the
 * label's length. The label is a plain span and is not tied to the control, which therefore needs
 * an accessible name of its own, as the inputs here have with their aria-label.
 */
const Row = (props: { label: string; children: JSX.Element }) => (
  <div class="flex min-h-7 items-center gap-2">
    <span class="w-16 shrink-0 text-muted-foreground">{props.label}</span>
    {props.children}
  </div>
);

/**
 * The order here is the order of the lines in the buttons block. The type rejects a name that is
 * no variant of the button, but it does not ask for completeness: a variant added to the kit shows
 * up here only once it is listed. With seven looks and four buttons for each, the block draws 28
 * buttons before its icon buttons.
 */
const LOOKS: NonNullable<ButtonVariants["variant"]>[] = [
  "default",
  "secondary",
  "on",
  "ghost",
  "outline",
  "link",
  "destructive",
];

/**
 * A component and not a shared element, because JSX in Solid creates real DOM nodes, and one node
 * can stand in only one place. Each use as a tag makes an icon of its own.
 */
const X = () => <Icon name="prop-x-position" />;
const Y = () => <Icon name="prop-y-position" />;
/**
 * Draws the mark in a fixed state, in a box of the same size as the real key button. The real
 * toggle reads its state from the open document, and this needs none, so all states can be shown
 * side by side. It has no button inside and pressing it toggles nothing.
 */
const FakeKey = (props: { state: KeyState }) => (
  <span class="grid size-6 place-items-center">
    <KeyMark state={props.state} />
  </span>
);

/**
 * Returns two siblings without an element around them, so each becomes a cell of the page grid:
 * the property sections in one column, the colour picker and the search box in the next. Wrapping
 * them in one element would squeeze both into a single column and shift the blocks after them.
 */
function Panel() {
  // The X field writes back here, so a new number stays. Its neighbour Y has the constant 229 and
  // an empty handler: the handler is still needed, because a number field without one ignores the
  // arrow keys and cannot be scrubbed, as with the two radius fields further down.
  const [x, setX] = createSignal(1096);
  // This field limits its events, so typing 45 over -90 changes the signal once, when the edit is
  // finished, and not first to 4 and then to 45. The unit is passed separately and is no part of
  // the number kept here.
  const [angle, setAngle] = createSignal(-90);
  // Counted in whole percent: 62 is formatted as "62%", and the reset value of 100 and the detent
  // at 50 are on the same scale. The opacity of the colour below is a fraction instead, so the two
  // must not be swapped.
  const [opacity, setOpacity] = createSignal(62);
  // Kept as a hex string, which is what the colour field takes. The colour picker beside it takes
  // a number, so the same colour is written there as 0xe85736. The two are not linked: the picker
  // has constant values and empty handlers, and editing the field leaves it as it is.
  const [color, setColor] = createSignal("#E85736");
  // A fraction of one, so 0.8 means 80 percent. It belongs to the colour field alone; the equal
  // 0.8 given to the picker is a separate constant.
  const [alpha, setAlpha] = createSignal(0.8);
  // The toggle is handed the signal itself and not its current value, unlike the other fields
  // here, so it must be passed without calling it. The starting value has to equal one of the item
  // values, "video" or "image", for an item to match.
  const [mode, setMode] = createSignal("video");
  // Feeds the search box and nothing else, so typing filters nothing on this page. The box has no
  // separate label, so its placeholder also serves as its accessible name.
  const [query, setQuery] = createSignal("");
  return (
    <>
      <section class="bg-background">
        <PanelSection title="Transform" actions={<TooltipIconButton icon="plus-add" label="Add" />}>
          <LabelledRow label="Position">
            <JoinedFields>
              <NumberField
                aria-label="X"
                icon={<X />}
                sliderEnabled
                value={x()}
                onNumber={setX}
                keyframe={<FakeKey state="free" />}
              />
              <NumberField
                aria-label="Y"
                icon={<Y />}
                sliderEnabled
                value={229}
                onNumber={() => {}}
                keyframe={<FakeKey state="keyed" />}
              />
            </JoinedFields>
          </LabelledRow>
          <LabelledRow label="Rotate">
            <NumberField
              aria-label="Rotation"
              icon={<Icon name="rotate-angle" />}
              value={angle()}
              unit="°"
              sliderEnabled
              limitEvents
              autoSelect
              onNumber={setAngle}
              keyframe={<FakeKey state="active" />}
            />
            <TooltipIconButton icon="rotate-90" label="Rotate 90°" />
            <TooltipIconButton icon="flip-horizontal" label="Flip horizontally" />
          </LabelledRow>
          <LabelledRow label="Mixed">
            <NumberField aria-label="Radius" placeholder="Mixed" icon={<Icon name="corner-radius-all" />} />
          </LabelledRow>
          <LabelledRow label="Disabled">
            <NumberField aria-label="Radius" value={0} disabled icon={<Icon name="corner-radius-all" />} />
          </LabelledRow>
        </PanelSection>
        <PanelSection title="Appearance">
          <LabelledRow label="Opacity">
            <SliderField
              label="Opacity"
              value={opacity()}
              onChange={setOpacity}
              format={(value) => `${value}%`}
              resetTo={100}
              detents={[50]}
              keyframe={<FakeKey state="keyed" />}
            />
          </LabelledRow>
          <ColorField
            label="Solid"
            value={color()}
            onChange={setColor}
            opacity={alpha()}
            onOpacityChange={setAlpha}
          />
          <PickerRow label="FX" value="Layer blur" icon={<Icon name="fx" />}>
            <TooltipIconButton icon="close-remove-small" label="Remove effect" />
          </PickerRow>
          <LabelledRow label="Mode">
            <SegmentedToggle
              items={[
                { value: "video", label: "Video" },
                { value: "image", label: "Image" },
              ]}
              value={mode}
              onChange={setMode}
            />
          </LabelledRow>
          <LabelledRow label="Copies">
            <StepperButtons onDecrement={() => {}} onIncrement={() => {}} class="flex-1" />
          </LabelledRow>
        </PanelSection>
        <PanelSection title="Shadow" actions={<TooltipIconButton icon="plus-add" label="Add shadow" />} />
      </section>
      <div class="flex flex-col gap-4">
        <div class="rounded-xl border p-3 shadow-panel">
          <ColorPicker
            color={0xe85736}
            opacity={0.8}
            onColorChange={() => {}}
            onOpacityChange={() => {}}
            documentColors={[0xfff4e0, 0xffd9a0, 0xe85736, 0x6c2c5a, 0x232447, 0x0c0d18]}
          />
        </div>
        <SearchField value={query()} onValue={setQuery} placeholder="Search" />
      </div>
    </>
  );
}

/** Every piece of the kit on one page, for looking at. */
export function KitGallery() {
  // Controls the "Grid view" item of the menu only. The "List view" item below it has no state
  // passed in, so ticking one does not untick the other.
  const [view, setView] = createSignal(true);
  // Must be the value of a listed choice for the first select to show its label: "screen" shows as
  // "Screen". The select under it has the fixed value "none" and an empty list, so there the value
  // matches no choice and nothing can be picked to change the signal.
  const [blend, setBlend] = createSignal("screen");
  // Opens the confirmation dialog. The dialog is controlled, so both ways out have to clear the
  // flag: closing it and confirming it do the same here, and confirming deletes nothing.
  const [asking, setAsking] = createSignal(false);
  // The grid has four columns, and the order of the blocks fills its rows. The header spans all
  // four; then two for the buttons, one for fields and one for choices; then two cells from the
  // panel and two for what floats; the last three blocks take one each. The apps block lists the
  // keys of the colour map, so an app added there appears without a change here. The cast is
  // needed because Object.keys answers plain strings.
  return (
    <main class="grid h-full grid-cols-[repeat(4,264px)] content-start justify-center gap-10 overflow-auto px-6 py-10">
      <header class="col-span-4 flex items-center gap-3">
        <LivingMark class="size-8" />
        <h1 class="grow font-medium text-2xl tracking-[-.02em]">Quiet room, lit stage</h1>
        <For each={["dark", "light", "system"] satisfies VelkTheme[]}>
          {(theme) => (
            <Button variant="secondary" onClick={() => writeThemePreference(theme)}>
              {theme}
            </Button>
          )}
        </For>
      </header>

      <Block title="Buttons" wide>
        <For each={LOOKS}>
          {(look) => (
            <Row label={look}>
              <Button variant={look}>Export</Button>
              <Button variant={look} size="small">
                Small
              </Button>
              <Button variant={look} disabled>
                Export
              </Button>
              <Button variant={look} size="icon-square" aria-label="Play">
                <Icon name="play" />
              </Button>
            </Row>
          )}
        </For>
        <div class="flex gap-2">
          <TooltipIconButton icon="plus-add" label="Add" />
          <TooltipIconButton icon="eye-on" label="Hide" pressed />
          <TooltipIconButton icon="split" label="Split at playhead" shortcut="⌘B" />
        </div>
      </Block>

      <Block title="Fields">
        <Row label="Text">
          <Input value="464" aria-label="Width" />
        </Row>
        <Row label="Invalid">
          <Input value="12,,0" aria-label="Width" aria-invalid="true" />
        </Row>
        <Row label="Disabled">
          <Input value="0" aria-label="Width" disabled />
        </Row>
        <Row label="Blending">
          <ChoiceSelect
            label="Blending"
            icon="blending-mode-default"
            value={blend()}
            onChange={setBlend}
            choices={[
              { value: "normal", label: "Normal" },
              { value: "screen", label: "Screen" },
              { value: "soft", label: "Soft light", disabled: true },
            ]}
          />
        </Row>
        <Row label="Mixed">
          <ChoiceSelect label="Blending" value="none" onChange={setBlend} choices={[]} />
        </Row>
        <TextField>
          <TextFieldLabel>Name</TextFieldLabel>
          <TextFieldInput placeholder="Untitled" />
        </TextField>
      </Block>

      <Block title="Choices">
        <Row label="Switch">
          <ToggleSwitch label="Snap" hideLabel defaultChecked />
          <ToggleSwitch label="Snap" hideLabel />
          <ToggleSwitch label="Snap" hideLabel variant="compact" defaultChecked />
          <ToggleSwitch label="Snap" disabled />
        </Row>
        <Row label="Checkbox">
          <LabelledCheckbox label="Loop" defaultChecked />
          <LabelledCheckbox label="Mute" />
          <LabelledCheckbox label="Mixed" indeterminate />
        </Row>
        <RadioGroup defaultValue="a">
          <RadioGroupItem value="a">Whole film</RadioGroupItem>
          <RadioGroupItem value="b">Selected scene</RadioGroupItem>
        </RadioGroup>
        <Tabs defaultValue="media">
          <TabsList>
            <TabsTrigger value="media">Media</TabsTrigger>
            <TabsTrigger value="templates">Templates</TabsTrigger>
            <TabsTrigger value="chat">Chat</TabsTrigger>
          </TabsList>
          <TabsContent value="media">Files of this project</TabsContent>
        </Tabs>
        <Tabs defaultValue="recent">
          <TabsSegments>
            <TabsSegment value="recent">Recent projects</TabsSegment>
            <TabsSegment value="library">Media library</TabsSegment>
          </TabsSegments>
        </Tabs>
      </Block>

      <Panel />
      <Block title="What floats" wide>
        <div class="flex flex-wrap gap-2">
          <DropdownMenu>
            <DropdownMenuTrigger class="rounded-md bg-secondary px-3 py-1.5">Menu</DropdownMenuTrigger>
            <DropdownMenuContent>
              <DropdownMenuGroup>
                <MenuGroupLabel>View</MenuGroupLabel>
                <DropdownMenuCheckboxItem checked={view()} onChange={setView}>
                  Grid view
                </DropdownMenuCheckboxItem>
                <DropdownMenuCheckboxItem>List view</DropdownMenuCheckboxItem>
              </DropdownMenuGroup>
              <DropdownMenuSeparator />
              <DropdownMenuItem>
                Import from computer…<DropdownMenuShortcut>⌘I</DropdownMenuShortcut>
              </DropdownMenuItem>
              <DropdownMenuSub>
                <DropdownMenuSubTrigger>Asset</DropdownMenuSubTrigger>
                <DropdownMenuSubContent>
                  <DropdownMenuItem>Reveal</DropdownMenuItem>
                </DropdownMenuSubContent>
              </DropdownMenuSub>
              <DropdownMenuItem disabled>Version history…</DropdownMenuItem>
              <DropdownMenuSeparator />
              <DropdownMenuItem danger>Delete project</DropdownMenuItem>
            </DropdownMenuContent>
          </DropdownMenu>
          <ContextMenu>
            <ContextMenuTrigger class="rounded-md border border-dashed px-3 py-1.5">
              Right click
            </ContextMenuTrigger>
            <ContextMenuContent>
              <ContextMenuItem>
                Copy<ContextMenuShortcut>⌘C</ContextMenuShortcut>
              </ContextMenuItem>
              <ContextMenuSub>
                <ContextMenuSubTrigger>Arrange</ContextMenuSubTrigger>
                <ContextMenuSubContent>
                  <ContextMenuItem>Bring to front</ContextMenuItem>
                </ContextMenuSubContent>
              </ContextMenuSub>
              <ContextMenuSeparator />
              <ContextMenuItem danger>Delete</ContextMenuItem>
            </ContextMenuContent>
          </ContextMenu>
          <Popover>
            <PopoverTrigger class="rounded-md bg-secondary px-3 py-1.5">Popover</PopoverTrigger>
            <PopoverContent class="gap-2 p-3">
              <Input aria-label="Search" placeholder="Search" />
            </PopoverContent>
          </Popover>
          <Button variant="secondary" onClick={() => setAsking(true)}>
            Dialog
          </Button>
          <Button
            variant="secondary"
            onClick={() => {
              // One press raises both toasts, so a success and an error can be compared while they
              // are up together. They are given the same duration, so neither is set to outlast
              // the other.
              toast.success("Export finished", { description: "1920 × 1080 MP4, 48.2 MB", duration: 60_000 });
              // The action only shows how a toast with a button looks: its handler is empty, so
              // pressing it retries nothing.
              toast.error("Couldn’t import media", {
                description: "The file is empty.",
                duration: 60_000,
                action: { label: "Try again", onClick: () => {} },
              });
            }}
          >
            Toasts
          </Button>
          <ConfirmDialog
            open={asking()}
            onClose={() => setAsking(false)}
            title="Delete “Harbour, titles”?"
            description="It moves to Recently deleted for 30 days."
            confirmLabel="Delete"
            destructive
            onConfirm={() => setAsking(false)}
          />
        </div>
      </Block>

      <Block title="Busy">
        <div class="flex justify-between">
          Encoding 43%<span class="text-muted-foreground">about 2 min left</span>
        </div>
        <ProgressBar value={0.43} label="Encoding" />
        <div class="flex items-center text-muted-foreground">
          <Spinner /> Saving
        </div>
        <Skeleton class="h-12" />
        <Notice kind="warning" action={<Button variant="secondary">Try again</Button>}>
          Cloud projects are unavailable.
        </Notice>
      </Block>

      <Block title="Empty">
        <EmptyState
          class="rounded-lg border"
          icon="navigation.folder"
          title="Add media"
          action={<Button variant="secondary">Import media</Button>}
        >
          Drag here, or import from your computer.
        </EmptyState>
        <Avatar name="Ines Okafor" />
      </Block>

      <Block title="Apps">
        <div class="flex flex-wrap gap-2">
          <For each={Object.keys(APP_COLORS) as AppKey[]}>
            {(app) => (
              <div class="grid justify-items-center gap-1">
                <AppMark app={app} />
                <AppInk app={app} tinted />
              </div>
            )}
          </For>
          <AppMark app="stock" muted />
        </div>
      </Block>
    </main>
  );
}
