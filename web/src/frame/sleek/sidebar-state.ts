/*
 * Keeps the collapsed flag and the labels of the closed groups in local storage, and hands each to
 * components as a pair of value and setter.
 */
import { filterStrings } from "#core/api/api-error.ts";
import { createStoredValue, useStoredValue } from "../stored-value.ts";

const storedCollapsed = createStoredValue("zq-sleek-panel-collapsed", (text) => text === "true", false);

const closedGroups = createStoredValue<string[]>(
  "zq-sleek-nav-closed",
  (text) => filterStrings(JSON.parse(text)),
  [],
);

const setCollapsed = (value: boolean) => storedCollapsed.write(value, String(value));

/** Whether the sidebar is collapsed in wide windows. */
export const useSleekPanelCollapsed = () => [useStoredValue(storedCollapsed), setCollapsed] as const;

function setGroupOpen(label: string, isOpen: boolean): void {
  // Taking the label out first prevents duplicates: closing "Home" when the list is ["Research",
  // "Home"] gives the same list again, not a second "Home".
  const others = closedGroups.read().filter((closed) => closed !== label);
  const next = isOpen ? others : [...others, label];
  closedGroups.write(next, JSON.stringify(next));
}

export const useSleekNavClosed = () => [useStoredValue(closedGroups), setGroupOpen] as const;
