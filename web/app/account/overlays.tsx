import { useLocation } from "@solidjs/router";
import { onDemand, useAuth } from "@ui/controls";
import { createEffect, createMemo, on, Show } from "solid-js";
import { closeFeedback, feedbackSource } from "../feedback/open";
import { isReportOpen, setReportOpen } from "../report/report-flag";
import { reportSender } from "../report/report-sender";
import { needsAccount, useAccountView } from "../root/account-view";
import { needsOnboarding } from "../sign-in/onboarding-record";

const AccountDialog = onDemand(async () => (await import("./account-dialog")).default);
const DashboardDialog = onDemand(async () => (await import("../dashboard/dashboard-dialog")).default);
const FeedbackDialog = onDemand(async () => (await import("../feedback/feedback-dialog")).default);
const ProblemReportDialog = onDemand(async () => (await import("../report/problem-report-dialog")).default);

/** The dialogs about the account and its projects, above whichever page is open. */
export function DashboardOverlayHost() {
  const auth = useAuth();
  const location = useLocation();
  const { view, show } = useAccountView();
  const hasOpenProject = () => location.pathname === "/studio" && !!location.query.project;
  const userId = createMemo(() => auth.user()?.id);
  // Whoever has just signed in may have followed a link to a page of their account.
  createEffect(on(userId, (_, before) => before && view() && show(null), { defer: true }));
  const shownView = () => {
    const asked = view();
    // Somebody new is asked for their name first.
    const isOpen = userId() ? !needsOnboarding(auth.user()) : asked && !needsAccount(asked);
    return isOpen ? asked : null;
  };
  return (
    <>
      <Show when={shownView()}>
        {(shown) => <AccountDialog view={shown()} onView={show} onClose={() => show(null)} />}
      </Show>
      <Show when={hasOpenProject() && location.query.dashboard && !view()}>
        <DashboardDialog onClose={() => show(null)} />
      </Show>
      <Show when={feedbackSource()}>
        <FeedbackDialog onClose={closeFeedback} />
      </Show>
      {/* An open project has its own, which knows what is in it. */}
      <Show when={isReportOpen() && location.pathname !== "/studio"}>
        <ProblemReportDialog sender={reportSender()} onClose={() => setReportOpen(false)} />
      </Show>
    </>
  );
}
