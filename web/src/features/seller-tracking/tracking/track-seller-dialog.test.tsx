/*
 * Runs the tracking dialog against a simulated service and covers what depends on timing: double
 * clicks, late responses and sellers added elsewhere. Held responses let a test change the field
 * while a request is still running.
 */
import { screen } from "@testing-library/react";
import { expect, it } from "vitest";
import { openComponent } from "#testing/open-page.tsx";
import { TrackSellerDialog } from "./track-seller-dialog.tsx";

const SELLER_ID = "A1B2C3D4E5F6G7";
const getSellerField = () => screen.getByLabelText<HTMLInputElement>("Seller ID or link");

/**
 * Opens the dialog and waits until it has settled. The tests paste without clicking first, so they
 * rely on the seller field having the focus.
 */
async function openDialog() {
  const page = await openComponent(<TrackSellerDialog />);
  await page.user.click(screen.getByText("Track a seller"));
  await page.waitUntilSettled();
  return page;
}

it("shows which seller a link leads to, and tracks it", async () => {
  const page = await openDialog();
  await page.user.paste(`https://www.amazon.com/sp?ie=UTF8&seller=${SELLER_ID}`);
  // Leaving the field is what starts the parsing.
  await page.user.tab();
  await screen.findByText(`Seller profile link: seller ${SELLER_ID} on Amazon.com.`);
  // The second click must not send another request, hence the single POST expected below.
  await page.user.dblClick(screen.getByText("Track seller"));
  await page.waitUntilSettled();
  expect([
    page.getRequests("POST /keepa/competitors").length,
    page.getToasts(),
    screen.queryByRole("dialog"),
  ]).toEqual([1, [`Tracking ${SELLER_ID}`], null]);
});

// One text would give a result and the other an error; neither may appear for text that has
// changed.
it.each([SELLER_ID, "nonsense"])("drops the result for %s once the text has changed", async (text) => {
  const page = await openDialog();
  const heldResponse = page.holdResponse("POST /competitors/parse");
  await page.user.paste(text);
  await page.user.tab();
  // The request is still held at this point, so its response arrives for an outdated text.
  await page.user.type(getSellerField(), "8");
  await heldResponse.release();
  screen.getByText(/^Supported: seller IDs/);
});

it("names a seller that someone else has just added", async () => {
  const page = await openDialog();
  // Adds the seller directly through the service, as another tab or person would.
  await page.callService("POST /keepa/competitors", { input: SELLER_ID, display_name: "Rival" });
  await page.user.paste(SELLER_ID);
  // Enter submits without leaving the field, so the text hasn't been parsed when the service
  // rejects it.
  await page.user.keyboard("{Enter}");
  await page.waitUntilSettled();
  expect(screen.getByRole("alert").textContent).toMatch(`You already track Rival (${SELLER_ID}). Open it`);

  await page.user.click(screen.getByText("Cancel"));
  await page.user.click(screen.getByText("Track a seller"));
  // Cancel only hides the dialog; the text must still be there.
  expect(getSellerField().value).toBe(SELLER_ID);
});

// The first request succeeds after the text has changed, so its success must not close or clear
// the form.
it("keeps a seller that was typed while the previous one was being added", async () => {
  const page = await openDialog();
  const heldResponse = page.holdResponse("POST /keepa/competitors");
  await page.user.paste(SELLER_ID);
  await page.user.keyboard("{Enter}");
  await page.user.click(screen.getByText("Cancel"));
  await page.user.click(screen.getByText("Track a seller"));
  await page.user.type(getSellerField(), "8");
  await heldResponse.release();
  expect(getSellerField().value).toBe(`${SELLER_ID}8`);
});
