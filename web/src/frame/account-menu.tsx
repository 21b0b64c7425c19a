/*
 * Builds the account menu for both layouts. Menu holds the shared content and the layout-specific
 * components supply only the trigger and its placement, so a new menu item goes in one place.
 * Account, workspace, layout and density state all come from hooks, and nothing is stored here.
 * AccountMenu at the end joins the two versions into one component.
 */
import { ChevronsUpDown, LogOut, Settings, UserPen } from "lucide-react";
import type { ReactElement } from "react";
import { useAuth, useMeRefetch } from "#core/session/desktop-auth-context.tsx";
import { useDisplayName } from "#core/session/use-display-name.ts";
import { joinWithDots } from "#shared/format.ts";
import { Link } from "#ui/controls/link.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { LAYOUTS, type LayoutName } from "#ui/layout/layouts.ts";
import { mergeClasses } from "#ui/merge-classes.ts";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from "#ui/overlay/dropdown-menu.tsx";
import {
  DENSITY_LABELS,
  type DensitySetting,
  setDensitySetting,
  useDensitySetting,
} from "#ui/table/density.ts";
import { useLayoutSwitchGuard } from "./layout-switch-guard.tsx";
import { useDemoWorkspaceItem, useWorkspaces, WorkspaceRadios } from "./workspaces.tsx";

/**
 * Sets the order of the radio items. A setting that is missing here can't be chosen from the menu,
 * even if it has a label.
 */
const DENSITIES: DensitySetting[] = ["auto", "compact", "regular", "comfortable"];

/**
 * The parts that differ between the layouts. The trigger is a single element because
 * DropdownMenuTrigger with asChild merges its behavior into it.
 */
interface MenuProps {
  trigger: ReactElement;
  side: "top" | "right" | "bottom";
  sideOffset?: number;
}

/**
 * Sections that don't apply are left out: the workspace switcher needs at least two workspaces,
 * and "Add your name" appears only while the display name is missing. The demo workspace item
 * comes from its own hook, which decides whether there is anything to show.
 */
function Menu({ trigger, side, sideOffset }: MenuProps) {
  const { signOut } = useAuth();
  const { missing } = useDisplayName();
  const { workspaces } = useWorkspaces();
  const demoWorkspaceItem = useDemoWorkspaceItem();
  // A layout change goes through request instead of being applied directly, so the guard can step
  // in first. Its dialog is rendered next to the dropdown and not inside it, because the content
  // goes away when the menu closes.
  const { layout, request, dialog } = useLayoutSwitchGuard();
  // Unlike the layout, a new density is set at once, without a guard. The casts in both radio
  // groups hold because the item values come only from LAYOUTS and DENSITIES.
  const density = useDensitySetting();
  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>{trigger}</DropdownMenuTrigger>
        <DropdownMenuContent align="end" side={side} sideOffset={sideOffset} className="w-72">
          <UserSummary />
          {workspaces.length > 1 && (
            <>
              <DropdownMenuSeparator />
              <DropdownMenuLabel>Switch workspace</DropdownMenuLabel>
              <WorkspaceRadios demoLabel="Sample data" />
            </>
          )}
          {demoWorkspaceItem}
          <DropdownMenuSeparator />
          <DropdownMenuLabel>Layout</DropdownMenuLabel>
          <DropdownMenuRadioGroup value={layout} onValueChange={(next) => request(next as LayoutName)}>
            {LAYOUTS.map((option) => (
              <DropdownMenuRadioItem key={option.layout} value={option.layout}>
                {option.label}
              </DropdownMenuRadioItem>
            ))}
          </DropdownMenuRadioGroup>
          <DropdownMenuSeparator />
          <DropdownMenuLabel>Density</DropdownMenuLabel>
          <DropdownMenuRadioGroup
            value={density}
            onValueChange={(next) => setDensitySetting(next as DensitySetting)}
          >
            {DENSITIES.map((option) => (
              <DropdownMenuRadioItem key={option} value={option}>
                {DENSITY_LABELS[option]}
              </DropdownMenuRadioItem>
            ))}
          </DropdownMenuRadioGroup>
          <DropdownMenuSeparator />
          {missing && (
            <DropdownMenuItem asChild>
              <Link href="/settings/account#profile">
                <UserPen aria-hidden="true" />
                Add your name
              </Link>
            </DropdownMenuItem>
          )}
          <DropdownMenuItem asChild>
            <Link href="/settings">
              <Settings aria-hidden="true" />
              Settings
            </Link>
          </DropdownMenuItem>
          <DropdownMenuItem onSelect={() => void signOut()}>
            <LogOut aria-hidden="true" />
            Sign out
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      {dialog}
    </>
  );
}

