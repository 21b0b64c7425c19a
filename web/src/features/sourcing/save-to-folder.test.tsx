import { QueryClientProvider } from "@tanstack/react-query";
import { fireEvent, render, screen, waitFor } from "@testing-library/react";
import type { ReactNode } from "react";
import { MemoryRouter, useLocation } from "react-router";
import { toast } from "sonner";
import { beforeEach, expect, test, vi } from "vitest";
import { ApiError } from "#core/api/api-error.ts";
import { endpoints } from "#core/api/endpoints.ts";
import type { SavedFolder, SavedItem, SavedItemInput } from "#core/api/records/sourcing.ts";
import { createQueryClient } from "#core/session/query-client.ts";
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from "#ui/dropdown-menu.tsx";
import { BulkSaveToFolderButton } from "./bulk-save-to-folder.tsx";
import { SaveToFolderButton, SaveToFolderSubmenu } from "./save-to-folder.tsx";

vi.mock("#core/api/endpoints.ts", async (original) => ({
  ...(await original<object>()),
  endpoints: {
    savedItems: vi.fn(),
    workspaces: vi.fn(),
    createWorkspace: vi.fn(),
    saveItem: vi.fn(),
    updateSaved: vi.fn(),
    deleteSaved: vi.fn(),
  },
}));
const service = vi.mocked(endpoints);
const said = (["success", "info", "warning", "error"] as const).map((kind) => vi.spyOn(toast, kind));
const lastSaid = () => said.flatMap(({ mock }) => mock.calls.map(([text]) => text)).at(-1);

const thing = (key: string, source?: string): SavedItemInput => ({
  entity_type: "asin",
  entity_key: key,
  label: `Product ${key}`,
  data: source ? { source } : {},
  shared: false,
});
const entry = (key: string, folder: string | null, mine = true) =>
  ({ ...thing(key), id: `${key} in ${folder}`, workspace_id: folder, mine }) as SavedItem;

let stored: SavedItem[];
beforeEach(() => {
  vi.clearAllMocks();
  stored = [];
  service.savedItems.mockImplementation(async () => stored);
  service.workspaces.mockResolvedValue([
    { id: "f1", name: "Spring" },
    { id: "f2", name: "Autumn" },
  ] as SavedFolder[]);
  service.createWorkspace.mockImplementation(async ({ name }) => ({ id: "f3", name }) as SavedFolder);
  service.saveItem.mockResolvedValue({ created_at: new Date().toISOString() } as SavedItem);
});

const Address = () => <output>{useLocation().pathname + useLocation().search}</output>;

const show = (content: ReactNode) =>
  render(
    <MemoryRouter>
      <QueryClientProvider client={createQueryClient()}>{content}</QueryClientProvider>
      <Address />
    </MemoryRouter>,
  );

async function openMenu(button: string | RegExp) {
  fireEvent.keyDown(await screen.findByRole("button", { name: button }), { key: "Enter" });
  await screen.findByRole("menuitemcheckbox", { name: "Spring" });
}
const choose = (name: string) => fireEvent.click(screen.getByRole("menuitemcheckbox", { name }));

test("many buttons ask once for each plane, and count the person's own entries only", async () => {
  stored = [entry("B1", "f1"), entry("B2", null, false)];
  show(["b1 ", "B2", "B3"].map((key) => <SaveToFolderButton key={key} item={thing(key)} />));
  await screen.findByRole("button", { name: "Saved · Spring" });
  expect(screen.getAllByRole("button", { name: "Save" })).toHaveLength(2);
  expect(service.savedItems.mock.calls).toEqual([[{ entity_type: "asin" }, "amazon"]]);
  expect(service.workspaces).toHaveBeenCalledOnce();
});

test.each<[string[], string, string, string, string]>([
  [[], "Save", "Save to folder", "saves", "Saved to Autumn"],
  [["f1"], "Saved · Spring", "Move to folder", "moves", "Moved to Autumn"],
  [["f1", "f3"], "Saved · 2 folders", "Also save to", "saves", "Saved to Autumn"],
])("in the folders %j, a choice under %j → %j %s", async (folders, button, heading, does, text) => {
  stored = folders.map((folder) => entry("B1", folder));
  show(<SaveToFolderButton item={thing("B1")} />);
  await openMenu(button);
  screen.getByText(heading);
  choose("Autumn");
  await waitFor(() => expect(lastSaid()).toBe(text));
  expect(service.saveItem.mock.calls).toEqual(
    does === "saves" ? [[{ ...thing("B1"), workspace_id: "f2" }]] : [],
  );
  expect(service.updateSaved.mock.calls).toEqual(
    does === "moves" ? [["B1 in f1", { workspace_id: "f2" }, "amazon"]] : [],
  );
});

