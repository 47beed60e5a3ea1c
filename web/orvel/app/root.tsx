/*
 * Draws the whole Orvel page from one model. OrvelApp builds that model and puts its root into a
 * context, and the shell below decides from the address what stands in front. The wall remains
 * mounted and is merely hidden with display none while something covers it, so its elements
 * outlive a visit to another view or a picture. An open picture ends up as its page, a skeleton or
 * a notice that it is unavailable, and the bars and overlays are drawn beside whichever of these
 * is showing.
 */
import { RetryButton } from "@ui/controls";
import { Button, EmptyState } from "@ui/kit";
import { For, type JSX, onMount, Show, Suspense } from "solid-js";
import { Dynamic } from "solid-js/web";
import { useBoards } from "../boards/state";
import { BackButton, MediaDetailPage, MediaDetailSkeleton } from "../media/page";
import { MediaInfoPanel } from "../media/panel/panel";
import { createRelatedCache } from "../media/related";
import { OrvelContext } from "../root/context";
import { OrvelMediaTile } from "../tiles/media-tile";
import { OrvelWall } from "../tiles/media-wall";
import { useUploads } from "../uploads/state";
import { useFilms } from "../video/films";
import { OrvelBar } from "./bar";
import { createOrvelModel, type OrvelAppProps, type OrvelModel } from "./model";
import { MEDIA_ACTIONS, ORVEL_OVERLAYS } from "./parts";
import { MobileCommandBar } from "./phone-bar";

/**
 * Stands in when the collection knows the item as deleted but the detail request has no error text
 * of its own.
 */
const GONE = "This media is no longer available or you do not have access.";

/** Orvel itself. */
export function OrvelApp(
  props: OrvelAppProps & {
    headerMenu?: JSX.Element;
    /** Stands above all views. */
    children?: JSX.Element;
  },
) {
  // Solid runs a component body once, so this is the one model for as long as the app is mounted.
  const model = createOrvelModel(props);
  // The children are inside the provider too, so what stands above the views can read the same
  // root as the shell.
  return (
    <OrvelContext.Provider value={model.root}>
      <OrvelAppShellView model={model} headerMenu={props.headerMenu} />
      {props.children}
    </OrvelContext.Provider>
  );
}

/** What the address names, over the wall that stays as the person left it. */
function OrvelAppShellView(props: { model: OrvelModel; headerMenu: JSX.Element }) {
  // Taken apart once at setup, so a different model passed later would go unnoticed. What changes
  // is read through calls such as shown() and isCovered().
  const { root, loader, list, view, isCovered, detail, shown, openedFrom, warmAhead } = props.model;
  const { client, geometry, viewport, viewer, place, collection } = root;
  // Made outside the keyed Show below, which rebuilds the detail page for each new id. Created in
  // there, the cache would start empty with every picture.
  const expansions = createRelatedCache();
  // An open media id keeps the other view from being drawn. The item is asked for first, so an
  // error does not replace a picture that is already shown; without an item, an error or a
  // deletion gives the notice, and anything else the skeleton. Keying by id rebuilds the page for
  // another picture, while a fresh object with the same id just updates it.
  return (
    <>
      <OrvelBar menu={props.headerMenu} />
      <Suspense>
        <Show when={!place.mediaId() && view()}>{(view) => <Dynamic component={view().component} />}</Show>
      </Suspense>
      <div
        class="product-app h-[calc(100%-var(--app-header-height))]"
        style={{ display: isCovered() ? "none" : undefined }}
      >
        <main class="gallery-stage h-full">
          <section aria-label="Media feed" class="feed-area h-full">
            <div
              ref={list.ref}
              class="feed-scroll h-full overflow-y-auto overscroll-contain max-[821px]:pb-22"
            >
              <OrvelWall list={loader} scroll={list} isHidden={isCovered()} empty={<EmptyWall />} />
            </div>
          </section>
        </main>
      </div>
      <Show when={place.mediaId()}>
        <Show
          when={shown()?.id}
          keyed
          fallback={
            <Show
              when={detail.error() || collection.isDeleted(place.mediaId()!)}
              fallback={
                <MediaDetailSkeleton geometry={geometry} viewport={viewport()} onBack={root.closeMedia} />
              }
            >
              <MediaUnavailable
                text={detail.error() || GONE}
                onBack={root.closeMedia}
                onRetry={detail.canRetry() ? detail.retry : undefined}
                onLeave={() => root.openView(null)}
              />
            </Show>
          }
        >
          {(id) => (
            <MediaDetailPage
              item={shown()!}
              preview={openedFrom(id)?.preview}
              among={openedFrom(id)?.among}
              client={client}
              viewerId={viewer().id}
              expansions={expansions}
              films={useFilms(root)}
              geometry={geometry}
              viewport={viewport()}
              reconcile={collection.reconcile}
              renderInfo={(viewCount, isFullSize) => (
                <MediaInfoPanel item={shown()!} viewCount={viewCount()} isFullSize={isFullSize()}>
                  <For each={MEDIA_ACTIONS}>{(Action) => <Action item={shown()!} />}</For>
                </MediaInfoPanel>
              )}
              renderTile={(item, position, among) => (
                <OrvelMediaTile item={item} position={position()} among={among} />
              )}
              onWarmAhead={warmAhead}
              onBack={root.closeMedia}
              onPickerClose={useBoards(root).closePicker}
            />
          )}
        </Show>
      </Show>
      <MobileCommandBar />
      <For each={ORVEL_OVERLAYS}>{(Overlay) => <Overlay />}</For>
    </>
  );
}

function EmptyWall() {
  const { open } = useUploads();
  return (
    <EmptyState
      page
      class="pt-28"
      title="No references found."
      action={<Button onClick={(event) => open("file", event.currentTarget)}>Upload one</Button>}
    />
  );
}

/**
 * Offers either a retry or the way to the whole wall, depending on whether onRetry is given; the
 * back button is there in both cases.
 */
function MediaUnavailable(props: {
  text: string;
  onBack(): void;
  /** Undefined where that is of no use. */
  onRetry: (() => void) | undefined;
  onLeave(): void;
}) {
  // Filled by the ref while the JSX below is built, which is before onMount runs.
  let heading!: HTMLElement;
  // Focus waits for a microtask, and by then the notice may be gone again, hence the isConnected
  // check. The heading is a span, which takes focus from script only because of its tabIndex of
  // -1.
  onMount(() => queueMicrotask(() => heading.isConnected && heading.focus({ preventScroll: true })));
  return (
    <main aria-label="Media destination" class="px-4">
      <BackButton onBack={props.onBack} />
      <EmptyState
        page
        isWhole
        class="pt-[calc(22dvh-48px)]"
        title={
          <span ref={heading} tabIndex={-1} class="outline-none">
            Media unavailable
          </span>
        }
        action={
          <Show
            when={props.onRetry}
            fallback={<Button onClick={() => props.onLeave()}>Show all pictures</Button>}
          >
            {(retry) => <RetryButton onRetry={retry()} />}
          </Show>
        }
      >
        <span role="alert">{props.text}</span>
      </EmptyState>
    </main>
  );
}
