/*
 * Builds the menu in which users choose a table's density and show, hide or reorder its columns.
 * The settings come from `TableViewContext` or from props that override them one by one, and every
 * change goes straight back through the matching callback, since the menu holds no settings
 * itself. A section is left out if its values or callbacks are missing, so the same menu works
 * with or without a surrounding table. Items cancel their select event to keep the menu open,
 * except for the reset item, which lets it close.
 */
import { ArrowDown, ArrowUp, SlidersHorizontal } from "lucide-react";
import { createContext, Fragment, type ReactNode, use } from "react";
import { Button } from "../controls/button.tsx";
import { mergeClasses } from "../merge-classes.ts";
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from "../overlay/dropdown-menu.tsx";
import { DENSITY_LABELS, type TableDensity } from "./density.ts";

interface ViewColumn {
  id: string;
  label: string;
  /**
   * The chosen setting, independent of `fits`. A column can be checked in the menu and still not
   * show because the table is too narrow.
   */
  visible: boolean;
  /** False if the table is too narrow to show the column. */
  fits?: boolean;
  /**
   * If false, the column gets no entry in the menu, and the columns next to it can't be moved past
   * it.
   */
  hideable: boolean;
}

export interface TableView {
  density: TableDensity;
  setDensity: (density: TableDensity) => void;
  /** All columns in display order, including hidden ones. */
  columns: ViewColumn[];
  toggleColumn: (id: string, visible: boolean) => void;
  /**
   * In the menu, -1 is the button for moving up and 1 the one for moving down.
   */
  moveColumn: (id: string, step: 1 | -1) => void;
  resetColumns: () => void;
}

/** The settings of the surrounding `DataTable`. Null outside of a `DataTable`. */
export const TableViewContext = createContext<TableView | null>(null);

/** Each prop overrides the value from the surrounding `DataTable`. */
interface TableViewOptionsProps {
  density?: TableDensity;
  onDensityChange?: (density: TableDensity) => void;
  columns?: ViewColumn[];
  onToggleColumn?: (id: string, visible: boolean) => void;
  onMoveColumn?: (id: string, step: 1 | -1) => void;
  onResetColumns?: () => void;
  label?: string;
  /** An extra switch that the page adds. */
  showHidden?: { checked: boolean; onChange: (checked: boolean) => void; label: string };
}

const DENSITIES: TableDensity[] = ["compact", "regular", "comfortable"];
/**
 * Radix closes a menu after an item's select event unless its default is prevented. With this
 * handler, users can change several settings before they close the menu.
 */
const keepOpen = (event: Event) => event.preventDefault();

/** The menu for a table's density and columns. Inside a `DataTable`, it needs no props. */
export function TableViewOptions({
  label = "View options",
  showHidden,
  ...overrides
}: TableViewOptionsProps) {
  // Null outside of a `DataTable`, hence the `?.` in the fallbacks below. Each setting falls back
  // separately, so a page can pass its own density and still get the table's columns.
  const table = use(TableViewContext);
  const density = overrides.density ?? table?.density;
  const setDensity = overrides.onDensityChange ?? table?.setDensity;
  const columns = overrides.columns ?? table?.columns ?? [];
  const toggle = overrides.onToggleColumn ?? table?.toggleColumn;
  // The surrounding table can't move columns that the page passes itself.
  const move = overrides.onMoveColumn ?? (overrides.columns ? undefined : table?.moveColumn);
  const reset = overrides.onResetColumns ?? table?.resetColumns;
  // Both are needed: a density without a setter would offer choices that do nothing. TypeScript
  // also relies on this constant to narrow both values in the markup below.
  const hasDensity = density !== undefined && setDensity !== undefined;

  // The move buttons look at the direct neighbour in the full list. If the columns are A, B and C
  // and only A isn't hideable, B can't move up because of A, and C can't move down because
  // `columns[3]` is undefined. Columns that aren't hideable are skipped during rendering rather
  // than filtered out beforehand, so that `i` still matches the position in `columns`.
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button type="button" size="icon" aria-label={label} title={label}>
          <SlidersHorizontal aria-hidden="true" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent
        align="end"
        className="max-h-[min(70vh,var(--radix-dropdown-menu-content-available-height))] w-72"
      >
        {hasDensity && (
          <>
            <DropdownMenuLabel>Density</DropdownMenuLabel>
            <DropdownMenuRadioGroup
              aria-label="Density"
              value={density}
              onValueChange={(value) => setDensity(value as TableDensity)}
            >
              {DENSITIES.map((option) => (
                <DropdownMenuRadioItem key={option} value={option} onSelect={keepOpen}>
                  {DENSITY_LABELS[option]}
                </DropdownMenuRadioItem>
              ))}
            </DropdownMenuRadioGroup>
          </>
        )}
        {toggle && columns.some(({ hideable }) => hideable) && (
          <>
            {hasDensity && <DropdownMenuSeparator />}
            <DropdownMenuLabel>Columns</DropdownMenuLabel>
            {columns.map((column, i) => (
              <Fragment key={column.id}>
                {column.hideable && (
                  <div className="flex items-center">
                    <DropdownMenuCheckboxItem
                      className={mergeClasses("min-w-0 flex-1", column.fits === false && "text-ink-3")}
                      title={column.fits === false ? "Hidden at this width" : column.label}
                      checked={column.visible}
                      onCheckedChange={(visible) => toggle(column.id, visible)}
                      onSelect={keepOpen}
                    >
                      <span className="truncate">{column.label}</span>
                    </DropdownMenuCheckboxItem>
                    {move && (
                      <>
                        <MoveItem
                          label={`Move ${column.label} up`}
                          disabled={!columns[i - 1]?.hideable}
                          onMove={() => move(column.id, -1)}
                        >
                          <ArrowUp aria-hidden="true" />
                        </MoveItem>
                        <MoveItem
                          label={`Move ${column.label} down`}
                          disabled={!columns[i + 1]?.hideable}
                          onMove={() => move(column.id, 1)}
                        >
                          <ArrowDown aria-hidden="true" />
                        </MoveItem>
                      </>
                    )}
                  </div>
                )}
              </Fragment>
            ))}
            {reset && (
              <DropdownMenuItem onSelect={() => reset()}>Reset to the default columns</DropdownMenuItem>
            )}
          </>
        )}
        {showHidden && (
          <>
            <DropdownMenuSeparator />
            <DropdownMenuCheckboxItem
              checked={showHidden.checked}
              onCheckedChange={showHidden.onChange}
              onSelect={keepOpen}
            >
              {showHidden.label}
            </DropdownMenuCheckboxItem>
          </>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

interface MoveItemProps {
  /**
   * Serves as both the accessible name and the tooltip, because the item shows nothing but an
   * icon.
   */
  label: string;
  disabled: boolean;
  onMove: () => void;
  children: ReactNode;
}

/**
 * A menu item rather than a plain button, so that the menu's arrow keys reach it too. The empty
 * `textValue` keeps it from matching when the user types letters to jump to an entry.
 */
const MoveItem = ({ label, disabled, onMove, children }: MoveItemProps) => (
  <DropdownMenuItem
    aria-label={label}
    title={label}
    textValue=""
    disabled={disabled}
    className="size-7 shrink-0 justify-center p-0"
    onSelect={(event) => {
      // Keeps the menu open, so that a column can be moved several places with repeated clicks.
      event.preventDefault();
      onMove();
    }}
  >
    {children}
  </DropdownMenuItem>
);
