/*
 * Tests the redirects from old URLs to current ones, first with the real table in a small memory
 * router, then in the whole application. The cases cover dropped and kept queries, valid and
 * invalid ids, and an old URL that is opened again before its redirect has rendered.
 */
import { act, render } from "@testing-library/react";
import { createMemoryRouter, RouterProvider } from "react-router";
import { expect, test } from "vitest";
import { openPage } from "#testing/open-page.tsx";
import { LEGACY_REDIRECTS, LegacyRedirect } from "./legacy-redirects.tsx";

/**
 * Mixes upper and lower case, because ids match regardless of case and must reach the new URL
 * unchanged.
 */
const UUID = "0B5C9f6e-1111-4222-8333-abcdefabcdef";

test.each([
  ["/deals?stage=new", "/leads"],
  ["/deals/12/offers", "/leads"],
  ["/sign-in?next=%2Fleads", "/login"],
  [`/storefronts/${UUID}`, `/competitors/${UUID}`],
  ["/storefronts/12345", "/competitors?tab=sellers"],
  [`/storefronts/${UUID}/products`, "/competitors?tab=sellers"],
  [
    "/storefronts?tab=analyze&seller=Harbor%20%26%20Lane",
    "/competitors?tab=analyze&seller=Harbor%20%26%20Lane",
  ],
  [`/storefronts/${UUID}?tab=analyze&seller=`, "/competitors?tab=analyze"],
])("redirects %s to %s, without an extra entry in the history", async (from, to) => {
  // The router starts at the last entry, the old URL, with "/" behind it.
  const router = createMemoryRouter(
    [
      ...LEGACY_REDIRECTS.map(([path, target]) => ({ path, element: <LegacyRedirect to={target} /> })),
      { path: "*", element: null },
    ],
    { initialEntries: ["/", from] },
  );
  render(<RouterProvider router={router} />);
  await expect.poll(() => router.state.location.pathname + router.state.location.search).toBe(to);
  // Going back reaches "/" only if the redirect replaced the old entry. A pushed entry would lead
  // back to the old URL.
  await router.navigate(-1);
  expect(router.state.location.pathname).toBe("/");
});

test("an old URL still redirects if it is opened twice", async () => {
  const routes = [{ path: "/deals", element: <LegacyRedirect to="/leads" /> }, { path: "*" }];
  const router = createMemoryRouter(routes, { initialEntries: ["/"] });
  render(<RouterProvider router={router} />);
  // Opens the old URL again right after the redirect, before React has rendered it.
  const stop = router.subscribe(({ location }) => {
    if (location.pathname !== "/leads") return;
    // Unsubscribes before navigating, or each later arrival at /leads would open the old URL
    // again.
    stop();
    router.navigate("/deals", { replace: true });
  });
  await act(() => router.navigate("/deals"));
  await expect.poll(() => router.state.location.pathname).toBe("/leads");
});

test("the application redirects old URLs, and shows a message for unknown ones", async () => {
  const page = await openPage("/quarantine");
  expect(page.getAddress()).toBe("/saved");
  await page.go("/no/such/page");
  page.main.getByRole("heading", { name: /Nothing here/ });
});
