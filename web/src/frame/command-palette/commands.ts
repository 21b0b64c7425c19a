/*
 * Builds the commands that the palette lists, from the current layout, theme, assistant, density
 * and navigation state. The hooks read each setting together with its setter, and the labels of
 * the toggles name the state that the command leads to, so the list follows the settings on every
 * render. The run functions of the toggles keep the values of the render that made them and set
 * the opposite. Color schemes come from a separate hook, so that a caller can leave them out.
 */
import {
  Keyboard,
  LayoutTemplate,
  type LucideIcon,
  Moon,
  Palette,
  PanelLeft,
  Rows3,
  Sun,
} from "lucide-react";
import type { LayoutName } from "#ui/layout/layouts.ts";
import { useColorScheme, useLayout, useThemeSetting } from "#ui/layout/store.ts";
import { PALETTE_LABELS, PALETTE_ORDER } from "#ui/palette/schemes.ts";
import { setDensitySetting, useResolvedDensity } from "#ui/table/density.ts";
import { useAssistant } from "../assistant/assistant-state.tsx";
import { useAuraSidebarCollapsed } from "../aura/sidebar-state.ts";
import { formatKeyCombo } from "../keyboard/keys.ts";
import { CATALOG_PAGES } from "../navigation/catalog.ts";
import { usePageMap } from "../page-map/page-map.tsx";

export interface PaletteCommand {
  /**
   * Identifies the command. It serves as React key and as part of the list value, so no two
   * commands may share one. The search also passes it to the matching in place of a page path.
   */
  value: string;
  label: string;
  /** Other search terms for the command. */
  keywords: string[];
  icon: LucideIcon;
  /** The keyboard shortcut that does the same. */
  shortcut?: string;
  run(): void;
}

/**
 * The non-null assertion relies on the catalog having the page. The lookups below run while the
 * module loads, so removing "/research", "/assistant" or "/" from the catalog would throw on
 * import.
 */
const getPageIcon = (href: string) => CATALOG_PAGES.find((page) => page.href === href)!.icon;
export const PRODUCT_ICON = getPageIcon("/research");
export const ASSISTANT_ICON = getPageIcon("/assistant");
const PAGE_MAP_ICON = getPageIcon("/");

/** `requestLayout` may ask the user before it switches. */
export function usePaletteCommands(requestLayout: (layout: LayoutName) => void): PaletteCommand[] {
  const { layout } = useLayout();
  const isSleek = layout === "sleek";
  const { sheetOpen, setSheetOpen } = useAssistant();
  // Both hooks run in either layout, because React needs the same hook order on each render. The
  // list below then takes one of the two, and both show the same Mod+B shortcut.
  const pageMapCommand = usePageMapCommand();
  const sidebarCommand = useSidebarCommand();
  const { resolvedTheme, setTheme } = useThemeSetting();
  const isDark = resolvedTheme === "dark";
  // The sleek layout has its own names for the same two themes; setTheme still gets "light" or
  // "dark".
  const [lightLabel, darkLabel] = isSleek ? ["Daybreak (light)", "Night (dark)"] : ["light", "dark"];
  const dataTableDensity = useResolvedDensity(true);
  const isCompact = dataTableDensity === "compact";
  return [
    {
      value: "toggle-assistant",
      label: `${sheetOpen ? "Hide" : "Show"} the assistant panel`,
      keywords: ["assistant", "panel", "ask", "chat"],
      icon: ASSISTANT_ICON,
      shortcut: formatKeyCombo("mod+J"),
      run: () => setSheetOpen(!sheetOpen),
    },
    isSleek ? pageMapCommand : sidebarCommand,
    {
      value: "theme",
      label: `Switch to the ${isDark ? lightLabel : darkLabel} theme`,
      keywords: ["theme", "dark", "light", "dawn", "night", "appearance"],
      icon: isDark ? Sun : Moon,
      run: () => setTheme(isDark ? "light" : "dark"),
    },
    {
      value: "layout",
      label: `Switch to the ${isSleek ? "Aura" : "Sleek"} layout`,
      keywords: ["layout", "application layout", "sleek", "aura", "appearance", "interface"],
      icon: LayoutTemplate,
      run: () => requestLayout(isSleek ? "aura" : "sleek"),
    },
    {
      value: "density",
      label: `Switch to ${isCompact ? "regular" : "compact"} density`,
      keywords: ["density", "compact", "regular", "comfortable", "rows", "table", "spacing"],
      icon: Rows3,
      run: () => setDensitySetting(isCompact ? "regular" : "compact"),
    },
    {
      value: "shortcuts",
      label: "Keyboard shortcuts",
      keywords: ["keyboard", "shortcuts", "help", "keys"],
      icon: Keyboard,
      shortcut: "?",
      // The frame handles this event like a real key press.
      run: () => window.dispatchEvent(new KeyboardEvent("keydown", { key: "?", cancelable: true })),
    },
  ];
}

function usePageMapCommand(): PaletteCommand {
  const [isOpen, setOpen] = usePageMap();
  return {
    value: "page-map",
    label: "Open the page map",
    keywords: ["page map", "every page", "chart", "go to", "launcher"],
    icon: PAGE_MAP_ICON,
    shortcut: formatKeyCombo("mod+B"),
    // Opening the palette has already closed the map, so this normally opens it, as the label
    // says.
    run: () => setOpen(!isOpen),
  };
}

function useSidebarCommand(): PaletteCommand {
  const [isCollapsed, setCollapsed] = useAuraSidebarCollapsed();
  return {
    value: "sidebar",
    label: `${isCollapsed ? "Expand" : "Collapse"} the sidebar`,
    keywords: ["sidebar", "collapse", "expand", "navigation"],
    icon: PanelLeft,
    shortcut: formatKeyCombo("mod+B"),
    run: () => setCollapsed(!isCollapsed),
  };
}

/** Returns the commands that change the color scheme. There are so many that only search results list them. */
export function useColorSchemeCommands(): PaletteCommand[] {
  const [current, setScheme] = useColorScheme();
  // Leaves out the current scheme, which would change nothing, and keeps PALETTE_ORDER for the
  // rest.
  return PALETTE_ORDER.filter((id) => id !== current).map((id) => {
    const label = PALETTE_LABELS[id];
    return {
      value: `color-scheme-${id}`,
      label: `Color scheme: ${label}`,
      keywords: ["color scheme", "colour scheme", "colors", "palette", "appearance", label.toLowerCase()],
      icon: Palette,
      run: () => setScheme(id),
    };
  });
}
