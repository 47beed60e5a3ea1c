/*
 * Shows one template in a dialog with its preview, its facts, the ways into a project and a strip
 * of others from its collection. The dialog doesn't hold which template is open: arrow keys and
 * the strip ask for another through onOpen, the owner changes the template, and everything here
 * follows that. The arrow keys walk through the gallery's order and round its ends, while the
 * strip's buttons stay within the collection and stop at them. To use a template, it is stored as
 * pending for a project, and then the studio's page for that project is opened.
 */
import { newProjectId } from "@document/store/projects";
import { FavouriteTemplateToggle } from "@editor/templates/tile/favourite-toggle";
import { MovingPreview } from "@editor/templates/tile/moving-preview";
import { TemplateStill } from "@editor/templates/tile/still";
import {
  collectionSiblings,
  type FeaturedTemplate,
  isNewTemplate,
  templateTileRatio,
} from "@templates/catalogue/listing";
import { closeOnBack } from "@ui/controls";
import { Button, CloseButton, Dialog, DialogContent, DialogTitle, TooltipIconButton } from "@ui/kit";
import { createEffect, createMemo, createResource, createSignal, For, on, onCleanup, Show } from "solid-js";
import { isPhoneBrowser, USE_ON_COMPUTER } from "../root/device";
import { studioRoute } from "../root/routes";
import { AddToProjectMenu, type GalleryProjects } from "./add-to-project";
import { storePendingTemplate } from "./pending-template";
import { prefersStillness } from "./scrolling";
import { stepTemplate } from "./shelves";

/** What takes the arrow keys itself. */
const KEY_TAKERS = "input, textarea, select, [contenteditable], [role=menu], [role=listbox]";

/** A template up close, and the ways from it into a project. Open while there is one. */
export default function TemplateDetailDialog(props: {
  /**
   * Null means closed. What is drawn comes from the memo "shown", but the keys and the buttons
   * that use a template go by this one.
   */
  template: FeaturedTemplate | null;
  /** Those of the gallery, as they are shown now. */
  order: readonly FeaturedTemplate[];
  projects: GalleryProjects;
  onOpen: (key: string) => void;
  onClose: () => void;
  onNavigate: (path: string) => void;
}) {
  let content!: HTMLDivElement;
  // There it fills the screen, and nothing in it leads to another page.
  if (isPhoneBrowser()) closeOnBack(() => props.template !== null, props.onClose);
  // While it fades away it still shows the last one.
  const shown = createMemo<FeaturedTemplate | null>((before) => props.template ?? before, null);

  // The order matters. The key is read before onClose, which lets the owner set the template to
  // null, and the template is stored before the studio is opened, so that it is there to be picked
  // up. "fresh" is true for an id just made by newProjectId and false for a project chosen from
  // the menu.
  function use(projectId: string, fresh: boolean) {
    storePendingTemplate(projectId, props.template!.key, fresh);
    props.onClose();
    props.onNavigate(studioRoute(projectId));
  }

  // Runs again for each template, and its cleanup takes the old listener away first, so one at
  // most is listening. While the dialog is closed there is none, and the arrow keys are left to
  // the page.
  createEffect(() => {
    const { template } = props;
    if (!template) return;
    const onKeyDown = (event: KeyboardEvent) => {
      // Any key but these two gives undefined and is let go in the next line, as are presses with
      // a modifier, which may be shortcuts of the browser.
      const step = ({ ArrowLeft: -1, ArrowRight: 1 } as const)[event.key as "ArrowLeft" | "ArrowRight"];
      if (!step || event.defaultPrevented || event.metaKey || event.ctrlKey || event.altKey) return;
      if (event.target instanceof Element && event.target.closest(KEY_TAKERS)) return;
      event.preventDefault();
      // The order is read at the time of the press, so a gallery that has changed meanwhile counts
      // as it is now.
      props.onOpen(stepTemplate(props.order, template, step).key);
    };
    // In the capture phase the window hears the key before the elements inside the dialog do, so
    // none of them can stop it on the way. The removal below needs the same flag, or it would
    // remove nothing.
    addEventListener("keydown", onKeyDown, { capture: true });
    onCleanup(() => removeEventListener("keydown", onKeyDown, { capture: true }));
  });

  return (
    <Dialog open={props.template !== null} onOpenChange={(open) => !open && props.onClose()}>
      <DialogContent
        ref={content}
        showCloseButton={false}
        class="max-h-[88vh] max-w-[64rem] gap-0 p-0"
        onOpenAutoFocus={(event) => {
          // Instead of the first control, the dialog's content takes the focus, so that no button
          // looks chosen on opening, and nothing scrolls for it.
          event.preventDefault();
          content.focus({ preventScroll: true });
        }}
      >
        <Show when={shown()}>
          {(template) => (
            <>
              <header class="flex h-11 shrink-0 items-center justify-end border-seam border-b pr-2 md:absolute md:top-0 md:right-0 md:z-10 md:border-b-0">
                <CloseButton onClick={() => props.onClose()} />
              </header>
              <div class="grid md:grid-cols-[2fr_3fr]">
                <div class="order-last p-8 md:order-none">
                  <div class="mb-2 flex h-4 gap-1">
                    <Show when={isNewTemplate(template().key)}>
                      <PlainMark>New</PlainMark>
                    </Show>
                    <Show when={template().isStill}>
                      <PlainMark>Still</PlainMark>
                    </Show>
                  </div>
                  <GlidingTitle>{template().name}</GlidingTitle>
                  <p class="mt-1 text-muted-foreground text-sm">
                    {template().kind} | {template().collection}
                  </p>
                  <div class="mt-4 mb-6">
                    <Facts template={template()} />
                  </div>
                  <Show
                    when={!isPhoneBrowser()}
                    fallback={<p class="text-muted-foreground text-sm">{USE_ON_COMPUTER}</p>}
                  >
                    <div class="flex flex-wrap gap-2">
                      <Button onClick={() => use(newProjectId(), true)}>Use in new project</Button>
                      <AddToProjectMenu projects={props.projects} onChoose={({ id }) => use(id, false)} />
                      <FavouriteTemplateToggle
                        template={template().key}
                        name={template().name}
                        look="button"
                      />
                    </div>
                  </Show>
                </div>
                <div class="grid min-h-[calc(50vh+56px)] place-items-center bg-canvas p-7">
                  <Show when={template()} keyed>
                    {(shownNow) => (
                      <TemplateDetailPreview template={shownNow} isMoving={props.template !== null} />
                    )}
                  </Show>
                </div>
              </div>
              <MoreFromCollectionStrip template={template()} onOpen={props.onOpen} />
            </>
          )}
        </Show>
      </DialogContent>
    </Dialog>
  );
}

