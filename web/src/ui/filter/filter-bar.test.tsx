/*
 * Tests the filter bar through what a user sees and does: which facets are in the bar, how they
 * are edited and cleared, and how the search box reacts to keys. Two small wrappers hold the
 * values in state as a page would, so each change comes back to the bar as new props.
 */
import { fireEvent, render, screen, within } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { useState } from "react";
import { expect, test, vi } from "vitest";
import { findSearchField } from "../keyboard/page-keys.ts";
import type { FacetDef, FacetValues } from "./facets.ts";
import { FilterBar } from "./filter-bar.tsx";

const FACETS: FacetDef[] = ["A", "B", "C", "D", "E"].map((label) => ({
  id: label,
  label,
  kind: "range",
}));
/**
 * E is the fifth facet and only three are always visible, so it is in the bar only because of its
 * value.
 */
const VALUES_WITH_E = { E: { min: "1", max: "" } };

function Bar({ initial = {}, facets = FACETS }: { initial?: FacetValues; facets?: FacetDef[] }) {
  const [values, setValues] = useState(initial);
  return (
    <FilterBar
      facets={facets}
      values={values}
      onFacetsChange={setValues}
      maxVisibleFacets={3}
      onClear={() => setValues({})}
    />
  );
}

function Search({ slash }: { slash?: boolean }) {
  const [value, onChange] = useState("lamp");
  return <FilterBar search={{ value, onChange, placeholder: "Search leads", slash }} />;
}

/**
 * The `hidden` option also finds controls that are hidden from the accessibility tree, so the bar
 * can be read while a popover is open.
 */
const getFilterGroup = () => screen.getByRole("group", { name: "Filters", hidden: true });
/**
 * The buttons that clear a facet contain only an icon, so their label is used. Other buttons are
 * known by their text.
 */
const getControlNames = () =>
  within(getFilterGroup())
    .getAllByRole("button", { hidden: true })
    .map((button) => button.getAttribute("aria-label") ?? button.textContent);

test("shows facets with a value in the bar, and doesn't move a facet while it is being edited", async () => {
  render(<Bar initial={VALUES_WITH_E} />);
  expect(getControlNames()).toEqual(["A", "B", "C", "E: ≥ 1", "Clear E", "More filters", "Clear"]);

  // D is the only facet left in the popover. Once it has a value it also gets a chip, and "More
  // filters" disappears because nothing is left over. The popover must still keep D's field, or
  // the next change would have no input to go to.
  fireEvent.click(screen.getByText("More filters"));
  fireEvent.change(screen.getByLabelText("From"), { target: { value: "2" } });
  expect(getControlNames()).toEqual(["A", "B", "C", "D: ≥ 2", "Clear D", "E: ≥ 1", "Clear E", "Clear"]);
  fireEvent.change(screen.getByLabelText("From"), { target: { value: "25" } });
  fireEvent.keyDown(screen.getByLabelText("From"), { key: "Escape" });
  expect(getControlNames()).toEqual(["A", "B", "C", "D: ≥ 25", "Clear D", "E: ≥ 1", "Clear E", "Clear"]);

  fireEvent.click(screen.getByText("E: ≥ 1"));
  // A blank E would normally leave the bar. It stays because its chip is open, so the second
  // change still finds the field.
  fireEvent.change(screen.getByLabelText("From"), { target: { value: "" } });
  fireEvent.change(screen.getByLabelText("From"), { target: { value: "3" } });
  expect(getControlNames()).toContain("E: ≥ 3");
});

test("a second barcode scan replaces the first one", async () => {
  render(<Search />);
  // Enter selects all the text in the field, so the second code overwrites the first instead of
  // being added to it.
  await userEvent.type(screen.getByRole("searchbox"), "4006381333931{Enter}4002051693954{Enter}");
  expect(screen.getByRole("searchbox")).toHaveProperty("value", "4002051693954");
});

test("Clear removes all values", () => {
  render(<Bar initial={VALUES_WITH_E} />);
  fireEvent.click(screen.getByText("Clear"));
  expect(getControlNames()).toEqual(["A", "B", "C", "More filters"]);
});

test("clicking the chosen option of a single-choice facet clears it", () => {
  const options = [{ value: "fba", label: "FBA", count: 1234 }];
  render(<Bar facets={[{ id: "A", label: "Channel", kind: "single", options }]} />);
  fireEvent.click(screen.getByText("Channel"));
  const option = screen.getByRole("radio", { name: "FBA 1,234" });
  fireEvent.click(option);
  // The popover stays open after a choice, so the same radio button can be clicked again.
  expect(getControlNames()).toContain("Channel: FBA");
  fireEvent.click(option);
  expect(getControlNames()).toEqual(["Channel"]);
});

test('Escape clears the search box and then leaves it, and "/" focuses it unless the page turns that off', async () => {
  const { rerender } = render(<Search />);
  const field = screen.getByRole<HTMLInputElement>("searchbox", { name: "Search leads" });
  expect(findSearchField()).toBe(field);
  expect(screen.queryByRole("group", { name: "Filters" })).toBeNull();

  // Escape must not reach the window, where other shortcuts could react to it. The listener never
  // fires here, so `once` doesn't remove it and the test has to.
  const onWindow = vi.fn();
  window.addEventListener("keydown", onWindow, { once: true });
  field.focus();
  fireEvent.keyDown(field, { key: "Escape" });
  // The first Escape only empties the field and keeps the focus. The second finds it empty and
  // leaves it.
  expect([field.value, document.activeElement]).toEqual(["", field]);
  fireEvent.keyDown(field, { key: "Escape" });
  await new Promise((resolve) => setTimeout(resolve));
  expect(document.activeElement).not.toBe(field);
  expect(onWindow).not.toHaveBeenCalled();
  window.removeEventListener("keydown", onWindow);

  // `fireEvent` returns false if a handler prevented the default action, so true means that the
  // bar left the key alone.
  expect(fireEvent.keyDown(document.body, { key: "/", ctrlKey: true })).toBe(true);
  expect(document.activeElement).not.toBe(field);
  expect(fireEvent.keyDown(document.body, { key: "/" })).toBe(false);
  expect(document.activeElement).toBe(field);

  rerender(<Search slash={false} />);
  field.blur();
  expect(fireEvent.keyDown(document.body, { key: "/" })).toBe(true);
  // With `slash` off, the field also loses the mark by which `findSearchField` finds it.
  expect(findSearchField()).toBeUndefined();
});
