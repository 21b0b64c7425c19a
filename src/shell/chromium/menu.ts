/*
 * Turns the application's menu description into plain data that can be sent to the page as JSON,
 * plus a list of functions that stay in the host. `parseMenu` expands roles from the tables here
 * and from the caller's `roles`, and replaces each function with its index in the list. When the
 * page reports such an index, `Page` looks it up in `actions` and calls the function with itself
 * as the `MenuTarget`. Both results must therefore come from the same call.
 */
import type { MenuItem, MenuRole } from "../contract.ts";
import type { EditCommand } from "./edit-menu.ts";
import type { PageMenu, PageMenuItem } from "./menu-bar.ts";

/** What menu items can do with the window. */
export interface MenuTarget {
  edit(command: EditCommand): void;
  reload(options?: { ignoreCache: boolean }): void;
  openDevTools(): void;
  /**
   * Calling this twice with the same state returns the window to normal.
   */
  toggleState(state: "minimized" | "fullscreen"): void;
  close(): void;
}

type MenuAction = (window: MenuTarget) => void;

/** The roles that the shell implements itself. */
type ShellRoles = Partial<Record<MenuRole, { label: string; shortcut: string; action: MenuAction }>>;

/**
 * A menu item for something that the browser also offers, with the same shortcut. Without `action`, the item
 * can't be clicked and only shows the shortcut.
 */
interface StandardItem {
  label: string;
  shortcut?: string;
  action?: MenuAction;
}

const createEditItem = (label: string, command: EditCommand, shortcut?: string): StandardItem => ({
  label,
  shortcut,
  action: (window) => window.edit(command),
});

const STANDARD_ITEMS: Partial<Record<MenuRole, StandardItem>> = {
  reload: { label: "Reload", shortcut: "CmdOrCtrl+R", action: (window) => window.reload() },
  forceReload: {
    label: "Force Reload",
    shortcut: "CmdOrCtrl+Shift+R",
    action: (window) => window.reload({ ignoreCache: true }),
  },
  toggleDevTools: { label: "Developer Tools", shortcut: "F12", action: (window) => window.openDevTools() },
  resetZoom: { label: "Actual Size", shortcut: "CmdOrCtrl+0" },
  zoomIn: { label: "Zoom In", shortcut: "CmdOrCtrl++" },
  zoomOut: { label: "Zoom Out", shortcut: "CmdOrCtrl+-" },
  togglefullscreen: {
    label: "Toggle Full Screen",
    shortcut: "F11",
    action: (window) => window.toggleState("fullscreen"),
  },
  close: { label: "Close", shortcut: "CmdOrCtrl+W", action: (window) => window.close() },
};

/**
 * A null entry is a separator.
 */
const STANDARD_MENUS: Partial<Record<MenuRole, { label: string; entries: (StandardItem | null)[] }>> = {
  editMenu: {
    label: "&Edit",
    entries: [
      createEditItem("Undo", "undo", "CmdOrCtrl+Z"),
      createEditItem("Redo", "redo", "CmdOrCtrl+Shift+Z"),
      null,
      createEditItem("Cut", "cut", "CmdOrCtrl+X"),
      createEditItem("Copy", "copy", "CmdOrCtrl+C"),
      createEditItem("Paste", "paste", "CmdOrCtrl+V"),
      createEditItem("Delete", "delete"),
      null,
      createEditItem("Select All", "selectAll", "CmdOrCtrl+A"),
    ],
  },
  windowMenu: {
    label: "&Window",
    entries: [
      { label: "Minimize", action: (window) => window.toggleState("minimized") },
      STANDARD_ITEMS.close!,
    ],
  },
  help: { label: "&Help", entries: [] },
};

/** `pageMenus` is shown in the page. Its items refer to `actions` by index. */
export interface ParsedMenu {
  pageMenus: PageMenu[];
  actions: MenuAction[];
}

export function parseMenu(menu: MenuItem[], roles: ShellRoles): ParsedMenu {
  const actions: MenuAction[] = [];
  // `push` returns the new length, so the first action gets index 0. Zero is a valid index, so
  // test for null to find items without an action.
  const addAction = (action: MenuAction) => actions.push(action) - 1;
  // The page's key handler doesn't run items marked `isBrowserShortcut`, so their action runs only
  // on a click.
  const toStandardItem = ({ label, shortcut = "", action }: StandardItem): PageMenuItem => ({
    label,
    shortcut,
    actionIndex: action ? addAction(action) : null,
    isBrowserShortcut: true,
  });

  /** Returns null for a separator, and undefined for an item that does nothing in this shell. */
  function toPageMenuItem({ type, label = "", role, accelerator = "", click }: MenuItem) {
    if (type === "separator") return null;
    // The standard table comes first: a role found there ignores the entry in `roles` and the
    // item's own label, accelerator and click.
    const standardItem = role && STANDARD_ITEMS[role];
    if (standardItem) return toStandardItem(standardItem);
    const shellItem = role && roles[role];
    if (shellItem) {
      return {
        label: shellItem.label,
        shortcut: shellItem.shortcut,
        actionIndex: addAction(shellItem.action),
      };
    }
    if (!click) return undefined;
    // The page compares shortcuts as exact strings and reports Ctrl and Cmd alike, so
    // "Ctrl+Shift+P" must become "CmdOrCtrl+Shift+P".
    const shortcut = accelerator.replace(/^(Cmd|Ctrl)\+/, "CmdOrCtrl+");
    return { label, shortcut, actionIndex: addAction(click) };
  }

  const pageMenus = menu.map(({ label, role, submenu = [] }) => {
    const standardMenu = role && STANDARD_MENUS[role];
    const standardItems = standardMenu?.entries.map((entry) => entry && toStandardItem(entry)) ?? [];
    // Drop undefined items before the separator check, which looks at direct neighbours. In [A,
    // undefined, null, B], the separator would otherwise be lost.
    const ownItems = submenu.map(toPageMenuItem).filter((item) => item !== undefined);
    const items = [...standardItems, ...ownItems];
    return {
      label: label ?? standardMenu?.label ?? "",
      // Remove separators that aren't between two items.
      items: items.filter((item, i) => item || (items[i - 1] && items[i + 1])),
    };
  });
  // Dropping an empty menu doesn't shift any index, because a menu without items has added no
  // actions.
  return { pageMenus: pageMenus.filter(({ items }) => items.length > 0), actions };
}
