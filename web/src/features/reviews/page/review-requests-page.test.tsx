/*
 * Drives the review page the way a user would, and checks the requests that go out as well as what
 * appears on screen. Several tests lose, refuse or fail a response at a chosen moment, because
 * these are the cases in which a buyer could get a request by accident or twice. Others cover the
 * address, the blocklist input and what an analyst gets to see.
 */
import { fireEvent, screen, within } from "@testing-library/react";
import { expect, test } from "vitest";
import type { ReviewCampaign, ReviewOrderList } from "#core/api/records/reviews.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";

/**
 * Restricted to button elements, so that the same text in a heading or a label isn't clicked by
 * mistake.
 */
const clickButton = (page: OpenPage, name: string | RegExp) =>
  page.user.click(screen.getByText(name, { selector: "button" }));
/**
 * Sets the whole value in one change event instead of typing it, so two calls in a row stand for
 * two quick edits.
 */
const enterText = (label: string | RegExp, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } });

test("a new campaign shows problems after the first attempt, updates its preview when typing pauses, and can be turned on", async () => {
  const page = await openPage("/reviews");
  await clickButton(page, "New campaign");
  expect(screen.queryByText("Give the campaign a name.")).toBeNull();
  await clickButton(page, "Save, turned off");
  await screen.findByText("Give the campaign a name.");

  enterText("Name", "Aut");
  enterText("Name", "Autumn");
  // Lets the typing pause pass. The single preview request expected below proves that "Aut" and
  // "Autumn" were joined into one.
  await page.advanceTime(500);
  screen.getByText("Would be scheduled");
  expect(page.getRequests("POST /reviews/campaigns*").map(({ path }) => path)).toEqual([
    "/reviews/campaigns/preview",
  ]);

  // The double click must not create two campaigns. The pattern below has no wildcard, so the
  // preview and activation calls don't count.
  await page.user.dblClick(screen.getByText("Save and turn on"));
  await page.waitUntilSettled();
  expect(page.getRequests("POST /reviews/campaigns")).toMatchObject([{ body: { name: "Autumn" } }]);
  expect((await page.main.findByLabelText("Autumn on")).getAttribute("aria-checked")).toBe("true");
  expect(page.getToasts()).toEqual(["Campaign saved"]);
});

test("creates new campaigns turned off, so that a lost response can't send requests by accident", async () => {
  const page = await openPage("/reviews");
  await clickButton(page, "New campaign");
  enterText("Name", "Autumn");
  // The response has to be held before the click, so that the loss hits this very request. The
  // campaign is stored, but the page doesn't learn about it.
  const heldResponse = page.holdResponse("POST /reviews/campaigns");
  await clickButton(page, "Save and turn on");
  await heldResponse.lose();
  // Skips the first two campaigns in the list, which leaves those added by the test.
  const fetchNewCampaigns = async () =>
    (await page.callService<ReviewCampaign[]>("/reviews/campaigns")).slice(2);
  expect(await fetchNewCampaigns()).toMatchObject([{ name: "Autumn", active: false }]);

  // The fault matches paths below `/reviews/campaigns/`, so creating still works and just the
  // activation fails.
  page.control.fault({ path: "/reviews/campaigns/*", method: "POST", status: 503 });
  await clickButton(page, "Save and turn on");
  await page.waitUntilSettled();
  // `toMatchObject` also compares the length of an array, so this fails if the second attempt
  // leaves a second campaign behind.
  expect(await fetchNewCampaigns()).toMatchObject([{ name: "Autumn", active: false }]);
  expect(page.getToasts()).toEqual(["The campaign is saved, but may still be off"]);
});

