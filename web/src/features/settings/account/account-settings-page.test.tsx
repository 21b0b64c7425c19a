/*
 * Drives the account page through its visible controls against a test service, then checks
 * requests, toasts, stored values and the address. The cases cover saving a name, appearance
 * choices and deleting the account. Several set up a fault, a held response or a role change
 * first, so the order of steps within a test matters.
 */
import { screen, within } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { PEOPLE, WORKSPACES } from "#service/kernel/samples.ts";
import { findUserByEmail } from "#service/kernel/service.ts";
import { openPage } from "#testing/open-page.tsx";
import type { TestService } from "#testing/test-service.ts";

const ADDRESS = "/settings/account";

test("saves a name only if it has changed, and shows an error next to the field", async () => {
  const page = await openPage(ADDRESS);
  const field = page.main.getByRole<HTMLInputElement>("textbox", { name: "Your name" });
  // Two trailing spaces collapse to the saved name, so pressing Enter must not send a request.
  await page.user.type(field, "  {Enter}");
  await page.waitUntilSettled();
  expect(page.getRequests("PATCH /me/profile")).toEqual([]);

  // The fault applies once: the first save gets the 409 and the next one goes through.
  page.control.fault({ path: "/me/profile", status: 409, body: { detail: "Not now" }, times: 1 });
  await page.user.type(field, "Berg{Enter}");
  await page.main.findByText("Not now");
  // An empty toast list shows that the message appeared at the field alone.
  expect(page.getToasts()).toEqual([]);
  await page.user.type(field, "er{Enter}");
  await screen.findByText("Name saved");
  // The typed text had two spaces before "Berger". The single space here shows that the field took
  // over the cleaned name after saving.
  expect(field.value).toBe("Nora Lindqvist Berger");
});

test("a name can be changed back after its save got no answer", async () => {
  const page = await openPage(ADDRESS);
  const field = page.main.getByRole<HTMLInputElement>("textbox", { name: "Your name" });
  const before = field.value;
  const save = page.holdResponse("PATCH /me/profile");
  await page.user.type(field, " Wrong{Enter}");
  // The save ends without an answer, so the page can't know which name the service holds. Typing
  // the first name again must therefore count as a change and be sent.
  await save.lose();
  await page.waitUntilSettled();
  await page.user.clear(field);
  await page.user.type(field, `${before}{Enter}`);
  await screen.findByText("Name saved");
});

test("stores the appearance settings on this device, except for defaults", async () => {
  const page = await openPage(ADDRESS);
  // Clicks the options in turn, then returns the stored color scheme and density in that order.
  const choose = async (...names: string[]) => {
    for (const name of names) await page.user.click(page.main.getByRole("radio", { name }));
    return ["zq-color-scheme", "zq-density"].map((key) => localStorage.getItem(key));
  };
  expect(await choose("Classic", "Compact")).toEqual(["classic", "compact"]);
  // Choosing a default removes its key, so getItem gives null instead of the default's name.
  expect(await choose("Mono (default)", "Layout default")).toEqual([null, null]);
  await choose("Aura");
  expect(document.documentElement.dataset.ui).toBe("aura");
});

test("says what will be deleted with the account, then deletes it and signs out", async () => {
  const page = await openPage(ADDRESS);
  const signOut = vi.spyOn(page.bridge.auth, "signOut");
  page.main.getByText(
    /^Demo Workspace \(sample data\) is deleted with your account, and 4 other members lose access/,
  );
  page.main.getByText("Lindqvist Handel is deleted with your account.");
  await page.user.click(page.main.getByRole("button", { name: "Delete my account" }));
  const dialog = within(screen.getByRole("dialog"));
  await page.user.type(dialog.getByRole("textbox"), "DELETE");
  await page.user.click(dialog.getByRole("button", { name: "Delete my account" }));
  await expect.poll(() => page.getAddress()).toMatch(/^\/login/);
  expect([page.getRequests("DELETE /me").length, signOut.mock.calls.length]).toEqual([1, 1]);
  // Letting another second pass before reading the toasts would reveal a late second message, for
  // example from signing out.
  await page.advanceTime(1000);
  expect(page.getToasts()).toEqual(["Your account was deleted"]);
});

test("if another owner leaves a workspace, the dialog says that it will be deleted before it is", async () => {
  const { id, name } = WORKSPACES.live;
  // Writes the role straight into the service's member map, so a page that is already open doesn't
  // learn of it from its own actions.
  const make = ({ service }: TestService["control"], role: "owner" | "admin") =>
    service.workspaces.get(id)!.members.set(findUserByEmail(service, PEOPLE.admin.email)!.id, role);
  const page = await openPage(ADDRESS, { beforeRender: ({ control }) => make(control, "owner") });
  // Looks the dialog up at each use, so the checks don't hold on to an element that a render has
  // replaced.
  const dialog = () => within(screen.getByRole("dialog"));
  async function confirm() {
    await page.user.type(dialog().getByRole("textbox"), "DELETE");
    await page.user.click(dialog().getByRole("button", { name: "Delete my account" }));
    await page.waitUntilSettled();
  }
  await page.user.click(page.main.getByRole("button", { name: "Delete my account" }));
  const isNamed = () => dialog().queryByText(new RegExp(`${name} is deleted with your account`)) !== null;
  expect(isNamed()).toBe(false);
  // Demotes the other owner while the dialog is open, which makes its text out of date.
  make(page.control, "admin");
  await confirm();
  // The first confirmation must stop and name the workspace without sending a delete request. The
  // second, given with that knowledge, goes through.
  expect([isNamed(), page.getRequests("DELETE /me")]).toEqual([true, []]);
  await confirm();
  await expect.poll(() => page.getAddress()).toMatch(/^\/login/);
});
