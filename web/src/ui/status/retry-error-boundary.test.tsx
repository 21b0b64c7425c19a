/*
 * Tests how a panel recovers after its content crashes while rendering, and which failed requests
 * are not repeated. `Folders` loads a list with a query, and the tests inject faults into its
 * endpoint, then advance the time to see what the panel shows or how many requests were sent.
 */
import { useQuery } from "@tanstack/react-query";
import { screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { endpoints } from "#core/api/endpoints.ts";
import { openComponent } from "#testing/open-page.tsx";
import { Panel } from "../page/panel.tsx";

/**
 * A lone "%" makes `decodeURIComponent` throw, so the request succeeds but rendering crashes.
 */
const BROKEN_FOLDER = { id: "1", name: "%", shared: true, items: 0, created_by: "1" };

function Folders({ costs = false }) {
  const { data } = useQuery({
    queryKey: ["folders"],
    queryFn: endpoints.workspaces,
    meta: { hasCost: costs },
  });
  return data && <output>{data.map(({ name }) => decodeURIComponent(name)).join()}</output>;
}

test("a panel that can't show its data says so, and refetches it automatically", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const page = await openComponent(
    <>
      <input aria-label="Note" />
      <Panel title="Folders">
        <Folders />
      </Panel>
    </>,
    {
      // The first load and the retry after 5 seconds use up both faults, so the retry 10 seconds
      // later gets good data.
      beforeRender: ({ control }) =>
        control.fault({ path: "/workspaces", status: 200, body: [BROKEN_FOLDER], times: 2 }),
    },
  );
  screen.getByText("Couldn't show “Folders”");
  await page.user.type(screen.getByLabelText("Note"), "Spring");
  await page.advanceTime(5000);
  screen.getByText("Couldn't show “Folders”");
  await page.advanceTime(10_000);
  // An `output` element has the role `status`, so this finds the rendered folders.
  screen.getByRole("status");
  screen.getByDisplayValue("Spring");

  // After a success, the next failure starts with the shortest delay again.
  await page.advanceTime(60_000);
  page.control.fault({ path: "/workspaces", status: 200, body: [BROKEN_FOLDER] });
  await page.cache.invalidateQueries();
  await page.advanceTime(1000);
  screen.getByText("Couldn't show “Folders”");
  page.control.clearFaults();
  // With the second above, this covers a delay of 5 seconds, but not the 20 seconds that the
  // schedule had reached.
  await page.advanceTime(5000);
  screen.getByRole("status");
});

// The second case has no cost, so there the status alone must prevent the repeat.
test.each([
  ["costs something", true, 503],
  ["was refused", false, 403],
])("doesn't automatically repeat a request that %s", async (_, costs, status) => {
  const page = await openComponent(<Folders costs={costs} />, {
    beforeRender: ({ control }) => control.fault({ path: "/workspaces", status }),
  });
  const requestCount = page.getRequests("/workspaces").length;
  await page.advanceTime(60_000);
  expect(page.getRequests("/workspaces")).toHaveLength(requestCount);
});
