/*
 * Pins the wording and number formats of the money pages, mostly with tables of inputs and
 * expected text. Pure functions are called directly, and amounts and labels are rendered inside a
 * CurrencyProvider. The last tests render MoneyNoData with a stubbed integrations endpoint, where
 * the user's role, the data mode and the connection status decide which text and link appear.
 */
import { QueryClient, QueryClientProvider } from "@tanstack/react-query";
import { render, screen } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { expect, test, vi } from "vitest";
import { endpoints } from "#core/api/endpoints.ts";
import type { MeRecord } from "#core/api/records/account.ts";
import type { Integration } from "#core/api/records/integrations.ts";
import { AuthContext, type AuthContextValue } from "#core/session/desktop-auth-context.tsx";
import {
  formatDayRange,
  marketplaceDaysLabel,
  metricDefinition,
  moneySourceLabel,
  profitSourceInfo,
  verdictOf,
  verdictSentence,
} from "./money.ts";
import {
  CurrencyProvider,
  formatCompactMoney,
  formatMoneyTick,
  MoneyAmount,
  useCurrencyLabelFormatter,
} from "./money-currency.tsx";
import { MoneyNoData } from "./money-no-data.tsx";

// Amounts may arrive as text, so "0.00" has to be read as a number to count as no verdict. An
// amount that isn't posted has no verdict, however large it is.
test.each([
  ["0.00", true, "none"],
  ["-3.2", true, "down"],
  [5, true, "up"],
  [5, false, "none"],
  [null, true, "none"],
])("the verdict on %s (posted: %s) is %s", (amount, posted, verdict) => {
  expect(verdictOf(amount, posted)).toBe(verdict);
});

test("explains a verdict in a sentence", () => {
  expect(verdictSentence("up")).toBe("The business made money in this period");
  expect(verdictSentence("down", { posted: true, subject: "Kitchen" })).toBe(
    "Kitchen lost money in this period",
  );
  expect(verdictSentence("up", { posted: true, partial: true })).toMatch(/^Cost of goods is incomplete/);
  // Passing any options replaces the whole default object, including its posted: true. A caller
  // that gives only a subject therefore gets the sentence for a period without postings.
  expect(verdictSentence("up", { subject: "Kitchen" })).toMatch(
    /^Nothing posted yet in this period: no verdict/,
  );
});

// The later rows go through the text replacements. Words that no pattern covers stay as they are,
// and a replacement is inserted in its own case, so "Cost lots" at the start becomes "buy costs".
test.each([
  ["", "Unknown source"],
  ["transactions", "Your Amazon account"],
  ["Amazon SP-API (seller-authorized)", "Your Amazon account"],
  [
    "Settlement reports, then Amazon Finances API transactions after the latest settlement",
    "Settlement reports, then your Amazon account",
  ],
  ["Cost lots and SP-API Finances", "buy costs and your Amazon account"],
  ["Amazon settlement/transactions minus ballots", "Amazon payouts minus ballots"],
])("names the source %j", (source, name) => {
  expect(moneySourceLabel(source)).toBe(name);
});

test("finds definitions by the service's keys", () => {
  expect(metricDefinition("fees_total")?.label).toBe("Amazon fees");
  // The name of a definition isn't necessarily a key of the service: this definition is reached
  // through "inventory_value" or "value_at_cost".
  expect(metricDefinition("stock_at_cost")).toBeNull();
  expect(profitSourceInfo("ledger").label).toBe("Nothing posted yet");
});

// A zone without a name of its own is called after its last part, with spaces for underscores.
test.each([
  ["Europe/Madrid", "Days in Central European time (your marketplace)"],
  ["America/Argentina/Buenos_Aires", "Days in Buenos Aires time (your marketplace)"],
  ["", "Days in your marketplace's time zone"],
])("names the time zone %j", (zone, label) => {
  expect(marketplaceDaysLabel(zone)).toBe(label);
});

// Only the first ten characters count, so a time after the day is ignored. A month without its
// leading zero, or a month 13, makes the whole range null.
test.each([
  ["2024-03-05", "2024-03-05T10:00", "Mar 5, 2024"],
  ["2024-03-01", "2024-03-31", "Mar 1 – Mar 31, 2024"],
  ["2023-12-30", "2024-01-05", "Dec 30, 2023 – Jan 5, 2024"],
  ["2024-3-31", "2024-04-02", null],
  ["2024-13-01", "2024-04-02", null],
])("formats the days from %s to %s", (start, end, text) => {
  expect(formatDayRange(start, end)).toBe(text);
});

