/*
 * Tests the command palette and the frame's keyboard shortcuts together, by sending key events to
 * a rendered frame. Most palette tests go through search, which opens the palette with Ctrl+K and
 * types a query, and then check the entries, the address or the focus. The later tests cover the
 * key sequences that start with "g", and the "/" key.
 */
import { act, fireEvent, renderHook, screen, waitFor, within } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openPage } from "#testing/open-page.tsx";
import { PAGE_SEARCH_MARK } from "#ui/keyboard/page-keys.ts";
import { useUnsavedChanges } from "#ui/layout/unsaved-changes.ts";
import { renderFramePart } from "../frame-test-kit.tsx";
// Load the dialog here, so that no test has to wait for it.
import "./palette-dialog.tsx";

beforeEach(() => localStorage.clear());
// Runs after a failing test too, so fake timers can't stall the later tests that wait for
// something to appear.
afterEach(() => void vi.useRealTimers());

/**
 * Sends the key to the focused element, as a browser would. The result is false if a handler
 * called preventDefault, which tells the "/" test whether the frame took the key.
 */
const press = (key: string, init?: KeyboardEventInit) =>
  fireEvent.keyDown(document.activeElement ?? document.body, { key, ...init });
const findField = () => screen.findByPlaceholderText<HTMLInputElement>(/^Jump to a page/);

/** Renders a page, opens the palette and enters a query. */
async function search(query: string) {
  const rendered = renderFramePart(<main id="main" tabIndex={-1} />);
  press("k", { ctrlKey: true });
  fireEvent.change(await findField(), { target: { value: query } });
  return rendered;
}

/**
 * Gives one array per group, with the heading first and the entries after it. The heading is found
 * through aria-labelledby, so this also checks that the group is labelled.
 */
const listEntries = () =>
  screen.queryAllByRole("group").map((group) => [
    document.getElementById(group.getAttribute("aria-labelledby")!)!.textContent,
    ...within(group)
      .getAllByRole("option")
      .map((row) => row.textContent),
  ]);

// An ASIN is offered in capitals, while the search entry keeps the query as typed. "123456789X"
// has ten characters too, but gets just the search entry.
test.each([
  ["b0abc12345", [["Products", "Open ASIN B0ABC12345", "Search products for “b0abc12345”"]]],
  ["123456789X", [["Products", "Search products for “123456789X”"]]],
  ["zz", []],
  [
    "how do I restock",
    [
      ["Products", "Search products for “how do I restock”"],
      ["Assistant", "Ask the assistant “how do I restock”"],
    ],
  ],
  ["midnight", [["Commands", "Color scheme: Midnight"]]],
])("shows the right results for %s", async (query, expected) => {
  await search(query);
  // "midnight" may also match in other groups, so that case compares just the commands.
  expect(listEntries().filter(([heading]) => query !== "midnight" || heading === "Commands")).toEqual(
    expected,
  );
  expect(screen.queryByText(/^No matching page/) !== null).toBe(expected.length === 0);
});

test("without a query, it lists recent pages, every group and the commands", async () => {
  // /gone isn't a page, so two saved paths give "Recent 1" below.
  localStorage.setItem("zq-recent-pages", '["/leads", "/gone"]');
  await search("");
  expect(listEntries().map(([heading, ...rows]) => `${heading} ${rows.length}`)).toEqual([
    ...["Recent 1", "Home 1", "Research 8", "Inventory & Fulfillment 4", "Monitoring & Pricing 5"],
    ...["Business & Reports 2", "Inbox & saved 3", "Account 2", "Commands 6"],
  ]);
});

test("opening a page focuses it, and a product search gets the query exactly as typed", async () => {
  const { router } = await search("lead");
  press("Enter");
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole("main")));
  expect(router.state.location.pathname).toBe("/leads");

  press("k", { ctrlKey: true });
  // An unescaped & would start another parameter and # would start the fragment, so they must
  // arrive as %26 and %23.
  fireEvent.change(await findField(), { target: { value: "zz&top #1" } });
  press("Enter");
  await waitFor(() => expect(router.state.location.search).toBe("?q=zz%26top%20%231"));
});

