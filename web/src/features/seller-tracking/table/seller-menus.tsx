/*
 * Offers the actions for one tracked seller in three places: the row's menu button, the row's
 * context menu and the inspector's button bar. Both menus draw the same entries, and the inspector
 * has buttons of its own. Nothing here changes a seller directly: each action calls a callback in
 * `SellerActions`, which the parent supplies along with the edit right and the pending state.
 */
import { ArrowUpRight, Bell, Ellipsis, Pause, Play, Trash2 } from "lucide-react";
import type { TrackedSeller } from "#core/api/records/seller-tracking.ts";
import { SaveToFolderSubmenu } from "#features/sourcing/save-to-folder.tsx";
import { trackedSellerLink } from "#frame/navigation/page-links.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from "#ui/overlay/dropdown-menu.tsx";
import { toSavedItem } from "../parts/seller-facts.ts";
import { sellerDisplayName } from "../tracked-sellers.ts";

export interface SellerActions {
  /**
   * False disables pausing, preferences and stopping, but leaves the entries visible. Opening the
   * seller page remains possible.
   */
  canEdit: boolean;
  /**
   * Blocks pausing and resuming in the menus and the inspector, so that a second click can't
   * reverse a change that is still running. Editing preferences stays available meanwhile.
   */
  pending: boolean;
  pauseOrResume(seller: TrackedSeller): void;
  editPrefs(seller: TrackedSeller): void;
  openStopDialog(seller: TrackedSeller): void;
}

interface SellerActionsProps {
  seller: TrackedSeller;
  actions: SellerActions;
}

/**
 * Label and icon describe what a click will do, not the current state. Any status other than
 * "paused" offers pausing. Both the menus and the inspector use this, so their wording can't drift
 * apart.
 */
const getPauseAction = ({ status }: TrackedSeller) =>
  status === "paused" ? { label: "Resume tracking", Icon: Play } : { label: "Pause tracking", Icon: Pause };

/** The entries that the row's menu and its context menu share. */
export function SellerMenuEntries({ seller, actions, canSave }: SellerActionsProps & { canSave?: boolean }) {
  const { label, Icon } = getPauseAction(seller);
  const isLocked = !actions.canEdit || actions.pending;
  return (
    <>
      <DropdownMenuItem asChild>
        <Link href={trackedSellerLink(seller.id)}>
          <ArrowUpRight aria-hidden="true" />
          Open seller page
        </Link>
      </DropdownMenuItem>
      {canSave && <SaveToFolderSubmenu item={toSavedItem(seller)} />}
      <DropdownMenuSeparator />
      <DropdownMenuItem disabled={isLocked} onSelect={() => actions.pauseOrResume(seller)}>
        <Icon aria-hidden="true" />
        {label}
      </DropdownMenuItem>
      <DropdownMenuItem disabled={!actions.canEdit} onSelect={() => actions.editPrefs(seller)}>
        <Bell aria-hidden="true" />
        Alert preferences…
      </DropdownMenuItem>
      <DropdownMenuSeparator />
      <DropdownMenuItem
        variant="destructive"
        disabled={isLocked}
        onSelect={() => actions.openStopDialog(seller)}
      >
        <Trash2 aria-hidden="true" />
        Stop tracking…
      </DropdownMenuItem>
    </>
  );
}

/**
 * The trigger is only an icon, so its label includes the seller's name; otherwise every row would
 * have a button with the same name.
 */
export const SellerRowMenu = (props: SellerActionsProps) => (
  <DropdownMenu>
    <DropdownMenuTrigger asChild>
      <Button
        variant="ghost"
        size="icon-sm"
        data-row-menu=""
        aria-label={`More actions for ${sellerDisplayName(props.seller)}`}
      >
        <Ellipsis aria-hidden="true" />
      </Button>
    </DropdownMenuTrigger>
    <DropdownMenuContent align="end">
      <SellerMenuEntries {...props} canSave />
    </DropdownMenuContent>
  </DropdownMenu>
);

/**
 * The pause button shows only an icon, so the label is given twice: as `aria-label` for screen
 * readers and as `title` for the tooltip.
 */
export function InspectorActions({ seller, actions }: SellerActionsProps) {
  const { label, Icon } = getPauseAction(seller);
  return (
    <div className="flex flex-wrap items-center gap-2">
      <Button
        variant="danger"
        size="sm"
        className="mr-auto"
        disabled={!actions.canEdit}
        onClick={() => actions.openStopDialog(seller)}
      >
        Stop tracking
      </Button>
      <Button size="sm" disabled={!actions.canEdit} onClick={() => actions.editPrefs(seller)}>
        Alert preferences
      </Button>
      <Button
        size="icon-sm"
        aria-label={label}
        title={label}
        disabled={!actions.canEdit || actions.pending}
        onClick={() => actions.pauseOrResume(seller)}
      >
        <Icon aria-hidden="true" />
      </Button>
    </div>
  );
}
