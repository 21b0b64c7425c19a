import { act, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { followHostNavigation } from "#boot/host-navigation.ts";
import type { AuthConfig } from "#core/api/records/account.ts";
import { PEOPLE, WORKSPACES } from "#service/kernel/samples.ts";
import type { NavigateMessage, SignInResult } from "#shared/ipc.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";
import { acceptHostState, chooseWorkspace, sessionStore } from "./session-store.ts";

function endSession(): void {
  const host = sessionStore.get().host!;
  acceptHostState({ ...host, signedIn: false, endReason: "expired" });
}

test("sign-in settings that couldn't be loaded appear once the service is back", async () => {
  const page = await openPage("/login", {
    before({ control }) {
      endSession();
      control.fault({ path: "/auth/config", status: 503 });
    },
  });
  await screen.findByRole("button", { name: "Try again" });
  page.control.clearFaults();
  await page.pass(10_000);
  screen.getByRole("button", { name: "Continue in demo mode" });
});

test("a page that is requested during the browser sign-in doesn't interrupt it, and opens afterwards", async () => {
  const page = await openPage("/login?expired=1&next=%2Fcalculator", {
    async before({ control, ask }) {
      endSession();
      control.fault({
        path: "/auth/config",
        status: 200,
        body: { ...(await ask<AuthConfig>("GET /auth/config")), auth_mode: "oidc" },
      });
    },
  });
  const signIn = Promise.withResolvers<SignInResult>();
  let ask = (_: NavigateMessage) => {};
  page.bridge.auth.signIn = () => signIn.promise;
  page.bridge.app.onNavigate = (listener) => {
    ask = listener;
    return vi.fn();
  };
  followHostNavigation((address) => page.router.navigate(address));

  await page.user.click(screen.getByRole("button", { name: "Continue to sign in" }));
  await act(async () => ask({ path: "/assistant" }));
  screen.getByText(/Waiting for you to finish/);
  screen.getByText("Your session expired");

  signIn.resolve({ ok: true, state: await page.bridge.auth.state() });
  await page.settled();
  expect(page.address()).toBe("/assistant");
});

/** Removes the user from the workspace, as a colleague would in the list of members. Returns the workspace's name. */
async function removeFromWorkspace(page: OpenPage): Promise<string> {
  const { user_id, organization_id, organization_name } = await page.ask<Record<string, string>>("/me");
  page.control.service.workspaces.get(organization_id!)!.members.delete(user_id!);
  return organization_name!;
}

test.each(["chosen", "given"])(
  "a user who was removed from the %s workspace is told which one is open",
  async (how) => {
    const page = await openPage("/assistant", { before: () => how === "given" && chooseWorkspace(null) });
    const left = await removeFromWorkspace(page);
    await page.user.click(screen.getByRole("link", { name: "Leads" }));
    await screen.findByText(`You no longer have access to ${left}.`);
    expect(page.toasts()).toEqual([expect.stringMatching(/^You're now in \w/)]);
  },
);

test.each([
  ["who chose it", undefined, 1],
  ["who never had it", "new@zanquill.example", 0],
])("a new window mentions the closed workspace only to the person %s", async (_, email, notices) => {
  const page = await openPage("/assistant", {
    async before({ control, bridge }) {
      control.service.workspaces.get(WORKSPACES.live.id)!.members.clear();
      const host = await bridge.auth.state();
      if (email) acceptHostState({ ...host, email, generation: host.generation + 1 });
    },
  });
  expect(page.toasts()).toHaveLength(notices);
});

test("another user of the same computer starts in their own workspace, and doesn't change anyone else's", async () => {
  const page = await openPage("/assistant");
  const host = sessionStore.get().host!;
  const askedFor: unknown[] = [];
  for (const [i, email] of [PEOPLE.viewer.email, host.email].entries()) {
    const generation = host.generation + 2 * i + 1;
    act(() => void acceptHostState({ ...host, signedIn: false, email: null, generation }));
    act(() => void acceptHostState({ ...host, email, generation: generation + 1 }));
    await page.settled();
    askedFor.push(page.sent("GET /me").at(-1)!.headers["x-organization-id"]);
    act(() => chooseWorkspace(WORKSPACES.quiet.id));
    await page.settled();
  }
  expect(askedFor).toEqual([undefined, WORKSPACES.live.id]);
});

test("after switching to a European seller, no text mentions dollars", async () => {
  const page = await openPage("/repricer/strategies");
  const signs = () => new Set(document.getElementById("main")!.textContent!.match(/[$€]/g) ?? []);
  const me = page.hold("GET /me");
  act(() => chooseWorkspace(WORKSPACES.europe.id));
  await page.settled();
  expect(signs()).toEqual(new Set());
  await me.release();
  expect(signs()).toEqual(new Set("€"));
});

test("text typed for a workspace that has closed can't be saved into the next one", async () => {
  const page = await openPage("/alerts", { before: () => chooseWorkspace(null) });
  await page.user.click(screen.getByRole("button", { name: "New rule" }));
  await page.user.type(screen.getByLabelText("Rule name"), "Theirs");
  await page.user.type(screen.getByLabelText("Product (ASIN)"), "B0SB000001");
  await page.user.type(screen.getByLabelText("Value"), "7");
  await removeFromWorkspace(page);
  await page.user.click(screen.getByRole("button", { name: "Create rule" }));
  await page.settled();
  expect(screen.queryByLabelText("Value")).toBeNull();
  expect(page.sent("POST *alerts/rules")).toHaveLength(1);
});

test("text from an expired session doesn't appear in another workspace, and the user is told about the switch", async () => {
  const page = await openPage("/settings", { before: () => chooseWorkspace(null) });
  const field = () => screen.getByLabelText<HTMLInputElement>(/^Minimum profit/);
  await page.user.type(field(), "7");
  const typed = field().value;
  const { generation, ...host } = sessionStore.get().host!;
  act(endSession);
  await removeFromWorkspace(page);
  act(() => void acceptHostState({ ...host, generation: generation + 1 }));
  await page.settled();
  expect(page.address()).toBe("/settings");
  expect(field().value).not.toBe(typed);
  expect(page.toasts()).toEqual([expect.stringMatching(/^You're now in \w/)]);
});

test("a page that was refused opens once the next workspace is known", async () => {
  const page = await openPage("/assistant", { before: () => chooseWorkspace(null) });
  await removeFromWorkspace(page);
  const me = page.hold("GET /me");
  await page.go("/inventory");
  page.main.getByText("You don't have access to this workspace.");
  await me.release();
  expect(page.main.queryByRole("alert")).toBeNull();
});

test("a new role applies from the next page on, and a new workspace appears in the menu", async () => {
  const page = await openPage("/assistant", { role: "viewer" });
  const { user_id, organization_id } = await page.ask<Record<string, string>>("/me");
  const { workspaces } = page.control.service;
  workspaces.get(organization_id!)!.members.set(user_id!, "admin");
  await page.go("/leads");
  expect(page.sent("GET /me")).toHaveLength(1);
  await page.pass(300_000);
  expect(page.sent("GET /me")).toHaveLength(1);
  await page.go("/settings/audit-log");
  page.main.getByRole("table");

  const invited = workspaces.get(WORKSPACES.europe.id)!;
  invited.members.set(user_id!, "viewer");
  await page.pass(300_000);
  await page.user.click(screen.getByRole("button", { name: /^Account and workspace menu/ }));
  await screen.findByRole("menuitemradio", { name: invited.name });
});
