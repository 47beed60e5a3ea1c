/*
 * Fetches the log of citations when the tab is created and again on Refresh, and shows it in two
 * ways: the references cited most, and the entries grouped by project. Both are memos over the
 * same list of entries, so one new answer updates them together. Entries hold just the ids of
 * references; the pictures are looked up in the library that ./items keeps, which this tab reads
 * but doesn't load.
 */
import { readTasteLog, type TasteCitation } from "@contracts/taste";
import { formatDay } from "@ground/basics";
import { ask } from "@service/studio/ask";
import { Button, EmptyState, userFacingErrorMessage } from "@ui/kit";
import { createMemo, createResource, For, Match, Show, Switch } from "solid-js";
import { tasteItems } from "./items";

const MOST_USED = 16;

interface Entry {
  /**
   * Its refs are compared with the ids of the library's items; its project is the key for
   * grouping.
   */
  context: TasteCitation;
  created_at: string;
}

/** Which references shaped what assistants made. */
export function LogTab() {
  const [log, { refetch }] = createResource<{ entries?: Entry[]; error?: string } | null>(
    async () => {
      // A failure is returned as a value, not thrown, so the resource doesn't enter its error
      // state and reading it below can't throw.
      try {
        return { entries: await ask(readTasteLog) };
      } catch (error) {
        return { error: userFacingErrorMessage(error) };
      }
    },
    { initialValue: null },
  );
  // During a refetch the latest value is still the former one, so the list stays in view. An
  // answer with an error has no entries, which makes this list empty and lets the error show.
  const entries = () => log.latest?.entries ?? [];
  // A Map keeps the order of insertion, so projects stand in the order they first appear in the
  // log. A group exists only once it has an entry, which is why the heading can take the date of
  // its last one without a check.
  const projects = createMemo(() => {
    const found = new Map<string, Entry[]>();
    for (const entry of entries()) {
      const { project } = entry.context;
      found.set(project, [...(found.get(project) ?? []), entry]);
    }
    return found;
  });
  const mostUsed = createMemo(() => {
    const uses = new Map<string, number>();
    for (const id of entries().flatMap(({ context }) => context.refs)) uses.set(id, (uses.get(id) ?? 0) + 1);
    // Sorting is stable, so ties keep the order of first mention. Refs of [a, b], [c, b] and [b]
    // count as a 1, b 3, c 1 and come out as b, a, c.
    return [...uses].sort(([, a], [, b]) => b - a).slice(0, MOST_USED);
  });
  // The first match that holds wins, so the order matters: loading shows only while there are no
  // entries, and the error must come before the empty case, since a failed answer has no entries
  // either.
  return (
    <div class="h-full overflow-y-auto px-6 py-4">
      <div class="mx-auto grid max-w-200 gap-4">
        <header class="flex items-center gap-2">
          <div class="grid flex-1 gap-1">
            <h2 class="font-medium text-lg">Design log</h2>
            <p class="text-muted-foreground text-sm">
              Which of your references shaped each frame the AI made, and what it took from them.
            </p>
          </div>
          <Button variant="secondary" disabled={log.loading} onClick={() => refetch()}>
            Refresh
          </Button>
        </header>
        <Switch>
          <Match when={log.loading && !entries().length}>
            <p class="text-muted-foreground">Loading…</p>
          </Match>
          <Match when={log.latest?.error}>
            {(reason) => (
              <EmptyState page icon="alert-warning" title="The design log didn’t load">
                {reason()}
              </EmptyState>
            )}
          </Match>
          <Match when={!entries().length}>
            <p class="text-muted-foreground">
              Nothing yet — entries appear as the AI cites references while it designs.
            </p>
          </Match>
          <Match when={entries().length}>
            <section class="grid gap-2">
              <h3 class="font-medium">Most used references</h3>
              <div class="flex flex-wrap gap-2">
                <For each={mostUsed()}>
                  {([id, count]) => (
                    <span class="grid gap-1 text-center text-muted-foreground tabular-nums">
                      <Thumb id={id} />
                      {count}
                    </span>
                  )}
                </For>
              </div>
            </section>
            <For each={[...projects()]}>
              {([project, cited]) => (
                <section class="grid gap-2">
                  <h3 class="font-medium">
                    {project.slice(0, 12) || "—"}{" "}
                    <span class="font-normal text-muted-foreground">
                      {formatDay(cited.at(-1)!.created_at)}
                    </span>
                  </h3>
                  <For each={cited}>
                    {({ context }) => (
                      <div class="flex items-center gap-3">
                        <span class="flex shrink-0 gap-1">
                          <For each={context.refs}>{(id) => <Thumb id={id} />}</For>
                        </span>
                        <span class="grid min-w-0">
                          <span class="truncate font-medium">{context.frame}</span>
                          <span class="text-muted-foreground">{context.adapted}</span>
                        </span>
                      </div>
                    )}
                  </For>
                </section>
              )}
            </For>
          </Match>
        </Switch>
      </div>
    </div>
  );
}

function Thumb(props: { id: string }) {
  // Looked up on each change of the library, so a picture replaces the grey box once its item is
  // there. An id the library lacks keeps the box, with the id as its tooltip.
  const item = () => tasteItems().find(({ id }) => id === props.id);
  return (
    <Show when={item()} fallback={<span title={props.id} class="size-12 rounded-md bg-muted" />}>
      {(known) => (
        <img
          src={known().thumb_url}
          alt=""
          title={known().measures.folders?.join(", ")}
          class="size-12 rounded-md object-cover"
        />
      )}
    </Show>
  );
}
