/*
 * Draws the bar above a shared project, with its sharer, its name and one line on its state. While
 * files are on their way, that line counts them and a thin strip along the lower edge grows;
 * without `loading` it falls back to the sentence that `describeView` builds. The whole header
 * carries the attribute that the input lock looks for, so its link still works while the project
 * is locked.
 */
import type { SharedProject } from "@cloud/share";
import { APP_IDENTITY } from "@ground/settings";
import { useAuth } from "@ui/controls";
import { Icon } from "@ui/icons";
import { buttonVariants } from "@ui/kit";
import { Show } from "solid-js";
import { PersonAvatar } from "../team/parts";
import { SHARED_VIEW_ALLOW_ATTR } from "./input-lock";

/**
 * Parts that don't apply become false, undefined or an empty string, and the filter drops them
 * before joining. "Ada" with 2 missing gives three parts; no sharer and 0 missing gives "View
 * only" by itself.
 */
function describeView(sharer: string | undefined, missing: number): string {
  // Trimming turns a name of blanks into an empty string, which then falls out like a name that
  // isn't there.
  const name = sharer?.trim();
  const files = missing === 1 ? "1 file couldn’t be loaded" : `${missing} files couldn’t be loaded`;
  return [name && `Shared by ${name}`, "View only", missing > 0 && files].filter(Boolean).join(" | ");
}

/** Files on their way to this page. */
export interface Loading {
  done: number;
  /**
   * Must be above zero, as the strip's width divides by it: 3 of 12 gives 25%.
   */
  total: number;
}

/** Says whose project this is, and how far it is here. `missing` counts the files that can't be had. */
export function SharedViewHeader(props: SharedProject & { missing: number; loading?: Loading | null }) {
  return (
    <header
      {...{ [SHARED_VIEW_ALLOW_ATTR]: "" }}
      class="relative flex h-12 shrink-0 items-center gap-2 border-seam border-b bg-background px-3 phone:h-auto phone:min-h-14 phone:py-1.5"
    >
      <Show when={props.sharedBy}>
        {(sharer) => <PersonAvatar url={sharer().avatar_url} name={sharer().name || props.project.name} />}
      </Show>
      <div class="min-w-0 flex-1">
        <h1 class="truncate font-medium">{props.project.name}</h1>
        <p class="truncate text-muted-foreground phone:whitespace-normal phone:text-balance">
          <Show when={props.loading} fallback={describeView(props.sharedBy?.name, props.missing)}>
            {(loading) => `Loading ${loading().done} of ${loading().total} files`}
          </Show>
        </p>
      </div>
      <Show when={props.loading}>
        {(loading) => (
          <i
            class="absolute -bottom-px left-0 z-10 h-0.5 bg-ring transition-[width]"
            style={{ width: `${(100 * loading().done) / loading().total}%` }}
          />
        )}
      </Show>
      <VisitorNotice />
      <a
        href={APP_IDENTITY.homePage ?? "/"}
        target="_blank"
        // The address of this page is a secret.
        rel="noopener noreferrer"
        class={buttonVariants({ variant: "secondary" })}
      >
        Made with {APP_IDENTITY.name}
      </a>
    </header>
  );
}

/** For people without an account, who may wonder what this page is. */
function VisitorNotice() {
  const auth = useAuth();
  return (
    <Show when={!auth.user() && !auth.headless()}>
      <p role="note" class="flex shrink-0 items-center gap-1 pr-2 text-muted-foreground max-md:hidden">
        <Icon name="eye-on" />
        Looking around in {APP_IDENTITY.name} needs no account
      </p>
    </Show>
  );
}
