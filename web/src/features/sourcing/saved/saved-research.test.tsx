/*
 * Checks the links and delete texts of saved items as plain functions, and the rest through the
 * whole page. The page tests open `/saved` with `openPage`, act as a user would, and then look at
 * the screen, the recorded requests or the stored data. `callService` stands for changes made
 * outside the page, and `holdResponse` keeps a response back until `release`, which fixes the
 * order of events in the tests about slow requests.
 */
import { act, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import type { SavedEntityType, SavedFolder, SavedItem } from "#core/api/records/sourcing.ts";
import { openPage } from "#testing/open-page.tsx";
import { folderDeleteText } from "./folder-counts.ts";
import { savedItemLink } from "./saved-item-link.ts";

// Each row is type, key, data and expected link. A search key is split at its leading parts only:
// "research:AUTO:a:b" gives the query "a:b", encoded as `a%3Ab`. Null and empty values are left
// out of the URL, so `category_id: null` and `max: ""` leave no parameter, while `desc: false`
// does. An unknown search prefix gives null, meaning no link.
test.each<[SavedEntityType, string, Record<string, unknown>, string | null]>([
  ["brand", "A & B", { source: "Keepa" }, "/brands/A%20%26%20B?source=keepa"],
  ["lead", "B01", { source: "keepa_research" }, "/keepa?asin=B01"],
  ["asin", "B01", { source: "keepa", view: "research" }, "/research/B01?run=ask"],
  ["asin", "B01", { origin: "scan:7", source: "keepa" }, "/research/B01"],
  ["category", "Toys › Puzzles", {}, "/subcategories?category=Toys&subcategory=Puzzles"],
  ["search", "research:AUTO:a:b", {}, "/research?q=a%3Ab"],
  ["search", "brands:keepa:name:x", { query: "x", category_id: null, mode: "name" }, "/brands?q=x&mode=name"],
  [
    "search",
    'brands:{"q":"x"}',
    { q: "x", sort: "sales", desc: false, filters: { min: "3", max: "" } },
    "/brands?tab=database&q=x&sort=sales&desc=false&min=3",
  ],
  ["search", "other:1", {}, null],
  ["comparison", "B01, B02", {}, "/research/compare?asins=B01%2CB02&run=ask"],
])("a saved %s %s with %j links to %s", (entity_type, entity_key, data, link) => {
  expect(savedItemLink({ entity_type, entity_key, data })).toBe(link);
});

test("the delete dialog says what happens to the folder's items", () => {
  const folder = { name: "Q3", items: 0 };
  expect(folderDeleteText(folder)).toBe('"Q3" is empty. Deleting it removes only the folder.');
  // 3 Amazon and 2 Keepa items make the 5 visible ones, and the teammate's private item is named
  // separately. With `isComplete: true` the text ends without the remark that the number may be
  // higher.
  expect(
    folderDeleteText(folder, { amazon: 3, keepa: 2, visible: 5, othersPrivate: 1, isComplete: true }),
  ).toBe(
    `It holds 5 saved items you can see (3 Amazon research, 2 Keepa research) and 1 private item of teammates you can't see. Deleting "Q3" removes only the folder: all of them move to "No folder" and nothing is deleted.`,
  );
  // A single item switches the wording to "that item moves", and incomplete counts add the closing
  // remark.
  expect(
    folderDeleteText(folder, { amazon: 1, keepa: 0, visible: 1, othersPrivate: 0, isComplete: false }),
  ).toMatch(/that item moves .* may be higher\.\)$/);
});

test("keeps notes while filtering, shows all items if a folder has none of the chosen type, and keeps a deleted folder's items", async () => {
  const page = await openPage("/saved");
  await page.press(/^Searches/);
  await page.press("Add notes");
  await page.user.keyboard(" Try again in May ");
  // The notes are still an unsaved draft here. Going to Brands and back has to bring the draft
  // back, or there would be no "Save notes" button to press.
  await page.press(/^Brands \d/);
  await page.press(/^Searches/);
  await page.press("Save notes");
  // `getByText` throws if nothing matches, so this line is an assertion. The `p` selector accepts
  // the displayed notes but not a textarea that is still open.
  screen.getByText("Try again in May", { selector: "p" });

  // The Searches filter is still on. The folder has no searches, so all 3 of its items are
  // expected instead of an empty list.
  await page.press(/Q4 candidates/);
  expect(screen.getAllByLabelText(/^Folder for/)).toHaveLength(3);
  await page.press("Edit");
  await page.user.type(screen.getByLabelText("Name"), "!{Enter}");
  await page.waitUntilSettled();
  expect(page.getRequests("PATCH /workspaces/*")[0]?.body).toEqual({ name: "Q4 candidates!" });
  await page.press("Delete");
  await page.press("Delete folder");
  // The deleted folder was the selected one, so the selection falls back to all items. The count
  // of 10 shows that the folder's items still exist.
  expect(screen.getByRole("button", { name: "All saved items 10" }).getAttribute("aria-current")).toBe(
    "true",
  );
});

