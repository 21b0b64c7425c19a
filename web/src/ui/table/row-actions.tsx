import { Ellipsis, type LucideIcon } from "lucide-react";
import { createContext, Fragment, isValidElement, type ReactElement, use } from "react";
import { Button, type ButtonVariant } from "../controls/button.tsx";
import { Link } from "../controls/link.tsx";
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuLabel,
  ContextMenuSeparator,
  ContextMenuTrigger,
  openContextMenuAt,
} from "../overlay/context-menu.tsx";
import type { DataTableColumn } from "./model.ts";

/** One thing to do with a row: a link, or a handler. */
export interface RowAction {
  label: string;
  icon?: LucideIcon;
  href?: string;
  onSelect?: () => void;
  disabled?: boolean;
  destructive?: boolean;
  /** The tooltip, as a rule why the action is disabled. */
  title?: string;
}

/** An action as a button in the row. */
export interface RowButton extends RowAction {
  /** For screen readers, where the label doesn't tell the rows apart. */
  name?: string;
  iconOnly?: boolean;
  variant?: ButtonVariant;
  pressed?: boolean;
  loading?: boolean;
  /** In a row without a menu, "." leads here. */
  takesMenuKey?: boolean;
  className?: string;
}

/** An element stands as it is, such as `OpenOnAmazonMenuItem` or a submenu. What is absent is left out. */
type Entries<Entry> = readonly (Entry | ReactElement | false | null | undefined | "")[];

/** All that can be done with one row. Write each action once, and name it in `menu` and in `buttons`. */
export interface RowActionSet {
  heading?: string;
  /** Opens on a right click, on "." and from the "…" button. Without entries the row has no menu. */
  menu?: Entries<RowAction | "separator">;
  /** Drawn where a cell has `RowButtons`. Tab passes them by where there is a menu, so name them in that, too. */
  buttons?: Entries<RowButton>;
  /** Names the "…" button after the others; without it there is none. */
  menuLabel?: string;
}

const Actions = createContext<RowActionSet>({});

/** Gives the row inside, of a table or a list, its actions. `DataTable` does this for its `rowActions`. */
export function RowActions({ actions, ...row }: { actions: RowActionSet; children: ReactElement }) {
  return (
    <Actions value={actions}>
      <ContextMenu>
        <ContextMenuTrigger asChild disabled={!hasMenu(actions)} {...row} />
        <ContextMenuContent aria-label={actions.menuLabel ?? actions.heading} className="group/menu max-w-80">
          <MenuEntries {...actions} />
        </ContextMenuContent>
      </ContextMenu>
    </Actions>
  );
}

const hasMenu = ({ menu = [] }: RowActionSet) => menu.some((entry) => entry && entry !== "separator");

/** An entry keeps its place as its key, whichever others are absent. */
const present = <Entry,>(entries: Entries<Entry> = []) =>
  entries.flatMap((entry, place) => (entry ? [{ entry, place }] : []));

function MenuEntries({ heading, menu }: RowActionSet) {
  const entries = present(menu);
  const isEntry = (at: number) => entries[at] !== undefined && entries[at].entry !== "separator";
  const first = entries.findIndex((_, at) => isEntry(at));
  return (
    <>
      {heading && <ContextMenuLabel>{heading}</ContextMenuLabel>}
      {entries.map(({ entry, place }, at) => {
        if (entry === "separator")
          return at > first && isEntry(at + 1) && <ContextMenuSeparator key={place} />;
        return isValidElement(entry) ? (
          <Fragment key={place}>{entry}</Fragment>
        ) : (
          <MenuEntry key={place} {...entry} />
        );
      })}
    </>
  );
}

function MenuEntry({ label, icon: Icon, href, onSelect, disabled, destructive, title }: RowAction) {
  const content = (
    <>
      {/* Where others have an icon, the words still line up. */}
      {Icon ? (
        <Icon aria-hidden="true" />
      ) : (
        <span className="hidden w-4 shrink-0 group-has-[svg]/menu:block" />
      )}
      {label}
    </>
  );
  return (
    <ContextMenuItem
      asChild={href !== undefined}
      variant={destructive ? "destructive" : "default"}
      disabled={disabled}
      title={title}
      onSelect={() => onSelect?.()}
    >
      {href === undefined ? content : <Link href={href}>{content}</Link>}
    </ContextMenuItem>
  );
}

/** The buttons of the row that it stands in. */
export function RowButtons() {
  const actions = use(Actions);
  const withMenu = hasMenu(actions);
  return (
    <span data-by-key={withMenu || undefined} className="flex items-center justify-end gap-1">
      {present(actions.buttons).map(({ entry, place }) =>
        isValidElement(entry) ? (
          <Fragment key={place}>{entry}</Fragment>
        ) : (
          <ActionButton key={place} {...entry} />
        ),
      )}
      {actions.menuLabel && withMenu && <RowMenuTrigger label={actions.menuLabel} />}
    </span>
  );
}

function ActionButton(action: RowButton) {
  const { label, icon: Icon, href, onSelect, iconOnly, disabled } = action;
  const isLink = href !== undefined && !disabled;
  const content = (
    <>
      {Icon && <Icon aria-hidden="true" />}
      {!iconOnly && label}
    </>
  );
  return (
    <Button
      {...(isLink ? { asChild: true } : { type: "button", disabled })}
      variant={action.variant ?? (iconOnly ? "ghost" : action.destructive ? "danger" : "quiet")}
      size={iconOnly ? "icon-xs" : "xs"}
      loading={action.loading}
      title={action.title ?? (iconOnly ? label : undefined)}
      aria-label={action.name ?? (iconOnly ? label : undefined)}
      aria-pressed={action.pressed}
      data-row-menu={action.takesMenuKey ? "" : undefined}
      className={action.className}
      onClick={() => onSelect?.()}
    >
      {isLink ? <Link href={href}>{content}</Link> : content}
    </Button>
  );
}

/** Opens the menu of the row that it stands in. */
export const RowMenuTrigger = ({ label }: { label: string }) => (
  <Button
    type="button"
    variant="ghost"
    size="icon"
    title={label}
    aria-label={label}
    aria-haspopup="menu"
    data-row-menu=""
    // It makes no row higher.
    className="-my-2"
    onClick={(event) => {
      event.stopPropagation();
      openContextMenuAt(event.currentTarget, event.detail === 0);
    }}
    onKeyDown={(event) => {
      // The Enter that a table sends for "." makes no click.
      if (event.key !== "Enter") return;
      event.preventDefault();
      openContextMenuAt(event.currentTarget, true);
    }}
  >
    <Ellipsis aria-hidden="true" />
  </Button>
);

/** The column of a row's buttons, which stays in sight. */
export const ACTIONS_COLUMN: DataTableColumn<unknown> = {
  id: "actions",
  label: "Actions",
  header: <span className="sr-only">Actions</span>,
  align: "end",
  sticky: "end",
  resizable: false,
  className: "w-px",
  cell: () => <RowButtons />,
};
