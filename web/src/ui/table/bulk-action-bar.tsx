/*
 * Renders the toolbar above a list and the bar of bulk actions that replaces it while rows are
 * selected. Both sit in grid area 1/1 of the same grid, so they overlap in one cell instead of
 * stacking. The bar keeps no selection state: it shows the numbers it is given and reports back
 * through callbacks. The owner must then update the selection, and stop rendering the bar once it
 * is empty.
 */
import { Ellipsis, X } from "lucide-react";
import type { ReactNode } from "react";
import { formatCount, formatInteger } from "#shared/format.ts";
import { Button } from "../controls/button.tsx";
import { mergeClasses } from "../merge-classes.ts";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from "../overlay/dropdown-menu.tsx";
import { trackBarHeight } from "../page/bar-height.ts";
import { Toolbar, ToolbarSeparator } from "../page/toolbar.tsx";

export interface BulkMoreItem {
  /**
   * Also the React key of the menu item, so labels must be unique within one menu.
   */
  label: string;
  onSelect: () => void;
  disabled?: boolean;
  /**
   * Only picks the item's variant. `onSelect` still runs at once, without asking for confirmation.
   */
  destructive?: boolean;
}

interface BulkActionBarProps {
  count: number;
  /**
   * Needed together with `onSelectAll` for the "Select all" button. With 5 of 60 rows selected it
   * reads "Select all 60", and at 60 of 60 it disappears.
   */
  total?: number;
  onSelectAll?: () => void;
  /**
   * Called by the Clear button, and by Escape while the focus is inside the bar.
   */
  onClear: () => void;
  /** The word for one row, such as "lead". Null shows only the number. */
  noun?: string | null;
  /**
   * Names both the section and the toolbar in it. The name makes the section a region landmark.
   */
  label?: string;
  /** The action buttons. */
  children?: ReactNode;
  more?: BulkMoreItem[];
  note?: ReactNode;
  className?: string;
}

interface ListToolbarProps {
  /** Whether the `BulkActionBar` covers the toolbar. */
  covered: boolean;
  /**
   * The wrapper has no box of its own, so its child elements become grid items, all in the same
   * cell. Pass a single element, because several would lie on top of each other.
   */
  children: ReactNode;
}

/**
 * The toolbar above a list, as the first child of the list's grid. It keeps its space while the
 * `BulkActionBar` covers it, so the rows don't move.
 */
export const ListToolbar = ({ covered, children }: ListToolbarProps) => (
  <div
    data-slot="list-toolbar"
    className="contents *:[grid-area:1/1]"
    style={{ visibility: covered ? "hidden" : undefined }}
  >
    {children}
  </div>
);

/**
 * The actions for the selected rows. Render it only while rows are selected. It floats above the list, over
 * its `ListToolbar`.
 */
export const BulkActionBar = ({
  count,
  total,
  onSelectAll,
  onClear,
  noun = "row",
  label = "Bulk actions",
  children,
  more = [],
  note,
  className,
}: BulkActionBarProps) => (
  <section
    ref={trackBarHeight}
    aria-label={label}
    data-slot="bulk-bar"
    onKeyDown={(event) => {
      // An Escape that something inside the bar has already handled, such as an open menu, must
      // not clear the selection too.
      if (event.key !== "Escape" || event.defaultPrevented) return;
      event.preventDefault();
      onClear();
    }}
    className={mergeClasses(
      "sticky top-[calc(var(--app-header-h,56px)+0.5rem)] z-20 flex flex-col justify-center rounded-[14px] [grid-area:1/1] bg-raised p-[5px] shadow-pop inset-ring inset-ring-float-edge",
      className,
    )}
  >
    <Toolbar variant="inline" label={label}>
      <span className="pr-1 pl-3 font-medium text-control text-ink">
        {noun ? formatCount(count, noun) : formatInteger(count)} selected
      </span>
      {onSelectAll && total !== undefined && count < total && (
        <Button type="button" variant="link" size="sm" className="px-2" onClick={() => onSelectAll()}>
          Select all {formatInteger(total)}
        </Button>
      )}
      <Button type="button" variant="ghost" size="sm" onClick={() => onClear()}>
        <X aria-hidden="true" />
        Clear
      </Button>
      <ToolbarSeparator />
      {children}
      {more.length > 0 && (
        <DropdownMenu>
          <DropdownMenuTrigger asChild>
            <Button
              type="button"
              variant="ghost"
              size="icon-sm"
              aria-label="More bulk actions"
              title="More bulk actions"
            >
              <Ellipsis aria-hidden="true" />
            </Button>
          </DropdownMenuTrigger>
          <DropdownMenuContent align="end">
            {more.map((item) => (
              <DropdownMenuItem
                key={item.label}
                disabled={item.disabled}
                variant={item.destructive ? "destructive" : "default"}
                onSelect={() => item.onSelect()}
              >
                {item.label}
              </DropdownMenuItem>
            ))}
          </DropdownMenuContent>
        </DropdownMenu>
      )}
    </Toolbar>
    {note && <div className="px-3 pt-1 pb-1.5 text-ink-3 text-label">{note}</div>}
  </section>
);
