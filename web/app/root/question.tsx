import { ConfirmDialog } from "@ui/kit";
import { createMemo, createSignal } from "solid-js";

export interface Question {
  title: string;
  description: string;
  /** A verb that says what happens. */
  confirmLabel: string;
  cancelLabel?: string;
  destructive?: boolean;
}

const [asked, setAsked] = createSignal<(Question & { answer: (isConfirmed: boolean) => void }) | null>(null);

/** Asks the person before something that matters. A second question takes the place of the first, which is then refused. */
export function askPerson(question: Question): Promise<boolean> {
  asked()?.answer(false);
  return new Promise((answer) => setAsked({ ...question, answer }));
}

/** Stands once in the application. */
export function QuestionDialog() {
  // While it leaves, it still says what was asked.
  const shown = createMemo<Question | null>((last) => asked() ?? last, null);
  const finish = (isConfirmed: boolean) => {
    const question = asked();
    setAsked(null);
    question?.answer(isConfirmed);
  };
  return (
    <ConfirmDialog
      open={asked() !== null}
      onClose={() => finish(false)}
      title={shown()?.title}
      description={shown()?.description}
      confirmLabel={shown()?.confirmLabel ?? ""}
      cancelLabel={shown()?.cancelLabel}
      destructive={shown()?.destructive}
      onConfirm={() => finish(true)}
    />
  );
}
