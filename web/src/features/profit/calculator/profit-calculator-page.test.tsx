/*
 * Uses the calculator as a user would, by typing, clicking and letting time pass, and checks the
 * figures, messages and requests that follow. Most figures build on `openCalculator`, which sets a
 * cost of $5 and removes the fees, so the profit is the sale price minus 5. The last test renders
 * the form alone, because it has to change the form's default values from outside.
 */
import { act, fireEvent, screen, waitFor, within } from "@testing-library/react";
import { useState } from "react";
import { expect, test } from "vitest";
import { chooseWorkspace } from "#core/session/session-store.ts";
import { WORKSPACES } from "#service/kernel/samples.ts";
import { openComponent, openPage } from "#testing/open-page.tsx";
import { listUnsavedChanges } from "#ui/layout/unsaved-changes.ts";
import { CalculatorForm } from "./calculator-form.tsx";
import { CALCULATOR_DEFAULTS } from "./form-values.ts";

const PROFIT = "POST /calculator/profit";
const SCENARIOS = "POST /calculator/scenarios";
/**
 * Passed to `advanceTime` after typing. It must cover the calculator's typing delay, or the
 * expected request wouldn't have been sent yet.
 */
const PAUSE = 400;

const getField = (name: string) => screen.getByLabelText<HTMLInputElement>(name);
/**
 * Replaces the whole text with a single change event. The async `act` also waits for updates that
 * the change queues in promises, and `void` drops the boolean that `fireEvent` returns.
 */
const typeInto = (name: string, value: string) =>
  act(async () => void fireEvent.change(getField(name), { target: { value } }));
const getResults = () => screen.getByRole("region", { name: "Calculator results" });

/** Returns the profit on the page, and whether it's marked as outdated. */
function getShownProfit() {
  // The figure's label holds the name and the amount separated by ": ", so the second part is the
  // amount.
  const profit = within(getResults())
    .getByRole("figure", { name: /^Net profit/ })
    .getAttribute("aria-label");
  return `${profit?.split(": ")[1]}${getResults().querySelector("[data-outdated]") ? " (outdated)" : ""}`;
}

/** Opens the calculator with a cost of $5 and no fees. */
async function openCalculator() {
  const page = await openPage("/calculator");
  await typeInto("Cost price", "5");
  // Fees that stay blank would be sent as unknown, and the minimum referral fee starts at 0.30.
  // Both would spoil the simple sum of price minus cost, so they are set to 0.
  await typeInto("Referral fee rate", "0");
  await typeInto("Minimum referral fee", "0");
  await typeInto("Prep & labeling", "0");
  await typeInto("FBA fulfillment fee", "0");
  // Types and then lets the pause pass, so a calculation can start. `typeInto` alone leaves it
  // pending.
  async function enter(name: string, value: string) {
    await typeInto(name, value);
    await page.advanceTime(PAUSE);
  }
  return { page, enter };
}

test("calculates when the user stops typing, and marks the old figures as outdated until then", async () => {
  const { page, enter } = await openCalculator();
  // Lets the pause after the setup pass while there's no sale price. The single request expected
  // below shows that this didn't send one.
  await page.advanceTime(PAUSE);
  // This "2" is replaced before the pause is over, so only " 25" is sent, without its space.
  fireEvent.change(getField("Sale price"), { target: { value: "2" } });
  await enter("Sale price", " 25");
  expect(page.getRequests(PROFIT)).toMatchObject([{ body: { inputs: { sale_price: "25" } } }]);
  expect(getShownProfit()).toBe("$20.00");

  // Holds back the answer for a price of 30, so the page has to show the old profit while it
  // waits.
  const heldResponse = page.holdResponse(PROFIT);
  await enter("Sale price", "30");
  expect(getShownProfit()).toBe("$20.00 (outdated)");
  expect(getResults().textContent).toContain("Updating…");
  // The price is 25 again before the answer for 30 arrives. That late answer must not replace the
  // $20.00, which belongs to the current inputs.
  await enter("Sale price", "25");
  await heldResponse.release();
  expect(getShownProfit()).toBe("$20.00");
});

test("keeps the last result, marked as outdated, if a field is invalid, the price is missing or a request fails", async () => {
  const { page, enter } = await openCalculator();
  await enter("Sale price", "25");

  await enter("Cost price", "8x");
  expect(getResults().textContent).toContain("Showing your last valid inputs: fix the highlighted fields");
  expect(getShownProfit()).toBe("$20.00 (outdated)");
  // Clears the price without a pause and then corrects the cost, so the form is valid again but
  // has no price. The request count stays at 1.
  await typeInto("Sale price", "");
  await enter("Cost price", "5");
  expect(getResults().textContent).toContain("Showing your last sale price");
  expect(page.getRequests(PROFIT)).toHaveLength(1);

  // Requests to this path fail until the faults are cleared. The retry then calculates with the
  // current price: 30 − 5 = 25.
  page.control.fault({ path: "/calculator/profit", status: 503 });
  await enter("Sale price", "30");
  expect(getResults().textContent).toContain("Couldn't update: showing the previous result");
  expect(getShownProfit()).toBe("$20.00 (outdated)");
  page.control.clearFaults();
  await page.user.click(within(getResults()).getByRole("button", { name: "Retry" }));
  await page.waitUntilSettled();
  expect(getShownProfit()).toBe("$25.00");
});

