/*
 * Reads figures on the home page in two workspaces, then visits the notifications, leads,
 * inventory and profit pages and expects the same figures there. The text nodes are joined with
 * "|", so a pattern can tie a number to the label before it.
 */
import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { openPage } from "#testing/open-page.tsx";

/** Every text of the page for itself, so that neighbouring numbers don't run together. */
function textsOf(root: Node): string[] {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const texts: string[] = [];
  while (walker.nextNode()) texts.push(walker.currentNode.textContent!.replaceAll("\u00a0", " ").trim());
  return texts.filter(Boolean);
}

test.each(["live", "europe"] as const)("home says what the pages behind it say (%s)", async (workspace) => {
  const page = await openPage("/", { workspace });
  const text = () => textsOf(document.getElementById("main")!).join("|");
  // Reads the current page on each call, so the home figures must be taken before the first
  // page.go. If a pattern doesn't match, the whole text takes the place of the figure, and a
  // failed comparison shows what was on the page.
  const read = (...patterns: RegExp[]) => patterns.map((pattern) => pattern.exec(text())?.[1] ?? text());

  const [alerts] = read(/([\d,]+) unread alerts?/);
  const [leads, open] = read(/([\d,]+) leads? in your pipeline/, /\|Open\|([\d,]+)\|/);
  const stock = read(/\|Out of stock\|(\d+)\|/, /\|Running low\|(\d+)\|/);
  // The amount and its change.
  const money = [/\|Net profit\|[^$€]*([$€].*?%)/, /\|Revenue\|[^$€]*([$€].*?%)/];
  const earned = read(...money);

  screen.getByRole("link", { name: `Notifications: ${alerts} unread` });
  await page.go("/notifications");
  expect(read(/\|(\d+) unread\|/)).toEqual([alerts]);

  await page.go("/leads");
  const counts = [/All leads\|(\d+)/, /Finding\|(\d+)/, /Approved\|(\d+)/];
  const [all, finding, approved] = read(...counts).map(Number);
  // Open leads are those in Finding or Approved: 3 and 2 there must appear as 5 on the home page.
  expect([all, finding! + approved!]).toEqual([Number(leads), Number(open)]);

  await page.go("/inventory");
  expect(read(/\|Out of stock\|(\d+)\|/, /\|Low\|(\d+)\|/)).toEqual(stock);
  await page.go("/profit-analytics");
  expect(read(...money)).toEqual(earned);
});
