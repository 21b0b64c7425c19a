import type { MenuItem, MenuRole } from "../contract.ts";
import type { EditCommand } from "./edit-menu.ts";
import type { DrawnEntry, DrawnMenu } from "./menu-bar.ts";

/** What menu items can do with the window. */
export interface MenuTarget {
  edit(command: EditCommand): void;
  reload(ignoreCache?: boolean): void;
  openTools(): void;
  changeState(state: "minimized" | "fullscreen"): void;
  close(): void;
}

type Act = (window: MenuTarget) => void;

/** The roles that the shell implements itself. */
type OwnRoles = Partial<Record<MenuRole, { label: string; keys: string; act: Act }>>;

/**
 * A menu item for something that the browser also offers, with the same shortcut. Without `act`, the item
 * can't be clicked and only shows the shortcut.
 */
interface Standard {
  label: string;
  keys?: string;
  act?: Act;
}

const edits = (label: string, command: EditCommand, keys?: string): Standard => ({
  label,
  keys,
  act: (window) => window.edit(command),
});

const STANDARD: Partial<Record<MenuRole, Standard>> = {
  reload: { label: "Reload", keys: "CmdOrCtrl+R", act: (window) => window.reload() },
  forceReload: { label: "Force Reload", keys: "CmdOrCtrl+Shift+R", act: (window) => window.reload(true) },
  toggleDevTools: { label: "Developer Tools", keys: "F12", act: (window) => window.openTools() },
  resetZoom: { label: "Actual Size", keys: "CmdOrCtrl+0" },
  zoomIn: { label: "Zoom In", keys: "CmdOrCtrl++" },
  zoomOut: { label: "Zoom Out", keys: "CmdOrCtrl+-" },
  togglefullscreen: {
    label: "Toggle Full Screen",
    keys: "F11",
    act: (window) => window.changeState("fullscreen"),
  },
  close: { label: "Close", keys: "CmdOrCtrl+W", act: (window) => window.close() },
};

const MENUS: Partial<Record<MenuRole, { label: string; entries: (Standard | null)[] }>> = {
  editMenu: {
    label: "&Edit",
    entries: [
      edits("Undo", "undo", "CmdOrCtrl+Z"),
      edits("Redo", "redo", "CmdOrCtrl+Shift+Z"),
      null,
      edits("Cut", "cut", "CmdOrCtrl+X"),
      edits("Copy", "copy", "CmdOrCtrl+C"),
      edits("Paste", "paste", "CmdOrCtrl+V"),
      edits("Delete", "delete"),
      null,
      edits("Select All", "selectAll", "CmdOrCtrl+A"),
    ],
  },
  windowMenu: {
    label: "&Window",
    entries: [{ label: "Minimize", act: (window) => window.changeState("minimized") }, STANDARD.close!],
  },
  help: { label: "&Help", entries: [] },
};

/** `drawn` is shown in the page. Its items refer to `acts` by index. */
export interface ReadMenu {
  drawn: DrawnMenu[];
  acts: Act[];
}

export function readMenu(menu: MenuItem[], roles: OwnRoles): ReadMenu {
  const acts: Act[] = [];
  const numberOf = (act: Act | undefined) => (act ? acts.push(act) - 1 : null);
  const known = ({ label, keys = "", act }: Standard): DrawnEntry => ({
    label,
    keys,
    entry: numberOf(act),
    isBrowsers: true,
  });
  function read({ type, label = "", role, accelerator = "", click }: MenuItem): (DrawnEntry | null)[] {
    if (type === "separator") return [null];
    const standard = role && STANDARD[role];
    if (standard) return [known(standard)];
    const own = (role && roles[role]) ?? {
      label,
      keys: accelerator.replace(/^(Cmd|Ctrl)\+/, "CmdOrCtrl+"),
      act: click,
    };
    return own.act ? [{ label: own.label, keys: own.keys, entry: numberOf(own.act) }] : [];
  }
  const drawn = menu.map(({ label, role, submenu = [] }) => {
    const standard = role && MENUS[role];
    const items = [
      ...(standard?.entries ?? []).map((entry) => entry && known(entry)),
      ...submenu.flatMap(read),
    ];
    return {
      label: label ?? standard?.label ?? "",
      // Remove separators that aren't between two items.
      items: items.filter((item, i) => item || (items[i - 1] && items[i + 1])),
    };
  });
  return { drawn: drawn.filter(({ items }) => items.length > 0), acts };
}
