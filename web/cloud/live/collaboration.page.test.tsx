/*
 * Renders Collaboration next to the share button inside a Suspense boundary, and expects that the
 * lookup of the account's project, still pending right after the first render, doesn't bring up
 * the boundary's fallback, whose evaluation a spy counts.
 */
import { createTestWorld } from "@document/world/core/testing";
import { signInHere } from "@service/session/testing";
import { show } from "@ui/kit/testing";
import { Suspense } from "solid-js";
import { expect, onTestFinished, test, vi } from "vitest";
import { ShareButton } from "../share";
import { Collaboration } from "./collaboration";

test("the editor stays in sight while it is looked up whether the account has its project", () => {
  signInHere("ada");
  const hide = vi.fn();
  const shown = show(() => (
    <Suspense fallback={hide()}>
      <ShareButton projectId="p" />
      <Collaboration world={createTestWorld()} />
    </Suspense>
  ));
  onTestFinished(() => {
    shown.dispose();
    signInHere(null);
  });
  expect(hide).not.toHaveBeenCalled();
});
