/*
 * Offers the actions that can be applied to all selected sellers at once. Pause, resume and the
 * storefront actions are sent straight from a click, while tags, alert preferences and removal
 * first open a dialog or sheet, tracked by one state value. Tag changes and removal go through the
 * same bulk hook as the direct actions, so they share its pending flag. When an action succeeds,
 * the hook calls the parent's callback; in the seller table this deselects the sellers, which
 * unmounts the bar together with its open dialog.
 */
import { ChevronDown } from "lucide-react";
import { type ReactNode, useState } from "react";
import type { BulkSellerAction, TrackedSeller } from "#core/api/records/seller-tracking.ts";
import { BulkSaveToFolderButton } from "#features/sourcing/bulk-save-to-folder.tsx";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "#ui/overlay/dialog.tsx";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from "#ui/overlay/dropdown-menu.tsx";
import { Spinner } from "#ui/status/spinner.tsx";
import { BulkActionBar } from "#ui/table/bulk-action-bar.tsx";
import { toSavedItem } from "../parts/seller-facts.ts";
import { BulkAlertPreferencesSheet } from "../prefs/bulk-alert-preferences-sheet.tsx";
import { splitTags } from "../seller-lists.ts";
import { StopTrackingDialog } from "./stop-tracking-dialog.tsx";
import { useBulkSellerAction } from "./use-bulk-seller-action.ts";

interface TrackedSellerBulkBarProps {
  /** The selected sellers, in the order of the list. */
  sellers: readonly TrackedSeller[];
  /**
   * Only an explicit false hides the Watch menu, so it is shown while the value is still
   * undefined.
   */
  keepaAvailable: boolean | undefined;
  /**
   * Called after a successful action and also when the user clears the selection, so it must do no
   * more than deselect.
   */
  onDone: () => void;
}

/** Keeps the bar on one line, because a second line would move the rows away from the pointer. */
const ONE_LINE_STYLE =
  "@max-3xl/main:*:gap-0 @max-3xl/main:[&_.lucide-bookmark]:hidden @max-3xl/main:[&_.lucide-x]:hidden @max-3xl/main:[&_[role=separator]]:hidden @max-3xl/main:[&_button]:px-1.5";

export function TrackedSellerBulkBar({ sellers, keepaAvailable, onDone }: TrackedSellerBulkBarProps) {
  // Holds at most one open dialog, and undefined when none is open. The two tag values are also
  // the action names sent to the service, so renaming one here changes the request.
  const [openedDialog, setOpenedDialog] = useState<"add_tags" | "remove_tags" | "prefs" | "remove">();
  // Lives in the bar rather than in the dialog, so the typed text survives Cancel and is shared by
  // adding and removing tags.
  const [tagText, setTagText] = useState("");
  const bulkAction = useBulkSellerAction(onDone);
  // The pending part matters for removal in particular: the hook's remove function doesn't check
  // for a running action itself, so the buttons must not open that dialog meanwhile.
  const disabled = !useCanEdit() || bulkAction.pending;

  const ids = sellers.map(({ id }) => id);
  const countText = `${formatInteger(ids.length)} sellers`;
  // Also serves as the dialog's open-change handler. It can ignore the new value, because the tag
  // dialog is only mounted while open and so can only change to closed.
  const close = () => setOpenedDialog(undefined);
  // Returns a click handler for one action on the current selection. With sellers a and b
  // selected, the handler for "pause" runs { ids: [a, b], action: "pause" }.
  const createHandler = (name: BulkSellerAction) => () => bulkAction.run({ ids, action: name });
  // The const assertion keeps the size and variant as literal types instead of plain strings.
  // Remove sets its own variant after the spread, so the order of the props matters there.
  const buttonProps = { size: "sm", variant: "ghost", disabled } as const;

  // The trigger is disabled through the shared props. The Watch entries are disabled individually
  // as well, because a menu that is already open would otherwise still accept a choice.
  const renderMenu = (label: string, entries: ReactNode) => (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button {...buttonProps}>
          {label}
          <ChevronDown aria-hidden="true" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start">{entries}</DropdownMenuContent>
    </DropdownMenu>
  );

  return (
    <>
      <BulkActionBar count={ids.length} noun={null} onClear={onDone} className={ONE_LINE_STYLE}>
        <Button {...buttonProps} onClick={createHandler("pause")}>
          Pause
        </Button>
        <Button {...buttonProps} onClick={createHandler("resume")}>
          Resume
        </Button>
        {renderMenu(
          "Tags",
          <>
            <DropdownMenuItem onSelect={() => setOpenedDialog("add_tags")}>Add tags…</DropdownMenuItem>
            <DropdownMenuItem onSelect={() => setOpenedDialog("remove_tags")}>Remove tags…</DropdownMenuItem>
          </>,
        )}
        {keepaAvailable !== false &&
          renderMenu(
            "Watch",
            <>
              <DropdownMenuItem disabled={disabled} onSelect={createHandler("storefront_on")}>
                Watch storefront changes
              </DropdownMenuItem>
              <DropdownMenuItem disabled={disabled} onSelect={createHandler("storefront_off")}>
                Stop watching storefront changes
              </DropdownMenuItem>
            </>,
          )}
        <Button {...buttonProps} onClick={() => setOpenedDialog("prefs")}>
          Alert preferences
        </Button>
        <BulkSaveToFolderButton items={sellers.map(toSavedItem)} noun="seller" variant="plain" />
        <Button {...buttonProps} variant="danger" onClick={() => setOpenedDialog("remove")}>
          Remove
        </Button>
        {bulkAction.pending && (
          <span role="status" aria-label="Working" className="px-2 text-ink-3 @max-3xl/main:px-0.5">
            <Spinner />
          </span>
        )}
      </BulkActionBar>

      {(openedDialog === "add_tags" || openedDialog === "remove_tags") && (
        <Dialog open onOpenChange={close}>
          <DialogContent size="sm">
            <DialogHeader>
              <DialogTitle>{openedDialog === "add_tags" ? "Add tags" : "Remove tags"}</DialogTitle>
              <DialogDescription>Separate tags with commas. Applies to {countText}.</DialogDescription>
            </DialogHeader>
            <form
              className="grid gap-4 aura:gap-5"
              onSubmit={(event) => {
                // Without this, the browser would submit the form itself and reload the page.
                event.preventDefault();
                // The surrounding condition narrows the state to "add_tags" or "remove_tags", so
                // it can be passed as the action. The dialog isn't closed here: it stays open with
                // its text if the request fails, and disappears with the bar after a success.
                bulkAction.run({ ids, action: openedDialog, tags: splitTags(tagText) });
              }}
            >
              <FormField label="Tags" htmlFor="bulk-seller-tags">
                <Input
                  id="bulk-seller-tags"
                  autoComplete="off"
                  value={tagText}
                  onChange={(event) => setTagText(event.target.value)}
                />
              </FormField>
              <DialogFooter>
                <DialogClose asChild>
                  <Button type="button">Cancel</Button>
                </DialogClose>
                <Button
                  type="submit"
                  variant="primary"
                  loading={bulkAction.pending}
                  disabled={!tagText.trim() || bulkAction.pending}
                >
                  Apply
                </Button>
              </DialogFooter>
            </form>
          </DialogContent>
        </Dialog>
      )}
      {openedDialog === "remove" && (
        <StopTrackingDialog
          sellerText={countText}
          pending={bulkAction.pending}
          onConfirm={() => bulkAction.remove(ids)}
          onClose={close}
        />
      )}
      <BulkAlertPreferencesSheet ids={ids} open={openedDialog === "prefs"} onClose={close} onDone={onDone} />
    </>
  );
}
