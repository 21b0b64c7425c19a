/*
 * Drives the workspace settings page against a simulated service, and tests two of its helpers
 * directly. The page tests open the address in a given role or workspace, act as a user would,
 * then check what is shown or which requests went out. Some make the service fail on purpose, to
 * see what the user is left with.
 */
import { screen, within } from "@testing-library/react";
import { expect, test } from "vitest";
import { PEOPLE, WORKSPACES } from "#service/kernel/samples.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";
import { invitationState } from "./members.ts";
import { formatUsageDollars } from "./usage-dollars.ts";

const ADDRESS = "/settings/workspace";

const getRoleSelect = (email: string) =>
  screen.getByRole<HTMLSelectElement>("combobox", { name: `Role for ${email}` });
/**
 * Goes through the member's role menu to find the row, because the button has the same name,
 * "Remove", in every row.
 */
const getRemoveButton = (email: string) =>
  within(getRoleSelect(email).closest("tr")!).getByRole("button", { name: "Remove" });

/**
 * Expects exactly one open dialog, since getByRole throws on none or several. Pass typed for a
 * dialog that wants a name entered before it confirms.
 */
async function confirmDialog(page: OpenPage, name: string, typed?: string) {
  const dialog = within(screen.getByRole("dialog"));
  if (typed) await page.user.type(dialog.getByRole("textbox"), typed);
  await page.user.click(dialog.getByRole("button", { name }));
  await page.waitUntilSettled();
}

test("an analyst can't see members or delete the workspace, and no requests are sent", async () => {
  const page = await openPage(ADDRESS, { role: "analyst" });
  page.main.getByText("Only owners and admins can manage members.");
  page.main.getByText(/Only an owner can do this\.$/);
  // Hiding the list isn't enough: the queries are disabled for this role, so the requests
  // themselves must be absent.
  expect([...page.getRequests("/organization/*"), ...page.getRequests("/me/deletion-preview")]).toEqual([]);
});

test("an admin can only change analysts and viewers, and a refused change has no effect", async () => {
  const page = await openPage(ADDRESS, { role: "admin" });
  expect([PEOPLE.admin, PEOPLE.owner].map(({ email }) => getRemoveButton(email).title)).toEqual([
    "You can't change your own role or remove yourself.",
    "Only an owner can change admins and owners.",
  ]);
  const { email } = PEOPLE.analyst;
  expect([...getRoleSelect(email).options].map(({ text }) => text)).toEqual(["Analyst", "Viewer"]);
  await page.user.selectOptions(getRoleSelect(email), "Viewer");
  await page.waitUntilSettled();
  expect(getRoleSelect(email).value).toBe("viewer");

  // Fails only the first removal. The second click on Remove needs the row to be there still,
  // which shows that the refusal changed nothing.
  page.control.fault({ path: "/organization/members/*", status: 409, body: { detail: "Not now" }, times: 1 });
  await page.user.click(getRemoveButton(email));
  await confirmDialog(page, "Remove member");
  // The dialog closes even though the request failed, because the table catches the rejection.
  expect(screen.queryByRole("dialog")).toBeNull();
  await page.user.click(getRemoveButton(email));
  await confirmDialog(page, "Remove member");
  await screen.findByText(`${email} was removed from the workspace`);
  expect(page.main.queryByText(email)).toBeNull();
});

test("sends, lists and revokes an invitation", async () => {
  const page = await openPage(ADDRESS, { workspace: "quiet" });
  const field = page.main.getByLabelText<HTMLInputElement>("Invite by email");
  await page.user.selectOptions(page.main.getByLabelText("Role for the invitation"), "Admin");
  await page.user.type(field, " kim@example.com {Enter}");
  const list = await page.main.findByRole("table", { name: "Invitations" });
  expect([list.textContent, field.value]).toEqual([
    expect.stringContaining("Admin · Waiting to join · expires in"),
    "",
  ]);
  await page.user.click(page.main.getByRole("button", { name: "Revoke" }));
  await page.waitUntilSettled();
  expect(page.main.queryByText("Invitations")).toBeNull();
});

test("keeps history for 1 to 3650 whole days, and asks before it is deleted", async () => {
  const page = await openPage(ADDRESS);
  const field = page.main.getByLabelText("Keep history for");
  // 0 and 3651 miss the range by one and 12.5 fails the digits-only test, while " 030 " is valid
  // once trimmed and opens the dialog instead of showing an error.
  for (const text of ["0", "3651", "12.5", " 030 "]) {
    await page.user.clear(field);
    await page.user.type(field, `${text}{Enter}`);
    if (text !== " 030 ") await page.main.findByText("Between 1 and 3650 days");
  }
  expect(page.getRequests("PUT /settings/retention")).toEqual([]);
  await page.press("Delete older history");
  await page.main.findByText(/^Set to 30 days/);
  // The field holds "30" after the save, so typing 0 makes it 300. That is longer than the saved
  // 30 days, so it's sent without a question and becomes the second PUT.
  await page.user.type(field, "0{Enter}");
  await page.main.findByText(/^Set to 300 days/);
  expect(page.getRequests("PUT /settings/retention")).toHaveLength(2);
});

test("asks before it deletes history if the current period couldn't be loaded", async () => {
  const page = await openPage(ADDRESS, {
    beforeRender: ({ control }) => control.fault({ path: "/settings/retention", method: "GET", status: 500 }),
  });
  // With no saved period to compare with, canSend can't rule out that 30 days is shorter, so it
  // has to ask.
  await page.user.type(page.main.getByLabelText("Keep history for"), "30{Enter}");
  await screen.findByText("Delete all history older than 30 days?");
  expect(page.getRequests("PUT /settings/retention")).toEqual([]);
});

test("says how far an interrupted deletion got, and a second one finishes it", async () => {
  const page = await openPage(ADDRESS);
  // The first deletion stops partway and the second runs to its end.
  page.control.flip({ "settings.deletion": ["stops", "finishes"] });
  async function remove() {
    await page.user.click(page.main.getByRole("button", { name: "Delete organization" }));
    await confirmDialog(page, "Delete organization", WORKSPACES.live.name);
  }
  await remove();
  await page.main.findByText(
    /Already done, and not undone: connected Google access was revoked\. Delete it again/,
  );
  await remove();
  await page.advanceTime(1000);
  expect(page.getAddress()).toBe("/");
  expect(page.getToasts()).toEqual([
    `Deleted ${WORKSPACES.live.name}. You're now in ${WORKSPACES.quiet.name}.`,
  ]);
});

// The accepted row is also past its expiry, so accepted_at must win. "soon" parses to NaN, which
// is never less than now, hence pending.
test.each([
  [{ accepted_at: "2026-01-01T00:00:00Z", expires_at: "2026-01-02T00:00:00Z" }, "accepted"],
  [{ accepted_at: null, expires_at: "2026-01-02T00:00:00Z" }, "expired"],
  [{ accepted_at: null, expires_at: "soon" }, "pending"],
])("the state of an invitation %j is %s", (invitation, state) => {
  expect(invitationState(invitation, Date.parse("2026-02-01"))).toBe(state);
});

// 0.0042 keeps four decimals because it's below one dollar, while 12.499 rounds to two. Numeric
// text is accepted, and other text gives "Unknown".
test.each([
  [0.0042, "$0.0042"],
  ["25", "$25.00"],
  [12.499, "$12.50"],
  ["much", "Unknown"],
])("shows %s as %s", (amount, text) => expect(formatUsageDollars(amount)).toBe(text));