test("what the server held already is said to be updated, and its folder opens", async () => {
  service.saveItem.mockResolvedValue({ created_at: "2026-01-01T00:00:00" } as SavedItem);
  show(<SaveToFolderButton item={thing("B1", "keepa")} />);
  await openMenu("Save");
  choose("Spring");
  await waitFor(() => expect(lastSaid()).toBe("Already saved in Spring: updated"));
  const { action } = vi.mocked(toast.info).mock.lastCall![1]!;
  (action as unknown as { onClick: () => void }).onClick();
  await screen.findByText("/saved?folder=f1&plane=keepa");
});

test("a menu in a row of a form keeps its clicks, keys and its own form to itself", async () => {
  const reached = vi.fn((event: { preventDefault: () => void }) => event.preventDefault());
  show(
    // biome-ignore lint/a11y/noStaticElementInteractions: stands for a row
    <div
      onClick={reached}
      onContextMenu={reached}
      onKeyDown={(event) => event.key !== "Enter" && reached(event)}
    >
      <form onSubmit={reached}>
        <SaveToFolderButton item={thing("B1")} />
      </form>
    </div>,
  );
  await openMenu("Save");
  fireEvent.contextMenu(screen.getByText("Save to folder"));
  fireEvent.click(screen.getByRole("menuitem", { name: "New folder…" }));
  const field = screen.getByLabelText<HTMLInputElement>("New folder");
  fireEvent.keyDown(field, { key: "a" });
  fireEvent.change(field, { target: { value: "  " } });
  fireEvent.submit(field.form!);
  fireEvent.change(field, { target: { value: " Gifts " } });
  fireEvent.submit(field.form!);
  await waitFor(() => expect(lastSaid()).toBe("Saved to Gifts"));
  expect(service.createWorkspace.mock.calls).toEqual([[{ name: "Gifts", description: null, shared: false }]]);
  expect(reached).not.toHaveBeenCalled();
});

test("a new folder named in a row's menu closes that menu, too", async () => {
  show(
    <DropdownMenu>
      <DropdownMenuTrigger>Actions</DropdownMenuTrigger>
      <DropdownMenuContent>
        <SaveToFolderSubmenu item={thing("B1")} />
      </DropdownMenuContent>
    </DropdownMenu>,
  );
  fireEvent.keyDown(screen.getByRole("button", { name: "Actions" }), { key: "Enter" });
  fireEvent.click(await screen.findByRole("menuitem", { name: "Save to folder" }));
  fireEvent.click(await screen.findByRole("menuitem", { name: "New folder…" }));
  const field = screen.getByLabelText<HTMLInputElement>("New folder");
  fireEvent.change(field, { target: { value: "Gifts" } });
  fireEvent.submit(field.form!);
  await waitFor(() => expect(lastSaid()).toBe("Saved to Gifts"));
  expect(screen.queryByRole("menu")).toBeNull();
});

test.each([
  [0, "Saved 2 products to Spring"],
  [1, "Saved 1 product to Spring; 1 couldn't be saved"],
  [2, "Couldn't save the selected products"],
])("a bulk run with %i failures", async (failures, text) => {
  for (let i = 0; i < failures; i++)
    service.saveItem.mockRejectedValueOnce(new ApiError("server", 500, "Down"));
  const onDone = vi.fn();
  show(<BulkSaveToFolderButton items={[thing("B1"), thing("B2")]} noun="product" onDone={onDone} />);
  expect(service.workspaces).not.toHaveBeenCalled();
  await openMenu("Save to folder");
  screen.getByText("Save 2 products to");
  choose("Spring");
  await waitFor(() => expect(onDone).toHaveBeenCalledOnce());
  expect(lastSaid()).toBe(text);
});
