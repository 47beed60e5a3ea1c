import { useNavigate } from "@solidjs/router";
import { RetryButton } from "@ui/controls";
import { Button, EmptyState } from "@ui/kit";
import { type JSX, Show } from "solid-js";

const WAYS_BACK = {
  dashboard: { label: "Go to dashboard", path: "/" },
  projects: { label: "All projects", path: "/projects" },
};

/** Stands in the place of a whole page that can't be shown: says why, and leads on. */
export function ProblemPage(props: {
  title: string;
  children?: JSX.Element;
  /** Where somebody goes on who leaves it at that. */
  back?: keyof typeof WAYS_BACK;
  /** For what may work the next time. */
  onRetry?: () => void;
  isRetrying?: boolean;
  /** A better way on than back. */
  action?: JSX.Element;
}) {
  const navigate = useNavigate();
  const back = () => WAYS_BACK[props.back ?? "dashboard"];
  const hasMore = () => !!props.onRetry || !!props.action;
  return (
    // Written out: the module that names the mark brings the whole engine, and this one loads with the first page.
    <main data-velk-view-allow class="absolute inset-0 z-40 overflow-y-auto bg-background">
      <EmptyState
        page
        isWhole
        icon="velk-logo"
        title={props.title}
        action={
          <div class="flex flex-wrap justify-center gap-2">
            <Button
              variant={hasMore() ? "secondary" : "default"}
              onClick={() => navigate(back().path, { replace: true })}
            >
              {back().label}
            </Button>
            <Show when={props.onRetry}>
              {(retry) => <RetryButton variant="default" busy={props.isRetrying} onRetry={() => retry()()} />}
            </Show>
            {props.action}
          </div>
        }
      >
        {props.children}
      </EmptyState>
    </main>
  );
}
