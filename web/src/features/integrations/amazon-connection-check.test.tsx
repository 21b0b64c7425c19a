/*
 * Tests the connection panel through the requests it sends and the text it shows.
 */
import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { openComponent } from "#testing/open-page.tsx";
import { AmazonConnectionCheck } from "./amazon-connection-check.tsx";

const PATH = "/integrations/amazon_spapi/check";

test("checks the connection once, and shows the report without refetching it", async () => {
  const page = await openComponent(<AmazonConnectionCheck />);
  await page.user.dblClick(screen.getByRole("button", { name: "Check connection" }));
  await screen.findByText("Amazon connection works");
  expect(screen.getByText("Last checked just now")).toBeDefined();
  // Two quick clicks must cause one POST. The single GET is the initial load, so the new report
  // comes from the response to the POST.
  expect(page.getRequests(PATH).map(({ method }) => method)).toEqual(["GET", "POST"]);
});

test("a refused check keeps the earlier report", async () => {
  const page = await openComponent(<AmazonConnectionCheck />, { role: "viewer" });
  // The reference for the last assertion: after the refusal, the panel must still have exactly
  // this text.
  const before = screen.getByRole("region", { name: "Amazon connection check" }).textContent;
  await page.user.click(screen.getByRole("button", { name: "Check connection" }));
  await page.waitUntilSettled();
  expect(page.getToasts()).toHaveLength(1);
  expect(screen.getByRole("region", { name: "Amazon connection check" }).textContent).toBe(before);
});
