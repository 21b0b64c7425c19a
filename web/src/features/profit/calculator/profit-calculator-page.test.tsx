import { QueryClientProvider } from "@tanstack/react-query";
import { act, cleanup, fireEvent, render, screen, within } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { endpoints } from "#core/api/endpoints.ts";
import type { CalculatorAnswer, ProfitCalcRequest, ScenarioRow } from "#core/api/records/profit.ts";
import { createQueryClient } from "#core/session/query-client.ts";
import { listUnsavedChanges } from "#ui/layout/unsaved-changes.ts";
import { CalculatorForm } from "./calculator-form.tsx";
import { CALCULATOR_DEFAULTS } from "./form-values.ts";
import { ProfitCalculatorPage } from "./profit-calculator-page.tsx";

vi.mock("#core/api/endpoints.ts", async (original) => ({
  ...(await original<object>()),
  endpoints: { calcProfit: vi.fn(), calcScenarios: vi.fn() },
}));
const service = vi.mocked(endpoints);

/** The profit that the service gives for a sale price: the price itself. */
const answerTo = ({ inputs: { sale_price } }: ProfitCalcRequest) =>
  ({
    result: {
      revenue: sale_price,
      net_profit: sale_price,
      lines: [],
      target_checks: [],
      missing_inputs: [],
      warnings: [],
    },
  }) as unknown as CalculatorAnswer;
const rows = [{ label: "Base case", net_profit: "1" }] as ScenarioRow[];

beforeEach(() => {
  vi.useFakeTimers();
  service.calcProfit.mockReset().mockImplementation(async (question) => answerTo(question));
  service.calcScenarios.mockReset().mockResolvedValue(rows);
  render(
    <QueryClientProvider client={createQueryClient()}>
      <ProfitCalculatorPage />
    </QueryClientProvider>,
  );
});
afterEach(() => vi.useRealTimers());

const type = (name: string, value: string) =>
  fireEvent.change(screen.getByRole("textbox", { name }), { target: { value } });
/** React draws at the end of `act`, and only then asks the service. */
async function pass(ms: number) {
  await act(() => vi.advanceTimersByTimeAsync(ms));
  await act(() => vi.advanceTimersByTimeAsync(0));
}
const results = () => screen.getByRole("region", { name: "Calculator results" });
const shownProfit = () => within(results()).getByRole("figure").getAttribute("aria-label");
const isOutdated = () => results().querySelector("[data-outdated]") !== null;

test("asks once typing pauses, and marks the figures of earlier inputs until the answer is there", async () => {
  type("Sale price", "2");
  await pass(399);
  type("Sale price", "25");
  await pass(399);
  expect(service.calcProfit).not.toHaveBeenCalled();
  await pass(10);
  expect(service.calcProfit).toHaveBeenCalledTimes(1);
  expect([shownProfit(), isOutdated()]).toEqual(["Net profit per unit: $25.00", false]);

  type("Sale price", "30");
  expect([shownProfit(), isOutdated()]).toEqual(["Net profit per unit: $25.00", true]);
  expect(results().textContent).toContain("Updating…");
  await pass(410);
  expect([shownProfit(), isOutdated()]).toEqual(["Net profit per unit: $30.00", false]);
});

test("an answer that comes late never stands for other inputs", async () => {
  let answerLate = () => {};
  service.calcProfit.mockImplementationOnce(
    (question) =>
      new Promise((resolve) => {
        answerLate = () => resolve(answerTo(question));
      }),
  );
  type("Sale price", "10");
  await pass(410);
  type("Sale price", "20");
  await pass(410);
  answerLate();
  await pass(10);
  expect([shownProfit(), isOutdated()]).toEqual(["Net profit per unit: $20.00", false]);
});

test("an invalid field, no price and a failed request leave the last answer, marked", async () => {
  type("Sale price", "25");
  await pass(410);
  service.calcProfit.mockClear();

  type("Cost price", "8x");
  await pass(410);
  expect(results().textContent).toContain("Showing your last valid inputs: fix the highlighted fields");
  expect(isOutdated()).toBe(true);
  type("Cost price", "");
  type("Sale price", "");
  await pass(410);
  expect(results().textContent).toContain("Showing your last sale price");
  expect(service.calcProfit).not.toHaveBeenCalled();

  service.calcProfit.mockRejectedValue(new Error("No network"));
  type("Sale price", "30");
  await pass(410);
  await pass(5000);
  expect(results().textContent).toContain("Couldn't update: showing the previous result");
  expect([shownProfit(), isOutdated()]).toEqual(["Net profit per unit: $25.00", true]);
  service.calcProfit.mockImplementation(async (question) => answerTo(question));
  fireEvent.click(within(results()).getByRole("button", { name: "Retry" }));
  await pass(10);
  expect([shownProfit(), isOutdated()]).toEqual(["Net profit per unit: $30.00", false]);
});

test("a scenario of the user's own asks for the scenarios only, and outlives a reset", async () => {
  type("Sale price", "25");
  await pass(410);
  type("Add your own scenario", "Dip");
  type("Price change %", "-5");
  fireEvent.keyDown(screen.getByRole("textbox", { name: "Price change %" }), { key: "Enter" });
  await pass(10);
  expect(service.calcProfit).toHaveBeenCalledTimes(1);
  expect(service.calcScenarios.mock.lastCall?.[0].scenarios).toHaveLength(7);
  expect(document.activeElement).toBe(screen.getByRole("textbox", { name: "Add your own scenario" }));

  expect(listUnsavedChanges()).toEqual(["Profit calculator"]);
  fireEvent.click(screen.getByRole("button", { name: "Reset" }));
  expect(listUnsavedChanges()).toEqual([]);
  expect(results().textContent).toContain("Enter a sale price to start");
  type("Sale price", "30");
  await pass(410);
  expect(service.calcScenarios.mock.lastCall?.[0].scenarios).toHaveLength(7);
});

test("rows are added and removed with the focus at hand", () => {
  fireEvent.click(screen.getByRole("radio", { name: "By price band" }));
  expect(screen.getByRole("button", { name: /Fulfilment & fees/ }).textContent).toContain(
    "1 field needs attention",
  );
  fireEvent.click(screen.getByRole("button", { name: "Add band" }));
  expect(document.activeElement).toBe(screen.getByRole("textbox", { name: "Band 1: price up to" }));
  const remove = screen.getByRole("button", { name: "Remove band 1" });
  remove.focus();
  fireEvent.click(remove);
  expect(document.activeElement).toBe(screen.getByRole("button", { name: "Add band" }));
});

test("an invalid field of another mode can be found", () => {
  fireEvent.click(screen.getByRole("radio", { name: "Tiered schedule (advanced)" }));
  fireEvent.change(screen.getAllByRole("textbox", { name: "Rate" })[0]!, { target: { value: "" } });
  fireEvent.click(screen.getByRole("radio", { name: "% of price" }));
  screen.getByRole("radio", { name: /Tiered schedule.*needs attention/ });
});

test("a value from the settings says so, until it is changed", () => {
  const fromSettings = { prep_cost: { value: "0", note: "From your settings" } };
  const defaultValues = { ...CALCULATOR_DEFAULTS, prep_cost: "0" };
  cleanup();
  render(
    <CalculatorForm defaultValues={defaultValues} fromSettings={fromSettings} onValidChange={() => {}} />,
  );
  const isNoted = () => screen.queryByText("From your settings") !== null;
  const noted = ["0", "1", " 0 "].map((text) => {
    type("Prep & labeling", text);
    return isNoted();
  });
  expect(noted).toEqual([true, false, true]);
});
