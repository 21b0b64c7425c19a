/*
 * Lists the keyboard shortcuts in a dialog, as four titled tables in two columns. The lists are
 * built once, when the module loads, and the layout only decides which of two navigation lists is
 * shown. The entries are descriptions and handle no keys themselves, so a change to a shortcut's
 * handler must be repeated here. The "g" sequences are the exception, because they are derived
 * from GO_TO_KEYS. For display, each combination is split so that every key gets its own cap.
 */
import { Fragment } from "react";
import { useLayout } from "#ui/layout/store.ts";
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from "#ui/overlay/dialog.tsx";
import { FRAME_OVERLAY_MARK } from "#ui/overlay/overlays.ts";
import { CATALOG_PAGES } from "../navigation/catalog.ts";
import { useDialogNavigationProps } from "./focus-page.ts";
import { GO_TO_KEYS } from "./go-to-keys.ts";
import { KeyCombo } from "./key-combo.tsx";
import { formatKeyCombo, isApplePlatform } from "./keys.ts";

interface Shortcut {
  /** Alternative shortcuts, or the keys of a sequence. */
  keys: string[];
  description: string;
  /**
   * Without this, a slash is shown between the keys to mark them as alternatives.
   */
  isSequence?: boolean;
}

const buildNavigationShortcuts = (modBDescription: string): Shortcut[] => [
  { keys: ["mod+K"], description: "Search: every page, products and commands" },
  { keys: ["/"], description: "Focus this screen's search box" },
  { keys: ["mod+J"], description: "Show or hide the assistant panel" },
  { keys: ["mod+B"], description: modBDescription },
  { keys: ["?"], description: "Show this list" },
  { keys: ["Esc"], description: "Close a dialog, panel or menu" },
];

/**
 * The dialog indexes this with the current layout. The two lists differ only in what Mod+B is said
 * to do.
 */
const NAVIGATION_SHORTCUTS = {
  sleek: buildNavigationShortcuts("Open the page map: every page of Zanquill"),
  aura: buildNavigationShortcuts("Collapse or expand the sidebar"),
};

/**
 * The label comes from the catalog page with the same address, and the address itself is used if
 * there is none. The entry k: "/assistant" gives the keys "g" and "k", and would read "Go to
 * /assistant" without a catalog page.
 */
const GO_TO_SHORTCUTS: Shortcut[] = Object.entries(GO_TO_KEYS).map(([key, href]) => ({
  keys: ["g", key],
  description: `Go to ${CATALOG_PAGES.find((page) => page.href === href)?.label ?? href}`,
  isSequence: true,
}));

const TABLE_SHORTCUTS: Shortcut[] = [
  { keys: ["↑", "↓"], description: "Move to the previous or next row" },
  { keys: ["Home", "End"], description: "First or last row" },
  { keys: ["PgUp", "PgDn"], description: "Ten rows up or down" },
  { keys: ["Enter"], description: "Open the row" },
  { keys: ["Space"], description: "Select or clear the row" },
  { keys: ["shift+↑", "shift+↓"], description: "Extend the selection" },
  { keys: ["mod+A"], description: "Select every row on the page" },
  { keys: ["Esc"], description: "Clear the selection, then leave the table" },
  { keys: ["→", "←"], description: "Expand or collapse a row's details" },
  { keys: ["."], description: "Open the row's menu" },
];

const PAGE_SHORTCUTS: Shortcut[] = [
  { keys: ["[", "]"], description: "Previous or next item, from an open inspector" },
  { keys: ["j", "k"], description: "Notifications: next or previous notification" },
  { keys: ["e"], description: "Notifications: mark the notification read (or unread again)" },
  { keys: ["x"], description: "Notifications: show or hide its details" },
];

interface KeyboardShortcutsDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

/**
 * The props from useDialogNavigationProps handle the focus: if the page changed while the dialog
 * was open, closing it doesn't send the focus back to where it was.
 */
export const KeyboardShortcutsDialog = ({ open, onOpenChange }: KeyboardShortcutsDialogProps) => {
  const { layout } = useLayout();
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent
        {...FRAME_OVERLAY_MARK}
        className="flex flex-col sm:max-w-4xl"
        {...useDialogNavigationProps()}
      >
        <DialogHeader>
          <DialogTitle>Keyboard shortcuts</DialogTitle>
          <DialogDescription>
            Shortcuts work everywhere except while you type in a field. Press g, then a key, to jump to a
            page.
          </DialogDescription>
        </DialogHeader>
        <section
          aria-label="All shortcuts"
          // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
          tabIndex={0}
          className="-mx-2 grid max-h-[70vh] items-start gap-x-10 gap-y-6 overflow-y-auto rounded-ctl px-2 focus-visible:outline-1 focus-visible:outline-line-2 md:grid-cols-2"
        >
          <div className="grid gap-6">
            <ShortcutSection id="sc-navigation" title="Navigation" rows={NAVIGATION_SHORTCUTS[layout]} />
            <ShortcutSection id="sc-go" title="Jump to a page" rows={GO_TO_SHORTCUTS} />
          </div>
          <div className="grid gap-6">
            <ShortcutSection id="sc-tables" title="Tables" rows={TABLE_SHORTCUTS} />
            <ShortcutSection id="sc-page" title="Page" rows={PAGE_SHORTCUTS} />
          </div>
        </section>
      </DialogContent>
    </Dialog>
  );
};

interface ShortcutSectionProps {
  id: string;
  title: string;
  rows: Shortcut[];
}

/**
 * The description doubles as the React key of its row, so it must be unique within a list. The id
 * ties the section to its heading and must be unique in the document.
 */
const ShortcutSection = ({ id, title, rows }: ShortcutSectionProps) => (
  <section aria-labelledby={id}>
    <h3 id={id} className="pb-1.5 font-semibold text-subhead">
      {title}
    </h3>
    <table className="w-full text-copy">
      <tbody>
        {rows.map((row) => (
          <tr key={row.description} className="border-rule border-t">
            <th scope="row" className="py-1 pr-4 text-left font-normal text-ink-2">
              {row.description}
            </th>
            <td className="py-1 text-right">
              <ShortcutKeys {...row} />
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  </section>
);

/** Splits a combination into its keys, which are shown one by one. */
function splitCombo(combo: string): string[] {
  // Single characters and names such as "PgUp" are one key and stay whole. The length check also
  // keeps a lone "+" from being split.
  if (combo.length === 1 || !combo.includes("+")) return [combo];
  const text = formatKeyCombo(combo);
  // Apple combinations have no separator, so they are split into characters: "shift+↑" becomes
  // "⇧↑" and then two caps. This relies on the last key being a single character, as it is in the
  // combinations listed above. Elsewhere, "Shift+↑" is split at the plus sign.
  return isApplePlatform() ? [...text] : text.split("+");
}

/**
 * KeyCombo formats each split key again, which changes nothing because text without a plus sign is
 * returned as it is. That is also why "g" and "j" stay in lower case here, while "mod+K" shows a
 * capital. The slash is hidden from screen readers.
 */
const ShortcutKeys = ({ keys, isSequence }: Pick<Shortcut, "keys" | "isSequence">) => (
  <span className="inline-flex items-center gap-1 whitespace-nowrap">
    {keys.map((combo, i) => (
      <Fragment key={combo}>
        {i > 0 && !isSequence && (
          <span aria-hidden="true" className="text-ink-3 text-label">
            /
          </span>
        )}
        {splitCombo(combo).map((key) => (
          <KeyCombo key={key} combo={key} />
        ))}
      </Fragment>
    ))}
  </span>
);
