import { toStorageError } from "@document/store";
import { Button } from "@ui/kit";
import { ProblemPage } from "../root/problem-page";

/** Stands in place of a project that can't be opened just now, and says what to do. */
export function OpenProblem(props: { error?: unknown; message?: string; onRetry?: () => void }) {
  const text = () => {
    if (props.message !== undefined) return props.message;
    const { problem, message } = toStorageError(props.error);
    return problem === "failed" ? "It could not be read. Nothing in it was changed." : message;
  };
  return (
    <ProblemPage
      title="This project can’t be opened"
      back="projects"
      onRetry={props.onRetry}
      action={props.onRetry ? undefined : <Button onClick={() => location.reload()}>Try again</Button>}
    >
      {text()}
    </ProblemPage>
  );
}
