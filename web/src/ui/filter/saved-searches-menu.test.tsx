import { QueryClientProvider } from "@tanstack/react-query";
import { act, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { toast } from "sonner";
import { beforeEach, expect, test, vi } from "vitest";
import { endpoints } from "#core/api/endpoints.ts";
import type { SavedSearch } from "#core/api/records/sourcing.ts";
import { createQueryClient } from "#core/session/query-client.ts";
import { SavedSearchesMenu } from "./saved-searches-menu.tsx";

vi.mock("#core/api/endpoints.ts", async (original) => ({
  ...(await original<object>()),
  endpoints: { savedSearches: vi.fn(), createSavedSearch: vi.fn(), deleteSavedSearch: vi.fn() },
}));
const service = vi.mocked(endpoints);
const success = vi.spyOn(toast, "success");

let stored: SavedSearch[];
const onLoad = vi.fn();

beforeEach(() => {
  vi.clearAllMocks();
  stored = [{ id: "1", name: "Weekly picks", kind: "leads", filters: { stage: "new" } }];
  service.savedSearches.mockImplementation(async () => stored);
  service.deleteSavedSearch.mockImplementation(async () => {
    await new Promise((resolve) => setTimeout(resolve, 50));
    stored = [];
  });
  render(
    <QueryClientProvider client={createQueryClient()}>
      <SavedSearchesMenu kind="leads" current={{ stage: "won" }} onLoad={onLoad} />
    </QueryClientProvider>,
  );
});

const openMenu = async () =>
  fireEvent.keyDown(await screen.findByRole("button", { name: "Saved (1)" }), { key: "Enter" });

test("a saved search gives its filters back", async () => {
  await openMenu();
  fireEvent.click(screen.getByRole("menuitem", { name: "Weekly picks" }));
  expect(onLoad).toHaveBeenCalledWith({ stage: "new" }, stored[0]);
});

test.each([
  ["1", "Updated “Weekly picks”"],
  ["2", "Saved “Weekly picks”"],
])("the server, not the name, decides whether a search is new: %s", async (id, message) => {
  service.createSavedSearch.mockImplementation(async (search) => ({ ...search, id }));
  await openMenu();
  fireEvent.click(screen.getByText("Save current search…"));
  const field = screen.getByLabelText("Name this search");
  fireEvent.change(field, { target: { value: " Weekly picks " } });
  fireEvent.submit(field);
  await waitFor(() => expect(success).toHaveBeenCalledWith(message));
  expect(service.createSavedSearch).toHaveBeenCalledWith({
    kind: "leads",
    name: "Weekly picks",
    filters: { stage: "won" },
  });
});

test("deleting the last one, even with two presses, asks for it once and leaves the menu open and empty", async () => {
  await openMenu();
  const button = screen.getByRole("menuitem", { name: "Delete saved search Weekly picks" });
  fireEvent.click(button);
  await act(() => new Promise((resolve) => setTimeout(resolve)));
  fireEvent.click(button);
  expect(await screen.findByText("Nothing saved yet. Set filters, then save.")).toBeTruthy();
  expect(success).toHaveBeenCalledWith("Deleted “Weekly picks”");
  expect(service.deleteSavedSearch.mock.calls).toEqual([["1", "leads"]]);
});