test("runs a command after the focus is back where it was", async () => {
  renderFramePart(<button type="button">Opener</button>);
  const opener = screen.getByRole("button");
  opener.focus();
  const focused: (Element | null)[] = [];
  // The command shows itself as a "?" key press, so the focus at that moment tells whether the
  // palette had already given it back.
  const onKey = ({ key }: KeyboardEvent) => key === "?" && focused.push(document.activeElement);
  window.addEventListener("keydown", onKey);
  press("k", { metaKey: true });
  fireEvent.change(await findField(), { target: { value: "keyboard" } });
  press("Enter");
  await waitFor(() => expect(focused).toEqual([opener]));
  window.removeEventListener("keydown", onKey);
});

test("closes before it asks about work that switching the layout would lose", async () => {
  // Registers unsaved work from a separate React tree, so the frame must learn of it without a
  // shared parent.
  renderHook(() => useUnsavedChanges(true, "Alert rule"));
  await search("aura");
  press("Enter");
  expect((await screen.findByRole("dialog", { name: "Switch to Aura?" })).textContent).toContain(
    "Alert rule",
  );
  expect(screen.queryByRole("dialog", { name: "Search" })).toBeNull();
});

test("Mod+K keeps the query for next time, and Escape clears it", async () => {
  await search("stock");
  // Shift and the capital K make no difference: the combination still closes the palette.
  press("K", { ctrlKey: true, shiftKey: true });
  expect(screen.queryByRole("dialog")).toBeNull();
  press("k", { ctrlKey: true });
  expect((await findField()).value).toBe("stock");
  press("Escape");
  press("k", { ctrlKey: true });
  expect((await findField()).value).toBe("");
});

// A number is a pause in milliseconds, and "/" as the result means that the page didn't change.
// The second key still counts after 1100 ms but not after 1300 ms. Another key in between, even
// Shift or a second "g", ends the sequence, and a capital G doesn't start one.
test.each([
  ["g r", "/research"],
  ["g k", "/assistant"],
  ["g Shift r", "/"],
  ["g g r", "/"],
  ["g x r", "/"],
  ["g 1300 r", "/"],
  ["g 1100 r", "/research"],
  ["G r", "/"],
])("the keys %s lead to %s", (keys, path) => {
  vi.useFakeTimers();
  const { router } = renderFramePart(<p>Page</p>);
  // Number("g") is NaN and therefore falsy, so letters are pressed and numbers move the fake
  // clock.
  for (const key of keys.split(" "))
    if (Number(key)) vi.advanceTimersByTime(Number(key));
    else act(() => void press(key, { shiftKey: key === "G" }));
  expect(router.state.location.pathname).toBe(path);
});

// These pages are opened by address, to check that their own main field is the one that gets the
// focus.
test.each(["/sellers", "/brands", "/market", "/subcategories", "/keepa?tab=best"])(
  '"/" focuses the main field of %s',
  async (address) => {
    const page = await openPage(address);
    await page.user.keyboard("/");
    expect(document.activeElement?.matches("#main input")).toBe(true);
  },
);

test('"/" focuses the search field of the page, or opens the palette if there is none, but does nothing in a popover', async () => {
  const { unmount } = renderFramePart(<input {...PAGE_SEARCH_MARK} />);
  // false means that the frame took the key, so no "/" is typed into the field it has just
  // focused.
  expect(press("/")).toBe(false);
  expect(document.activeElement).toBe(screen.getByRole("textbox"));
  // With the focus in the field, "/" is ordinary text, and so are "g" and "r" below, which would
  // otherwise open a page.
  expect(press("/")).toBe(true);
  press("g");
  expect(press("r")).toBe(true);
  // Without this, the first field would still be in the document and could take the focus in the
  // next part.
  unmount();

  const popover = renderFramePart(
    <>
      <input {...PAGE_SEARCH_MARK} />
      <div role="dialog" />
    </>,
  );
  press("/");
  // The page has a search field, but the open dialog element keeps "/" from moving the focus
  // there.
  expect(document.activeElement).toBe(document.body);
  popover.unmount();

  renderFramePart(<p>Page</p>);
  press("/");
  expect(await findField()).toBeTruthy();
});
