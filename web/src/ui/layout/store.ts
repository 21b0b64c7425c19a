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
import { storedState } from "./stored-state.ts";

export interface LayoutRecord {
  layout: LayoutName;
  /** Milliseconds; 0 when unknown. */
  changedAt: number;
  /** Whether the server is known to hold this choice. */
  synced: boolean;
}

export type Theme = "light" | "dark" | "system";

const root = document.documentElement;

/** Changes marks of the document without running the transitions of what they recolour. */
function mark(change: () => void): void {
  root.dataset.still = "";
  change();
  // Styles are computed here, while transitions are off.
  void getComputedStyle(root).opacity;
  requestAnimationFrame(() => delete root.dataset.still);
}

// Layout

export const readLayoutRecord = (): LayoutRecord | null => parseLayoutRecord(readStorage("zq-ui-layout"));

function parseLayoutRecord(text: string | null): LayoutRecord | null {
  const stored = text === null ? {} : parseObject(text);
  if (!stored) return null;
  const { layout, changedAt, synced } = stored;
  if (isLayoutName(layout))
    return {
      layout,
      changedAt: typeof changedAt === "number" && Number.isFinite(changedAt) ? changedAt : 0,
      synced: synced === true,
    };
  // A release before this one kept its choice under another key.
  return readStorage("zq-ui-style") === null ? null : { layout: "sleek", changedAt: 0, synced: true };
}

function parseObject(text: string): Record<string, unknown> | null {
  try {
    const value = JSON.parse(text);
    return typeof value === "object" && !Array.isArray(value) ? value : null;
  } catch {
    return null;
  }
}

let switching = false;
let ownWrite: LayoutRecord | null = null;

const layoutRecord = storedState<LayoutRecord | null>({
  key: "zq-ui-layout",
  read: parseLayoutRecord,
  write: (record) => JSON.stringify(record),
  same: (a, b) =>
    a === b || (!!a && !!b && a.layout === b.layout && a.changedAt === b.changedAt && a.synced === b.synced),
  followsClear: false,
  onChange: () => {
    const style = getLayoutStyle();
    if (root.dataset.ui === style) return;
    switching = true;
    mark(markLayout);
    theme.set(readLayoutThemes()[style] ?? (style === "aura" ? "light" : "dark"));
  },
});

export const getLayoutStyle = (): LayoutStyle => styleOfLayout(layoutRecord.get()?.layout);

/** Whether the screens have yet to be drawn in a newly chosen layout. */
export const isLayoutSwitching = (): boolean => switching;
export function endLayoutSwitch(): void {
  switching = false;
}

export const applyLayoutRecord = (record: LayoutRecord): void => layoutRecord.set(record);

export function chooseLayout(layout: LayoutName): void {
  ownWrite = { layout, changedAt: Date.now(), synced: false };
  applyLayoutRecord(ownWrite);
}

/** True for the very record that this window chose last, not for a copy read from storage. */
export const isOwnLayoutWrite = (record: LayoutRecord | null): boolean =>
  record !== null && record === ownWrite;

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

// Colour scheme

const colourScheme = storedState<SchemeId>({
  key: "zq-color-scheme",
  read: normalizePalette,
  write: (scheme) => (scheme === DEFAULT_PALETTE ? null : scheme),
  onChange: () => mark(markScheme),
});

const setScheme = (scheme: string): void => colourScheme.set(normalizePalette(scheme));

export const useColorScheme = (): [SchemeId, (scheme: string) => void] => [colourScheme.use(), setScheme];

// Theme

const theme = storedState<Theme>({
  key: "zq-theme",
  read: (text) => (text === "light" || text === "system" ? text : "dark"),
  write: (value) => value,
  onChange: (value) => {
    mark(markTheme);
    writeStorage("zq-layout-theme", JSON.stringify({ ...readLayoutThemes(), [getLayoutStyle()]: value }));
  },
});

/** The theme last used in each layout; a switch of the layout brings it back. */
export const readLayoutThemes = (): Partial<Record<LayoutStyle, Theme>> =>
  parseObject(readStorage("zq-layout-theme") ?? "{}") ?? {};

const systemIsLight = window.matchMedia("(prefers-color-scheme: light)");
const getSystemTheme = (): ResolvedTheme => (systemIsLight.matches ? "light" : "dark");
function subscribeToSystem(notify: () => void): () => void {
  systemIsLight.addEventListener("change", notify);
  return () => systemIsLight.removeEventListener("change", notify);
}

const resolve = (value: Theme, system: ResolvedTheme): ResolvedTheme => (value === "system" ? system : value);

interface ThemeSetting {
  theme: Theme;
  setTheme(theme: Theme): void;
  resolvedTheme: ResolvedTheme;
}

export function useThemeSetting(): ThemeSetting {
  const chosen = theme.use();
  const system = useSyncExternalStore(subscribeToSystem, getSystemTheme);
  return { theme: chosen, setTheme: theme.set, resolvedTheme: resolve(chosen, system) };
}

// Marks of the document, by which the stylesheet selects its values

function markLayout(): void {
  root.dataset.ui = getLayoutStyle();
}

/** Adds the schemes that the first stylesheet leaves out; until they are there, nothing new is drawn. */
function loadSchemes(): void {
  if (document.getElementById("colour-schemes")) return;
  const link = document.createElement("link");
  link.id = "colour-schemes";
  link.rel = "stylesheet";
  link.setAttribute("blocking", "render");
  link.href = "/schemes.css";
  document.head.append(link);
}

function markScheme(): void {
  const scheme = colourScheme.get();
  if (scheme !== CLASSIC_PALETTE && scheme !== DEFAULT_PALETTE) loadSchemes();
  if (scheme === CLASSIC_PALETTE) delete root.dataset.scheme;
  else root.dataset.scheme = scheme;
}

function markTheme(): void {
  const resolved = resolve(theme.get(), getSystemTheme());
  root.classList.toggle("light", resolved === "light");
  root.classList.toggle("dark", resolved === "dark");
}

/** Called once, before anything is drawn. */
export function markDocument(): void {
  markLayout();
  markScheme();
  markTheme();
  subscribeToSystem(() => mark(markTheme));
  requestIdleCallback(loadSchemes);
}

/** Whether this is drawn in a window, as everything of this application is. */
export const useIsClient = (): boolean => true;
