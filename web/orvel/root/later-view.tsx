import { laterPage, RetryButton } from "@ui/controls";
import { EmptyState } from "@ui/kit";
import type { Component } from "solid-js";

/** Loads the programs of a view when it is first shown, so that the wall doesn't wait for them. */
export const laterView = (load: () => Promise<Component>): Component =>
  laterPage(
    async () => ({ default: await load() }),
    (props) => (
      <main class="grid h-[calc(100%-var(--app-header-height))] place-items-center">
        <EmptyState
          page
          title="This page couldn’t be loaded"
          action={<RetryButton onRetry={() => props.onRetry()} busy={props.isRetrying} />}
        >
          It comes by itself as soon as there is a connection.
        </EmptyState>
      </main>
    ),
  );