// The notation is chosen before rounding: 999.5 is below 1000 and becomes "$1,000", not "$1k".
// 9960 may have one decimal, but 9.96 rounds to 10 and the zero decimal is dropped. A small
// negative amount that rounds to zero loses its minus.
test.each<[unknown, string | undefined, string]>([
  [null, undefined, ""],
  ["abc", undefined, ""],
  [0, undefined, "$0"],
  [-0.2, undefined, "$0"],
  [999.5, undefined, "$1,000"],
  [-1234, undefined, "−$1.2k"],
  [9960, undefined, "$10k"],
  [1_500_000, undefined, "$2M"],
  [12.6, "EUR", "€13"],
  [2500, "GBP", "£2.5k"],
  [5000, "KES", "KES 5k"],
  [12, "euro", "¤12"],
])("shortens %s in %s to %j", (amount, currency, text) => {
  // Intl puts a no-break space between a currency code and the number, as in "KES 5k".
  expect(formatCompactMoney(amount, currency).replace("\u00a0", " ")).toBe(text);
});

// Unlike formatCompactMoney, ticks keep a trailing ".0" and have no thousands separator. The sign
// comes from the value before rounding, so -0.4 gives "-$0".
test.each([
  [-1500, "-$1.5k"],
  [9999, "$10.0k"],
  [10_000, "$10k"],
  [999.6, "$1000"],
  [-0.4, "-$0"],
])("formats the tick for %d", (value, text) => {
  expect(formatMoneyTick(value)).toBe(text);
});

test("shows amounts in the surrounding currency, and tolerates an invalid code", () => {
  const createAmounts = (currency: string) => (
    <CurrencyProvider currency={currency}>
      <MoneyAmount v="12.5" /> <MoneyAmount v={null} fallback="none" />
    </CurrencyProvider>
  );
  const { container, rerender } = render(createAmounts("GBP"));
  expect(container.textContent).toBe("£12.50 none");
  rerender(createAmounts(""));
  expect(container.textContent).toBe("$12.50 none");
  rerender(createAmounts("?"));
  expect(container.textContent).toBe("¤12.50 none");
});

/**
 * A hook can run only inside a component, so this one exists to render the converted label.
 */
const Label = () => useCurrencyLabelFormatter()("Beat by $1 of each sales dollar");

test.each([
  ["USD", "Beat by $1 of each sales dollar"],
  ["EUR", "Beat by €1 of each sales euro"],
  ["CAD", "Beat by CA$1 of each sales dollar"],
])("converts labels to %s", (currency, expected) => {
  const { container } = render(
    <CurrencyProvider currency={currency}>
      <Label />
    </CurrencyProvider>,
  );
  expect(container.textContent).toBe(expected);
});

const createUser = (role: string, data_mode = "live") => ({ role, data_mode }) as MeRecord;

function renderNoData(user: MeRecord | null, status?: string) {
  // Resets the spy so that calls from an earlier test don't count in this one.
  const load = vi.spyOn(endpoints, "integrations").mockReset();
  load.mockResolvedValue([{ key: "amazon_spapi", status } as Integration]);
  // A new query client for each render keeps integrations cached by one test out of the next.
  render(
    <QueryClientProvider client={new QueryClient()}>
      <MemoryRouter>
        <AuthContext value={{ me: user } as AuthContextValue}>
          <MoneyNoData />
        </AuthContext>
      </MemoryRouter>
    </QueryClientProvider>,
  );
  return load;
}

test.each([
  ["owner", "connected", "Sync or upload Amazon data", "/integrations#amazon-data"],
  ["viewer", "available", "Connect your Amazon account", "/integrations"],
])(
  "if nothing was posted, offers one action to the %s of a workspace whose Amazon account is %s",
  async (...row) => {
    const [role, status, action, href] = row;
    renderNoData(createUser(role), status);
    // Waits for the link, because the status arrives only after the stubbed request resolves.
    const link = await screen.findByRole("link", { name: action });
    expect(link.getAttribute("href")).toBe(href);
  },
);

test("tells users who can't sync that someone else can", async () => {
  renderNoData(createUser("viewer"), "connected");
  // Waiting for the text first makes the check for links meaningful; before the status has loaded,
  // a link could be absent for that reason alone.
  await screen.findByText(/Someone who can sync this workspace/);
  expect(screen.queryByRole("link")).toBeNull();
});

test("the Demo Workspace doesn't load the integrations", async () => {
  const load = renderNoData(createUser("owner", "demo"));
  await screen.findByText(/^The Demo Workspace has no sample payouts/);
  expect(load).not.toHaveBeenCalled();
  expect(screen.queryByRole("link")).toBeNull();
});
