import { screen } from "@testing-library/react";
import { expect, it } from "vitest";
import { openPart } from "#testing/open-page.tsx";
import { TrackSellerDialog } from "./track-seller-dialog.tsx";

const ID = "A1B2C3D4E5F6G7";
const field = () => screen.getByLabelText<HTMLInputElement>("Seller ID or link");

async function open() {
  const page = await openPart(<TrackSellerDialog />);
  await page.user.click(screen.getByText("Track a seller"));
  await page.settled();
  return page;
}

it("shows which seller a link leads to, and tracks it", async () => {
  const page = await open();
  await page.user.paste(`https://www.amazon.com/sp?ie=UTF8&seller=${ID}`);
  await page.user.tab();
  await screen.findByText(`Seller profile link: seller ${ID} on Amazon.com.`);
  await page.user.dblClick(screen.getByText("Track seller"));
  await page.settled();
  expect([page.sent("POST /keepa/competitors").length, page.toasts(), screen.queryByRole("dialog")]).toEqual([
    1,
    [`Tracking ${ID}`],
    null,
  ]);
});

it.each([ID, "nonsense"])("drops the result for %s once the text has changed", async (text) => {
  const page = await open();
  const answer = page.hold("POST /competitors/parse");
  await page.user.paste(text);
  await page.user.tab();
  await page.user.type(field(), "8");
  await answer.release();
  screen.getByText(/^Supported: seller IDs/);
});

it("names a seller that someone else has just added", async () => {
  const page = await open();
  await page.ask("POST /keepa/competitors", { input: ID, display_name: "Rival" });
  await page.user.paste(ID);
  await page.user.keyboard("{Enter}");
  await page.settled();
  expect(screen.getByRole("alert").textContent).toMatch(`You already track Rival (${ID}). Open it`);

  await page.user.click(screen.getByText("Cancel"));
  await page.user.click(screen.getByText("Track a seller"));
  expect(field().value).toBe(ID);
});

it("keeps a seller that was typed while the previous one was being added", async () => {
  const page = await open();
  const added = page.hold("POST /keepa/competitors");
  await page.user.paste(ID);
  await page.user.keyboard("{Enter}");
  await page.user.click(screen.getByText("Cancel"));
  await page.user.click(screen.getByText("Track a seller"));
  await page.user.type(field(), "8");
  await added.release();
  expect(field().value).toBe(`${ID}8`);
});
