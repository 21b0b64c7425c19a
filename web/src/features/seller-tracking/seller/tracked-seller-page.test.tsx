import { screen } from "@testing-library/react";
import { expect, it } from "vitest";
import type { StorefrontAsinPage, TrackedSeller } from "#core/api/records/seller-tracking.ts";
import { openPage } from "#testing/open-page.tsx";

const PATCH = "PATCH /keepa/competitors/*";

async function open(tab: string) {
  const page = await openPage("/competitors/nobody");
  page.main.getByText("Back to Seller Tracking");
  const [seller] = await page.ask<TrackedSeller[]>("GET /keepa/competitors");
  await page.go(`/competitors/${seller!.id}?tab=${tab}`);
  const press = async (text: string) => {
    await page.user.click(page.main.getByText(text));
    await page.settled();
  };
  return { page, press, seller: seller! };
}

it("checks on request, explains why it can't check again yet, and exports the whole list", async () => {
  const { page, press, seller } = await open("products");
  await press("Check storefront now");
  await press("Check storefront now");
  await press("Export CSV");
  const { total } = await page.ask<StorefrontAsinPage>(
    `GET /keepa/competitors/${seller.id}/storefront/asins`,
  );
  expect(page.toasts()).toEqual([
    "Storefront checked",
    expect.stringMatching(/checked minutes ago/),
    `Exported ${total} products`,
  ]);
  expect(page.files[0]!.name).toBe(`storefront-${seller.seller_id}-2026-03-11.csv`);
  expect((await page.files[0]!.text()).trim().split("\n")).toHaveLength(total + 1);
});

it("keeps edits made during a save, and shows a colleague's change to another field", async () => {
  const { page, press, seller } = await open("settings");
  const isOn = (name: string) => screen.getByLabelText(name).getAttribute("aria-checked") === "true";
  await page.user.click(screen.getByLabelText("Email"));
  const answer = page.hold(PATCH);
  await press("Save alert settings");
  await page.user.click(screen.getByLabelText("Price changes"));
  await page.user.type(screen.getByLabelText("Your name for this seller"), "Rival");
  await page.ask(`PATCH /keepa/competitors/${seller.id}`, { prefs: { desktop: false }, tags: ["theirs"] });
  await answer.release();
  expect(["Email", "Price changes", "Desktop pop-ups"].map(isOn)).toEqual([true, true, false]);

  await page.user.keyboard("{Enter}");
  await page.settled();
  await press("Watch this seller's storefront");
  expect(
    page
      .sent(PATCH)
      .slice(1)
      .map(({ body }) => body),
  ).toEqual([{ display_name: "Rival" }, { status: "paused" }]);
  page.main.getByText("Paused: no checks, no alerts.");
});

it("only offers desktop pop-ups with in-app notifications, and remembers the choice", async () => {
  const { page } = await open("settings");
  const popUps = screen.getByLabelText<HTMLButtonElement>("Desktop pop-ups");
  const stands = () => [popUps.disabled, popUps.getAttribute("aria-checked")];
  const turnInApp = () => page.user.click(screen.getByLabelText("In-app notifications"));
  await turnInApp();
  page.main.getByText(/^Desktop pop-ups need in-app notifications/);
  expect(stands()).toEqual([true, "true"]);
  await turnInApp();
  expect(stands()).toEqual([false, "true"]);
});

it("says that price changes need products to be price-checked", async () => {
  const { page } = await open("settings");
  const note = () => page.main.queryByText(/No alerts while “Products price-checked per check”/);
  expect(note()).toBeNull();
  await page.user.click(screen.getByLabelText("Price changes"));
  expect(note()).not.toBeNull();
  await page.user.type(screen.getByLabelText(/^Products price-checked per check/), "5");
  expect(note()).toBeNull();
});

it("shows at its field why a number is refused, and focuses the field", async () => {
  const { page, press } = await open("settings");
  const field = screen.getByLabelText("Notifications per day");
  await page.user.type(field, "{Control>}a{/Control}99");
  await press("Save alert settings");
  page.main.getByText("Enter a whole number from 0 to 24.");
  expect([page.toasts(), document.activeElement]).toEqual([[], field]);
});

it("saves a product that is in two lists only once, and updates both", async () => {
  const { page } = await open("history");
  const select = screen.getByLabelText<HTMLSelectElement>("Compare the latest check with");
  await page.user.selectOptions(select, select.options[select.length - 1]!);
  await page.settled();
  const names = screen
    .getAllByLabelText(/^Save \w+ as lead$/)
    .map((button) => button.getAttribute("aria-label")!);
  const name = names.find((it, n) => names.indexOf(it) !== n)!;

  const answer = page.hold("POST /keepa/leads");
  for (const button of screen.getAllByLabelText(name)) await page.user.dblClick(button);
  await answer.release();
  expect([page.sent("POST /keepa/leads").length, page.toasts(), screen.queryByLabelText(name)]).toEqual([
    1,
    ["Saved as lead"],
    null,
  ]);
});

it("a name can be changed back after the response to its save was lost", async () => {
  const { page, seller } = await open("settings");
  const stored = async () => (await page.ask<TrackedSeller[]>("GET /keepa/competitors"))[0]!.display_name;
  const name = screen.getByLabelText("Your name for this seller");
  const answer = page.hold(PATCH);
  await page.user.type(name, "!{Enter}");
  await expect.poll(stored).toBe(`${seller.display_name ?? ""}!`);
  page.control.fault({ path: "/*", status: 503 });
  await answer.lose();
  page.control.clearFaults();
  await page.user.type(name, "{Backspace}{Enter}");
  await page.settled();
  expect(await stored()).toBe(seller.display_name);
});

it("keeps the typed text if a colleague stops tracking the seller", async () => {
  const { page, seller } = await open("settings");
  const name = () => screen.getByLabelText<HTMLInputElement>("Your name for this seller");
  await page.ask(`DELETE /keepa/competitors/${seller.id}`);
  await page.user.type(name(), " and sons{Enter}");
  await page.settled();
  page.main.getByText(/^This seller isn't tracked anymore/);
  expect(name().value).toMatch(/ and sons$/);
});