test("a new scenario doesn't recalculate the profit, and a reset doesn't remove it", async () => {
  const { page, enter } = await openCalculator();
  await enter("Sale price", "25");
  await typeInto("Add your own scenario", "Dip");
  await page.user.type(getField("Price change %"), "-5{Enter}");
  await page.waitUntilSettled();
  // Adding a scenario sends a second scenario request, but the profit request isn't repeated.
  expect([page.getRequests(PROFIT).length, page.getRequests(SCENARIOS).length]).toEqual([1, 2]);
  expect(document.activeElement).toBe(getField("Add your own scenario"));

  expect(listUnsavedChanges()).toEqual(["Profit calculator"]);
  await page.user.click(page.main.getByRole("button", { name: "Reset" }));
  expect(listUnsavedChanges()).toEqual([]);
  expect(getResults().textContent).toContain("Enter a sale price to start");
  // The reset emptied the form, but the scenario is still there once a price is entered.
  // `getByRole` throws if the button is missing, so the last line is a check too.
  await enter("Sale price", "30");
  page.main.getByRole("button", { name: "Remove scenario Dip" });
});

test("keeps the inputs while the user visits another page, but not in another workspace", async () => {
  const { page, enter } = await openCalculator();
  await enter("Sale price", "25");
  await page.go("/leads");
  await page.go("/calculator");
  expect([getField("Sale price").value, getField("Cost price").value]).toEqual(["25", "5"]);
  await page.advanceTime(PAUSE);
  expect(getShownProfit()).toBe("$20.00");
  // Wrapped in `act` because changing the workspace in the store renders the open page again.
  act(() => chooseWorkspace(WORKSPACES.europe.id));
  await page.waitUntilSettled();
  expect(getField("Sale price").value).toBe("");
});

test("validates new rows immediately, and moves the focus when a row is added or removed", async () => {
  const { user, main } = await openPage("/calculator");
  await user.click(main.getByRole("radio", { name: "By price band" }));
  await main.findByText("Add at least one band");
  // The error belongs to the empty list and not to an input, but the header counts it like any
  // other.
  main.getByText("1 field needs attention");
  await user.click(main.getByRole("button", { name: "Add band" }));
  // A new row takes the focus to its first field. Removing the row would leave the focus on no
  // control, because the button that was clicked disappears with it, so "Add band" gets it.
  expect(document.activeElement).toBe(getField("Band 1: price up to"));
  await main.findByText("Required");
  await user.click(main.getByRole("button", { name: "Remove band 1" }));
  expect(document.activeElement).toBe(main.getByRole("button", { name: "Add band" }));
  await main.findByText("Add at least one band");
  await user.click(main.getByRole("radio", { name: "Single fee" }));
  // The single fee doesn't need any bands, so the message must go away. It's awaited because it
  // needn't be gone right after the click.
  await waitFor(() => expect(main.queryByText(/needs? attention/)).toBeNull());
});

test("marks the option with an invalid field, which keeps its text", async () => {
  const { user, main } = await openPage("/calculator");
  await user.click(main.getByRole("radio", { name: "Tiered schedule (advanced)" }));
  await typeInto("Tier 1: up to", "x");
  await user.click(main.getByRole("radio", { name: "% of price" }));
  // The "x" in the hidden tier is still an error, so the name of its option says that it needs
  // attention. Without that mark, the user couldn't see which option to open.
  await user.click(main.getByRole("radio", { name: /Tiered schedule.*needs attention/ }));
  expect([getField("Tier 1: up to").value, main.getByRole("alert").textContent]).toEqual([
    "x",
    "Enter a number ≥ 0",
  ]);
});

/**
 * Defined outside the component, so the form gets the same function on every render.
 */
const ignore = () => {};

/**
 * The button changes two default values from "0" to "2" while the form stays mounted. Only the
 * prep cost has a note.
 */
function FormWithSettings() {
  const [cost, setCost] = useState("0");
  return (
    <>
      <button type="button" onClick={() => setCost("2")}>
        Other settings
      </button>
      <CalculatorForm
        defaultValues={{ ...CALCULATOR_DEFAULTS, prep_cost: cost, inbound_shipping: cost }}
        fieldNotes={{ prep_cost: { value: cost, note: "From your settings" } }}
        onValidChange={ignore}
      />
    </>
  );
}

test("updates values from the settings, and labels them, until the user changes them", async () => {
  const { user, main } = await openComponent(<FormWithSettings />);
  // Apart from the spaces this is still the value from the settings, so the note stays. Typing "1"
  // removes it.
  await typeInto("Prep & labeling", " 0 ");
  main.getByText("From your settings");
  await typeInto("Prep & labeling", "1");
  expect(main.queryByText("From your settings")).toBeNull();
  await user.click(main.getByRole("button", { name: "Other settings" }));
  // The field that the user changed keeps its "1", while the untouched one follows the new
  // default.
  expect([getField("Prep & labeling").value, getField("Inbound shipping to Amazon").value]).toEqual([
    "1",
    "2",
  ]);
});
