/*
 * Tests the workflows page mostly from the outside: they open the page, act as a user would, and
 * check the requests, the toasts and what the service has stored afterwards. Changes by a
 * colleague are simulated by calling the service directly, so the page doesn't know about them.
 * Held responses freeze a request midway to check what the page does in the meantime. One test
 * renders the trigger fields alone, because it concerns a single field.
 */
import { act, fireEvent, render, screen, within } from "@testing-library/react";
import { useState } from "react";
import { expect, test } from "vitest";
import type { Workflow } from "#core/api/records/repricer-workflows.ts";
import { openPage } from "#testing/open-page.tsx";
import { TriggerFields } from "./trigger-fields.tsx";
import { createTrigger, workflowBody } from "./workflow-model.ts";

test("shows a colleague's schedule in their time zone, and keeps spaces while lists and tags are typed", async () => {
  const page = await openPage("/repricer/workflows");
  await page.user.click(page.main.getByText("Clear aged stock"));
  // The hint converts the stored time from Berlin time, so this also shows that the colleague's
  // zone is used for display.
  screen.getByText("= 06:30 UTC today");
  fireEvent.change(screen.getByLabelText("Time (Berlin time)"), { target: { value: "09:00" } });
  // Typed key by key, so the text passes through states such as "B01, " whose trailing separator
  // parsing would remove. The field must keep that text, or the next characters would run into the
  // previous item.
  await page.user.type(screen.getByLabelText("ASINs"), "B01, B02");
  await page.user.type(screen.getByLabelText("Tags"), "Q4 candidate, Reorder");
  await page.user.click(screen.getByText("Save workflow"));
  await page.waitUntilSettled();
  // The zone must still be Berlin after the edit, not that of the person who is editing.
  expect(page.getRequests("PUT /repricer/workflows/*")[0]?.body).toMatchObject({
    trigger: { schedule: { time_local: "09:00", timezone: "Europe/Berlin" } },
    filters: { asins: ["B01", "B02"], tags: ["Q4 candidate", "Reorder"] },
  });
});

// Each row has the stored filters, the colleague's version, and the field to edit with the text
// left in it. In the first row, they keep S2 and this user keeps S1; a merge by item would remove
// both. In the second, they remove the SKUs and this user the ASINs; a merge by list would leave
// no filter at all.
test.each([
  ["SKU", { skus: ["S1", "S2"] }, { skus: ["S2"] }, ["SKUs", "S1"]],
  ["list", { skus: ["S1"], asins: ["B01"] }, { asins: ["B01"] }, ["ASINs", ""]],
])(
  "a workflow doesn't match every listing after two people each remove a different %s from its filters",
  async (_, old, theirs, [label, remainingText]) => {
    const page = await openPage("/repricer/workflows");
    const [workflow] = await page.callService<Workflow[]>("GET /repricer/workflows");
    const saveFilters = (filters: object) =>
      page.callService(`PUT /repricer/workflows/${workflow!.id}`, {
        ...workflowBody(workflow!),
        filters: { skus: [], asins: [], tags: [], ...filters },
      });
    await saveFilters(old);
    // The filters were saved behind the page's back, so the page must reload them before the
    // editor opens.
    await act(() => page.cache.invalidateQueries());
    await page.waitUntilSettled();
    await page.user.click(page.main.getByText(workflow!.name));
    // Saved while the editor is open, so its draft is based on filters that are now out of date.
    await saveFilters(theirs);
    const field = screen.getByLabelText(label!);
    await page.user.clear(field);
    if (remainingText) await page.user.type(field, remainingText);
    await page.user.click(screen.getByText("Save workflow"));
    await page.waitUntilSettled();
    const [stored] = await page.callService<Workflow[]>("GET /repricer/workflows");
    // This user's filters win as a whole, in both rows: S1 remains and there are no ASINs.
    expect(stored!.filters).toMatchObject({ skus: ["S1"], asins: [] });
  },
);

