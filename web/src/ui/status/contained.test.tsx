/*
 * Checks automatic recovery with a simulated service and clock: a panel whose content crashes is
 * drawn again after growing delays, while requests that cost something or were refused aren't
 * repeated.
 */
import { useQuery } from "@tanstack/react-query";
import { screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { endpoints } from "#core/api/endpoints.ts";
import { openPart } from "#testing/open-page.tsx";
import { Panel } from "../page/panel.tsx";

/**
 * The request succeeds, but decoding the lone "%" throws while rendering, so the error boundary
 * has to catch it.
 */
const UNDRAWABLE = { id: "1", name: "%", shared: true, items: 0, created_by: "1" };

function Folders({ costs = false }) {
  const { data } = useQuery({ queryKey: ["folders"], queryFn: endpoints.workspaces, meta: { costs } });
  return data && <output>{data.map(({ name }) => decodeURIComponent(name)).join()}</output>;
}

test("a panel that can't show its data says so, and refetches it automatically", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const page = await openPart(
    <>
      <input aria-label="Note" />
      <Panel title="Folders">
        <Folders />
      </Panel>
    </>,
    {
      // Two bad answers spoil the first load and the retry after 5 seconds. The next retry comes
      // 10 seconds later and succeeds.
      before: ({ control }) =>
        control.fault({ path: "/workspaces", status: 200, body: [UNDRAWABLE], times: 2 }),
    },
  );
  screen.getByText("Couldn't show “Folders”");
  await page.user.type(screen.getByLabelText("Note"), "Spring");
  await page.pass(5000);
  screen.getByText("Couldn't show “Folders”");
  await page.pass(10_000);
  screen.getByRole("status");
  // The input is outside the panel, so its text must survive the retries.
  screen.getByDisplayValue("Spring");

  // After a success, the next failure starts with the shortest delay again.
  await page.pass(60_000);
  page.control.fault({ path: "/workspaces", status: 200, body: [UNDRAWABLE] });
  await page.cache.invalidateQueries();
  await page.pass(1000);
  screen.getByText("Couldn't show “Folders”");
  page.control.clearFaults();
  await page.pass(5000);
  screen.getByRole("status");
});

test.each([
  ["costs something", true, 503],
  ["was refused", false, 403],
])("doesn't automatically repeat a request that %s", async (_, costs, status) => {
  const page = await openPart(<Folders costs={costs} />, {
    before: ({ control }) => control.fault({ path: "/workspaces", status }),
  });
  // Counts what was sent before the wait, so that only later requests fail the test.
  const asked = page.sent("/workspaces").length;
  await page.pass(60_000);
  expect(page.sent("/workspaces")).toHaveLength(asked);
});
