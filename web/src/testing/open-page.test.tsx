/*
 * Tests the test helpers themselves: they must give a loaded page, a fresh state, recorded
 * requests and readable downloads. The first test runs once for each layout, and its second run
 * checks that nothing is left from the first.
 */
import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { apiClient } from "#core/api/client.ts";
import { endpoints } from "#core/api/endpoints.ts";
import { downloadBlob } from "#core/api/files.ts";
import { compareBasket } from "#frame/compare/compare-basket.ts";
import { openComponent, openPage } from "./open-page.tsx";

test.each(["sleek", "aura"] as const)(
  "in %s, opens a page with its data and without leftovers from earlier tests",
  async (layout) => {
    const page = await openPage("/research?q=lamp", {
      layout,
      beforeRender: ({ callService }) => callService("POST /products/search", { q: "lamp", id_type: "AUTO" }),
    });
    page.main.getByText(/results? for “lamp”/);
    expect(document.documentElement.dataset.ui === "aura").toBe(layout === "aura");
    expect(screen.queryByRole("region", { name: /compare/i })).toBeNull();
    // The search in `beforeRender` was a POST, so this also shows that calls made through
    // `callService` there aren't listed as the page's requests.
    expect(page.getRequests().filter(({ method }) => method !== "GET")).toEqual([]);
    // Leaves a product in the basket. The "aura" run comes second and would show the compare
    // region if the basket weren't reset.
    compareBasket.add("B0SB000001");

    await page.go("/calculator");
    page.main.getByRole("heading", { level: 1, name: /calculator/i });
    await page.go(-1);
    expect(page.getAddress()).toBe("/research?q=lamp");
  },
);

test("jobs finish without waiting, and downloaded files can be read", async () => {
  const page = await openComponent(null);
  await apiClient.post("/integrations/amazon_spapi/check");
  // More than one request shows that the client polled the job, although the test never advances
  // the clock.
  expect(page.getRequests("/jobs/*").length).toBeGreaterThan(1);

  downloadBlob(new Blob(["a,b"]), "leads.csv");
  expect([page.files[0]?.name, await page.files[0]?.text()]).toEqual(["leads.csv", "a,b"]);
});

test("if a response is lost, the service has still done the work", async () => {
  const page = await openComponent(null);
  const held = page.holdResponse("POST /workspaces");
  // The `catch` is attached before the response is lost, so the rejection is handled and arrives
  // as a string.
  const failure = endpoints.createWorkspace({ name: "Gifts", description: null, shared: true }).catch(String);
  await held.lose();
  expect(await failure).toMatch(/Can't reach/);
  expect(await page.callService("/workspaces", undefined, { role: "viewer" })).toContainEqual(
    expect.objectContaining({ name: "Gifts" }),
  );
});