test("turning a workflow on keeps a colleague's edit and an old schedule", async () => {
  const page = await openPage("/repricer/workflows");
  const old = (await page.callService<Workflow[]>("GET /repricer/workflows"))[2]!;
  // The page still shows the old name after this, which is why the switch is found by it below.
  await page.callService(`PUT /repricer/workflows/${old.id}`, { ...old, name: "Renamed" });
  await page.user.click(page.main.getByLabelText(`${old.name} on`));
  await page.waitUntilSettled();
  // Expects the trigger exactly as it was stored, because the switch must not convert an old
  // schedule in passing.
  expect((await page.callService<Workflow[]>("GET /repricer/workflows"))[2]).toMatchObject({
    name: "Renamed",
    enabled: true,
    trigger: old.trigger,
  });
});

test("a run matches the listings that the preview counted, and an inverted range is reported", async () => {
  const page = await openPage("/repricer/workflows");
  await page.user.click(page.main.getByText("New workflow"));
  await page.user.type(screen.getByLabelText("Name"), "Walmart on");
  await page.user.type(screen.getByLabelText("SKU pattern"), "wm-*");
  await page.user.type(screen.getByLabelText("Price from"), "2");
  // An exact match, so it finds the upper price and not the field labelled "to (days)".
  await page.user.type(screen.getByLabelText("to"), "1");
  screen.getByText(/The price range is inverted/);
  // Appends to the 1 that is already there, which makes the range 2 to 1000 and removes the error.
  await page.user.type(screen.getByLabelText("to"), "000");
  await page.user.click(screen.getByText("How many match?"));
  await screen.findByText(/^8 listings match: WM-/);
  await page.user.click(screen.getByText("Create workflow"));
  await page.waitUntilSettled();
  // The new workflow is expected in the last row.
  await page.user.click(page.main.getAllByText("Run now").at(-1)!);
  await page.waitUntilSettled();
  expect(page.getToasts().at(-1)).toMatch(/^Ran “Walmart on”: 8 matched, \d changed\.$/);
  screen.getByText("Its run log has the details. Nothing is sent to Amazon.");
  // The label of a switch is the workflow's name followed by "on", hence the doubled word.
  await page.user.click(page.main.getByLabelText("Walmart on on"));
  await page.waitUntilSettled();
  expect(page.getToasts().at(-1)).toBe("“Walmart on” is off: its schedule stops.");
});

test("compares a workflow's price with current prices only if it was edited", async () => {
  const actions = [{ type: "pause", price: "25", minutes: 2880 }];
  const trigger = { type: "new_listing", schedule: null };
  const sale = { name: "Sale", enabled: true, trigger, filters: {}, actions };
  // Created before rendering, so that the workflow is in the list when the page first loads.
  const page = await openPage("/repricer/workflows", {
    beforeRender: ({ callService }) => callService("POST /repricer/workflows", sale),
  });
  const countPreviewsAfter = async (label: string, text: string) => {
    // The name is "Sale" the first time and "Sales" after the first save, and the pattern matches
    // both.
    await page.user.click(page.main.getByText(/^Sales?$/));
    fireEvent.change(screen.getByLabelText(label), { target: { value: text } });
    await page.press("Save workflow");
    return page.getRequests("POST /repricer/workflows/preview").length;
  };
  // The count covers the whole test. Renaming adds no preview request, and changing the price from
  // 25 to 24 adds the first one.
  expect(await countPreviewsAfter("Name", "Sales")).toBe(0);
  expect(await countPreviewsAfter("Temporary price", "24")).toBe(1);
});

test("asks before running a workflow for new listings on existing ones", async () => {
  const page = await openPage("/repricer/workflows");
  const row = page.main.getByText("Reprice new listings").closest("tr")!;
  await page.user.click(within(row).getByText("Run now"));
  await page.waitUntilSettled();
  // Pressing the button must only open the question; the run starts once it is confirmed.
  expect(page.getRequests("POST /repricer/workflows/*/run")).toEqual([]);
  await page.user.click(screen.getByText("Run on all that match"));
  await page.waitUntilSettled();
  expect(page.getToasts().at(-1)).toMatch(/^Ran “Reprice new listings”/);
  expect(screen.queryByText("Run on all that match")).toBeNull();
});

