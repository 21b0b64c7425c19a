/*
 * Keeps two choices of the user in browser storage: whether the sidebar is collapsed, and which
 * groups are open. Both readers drop values that aren't booleans, so callers can tell "no choice
 * yet" from a saved false.
 */
import { useState } from "react";
import { readStorageJson, writeStorage } from "#core/page/storage.ts";
import { useMediaQuery } from "#ui/hooks/use-media-query.ts";
import { createStoredValue, useStoredValue } from "../stored-value.ts";

/**
 * null means that the user hasn't chosen. Other JSON, such as "yes" or 1, counts as no choice too.
 */
const storedCollapsed = createStoredValue<boolean | null>(
  "zq-aura-sidebar-collapsed",
  (text) => {
    const value: unknown = JSON.parse(text);
    return typeof value === "boolean" ? value : null;
  },
  null,
);

const setCollapsed = (value: boolean) => storedCollapsed.write(value, JSON.stringify(value));

/** Whether the sidebar only shows icons. Until the user chooses, this depends on the window's width. */
export function useAuraSidebarCollapsed() {
  // A width of 1279 counts as narrow and 1280 doesn't. The ?? below keeps a saved false, which ||
  // would replace with the width's answer.
  const isNarrow = useMediaQuery("(max-width: 1279.98px)");
  return [useStoredValue(storedCollapsed) ?? isNarrow, setCollapsed] as const;
}

const OPEN_GROUPS_KEY = "zq-aura-nav-open";

/**
 * Saved {"Home": true, "Research": "no"} gives {"Home": true}, so Research goes back to its
 * default.
 */
function readOpenGroups(): Record<string, boolean> {
  const entries = Object.entries(readStorageJson(OPEN_GROUPS_KEY) ?? {});
  return Object.fromEntries(entries.filter(([, open]) => typeof open === "boolean"));
}

/** Remembers which groups the user has opened or closed. */
export function useOpenGroups() {
  const [groups, setGroups] = useState(readOpenGroups);
  const setOpen = (label: string, open: boolean) => {
    // Copying the other entries keeps their choices, because the whole record is written back.
    const next = { ...groups, [label]: open };
    setGroups(next);
    writeStorage(OPEN_GROUPS_KEY, JSON.stringify(next));
  };
  return [groups, setOpen] as const;
}