const GLIDE_MS = 150;

/** What stands below a title moves with it when another template's name takes more lines, or fewer. */
function GlidingTitle(props: { children: string }) {
  let title!: HTMLHeadingElement;
  // Zero stands for "not measured yet", so the title doesn't glide when it first appears.
  let before = 0;
  createEffect(() => {
    // Reading the text is what makes the effect run again with each new name; the height alone
    // isn't tracked.
    void props.children;
    const height = title.offsetHeight;
    // From one line to two, say 32 to 64 pixels, the box grows over 150 ms and pushes what is
    // below. Names that take equally many lines change without any movement.
    if (before && before !== height && !prefersStillness()) {
      const glide = [{ height: `${before}px` }, { height: `${height}px` }];
      title.animate(glide, { duration: GLIDE_MS, easing: "ease-out" });
    }
    before = height;
  });
  return (
    <DialogTitle ref={title} class="overflow-clip text-2xl tracking-[-0.02em]">
      {props.children}
    </DialogTitle>
  );
}

const PlainMark = (props: { children: string }) => (
  <span class="rounded-xs bg-secondary px-1.5 text-2xs text-secondary-foreground leading-4">
    {props.children}
  </span>
);

const SETTINGS_NAMED = 8;

/** What somebody wants to know before they choose. It comes a moment later, and keeps its place until then. */
function Facts(props: { template: FeaturedTemplate }) {
  // Asked anew for each key. The module with the facts is imported when first needed, and if that
  // or the description fails the result is null, which leaves the space empty instead of breaking
  // the dialog.
  const [facts] = createResource(
    () => props.template.key,
    (key) =>
      import("@templates/catalogue/facts")
        .then(({ describeTemplate }) => describeTemplate(key))
        .catch(() => null),
    // Without it the dialog would hear no key until they are there.
    { initialValue: null },
  );
  // Names the first eight and counts the rest: eleven settings give eight names "and 3 more",
  // eight give no such ending. With none the text is empty, and the whole sentence is left out.
  const settings = () => {
    const all = facts.latest?.settings ?? [];
    const more = all.length - SETTINGS_NAMED;
    return all.slice(0, SETTINGS_NAMED).join(", ") + (more > 0 ? ` and ${more} more` : "");
  };
  return (
    <div class="min-h-20 text-sm leading-5">
      <Show when={!facts.loading && facts.latest}>
        {(found) => (
          <>
            <p>{found().summary}</p>
            <Show when={settings()}>
              <p class="mt-1 text-pretty text-muted-foreground">You can set: {settings()}.</p>
            </Show>
          </>
        )}
      </Show>
    </div>
  );
}

const PREVIEW_WIDTH = 540;

function TemplateDetailPreview(props: { template: FeaturedTemplate; isMoving: boolean }) {
  // Read once, not followed. That is enough because the keyed Show around this component makes a
  // new one for each template.
  const ratio = templateTileRatio(props.template);
  // The width is bounded so that the height stays within half the window: a ratio of 1.6 allows
  // 80vh of width, which is 50vh of height. The still lies underneath and the moving preview is
  // laid over it, and the latter goes as soon as the dialog begins to close.
  return (
    <div
      role="img"
      aria-label={`${props.template.name} preview`}
      class="relative overflow-hidden"
      style={{ "aspect-ratio": ratio, width: `min(100%, ${50 * ratio}vh)` }}
    >
      <TemplateStill template={props.template} class="absolute inset-0 size-full object-cover" />
      <Show when={props.isMoving}>
        <MovingPreview template={props.template.key} width={PREVIEW_WIDTH} />
      </Show>
    </div>
  );
}

