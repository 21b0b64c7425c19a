import { act } from "@testing-library/react";
import { expect, onTestFinished, test, vi } from "vitest";
import { endpoints } from "#core/api/endpoints.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { beforeLeaving } from "#core/session/leaving.ts";
import { sessionStore } from "#core/session/session-store.ts";
import { openPart } from "#testing/open-page.tsx";
import { useLeaveGuard } from "#ui/hooks/use-leave-guard.ts";
import { LeaveQuestion } from "./leave-question.tsx";

let release: () => void;
let auth: ReturnType<typeof useAuth>;

function Form() {
  release = useLeaveGuard(true, "your settings");
  auth = useAuth();
  return <LeaveQuestion />;
}

async function openForm() {
  const confirm = vi.fn(() => false);
  vi.stubGlobal("confirm", confirm);
  return { confirm, page: await openPart(<Form />, { address: "/settings" }) };
}

const mayClose = () => window.dispatchEvent(new Event("beforeunload", { cancelable: true }));

test("unsaved work holds the page until the person lets it go; another query is no leaving", async () => {
  const { page, confirm } = await openForm();
  await page.go("/settings?tab=costs");
  expect(confirm).not.toHaveBeenCalled();

  await page.go("/leads");
  expect(confirm).toHaveBeenCalledExactlyOnceWith(
    "You have unsaved changes to your settings. Leave without saving them?",
  );
  expect(page.address()).toBe("/settings?tab=costs");

  confirm.mockReturnValue(true);
  await page.go("/leads");
  expect(page.address()).toBe("/leads");
});

test("it holds the workspace, the session and the window too", async () => {
  const { confirm } = await openForm();
  const session = sessionStore.get();
  act(() => auth.setOrganization("another"));
  await act(auth.signOut);
  expect(confirm).toHaveBeenCalledTimes(2);
  expect(sessionStore.get()).toBe(session);
  expect(mayClose()).toBe(false);
});

test("what waits to be saved is sent before the session ends", async () => {
  const { page } = await openForm();
  release();
  const signOut = vi.spyOn(page.bridge.auth, "signOut");
  const send = vi.spyOn(page.bridge.api, "request");
  onTestFinished(beforeLeaving(() => void endpoints.createWatchlist("Last", "amazon").catch(() => {})));
  await act(auth.signOut);
  expect(send).toHaveBeenCalledBefore(signOut);
});

test("a page that has just saved leaves without a question", async () => {
  const { page } = await openForm();
  release();
  await page.go("/leads");
  expect(page.address()).toBe("/leads");
  expect(mayClose()).toBe(true);
});
