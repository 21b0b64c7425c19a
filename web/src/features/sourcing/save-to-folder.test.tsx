/*
 * Tests the controls for saving to a folder by rendering them against a test service.
 * `renderWithFolders` prepares folders and saved items, `openMenu` and then `choose` operate the
 * menu, and `getFoldersWith` reads back what was stored. The tests compare button texts, toasts,
 * requests and stored items, not the components' internals.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import type { ReactNode } from "react";
import { expect, test, vi } from "vitest";
import type { SavedFolder, SavedItem, SavedItemInput } from "#core/api/records/sourcing.ts";
import { type OpenPage, openComponent, openPage } from "#testing/open-page.tsx";
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from "#ui/overlay/dropdown-menu.tsx";
import { BulkSaveToFolderButton } from "./bulk-save-to-folder.tsx";
import { SaveToFolderButton, SaveToFolderSubmenu } from "./save-to-folder.tsx";

/**
 * Items are unshared unless a test overrides that, which is why saving one to a shared folder
 * brings up the note about teammates.
 */
const createItem = (key: string, source?: string): SavedItemInput => ({
  entity_type: "asin",
  entity_key: key,
  label: `Product ${key}`,
  data: source ? { source } : {},
  shared: false,
});

/** Renders the component in a workspace with three folders, and saves "B1" in those that are named in `savedIn`. */
const renderWithFolders = (part: ReactNode, savedIn: string[] = []) =>
  openComponent(part, {
    async beforeRender({ callService }) {
      for (const name of ["Spring", "Autumn", "Winter"]) {
        const { id } = await callService<SavedFolder>("POST /workspaces", {
          name,
          description: null,
          shared: true,
        });
        // Saves a separate copy per folder, so naming two folders gives "B1" two saved items.
        if (savedIn.includes(name))
          await callService("POST /saved", { ...createItem("B1"), workspace_id: id });
      }
      // A shared "B2" saved under another role. The button for "B2" must still say "Save", because
      // this item isn't the user's own.
      await callService("POST /saved", { ...createItem("B2"), shared: true }, { role: "analyst" });
    },
  });

/**
 * Waits for "Spring" because the folders load asynchronously. A test that uses this helper
 * therefore needs a folder with that name.
 */
async function openMenu(button: string) {
  fireEvent.keyDown(screen.getByRole("button", { name: button }), { key: "Enter" });
  await screen.findByRole("menuitemcheckbox", { name: "Spring" });
}

/**
 * Looks the folder up without waiting, so the menu must already be open and its folders loaded.
 */
async function choose(page: OpenPage, name: string) {
  fireEvent.click(screen.getByRole("menuitemcheckbox", { name }));
  await page.waitUntilSettled();
}

/**
 * Returns names in the order in which the service lists the folders, not in the order of saving.
 * Copies without a folder match no id and are left out.
 */
async function getFoldersWith(page: OpenPage, key: string) {
  const items = (await page.callService<SavedItem[]>("/saved")).filter((it) => it.entity_key === key);
  const folders = await page.callService<SavedFolder[]>("/workspaces");
  return folders.filter(({ id }) => items.some((it) => it.workspace_id === id)).map(({ name }) => name);
}

test("many buttons share one request per plane, and only count the user's own items", async () => {
  // "b1 " differs from the saved "B1" in case and has a trailing space, but must still match it.
  // That leaves "B2" and "B3" as the two buttons that say "Save".
  const buttons = ["b1 ", "B2", "B3"].map((key) => <SaveToFolderButton key={key} item={createItem(key)} />);
  const page = await renderWithFolders(buttons, ["Spring"]);
  screen.getByRole("button", { name: "Saved · Spring" });
  expect(screen.getAllByRole("button", { name: "Save" })).toHaveLength(2);
  expect(page.getRequests("*/saved")).toMatchObject([{ path: "/saved", query: { entity_type: "asin" } }]);
  expect(page.getRequests("/workspaces")).toHaveLength(1);
});

