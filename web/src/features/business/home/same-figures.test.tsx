/*
 * Checks that the dashboard and the pages behind it agree on their figures. The first test reads
 * the dashboard and then follows it through four pages in two workspaces. The second imports a
 * small settlement report with gaps between the sales, and compares the changes on the dashboard
 * alone with those on the analytics page. Both read the text nodes joined with "|", so that
 * patterns can rely on the borders between them.
 */
import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { openComponent, openPage, type PageOptions } from "#testing/open-page.tsx";
import { HomeDashboard } from "./home-dashboard.tsx";

/** Returns each text node on the page separately, so that adjacent numbers don't run together. */
function getTexts(root: Node): string[] {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const texts: string[] = [];
  while (walker.nextNode()) texts.push(walker.currentNode.textContent!.replaceAll("\u00a0", " ").trim());
  return texts.filter(Boolean);
}

/** Match an amount and its change. */
const MONEY_PATTERNS = [/\|Net profit\|[^$€]*([$€].*?%)/, /\|Revenue\|[^$€]*([$€].*?%)/];

/**
 * Falls back to the body if there is no main element, as can happen when a component is rendered
 * without its page.
 */
const getPageText = () => getTexts(document.getElementById("main") ?? document.body).join("|");
/**
 * A pattern without a match returns the whole text, which makes the failure message show the page.
 */
const readFigures = (...patterns: RegExp[]) =>
  patterns.map((pattern) => pattern.exec(getPageText())?.[1] ?? getPageText());

test.each(["live", "europe"] as const)(
  "the dashboard shows the same figures as the pages that it links to (%s)",
  async (workspace) => {
    const page = await openPage("/", { workspace });

    // All dashboard figures are read before the first navigation, because readFigures sees only
    // the current page.
    const [alerts] = readFigures(/([\d,]+) unread alerts?/);
    const [leads, open] = readFigures(/([\d,]+) leads? in your pipeline/, /\|Open\|([\d,]+)\|/);
    const stock = readFigures(/\|Out of stock\|(\d+)\|/, /\|Running low\|(\d+)\|/);
    const amounts = readFigures(...MONEY_PATTERNS);

    screen.getByRole("link", { name: `Notifications: ${alerts} unread` });
    await page.go("/notifications");
    expect(readFigures(/\|(\d+) unread\|/)).toEqual([alerts]);

    await page.go("/leads");
    const counts = [/All leads\|(\d+)/, /Finding\|(\d+)/, /Approved\|(\d+)/];
    const [all, finding, approved] = readFigures(...counts).map(Number);
    // The dashboard's open leads must equal Finding plus Approved, for example 3 + 2 = 5.
    expect([all, finding! + approved!]).toEqual([Number(leads), Number(open)]);

    await page.go("/inventory");
    expect(readFigures(/\|Out of stock\|(\d+)\|/, /\|Low\|(\d+)\|/)).toEqual(stock);
    await page.go("/profit-analytics");
    expect(readFigures(...MONEY_PATTERNS)).toEqual(amounts);
  },
);

test("the dashboard and the analytics show the same changes if some days have no sales", async () => {
  const sales = [
    ["2026-01-08", 50],
    ["2026-01-13", 90],
    ["2026-01-30", 310],
    ["2026-02-09", 77],
    ["2026-02-12", 60],
    ["2026-02-21", 205],
    ["2026-03-04", 140],
  ] as const;
  // Each sale becomes a price row and a fee row of one eighth: a sale of 50 gives 50 and -6.25.
  // The day also serves as the order id, so each day is an order of its own.
  const rows = sales.flatMap(([day, amount]) => [
    `7|Order|${day}|ItemPrice|Principal|${amount}|${day}|MUG|1`,
    `7|Order|${day}|ItemFees|Commission|-${amount / 8}|${day}|MUG|1`,
  ]);
  // A fee without order or SKU, posted after the last sale. It extends the report to the day
  // before the range that the dashboard is expected to call not posted yet.
  rows.push("7|Other||ItemFees|Subscription|-1|2026-03-08||");
  const report = `settlement-id|transaction-type|order-id|amount-type|amount-description|amount|posted-date|sku|quantity-purchased\n${rows.join("\n")}`;
  const file = new FormData();
  // The rows are written with "|" and become tab-separated only here, so no value may contain that
  // character.
  file.set("file", new File([report.replaceAll("|", "\t")], "report.txt"));
  // Both renderings use the same options, so each imports the same report before it renders.
  const pageOptions = {
    workspace: "setup",
    beforeRender: ({ callService }) => callService("POST /finance/settlements/import", file),
  } satisfies PageOptions;
  // The change in "pts" is searched in the whole body, and its sign may be a plus, a typographic
  // minus or a plus-minus.
  const readChanges = () => [
    ...readFigures(...MONEY_PATTERNS),
    /[+−±][\d.]+ pts/.exec(document.body.textContent)?.[0],
  ];
  const home = await openComponent(<HomeDashboard />, pageOptions);
  const homeChanges = readChanges();
  expect(getPageText()).toContain("hasn't posted Mar 9–11 yet");
  // Both views are read from the same document, so the dashboard has to be gone before the page
  // opens.
  home.close();
  await openPage("/profit-analytics", pageOptions);
  expect(readChanges()).toEqual(homeChanges);
});