/**
 * The refetch hook is called here and not in Menu, so it follows the life of the menu content
 * instead of that of the trigger.
 */
function UserSummary() {
  const { me } = useAuth();
  useMeRefetch();
  // The email gets its own line only if there is also a name. Without one, an address used as the
  // label would appear twice.
  const { label, name, email } = useDisplayName();
  return (
    <div className="grid px-2 py-1.5 text-label text-ink-2 aura:px-2.5">
      <span className="truncate font-medium text-control text-ink aura:text-body">{label}</span>
      {name && email && <span className="truncate">{email}</span>}
      {me && (
        <span title={me.organization_name ?? undefined} className="truncate">
          {joinWithDots(me.organization_name, me.role)}
        </span>
      )}
    </div>
  );
}

/**
 * Shows the initials, in warning colors while a demo workspace is active. The caller's classes
 * come last so that they can take precedence, as size-7 does over size-8 in the sidebar row.
 */
const Avatar = ({ className }: { className?: string }) => (
  <span
    className={mergeClasses(
      "grid size-8 shrink-0 place-items-center rounded-pill font-semibold text-small",
      useWorkspaces().isDemo ? "bg-warning-soft text-warning" : "bg-well-2 text-ink",
      className,
    )}
  >
    {useDisplayName().initials}
  </span>
);

/**
 * Hidden text that opens the accessible name of each trigger. Without it, the rail button would
 * offer little more than initials.
 */
const TriggerName = () => <span className="sr-only">Account and workspace menu: </span>;

/**
 * The rail version opens to the right and shows only the avatar, so its title supplies the name
 * and workspace. The row version opens upward and has room for both as text.
 */
function SleekAccountMenu({ variant = "rail" }: AccountMenuProps) {
  const { label } = useDisplayName();
  const { name: workspace } = useWorkspaces();
  if (variant === "rail")
    return (
      <Menu
        side="right"
        sideOffset={10}
        trigger={
          <button type="button" title={`${label} · ${workspace}`} className="rounded-pill">
            <TriggerName />
            <Avatar />
          </button>
        }
      />
    );
  // Here the workspace is the main line and the person the second one, the reverse of the emphasis
  // in the Aura trigger.
  return (
    <Menu
      side="top"
      sideOffset={10}
      trigger={
        <button
          type="button"
          className="flex w-full items-center gap-2.5 rounded-ctl p-1.5 text-left transition-colors hover:bg-hover aria-expanded:bg-hover"
        >
          <TriggerName />
          <Avatar className="size-7 text-caption" />
          <span className="grid min-w-0 flex-1 leading-snug">
            <span title={workspace} className="truncate font-medium text-control">
              {workspace}
            </span>
            <span className="truncate text-ink-3 text-label">{label}</span>
          </span>
          <ChevronsUpDown aria-hidden="true" className="size-3.5 shrink-0 text-ink-3" />
        </button>
      }
    />
  );
}

/**
 * Takes the same props as the sleek version so that both fit byLayout, but ignores the variant.
 * Below the 2xl breakpoint the name, role and chevron are hidden and only the avatar remains. The
 * role is simply blank until the account has loaded.
 */
function AuraAccountMenu(_: AccountMenuProps) {
  const { me } = useAuth();
  const { label } = useDisplayName();
  return (
    <Menu
      side="bottom"
      trigger={
        <button
          type="button"
          className="flex items-center gap-2.5 rounded-pill text-left transition-colors hover:bg-hover aria-expanded:bg-hover 2xl:pr-3"
        >
          <TriggerName />
          <Avatar />
          <span className="grid max-w-40 leading-tight max-2xl:hidden">
            <span className="truncate font-medium text-control">{label}</span>
            <span className="text-ink-3 text-small capitalize">{me?.role}</span>
          </span>
          <ChevronsUpDown aria-hidden="true" className="size-3.5 shrink-0 text-ink-3 max-2xl:hidden" />
        </button>
      }
    />
  );
}

interface AccountMenuProps {
  /** Only for the sleek layout: an avatar in the rail, or a row in the sidebar. */
  variant?: "rail" | "row";
}

/**
 * Callers can pass a variant without knowing which layout is active.
 */
export const AccountMenu = byLayout(SleekAccountMenu, AuraAccountMenu);
