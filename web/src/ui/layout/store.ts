import { useCallback, useSyncExternalStore } from "react";
import { readStorage, writeStorage } from "#core/page/storage.ts";
import { CLASSIC_PALETTE, DEFAULT_PALETTE, normalizePalette, type SchemeId } from "../palette/scheme-ids.ts";
import {
  isLayoutName,
  type LayoutName,
  type LayoutStyle,
  layoutOfStyle,
  type ResolvedTheme,
  styleOfLayout,
} from "./layouts.ts";
import { createStoredState } from "./stored-state.ts";

export interface LayoutRecord {
  layout: LayoutName;
  /** The time of the choice in ms, or 0 if it's unknown. */
  changedAt: number;
  /** Whether the server has stored this choice. */
  synced: boolean;
}

export type Theme = "light" | "dark" | "system";

const root = document.documentElement;

/** Changes the document's classes and attributes without triggering any transitions. */
function applyWithoutTransitions(applyChange: () => void): void {
  root.dataset.still = "";
  applyChange();
  // Reading a style makes the browser apply the change now, while transitions are off.
  void getComputedStyle(root).opacity;
  requestAnimationFrame(() => delete root.dataset.still);
}

// Layout

export const readLayoutRecord = (): LayoutRecord | null => parseLayoutRecord(readStorage("zq-ui-layout"));

function parseLayoutRecord(text: string | null): LayoutRecord | null {
  if (text === null) return readOlderRecord();
  const stored = parseObject(text);
  if (!stored) return null;
  const { layout, changedAt, synced } = stored;
  if (!isLayoutName(layout)) return readOlderRecord();
  return {
    layout,
    changedAt: typeof changedAt === "number" && Number.isFinite(changedAt) ? changedAt : 0,
    synced: synced === true,
  };
}

/** An older release stored its choice under another key. All of its choices count as "sleek". */
const readOlderRecord = (): LayoutRecord | null =>
  readStorage("zq-ui-style") === null ? null : { layout: "sleek", changedAt: 0, synced: true };

function parseObject(text: string): Record<string, unknown> | null {
  try {
    const value = JSON.parse(text);
    return typeof value === "object" && !Array.isArray(value) ? value : null;
  } catch {
    return null;
  }
}

let isSwitching = false;
let lastOwnRecord: LayoutRecord | null = null;

const layoutRecord = createStoredState<LayoutRecord | null>({
  key: "zq-ui-layout",
  parse: parseLayoutRecord,
  serialize: (record) => JSON.stringify(record),
  isEqual: (a, b) =>
    a === b || (!!a && !!b && a.layout === b.layout && a.changedAt === b.changedAt && a.synced === b.synced),
  resetsOnClear: false,
  onChange: () => {
    const style = getLayoutStyle();
    if (root.dataset.ui === style) return;
    isSwitching = true;
    applyWithoutTransitions(applyLayoutAttribute);
    theme.set(readLayoutThemes()[style] ?? (style === "aura" ? "light" : "dark"));
  },
});

export const getLayoutStyle = (): LayoutStyle => styleOfLayout(layoutRecord.get()?.layout);

/** Whether the layout has changed, but the pages haven't been rendered in the new layout yet. */
export const isLayoutSwitching = (): boolean => isSwitching;
export function endLayoutSwitch(): void {
  isSwitching = false;
}

export const applyLayoutRecord = (record: LayoutRecord): void => layoutRecord.set(record);

export function chooseLayout(layout: LayoutName): void {
  lastOwnRecord = { layout, changedAt: Date.now(), synced: false };
  applyLayoutRecord(lastOwnRecord);
}

/** Whether the record is this window's latest choice, rather than a copy read from storage. */
export const isOwnLayoutWrite = (record: LayoutRecord | null): boolean =>
  record !== null && record === lastOwnRecord;

export function useLayout(): { layout: LayoutName; record: LayoutRecord | null } {
  const record = layoutRecord.use();
  return { layout: layoutOfStyle(styleOfLayout(record?.layout)), record };
}

