/*
 * Asks what went wrong and either sends that with a diagnostic report or saves both as a file.
 * With a sender, the report is built as soon as the dialog is created, while the person still
 * writes, and send waits for it; without one, only the download is offered, which builds its own.
 * The state runs from idle to sending to sent, and a failure leads back to idle with a message and
 * a button that downloads the report instead.
 */
import { APP_IDENTITY } from "@ground/settings";
import { sendsMails } from "@service/session";
import { createDraft, useOptionalEngine } from "@ui/controls";
import {
  Button,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  Notice,
  TextField,
  TextFieldLabel,
  TextFieldTextArea,
  toast,
} from "@ui/kit";
import { createResource, createSignal, Match, Show, Switch } from "solid-js";
import { messageFate } from "../forms/wording";
import {
  buildProblemReport,
  downloadProblemReport,
  fitProblemReport,
  type ReportSender,
  sendProblemReport,
} from "./problem-report";
import { setReportOpen } from "./report-flag";

const close = () => setReportOpen(false);
const { supportAddress } = APP_IDENTITY;
const emailIt = supportAddress ? `Email it to ${supportAddress}.` : undefined;

/** Without a sender the report becomes a file. */
export default function ProblemReportDialog(props: { sender?: ReportSender }) {
  // Outside an engine there is no world, and the report goes without project and screenshot.
  const world = useOptionalEngine()?.world ?? null;
  const userId = () => props.sender?.userId ?? null;
  const [message, setMessage, forgetMessage] = createDraft("report", "");
  const [state, setState] = createSignal<"idle" | "sending" | "sent">("idle");
  const [problem, setProblem] = createSignal("");
  const build = async () => fitProblemReport(await buildProblemReport(world, userId(), "send")).trim();
  // One promise serves both the line under the text field and send, so the report shows the moment
  // the dialog opened and isn't built again for sending.
  const building = props.sender ? build() : Promise.resolve("");
  const [diagnostic] = createResource(() => building);

  // Cancel drops the draft, whereas closing through onOpenChange leaves it.
  function cancel() {
    forgetMessage();
    close();
  }

  async function send(sender: ReportSender) {
    // Anything but idle disables the send button, so a second click can't send twice.
    setState("sending");
    setProblem("");
    try {
      // A large project takes a while, and what was kept from before can be sent at once.
      const captured = await building.catch(() => "");
      // An empty capture means that building failed; the description still goes out without a
      // report.
      await sendProblemReport(sender, message(), captured);
      setState("sent");
      // The draft goes only now, since a failed attempt must leave the text for another try.
      forgetMessage();
    } catch (error) {
      // sendProblemReport rejects with sentences meant for the person, so they are shown as they
      // are.
      setProblem((error as Error).message);
      setState("idle");
    }
  }
  async function download() {
    try {
      // This builds a new report with the whole document, not the one cut down for sending.
      await downloadProblemReport(world, userId(), message().trim());
      toast.success("Report downloaded", { description: emailIt });
      // With a sender, the download follows a failed sending, and the text stays for another try.
      if (!props.sender) forgetMessage();
    } catch {
      toast.error("Couldn’t save the report");
    }
  }

  // The sent state is matched first in the footer, because the sender is still there then and
  // would bring back the send button.
  return (
    <Dialog open onOpenChange={(open) => !open && close()} preventScroll={false}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>Report a problem</DialogTitle>
          <DialogDescription>
            {props.sender
              ? "A diagnostic report is attached automatically — your scene, settings and recent errors."
              : "Save a report with your description, scene, settings and recent errors as a file."}{" "}
            No media files are included. {props.sender ? undefined : emailIt}
          </DialogDescription>
        </DialogHeader>
        <Show
          when={state() !== "sent"}
          fallback={
            <Notice>
              Thank you.{" "}
              {sendsMails() ? "Your report is on its way to the people who can mend it." : messageFate()}
            </Notice>
          }
        >
          <TextField value={message()} onChange={setMessage}>
            <TextFieldLabel>What went wrong?</TextFieldLabel>
            <TextFieldTextArea rows={5} placeholder="What did you do, and what happened instead?" />
          </TextField>
          <Show when={props.sender}>
            <p class="text-muted-foreground">
              {diagnostic.state === "errored"
                ? "No diagnostic captured — your description will still be sent."
                : "Diagnostic report attached."}
            </p>
          </Show>
          <Show when={problem()}>
            <Notice
              kind="error"
              action={
                <Button variant="secondary" onClick={download}>
                  Download the report
                </Button>
              }
            >
              {problem()}
            </Notice>
          </Show>
        </Show>
        <DialogFooter>
          <Switch>
            <Match when={state() === "sent"}>
              <Button onClick={close}>Close</Button>
            </Match>
            <Match when={props.sender}>
              {(sender) => (
                <>
                  <Button variant="secondary" onClick={cancel}>
                    Cancel
                  </Button>
                  <Button disabled={!message().trim() || state() !== "idle"} onClick={() => send(sender())}>
                    {state() === "sending" ? "Sending…" : "Send report"}
                  </Button>
                </>
              )}
            </Match>
            <Match when={!props.sender}>
              <Button variant="secondary" onClick={cancel}>
                Cancel
              </Button>
              <Button onClick={download}>Download report</Button>
            </Match>
          </Switch>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
