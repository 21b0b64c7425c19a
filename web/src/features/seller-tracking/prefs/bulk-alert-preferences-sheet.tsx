/*
 * Shows one preferences form for a group of sellers and sends the edits to all of them in a single
 * request. The outer component owns the edits, so they outlast the sheet's content, and the inner
 * form owns the request. After a successful save the edits are reset and the sheet closes.
 */
import { endpoints, qk } from "#core/api/endpoints.ts";
import { formatCount } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { LockedContext } from "#ui/controls/use-disabled.ts";
import { useLeaveGuard } from "#ui/hooks/use-leave-guard.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import {
  Sheet,
  SheetBody,
  SheetContent,
  SheetDescription,
  SheetFooter,
  SheetHeader,
  SheetTitle,
} from "#ui/overlay/sheet.tsx";
import { createErrorMessage } from "./pref-errors.ts";
import { StorefrontPrefsForm } from "./storefront-prefs-form.tsx";
import { useChangedPrefs } from "./use-changed-prefs.ts";

interface BulkAlertPreferencesSheetProps {
  ids: string[];
  open: boolean;
  onClose: () => void;
  onDone?: () => void;
}

/**
 * Edits the alert preferences of several sellers at once, and saves only those that the user changed. "Cancel" keeps
 * the edits for the next time. Closing the sheet in any other way discards them.
 */
export function BulkAlertPreferencesSheet({ ids, open, onClose, onDone }: BulkAlertPreferencesSheetProps) {
  // No stored preferences are passed in, because the sellers can differ. Untouched fields
  // therefore show the defaults, not the current setting of a seller.
  const prefs = useChangedPrefs("selected sellers");
  // The open test matters because "Cancel" keeps the edits: without it, a closed sheet would still
  // hold the user back from leaving the page.
  useLeaveGuard(open && prefs.changedKeys.size > 0, "these alert preferences");
  function resetAndClose() {
    prefs.reset();
    onClose();
  }
  return (
    <Sheet open={open} onOpenChange={resetAndClose}>
      <SheetContent size="sm">
        <SheetHeader>
          <SheetTitle>Alert preferences for {formatCount(ids.length, "seller")}</SheetTitle>
          <SheetDescription>
            Change only what you want to change. Fields you don't touch keep each seller's current setting.
          </SheetDescription>
        </SheetHeader>
        <PreferencesForm ids={ids} prefs={prefs} onCancel={onClose} onSaved={resetAndClose} onDone={onDone} />
      </SheetContent>
    </Sheet>
  );
}

interface PreferencesFormProps extends Pick<BulkAlertPreferencesSheetProps, "ids" | "onDone"> {
  prefs: ReturnType<typeof useChangedPrefs>;
  onCancel: () => void;
  onSaved: () => void;
}

function PreferencesForm({ ids, prefs, onCancel, onSaved, onDone }: PreferencesFormProps) {
  // Splits off what the form doesn't take. The value, the change callback and the changed keys are
  // passed on to it.
  const { edits, reset: _, ...formProps } = prefs;
  // The request carries the edits, not the merged value. Sending the merged value would overwrite
  // the untouched settings of each seller with defaults.
  const save = useWrite({
    send: endpoints.bulkSellers,
    invalidates: [qk.competitorsAll],
    // Counts the sellers that the service reports as updated, which need not equal the number
    // selected.
    successMessage: ({ updated }) => `Updated alert preferences for ${formatCount(updated, "seller")}`,
    errorMessage: createErrorMessage("Couldn't save preferences"),
    onSuccess: onDone,
    closeView: onSaved,
  });
  return (
    <>
      <SheetBody className="isolate">
        <LockedContext value={save.pending}>
          <StorefrontPrefsForm idPrefix="bulk-prefs" error={save.error} {...formProps} />
        </LockedContext>
      </SheetBody>
      <SheetFooter>
        <Button onClick={onCancel}>Cancel</Button>
        <Button
          variant="primary"
          loading={save.pending}
          disabled={formProps.changedKeys.size === 0 || ids.length === 0 || save.pending}
          onClick={() => save.run({ ids, action: "set_prefs", tags: [], prefs: edits })}
        >
          Apply {formatCount(formProps.changedKeys.size, "change")}
        </Button>
      </SheetFooter>
    </>
  );
}
