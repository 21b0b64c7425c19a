import { textsIn } from "#core/api/api-error.ts";
import { createStoredValue, useStoredValue } from "../stored-value.ts";

const collapsed = createStoredValue("zq-sleek-panel-collapsed", (text) => text === "true", false);

const closedGroups = createStoredValue<string[]>(
  "zq-sleek-nav-closed",
  (text) => textsIn(JSON.parse(text)),
  [],
);

const setCollapsed = (value: boolean) => collapsed.write(value, String(value));

/** Whether the sidebar is collapsed in wide windows. */
export const useSleekPanelCollapsed = () => [useStoredValue(collapsed), setCollapsed] as const;

function toggleGroup(label: string, open: boolean): void {
  const others = closedGroups.read().filter((closed) => closed !== label);
  const next = open ? others : [...others, label];
  closedGroups.write(next, JSON.stringify(next));
}

export const useSleekNavClosed = () => [useStoredValue(closedGroups), toggleGroup] as const;
