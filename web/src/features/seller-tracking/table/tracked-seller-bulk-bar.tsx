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
import { savedSeller } from "../parts/seller-facts.ts";
import { BulkAlertPreferencesSheet } from "../prefs/bulk-alert-preferences-sheet.tsx";
import { splitTags } from "../seller-lists.ts";
import { StopTrackingDialog } from "./stop-tracking-dialog.tsx";
import { useBulkSellerAction } from "./use-bulk-seller-action.ts";

interface TrackedSellerBulkBarProps {
  /** The selected sellers, in the order of the list. */
  sellers: readonly TrackedSeller[];
  keepaAvailable: boolean | undefined;
  onDone: () => void;
}

/** Keeps the bar on one line, because a second line would move the rows away from the pointer. */
const ONE_LINE =
  "@max-3xl/main:*:gap-0 @max-3xl/main:[&_.lucide-bookmark]:hidden @max-3xl/main:[&_.lucide-x]:hidden @max-3xl/main:[&_[role=separator]]:hidden @max-3xl/main:[&_button]:px-1.5";

export function TrackedSellerBulkBar({ sellers, keepaAvailable, onDone }: TrackedSellerBulkBarProps) {
  const [asking, setAsking] = useState<"add_tags" | "remove_tags" | "prefs" | "remove">();
  const [tagText, setTagText] = useState("");
  const action = useBulkSellerAction(onDone);
  const disabled = !useCanEdit() || action.pending;

  const ids = sellers.map(({ id }) => id);
  const count = `${formatInteger(ids.length)} sellers`;
  const close = () => setAsking(undefined);
  const run = (name: BulkSellerAction) => () => action.run({ ids, action: name });
  const look = { size: "sm", variant: "ghost", disabled } as const;

  const menu = (label: string, entries: ReactNode) => (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button {...look}>
          {label}
          <ChevronDown aria-hidden="true" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start">{entries}</DropdownMenuContent>
    </DropdownMenu>
  );

  return (
    <>
      <BulkActionBar count={ids.length} noun={null} onClear={onDone} className={ONE_LINE}>
        <Button {...look} onClick={run("pause")}>
          Pause
        </Button>
        <Button {...look} onClick={run("resume")}>
          Resume
        </Button>
        {menu(
          "Tags",
          <>
            <DropdownMenuItem onSelect={() => setAsking("add_tags")}>Add tags…</DropdownMenuItem>
            <DropdownMenuItem onSelect={() => setAsking("remove_tags")}>Remove tags…</DropdownMenuItem>
          </>,
        )}
        {keepaAvailable !== false &&
          menu(
            "Watch",
            <>
              <DropdownMenuItem disabled={disabled} onSelect={run("storefront_on")}>
                Watch storefront changes
              </DropdownMenuItem>
              <DropdownMenuItem disabled={disabled} onSelect={run("storefront_off")}>
                Stop watching storefront changes
              </DropdownMenuItem>
            </>,
          )}
        <Button {...look} onClick={() => setAsking("prefs")}>
          Alert preferences
        </Button>
        <BulkSaveToFolderButton items={sellers.map(savedSeller)} noun="seller" variant="plain" />
        <Button {...look} variant="danger" onClick={() => setAsking("remove")}>
          Remove
        </Button>
        {action.pending && (
          <span role="status" aria-label="Working" className="px-2 text-ink-3 @max-3xl/main:px-0.5">
            <Spinner />
          </span>
        )}
      </BulkActionBar>

      {(asking === "add_tags" || asking === "remove_tags") && (
        <Dialog open onOpenChange={close}>
          <DialogContent size="sm">
            <DialogHeader>
              <DialogTitle>{asking === "add_tags" ? "Add tags" : "Remove tags"}</DialogTitle>
              <DialogDescription>Separate tags with commas. Applies to {count}.</DialogDescription>
            </DialogHeader>
            <form
              className="grid gap-4 aura:gap-5"
              onSubmit={(event) => {
                event.preventDefault();
                action.run({ ids, action: asking, tags: splitTags(tagText) });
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
                  loading={action.pending}
                  disabled={!tagText.trim() || action.pending}
                >
                  Apply
                </Button>
              </DialogFooter>
            </form>
          </DialogContent>
        </Dialog>
      )}
      {asking === "remove" && (
        <StopTrackingDialog
          whom={count}
          pending={action.pending}
          onConfirm={() => action.remove(ids)}
          onClose={close}
        />
      )}
      <BulkAlertPreferencesSheet ids={ids} open={asking === "prefs"} onClose={close} onDone={onDone} />
    </>
  );
}