export function useLayoutStyle(): [LayoutStyle, (style: LayoutStyle) => void] {
  const style = styleOfLayout(layoutRecord.use()?.layout);
  const setStyle = useCallback((next: LayoutStyle) => {
    if (next !== getLayoutStyle()) chooseLayout(layoutOfStyle(next));
  }, []);
  return [style, setStyle];
}

// Color scheme

const colorScheme = createStoredState<SchemeId>({
  key: "zq-color-scheme",
  parse: normalizePalette,
  serialize: (scheme) => (scheme === DEFAULT_PALETTE ? null : scheme),
  onChange: () => applyWithoutTransitions(applyColorScheme),
});

const setScheme = (scheme: string): void => colorScheme.set(normalizePalette(scheme));

export const useColorScheme = (): [SchemeId, (scheme: string) => void] => [colorScheme.use(), setScheme];

// Theme

const theme = createStoredState<Theme>({
  key: "zq-theme",
  parse: (text) => (text === "light" || text === "system" ? text : "dark"),
  serialize: (value) => value,
  onChange: (value) => {
    applyWithoutTransitions(applyThemeClass);
    writeStorage("zq-layout-theme", JSON.stringify({ ...readLayoutThemes(), [getLayoutStyle()]: value }));
  },
});

/** The last theme in each layout. Changing the layout restores it. */
export const readLayoutThemes = (): Partial<Record<LayoutStyle, Theme>> =>
  parseObject(readStorage("zq-layout-theme") ?? "{}") ?? {};

const lightThemeQuery = window.matchMedia("(prefers-color-scheme: light)");
const getSystemTheme = (): ResolvedTheme => (lightThemeQuery.matches ? "light" : "dark");
function subscribeToSystem(notify: () => void): () => void {
  lightThemeQuery.addEventListener("change", notify);
  return () => lightThemeQuery.removeEventListener("change", notify);
}

const resolveTheme = (value: Theme, system: ResolvedTheme): ResolvedTheme =>
  value === "system" ? system : value;

interface ThemeSetting {
  theme: Theme;
  setTheme(theme: Theme): void;
  resolvedTheme: ResolvedTheme;
}

export function useThemeSetting(): ThemeSetting {
  const selectedTheme = theme.use();
  const system = useSyncExternalStore(subscribeToSystem, getSystemTheme);
  return { theme: selectedTheme, setTheme: theme.set, resolvedTheme: resolveTheme(selectedTheme, system) };
}

// Classes and attributes of the document that the styles depend on

function applyLayoutAttribute(): void {
  root.dataset.ui = getLayoutStyle();
}

/** Loads the color schemes that aren't in the main stylesheet. The browser waits for them before it paints. */
function loadSchemes(): void {
  if (document.getElementById("color-schemes")) return;
  const link = document.createElement("link");
  link.id = "color-schemes";
  link.rel = "stylesheet";
  link.setAttribute("blocking", "render");
  link.href = "/schemes.css";
  document.head.append(link);
}

function applyColorScheme(): void {
  const scheme = colorScheme.get();
  if (scheme !== CLASSIC_PALETTE && scheme !== DEFAULT_PALETTE) loadSchemes();
  if (scheme === CLASSIC_PALETTE) delete root.dataset.scheme;
  else root.dataset.scheme = scheme;
}

function applyThemeClass(): void {
  const resolved = resolveTheme(theme.get(), getSystemTheme());
  root.classList.toggle("light", resolved === "light");
  root.classList.toggle("dark", resolved === "dark");
}

/** Call this once, before the first render. */
export function initializeAppearance(): void {
  applyLayoutAttribute();
  applyColorScheme();
  applyThemeClass();
  subscribeToSystem(() => applyWithoutTransitions(applyThemeClass));
  requestIdleCallback(loadSchemes);
}

/** Whether the component is rendered in a browser. In this application, it always is. */
export const useIsClient = (): boolean => true;