/**
 * In pixels. It sets the size of the items and is also used to centre one, so both have to go by
 * the same number.
 */
const ITEM_WIDTH = 120;

function MoreFromCollectionStrip(props: { template: FeaturedTemplate; onOpen: (key: string) => void }) {
  let strip!: HTMLDivElement;
  // Lists of the same length with the same first template count as unchanged. Steps within a
  // collection thus keep the old array, and the items aren't taken for new ones.
  const siblings = createMemo(() => collectionSiblings(props.template), [], {
    equals: (before, now) => before.length === now.length && before[0] === now[0],
  });
  // It is -1 if the template isn't among its siblings. "Previous" is then disabled, and "Next"
  // leads to the first.
  const index = () => siblings().findIndex(({ key }) => key === props.template.key);
  // There is no check of the range here: the two buttons are disabled at the ends, and that keeps
  // the place within the list.
  const step = (by: 1 | -1) => props.onOpen(siblings()[index() + by]!.key);
  createEffect(
    on([index, siblings], (_now, before) => {
      // Waits for the next frame, when the items of a new collection have been laid out and can be
      // measured. The strip may be missing, since a collection of one shows none.
      const frame = requestAnimationFrame(() => {
        const item = strip?.children[index()] as HTMLElement | undefined;
        if (!item) return;
        // Puts the item in the middle. The fifth one begins at 4 × (120 + 8) = 512, so in a strip
        // 600 wide it scrolls to 512 - 240 = 272. Near the ends the browser keeps the value within
        // what can be scrolled.
        const left = item.offsetLeft - (strip.clientWidth - ITEM_WIDTH) / 2;
        // On the first run "before" is undefined, so the strip starts at the right place without a
        // glide; later changes glide, unless less motion is asked for.
        strip.scrollTo({ left, behavior: before && !prefersStillness() ? "smooth" : "instant" });
      });
      // Quick steps each ask for a frame; cancelling the last one leaves a single scroll, to the
      // newest place.
      onCleanup(() => cancelAnimationFrame(frame));
    }),
  );
  return (
    <Show when={siblings().length > 1}>
      <section aria-labelledby="more-templates" class="border-seam border-t pt-3 pb-5 pl-8">
        <header class="mb-2 flex h-7 items-center pr-6">
          <h3 id="more-templates" class="flex-1 font-medium text-base">
            More from {props.template.collection}
          </h3>
          <TooltipIconButton
            icon="chevron-left"
            label="Previous template"
            disabled={index() <= 0}
            onClick={() => step(-1)}
          />
          <TooltipIconButton
            icon="chevron-right"
            label="Next template"
            disabled={index() >= siblings().length - 1}
            onClick={() => step(1)}
          />
        </header>
        <div ref={strip} class="relative flex gap-2 overflow-x-auto pr-8 [scrollbar-width:none]">
          <For each={siblings()}>
            {(template) => (
              <StripItem
                template={template}
                isCurrent={template.key === props.template.key}
                onOpen={() => props.onOpen(template.key)}
              />
            )}
          </For>
        </div>
      </section>
    </Show>
  );
}

/**
 * One still in the strip, which moves while a mouse is over it or the keyboard's focus is on it.
 * The current one doesn't, as it already plays large above. Only the current one can be reached
 * with Tab, so the strip is a single stop.
 */
function StripItem(props: { template: FeaturedTemplate; isCurrent: boolean; onOpen: () => void }) {
  // A touch also sends pointerenter, so the kind of pointer is checked: a tap should open the
  // template, not start its preview. Preventing the default of mousedown keeps a click from taking
  // the focus away from where it was.
  const [isMoving, setMoving] = createSignal(false);
  return (
    <button
      type="button"
      aria-label={`Preview ${props.template.name}`}
      aria-current={props.isCurrent ? "true" : undefined}
      // The arrow keys lead to the others.
      tabIndex={props.isCurrent ? 0 : -1}
      class="relative shrink-0 overflow-hidden rounded-md bg-muted brightness-60 after:absolute after:inset-0 after:rounded-md hover:brightness-100 focus-visible:brightness-100 aria-[current]:brightness-100 aria-[current]:after:border-2 aria-[current]:after:border-ring"
      style={{
        width: `${ITEM_WIDTH}px`,
        height: `${Math.round(ITEM_WIDTH / templateTileRatio(props.template))}px`,
      }}
      onMouseDown={(event) => event.preventDefault()}
      onPointerEnter={({ pointerType }) => setMoving(pointerType === "mouse")}
      onPointerLeave={() => setMoving(false)}
      onFocus={({ currentTarget }) => currentTarget.matches(":focus-visible") && setMoving(true)}
      onBlur={() => setMoving(false)}
      onClick={() => props.onOpen()}
    >
      <TemplateStill lazy template={props.template} class="absolute inset-0 size-full object-cover" />
      <Show when={isMoving() && !props.isCurrent}>
        <MovingPreview template={props.template.key} />
      </Show>
    </button>
  );
}