// Covers the two action types whose prices getPrices collects.
test.each([
  ["pause", "Temporary price"],
  ["set_limits", "Max"],
])("asks before saving a price that is far too low in the action %s", async (type, label) => {
  const page = await openPage("/repricer/workflows");
  await page.user.click(page.main.getByText("New workflow"));
  await page.user.type(screen.getByLabelText("Name"), "Sale");
  await page.user.selectOptions(screen.getByLabelText("Action 1"), type);
  await page.user.type(screen.getByLabelText(label), "0.50");
  // A pause also needs its duration in minutes; limits don't have that field.
  if (type === "pause") await page.user.type(screen.getByLabelText(/^For/), "60");
  // Holding the preview keeps the price check in progress, so that the busy state of the save
  // button can be observed.
  const heldPreview = page.holdResponse("POST /repricer/workflows/preview");
  await page.user.click(screen.getByText("Create workflow"));
  screen.getByRole("button", { name: "Create workflow", busy: true });
  await heldPreview.release();
  // The preview has arrived, but nothing may be saved before the user confirms the low price.
  expect(page.getRequests("POST /repricer/workflows")).toEqual([]);
  await page.user.click(screen.getByText("Set $0.50"));
  await page.waitUntilSettled();
  expect(page.getRequests("POST /repricer/workflows")).toHaveLength(1);
});

test("a viewer can only look and preview", async () => {
  const page = await openPage("/repricer/workflows", { role: "viewer" });
  expect(page.main.queryByText("Run now")).toBeNull();
  await page.user.click(page.main.getAllByText("View")[0]!);
  // Typing must have no effect for a viewer, so the original name is still there afterwards.
  await page.user.type(screen.getByLabelText("Name"), "x");
  expect(screen.getByLabelText<HTMLInputElement>("Name").value).toBe("Clear aged stock");
  await page.user.click(screen.getByText("How many match?"));
  await screen.findByText(/listings match/);
});

test("a new action gets the focus, and errors refer to it by the number on screen", async () => {
  const page = await openPage("/repricer/workflows");
  await page.user.click(page.main.getByText("Clear aged stock"));
  await page.user.click(screen.getByText("Add an action"));
  // The first action already exists, so the added one is number 2. The labels count from 1, and
  // the error message below must use the same number.
  expect(document.activeElement).toBe(screen.getByLabelText("Action 2"));
  await page.user.selectOptions(screen.getByLabelText("Action 2"), "Pause with a temporary price");
  await page.user.click(screen.getByText("Save workflow"));
  await page.waitUntilSettled();
  expect(page.getToasts()).toEqual([
    "Action 2 price: Enter a number. Action 2 minutes: Enter a whole number.",
  ]);
});

/**
 * Keeps the trigger in state like the editor does, so that a changed value returns to the field
 * through its props.
 */
function NewYorkTriggerFields() {
  const [trigger, setTrigger] = useState(createTrigger("once", "America/New_York"));
  return <TriggerFields trigger={trigger} zone="America/New_York" onChange={setTrigger} />;
}

test("a time skipped by a clock change becomes the actual run time when the field loses focus", () => {
  render(<NewYorkTriggerFields />);
  const field = screen.getByLabelText<HTMLInputElement>("At (New York time)");
  // In New York, clocks jump from 02:00 to 03:00 on this date, so 02:30 doesn't exist. Read with
  // the offset before the jump, it is 07:30 UTC, which is 03:30 after it.
  fireEvent.change(field, { target: { value: "2027-03-14T02:30" } });
  fireEvent.blur(field);
  expect(field.value).toBe("2027-03-14T03:30");
});

test("one workflow can be turned on while another is being turned off", async () => {
  const page = await openPage("/repricer/workflows");
  const fetchWorkflows = () => page.callService<Workflow[]>("GET /repricer/workflows");
  const [on, , off] = (await fetchWorkflows()) as [Workflow, Workflow, Workflow];
  // Holds back the read that precedes a write, so the first switch is still pending when the
  // second one is clicked.
  const heldResponse = page.holdResponse("GET /repricer/workflows");
  for (const { name } of [off, on]) await page.user.click(page.main.getByLabelText(`${name} on`));
  await heldResponse.release();
  // Asks the service rather than the page, to check what was actually stored.
  const isOn = async ({ id }: Workflow) => (await fetchWorkflows()).find((it) => it.id === id)?.enabled;
  expect([await isOn(off), await isOn(on)]).toEqual([true, false]);
});
