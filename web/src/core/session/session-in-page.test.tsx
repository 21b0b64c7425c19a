/*
 * Runs whole pages against a test service and checks what users see when their session ends, their
 * workspace changes or they lose access to it. Session states go in through acceptHostState, which
 * ignores a generation lower than the last one, so tests that sign somebody in raise it. A
 * workspace changes either through chooseWorkspace or by deleting the member in the service, which
 * the page can learn only from a later response.
 */
import { act, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { followHostNavigation } from "#boot/host-navigation.ts";
import type { AuthConfig } from "#core/api/records/account.ts";
import { PEOPLE, WORKSPACES } from "#service/kernel/samples.ts";
import { EXAMPLE_PRODUCT } from "#service/world/products.ts";
import type { NavigateMessage, SignInResult } from "#shared/ipc.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";
import { acceptHostState, chooseWorkspace, sessionStore } from "./session-store.ts";

function endSession(): void {
  // The generation stays the same, so the store takes this for the same session and keeps the
  // chosen workspace. Because the reason isn't "signout", wasSessionCutOff returns true.
  const authState = sessionStore.get().authState!;
  acceptHostState({ ...authState, signedIn: false, endReason: "expired" });
}

test("sign-in settings that couldn't be loaded appear once the service is back", async () => {
  const page = await openPage("/login", {
    beforeRender({ control }) {
      endSession();
      control.fault({ path: "/auth/config", status: 503 });
    },
  });
  await screen.findByRole("button", { name: "Try again" });
  page.control.clearFaults();
  // The page has to ask again by itself in this time, since nobody presses "Try again".
  await page.advanceTime(10_000);
  screen.getByRole("button", { name: "Continue in demo mode" });
});

test("a page that is requested during the browser sign-in doesn't interrupt it, and opens afterwards", async () => {
  const page = await openPage("/login?expired=1&next=%2Fcalculator", {
    async beforeRender({ control, callService }) {
      endSession();
      control.fault({
        path: "/auth/config",
        status: 200,
        body: { ...(await callService<AuthConfig>("GET /auth/config")), auth_mode: "oidc" },
      });
    },
  });
  // Stays pending until the test resolves it, so that the page is requested while the browser
  // sign-in is still under way.
  const signIn = Promise.withResolvers<SignInResult>();
  let requestPage = (_: NavigateMessage) => {};
  page.bridge.auth.signIn = () => signIn.promise;
  // Has to be in place before followHostNavigation registers its listener. The test then calls
  // that listener as the host would.
  page.bridge.app.onNavigate = (listener) => {
    requestPage = listener;
    return vi.fn();
  };
  followHostNavigation((address) => page.router.navigate(address));

  await page.user.click(screen.getByRole("button", { name: "Continue to sign in" }));
  await act(async () => requestPage({ path: "/assistant" }));
  screen.getByText(/Waiting for you to finish/);
  screen.getByText("Your session expired");

  signIn.resolve({ ok: true, state: await page.bridge.auth.state() });
  await page.waitUntilSettled();
  // The page requested meanwhile wins over /calculator from the "next" parameter.
  expect(page.getAddress()).toBe("/assistant");
});

/** Removes the user from the workspace, as a colleague would in the list of members. Returns the workspace's name. */
async function removeFromWorkspace(page: OpenPage): Promise<string> {
  const { user_id, organization_id, organization_name } =
    await page.callService<Record<string, string>>("/me");
  page.control.service.workspaces.get(organization_id!)!.members.delete(user_id!);
  return organization_name!;
}

test.each(["chosen", "given"])(
  "a user who was removed from the %s workspace is told which one is open",
  async (how) => {
    const page = await openPage("/assistant", {
      // With null there is no chosen workspace, so the one that opens is the service's pick.
      beforeRender: () => how === "given" && chooseWorkspace(null),
    });
    const left = await removeFromWorkspace(page);
    await page.user.click(screen.getByRole("link", { name: "Leads" }));
    await screen.findByText(`You no longer have access to ${left}.`);
    expect(page.getToasts()).toEqual([expect.stringMatching(/^You're now in \w/)]);
  },
);

test.each([
  ["who chose it", undefined, 1],
  ["who never had it", "new@zanquill.example", 0],
])("a new window mentions the closed workspace only to the person %s", async (_, email, notices) => {
  const page = await openPage("/assistant", {
    async beforeRender({ control, bridge }) {
      control.service.workspaces.get(WORKSPACES.live.id)!.members.clear();
      const authState = await bridge.auth.state();
      // Signs in somebody else with a higher generation, so the last workspace is looked up again
      // under that person's email.
      if (email) acceptHostState({ ...authState, email, generation: authState.generation + 1 });
    },
  });
  expect(page.getToasts()).toHaveLength(notices);
});

test("another user of the same computer starts in their own workspace, and doesn't change anyone else's", async () => {
  const page = await openPage("/assistant");
  const authState = sessionStore.get().authState!;
  const askedFor: unknown[] = [];
  for (const [i, email] of [PEOPLE.viewer.email, authState.email].entries()) {
    // Each round takes two generations, one to sign out and one to sign in. Starting from 5, the
    // first round uses 6 and 7, the second 8 and 9.
    const generation = authState.generation + 2 * i + 1;
    act(() => void acceptHostState({ ...authState, signedIn: false, email: null, generation }));
    act(() => void acceptHostState({ ...authState, email, generation: generation + 1 }));
    await page.waitUntilSettled();
    askedFor.push(page.getRequests("GET /me").at(-1)!.headers["x-organization-id"]);
    // Comes after the header was noted. In the first round it stores a choice for the viewer,
    // which the second round mustn't find under the other email.
    act(() => chooseWorkspace(WORKSPACES.quiet.id));
    await page.waitUntilSettled();
  }
  // The viewer has no stored workspace, so the request names none and the service decides.
  expect(askedFor).toEqual([undefined, WORKSPACES.live.id]);
});

test("after switching to a European seller, no text mentions dollars", async () => {
  const page = await openPage("/repricer/strategies");
  const getCurrencySigns = () => new Set(document.getElementById("main")!.textContent!.match(/[$€]/g) ?? []);
  // Holding the record back shows the moment when the workspace has changed but its currency isn't
  // known. No sign at all may appear then, not even the old one.
  const me = page.holdResponse("GET /me");
  act(() => chooseWorkspace(WORKSPACES.europe.id));
  await page.waitUntilSettled();
  expect(getCurrencySigns()).toEqual(new Set());
  await me.release();
  expect(getCurrencySigns()).toEqual(new Set("€"));
});

test("a product opened in one workspace is never requested in another", async () => {
  const page = await openPage(`/research/${EXAMPLE_PRODUCT.asin}`);
  const getProductRequests = () => page.getRequests(`*${EXAMPLE_PRODUCT.asin}*`).length;
  await page.go("/leads");
  // The product is now in the history twice, as the open page and behind /leads. The switch has to
  // deal with both.
  await page.go(`/research/${EXAMPLE_PRODUCT.asin}?cost=5`);
  const requestCount = getProductRequests();
  act(() => chooseWorkspace(WORKSPACES.quiet.id));
  await page.waitUntilSettled();
  expect(page.getAddress()).toBe("/research");
  await page.go(-1);
  expect(page.getAddress()).toBe("/leads");
  // This entry still named the product when the workspace changed. Going back to it must lead to
  // /research without a request for the product.
  await page.go(-1);
  expect(page.getAddress()).toBe("/research");
  expect(getProductRequests()).toBe(requestCount);
});

test("text typed for a workspace that has closed can't be saved into the next one", async () => {
  const page = await openPage("/alerts", { beforeRender: () => chooseWorkspace(null) });
  await page.user.click(screen.getByRole("button", { name: "New rule" }));
  await page.user.type(screen.getByLabelText("Rule name"), "Theirs");
  await page.user.type(screen.getByLabelText("Product (ASIN)"), "B0SB000001");
  await page.user.type(screen.getByLabelText("Value"), "7");
  await removeFromWorkspace(page);
  await page.user.click(screen.getByRole("button", { name: "Create rule" }));
  await page.waitUntilSettled();
  expect(screen.queryByLabelText("Value")).toBeNull();
  // The one request is from the click, made for the workspace that had closed. It isn't repeated
  // for the next one.
  expect(page.getRequests("POST *alerts/rules")).toHaveLength(1);
});

test("text from an expired session doesn't appear in another workspace, and the user is told about the switch", async () => {
  const page = await openPage("/settings", { beforeRender: () => chooseWorkspace(null) });
  const field = () => screen.getByLabelText<HTMLInputElement>(/^Minimum profit/);
  await page.user.type(field(), "7");
  // Read back from the field, because typing adds to any text that is already there.
  const typed = field().value;
  // Taken before endSession replaces it in the store. This state is still signed in, so with a
  // higher generation it serves as the next sign-in.
  const { generation, ...authState } = sessionStore.get().authState!;
  act(endSession);
  // Access is lost while the user is signed out, so the same person comes back to a different
  // workspace.
  await removeFromWorkspace(page);
  act(() => void acceptHostState({ ...authState, generation: generation + 1 }));
  await page.waitUntilSettled();
  expect(page.getAddress()).toBe("/settings");
  expect(field().value).not.toBe(typed);
  expect(page.getToasts()).toEqual([expect.stringMatching(/^You're now in \w/)]);
});

test("a page that was refused opens once the next workspace is known", async () => {
  const page = await openPage("/assistant", { beforeRender: () => chooseWorkspace(null) });
  await removeFromWorkspace(page);
  // While the record is held back, the next workspace is unknown and the new page is refused.
  // Releasing it must clear the refusal without another navigation.
  const me = page.holdResponse("GET /me");
  await page.go("/inventory");
  page.main.getByText("You don't have access to this workspace.");
  await me.release();
  expect(page.main.queryByRole("alert")).toBeNull();
});

test("a new role applies from the next page on, and a new workspace appears in the menu", async () => {
  const page = await openPage("/assistant", { role: "viewer" });
  const { user_id, organization_id } = await page.callService<Record<string, string>>("/me");
  const { workspaces } = page.control.service;
  workspaces.get(organization_id!)!.members.set(user_id!, "admin");
  await page.go("/leads");
  expect(page.getRequests("GET /me")).toHaveLength(1);
  await page.advanceTime(300_000);
  // Waiting alone doesn't refetch the record. The new role has to arrive with the page change that
  // follows.
  expect(page.getRequests("GET /me")).toHaveLength(1);
  await page.go("/settings/audit-log");
  page.main.getByRole("table");

  const invited = workspaces.get(WORKSPACES.europe.id)!;
  invited.members.set(user_id!, "viewer");
  await page.advanceTime(300_000);
  // No page is changed after this wait, so opening the menu has to be enough for the new workspace
  // to appear.
  await page.user.click(screen.getByRole("button", { name: /^Account and workspace menu/ }));
  await screen.findByRole("menuitemradio", { name: invited.name });
});
