import { toStorageError } from "@engine/store";
import { useNavigate } from "@solidjs/router";
import { Button, EmptyState } from "@ui/kit";

/** Stands in place of a project that can't be opened just now, and says what to do. */
export function OpenProblem(props: { error?: unknown; message?: string; onRetry?: () => void }) {
  const navigate = useNavigate();
  const text = () => {
    if (props.message !== undefined) return props.message;
    const { problem, message } = toStorageError(props.error);
    return problem === "failed" ? "It could not be read. Nothing in it was changed." : message;
  };
  return (
    <EmptyState
      page
      class="absolute inset-0 z-40 bg-background"
      icon="alert-warning"
      title="This project can’t be opened"
      action={
        <div class="flex gap-2">
          <Button variant="secondary" onClick={() => navigate("/projects")}>
            All projects
          </Button>
          <Button onClick={() => (props.onRetry ? props.onRetry() : location.reload())}>Try again</Button>
        </div>
      }
    >
      {text()}
    </EmptyState>
  );
}