test("warns before notes replace a colleague's newer ones, and starts editing from the notes shown", async () => {
  const page = await openPage("/saved?plane=amazon");
  const getNotesField = () => screen.getByLabelText<HTMLTextAreaElement>("Notes");
  await page.press("Add notes");
  await page.user.keyboard("Mine");
  // The test relies on the first listed item being the one whose notes are open for editing.
  const [{ id }] = await page.callService<[SavedItem]>("GET /saved");
  const fetchNotes = async () =>
    (await page.callService<SavedItem[]>("GET /saved")).find((item) => item.id === id)?.notes;
  // This changes the stored notes behind the page's back, so the page still has the older ones
  // when it saves.
  await page.callService(`PATCH /saved/${id}`, { notes: "Theirs" });
  await page.press("Save notes");
  // The first save must not overwrite: the stored notes stay "Theirs" and the draft stays in the
  // field. Pressing Save again, after the newer notes were shown, replaces them.
  expect([await fetchNotes(), getNotesField().value]).toEqual(["Theirs", "Mine"]);
  screen.getByText("Theirs");
  await page.press("Save notes");
  expect(await fetchNotes()).toBe("Mine");

  // The user's own notes don't cause a warning, even before the list is refetched.
  await page.press("Edit notes");
  await page.user.keyboard(" too");
  const save = page.holdResponse("PATCH /saved/*");
  await page.press("Save notes");
  // Set up before the PATCH is released, so that the refetch after the save is already held. The
  // page then starts the next edit while its list is still out of date.
  const list = page.holdResponse("GET /saved");
  await save.release();
  await page.press("Edit notes");
  await page.user.type(getNotesField(), "!");
  await page.press("Save notes");
  await list.release();
  // Editing started from "Mine too", not from the outdated list, so adding "!" gives "Mine too!".
  // No warning appears, because the newer notes are the user's own.
  expect([await fetchNotes(), screen.queryByText(/changed the notes/)]).toEqual(["Mine too!", null]);

  await page.callService(`PATCH /saved/${id}`, { notes: "Theirs again" });
  await act(() => page.cache.invalidateQueries());
  await page.waitUntilSettled();
  await page.press("Edit notes");
  expect(getNotesField().value).toBe("Theirs again");
});

test.each([
  ["viewer", 0],
  ["analyst", 4],
] as const)("a %s can change %i items", async (role, count) => {
  // The folder select serves as the sign that an item can be changed. `queryAll` returns an empty
  // array where `getAll` would throw, which the viewer's 0 needs.
  await openPage("/saved", { role });
  expect(screen.queryAllByLabelText(/^Folder for/)).toHaveLength(count);
});

test("a folder without listed items says what else it contains", async () => {
  const page = await openPage("/saved", {
    // The folder and its items are created before the first render, so the page's first requests
    // already return them.
    async beforeRender({ callService }) {
      const { id: workspace_id } = await callService<SavedFolder>("POST /workspaces", {
        name: "To write",
        description: "",
        shared: true,
      });
      const brand = { entity_type: "brand", entity_key: "Acme", label: "Acme", data: { source: "Keepa" } };
      await callService("POST /keepa/saved", { ...brand, shared: false, workspace_id });
      const picks = { ...brand, entity_key: "Own", shared: false, workspace_id };
      // Saved privately under another role, so the page's user can't see this item and it is
      // counted only as a teammate's. The Keepa item above is the user's own.
      await callService("POST /saved", picks, { role: "analyst" });
    },
  });
  await page.press(/Q4 candidates/);
  expect(page.main.queryByText(/private item/)).toBeNull();
  await page.press(/To write/);
  page.main.getByText("1 private item of teammates you can't see");
  await page.press("1 saved item under Keepa research");
  page.main.getByRole("link", { name: /Acme/ });
});

test("a slow save of one folder doesn't close the form of the next", async () => {
  const page = await openPage("/saved");
  await page.user.click(screen.getByRole("button", { name: /Q4 candidates/ }));
  await page.user.click(screen.getByRole("button", { name: "Edit" }));
  // The save of the first folder stays pending while its dialog is closed with Escape and a new
  // one is opened. If the late response closed whichever dialog is open, the Name field below
  // would be gone and the lookup would throw.
  const saved = page.holdResponse("PATCH /workspaces/*");
  await page.user.type(screen.getByLabelText("Name"), "!{Enter}");
  await page.user.keyboard("{Escape}");
  await page.user.click(screen.getByRole("button", { name: /New folder/ }));
  await page.user.type(screen.getByLabelText("Name"), "Gifts");
  await saved.release();
  expect(screen.getByLabelText<HTMLInputElement>("Name").value).toBe("Gifts");
});

test("an item's folder select gets its options when the user opens it", async () => {
  const page = await openPage("/saved");
  const [select] = screen.getAllByLabelText<HTMLSelectElement>(/^Folder for/);
  // Before it's opened, the select has a single option. The click has to bring in the others
  // before "Q4 candidates" can be selected.
  expect(select!.options).toHaveLength(1);
  await page.user.click(select!);
  await page.user.selectOptions(select!, "Q4 candidates");
  await page.waitUntilSettled();
  expect(page.getRequests("PATCH /saved/*")).toHaveLength(1);
  expect(select!.selectedOptions[0]?.text).toBe("Q4 candidates");
});