test("saving an existing campaign never turns it on or off", async () => {
  const page = await openPage("/reviews");
  await page.user.click(page.main.getByLabelText("Edit All FBA orders"));
  enterText("Send on day", "20");
  await clickButton(page, "Save changes");
  await page.waitUntilSettled();
  const { body } = page.getRequests("PATCH /reviews/campaigns/*")[0]!;
  expect(body).toMatchObject({ delay_days: 20 });
  // The key must be absent, not merely unchanged: sending a value could undo a switch that was
  // flipped while the form was open.
  expect(body).not.toHaveProperty("active");
});

test("a request without a response shows as already requested, and can't be sent again", async () => {
  const page = await openPage("/reviews?tab=orders");
  await page.user.click(page.main.getByLabelText("Inside the window only"));
  await page.waitUntilSettled();
  // Some rows can have a disabled button, so this takes the first one that can be clicked.
  const button = page.main.getAllByText("Request review").find((it) => !it.matches(":disabled"))!;
  const heldResponse = page.holdResponse("POST /reviews/orders/*");
  await page.user.dblClick(button);
  await heldResponse.lose();
  await within(button.closest("tr")!).findByText("Already requested");
  // Clicks once more after the loss. One recorded request in total shows that neither the double
  // click nor this click sent another.
  await page.user.click(button);
  expect(page.getRequests("POST /reviews/orders/*")).toHaveLength(1);
});

test("opens the requests that need a look, and keeps the counts of all states while filtering", async () => {
  const page = await openPage("/reviews?x=1", {
    beforeRender: async ({ control, callService }) => {
      const { items } = await callService<ReviewOrderList>("GET /reviews/orders?eligible_only=true");
      // Amazon's first answer, a refusal, is used up by the setup call below and leaves a failed
      // request for the page to report. The second one, an acceptance, is there for "Try again" at
      // the end.
      control.flip({ amazon: ["refused", "accepted"] });
      const { amazon_order_id } = items.find((it) => it.can_request && !it.request_state)!;
      await callService(`POST /reviews/orders/${amazon_order_id}/request`);
    },
  });
  await clickButton(page, /need a look/);
  await page.waitUntilSettled();
  // The unrelated `x=1` must survive the change of tab.
  expect(page.getAddress()).toBe("/reviews?x=1&tab=requests");
  const getFilterText = () => screen.getByLabelText("Request state").textContent;
  const before = getFilterText();
  await clickButton(page, /^Failed/);
  await page.waitUntilSettled();
  // Compares the text of the whole group, numbers included, so the test fails if the counts shrink
  // to the chosen state.
  expect(getFilterText()).toBe(before);

  await page.user.click(page.main.getByText("Try again"));
  await page.waitUntilSettled();
  expect(page.getToasts()).toEqual(["Review request sent. Amazon emails the buyer its standard request."]);
});

test("only blocks orders if every entry is an order id", async () => {
  const page = await openPage("/reviews?tab=blocklist");
  enterText("Order ids", "123-1234567-1234567, 12-3");
  await screen.findByText("Not order ids: 12-3. An Amazon order id looks like 123-1234567-1234567.");
  // Mixes a semicolon and a line break as separators and repeats one id, so three entries must
  // come out as two orders.
  enterText("Order ids", "123-1234567-1234567;123-1234567-7654321\n123-1234567-1234567");
  await clickButton(page, "Block 2 orders");
  await page.main.findByText("123-1234567-7654321");
  expect(page.getToasts()).toEqual(["Blocked 2 orders"]);
  expect(screen.getByLabelText("Order ids")).toHaveProperty("value", "");
});

test.each(["campaigns", "requests", "orders", "blocklist"])("an analyst can only look at %s", async (tab) => {
  const page = await openPage(`/reviews?tab=${tab}`, { role: "analyst" });
  // The check goes by visible text and label, so a new write control has to be added to these
  // patterns to be covered.
  expect(
    page.main.queryByText(/^(New campaign|Edit|Request review|Try again|Re-check|Block order)$/),
  ).toBeNull();
  expect(page.main.queryByLabelText(/^Remove /)).toBeNull();
});