// Each row lists the folders before, the button text, the menu heading, the folders after and the
// toast. A single copy is moved, so "Spring" is gone afterwards. With two copies it's unclear
// which to move, so a third one is added.
test.each<[string[], string, string, string[], string]>([
  [[], "Save", "Save to folder", ["Autumn"], "Saved to Autumn"],
  [["Spring"], "Saved · Spring", "Move to folder", ["Autumn"], "Moved to Autumn"],
  [
    ["Spring", "Winter"],
    "Saved · 2 folders",
    "Also save to",
    ["Spring", "Autumn", "Winter"],
    "Saved to Autumn",
  ],
])(
  "saved in %j, choosing a folder under %j → %j leaves it in %j",
  async (before, button, heading, after, text) => {
    const page = await renderWithFolders(<SaveToFolderButton item={createItem("B1")} />, before);
    await openMenu(button);
    screen.getByText(heading);
    await choose(page, "Autumn");
    expect(page.getToasts()).toEqual([text]);
    screen.getByText(/^Teammates only see an item/);
    expect(await getFoldersWith(page, "B1")).toEqual(after);
  },
);

test("moving a shared item to a shared folder doesn't mention sharing", async () => {
  const page = await openComponent(<SaveToFolderButton item={createItem("B1")} />, {
    async beforeRender({ callService }) {
      await callService("POST /workspaces", { name: "Spring", description: null, shared: true });
      await callService("POST /saved", { ...createItem("B1"), shared: true });
    },
  });
  // An item saved without a folder still counts as saved, so choosing a folder moves it instead of
  // adding a copy.
  await openMenu("Saved · No folder");
  await choose(page, "Spring");
  expect(page.getToasts()).toEqual(["Moved to Spring"]);
  expect(screen.queryByText(/^Teammates only see/)).toBeNull();
});

test("says that an item was already saved, and opens its folder", async () => {
  const item = createItem("B1", "keepa");
  const page = await renderWithFolders(<SaveToFolderButton item={item} />);
  const spring = (await page.callService<SavedFolder[]>("/workspaces")).find(
    ({ name }) => name === "Spring",
  )!;
  // Sets the clock back by one hour (3,600,000 ms) before the first save, because the button tells
  // a repeated save from a new one by its `created_at`.
  page.control.advance(-3_600_000);
  // Goes straight to the service, so the page's loaded list doesn't contain the item and the
  // button still says "Save".
  await page.callService("POST /keepa/saved", { ...item, workspace_id: spring.id });
  await openMenu("Save");
  await choose(page, "Spring");
  expect(page.getToasts()).toEqual(["Already saved in Spring: updated"]);
  fireEvent.click(screen.getByRole("button", { name: /^Open/ }));
  await page.waitUntilSettled();
  expect(page.getAddress()).toBe(`/saved?folder=${spring.id}&plane=keepa`);
});

test("a menu's clicks, keys and form don't reach the row and form around it", async () => {
  const reached = vi.fn((event: { preventDefault: () => void }) => event.preventDefault());
  const page = await renderWithFolders(
    // biome-ignore lint/a11y/noStaticElementInteractions: represents a row
    <div
      onClick={reached}
      onContextMenu={reached}
      onKeyDown={(event) => event.key !== "Enter" && reached(event)}
    >
      <form onSubmit={reached}>
        <SaveToFolderButton item={createItem("B1")} />
      </form>
    </div>,
  );
  // The Enter key that opens the menu comes from the button and does bubble to the row, which is
  // why the row's handler skips that key.
  await openMenu("Save");
  fireEvent.contextMenu(screen.getByText("Save to folder"));
  fireEvent.click(screen.getByRole("menuitem", { name: "New folder…" }));
  const field = screen.getByLabelText<HTMLInputElement>("New folder");
  fireEvent.keyDown(field, { key: "a" });
  // A name of only spaces is trimmed to nothing, so this first submit must not create a folder.
  // The single expected `POST /workspaces` below proves it.
  fireEvent.change(field, { target: { value: "  " } });
  fireEvent.submit(field.form!);
  fireEvent.change(field, { target: { value: " Gifts " } });
  fireEvent.submit(field.form!);
  await page.waitUntilSettled();
  expect(page.getToasts()).toEqual(["Saved to Gifts"]);
  expect(page.getRequests("POST /workspaces")).toMatchObject([
    { body: { name: "Gifts", description: null, shared: false } },
  ]);
  expect(reached).not.toHaveBeenCalled();
});

