/*
 * Draws the pieces that project pages are put together from: grids of cards with their captions,
 * grey shapes for the time of loading, and notices about what a listing lacks. None of them loads
 * anything or keeps state. Data and callbacks come in through props, except that the notice asks
 * the session itself whether the sign-in has ended.
 */
import { signInHasEnded } from "@service/session";
import { openSignIn, RetryButton } from "@ui/controls";
import { Icon } from "@ui/icons";
import { Button, cn, Notice, Skeleton } from "@ui/kit";
import { For, type JSX, Show } from "solid-js";
import type { ProjectListing } from "./project-list";

/** The column in which the dashboard's pages stand. It grows with large windows, and the cards with it. */
export const pageClass = "mx-auto w-[min(max(1360px,75%),100%-160px)] pt-10 pb-16 max-md:w-[calc(100%-32px)]";

/** The ground that every card's picture stands on. */
export const pictureClass =
  "flex aspect-[16/10] items-center justify-center overflow-hidden rounded-lg bg-canvas text-muted-foreground transition-shadow duration-leave";

/**
 * The backwards fill belongs to the delay: without it the cards would stand there in their normal
 * look for 250 ms and then jump to the animation's first frame.
 */
export function CardGrid(props: { children: JSX.Element; isLoading?: boolean }) {
  return (
    <div
      class={cn(
        "grid grid-cols-2 gap-x-4 gap-y-6 lg:grid-cols-4",
        // The list is mostly there at once; grey shapes that come and go would only flicker.
        props.isLoading && "animate-appear [animation-delay:250ms] [animation-fill-mode:backwards]",
      )}
    >
      {props.children}
    </div>
  );
}

/** Cards under a title, and beside it what leads to all of them. */
export function CardGridSection(props: {
  /**
   * Also the section's accessible name, so it should make sense without the heading around it.
   */
  title: string;
  controls?: JSX.Element;
  class?: string;
  isLoading?: boolean;
  children: JSX.Element;
}) {
  return (
    <section aria-label={props.title} class={props.class}>
      <div class="mb-3 flex h-7 items-center justify-between gap-4">
        <h2 class="truncate font-medium text-base">{props.title}</h2>
        {props.controls}
      </div>
      <CardGrid isLoading={props.isLoading}>{props.children}</CardGrid>
    </section>
  );
}

/**
 * Both lines are cut to one row, and the title attribute keeps the whole name within reach on
 * hover. An empty subtitle counts as none and takes no space.
 */
export function CardCaption(props: { title: string; subtitle?: string }) {
  return (
    <>
      <span class="mt-2.5 block truncate font-medium text-sm" title={props.title}>
        {props.title}
      </span>
      <Show when={props.subtitle}>
        <span class="block truncate text-muted-foreground">{props.subtitle}</span>
      </Show>
    </>
  );
}

/**
 * In a grid row with taller cards, self-start keeps the button at its own height, so the empty
 * space below it can't be clicked.
 */
export function NewProjectCard(props: { title?: string; detail?: string; onCreate: () => void }) {
  return (
    <button
      type="button"
      class="group block self-start rounded-lg text-left focus-visible:outline-offset-4"
      onClick={() => props.onCreate()}
    >
      <span
        class={`${pictureClass} bg-muted group-hover:text-foreground group-hover:ring-1 group-hover:ring-border-input`}
      >
        <Icon name="plus-add" />
      </span>
      <CardCaption title={props.title ?? "New project"} subtitle={props.detail} />
    </button>
  );
}

/** Says which projects a list lacks, and offers what brings them back. */
export function ListingNotice(props: { listing?: ProjectListing; isLoading: boolean; onRetry: () => void }) {
  // The unreadable case goes first: a listing that is also offline gets this text, since being
  // connected again wouldn't mend the device's list. Otherwise one project is enough to say that
  // the device's own are shown.
  const text = () => {
    if (props.listing?.unreadable)
      return "The list of projects on this device can’t be read. The projects themselves are untouched.";
    return props.listing?.projects.length
      ? "Cloud projects are unavailable. Showing projects saved on this device."
      : "Couldn’t load your projects. Try again when you’re connected.";
  };
  // The two notices don't exclude each other: with an ended sign-in and an unreachable cloud, both
  // appear. A listing that is still undefined gives no warning.
  return (
    <>
      <Show when={signInHasEnded()}>
        <Notice
          class="mb-4"
          action={
            <Button variant="link" onClick={openSignIn}>
              Sign in
            </Button>
          }
        >
          You were signed out. Sign in to see your projects again.
        </Notice>
      </Show>
      <Show when={props.listing?.offline || props.listing?.unreadable}>
        <Notice
          kind="warning"
          class="mb-4"
          action={<RetryButton busy={props.isLoading} onRetry={props.onRetry} />}
        >
          {text()}
        </Notice>
      </Show>
    </>
  );
}

/**
 * Only the first cell carries the label, so a screen reader gets it once and not once per card.
 * With a count of 0 nothing is drawn, the label included. The count must be a whole number from 0
 * up, or Array throws.
 */
export function ProjectGridSkeleton(props: { count: number; label: string }) {
  return (
    <For each={Array(props.count).fill(0)}>
      {(_, i) => (
        <div>
          <Show when={i() === 0}>
            <span role="status" class="sr-only">
              {props.label}
            </span>
          </Show>
          <Skeleton class="aspect-[16/10] rounded-lg" />
          <Skeleton class="mt-3 h-3 w-3/5" />
          <Skeleton class="mt-2 h-2.5 w-1/3" />
        </div>
      )}
    </For>
  );
}

/**
 * The rows are list items, so this has to stand inside a list element. Unlike the grid's skeleton
 * it announces nothing itself.
 */
export function ProjectListSkeleton(props: { count: number }) {
  return (
    <For each={Array(props.count).fill(0)}>
      {() => (
        <li class="flex h-11 items-center gap-3 px-2">
          <Skeleton class="h-8 w-14 rounded-sm" />
          <Skeleton class="h-3 w-1/4" />
        </li>
      )}
    </For>
  );
}
