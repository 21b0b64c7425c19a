import { fireEvent, screen } from "@testing-library/react";
import { expect, it } from "vitest";
import type { TrackedSeller } from "#core/api/records/seller-tracking.ts";
import { openPart } from "#testing/open-page.tsx";
import { BulkImportSheet } from "./bulk-import-sheet.tsx";

const PREVIEW = "POST /keepa/competitors/import/preview";
const idOf = (n: number) => `A${String(n).padStart(13, "0")}`;
const field = (name: string) => screen.getByLabelText<HTMLInputElement>(name);
const fill = (name: string, value: string) => fireEvent.change(field(name), { target: { value } });
const status = () => screen.getByText(/ ready · /).textContent;

async function review(text: (known: TrackedSeller) => string, file?: File) {
  const page = await openPart(<BulkImportSheet />);
  const press = async (name: string) => {
    await page.user.click(screen.getByText(name));
    await page.settled();
  };
  const [known] = await page.ask<TrackedSeller[]>("GET /keepa/competitors");
  await press("Add sellers in bulk");
  fill("Paste sellers", text(known!));
  if (file) await page.user.upload(screen.getByLabelText(/Drop a CSV/), file);
  await press("Review list");
  return { page, press, known: known! };
}

it("imports a corrected list with its options, and keeps the result until the user adds more", async () => {
  const { page, press, known } = await review((it) => `${idOf(1)}, First\ntypo\nnobody\n${it.seller_id}`);
  expect(status()).toMatch(/^1 ready · 2 need attention · 1 already tracked/);
  fill("Seller for line 2", idOf(2));
  await page.user.type(field("Tags for line 2"), "a; b,");
  expect(field("Tags for line 2").value).toBe("a; b,");
  await press("Check corrections");
  await press("Drop rows that need attention");
  await page.user.click(field("Update sellers already tracked"));
  await page.user.click(field("Email"));
  await press("Import 3 sellers");

  expect(page.sent("POST /keepa/competitors/import")[0]!.body).toMatchObject({
    rows: [
      { input: idOf(1), name: "First" },
      { input: idOf(2), tags: ["a", "b"] },
      { input: known.seller_id },
    ],
    update_existing: true,
    prefs: { email: true },
  });
  expect(page.toasts()).toEqual(["Tracking 2 new sellers · 1 already tracked was updated"]);
  await press("Done");
  await press("Add sellers in bulk");
  screen.getByText("2 sellers added, 1 updated, 0 skipped.");
  await press("Add more");
  expect(field("Paste sellers").value).toBe("");
});

it("locks the list during a check, and keeps the names unless a row is split", async () => {
  const { page, press } = await review(() => [1, 2].map((n) => `${idOf(n)}, Shop ${n}`).join("\n"));
  const column = (name: RegExp) => screen.getAllByLabelText<HTMLInputElement>(name).map(({ value }) => value);
  fill("Seller for line 2", idOf(3));
  const answer = page.hold(PREVIEW);
  await press("Check corrections");
  await page.user.type(field("Name for line 1"), "lost");
  await page.user.click(field("Drop line 1"));
  await answer.release();
  expect([column(/^Seller for/), column(/^Name for/)]).toEqual([
    [idOf(1), idOf(3)],
    ["Shop 1", "Shop 2"],
  ]);

  fill("Seller for line 1", "A000000 0000001");
  await press("Check corrections");
  expect(column(/^Seller for/)).toEqual(["A000000", "0000001", idOf(3)]);
});

it("checks more than 500 rows in several requests without losing any, and keeps the file after Back", async () => {
  const ids = Array.from({ length: 510 }, (_, n) => idOf(n));
  const { page, press } = await review(
    () => ids.slice(0, 10).join("\n"),
    new File([ids.slice(10).join("\n")], "more.csv"),
  );
  fireEvent.change(screen.getAllByLabelText(/^Seller for/)[0]!, { target: { value: "typo" } });
  await press("Check corrections");
  expect(status()).toMatch(/^509 ready · 1 need attention .* more sellers$/);

  const answer = page.hold(PREVIEW);
  await press("Check corrections");
  await answer.lose();
  expect(status()).toMatch(/^509 ready/);
  await press("Back");
  screen.getByText(/Selected: more.csv/);
});

it("pressing Enter twice on Review list doesn't import anything", async () => {
  const { page } = await review(() => idOf(1));
  await page.user.keyboard("{Enter}");
  await page.settled();
  expect(page.sent("POST /keepa/competitors/import")).toEqual([]);
});

it("ignores a response if the list has been closed", async () => {
  const { page, press } = await review(() => idOf(1));
  await press("Back");
  const answer = page.hold(PREVIEW);
  await press("Review list");
  await page.user.keyboard("{Escape}");
  await answer.release();
  await press("Add sellers in bulk");
  expect(field("Paste sellers").value).toBe("");
});

it("shows at its field why a preference is refused, even in a collapsed section", async () => {
  const { page, press } = await review(() => idOf(1));
  const limit = screen.getByLabelText("Notifications per day");
  fireEvent.change(limit, { target: { value: "99" } });
  await press("Import 1 seller");
  screen.getByText("Enter a whole number from 0 to 24.");
  expect([document.activeElement, limit.closest("details")?.open]).toEqual([limit, true]);
  expect(page.toasts()).toEqual([]);
});
