/*
 * Lets an editor change the storefront alert preferences of one seller. The form shows the value
 * kept by the changed-preferences hook, and the Save button hands just the edits to a write that
 * can read the stored preferences again first. Defaults fill the gaps both in the comparison for
 * unsaved changes and in that fresh read, so a preference that was never stored means the same in
 * both places.
 */
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { StorefrontPrefs } from "#core/api/records/seller-tracking.ts";
import { Button } from "#ui/controls/button.tsx";
import { createPartialUpdate } from "#ui/form/read-then-write.ts";
import { isSame } from "#ui/form/values.ts";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import { useLeaveGuard } from "#ui/hooks/use-leave-guard.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { Panel } from "#ui/page/panel.tsx";
import type { SellerProps } from "../parts/seller-parts.tsx";
import { createErrorMessage } from "../prefs/pref-errors.ts";
import { StorefrontPrefsForm } from "../prefs/storefront-prefs-form.tsx";
import { useChangedPrefs } from "../prefs/use-changed-prefs.ts";
import { STOREFRONT_PREF_DEFAULTS } from "../storefront-prefs.ts";

const UNSAVED_NAME = "this seller's alert settings";

export function StorefrontAlertSettings({ seller }: SellerProps) {
  const canEdit = useCanEdit();
  const { value, onChange, edits } = useChangedPrefs(seller.id, seller.prefs, UNSAVED_NAME);
  // Without the defaults, a form showing a default for a preference that isn't stored would count
  // as changed, and leaving the page would be guarded for no reason.
  useLeaveGuard(!isSame(value, { ...STOREFRONT_PREF_DEFAULTS, ...seller.prefs }), UNSAVED_NAME);
  // Reads the seller again instead of using the prop, which may be older than a colleague's last
  // save. Stored values must be spread after the defaults, or the defaults would overwrite them.
  const save = useWrite({
    send: createPartialUpdate(
      seller.id,
      async (): Promise<StorefrontPrefs> => ({
        ...STOREFRONT_PREF_DEFAULTS,
        ...(await endpoints.trackedSeller(seller.id)).seller.prefs,
      }),
      (prefs) => endpoints.updateTrackedSeller(seller.id, { prefs }),
    ),
    invalidates: [qk.competitorsAll],
    successMessage: "Alert settings saved",
    errorMessage: createErrorMessage("Couldn't save"),
  });
  // Without edit rights the settings stay readable but disabled, and the Save button is left out.
  return (
    <Panel
      title="Storefront alert settings"
      description="These settings apply to this seller's storefront monitoring. Alerts on their offers on products you choose are a seller activity alert on the Alerts page."
      bodyClassName="mt-2 grid gap-4"
    >
      <StorefrontPrefsForm
        idPrefix="seller-prefs"
        value={value}
        onChange={onChange}
        error={save.error}
        disabled={!canEdit}
      />
      {canEdit && (
        <Button
          variant="primary"
          className="justify-self-end"
          loading={save.pending}
          disabled={save.pending}
          onClick={() => save.run(edits)}
        >
          Save alert settings
        </Button>
      )}
    </Panel>
  );
}
