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

/** An action for a row. Set either `href` or `onSelect`. */
export interface RowAction {
  label: string;
  icon?: LucideIcon;
  href?: string;
  onSelect?: () => void;
  disabled?: boolean;
  destructive?: boolean;
  /** The tooltip, usually the reason why the action is disabled. */
  title?: string;
}

/** An action that is shown as a button in the row. */
export interface RowButton extends RowAction {
  /** The name for screen readers, such as "Edit desk lamp", if every row has the same label. */
  name?: string;
  iconOnly?: boolean;
  variant?: ButtonVariant;
  pressed?: boolean;
  loading?: boolean;
  /** In a row without a menu, the "." key moves the focus to this button. */
  takesMenuKey?: boolean;
  className?: string;
}

/**
 * The entries of a menu or a row of buttons. Elements, such as `OpenOnAmazonMenuItem` or a submenu, are rendered
 * unchanged. Falsy entries are skipped.
 */
type Entries<Entry> = readonly (Entry | ReactElement | false | null | undefined | "")[];

/** All actions of one row. Define each action once, and list it in `menu`, in `buttons` or in both. */
export interface RowActionSet {
  heading?: string;
  /**
   * The entries of the menu that opens with a right click, the "." key or the "…" button. Without entries, the row has
   * no menu.
   */
  menu?: Entries<RowAction | "separator">;
  /**
   * The buttons that `RowButtons` shows in its cell. If the row has a menu, Tab skips the buttons, so list their
   * actions in the menu too.
   */
  buttons?: Entries<RowButton>;
  /** The name of the "…" button, which follows the other buttons. Without a name, it isn't shown. */
  menuLabel?: string;
}

const RowActionsContext = createContext<RowActionSet>({});

/**
 * Gives a table row or list item its context menu and `RowButtons`. `DataTable` does this for you if you pass
 * it `rowActions`.
 */
export function RowActions({ actions, ...triggerProps }: { actions: RowActionSet; children: ReactElement }) {
  return (
    <RowActionsContext value={actions}>
      <ContextMenu>
        <ContextMenuTrigger asChild disabled={!hasMenu(actions)} {...triggerProps} />
        <ContextMenuContent aria-label={actions.menuLabel ?? actions.heading} className="group/menu max-w-80">
          <MenuEntries {...actions} />
        </ContextMenuContent>
      </ContextMenu>
    </RowActionsContext>
  );
}

const hasMenu = ({ menu = [] }: RowActionSet) => menu.some((entry) => entry && entry !== "separator");

/** Removes falsy entries. The others use their original position as their React key. */
function removeFalsyEntries<Entry>(entries: Entries<Entry> = []) {
  const remaining: { entry: NonNullable<Entry> | ReactElement; position: number }[] = [];
  for (const [position, entry] of entries.entries()) {
    if (entry) remaining.push({ entry, position });
  }
  return remaining;
}

function MenuEntries({ heading, menu }: RowActionSet) {
  const entries = removeFalsyEntries(menu);
  const isAction = (index: number) => entries[index] !== undefined && entries[index].entry !== "separator";
  const firstActionIndex = entries.findIndex((_, index) => isAction(index));
  return (
    <>
      {heading && <ContextMenuLabel>{heading}</ContextMenuLabel>}
      {entries.map(({ entry, position }, index) => {
        if (entry === "separator")
          return index > firstActionIndex && isAction(index + 1) && <ContextMenuSeparator key={position} />;
        return isValidElement(entry) ? (
          <Fragment key={position}>{entry}</Fragment>
        ) : (
          <MenuEntry key={position} {...entry} />
        );
      })}
    </>
  );
}

function MenuEntry({ label, icon: Icon, href, onSelect, disabled, destructive, title }: RowAction) {
  const content = (
    <>
      {/* Keeps the labels aligned if other entries have an icon. */}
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

/** Shows the buttons of the row around it. Place it in one of the row's cells. */
export function RowButtons() {
  const actions = use(RowActionsContext);
  const hasRowMenu = hasMenu(actions);
  return (
    <span data-by-key={hasRowMenu || undefined} className="flex items-center justify-end gap-1">
      {removeFalsyEntries(actions.buttons).map(({ entry, position }) =>
        isValidElement(entry) ? (
          <Fragment key={position}>{entry}</Fragment>
        ) : (
          <ActionButton key={position} {...entry} />
        ),
      )}
      {actions.menuLabel && hasRowMenu && <RowMenuTrigger label={actions.menuLabel} />}
    </span>
  );
}

function getDefaultVariant({ iconOnly, destructive }: RowButton): ButtonVariant {
  if (iconOnly) return "ghost";
  return destructive ? "danger" : "quiet";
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
      variant={action.variant ?? getDefaultVariant(action)}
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

/** The "…" button, which opens the context menu of the row around it. */
export const RowMenuTrigger = ({ label }: { label: string }) => (
  <Button
    type="button"
    variant="ghost"
    size="icon"
    title={label}
    aria-label={label}
    aria-haspopup="menu"
    data-row-menu=""
    // Keeps the button from making the row taller.
    className="-my-2"
    onClick={(event) => {
      event.stopPropagation();
      openContextMenuAt(event.currentTarget, { isOpenedByKeyboard: event.detail === 0 });
    }}
    onKeyDown={(event) => {
      // When the user presses ".", the table dispatches an Enter key press to this button. That doesn't trigger a
      // click, so handle it here.
      if (event.key !== "Enter") return;
      event.preventDefault();
      openContextMenuAt(event.currentTarget, { isOpenedByKeyboard: true });
    }}
  >
    <Ellipsis aria-hidden="true" />
  </Button>
);

/** A column with the row's buttons. It stays visible when the table scrolls sideways. */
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