test("creating a folder from a row's menu closes that menu too", async () => {
  const page = await renderWithFolders(
    <DropdownMenu>
      <DropdownMenuTrigger>Actions</DropdownMenuTrigger>
      <DropdownMenuContent>
        <SaveToFolderSubmenu item={createItem("B1")} />
      </DropdownMenuContent>
    </DropdownMenu>,
  );
  fireEvent.keyDown(screen.getByRole("button", { name: "Actions" }), { key: "Enter" });
  fireEvent.click(await screen.findByRole("menuitem", { name: "Save to folder" }));
  fireEvent.click(await screen.findByRole("menuitem", { name: "New folder…" }));
  const field = screen.getByLabelText<HTMLInputElement>("New folder");
  fireEvent.change(field, { target: { value: "Gifts" } });
  // Submitting clicks a hidden menu item, and selecting that item is what closes the submenu and
  // the menu around it.
  fireEvent.submit(field.form!);
  await page.waitUntilSettled();
  expect(page.getToasts()).toEqual(["Saved to Gifts"]);
  expect(screen.queryByRole("menu")).toBeNull();
});

// The number is how many `POST /saved` requests fail. With two items, 0 saves both, 1 saves one
// and 2 saves none.
test.each([
  [0, "Saved 2 products to Spring"],
  [1, "Saved 1 product to Spring; 1 couldn't be saved"],
  [2, "Couldn't save the selected products"],
])("reports a bulk save with %i failures", async (times, text) => {
  const onDone = vi.fn();
  const page = await renderWithFolders(
    <BulkSaveToFolderButton items={[createItem("B1"), createItem("B2")]} noun="product" onDone={onDone} />,
  );
  // Must come after rendering, because `renderWithFolders` posts to the same path itself and would
  // run into the faults.
  if (times) page.control.fault({ method: "POST", path: "/saved", status: 500, times });
  // The bulk button doesn't load the folders until its menu opens.
  expect(page.getRequests("/workspaces")).toEqual([]);
  await openMenu("Save to folder");
  screen.getByText("Save 2 products to");
  await choose(page, "Spring");
  // Called once in each case, even when both saves fail.
  expect(onDone).toHaveBeenCalledOnce();
  expect(page.getToasts()).toEqual([text]);
});

test("keeps the name of a new folder after a failed refetch and a failed save", async () => {
  const page = await openPage("/settings/about");
  await page.go(`/sellers/${page.control.service.world.sellers[1]!.id}`);
  async function askForFolder() {
    await page.user.click(page.main.getAllByRole("button", { name: "Save" })[0]!);
    await page.user.click(screen.getByText("New folder…"));
  }
  await askForFolder();
  await page.user.keyboard("Autumn");
  // Set only after the name is typed. From here on both the refetch and the creation of the folder
  // fail.
  page.control.fault({ path: "/*", status: 503 });
  // Refetches while the form is open. The typed name must survive this, as the next click submits
  // it.
  await act(() => page.cache.invalidateQueries());
  await page.waitUntilSettled();
  await page.user.click(screen.getByText("Create and save"));
  await page.waitUntilSettled();
  // The failed creation left the name in the store, and the newly opened form starts with it.
  await askForFolder();
  expect(screen.getByLabelText<HTMLInputElement>("New folder").value).toBe("Autumn");
});
